// Proof that a text came from somebody who knows the key.
#pragma once

#include <string>
#include <string_view>

std::string cvKeyedHash(std::string_view key, std::string_view text); // HMAC-SHA-256 as hexadecimal digits
std::string cvRandomKey();                                            // that nobody can guess
bool cvIsSameHash(std::string_view, std::string_view);                // takes as long wherever the two differ
