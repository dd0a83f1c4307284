// Text and pictures need an application object. A host with windows has one of its own; for any other, the first use
// makes one. It uses the display only when a window is what was wanted first: reports come out of a server the same.
// One that the host makes while ours is there shows no windows. One without graphics cannot draw.
#pragma once

#include <chrono>

// Call it on the thread that will show windows, if any will.
void cvEnsureApplication(bool forWindows = false);

// A host that has ended its own may make another one later. What we draw in between gets one that ends with the work:
// call this when no work is left.
void cvEndGuestApplication();

// How many there have been before this one: fonts of an application that has ended are of no use.
int cvEndedApplications();

// Whether anybody could see a window and answer a question.
bool cvHasDisplay();

// Lets the messages of users and windows through while something long runs. False when the application is to end.
// For so long also those that only follow once others are answered: screen readers ask one thing after the other.
bool cvProcessMessages(std::chrono::milliseconds untilReadersAreAnswered = {});
