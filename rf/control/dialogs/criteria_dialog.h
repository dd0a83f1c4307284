// The criteria grid in a dialog of its own, or as a page in a host's window.
#pragma once

#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/placed_report.h"
#include "rf/control/dialogs/report_dialog.h"

class RFCriteriaDialog final : public RFReportDialog {
public:
    // What a page tells the window around it
    struct Sheet {
        std::function<void()> changed, enterPressed;
        std::function<void(int id)> buttonWanted; // the tab key has reached the window's OK or Cancel button
    };

    RFCriteriaDialog(RFInstance&, const RFCriteriaQuestion&);
    RFCriteriaDialog(RFInstance&, const RFCriteriaQuestion&, const CVParent& window, Sheet);

    // Checks the criteria, tells the user what is missing, and saves them. Throws when the report ended.
    bool apply();
    const std::u16string& select() const { return m_select; } // with the criteria, once they are applied

private:
    void buildGrid(const RFCriteriaQuestion&);
    int hearGrid(RFEventCode);
    void goToButton(int id);
    void heard(int id, CVNotice) override;
    bool commanded(int id, int code) override;

    std::optional<Sheet> m_sheet;
    std::u16string m_select;
    std::unique_ptr<RFPlacedReport> m_grid; // null when no grid can be made for the select
};
