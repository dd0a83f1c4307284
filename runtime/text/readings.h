// What a text can mean whose writer is not known: that of a program, a file or a definition. Countries write numbers
// and days in different ways, and such a text must mean the same in all of them. What people type is read in the manner
// of their own instead (number_input.h, datetime_input.h).
#pragma once

#include "runtime/region.h"
#include "runtime/text/datetime_input.h"
#include "runtime/value/value.h"

#include <array>
#include <optional>
#include <vector>

// As plain numbers with "." as their point, by the sign that stands before the fraction. Nothing where it gives no
// number.
struct ShrNumberReadings {
    std::optional<std::u16string> withPoint, withComma;
    std::u16string currency; // "€" or "EUR", when one is named

    bool areSame() const { return withPoint == withComma; }
};
ShrNumberReadings shrReadNumberInAnyWay(std::u16string_view text, const ShrRegion& region);

enum class ShrDateOrder : uint8_t { dayFirst, monthFirst, yearFirst };

// By order. Nothing where it gives no date.
struct ShrDateReadings : std::array<std::optional<RFDateTime>, 3> {
    const std::optional<RFDateTime>& in(ShrDateOrder order) const { return (*this)[size_t(order)]; }
    bool areSame() const;                                                 // those that there are
    std::vector<ShrDateOrder> orders() const;                             // that give a date
    std::u16string daysIn(const std::vector<ShrDateOrder>& orders) const; // "2026-03-05 or 2026-05-03"
};

class ShrDateOrders {
public:
    // Its names are known anyway. Its order counts only where the text is known to come from there.
    ShrDateOrders(const ShrRegion& region, bool isOrderKnown);

    ShrDateReadings read(std::u16string_view text, bool isForDay) const;
    std::optional<RFDateTime> firstDayOf(std::u16string_view month) const; // "Jan 2026", "2026-01" and "01/2026"
    // How such a date is meant where nothing else tells.
    std::optional<ShrDateOrder> usual(std::u16string_view text) const;
    bool isToldBySigns(std::u16string_view text) const;

private:
    std::optional<ShrDateOrder> ownOrder(std::u16string_view text, const ShrDateReadings& readings) const;

    std::array<ShrRegion, 3> m_regions;
    std::optional<ShrRegion> m_own;
};

// A value that a program passes as a text. The plain forms of programs and databases count first, 1234.5 and
// 2026-01-31, then whatever can be meant in one way alone. A region decides only when the program has chosen it.
struct ShrPassedValue {
    std::optional<RFValue> value;
    std::u16string doubt; // "31500 or 31.5", when there is none for this reason
};
ShrPassedValue shrReadPassed(std::u16string_view text, RFValueType type, const ShrRegion& region = ShrRegion());

// The same from a person, as on a command line. "30.000" is a doubt where it is thirty thousand to people of the user's
// region, or when nothing but whole numbers can be meant.
ShrPassedValue shrReadWritten(std::u16string_view text, RFValueType type, bool isWhole = false);
// "yes", "nein": also the words of ShrParseAnswer.
std::optional<bool> shrReadYesOrNo(std::u16string_view word);
