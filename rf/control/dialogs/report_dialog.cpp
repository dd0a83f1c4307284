/*
 * Ties dialogs to the life of their report and lets hosts reach them from outside. Constructors
 * and destructors keep a list of the dialogs that exist, in which commands and keys find the
 * newest one for a dialog table. When a report ends, its Ender walks the same list and closes that
 * report's dialogs with result 0. Calls that wait for the user check afterwards whether the report
 * still exists, and throw if not.
 */
#include "rf/control/dialogs/report_dialog.h"

#include "include/rowframe/dialogs.h"
#include "platform/dialogs/user.h"
#include "rf/control/control_window.h"
#include "rf/control/message_table.h"
#include "rf/engine/definition/help.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

namespace {
// In order of construction, so the newest is at the back. Being per thread, it finds a dialog only
// on the thread that constructed it.
thread_local std::vector<RFReportDialog*> openDialogs;
} // namespace

// Goes with the report.
struct RFReportDialog::Ender {
    explicit Ender(const RFInstance& instance) : instance(instance) {}
    void reportEnded() const {
        // Only addresses are compared. The flag is cleared before the dialog is ended, so that
        // notices sent on the way out no longer reach the derived class.
        for (RFReportDialog* dialog : openDialogs)
            if (dialog->m_hasReport && &dialog->m_instance == &instance) {
                dialog->m_hasReport = false;
                dialog->end(0);
            }
    }
    const RFInstance& instance;
};

RFReportDialog::RFReportDialog(RFInstance& instance, const CVDialogTemplate& table, int helpButton,
                               std::u16string RFHelpSettings::*topic)
    : m_instance(instance), m_dialog(table, *this), m_table(table), m_helpButton(helpButton), m_topic(topic) {
    if (instance.report->settings.help.file.empty())
        m_dialog.setShown(helpButton, false);
    // One Ender is enough for several dialogs of an instance, since it goes through the whole
    // list.
    instance.states.of<Ender>(instance);
    openDialogs.push_back(this);
}

RFReportDialog::~RFReportDialog() {
    std::erase(openDialogs, this);
}

// A nested report has its dialogs owned by the window of the report that it is nested in. Without
// a control the parent is empty.
CVParent RFReportDialog::ownerOf(const RFInstance& instance) {
    const RFRowframeCtrl* control = rfWindowGetRowframeCtrl(rfControlOf(rfNestedOwner(instance)));
    return control ? control->asParent() : CVParent();
}

bool RFReportDialog::mayOpen(const RFInstance& instance) {
    // A nested or drop-down report passes without a control of its own.
    return rfMayAskUser(instance) && (instance.isNestedChild || instance.isDropDownChild || rfControlOf(instance) != 0);
}

// Tables are told apart by address, so callers must pass the very object that the dialog was made
// with; an equal copy finds nothing.
RFReportDialog* RFReportDialog::lastOf(const CVDialogTemplate& table) {
    const auto found = std::find_if(openDialogs.rbegin(), openDialogs.rend(),
                                    [&](const RFReportDialog* dialog) { return &dialog->m_table == &table; });
    return found == openDialogs.rend() ? nullptr : *found;
}

int64_t RFReportDialog::procedure(const CVDialogTemplate& table, uint32_t message, int64_t first) {
    RFReportDialog* open = lastOf(table);
    if (!open)
        return 0;
    // For a command the low half is the control and the high half the notice. For the wheel only
    // the high half counts.
    const RFParameter pair{first};
    if (message == RF_WM_VSCROLL)
        return open->scrolled(pair.low(), pair.high());
    if (message == RF_WM_MOUSEWHEEL)
        open->wheelTurned(pair.high());
    if (message == RF_WM_COMMAND)
        open->command(pair.low(), pair.high());
    // The message that starts a dialog is acknowledged without any work, as the dialog has been
    // set up by its constructor.
    return message == RF_WM_COMMAND || message == RF_WM_MOUSEWHEEL || message == RF_WM_INITDIALOG;
}

void RFReportDialog::command(int id, int code) {
    rfWithoutExceptions([&] {
        // Once the report has ended, commands skip the derived class and become plain clicks.
        // Cancel still works that way, because noticed() handles it first.
        if (!hasReport() || !commanded(id, code))
            m_dialog.click(id);
    });
}

bool RFReportDialog::sendKey(const CVDialogTemplate& table, const CVKeyStroke& stroke) {
    RFReportDialog* open = lastOf(table);
    // These two keys never reach the focused control: they press OK and Cancel.
    if (open && (stroke.key == CVKey::enter || stroke.key == CVKey::escape))
        return open->m_dialog.click(stroke.key == CVKey::enter ? kOkButton : kCancelButton), true;
    return open && open->keyPressed(open->m_dialog.focused(), stroke);
}

int RFReportDialog::run(const CVParent& owner) {
    m_instance.stopIfEnded();
    const int result = m_dialog.run(owner ? owner : ownerOf(m_instance));
    // If the report ended meanwhile, the 0 that its Ender gave is not returned as a Cancel: this
    // throws instead.
    m_instance.stopIfEnded();
    return result;
}

// The order matters. Cancel must work without a report, while help and heard() both use it. What
// heard() throws is stopped here and does not pass into the dialog's own code.
void RFReportDialog::noticed(int id, CVNotice notice) {
    if (notice == CVNotice::clicked && id == kCancelButton)
        return end(0);
    if (!hasReport())
        return;
    if (notice == CVNotice::clicked && id == m_helpButton)
        rfShowHelpTopic(*m_instance.report, m_instance.report->settings.help.*m_topic);
    else
        rfWithoutExceptions([&] { heard(id, notice); });
}

void RFReportDialog::warn(std::u16string_view text, RFMessage usualTitle) {
    cvShowMessageBox(m_instance.messageTitle.empty() ? rfLoadMessage(usualTitle) : m_instance.messageTitle, text,
                     m_dialog.asParent());
    // The box waits for the user, and the report may have ended by the time it closes.
    m_instance.stopIfEnded();
}

RFInstance& rfColumnSource(RFInstance& instance) {
    return instance.report->rowOwner().instance;
}

std::vector<int> rfListedColumns(const RFInstance& shown) {
    // A crosstab is described by its design: the columns copied for its values change with the data.
    const RFInstance* const design = rfDesignCopyOf(shown);
    const RFInstance& instance = design ? *design : shown;
    std::vector<int> listed;
    // Computed columns that are not fetched are left out, and so is number 0.
    for (int number = 1; number < instance.columns->count(); ++number)
        if (instance.columns->columns[size_t(number)].isFetched())
            listed.push_back(number);
    return listed;
}
