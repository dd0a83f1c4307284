// Definitions for people who go on with them.
#pragma once

#include <string>

class RFRowframe;

// As rfSyntaxOf, without what stands at its default, and a statement a line. Rows that come from nowhere else follow.
std::u16string rfShortSyntaxOf(const RFRowframe&);
