// People go on while a window saves. It does what a laptop does that works without its database
// (rf/engine/rows/changes/ledger.h): it sends what has changed, and an answer tells which versions are saved. What is
// typed meanwhile is the next change.
//
//     the window's thread                            threads of a copy that nobody sees
//     rfSaveBehind: sends the changes            ->  takes them, and updates the database on a connection of its own
//     people type on
//     takes the answer, and tells who asked      <-  which versions are saved, and which rows are refused
//
// The copy shares nothing with the window but texts that do not change. Where a host hears the statements, or brings
// its transaction, there is no copy, and the window waits for rfSaveRows.
#pragma once

#include "rf/engine/report/above/questions.h"

#include <functional>

class RFRowframe;

struct RFWindowSaved {
    int saved = 0;                          // how many rows
    std::vector<RFRefusedRow> refused = {}; // by their ids here
    std::u16string failure = {};            // why nothing is saved, though no row is to blame
};
using RFHearSaved = std::function<void(const RFWindowSaved&)>;

bool rfMaySaveBehind(RFRowframe&);
// Once people work in a field, before they have changed it: to log in and to ask about the table takes longer than a
// save. Who only looks at the rows needs no connection.
void rfPrepareToSave(RFRowframe&);
// `hear` is called on the window's thread. While another save runs, this one follows it.
void rfSaveBehind(RFRowframe&, RFHearSaved hear);
bool rfIsSavingBehind(const RFRowframe&);
// Waits for the answer, and takes it. To be called before work that replaces the rows, or needs all of them saved.
void rfFinishSaving(RFRowframe&);
