// What the library has to say, and how the program says that something failed.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// What the program works on, a report and a database: each line names them, so that a log of many runs tells them
// apart.
void nameWork(std::vector<std::string> names);

// Warnings are printed at once. Errors wait, since they are mostly the reason for a failure that is about to be told.
void listenToLibrary();
void sayWaitingErrors();
bool hasWaitingErrors();
// What failed, with what the library said of it, for a message box.
std::string withWaitingErrors(std::string what);
// Everything once: what failed and why, and below it what else the library said. Gives all of it.
std::string sayFailure(const std::string& what);

// What helps against a failure of the database, in words of the command line; empty when nobody knows.
std::string_view mendOf(const std::string& failure);

// "NAME:3:14: " and the error; for one that names a line and column, also that line and a mark under the place.
std::string markedError(const std::string& name, const std::string& text, const std::string& error);
