// Definitions for people who edit them by hand.
#pragma once

#include <string>

class RFRowframe;

// As rfSyntaxOf, but without attributes that have their default, and with each statement on a line of its own. The rows
// follow when the report has no source to retrieve them from.
std::u16string rfShortSyntaxOf(const RFRowframe&);
