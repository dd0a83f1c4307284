// The new row to which keys lead behind the last one. Nobody has asked for it: it goes again when nobody writes in it.
#pragma once

#include <cstdint>

class RFRowframeCtrl;

class RFOfferedRow {
public:
    explicit RFOfferedRow(RFRowframeCtrl& control) : m_control(control) {}

    bool goTo();         // from the last row; false when there is none to go to
    int number() const;  // from 1, while nobody has written in it; else 0
    void keep();         // somebody has asked for it now
    void withdraw();     // nobody wants it any more
    void followCursor(); // withdraws it when the cursor is elsewhere after what is being done now

private:
    RFRowframeCtrl& m_control;
    int32_t m_id = 0; // 0: none
};
