// Moments, and what the clocks of the user's place show then. A time without a zone is one of these clocks.
#pragma once

#include "runtime/value/datetime.h"

#include <optional>

// The seconds from the beginning of 1970 to a time in UTC.
int64_t shrSecondsOfGreenwich(const RFDateTime& time);
RFDateTime shrTimeOfGreenwich(int64_t seconds, int microseconds = 0);
// What the clocks here show so many seconds after that beginning. Nothing outside the years 1 to 9999. When they are
// put back, an hour comes twice: a time in it keeps its zone, which says what was meant.
std::optional<RFDateTime> ShrLocalTimeOf(int64_t seconds);

bool shrComesTwice(const RFDateTime& local);

// The same moment with its zone, for other places. Of an hour that comes twice databases take the second one, and so
// does this.
RFDateTime shrWithZone(const RFDateTime& local);
// What the clocks here show at the moment; a time without a zone stays.
RFDateTime shrByOwnClocks(const RFDateTime& moment);
