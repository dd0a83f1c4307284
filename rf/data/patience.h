// The progress of long database work in a window. A line below it appears after a moment, tells how many rows are done,
// and its Cancel button or Esc ends the work, also while the database runs a statement or waits for a lock.
#pragma once

#include "platform/desktop/kept_input.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/wait_cursor.h"
#include "runtime/database/waiting.h"

#include <chrono>
#include <optional>
#include <string>

class CVProgressDialog;

class RFPatience {
public:
    // Work inside of other work shares the box of the outer one. `rows` is shown where goesOn is not called.
    RFPatience(RFInstance& instance, std::u16string_view work, int rows = 0);
    ~RFPatience();
    RFPatience(const RFPatience&) = delete;

    static bool isEndedByUser() { return s_outermost && s_outermost->m_isCancelled; }
    // The next rows that goesOn is told of come on top of those before.
    static void countOn();
    // For a Cancel button in the report itself.
    static void end();
    // To be called regularly by the running work. False once the user or another thread has cancelled it. Throws when
    // the report has ended meanwhile.
    static bool goesOn(int rows);
    // Messages are processed in the middle of work on these rows. Windows then keep their picture: to paint would lay
    // out again all that has changed, each time.
    static bool isAskingAbout(const RFInstance& instance);
    // To be called after a statement, because messages are processed while the database runs it. Throws when the report
    // has ended.
    static void requireReport();
    // Hides the box before another message or question is shown. Whoever types finishes their word first: a message
    // would cut it. Throws when the report has ended.
    static void rest();

private:
    bool ask();
    void letFinishTyping();

    const RFCursor m_cursor;
    RFInstance& m_instance;
    const std::u16string m_work;
    std::chrono::steady_clock::time_point m_begin = std::chrono::steady_clock::now();
    std::chrono::steady_clock::time_point m_nextLook = m_begin;
    int m_rows = 0, m_rowsBefore = 0;
    bool m_isCancelled = false, m_isResting = false, m_isAsking = false;
    CVStillMeant m_isStillMeant; // what is typed and clicked meanwhile
    std::unique_ptr<CVProgressDialog> m_dialog;
    std::optional<ShrDbWaiting> m_waiting; // only when a user can see the box
    static thread_local RFPatience* s_outermost;
};
