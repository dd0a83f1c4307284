// There are two roads to a database: the classic one, and that through the driver module, which a DBMS name such as
// "ADO SQLite" chooses. Retrieve, update and reselect are the same code on both; this record holds all that differs.
#pragma once

// How fetched texts are taken.
struct ShrDbReading {
    bool trimsTexts = false;
    bool hasDecimalComma = false;
};

// As they stand here, they are those of the classic road without settings.
struct ShrDbRules {
    // Statements
    bool bindsValues = true;
    bool bindsBesideLists = true;      // also when an argument of the retrieve is an array
    bool keepsNullComparisons = false; // "= NULL" does not become "IS NULL"
    bool writesEmptyAsNull = false;    // in literals, for columns whose edit style says so
    bool quotesEveryName = false;
    char16_t quote = 0; // of names; 0: the database's own

    // Running them
    ShrDbReading reading;
    bool batchesRows = true;           // rows may wait for others, to be written in one go
    bool trustsUnknownCounts = false;  // a statement that does not say how many rows it changed has changed one
    bool isBusyWhileFetching = false;  // a host's transaction takes no other work during the event of a row
    bool checksCalls = false;          // of procedures with arguments, before the database sees them
    bool callsNothingIfUnable = false; // on a database without procedures, an update procedure changes no row
};
