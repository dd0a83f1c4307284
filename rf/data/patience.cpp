/*
 * Keeps a window responsive while database work runs in its thread, and lets the user end that
 * work. The first RFPatience that may show a box enters itself in s_outermost; inner ones leave it
 * there, and the static calls go to it. Both goesOn and the callback given to ShrDbWaiting lead to
 * ask(), which processes messages and shows the box. Cancelling only raises m_isCancelled, which
 * stays raised, so the work itself must stop when goesOn gives false.
 */
#include "rf/data/patience.h"

#include "platform/desktop/application.h"
#include "platform/printing/print_dialogs.h"
#include "platform/process/library_call.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/rows/store/column_table.h"

#include <thread>

namespace {
constexpr std::chrono::milliseconds kMoment(1000); // shorter work shows no box
constexpr std::chrono::milliseconds kPause(50);    // between two calls that process the user's input
constexpr std::chrono::milliseconds kAnswers(20);  // that each of them gives to screen readers

// Who waits for a list sits before the report that it belongs to.
RFInstance& shownWith(RFInstance& instance) {
    // Climbs until a report has neither parent nor owner, so a list inside a nested report leads
    // to the outermost report.
    RFInstance* const parent = rfNestedParent(instance);
    RFInstance* const owner = parent ? parent : rfDropDownOwner(instance);
    return owner ? shownWith(*owner) : instance;
}
} // namespace

thread_local RFPatience* RFPatience::s_outermost = nullptr;

RFPatience::RFPatience(RFInstance& instance, std::u16string_view work, int rows)
    : m_cursor(instance), m_instance(shownWith(instance)), m_work(work), m_rows(rows) {
    // An object that returns here never enters s_outermost: its destructor leaves the outer one
    // alone, and static calls still reach that one.
    if (s_outermost || !m_instance.display->isInWindow() || !rfMayAskUser(instance))
        return;
    s_outermost = this;
    m_isStillMeant = m_instance.extensions.ask.whatIsSeen(m_instance);
    m_waiting.emplace([this] { return ask(); });
}

RFPatience::~RFPatience() {
    if (s_outermost != this)
        return;
    s_outermost = nullptr;
    if (!m_dialog && std::chrono::steady_clock::now() - m_begin > kPause)
        const CVKeptInput behind(m_isStillMeant); // short work leaves what comes meanwhile to the end
}

void RFPatience::countOn() {
    // After 200 rows and countOn(), goesOn(5) shows 205 rows.
    if (s_outermost)
        s_outermost->m_rowsBefore = s_outermost->m_rows;
}

void RFPatience::end() {
    if (s_outermost)
        s_outermost->m_isCancelled = true;
}

bool RFPatience::goesOn(int rows) {
    RFPatience* const patience = s_outermost;
    if (!patience || ShrDbWaiting::isGivenUp())
        return !ShrDbWaiting::isGivenUp();
    patience->m_rows = patience->m_rowsBefore + rows;
    const bool goesOn = patience->ask();
    // Messages were processed in ask(), and the report may have ended in one of them. The caller
    // must not go on with it then.
    patience->m_instance.stopIfEnded();
    return goesOn;
}

bool RFPatience::isAskingAbout(const RFInstance& instance) {
    // Compares the row stores, not the instances, so that reports sharing their rows are found
    // too.
    return s_outermost && s_outermost->m_isAsking &&
           &s_outermost->m_instance.columns->rows() == &instance.columns->rows();
}

void RFPatience::requireReport() {
    if (s_outermost && s_outermost->m_dialog)
        s_outermost->m_instance.stopIfEnded();
}

void RFPatience::rest() {
    if (!s_outermost)
        return;
    s_outermost->letFinishTyping();
    // The next ask() counts the moment from its own call, so that time spent on the message does
    // not bring the box back at once.
    s_outermost->m_isResting = true;
    s_outermost->m_dialog.reset();
}

void RFPatience::letFinishTyping() {
    const RFRaisedFlag asking(m_isAsking);
    std::optional<CVKeptInput> keeper;
    if (!m_dialog)
        keeper.emplace(m_isStillMeant);
    while (!m_isCancelled && cvProcessMessages() && CVKeptInput::isComing())
        std::this_thread::sleep_for(kPause);
    m_instance.stopIfEnded();
}

bool RFPatience::ask() {
    const auto now = std::chrono::steady_clock::now();
    if (std::exchange(m_isResting, false))
        m_begin = now;
    // Keeps frequent calls cheap: they do nothing until 1000 ms after the start, and later until
    // 50 ms after the last look has ended.
    if (now < m_nextLook || now - m_begin < kMoment)
        return !m_isCancelled;
    const RFRaisedFlag asking(m_isAsking);
    if (!m_dialog) {
        m_dialog = std::make_unique<CVProgressDialog>(
            m_work, [this] { m_isCancelled = true; }, m_isStillMeant);
        m_isCancelled |= !cvProcessMessages() || m_instance.hasEnded(); // keys from before the box do not answer it
    }
    if (m_dialog) { // also while a commit goes on that nobody can end any more
        m_dialog->show(m_rows > 0 ? rfFormatMessage(m_rows == 1 ? u"%ld row" : u"%ld rows", {m_rows})
                                  : u"Waiting for the database");
        m_isCancelled |= !cvProcessMessages(kAnswers) || m_instance.hasEnded();
        if (m_isCancelled) { // a server may take its time even for that
            m_dialog->show(u"Ending");
            cvProcessMessages();
        }
    }
    m_nextLook = std::chrono::steady_clock::now() + kPause;
    return !m_isCancelled;
}
