// The new row that Tab, Enter and Down offer behind the last one. It is removed again when the user leaves it
// unchanged.
#pragma once

#include <cstdint>

class RFRowframeCtrl;

class RFOfferedRow {
public:
    explicit RFOfferedRow(RFRowframeCtrl& control) : m_control(control) {}

    bool goTo();         // from the last row; false when there is none to go to
    int number() const;  // from 1, while nobody has written in it; else 0
    void keep();         // the user has asked for a new row, so it stays
    void withdraw();     // removes the row if it is unchanged
    void followCursor(); // withdraws it when the cursor is elsewhere after what is being done now

private:
    RFRowframeCtrl& m_control;
    int32_t m_id = 0; // 0: none
};
