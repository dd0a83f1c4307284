/*
 * Keeps one edit field on the current item of the report and carries typed text back into it.
 * noticeChange() marks the editor as due; follow() then asks for the editable object and its plan,
 * and followTo() leaves the old item, loads the new one and places the field. In the other
 * direction the field calls edited(), which cleans the text, stores it in the report and tells the
 * host. Host code may move on meanwhile, so later steps ask staysAt() before they touch the item,
 * and work that must wait is posted to the control.
 */
#include "rf/control/edit/in_place_editor.h"

#include "platform/windows/calendar.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/unsaved_rows.h"
#include "rf/control/tree_input.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/render/paint/window_colors.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/render/theme/lookup.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"

namespace {

// Spreadsheets put a line break behind a copied cell, which a field of one line cannot show.
std::u16string withoutLineBreaks(std::u16string text) {
    // With a carriage return and a line feed after both a and b, the result is "a b": the returns
    // go, the last line feed is cut off and the other becomes a space. A text of breaks alone
    // becomes empty, since npos + 1 is 0.
    std::erase(text, u'\r');
    text.erase(text.find_last_not_of(u"\n\t") + 1);
    std::ranges::replace_if(
        text, [](char16_t c) { return c == u'\n' || c == u'\t'; }, u' ');
    return text;
}

std::optional<RFEditorPlan> planFor(RFInstance& instance, const RFColumnGob& object) {
    const RFRowPass pass(*instance.columns);
    const RFWindowColors colors(instance);
    return rfEditorPlan(instance, object);
}

} // namespace

RFInPlaceEditor::RFInPlaceEditor(RFRowframeCtrl& control)
    : m_control(control), m_instance(control.instance()), m_field(*this, *control.window()) {}

RFInPlaceEditor::~RFInPlaceEditor() {
    end();
}

void RFInPlaceEditor::end() {
    dropHandle();
    m_list.reset();
}

// Needs an item: call it after hasItem() or staysAt(), as the object is used as it is.
const RFColumnGob& RFInPlaceEditor::column() const {
    return *static_cast<const RFColumnGob*>(m_item.object.get());
}

void RFInPlaceEditor::noticeChange() {
    m_isDue = true;
    m_control.accessible().noticeChange();
    // During follow() nothing is posted, as its end clears the mark. Otherwise changes in a row
    // share one post: the exchange lets the first through and stops the rest until that post has
    // run.
    if (m_isFollowing || std::exchange(m_isPosted, true))
        return;
    m_control.post([](RFRowframeCtrl& control) {
        // Cleared before following, so that a change noticed later can post again. With redraw off
        // the mark stays, and the next call of followIfDue() catches up.
        control.editor().m_isPosted = false;
        if (!control.instance().isRedrawOff)
            control.editor().followIfDue();
    });
}

void RFInPlaceEditor::followIfDue() {
    if (m_isDue)
        follow();
}

void RFInPlaceEditor::follow() {
    // Leaves m_isDue as it is, so callers that check the mark after followIfDue() learn that the
    // editor is not up to date.
    if (m_isFollowing || m_control.isBusy() || m_instance.columns->rows().isInPass())
        return;
    const RFRaisedFlag following(m_isFollowing);
    m_control.bringUpToDate();
    rfFollowCurrentRowInTree(m_instance);
    const RFColumnGob* object = rfEditableObject(m_instance);
    const std::optional<RFEditorPlan> plan = object ? planFor(m_instance, *object) : std::nullopt;
    if (plan) {
        followTo(*object, *plan);
    } else {
        announceRichLeaving();
        if (m_item != Item() || m_noteRow != m_instance.columns->currentRow)
            leave();
        m_field.hide();
    }
    tellLostLetters();
    m_control.hosted().follow();
    const bool hasKeys = plan && m_instance.view.hasFocus;
    m_layouts.enter(hasKeys ? m_instance.columns->currentColumn : 0, m_plan.look.isRightToLeft);
    // Cleared at the very end: while the mark is set, staysAt() answers no to code that runs from
    // within the steps above.
    m_isDue = false;
    if (RFUnsavedRows* const unsaved = m_instance.states.find<RFUnsavedRows>())
        unsaved->tellReason(m_control);
}

void RFInPlaceEditor::followTo(const RFColumnGob& object, const RFEditorPlan& plan) {
    const RFColumnTable& table = *m_instance.columns;
    // An item is an object and the id of its row, not the row's number, so it stays the same item
    // when rows above are inserted or removed.
    const Item item{m_control.marks().watch(&object), table.primary.row(table.currentRow).id};
    const uint32_t arrivals = m_control.scrolling().arrivals();
    // The exchange comes first so that the count is noted even when the habit is off. A new count
    // makes the same item an arrival again, which selects its text anew.
    const bool hasComeAgain =
        std::exchange(m_arrivals, arrivals) != arrivals && rfFormHabits(m_instance).arrivalSelectsText();
    const bool isArriving = item != m_item || plan.list != m_plan.list || plan.mask != m_plan.mask ||
                            plan.look.kind != m_plan.look.kind || hasComeAgain;
    // The announcement reads m_item and m_plan of the old item, and leave() still needs the old
    // plan for passwords, so both run before the members are replaced.
    if (item != m_item)
        announceRichLeaving();
    if (isArriving)
        leave();
    m_item = item;
    m_plan = plan;
    // The text comes before the place, because the height of a growing field is counted from its
    // lines.
    load(isArriving);
    place();
}

// Ask this after anything that may run host code. The item is passed by reference and
// followIfDue() can replace m_item, so callers hand in a copy; m_item itself would compare equal
// to whatever came next.
bool RFInPlaceEditor::staysAt(const Item& item) {
    followIfDue();
    return hasItem() && m_item == item && !m_isDue;
}

void RFInPlaceEditor::leave() {
    if (m_plan.look.isPassword) // letters that waited behind it are told as lost at the next item
        m_waiting.assign(m_waiting.size(), u'*');
    closeList();
    endSearch();
    m_list.reset();
    m_mask.reset();
    m_calendar.reset();
    m_item = {};
    m_visit.arrive();
    dropNote();
    m_field.dropComposing(); // text from an input method must not go to the next item
}

void RFInPlaceEditor::finishComposing() {
    m_field.finishComposing();
    m_instance.stopIfEnded();
}

bool RFInPlaceEditor::revert() {
    const bool hadText = m_instance.columns->typed.has_value() || isListOpen() || !m_waiting.empty();
    m_waiting.clear();
    rfForgetTypedText(*m_instance.report);
    // takeBackChoice() stands first because || would skip it if hadText came first and were true.
    // hadText was read before the text was cleared.
    const bool undoes = m_control.changes().takeBackChoice(m_instance) || hadText;
    m_control.changes().settle();
    // With the item gone, follow() sees an arrival and loads the text of the report again.
    leave();
    follow();
    return undoes;
}

void RFInPlaceEditor::load(bool isArriving) {
    // While the editor stays, a list is rebuilt when its codes differ from those it was made of;
    // lists from a report are not compared.
    const bool hasNewList = m_plan.list && (isArriving || (!m_plan.list->isReport && m_listed != listedCodes().text));
    if (hasNewList)
        makeList();
    if (isArriving && m_plan.mask)
        m_mask = ShrEditMask::create(m_plan.mask->settings, m_instance.formats.region());
    if (!isArriving && rfFormHabits(m_instance).changesAreTakenBack())
        forgetAcceptedTyping();
    applyLook();
    std::u16string text = rfEditorText(*m_instance.report);
    // The same text at the same item leaves the field alone, and with it the cursor and the
    // selection.
    if (isArriving || text != m_text) {
        m_text = std::move(text);
        // Makes place() scroll the field again for the new text, as an unset value counts as -1
        // there.
        m_hidden.reset();
        if (m_mask)
            return loadMask();
        m_field.setText(m_text);
        m_field.select({0, m_plan.selectsAll ? m_text.size() : 0});
        // An editor in use puts the cursor behind the text. Otherwise a long text of 40 selected
        // letters becomes {40, 0}: still all selected, but with the caret at the top. With nothing
        // selected it is {0, 0}.
        if (isAtWork())
            m_field.select({m_text.size(), m_text.size()});
        else if (m_plan.takesEnter && rfFormHabits(m_instance).arrivalSelectsText()) // a long text is read from the top
            m_field.select({m_field.selection().end(), 0});
        // CaretMoved() does not tell when the position is the same as in the last item.
        m_selected = m_field.selection();
    } else if (!hasNewList) {
        return;
    }
    showEntryOfText();
}

// Whether the user is still editing here, so that a reloaded text keeps the cursor at its end.
bool RFInPlaceEditor::isAtWork() const {
    return m_visit.isAtWork() && rfFormHabits(m_instance).arrivalSelectsText();
}

// After a text was accepted, undo works on the rows and no longer in the field.
void RFInPlaceEditor::forgetAcceptedTyping() {
    if (m_instance.columns->typed)
        return;
    m_mask ? m_mask->forgetUndo() : m_field.forgetUndo();
    m_visit.noteAccepted();
}

// Items that are chosen from a list have no caret, so their colours show the focus.
void RFInPlaceEditor::applyLook() {
    const RFWindowColors colors(m_instance);
    CVEditorLook look = m_plan.look;
    if (look.kind == CVEditorLook::Kind::choice && m_instance.view.hasFocus && !isListOpen()) {
        const RFReportStyle style = rfThemeGetReportStyle(m_instance);
        look.text = style.selectionText.value_or(GetSysColor(CVSystemColor::highlightText));
        look.ground = style.selection.value_or(GetSysColor(CVSystemColor::highlight));
    }
    m_field.setLook(look);
}

// The rectangle of the whole item, also if a part is out of view.
std::optional<CVRect> RFInPlaceEditor::itemRect() {
    const RFRowPass pass(*m_instance.columns);
    const bool isInSecondPane = m_control.scrolling().isInSecondPane();
    std::optional<CVRect> rect =
        rfInstanceGetColumnRect(m_instance, m_instance.columns->currentRow, column(), isInSecondPane);
    if (!rect)
        return std::nullopt;
    rect->bottom = std::max(rect->bottom, rect->top + m_plan.look.font.metrics().height);
    if (rfIsGrid(m_instance.presentation)) // the line beside it stays
        --rect->right;
    if (rfIsInputField(column())) { // it is only as large as its present text
        constexpr int kLeastLetters = 12, kLeastLines = 3;
        const CVTextMetrics& font = m_plan.look.font.metrics();
        // Twelve letters are the least width when the column has none of its own or sizes itself.
        // With letters of 7 that is 84, or 84 * 3 = 252 for an item of several lines.
        const int room = column().flags.has(RFObjectFlag::widthAutosize) || !column().width
                             ? kLeastLetters * font.averageCharWidth
                             : 0;
        rect->right = std::max(rect->right + 2, rect->left + room * (m_plan.takesEnter ? kLeastLines : 1));
        rect->bottom = std::max(rect->bottom, rect->top + (m_plan.takesEnter ? kLeastLines : 1) * font.height);
    }
    return rect;
}

void RFInPlaceEditor::place() {
    // Typed text keeps the field in view without the focus. Marked cells and dragging leave the
    // rectangle empty, which hides the field and its list further down.
    const bool isWanted = (m_instance.view.hasFocus || m_instance.columns->typed) && m_control.marks().cells.empty() &&
                          !m_control.mouse().isDragging();
    const std::optional<CVRect> item = isWanted ? itemRect() : std::nullopt;
    const CVRect rect = item ? item->intersected(rfBandPlaces(m_instance).rows)
                                   .intersected(rfPaneRect(m_instance, m_control.scrolling().isInSecondPane()))
                             : CVRect();
    const CVRect before = std::exchange(m_rect, rect);
    const bool isMoved = rect.isEmpty() || rect.left != before.left || rect.top != before.top;
    if (isMoved || !m_instance.view.hasFocus)
        hideList();
    else if (rect != before && isListOpen()) // the chosen word has more lines, or fewer
        placeList();
    if (rect.isEmpty() || (rfFormHabits(m_instance).keysBringPlaceBack() && !m_control.scrolling().isPlaceSeen()))
        return m_field.hide();
    CVRect text = rect;
    const bool isTyped = m_plan.look.kind != CVEditorLook::Kind::choice;
    if (m_plan.hasButton)
        text = rfLayOutDropDown(m_instance, rect, m_plan.list && isTyped, m_plan.isButtonAtLeft).text;
    if (m_plan.list)
        text.left += isTyped || !m_plan.hasButton ? 1 : 2;
    m_field.show(text);
    // The part of the item above the view: a top at -30 in an area from 0 hides 30, and the field
    // is scrolled by as much to show the lines that belong there. An unset former value counts as
    // a change.
    const int hidden = rect.top - item->top, hiddenBefore = std::exchange(m_hidden, hidden).value_or(-1);
    showAllLines();
    if (hidden != hiddenBefore && m_plan.look.kind == CVEditorLook::Kind::lines)
        m_field.scrollTo(hidden);
    if (m_plan.list && m_plan.list->isAlwaysOpen && !isListOpen())
        m_control.post([item = m_item](RFRowframeCtrl& control) {
            if (control.editor().staysAt(item))
                control.editor().openList();
        });
}

bool RFInPlaceEditor::growsWithText() const {
    const bool hasLines = m_plan.look.kind == CVEditorLook::Kind::lines || m_plan.look.kind == CVEditorLook::Kind::rich;
    return hasLines && column().flags.has(RFObjectFlag::heightAutosize);
}

// Makes the field as high as the typed text. The row itself grows when the text is accepted.
void RFInPlaceEditor::showAllLines() {
    if (!growsWithText() || m_rect.isEmpty())
        return;
    const CVTextMetrics& font = m_plan.look.font.metrics();
    CVRect place = m_rect;
    // Four lines of 16 from a top of 100 reach down to 164. What is hidden above is taken off,
    // because those lines lie over the top of the rectangle.
    place.bottom = std::max(place.bottom, place.top - m_hidden.value_or(0) +
                                              m_field.lineCount() * (font.height + font.externalLeading));
    // A row below is hidden as a whole or not at all.
    for (int row = m_instance.columns->currentRow + 1; const auto below = rfInstanceGetRowRect(m_instance, row);
         ++row) {
        if (below->top >= place.bottom)
            break;
        place.bottom = std::max(place.bottom, below->bottom - 1);
    }
    place.bottom = std::min(place.bottom, rfBandPlaces(m_instance).rows.bottom);
    m_field.show(place, place.bottom > m_rect.bottom);
}

// In an item that grows, the field does not scroll. When the caret leaves the view, the report scrolls instead.
void RFInPlaceEditor::scrolled() {
    if (m_isFollowing || !hasItem() || m_plan.look.kind != CVEditorLook::Kind::lines || !growsWithText())
        return;
    m_control.post([item = m_item](RFRowframeCtrl& control) {
        RFInPlaceEditor& editor = control.editor();
        if (!editor.staysAt(item) || !editor.m_hidden)
            return;
        // If 30 were hidden and the field has scrolled to 50, the report moves by 20. m_hidden is
        // then unset, so that follow() brings the field back in line at the new place.
        control.scrolling().scrollBy(editor.m_field.scrolledTo() - *editor.m_hidden);
        if (!editor.staysAt(item))
            return;
        editor.m_hidden.reset();
        editor.follow();
        editor.m_field.showCaret();
    });
}

void RFInPlaceEditor::store(std::u16string text, std::optional<std::u16string> code) {
    rfPrepareToSave(*m_instance.report);
    // load() compares m_text with the text of the report. If the two were not kept in step here,
    // the next follow() would load the text again and move the cursor.
    m_text = std::move(text);
    if (code)
        rfTypeText(*m_instance.report, m_text, std::move(code));
    else
        rfWriteText(*m_instance.report, m_text);
    m_control.accessible().noticeChange();
}

// False when the host has gone on to another item.
bool RFInPlaceEditor::announceEdit() {
    // Copies, since the host may change the item or the text while the event still looks at them.
    const Item item = m_item;
    const RFHostObject object(&column());
    const std::u16string text = m_text;
    m_instance.report->FireEvent(RFEventCode::textEdited, {m_instance.columns->currentRow + 1, object.asArgument(),
                                                           std::u16string_view(text), column().column});
    return staysAt(item);
}

void RFInPlaceEditor::edited() {
    if (!m_control.hasReport())
        return;
    rfWithoutExceptions([&] {
        // Taken and reset before the first return, so that it cannot count for a later change.
        const Typing typing = std::exchange(m_typing, Typing::none);
        // A menu may have been open while the host went on: the text must not land in another item.
        if (!staysAt(Item(m_item)))
            return leave(), noticeChange();
        if (m_mask) // the field was changed by a shortcut that bypasses the mask
            return showMask();
        std::u16string text = m_field.text();
        if (m_plan.look.kind == CVEditorLook::Kind::line && takePastedCells(text))
            return;
        if (m_plan.look.kind == CVEditorLook::Kind::line && m_text.find_first_of(u"\r\n") == m_text.npos)
            text = withoutLineBreaks(std::move(text));
        if (m_plan.growsToLines && rfFormHabits(m_instance).emptyLinesGo())
            text.resize(text.find_last_not_of(u"\r\n") + 1);
        if (text == m_text) {
            if (rfFormHabits(m_instance).changesAreTakenBack()) // so that undo also reverts typing the same text again
                store(text, std::nullopt);
            return showAllLines();
        }
        m_visit.noteEdited();
        const size_t sizeBefore = m_text.size();
        store(text, std::nullopt);
        // The host may have moved on or set another text; what follows belongs to the text that
        // was typed.
        if (!announceEdit() || m_text != text)
            return;
        tellLackOfRoom();
        showAllLines();
        if (m_list)
            suggest(typing);
        else if (m_plan.look.kind == CVEditorLook::Kind::rich)
            announceRichEdit(sizeBefore);
    });
}

// Line breaks or tabs in a field of one line were pasted by the mouse. They may be cells: then the field gets
// its former text back, and the cells are pasted into the report.
bool RFInPlaceEditor::takePastedCells(std::u16string_view text) {
    const CVSelection selected = m_selected;
    // The number of letters outside the former selection. In "abcdef" with 2 to 4 selected that is
    // 2 + 6 - 4 = 4, so a new text of 7 letters holds 3 pasted ones, from position 2.
    const size_t kept = selected.start() + m_text.size() - std::min(selected.end(), m_text.size());
    if (text.size() <= kept || !rfFormHabits(m_instance).cellsArePasted() || m_instance.isQueryMode)
        return false;
    std::u16string pasted(text.substr(selected.start(), text.size() - kept));
    // A break as the last letter, or none at all, means no cells, as npos is also past the size.
    // With a tab between X and Y, the tab is at 1 and below 2, so these are cells.
    if (pasted.find_first_of(u"\t\n") >= pasted.size() - 1) // one cell has a line break behind it
        return false;
    m_field.setText(m_text);
    m_field.select(selected);
    m_control.post([item = m_item, pasted](RFRowframeCtrl& control) mutable {
        if (!control.editor().staysAt(item) || control.editor().pasteCells(pasted))
            return;
        control.editor().replaceSelection(withoutLineBreaks(std::move(pasted)));
    });
    return true;
}

void RFInPlaceEditor::caretMoved() {
    if (m_field.look().kind == CVEditorLook::Kind::line)
        m_selected = m_field.selection();
    m_control.accessible().noticeChange();
}

void RFInPlaceEditor::prepareForInput() {
    rfWithoutExceptions([&] {
        followIfDue();
        m_control.accessible().announceIfDue();
    });
}

bool RFInPlaceEditor::keyPressed(const CVKeyStroke& stroke) {
    bool isTaken = true;
    if (!m_control.isBusy())
        rfWithoutExceptions([&] {
            m_control.bringPlaceBack(stroke);
            isTaken = takeKey(stroke);
        });
    return isTaken;
}

void RFInPlaceEditor::commanded(CVEditCommand command) {
    rfWithoutExceptions([&] { run(command); });
}

// Passes mouse events on to the report, except a press that opens or closes a list.
bool RFInPlaceEditor::mouseUsed(const CVMouseEvent& event) {
    bool isTaken = true;
    if (m_control.isBusy())
        return true;
    rfWithoutExceptions([&] {
        const Item item = m_item;
        if (!staysAt(item))
            return;
        if (m_list && event.isLeft(CVMouseAction::pressed)) {
            m_plan.look.kind == CVEditorLook::Kind::choice ? pressList() : m_visit.goIn();
            isTaken = false;
            return;
        }
        const bool isRefused = m_control.mouse().take(event, true) != 0 && event.action != CVMouseAction::moved;
        isTaken = isRefused || !staysAt(item);
        if (isTaken || !event.isLeftPress() || !rfFormHabits(m_instance).arrivalSelectsText())
            return;
        dropNote();
        if (m_plan.isNote)
            return m_visit.goIn();
        const bool isComing = m_visit.hearPress(event, textAtHand(), m_mask != nullptr);
        tellLostLetters();
        // A press that arrives selects the whole text, and counts as used so that the field does
        // not put its caret there instead.
        if (isComing) {
            if (!isAllSelected())
                m_field.select({0, m_field.plainText().size()});
            m_control.mouse().sweepText(event.point);
            isTaken = true;
        }
    });
    return isTaken;
}
