/*
 * Runs what the pages of a chart's property sheet have in common. Edits that changed are
 * remembered by id and handed to the page when the focus leaves them or when the sheet takes all
 * entries; a wrong one is reported a little later through a timer, and the focus then goes back to
 * it. For lists, the dialog holds the entries and m_codes holds their codes in the same order, so
 * a list must be filled by offer before choose or chosen can find a code.
 */
#include "rf/graph/dialogs/page.h"

#include "platform/dialogs/user.h"
#include "platform/process/module.h"
#include "resources/dialogs/graph_pages.h"
#include "rf/engine/report/messages.h"
#include "rf/graph/model/host_records.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct Hint {
    int control;
    RFMessage text;
};
// A wrong control that is not in this table still gets the general message, just without a second
// paragraph.
constexpr Hint kHints[] = {{graphpage::kGap, RFMessage::gapNotValid},
                           {graphpage::kOverlap, RFMessage::overlapNotValid},
                           {graphpage::kDepth, RFMessage::depthNotValid},
                           {axispage::kMinimum, RFMessage::minimumNotValid},
                           {axispage::kMaximum, RFMessage::maximumNotValid}};

} // namespace

// m_controls is a span over the controls of the template, so these must outlive the page. The
// timer's callback holds the address of the page.
BGRPage::BGRPage(const CVDialogTemplate& table, int helpContext, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder)
    : dialog(table, *this), m_graph(std::move(copy)), m_holder(std::move(holder)), m_controls(table.controls),
      m_helpContext(helpContext), m_complaint([this] { complain(); }) {}

void BGRPage::noticed(int id, CVNotice notice) {
    const auto control = std::ranges::find(m_controls, id, &CVControl::id);
    if (notice == CVNotice::changed && control != m_controls.end() && control->kind == CVControlKind::edit) {
        m_modified.insert(id);
        m_holder.changed();
    }
    // erase gives 1 only when the edit was changed since it was last taken, so merely passing
    // through an edit does not parse it again.
    if (notice == CVNotice::focusLost && m_modified.erase(id) && !takeEntry(id))
        complainOf(id);
    if (notice != CVNotice::focusGot && notice != CVNotice::focusLost)
        heard(id, notice);
}

// The set is emptied first, then every changed edit is taken even after a wrong one. Ids come in
// ascending order and the last wrong one is named: with 5 and 9 both wrong, it is 9. check runs
// only when no entry is wrong.
bool BGRPage::takeEntries() {
    int wrong = m_wrongControl;
    for (const int id : std::exchange(m_modified, {}))
        wrong = takeEntry(id) ? wrong : id;
    wrong = wrong ? wrong : check();
    if (wrong)
        complainOf(wrong);
    return wrong == 0;
}

void BGRPage::complainOf(int id) {
    // While one complaint waits or shows, further ones are dropped.
    if (m_wrongControl == 0) {
        m_wrongControl = id;
        m_complaint.startOnce({});
    }
}

void BGRPage::complain() {
    std::u16string text = rfLoadMessage(RFMessage::entryNotValid, dialog.text(m_wrongControl));
    if (const auto hint = std::ranges::find(kHints, m_wrongControl, &Hint::control); hint != std::end(kHints))
        text += u"\n\n" + rfLoadMessage(hint->text);
    if (dialog.isShown())
        cvShowMessageBox(rfLoadMessage(RFMessage::chartTitle), text, dialog.asParent());
    // The number is cleared before focus is called, so notices that the move brings can start a
    // new complaint.
    dialog.focus(std::exchange(m_wrongControl, 0));
}

void BGRPage::showHelp() {
    const CVModule module("cvsys");
    if (!module)
        cvShowMessageBox(rfLoadMessage(RFMessage::libraryErrorTitle), u"Error loading CVSYS.DLL");
    else if (const auto show = module.entry<int32_t(void*, int32_t)>("CV_HelpForDialogEx"))
        show(m_holder.hostContext, m_helpContext);
}

void BGRPage::enableAll(bool isEnabled) {
    // Relies on the order of CVControlKind: the kinds up to panel are left alone.
    for (const CVControl& control : m_controls)
        if (control.kind > CVControlKind::panel)
            dialog.setEnabled(control.id, isEnabled);
}

// Position and code must stay in step: with the codes 0, 900 and 1800, the code 900 selects entry
// 1. A code that is not offered leaves nothing selected.
void BGRPage::offer(int list, BGRChoices choices, int32_t code) {
    std::vector<CVListEntry> entries;
    m_codes[list].clear();
    for (BGRChoice& choice : choices) {
        m_codes[list].push_back(choice.code);
        entries.push_back(std::move(choice.entry));
    }
    dialog.setEntries(list, entries);
    choose(list, code);
}

bool BGRPage::choose(int list, int32_t code) {
    const std::vector<int32_t>& codes = m_codes[list];
    const auto found = std::ranges::find(codes, code);
    dialog.setValue(list, found == codes.end() ? -1 : int(found - codes.begin()));
    return found != codes.end();
}

std::optional<int> BGRPage::wholeNumber(int edit) const {
    const std::optional<RFValue> number = RFValue::parse(ShrTrim(dialog.text(edit)), RFValueType::number);
    // What does not parse becomes -1 and fails the range test, which must come before the cast to
    // int. So "12" gives 12, while "2.5" and "-3" give nothing.
    const double value = number ? number->view().asNumber() : -1;
    return value >= 0 && value <= INT32_MAX && value == int(value) ? std::optional(int(value)) : std::nullopt;
}

void BGRPage::showNumber(int edit, int number) {
    dialog.setText(edit, ShrIntegerText(number));
}

std::u16string zivPageTitle(int page) {
    return rfLoadMessage(RFMessage::chartPageTitles + page);
}

std::unique_ptr<BGRPage> zivMakePage(int page, BGRText text, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder) {
    // Pages 1 to 3 become the axis kinds 0 to 2. Other numbers would end up here too, so the
    // caller must stay within 0 to 4.
    return page == kGraphPage  ? zivMakeGraphPage(copy, holder)
           : page == kTextPage ? zivMakeTextPage(text, copy, holder)
                               : zivMakeAxisPage(BGRAxisKind(page - kFirstAxisPage), copy, holder);
}

void zivApplyAxisSettings(BGRGRAPH& target, const BGRGRAPH& edited, BGRAxisKind kind) {
    zivApplySettings(target, *target.GetAxis(kind), zivSaveSettings(*edited.GetAxis(kind)));
}
