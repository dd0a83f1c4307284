// Somebody waits at a window. Work that takes longer than a moment says how far it is, in a box whose button, and Esc,
// ends it; also while the database thinks, or waits for a lock that somebody else holds.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/report/wait_cursor.h"
#include "runtime/database/waiting.h"

#include <chrono>
#include <optional>
#include <string>

class CVProgressDialog;

class RFPatience {
public:
    // Work inside of other work belongs to that.
    RFPatience(RFInstance& instance, std::u16string_view work);
    ~RFPatience();
    RFPatience(const RFPatience&) = delete;

    static bool isEndedByUser() { return s_outermost && s_outermost->m_isCancelled; }
    // A button of the report, too, may end the work.
    static void end();
    // For the work at hand, now and then. False once the user, or another thread, has given it up. Throws when the
    // report ended meanwhile.
    static bool goesOn(int rows);
    // The database has answered, and messages went through before that: throws when the report has ended.
    static void requireReport();
    // Before the user reads or answers something else.
    static void rest();

private:
    bool ask();

    const RFCursor m_cursor;
    const RFInstance& m_instance;
    const std::u16string m_work;
    std::chrono::steady_clock::time_point m_begin = std::chrono::steady_clock::now();
    std::chrono::steady_clock::time_point m_nextLook = m_begin;
    int m_rows = 0;
    bool m_isCancelled = false, m_isResting = false;
    std::unique_ptr<CVProgressDialog> m_dialog;
    std::optional<ShrDbWaiting> m_waiting; // when there is somebody
    static thread_local RFPatience* s_outermost;
};
