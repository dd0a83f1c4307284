// What people need to work with rows in a window: buttons for new ones, for saving in between, to search and to sort.
// They stand below the rows of a report that has no such buttons itself, and belong to the window alone.
#pragma once

#include "app/report.h"

bool hasSaveButton(const Report& report);

class RowButtons {
public:
    explicit RowButtons(Report& report);
    ~RowButtons();
    RowButtons(const RowButtons&) = delete;

private:
    Report& m_report;
    std::string m_undo; // takes them away
};
