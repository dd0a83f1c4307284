// A report that is a control of a dialog.
#pragma once

#include "platform/dialogs/dialog.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/report/rowframe.h"

class RFPlacedReport final : private RFMessageTarget {
public:
    // Called for all events of the report; their arguments are in the instance. Returns the result of the event.
    using Listener = std::function<int(RFEventCode)>;

    RFPlacedReport(std::unique_ptr<RFInstance> instance, CVDialog& dialog, int place, uint32_t style,
                   Listener listener);
    ~RFPlacedReport() override;

    RFInstance& instance() const { return m_instance; }
    RFRowframe& report() const { return *m_instance.report; }
    RFRowframeCtrl& control() const;
    void modify(std::u16string_view request) const;
    bool isThere() const { return m_live.get() != nullptr; } // it ends with the host's window, if it stands in one

private:
    int64_t WindowProc(uint32_t, int64_t, int64_t) override { return 0; }
    CVParent asParent() const override { return m_place; }

    RFInstance& m_instance;
    const RFInstanceRef m_live;
    const CVParent m_place;
    uint32_t m_window = 0;
};

// The height that a line of a dialog's font needs, in thousandths of an inch.
int rfDialogLineHeight(const CVDialogFont&);
