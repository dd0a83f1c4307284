// Text and pictures need an application object. A host with windows has one of its own; for any other, the first use
// makes one that needs no display.
#pragma once

// Call it on the thread that will show windows, if any will.
void cvEnsureApplication();

// Lets the messages of users and windows through while something long runs. False when the application is to end.
bool cvProcessMessages();
