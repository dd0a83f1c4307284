// The events of the program's reports: what they told, for whoever asks later, and what decides about their answers.
// One report is at work at a time.
#pragma once

#include <rowframe.h>

#include <functional>
#include <string>

struct Events {
    std::string databaseError;                               // the last one, until the next update
    int64_t addedRows = 0, changedRows = 0, deletedRows = 0; // in the database, by the last update
    bool wasEdited = false;                                  // since the user got the window

    bool hasNewWork = false;        // since keepWork was done
    std::function<bool()> keepWork; // once somebody has left a row: the program may be ended at any time

    bool haveRowsCome = false; // from the database or a filter, since the last button was pressed

    bool isShowing = false;      // somebody looks at the window, so errors belong in boxes
    bool areErrorsKnown = false; // the user has read them, and tries the same again
};
Events& events();
void listenTo(RFInstance* instance);

// The database's own words behind it, if there were any.
std::string withDatabaseError(const std::string& what);
