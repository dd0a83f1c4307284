// What people see of their changes until the database has them: a bar beside each changed row. Where the database has
// refused a row the bar has the colour of a warning, and the reason is told when somebody comes to the row. The
// window's title has the first reason until all is saved.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/data/window_saves.h"

#include <map>

class CVDevice;
class RFRowframeCtrl;
struct RFInstance;

class RFUnsavedRows { // among the states of a report
public:
    // After a save, while people may be typing: nothing takes the keys from them.
    void hear(RFRowframeCtrl&, const RFWindowSaved&);
    void tellReason(RFRowframeCtrl&);                 // of the current row, if it was refused
    bool isRefused(const RFInstance&, int row) const; // as it is now; counted from 0
    bool isNothingSaved() const { return !m_failure.empty(); }
    // Refused rows, when nothing else is changed: who saves again has to decide what becomes of them.
    // A box tells the first reason, and no note does so beside it.
    std::vector<RFRefusedRow> undecided(const RFInstance&);

private:
    struct Refused {
        RFRefusedRow row;
        int32_t changes = 0;      // of the row by then
        std::u16string text = {}; // with what is refused
    };
    void note(RFInstance&, RFRefusedRow);
    std::u16string summary(const RFInstance&) const;

    std::map<int32_t, Refused> m_refused; // by ids
    std::u16string m_failure;             // why nothing is saved, though no row is to blame
    int32_t m_told = 0;                   // the row whose reason was told last
};

CVRect rfMarksOfUnsavedRows(const RFInstance&); // where they stand; empty where there are none
void rfPaintUnsavedRows(RFInstance&, CVDevice&);
