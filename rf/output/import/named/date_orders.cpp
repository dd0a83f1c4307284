#include "rf/output/import/named/date_orders.h"

#include "platform/locale.h"
#include "runtime/settings.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kPatterns[] = {u"d/m/yyyy", u"m/d/yyyy", u"yyyy/m/d"};

// Without a country there is only what programs fall back to.
bool isChosen(const ShrRegion& region) {
    const auto isSet = [](std::u16string_view key) { return !ShrProfileGetString(u"intl", key).empty(); };
    return !region.language.empty() || !cvUserLanguage().empty() || isSet(u"sShortDate") || isSet(u"iDate");
}

std::optional<RFDateOrder> orderOf(const ShrRegion& region) {
    const std::u16string pattern = ShrLower(region.shortDate);
    const size_t first = pattern.find_first_of(u"dmy");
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

} // namespace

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

size_t RFDateReadings::count() const {
    return size_t(std::ranges::count_if(*this, [](const auto& reading) { return reading.has_value(); }));
}

RFDateOrders::RFDateOrders(const ShrRegion& region) : m_regions{region, region, region}, m_own(orderOf(region)) {
    for (size_t order = 0; order < m_regions.size(); ++order)
        if (!m_own || size_t(*m_own) != order)
            m_regions[order].shortDate = kPatterns[order];
}

RFDateReadings RFDateOrders::read(std::u16string_view text, bool isForDay) const {
    RFDateReadings readings;
    const std::u16string plain = shrWithPlainSigns(text);
    for (size_t order = 0; order < readings.size(); ++order) {
        readings[order] = ShrZonedTimeParse(plain, m_regions[order], isForDay);
        if (!readings[order])
            readings[order] = ShrDateTimeParse(plain, ShrDateTimeKind::dateTime, m_regions[order]);
    }
    // Two digits in front are a year to those who write it first, and may be one where dates look like 26-01-31.
    const bool isShortYear = !shrHasWholeYear(plain) && m_own != RFDateOrder::yearFirst && signOf(plain) != u'-';
    if (isShortYear && readings.count() > 1)
        readings[size_t(RFDateOrder::yearFirst)].reset();
    return readings;
}

std::optional<RFDateOrder> RFDateOrders::usual(std::u16string_view text) const {
    return signOf(text) == u'.' && m_own != RFDateOrder::yearFirst ? RFDateOrder::dayFirst : m_own;
}
