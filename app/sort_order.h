// What somebody means who names columns to sort by: the order of the words that are seen there.
#pragma once

#include <string>

class Report;

// For the library. Groups stay whole, whatever their rows are sorted by. Their own order is the user's, or as it was.
std::string sortOrderOf(const Report& report, const std::string& keys);
