// The most digits that a decimal has behind its point. A column with so many takes every value as it comes: it says
// that nobody knows how many there are.
#pragma once

inline constexpr int kMostDecimalPlaces = 30;
