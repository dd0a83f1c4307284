// A file that comes twice, as from a bank: all of its rows are in the database already.
#pragma once

class RFRowframe;

// Asks for the last `count` rows, which an import has just brought. False also where equal rows may come again: without
// a day, or a single one.
bool rfHaveComeBefore(RFRowframe& report, int count);
