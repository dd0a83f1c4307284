/*
 * Reads one date in three orders, day, month or year first, and tells which order is likely.
 * RFDateOrders holds a copy of the region for each order; read() fills a slot for each, with
 * readNumbers where the text is plain numbers and with the parsers otherwise. usual() chooses
 * where the column says nothing, by the dots in the date or else by the user's own order.
 */
#include "rf/output/import/named/date_orders.h"

#include "platform/locale.h"
#include "runtime/settings.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// In the order of RFDateOrder, whose value is the index here, in m_regions and in the readings.
constexpr std::u16string_view kPatterns[] = {u"d/m/yyyy", u"m/d/yyyy", u"yyyy/m/d"};

// Without a country there is only what programs fall back to.
bool isChosen(const ShrRegion& region) {
    const auto isSet = [](std::u16string_view key) { return !ShrProfileGetString(u"intl", key).empty(); };
    return !region.language.empty() || !cvUserLanguage().empty() || isSet(u"sShortDate") || isSet(u"iDate");
}

std::optional<RFDateOrder> orderOf(const ShrRegion& region) {
    const std::u16string pattern = ShrLower(region.shortDate);
    const size_t first = pattern.find_first_of(u"dmy");
    // "dd.MM.yyyy" has its d first and gives dayFirst; a pattern with none of the three letters
    // gives nothing.
    if (!isChosen(region) || first == pattern.npos)
        return std::nullopt;
    return pattern[first] == u'd'   ? RFDateOrder::dayFirst
           : pattern[first] == u'm' ? RFDateOrder::monthFirst
                                    : RFDateOrder::yearFirst;
}

char16_t signOf(std::u16string_view date) {
    const size_t sign = date.find_first_of(u"./-");
    return sign == date.npos ? u' ' : date[sign];
}

// "31.01.2026", as most dates are: nothing for any other form.
std::optional<RFDateReadings> readNumbers(std::u16string_view text) {
    constexpr size_t kMostDigits[] = {2, 2, 4};
    int numbers[3] = {};
    size_t at = 0;
    for (size_t part = 0; part < 3; ++part) {
        if (part > 0 &&
            (at == text.size() || std::u16string_view(u"./-").find(text[at++]) == std::u16string_view::npos))
            return std::nullopt;
        const size_t begin = at;
        for (; at < text.size() && at - begin < kMostDigits[part] && ShrIsDigit(text[at]); ++at)
            numbers[part] = numbers[part] * 10 + (text[at] - u'0');
        if (at == begin)
            return std::nullopt;
    }
    // "31.01.26" and a date with a time behind it are left to the parsers in read().
    if (at < text.size() || numbers[2] < 1000) // two digits of a year mean more
        return std::nullopt;
    // The arguments are year, month and day: "03.04.2026" is 3 April in the first slot and 4 March
    // in the second. The year stands last, so the third is empty.
    return RFDateReadings{{RFDateTime::checkedDate(numbers[2], numbers[1], numbers[0]),
                           RFDateTime::checkedDate(numbers[2], numbers[0], numbers[1]), std::nullopt}};
}

} // namespace

// Comparing neighbours is enough to compare all. With one reading or none there is nothing to
// differ.
bool RFDateReadings::areSame() const {
    const std::optional<RFDateTime>* known = nullptr;
    for (const std::optional<RFDateTime>& reading : *this) {
        if (!reading)
            continue;
        if (known && RFDateTime::compareDates(**known, *reading) != 0)
            return false;
        known = &reading;
    }
    return true;
}

std::vector<RFDateOrder> RFDateReadings::orders() const {
    std::vector<RFDateOrder> orders;
    for (const RFDateOrder order : {RFDateOrder::dayFirst, RFDateOrder::monthFirst, RFDateOrder::yearFirst})
        if (in(order))
            orders.push_back(order);
    return orders;
}

RFDateOrders::RFDateOrders(const ShrRegion& region) : m_regions{region, region, region}, m_own(orderOf(region)) {
    // The user's own pattern stays in its slot, and the others get one from kPatterns. With m_own
    // empty, all three do.
    for (size_t order = 0; order < m_regions.size(); ++order)
        if (!m_own || size_t(*m_own) != order)
            m_regions[order].shortDate = kPatterns[order];
}

RFDateReadings RFDateOrders::read(std::u16string_view text, bool isForDay) const {
    if (const std::optional<RFDateReadings> readings = readNumbers(text))
        return *readings;
    RFDateReadings readings;
    const std::u16string plain = shrWithPlainSigns(text);
    for (size_t order = 0; order < readings.size(); ++order) {
        readings[order] = ShrZonedTimeParse(plain, m_regions[order], isForDay);
        if (!readings[order])
            readings[order] = ShrDateTimeParse(plain, ShrDateTimeKind::dateTime, m_regions[order]);
    }
    // Two digits in front are a year to those who write it first, and may be one where dates look like 26-01-31.
    const bool mayBeginWithYear =
        shrHasWholeYear(plain) || m_own == RFDateOrder::yearFirst ||
        (signOf(plain) == u'-' && std::ranges::none_of(plain, [](char16_t c) { return ShrIsAlphabetic(c); }));
    // A lone year-first reading stays, as it is all there is. "10/11/12" loses it to the others
    // unless the user writes the year first.
    if (!mayBeginWithYear && readings.orders().size() > 1)
        readings[size_t(RFDateOrder::yearFirst)].reset();
    return readings;
}

// Nobody writes the month first with dots.
bool RFDateOrders::isToldBySigns(std::u16string_view text) const {
    return signOf(text) == u'.' && m_own != RFDateOrder::yearFirst;
}

// Dots outweigh a user's month first: "03.04.2026" is then 3 April, while "03/04/2026" follows
// m_own.
std::optional<RFDateOrder> RFDateOrders::usual(std::u16string_view text) const {
    return isToldBySigns(text) ? RFDateOrder::dayFirst : m_own;
}
