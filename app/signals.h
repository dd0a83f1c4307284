// Ctrl+C, `timeout` and a session that closes end the program. What a server still does for it goes on without it, for
// hours perhaps: that is ended first.
#pragma once

#include <rowframe.h>

// From now on, for the work of this report.
void endWorkBySignals(RFWindow);
// The same when the reader of a pipe, the standard output, leaves before the first row: the system tells only who
// writes.
void endWorkWithoutReader();
void noteReaderHasRows(); // from now on he may leave with all that he wants
// Whether one has come: what was read until then is no result.
bool isEndedBySignal();
// Ends the program by the signal that came, if there was one, as whoever sent it expects.
void endBySignal();
