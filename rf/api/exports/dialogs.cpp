// Exported functions: dialogs and their procedures.
#include "include/rowframe/dialogs.h"

#include "platform/dialogs/file_box.h"
#include "platform/dialogs/user.h"
#include "platform/process/module.h"
#include "resources/dialogs/tables.h"
#include "rf/api/entry.h"
#include "rf/api/host_arguments.h"
#include "rf/control/control_window.h"
#include "rf/control/dialogs/criteria_dialog.h"
#include "rf/control/message_table.h"
#include "rf/control/rows/find_text.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"

#include <map>

namespace {

// Shared by the dialogs for expressions and for validation rules. Without a place for the result
// no dialog is shown at all. If the user does not confirm, the place is left untouched and
// RF_REFUSED is answered.
int16_t editExpression(RFWindow window, RFExpressionQuestion question, char16_t** out) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const auto text = out ? rfExpressionDialog(report.instance, question) : std::nullopt;
        // A confirmed but empty text is given as null, so a host has to expect a null pointer
        // together with the answer 0. Other texts are new ones made for the host.
        if (text)
            *out = text->empty() ? nullptr : rfNewHostText(*text);
        return text ? 0 : out ? rfRefuse(RF_REFUSED, kNotConfirmed) : rfRefuse(RF_UNKNOWN, kNoPlace);
    });
}

// Besides building the question this has a lasting effect: criteria that come with names replace
// the saved criteria of the query mode. rfQryDialog and rfInvokeCriteriaUpdate later read their
// answer from there.
RFCriteriaQuestion criteriaQuestion(RFInstance& instance, const char16_t* select, const RFArgumentInfo* names,
                                    const char16_t* criteria, const RFArgumentInfo* selectArguments) {
    RFCriteriaQuestion question{std::u16string(rfHostText(select)), rfArgumentsOfHost(selectArguments)};
    if (names) {
        // The list is created before it is filled, so names that hold no entry give an empty list,
        // which differs from no list at all when the host passes null.
        question.names.emplace();
        for (const RFRetrieveArgument& argument : rfArgumentsOfHost(names))
            question.names->push_back(argument.name);
    }
    // Null criteria leave the saved ones as they are, while an empty text replaces them.
    if (names && criteria)
        RFQueryMode::of(instance).savedCriteria = criteria;
    return question;
}

// The criteria grid in a window of the host.
class CriteriaPage {
public:
    CriteriaPage(RFWindow window, RFCriteriaPage& record) : m_window(window), m_record(record) {}

    // The pages by their host window. Never destroyed, because windows may still exist when the program ends.
    static std::map<RFWindow, std::shared_ptr<CriteriaPage>>& all() {
        static auto& pages = *new std::map<RFWindow, std::shared_ptr<CriteriaPage>>;
        return pages;
    }

    // Makes the grid anew from the current contents of the host's record. It serves both the first
    // opening and a later rebuild, and fails without touching the old grid if the report or the
    // window's widget is missing.
    bool build() {
        RFInstance* instance = rfControlReport(m_record.window);
        const RFMessageTarget* window = rfFindWindow(m_window);
        if (!instance || !window || !window->asParent().widget())
            return false;
        // The old grid goes before the new one is made, so the two never share the host's window.
        m_dialog.reset();
        const RFCriteriaQuestion question =
            criteriaQuestion(*instance, m_record.select, m_record.names,
                             m_record.criteria ? *m_record.criteria : nullptr, m_record.select_arguments);
        // The first callback uses the page itself, which holds the dialog. The other two capture
        // only the window handle by value and post to it, so they do not depend on the page.
        m_dialog = std::make_shared<RFCriteriaDialog>(
            *instance, question, window->asParent(),
            RFCriteriaDialog::Sheet{[this] { setChanged(true); },
                                    [to = m_window] { rfPostMessage(to, RF_WM_COMMAND, kOkButton); },
                                    [to = m_window](int id) { rfPostMessage(to, RF_PAGE_FOCUS_WANTED, id); }});
        // Clearing the rebuild flag keeps the next RF_PAGE_ENTERED from building again and
        // dropping what the user has typed.
        m_record.flags = uint8_t((m_record.flags | RF_PAGE_BUILT) & ~RF_PAGE_REBUILD);
        // This comes after the dialog is made, so a change reported during its making does not
        // count as one by the user.
        setChanged(false);
        return true;
    }

    // The result tells whether the notice was dealt with. Whether the page may be left or applied
    // is a separate answer, given in notice.is_refused.
    bool hear(RFPageNotice& notice) {
        if (!rfControlReport(m_record.window))
            return false;
        // A page that is not marked for a rebuild is entered as it stands; otherwise the answer is
        // whether the rebuild worked.
        if (notice.code == RF_PAGE_ENTERED)
            return !(m_record.flags & RF_PAGE_REBUILD) || build();
        if (notice.code == RF_PAGE_HELP) {
            constexpr int kHelpKind = 200;
            // The help function is looked up by name at the time of the call. If it is not found,
            // the notice still counts as dealt with and nothing is shown.
            if (const auto show = CVModule("cvsys").entry<void(int64_t, int32_t)>("CV_HelpForDialogEx"))
                show(m_record.help, kHelpKind);
            return true;
        }
        if (notice.code != RF_PAGE_LEFT && notice.code != RF_PAGE_APPLY)
            return false;
        // The local copy keeps the dialog alive through apply(), even if the page is rebuilt
        // meanwhile.
        const std::shared_ptr<RFCriteriaDialog> dialog = m_dialog;
        // The dialog is applied if it was changed or its criteria were not yet handed over, and
        // only a failing apply() refuses the notice. An unchanged page that was handed over skips
        // apply() and is let through.
        notice.is_refused = dialog && (m_isChanged || !(m_record.flags & RF_PAGE_HANDED_OVER)) && !dialog->apply();
        // The map is asked again because the window may have been destroyed during apply().
        // Leaving a page does not reach this part, so its changed mark stays until RF_PAGE_APPLY.
        if (!notice.is_refused && notice.code == RF_PAGE_APPLY && m_isChanged && all().contains(m_window)) {
            // The mark is cleared before the host's callback runs, so a change made during the
            // callback is not lost.
            setChanged(false);
            if (m_record.apply)
                m_record.apply(&m_record);
        }
        return true;
    }

    void command(RFParameter pair) const {
        if (const std::shared_ptr<RFCriteriaDialog> dialog = m_dialog)
            dialog->command(pair.low(), pair.high());
    }

private:
    void setChanged(bool isChanged) {
        m_isChanged = isChanged;
        // The host is told on each call, even if the state stays the same.
        rfPostMessage(m_window, isChanged ? RF_PAGE_CHANGED : RF_PAGE_UNCHANGED, m_window);
    }

    const RFWindow m_window;
    // The record belongs to the host and is not copied: it must outlive the page, which reads and
    // writes its flags and criteria.
    RFCriteriaPage& m_record;
    std::shared_ptr<RFCriteriaDialog> m_dialog;
    bool m_isChanged = false;
};

// Keeps one page for each host window, from RF_WM_INITDIALOG to RF_WM_DESTROY, and passes messages
// to it. Messages for windows without a page are left unhandled.
bool runPage(RFWindow window, uint32_t message, RFParameter first, RFParameter parameter) {
    auto& pages = CriteriaPage::all();
    if (message == RF_WM_INITDIALOG && parameter && rfFindWindow(window))
        pages[window] = std::make_shared<CriteriaPage>(window, *parameter.address<RFCriteriaPage>());
    // This copy shares ownership, so the page survives its own handler even if a nested
    // RF_WM_DESTROY removes it from the map.
    const std::shared_ptr<CriteriaPage> page = pages.contains(window) ? pages[window] : nullptr;
    if (page && message == RF_WM_DESTROY)
        return pages.erase(window);
    // Commands reach the dialog but are still reported as unhandled.
    if (page && message == RF_WM_COMMAND)
        return page->command(first), false;
    // From here on the parameter is used as an address, so null ends the call.
    if (!page || !parameter)
        return false;
    // A page that cannot be built is removed again: erase gives 1, its negation false, and the
    // host learns that nothing was set up.
    if (message == RF_WM_INITDIALOG)
        return page->build() || !pages.erase(window);
    return message == RF_WM_NOTIFY && page->hear(*parameter.address<RFPageNotice>());
}

} // namespace

int32_t rfAskUser(RFWindow window, const char16_t* text, const char16_t* button) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const std::u16string& title = report.instance.messageTitle;
        if (!rfMayAskUser(report.instance))
            return rfRefuse(RF_NOT_AVAILABLE, u"There is no user to ask.");
        // The button text chooses the kind of box: with one the user is asked a question, without
        // one an error is shown. This also picks the fallback title, used only if the report has
        // no title of its own.
        const bool isQuestion = !rfHostText(button).empty();
        const std::u16string& shown =
            !title.empty() ? title : rfLoadMessage(isQuestion ? RFMessage::plainTitle : RFMessage::errorTitle);
        return isQuestion ? cvAskBefore(rfHostText(button), shown, rfHostText(text))
                          : cvShowMessageBox(shown, rfHostText(text));
    });
}

char16_t* rfAskForFile(RFWindow window, const char16_t* types, const char16_t* suggested) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& report) -> char16_t* {
        const CVFileQuestion question{.isSaving = true,
                                      .types = cvFileTypes(rfHostText(types), u'|'),
                                      .isOneOfTypes = true,
                                      .start = {std::u16string(rfHostText(suggested))}};
        // Missing types are refused before the user sees anything.
        if (question.types.empty())
            return rfRefuse<char16_t*>(nullptr, u"No type of file is given.");
        // Having no user to ask ends in the same refusal as a dialog that was not confirmed.
        const std::optional<CVFileAnswer> answer =
            rfMayAskUser(report.instance) ? cvAskForFile(question) : std::nullopt;
        return answer ? rfNewHostText(answer->file) : rfRefuse<char16_t*>(nullptr, kNotConfirmed);
    });
}

int32_t rfFindText(RFWindow window, const char16_t* text) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFRowframeCtrl* control = rfWindowGetRowframeCtrl(rfControlOf(report.instance));
        if (!control)
            return rfRefuse(RF_UNKNOWN, u"The report has no window.");
        // Null asks the user what to find; any other text, even an empty one, is searched for at
        // once.
        return text ? rfGoToText(*control, text) : rfAskForText(*control);
    });
}

int32_t rfCanChangeQryMode(RFWindow window, RFInstance* instance) {
    // A given instance wins; the window is only used to find the report if the instance is null.
    return rfWithReport<int32_t>(instance ? instance : rfControlReport(window), RF_UNKNOWN,
                                 [](RFRowframe& alive) { return RFQueryMode::CanChange(alive.instance); });
}

int16_t rfExprDialog(RFWindow window, const char16_t* expression, void*, char16_t** out, int16_t mayBeEmpty) {
    // The middle value separates this call from rfValidationExprDialog, which passes true for a
    // rule. The unnamed pointer is ignored by both.
    return editExpression(window, {std::u16string(rfHostText(expression)), false, mayBeEmpty != 0}, out);
}

int16_t rfValidationExprDialog(RFWindow window, const char16_t* rule, void*, char16_t** out, int16_t mayBeEmpty) {
    return editExpression(window, {std::u16string(rfHostText(rule)), true, mayBeEmpty != 0}, out);
}

char16_t* rfQryDialog(RFWindow window, const char16_t* select, const RFArgumentInfo* names, const char16_t* criteria,
                      const RFArgumentInfo* selectArguments) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& report) {
        RFInstance& instance = report.instance;
        const auto merged =
            select
                ? rfQueryCriteriaDialog(instance, criteriaQuestion(instance, select, names, criteria, selectArguments))
                : std::nullopt;
        // With names the host gets the saved criteria, without them the merged text of the dialog.
        // The saved criteria are read after the dialog has closed, so that its changes are
        // included.
        return merged ? rfNewHostText(names ? RFQueryMode::of(instance).savedCriteria : *merged) : nullptr;
    });
}

int64_t rfFilterDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    // Functions that do not go through rfWithWindow hold this object themselves; it has to live
    // until the return, so it needs a name.
    const RFExportedCall call;
    return RFReportDialog::procedure(kFilterDialog.dialog, message, first);
}

int64_t rfModifyExprDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    return RFReportDialog::procedure(kExpressionDialog.dialog, message, first);
}

int64_t RF_SortDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    return RFReportDialog::procedure(sortDialog::kTable, message, first);
}

int64_t rfSelectArgDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    return RFReportDialog::procedure(argumentsDialog::kTable, message, first);
}

int64_t RF_SubClassArgEditProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    // Other messages than a pressed key give 0. The held keys are only asked for if windows are
    // possible here; otherwise the key is sent as if no others were held.
    return message == RF_WM_KEYDOWN &&
           RFReportDialog::sendKey(argumentsDialog::kTable,
                                   {CVKey(first), CVWindow::isPossible() ? CVWindow::heldKeys() : CVHeldKeys()});
}

int64_t rfQryDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    return RFReportDialog::procedure(criteriaDialog::kTable, message, first);
}

int64_t rfMessageBoxDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    // Only the low 16 bits name the button: 0x00050001 is compared as 1, and the upper half is
    // ignored.
    if (message == RF_WM_COMMAND && uint16_t(first) == kOkButton)
        cvCloseMessageBox();
    return message == RF_WM_COMMAND || message == RF_WM_INITDIALOG;
}

int64_t RF_Print_Filename_Proc(RFWindow dialog, uint32_t message, int64_t, int64_t) {
    const RFExportedCall call;
    if (message == RF_WM_INITDIALOG && cvIsUserPresent()) {
        const RFMessageTarget* named = rfFindWindow(dialog);
        // A dialog that is not a known window is centred with an empty parent.
        cvCenterDialog(named ? named->asParent() : CVParent());
    }
    return 0;
}

int64_t RF_QMXcritDlgProc(RFWindow page, uint32_t message, int64_t first, int64_t second) {
    const RFExportedCall call;
    bool isHandled = false;
    // No exception may pass into the host. The result is assigned only after runPage returns, so
    // one that throws counts as unhandled.
    rfWithoutExceptions([&] { isHandled = runPage(page, message, {first}, {second}); });
    return isHandled;
}

int32_t rfInvokeCriteriaUpdate(RFCriteriaPage* page) {
    // Without a page the window is 0, for which there is no report to work with, and the answer is
    // then 0.
    return rfWithWindow<int32_t>(page ? page->window : 0, 0, [&](RFRowframe& report) {
        const std::u16string& saved = RFQueryMode::of(report.instance).savedCriteria;
        // The new text is put in place before the old one is freed, so the host's pointer never
        // refers to freed memory. Empty criteria become null.
        if (page->criteria)
            rfStgFree(page->window, std::exchange(*page->criteria, saved.empty() ? nullptr : rfNewHostText(saved)));
        // From now on an unchanged page can be left or applied without running apply() again.
        page->flags |= RF_PAGE_HANDED_OVER;
        return 1;
    });
}

int32_t rfControlFlags() {
    const RFExportedCall call;
    return 0;
}

int32_t rfControlInfo() {
    const RFExportedCall call;
    return 0;
}

int32_t rfControlStyle() {
    const RFExportedCall call;
    return 0;
}

int64_t rfControlStyleDlgProc(RFWindow, uint32_t, int64_t, int64_t) {
    const RFExportedCall call;
    return 1;
}
