// What people need to work with rows in a window: buttons for new ones, for saving in between, to search and to sort.
// They stand below the rows of a report that has no such buttons itself, and belong to the window alone.
#pragma once

#include "app/report.h"

bool hasSaveButton(const Report& report);

class RowButtons {
public:
    RowButtons(Report& report, bool hasDatabase, bool keepsChanges);
    ~RowButtons();
    RowButtons(const RowButtons&) = delete;

    // While the report is written as it is on paper.
    class Away {
    public:
        explicit Away(std::optional<RowButtons>& buttons) : m_buttons(buttons ? &*buttons : nullptr) {
            if (m_buttons)
                m_buttons->takeAway();
        }
        ~Away() {
            if (m_buttons)
                m_buttons->bring();
        }
        Away(const Away&) = delete;

    private:
        RowButtons* m_buttons;
    };

private:
    void bring();
    void takeAway();

    Report& m_report;
    std::string m_change, m_undo; // of the definition, for bring and takeAway
};
