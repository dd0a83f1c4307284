// What is known of a report only while its select runs.
#pragma once

#include "runtime/database/transaction.h"

#include <functional>

class RFColumnTable;

// What a person has written for an argument is read once the database can tell what it is compared with.
struct RFWrittenArguments {
    std::function<bool(CVTransaction&)> read; // false: the transaction has the error
};

// A report without declared columns takes them from its select while that runs, or from the first rows if necessary.
struct RFOpenColumns {
    // Called before the select runs. False when an argument does not suit it; the transaction then has the error.
    std::function<bool(CVTransaction&)> readArguments;
    // Returns the table that takes the rows. Null when there can be none; the transaction then has the error.
    std::function<RFColumnTable*(CVTransaction&, ShrDbStatement& running)> learn;
    std::function<int()> rowCount; // of that table
    bool haveListsOneText = false; // what parts the values of an argument depends on their type
    bool areTyped = false;         // into the dialog, as people of the user's region write
};
