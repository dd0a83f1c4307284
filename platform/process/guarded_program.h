// For libraries that a document can crash, hang or fill with memory: a small program of ours does the work, and nothing
// but that program ends. It lies beside this library, as modules do, and limits itself (modules/guarded.h).
#pragma once

#include <span>
#include <string>
#include <string_view>

struct CVGuardedAnswer {
    bool hasStarted = false; // else the program, or a library that it needs, is missing
    std::string bytes;       // all that it wrote; whoever asked must check that this is the whole
};

// The program gets the document as its standard input, which is a file, and answers on its standard output. What is
// longer than the limit, or takes too long, is no answer.
CVGuardedAnswer cvRunGuarded(std::string_view program, std::span<const std::string> arguments,
                             std::string_view document, size_t limit);
