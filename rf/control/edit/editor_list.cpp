// The list of an editor: opened and closed, stepped through, searched by typing, and picked from.
#include "platform/dialogs/user.h"
#include "platform/draw/desktop_colors.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/edit/list_box.h"
#include "rf/control/edit/report_list.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/render/theme/lookup.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "runtime/value/null_code.h"

namespace {

// Gives an editor its drop-down list and turns clicks, arrow keys and typed letters into picks
// from it. The entries come from a code table or from a report, and a pick goes through pick() to
// choose(), which stores text and code at once but posts the acceptance for later. A typed word
// collects in m_search until it is found, refused or ended. Events fired on the way can take the
// editor to another item, so methods that fire them copy m_item first and ask staysAt() before
// they go on.
constexpr int kBorder = 1;
constexpr char16_t kEmptyItem[] = u"is null"; // the same criterion as in plain fields

// A colour of the theme goes before the system colour, one by one, so a theme may set just some of
// them. The plan must have a list, since plan.list is read without a check.
RFListBoxCtrl::Look lookOf(const RFInstance& instance, const RFEditorPlan& plan) {
    const CVDesktopColors colors;
    const RFReportStyle style = rfThemeGetReportStyle(instance);
    const RFObjectStyle column = style.column.value_or(RFObjectStyle());
    return {.font = plan.look.font,
            .text = column.text.value_or(GetSysColor(CVSystemColor::windowText)),
            .ground = column.background.value_or(GetSysColor(CVSystemColor::window)),
            .chosenText = style.selectionText.value_or(GetSysColor(CVSystemColor::highlightText)),
            .chosenGround = style.selection.value_or(GetSysColor(CVSystemColor::highlight)),
            .isRightToLeft = plan.startsAtRight,
            .isSorted = plan.list->isSorted,
            .hasBar = plan.list->hasVerticalBar,
            .staysOpen = plan.list->isAlwaysOpen};
}

} // namespace

// In the sort row of a query, an item offers ways to sort instead of the codes of its column.
const RFCodeTable& RFInPlaceEditor::listedCodes() const {
    return rfIsQuerySortRow(m_instance, m_instance.columns->currentRow) ? rfQuerySortChoices()
                                                                        : column().codeTable(m_instance);
}

void RFInPlaceEditor::makeList() {
    if (m_plan.list->isReport) {
        m_list = std::make_unique<RFReportList>(m_control, m_item.object, *m_plan.list);
        return;
    }
    // The callback ignores the index it is given, because pickCurrentEntry() asks the list itself
    // for its current entry.
    auto box = std::make_unique<RFListBoxCtrl>(m_control.asParent(), lookOf(m_instance, m_plan),
                                               [this](int) { pickCurrentEntry(); });
    const RFCodeTable& codes = listedCodes();
    const bool showsNamesakes = rfFormHabits(m_instance).listsShowNamesakes();
    for (int index = 0; const RFCodeTableEntry& entry : codes.entries) {
        // An entry is added only where the search for its value leads back to its own index, so a
        // repeated value appears once. With A=1, B=1, A=2, B is left out because value 1 is found
        // at index 0. The second A is left out too, unless namesakes are shown.
        if ((showsNamesakes || codes.findDisplay(entry.display) == index) && codes.findValue(entry.value) == index)
            box->add(entry);
        ++index;
    }
    // A table with its own entry for null needs no second one, and a sort row has no criterion
    // that could be empty.
    if (m_instance.isQueryMode && rfFormHabits(m_instance).listsFindEmptyItems() && codes.findValue(kNullCode) < 0 &&
        !rfIsQuerySortRow(m_instance, m_instance.columns->currentRow))
        box->add({kEmptyItem, kEmptyItem});
    box->sort();
    m_listed = codes.text;
    m_list = std::move(box);
}

uint32_t RFInPlaceEditor::listHandle() const {
    const auto* box = dynamic_cast<const RFListBoxCtrl*>(m_list.get());
    return box ? box->handle() : 0;
}

// Looks for the code and not for the text, because two entries may show the same text. It reads
// m_list unchecked, so callers make sure that there is a list.
int RFInPlaceEditor::entryOfText() const {
    const RFRowframe& report = *m_instance.report;
    return rfIsUnknownWord(report) ? -1 : m_list->findCode(rfCurrentCode(report));
}

// Selects the entry that equals the text, or scrolls to the first one that begins with it.
void RFInPlaceEditor::showEntryOfText() {
    if (!m_list)
        return;
    // At -1, select() leaves no entry chosen, and the prefix below only scrolls. Nothing is picked
    // here, so the item keeps its value.
    const int exact = entryOfText();
    m_list->select(exact);
    if (exact < 0 && !m_text.empty())
        m_list->reveal(m_list->findPrefix(m_text));
}

void RFInPlaceEditor::placeList() {
    const CVRect item = m_rect.grown(kBorder, kBorder);
    // A percentage of 0 or less means the width of the item. An item 200 wide, borders included,
    // gets a list of 300 at 150 percent.
    const int width = item.width() * (m_plan.list->percentWidth > 0 ? m_plan.list->percentWidth : 100) / 100;
    // Two passes, because a horizontal scroll bar that the width makes necessary takes some of the height.
    for (int pass = 0; pass < 2; ++pass) {
        const int height = std::min(m_list->wantedHeight() + 2 * kBorder, rfRoomBeside(*m_control.window(), item));
        const CVRect place = rfPlaceDropDown(*m_control.window(), item, {width, height}, m_plan.startsAtRight);
        if (CVWindow* window = m_list->window()) {
            // The place includes the border and the size of the window does not: a place of 300 by
            // 120 gives a window of 298 by 118.
            window->resize({place.width() - 2 * kBorder, place.height() - 2 * kBorder});
            window->move({place.left, place.top});
        }
    }
}

void RFInPlaceEditor::openList() {
    const Item item = m_item;
    // Asked before and after the event, because its script may take away the list, the focus or
    // the item's place.
    const auto canOpen = [&] { return m_list && !isListOpen() && m_instance.view.hasFocus && !m_rect.isEmpty(); };
    // The check for a running event keeps a script that opens the list from firing the same event
    // within itself. A result other than 0 from the event keeps the list closed.
    if (!canOpen() || m_instance.events.isRunning(RFEventCode::dropDownPlaced) ||
        m_instance.report->FireEvent(RFEventCode::dropDownPlaced) != 0 || !staysAt(item) || !canOpen())
        return;
    placeList();
    showEntryOfText();
    if (CVWindow* window = m_list->window())
        window->show();
    applyLook();
    caretMoved(); // into the list
}

// Closes the list and settles the pending changes too, while hideList() leaves these as they are.
void RFInPlaceEditor::closeList() {
    if (!isListOpen())
        return;
    hideList();
    m_control.changes().settle();
}

void RFInPlaceEditor::hideList() {
    if (!isListOpen())
        return;
    m_list->window()->close();
    noticeChange();
}

void RFInPlaceEditor::toggleList() {
    if (m_plan.list->isAlwaysOpen)
        return;
    if (isListOpen())
        return closeList();
    // Drops the letters and the filter of an earlier search, so that the list opens with all its
    // entries.
    endSearch();
    openList();
}

// Where a drag marks cells, a list waits until it is known that this is none.
void RFInPlaceEditor::pressList() {
    m_opensAtRelease = m_control.mouse().marksCells();
    if (!m_opensAtRelease)
        toggleList();
}

void RFInPlaceEditor::releaseList() {
    // The flag is cleared whatever follows, so one press opens the list at most once. The list is
    // checked again because it may be gone since the press.
    if (std::exchange(m_opensAtRelease, false) && m_list && m_control.marks().cells.empty())
        toggleList();
}

bool RFInPlaceEditor::toggleDropDown() {
    if (m_list)
        toggleList();
    else if (m_plan.hasCalendar)
        openCalendar();
    // Tells whether the item has something to drop down, not whether it is open now: closing a
    // list also gives true.
    return m_list || m_plan.hasCalendar;
}

void RFInPlaceEditor::endSearch() {
    m_search.clear();
    if (m_list && m_plan.list && m_plan.list->filters)
        m_list->setFilter({});
}

bool RFInPlaceEditor::turnListWheel(int angle) {
    if (!isListOpen())
        return false;
    m_list->turnWheel(angle);
    return true;
}

void RFInPlaceEditor::click(CVPoint point, bool hasArrived) {
    follow();
    if (!hasItem())
        return;
    // An item whose text was accepted is begun anew, with its whole text selected. This comes
    // before comeByClick(), which then notes the click for the new visit.
    if (m_visit.isAccepted() && rfFormHabits(m_instance).arrivalSelectsText())
        beginAnew();
    m_visit.comeByClick();
    const CVRect button = rfLayOutDropDown(m_instance, m_rect, false, m_plan.isButtonAtLeft).button;
    // The right edge no longer belongs to the button: from 180 to 196, x = 195 is on it and 196 is
    // not.
    const bool isOnButton = m_plan.hasButton && point.x >= button.left && point.x < button.right;
    if (m_list && (isOnButton || m_plan.look.kind == CVEditorLook::Kind::choice))
        pressList();
    else if (m_mask && isOnButton && m_plan.mask->spins)
        spin(point.y < (button.top + button.bottom) / 2 ? 1 : -1);
    else if (isOnButton && m_plan.hasCalendar)
        openCalendar();
    else
        clickText(point, hasArrived);
}

void RFInPlaceEditor::clickText(CVPoint point, bool hasArrived) {
    // Not in numbers, where new digits among the old ones would be a mistake.
    const bool entersText = !m_plan.selectsAll && !isNumberMasked();
    // A note takes the cursor at every click, other texts only under both conditions.
    if (m_plan.isNote || (hasArrived && entersText)) {
        m_field.placeCaret(point);
        m_visit.goIn();
    }
    if (rfFormHabits(m_instance).arrivalSelectsText())
        m_control.mouse().sweepText(point);
}

void RFInPlaceEditor::stepList(int direction) {
    const int current = m_list->current();
    // Without a current entry, the direction does not matter: the first entry that begins with the
    // text is picked, or entry 0. There is no wrapping. In a list of three, Down from index 2
    // gives 3, which is only announced as the end.
    const int next = current >= 0 ? current + direction : std::max(0, m_list->findPrefix(m_text));
    if (next >= 0 && next < m_list->count())
        return pick(next);
    m_control.accessible().say(next < 0 ? u"Beginning of the list" : u"End of the list");
}

void RFInPlaceEditor::searchList(std::u16string_view typed) {
    if (m_letterPace.beginsWord())
        m_search.clear();
    // Marks the state before the first letter, to which refuseWord() goes back when the word is
    // not found.
    if (m_search.empty())
        m_control.changes().beginWord();
    lookFor(m_search + std::u16string(typed));
}

// The same letter again goes on to the next entry with it.
void RFInPlaceEditor::lookFor(std::u16string word) {
    // Searches from the given entry to the end, then from the top up to that entry.
    const auto findFrom = [&](std::u16string_view prefix, int from) {
        const int found = m_list->findPrefix(prefix, from);
        return found >= 0 ? found : m_list->findPrefix(prefix, 0, from);
    };
    m_search = std::move(word);
    // A longer word starts at the current entry, so that it can stay there while it still fits.
    // With Berlin, Bonn and Boston, "B" finds Berlin, "Bo" goes on to Bonn, and "Bon" stays at
    // Bonn.
    int found = m_search.size() > 1 ? findFrom(m_search, m_list->current()) : -1;
    // Handles one letter, or the same letter repeated, when the word itself was not found. The
    // search begins behind the current entry: at Bonn, another "B" goes to Boston. The word must
    // not be empty, since front() reads its first letter.
    if (found < 0 && m_search.find_first_not_of(m_search.front()) == m_search.npos)
        found = findFrom(m_search.substr(0, 1), m_list->current() + 1);
    if (found < 0 && m_list->showsCodes())
        found = m_list->findCodePrefix(m_search);
    found >= 0 ? pick(found) : refuseWord();
}

// No entry has the typed word. The entry that its first letters had found is dropped, and the word itself stays in the
// item, to be corrected or refused later.
void RFInPlaceEditor::refuseWord() {
    const Item item = m_item;
    cvBeep();
    rfForgetTypedText(*m_instance.report);
    m_control.changes().takeBackWord(m_instance);
    if (!staysAt(item) || !rfFormHabits(m_instance).refusalsExplain() || m_instance.isQueryMode)
        return;
    // Stored without a code, so Backspace can shorten the word through shortenUnknownWord().
    store(m_search, std::nullopt);
    m_field.setText(m_text);
    explain(rfFormatMessage(u"\"%s\" is not in this list.", {m_search}));
}

bool RFInPlaceEditor::hasUnknownWord() const {
    return m_instance.columns->typed && m_list && entryOfText() < 0;
}

// Removes the last letter of a word that is not in the list. False when there is no such word.
bool RFInPlaceEditor::shortenUnknownWord() {
    if (!hasUnknownWord())
        return false;
    // The shortened word is searched again: "Bonx" becomes "Bon", which may pick Bonn. Removing
    // the only letter leaves nothing to search, so the typed text is forgotten.
    if (m_text.size() > 1)
        lookFor(m_text.substr(0, m_text.size() - 1));
    else
        m_search.clear(), rfForgetTypedText(*m_instance.report);
    return true;
}

void RFInPlaceEditor::suggest(Typing typing) {
    const Item item = m_item;
    // A copy, because openList() fires an event after which m_plan may belong to another item.
    const RFListPlan plan = *m_plan.list;
    const bool isSearching = typing != Typing::none && (plan.filters || plan.completes);
    if (isSearching)
        openList();
    if (!staysAt(item) || !m_list)
        return;
    if (isSearching && plan.filters) {
        m_list->setFilter(m_text);
        // The filter changes how many entries there are, and so the height that the list needs.
        placeList();
    }
    const size_t typed = m_text.size();
    // Only added letters are completed. After erasing, a completion would bring back what was just
    // removed.
    const int found = typing == Typing::adding && plan.completes ? m_list->findPrefix(m_text) : -1;
    if (found >= 0) {
        store(m_list->text(found), std::nullopt); // without a code, since several entries may have this text
        m_field.setText(m_text);
        // Selects the completed part with the cursor before it, so the next letter replaces it.
        // After "Bo" was completed to "Bonn", the anchor is 4, the cursor 2, and "nn" is selected.
        m_field.select({m_text.size(), typed});
    }
    showEntryOfText();
}

// By a click, which confirms it.
void RFInPlaceEditor::pickCurrentEntry() {
    if (!staysAt(Item(m_item)) || !m_list || m_list->current() < 0)
        return;
    pick(m_list->current(), RFAcceptance::leaving);
    m_control.changes().settle();
}

void RFInPlaceEditor::pickCode(std::u16string_view code) {
    // Comes first, so that the code is looked up without a filter. The list is closed below even
    // when the code is not found.
    endSearch();
    if (const int entry = m_list ? m_list->findCode(code) : -1; entry >= 0)
        pick(entry);
    closeList();
}

bool RFInPlaceEditor::hasPicked() const {
    return m_control.changes().isChoosing();
}

std::optional<std::u16string> RFInPlaceEditor::chosenCode() {
    const int entry = m_list ? m_list->current() : -1;
    return entry < 0 ? std::nullopt : std::optional(m_list->code(entry));
}

// Below 0: none.
void RFInPlaceEditor::pick(int index, RFAcceptance purpose) {
    m_list->select(index);
    // No entry means an empty criterion in a query, but the code for null in a row of data.
    index < 0 ? choose({}, std::u16string(m_instance.isQueryMode ? u"" : kNullCode), purpose)
              : choose(m_list->text(index), m_list->code(index), purpose);
}

// The choice is accepted later, when the list has finished its work, if the user is still at the item.
void RFInPlaceEditor::choose(std::u16string text, std::u16string code, RFAcceptance purpose) {
    if (!rfFormHabits(m_instance).choicesAreJudgedLate())
        purpose = RFAcceptance::leaving;
    m_control.changes().beginChoice();
    store(std::move(text), std::move(code));
    m_field.setText(m_text);
    if (m_plan.look.kind == CVEditorLook::Kind::choice) // a long word is seen from its beginning
        m_field.select({});
    applyLook();
    // The posted work runs after this method has returned, so it keeps a copy of the item and gets
    // the control as an argument. By then the user may have left, the text may be accepted
    // already, or the word may be unknown, and in each case nothing is accepted.
    m_control.post([item = m_item, purpose](RFRowframeCtrl& control) {
        if (control.editor().staysAt(item) && control.instance().columns->typed && !control.editor().hasUnknownWord())
            rfAcceptText(*control.instance().report, purpose);
    });
}
