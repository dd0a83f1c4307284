/*
 * Keeps which orders of a day and which decimal signs are still possible, and finds hints about
 * them in texts. Both see and add take away what a value or another set does not allow, so
 * contradictions can leave nothing. In contrast, narrow follows a fact just where something
 * remains. The other functions judge a single heading, zone or value, and those that return orders
 * give an empty set where they find no hint.
 */
#include "rf/output/import/named/file_ways.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

void RFFileWays::see(const ShrDateReadings& day) {
    // An order survives while the days can be read in it: 13/01/2026 ends month first for good.
    for (size_t order = 0; order < day.size(); ++order)
        orders[order] = orders[order] && day[order];
}

void RFFileWays::see(const ShrNumberReadings& number) {
    // A number that can be read both ways changes nothing.
    points &= (number.withPoint ? kPoint : 0) | (number.withComma ? kComma : 0);
}

void RFFileWays::add(const RFFileWays& other) {
    orders &= other.orders;
    points &= other.points;
}

// Orders and points are narrowed apart, so a fact that contradicts one may still help with the
// other. An empty fact changes nothing.
void RFFileWays::narrow(const RFFileWays& fact) {
    if ((orders & fact.orders).any())
        orders &= fact.orders;
    if ((points & fact.points).any())
        points &= fact.points;
}

std::optional<ShrDateReadings> rfDayInNumbers(std::u16string_view text, const ShrDateOrders& orders) {
    // The first sign follows one or two digits of a day or month, or a year. An empty text has no
    // sign, so it is gone before text[0] is read.
    const size_t sign = text.find_first_of(u"./-");
    constexpr size_t kYear = 4;
    if ((sign != 1 && sign != 2 && sign != kYear) || !ShrIsDigit(text[0]))
        return {};
    const ShrDateReadings day = orders.read(text, true);
    return day.orders().empty() ? std::nullopt : std::optional(day);
}

RFFileWays::Orders rfOrdersNamed(std::u16string_view heading) {
    constexpr std::u16string_view kSigns = u"/.-";
    const std::u16string text = ShrLower(heading);
    const auto isSign = [&](size_t at) { return at < text.size() && kSigns.find(text[at]) != kSigns.npos; };
    // "mm/dd/yyyy" has signs 2 and 5 places after the start of its month. "dd/mm/yyyy" and
    // "yyyy-mm-dd" have one on either side of it, and the letter before tells them apart. The
    // minutes of "hh:mm" have neither, so the search goes on.
    for (size_t month = text.find(u"mm"); month != text.npos; month = text.find(u"mm", month + 2))
        if (isSign(month + 2) && isSign(month + 5))
            return RFFileWays::kMonthFirst;
        else if (month > 2 && isSign(month - 1) && isSign(month + 2))
            return text[month - 2] == u'y' ? RFFileWays::kYearFirst : RFFileWays::kDayFirst;
    static const ShrRegion ofAmerica;
    for (const std::u16string& month : ofAmerica.months)
        if (const size_t at = heading.find(month); at != heading.npos) {
            // A text such as " 5, 2026" or " 5 - 31, 2026" behind the month passes: nothing but
            // digits, spaces and dashes up to the comma.
            const std::u16string_view behind = heading.substr(at + month.size());
            const size_t comma = behind.find(u',');
            if (comma > 1 && comma != behind.npos && behind[0] == u' ' &&
                behind.find_first_not_of(u"0123456789 -", 1) == comma)
                return RFFileWays::kMonthFirst;
        }
    return {};
}

bool rfIsOfGreenwich(std::u16string_view heading) {
    for (const std::u16string_view zone : {std::u16string_view(u"UTC"), std::u16string_view(u"GMT")})
        if (const size_t at = heading.find(zone); at != heading.npos) {
            // "UTC+2" fails by its digit, "UTC+00:00" passes. The first zone found settles it, so
            // GMT matters just where UTC is missing.
            const std::u16string_view behind = heading.substr(at + zone.size());
            return (at == 0 || !ShrIsAlphabetic(heading[at - 1])) &&
                   behind.find_first_of(u"123456789") == behind.npos && (behind.empty() || !ShrIsAlphabetic(behind[0]));
        }
    return false;
}

RFFileWays::Orders rfOrdersBeside(std::u16string_view zone) {
    constexpr std::u16string_view kDayFirst[] = {u"GMT", u"BST", u"CET", u"CEST", u"MEZ", u"MESZ"},
                                  kMonthFirst[] = {u"PST", u"PDT", u"MST", u"MDT", u"CST", u"CDT", u"EST", u"EDT"};
    // The zone is compared whole: "GMT+1" gives no hint.
    return std::ranges::count(kDayFirst, zone) > 0     ? RFFileWays::kDayFirst
           : std::ranges::count(kMonthFirst, zone) > 0 ? RFFileWays::kMonthFirst
                                                       : 0;
}

bool rfIsInOtherLanguage(std::u16string_view heading) {
    constexpr size_t kShortest = 3; // and no "µg"
    size_t letters = 0;
    bool hasOther = false;
    for (const char16_t c : heading) {
        // Any other character starts a new word and forgets both. "Début" is recognized at its
        // third letter.
        letters = ShrIsAlphabetic(c) ? letters + 1 : 0;
        hasOther = letters > 0 && (hasOther || c > u'z');
        if (hasOther && letters >= kShortest)
            return true;
    }
    return false;
}

bool rfIsOfOtherRegion(std::u16string_view value, const ShrRegion& region) {
    constexpr size_t kHalf = 4; // "5 PM"
    const size_t dollar = value.find(u'$');
    // One character may precede the dollar, as in "-$5". A time needs a digit four places from its
    // end, as in "1:05 PM".
    const bool hasDollars = dollar < 2 && dollar + 1 < value.size() && ShrIsDigit(value[dollar + 1]),
               hasHalf = value.size() > kHalf && value.back() == u'M' && ShrIsDigit(value[value.size() - kHalf]);
    return (hasDollars && region.currencySymbol.find(u'$') == std::u16string::npos) ||
           (hasHalf && !region.hasTwelveHours);
}

bool rfCountsSeconds(std::u16string_view day) {
    constexpr size_t kSeconds = 10, kMilliseconds = 13, kDay = 8;
    static const ShrRegion ofNobody;
    // "1767600000" counts seconds, as 17676000 is no day.
    return (day.size() == kSeconds || day.size() == kMilliseconds) && std::ranges::all_of(day, ShrIsDigit) &&
           !ShrDateTimeParse(day.substr(0, kDay), ShrDateTimeKind::date, ofNobody); // 2026010509
}
