// Buttons for new rows and for deleting them, below a table that --select made. They belong to its window alone.
#pragma once

#include "report.h"

class RowButtons {
public:
    explicit RowButtons(Report& report); // none where no rows can be saved
    ~RowButtons();
    RowButtons(const RowButtons&) = delete;

private:
    Report& m_report;
    std::string m_footerHeight; // without them
};
