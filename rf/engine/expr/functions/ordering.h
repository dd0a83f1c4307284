// How conditions order two values: relations, IN, BETWEEN and CASE alike. The exception is a relation between texts: it
// compares them in the order of the user's language.
#pragma once

#include "rf/engine/expr/functions/operations.h"

namespace rfexpr {

inline int order(const RFNumeric& a, const RFNumeric& b) {
    return RFNumeric::compare(a, b);
}
// By code unit: capitals and trailing blanks count.
inline int order(std::u16string_view a, std::u16string_view b) {
    return a.compare(b);
}
inline int order(RFWithTime a, RFWithTime b) {
    return RFDateTime::compareTimes(a.value, b.value);
}
inline bool areDays(const RFWithDate& a, const RFWithDate& b) {
    return (a.isToday && !b.value.hasTime()) || (b.isToday && !a.value.hasTime());
}
// A date without a time is the beginning of its day.
inline int order(RFWithDate a, RFWithDate b) {
    const int dates = RFDateTime::compareDates(a.value, b.value);
    return dates != 0 || areDays(a, b) ? dates
                                       : RFDateTime::compareTimes(a.value.withMidnight(), b.value.withMidnight());
}

} // namespace rfexpr
