#include "runtime/value/clocks.h"

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <string>
#include <string_view>
#include <unordered_map>

namespace {

constexpr int64_t kDay = 24 * 60 * 60;
constexpr int64_t kDayOf1970 = 719162; // from 0001-01-01

// By how many seconds the local time is ahead of UTC.
int64_t offsetAt(int64_t moment) {
    const time_t seconds = moment;
    std::tm local{};
    return localtime_r(&seconds, &local) ? local.tm_gmtoff : 0;
}

// On nearly all days the clocks go on without a change. That is remembered, for rows have many times.
std::optional<int64_t> offsetOfDay(int64_t day) {
    thread_local std::unordered_map<int64_t, std::optional<int64_t>> offsets;
    thread_local std::string zone;
    const char* const current = std::getenv("TZ");
    if (const std::string_view now = current ? current : ""; now != zone) {
        zone = now;
        offsets.clear();
    }
    const auto [known, isNew] = offsets.try_emplace(day);
    if (isNew) {
        const int64_t before = offsetAt((day - 1) * kDay), behind = offsetAt((day + 2) * kDay);
        known->second = before == behind ? std::optional(before) : std::nullopt;
    }
    return known->second;
}

struct Offset {
    int64_t seconds;
    bool isOneOfTwo; // the clocks show the time once more, with another offset
};

// A time that they leave out, when they are put forward, is one of the clocks before.
Offset offsetOf(const RFDateTime& time) {
    if (const std::optional<int64_t> steady = offsetOfDay(time.dayNumber() - kDayOf1970))
        return {*steady, false};
    const int64_t shown = shrSecondsOfGreenwich(time);
    const int64_t before = offsetAt(shown - kDay), behind = offsetAt(shown + kDay);
    const bool isBefore = offsetAt(shown - before) == before, isBehind = offsetAt(shown - behind) == behind;
    return {isBehind ? behind : before, before != behind && isBefore && isBehind};
}

} // namespace

int64_t shrSecondsOfGreenwich(const RFDateTime& time) {
    return (time.dayNumber() - kDayOf1970) * kDay + (time.hour * 60 + time.minute) * 60 + time.second;
}

RFDateTime shrTimeOfGreenwich(int64_t seconds, int microseconds) {
    const auto days = std::chrono::floor<std::chrono::days>(std::chrono::seconds(seconds));
    const auto second = int(seconds - days.count() * kDay);
    return RFDateTime::fromDayNumber(days.count() + kDayOf1970)
        .withTimeOf(RFDateTime::time(second / 3600, second / 60 % 60, second % 60, microseconds));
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
    if (offsetOf(shown).isOneOfTwo)
        shown.setOffset(int(local.tm_gmtoff));
    return shown;
}

bool shrComesTwice(const RFDateTime& local) {
    return offsetOf(local).isOneOfTwo;
}

// Before there were time zones, clocks followed the sun in each town: such a moment is given in UTC.
RFDateTime shrWithZone(const RFDateTime& local) {
    if (local.offset() || !local.hasDate() || !local.hasTime())
        return local;
    const int64_t offset = offsetOf(local).seconds;
    RFDateTime moment = local;
    if (moment.setOffset(int(offset)))
        return moment;
    moment = shrTimeOfGreenwich(shrSecondsOfGreenwich(local) - offset, local.microseconds);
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
