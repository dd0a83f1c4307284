// How IN, BETWEEN and CASE order two values: exactly. Texts go by code unit, capitals and trailing blanks count.
#pragma once

#include "rf/engine/expr/functions/operations.h"

#include <compare>

namespace rfexpr {

inline std::partial_ordering order(double a, double b) {
    return a <=> b;
}
inline std::partial_ordering order(std::u16string_view a, std::u16string_view b) {
    return a <=> b;
}
inline std::partial_ordering order(const RFDecimal& a, const RFDecimal& b) {
    return RFDecimal::compare(a, b) <=> 0;
}
inline std::partial_ordering order(RFWithTime a, RFWithTime b) {
    return RFDateTime::compareTimes(a.value, b.value) <=> 0;
}
inline bool areDays(const RFWithDate& a, const RFWithDate& b) {
    return (a.isToday && !b.value.hasTime()) || (b.isToday && !a.value.hasTime());
}
// A date without a time comes before the same date with one.
inline std::partial_ordering order(RFWithDate a, RFWithDate b) {
    const int dates = RFDateTime::compareDates(a.value, b.value);
    return (dates != 0 || areDays(a, b) ? dates : RFDateTime::compareTimes(a.value, b.value)) <=> 0;
}

} // namespace rfexpr
