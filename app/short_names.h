#pragma once

#include <string>

// Of several tables, the generator names a column with its table: customers_town. Where no other column is called so,
// the definition then says town.
std::string withShortNames(const std::string& definition);
