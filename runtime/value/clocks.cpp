#include "runtime/value/clocks.h"

#include <chrono>
#include <ctime>

namespace {

constexpr int64_t kDay = 24 * 60 * 60;
constexpr int64_t kDayOf1970 = 719162; // from 0001-01-01

// By how many seconds the clocks here are before those of Greenwich.
int64_t offsetAt(int64_t moment) {
    const time_t seconds = moment;
    std::tm local{};
    return localtime_r(&seconds, &local) ? local.tm_gmtoff : 0;
}

struct Offset {
    int64_t seconds;
    bool isOneOfTwo; // the clocks show the time once more, with another offset
};

// A time that they leave out, when they are put forward, is one of the clocks before.
Offset offsetOf(int64_t shown) {
    const int64_t before = offsetAt(shown - kDay), behind = offsetAt(shown + kDay);
    if (before == behind)
        return {before, false};
    const bool isBefore = offsetAt(shown - before) == before, isBehind = offsetAt(shown - behind) == behind;
    return {isBehind ? behind : before, isBefore && isBehind};
}

RFDateTime timeOfGreenwich(int64_t seconds, int microseconds) {
    const auto days = std::chrono::floor<std::chrono::days>(std::chrono::seconds(seconds));
    const auto second = int(seconds - days.count() * kDay);
    return RFDateTime::fromDayNumber(days.count() + kDayOf1970)
        .withTimeOf(RFDateTime::time(second / 3600, second / 60 % 60, second % 60, microseconds));
}

} // namespace

int64_t shrSecondsOfGreenwich(const RFDateTime& time) {
    return (time.dayNumber() - kDayOf1970) * kDay + (time.hour * 60 + time.minute) * 60 + time.second;
}

std::optional<RFDateTime> ShrLocalTimeOf(int64_t seconds) {
    const time_t moment = seconds;
    std::tm local{};
    if (!localtime_r(&moment, &local) || local.tm_year > 9999)
        return std::nullopt;
    const std::optional<RFDateTime> date =
        RFDateTime::checkedDate(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday);
    const std::optional<RFDateTime> time = RFDateTime::checkedTime(local.tm_hour, local.tm_min, local.tm_sec);
    if (!date || !time)
        return std::nullopt;
    RFDateTime shown = date->withTimeOf(*time);
    if (offsetOf(shrSecondsOfGreenwich(shown)).isOneOfTwo)
        shown.setOffset(int(local.tm_gmtoff));
    return shown;
}

bool ShrRepeatedTimes::has(const RFDateTime& local) {
    const auto [day, isNew] = m_hasChange.try_emplace(local.dayNumber(), false);
    if (isNew) {
        const int64_t midnight = shrSecondsOfGreenwich(local.dateOnly().withMidnight());
        day->second = offsetAt(midnight - kDay) != offsetAt(midnight + 2 * kDay);
    }
    return day->second && offsetOf(shrSecondsOfGreenwich(local)).isOneOfTwo;
}

// Before there were zones, towns had clocks that went by the sun: such a moment is told by those of Greenwich.
RFDateTime shrWithZone(const RFDateTime& local) {
    if (local.offset() || !local.hasDate() || !local.hasTime())
        return local;
    const int64_t shown = shrSecondsOfGreenwich(local), offset = offsetOf(shown).seconds;
    RFDateTime moment = local;
    if (moment.setOffset(int(offset)))
        return moment;
    moment = timeOfGreenwich(shown - offset, local.microseconds);
    moment.setOffset(0);
    return moment;
}

RFDateTime shrByOwnClocks(const RFDateTime& moment) {
    const std::optional<int> offset = moment.offset();
    std::optional<RFDateTime> shown = offset ? ShrLocalTimeOf(shrSecondsOfGreenwich(moment) - *offset) : std::nullopt;
    if (!shown)
        return moment;
    shown->microseconds = moment.microseconds;
    return *shown;
}
