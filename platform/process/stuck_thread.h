// A thread of ours may wait for a peer that never answers, deep inside of somebody else's library. The kernel tells on
// which connection.
#pragma once

#include <sys/types.h>

// Cuts the connection on which the thread waits: its call fails at once, as if the peer had closed. False when it waits
// for something else, or for nothing.
bool cvCutConnectionOf(pid_t thread);
