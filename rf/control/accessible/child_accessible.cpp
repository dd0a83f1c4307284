/*
 * Ties an element that a client holds to its object, row and list entry, and looks it up again
 * whenever the client uses it. Nearly every call goes through find(), which refreshes the row
 * index or marks the element dead; a nested element first asks the object it lies in, and so on up
 * to the window. Facts and row counts handed to a client are kept as a baseline, and
 * announceChanges() later reports what differs from it. Actions run through perform(), which looks
 * the element up, does the work and then has the root notice the change.
 */
#include "rf/control/accessible/child_accessible.h"

#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"

// An expired m_within looks the same as one that was never set, so m_isNested records separately
// that there was an owner. Outside the rows m_rowId and m_life stay 0, and without an entry m_code
// stays empty.
RFChildAccessible::RFChildAccessible(RFRowframeAccessible& root, const std::shared_ptr<RFChildAccessible>& within,
                                     RFInstance& instance, const RFElement& element)
    : m_root(std::static_pointer_cast<RFRowframeAccessible>(root.shared_from_this())), m_within(within),
      m_isNested(within != nullptr), m_element(element), m_object(rfRendererOf(instance).marks.watch(element.object)) {
    if (element.row >= 0) {
        m_rowId = instance.columns->primary.row(element.row).id;
        m_life = instance.columns->rows().life();
    }
    m_code = rfElementEntry(instance, element).value_or(RFCodeTableEntry()).value;
}

// The life is compared first, because after a retrieve the id could match a different row. The
// last known index goes into the search and is replaced by the result: if a row is inserted above
// row 4, the element is found at 5.
bool RFChildAccessible::findRow(const RFInstance& instance) {
    const RFDataBuffer& rows = instance.columns->primary;
    if (rows.store().life() != m_life)
        return false;
    m_element.row = rows.FindRowById(m_rowId, m_element.row);
    return m_element.row >= 0;
}

std::unique_ptr<RFElementReport> RFChildAccessible::findReport(const std::shared_ptr<RFRowframeAccessible>& root) {
    if (!m_isNested)
        return std::make_unique<RFElementReport>(*root->m_control);
    // The owner's findNested() has to run before its m_isDead is read, since that call brings the
    // flag up to date. A null report with a living owner is no death: the owner may be busy or its
    // nested report closed.
    const std::shared_ptr<RFChildAccessible> within = m_within.lock();
    std::unique_ptr<RFElementReport> nested = within ? within->findNested() : nullptr;
    m_isDead = !within || within->m_isDead;
    return nested;
}

// Death is final, as m_isDead is only ever added to here before the early return. A report that
// cannot be asked at the moment gives nothing too, but leaves the element alive for a later call.
std::optional<RFChildAccessible::Found> RFChildAccessible::find() {
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    m_isDead |= !root || !root->isAlive() || !m_object;
    if (m_isDead || !root->bringUpToDate())
        return std::nullopt;
    std::unique_ptr<RFElementReport> report = findReport(root);
    if (!report)
        return std::nullopt;
    RFInstance& instance = report->instance();
    // The order matters: the object is tested before its band is read, and findRow() corrects the
    // row index before contains() looks for the cell. An object that has moved between a band that
    // comes with rows and one that does not is dead as well.
    m_isDead = !report->hasRows() || !m_object || !m_element.object->band || (m_rowId != 0 && !findRow(instance)) ||
               (m_rowId != 0) != rfComesWithRows(*m_element.object->band) ||
               !RFElementOrder(instance).contains(m_element.cell());
    // An entry is known by its position and its value. If position 2 held "B" and now holds "C",
    // the element is dead instead of standing for "C".
    if (!m_isDead && m_element.entry >= 0) {
        const std::optional<RFCodeTableEntry> entry = rfElementEntry(instance, m_element);
        m_isDead = !entry || entry->value != m_code;
    }
    return m_isDead ? std::nullopt : std::optional(Found{std::move(report), m_element});
}

std::unique_ptr<RFElementReport> RFChildAccessible::findNested() {
    std::optional<Found> found = rfAsNestedReport(m_object.get()) ? find() : std::nullopt;
    if (!found)
        return nullptr;
    // The nested report takes over the outer one, so the whole chain up to the window lives as
    // long as the result.
    auto nested = std::make_unique<RFElementReport>(std::move(found->report), found->element);
    return nested->isOpen() ? std::move(nested) : nullptr;
}

bool RFChildAccessible::isAlive() {
    // Called for its effect on m_isDead; its result would also be empty for a living element in a
    // busy report.
    find();
    return !m_isDead;
}

CVAccessibleFacts RFChildAccessible::facts() {
    const std::optional<Found> found = find();
    if (!found)
        return {.states = CVState::invisible};
    // A higher number means a more recent use, counted across the elements of this root.
    lastUse = ++m_root.lock()->m_uses;
    CVAccessibleFacts facts = rfElementFacts(*found->report, found->element);
    // While a cell of a nested report is read alone, the focused state belongs to the element that
    // focusedElement() returns, and is taken from the others.
    if (!m_root.lock()->m_innerCell.expired())
        facts.states.set(CVState::focused, m_root.lock()->focusedElement().get() == this);
    // On arrival in another row its title comes first: "Row 3" and "required" become "Row 3,
    // required".
    if (facts.states.has(CVState::focused) && m_root.lock()->m_isRowNew)
        if (const std::u16string title = rfElementRowTitle(*found->report, found->element); !title.empty())
            facts.description = title + (facts.description.empty() ? u"" : u", ") + facts.description;
    // Only the first facts become the baseline here. Overwriting it on later calls would hide a
    // change that has not been announced yet.
    if (!m_told)
        m_told = facts;
    return facts;
}

void RFChildAccessible::announceChanges() {
    announceNestedRows();
    if (!m_told)
        return;
    // An element whose facts were never asked for is passed over above. The new baseline is stored
    // before clients are told, so a call back from them meets the current one.
    const CVAccessibleFacts now = facts();
    tellChanges(*std::exchange(m_told, now), now);
}

// Two elements outside the rows match, as both have id 0 and life 0.
bool RFChildAccessible::isOfSameRow(const RFChildAccessible* other) const {
    return other && other->m_rowId == m_rowId && other->m_life == m_life;
}

// The same object in another row, or a total of its column.
bool RFChildAccessible::isBelowOrAbove(const RFChildAccessible& other) const {
    const RFGob *const own = m_object.get(), *const its = other.m_object.get();
    if (!own || !its)
        return false;
    return own->band == its->band ? own == its && !isOfSameRow(&other) : rfStandInOneColumn(*own, *its);
}

bool RFChildAccessible::isOfSameItem(const RFChildAccessible* other) const {
    return isOfSameRow(other) && other->m_object.get() == m_object.get();
}

// Notes the text as announced, because readers read it when the focus arrives. A radio button that was chosen with the
// arrow keys still has to announce that it is checked.
void RFChildAccessible::arriveFrom(const RFChildAccessible* former) {
    const CVAccessibleFacts now = facts();
    if (!m_told)
        return;
    m_told->text = now.text;
    m_told->selection = now.selection;
    // With the baseline set to unchecked, the next announceChanges() finds a difference and
    // reports the button as checked.
    if (m_element.choice >= 0 && isOfSameItem(former))
        m_told->states.set(CVState::checked, false);
}

CVAccessible* RFChildAccessible::parent() {
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    // An entry belongs to the cell that shows it, which is the same element without its entry.
    // Other elements belong to the nested report's object or to the root.
    const std::optional<Found> found = m_element.entry < 0 ? std::nullopt : find();
    if (found)
        return root->childFor(found->element.cell()).get();
    return m_isNested ? static_cast<CVAccessible*>(m_within.lock().get()) : root.get();
}

int RFChildAccessible::indexInParent() {
    const std::optional<Found> found = find();
    if (!found)
        return -1;
    if (found->element.entry < 0)
        return RFElementOrder::of(found->report->instance()).indexOf(found->element);
    const RFToldEntries told = rfElementToldEntries(found->report->control(), found->element.cell());
    // Entries are counted from the first one told to clients: with first 10 and count 5, entry 12
    // has index 2, while 8 and 15 give -1.
    const int index = found->element.entry - told.first;
    return index < told.count ? std::max(-1, index) : -1;
}

int RFChildAccessible::childCount() {
    if (const std::unique_ptr<RFElementReport> nested = findNested()) {
        // The first count given to a client becomes the baseline for announceNestedRows(), which
        // stays silent until then.
        const NestedRows now = nestedRows(*nested);
        if (!m_nestedRows)
            m_nestedRows = now;
        return now.elements;
    }
    const std::optional<Found> found = m_isNested ? std::nullopt : find();
    return found ? rfElementToldEntries(found->report->control(), found->element).count : 0;
}

CVAccessible* RFChildAccessible::child(int index) {
    // A positive count also means that find() has just succeeded, so the root exists and m_element
    // holds the current row below.
    if (index < 0 || index >= childCount())
        return nullptr;
    if (const std::unique_ptr<RFElementReport> nested = findNested())
        return nestedChild(*nested, index).get();
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    RFElement entry = m_element;
    entry.entry = rfElementToldEntries(*root->m_control, m_element).first + index;
    return root->childFor(entry).get();
}

std::shared_ptr<RFChildAccessible> RFChildAccessible::nestedChild(const RFElementReport& nested, int index) {
    const auto self = std::static_pointer_cast<RFChildAccessible>(shared_from_this());
    RFInstance& instance = nested.instance();
    return nested.hasRows() ? m_root.lock()->childIn(instance, self, RFElementOrder::of(instance).at(index)) : nullptr;
}

// The search starts beside the index, so -1 with direction 1 begins at the first element, and the
// count with direction -1 at the last. Direction must not be 0, or the loop would not advance.
std::shared_ptr<RFChildAccessible> RFChildAccessible::cellBehind(int index, int direction) {
    const std::unique_ptr<RFElementReport> nested = findNested();
    if (!nested || !nested->hasRows())
        return nullptr;
    RFElementOrder& order = RFElementOrder::of(nested->instance());
    for (int next = index + direction; next >= 0 && next < order.count(); next += direction)
        if (const std::optional<RFElement> element = order.at(next); element && rfIsCell(*nested, *element))
            return nestedChild(*nested, next);
    return nullptr;
}

std::shared_ptr<RFChildAccessible> RFChildAccessible::nestedAt(CVPoint inWindow) {
    const auto self = std::static_pointer_cast<RFChildAccessible>(shared_from_this());
    const std::unique_ptr<RFElementReport> nested = findNested();
    return nested ? m_root.lock()->childIn(nested->instance(), self, nested->elementAt(inWindow)) : nullptr;
}

// Store and life are part of the comparison so that replaced rows are noticed even when the number
// of elements is the same. The store pointer is only compared, never followed.
RFChildAccessible::NestedRows RFChildAccessible::nestedRows(const RFElementReport& nested) {
    if (!nested.hasRows())
        return {};
    RFInstance& instance = nested.instance();
    const std::shared_ptr<RFRowStore>& rows = instance.columns->sharedRows();
    return {rows.get(), rows->life(), RFElementOrder::of(instance).count()};
}

void RFChildAccessible::announceNestedRows() {
    std::unique_ptr<RFElementReport> nested = m_nestedRows ? findNested() : nullptr;
    if (!nested)
        return;
    const NestedRows now = nestedRows(*nested), before = std::exchange(*m_nestedRows, now);
    // If the count grows from 5 to 8, the element at index 7 is passed on as the added one;
    // otherwise null.
    const auto added = now.elements > before.elements ? nestedChild(*nested, now.elements - 1) : nullptr;
    nested.reset();
    if (before != now)
        m_root.lock()->announceElements(*this, added);
}

// Changes already due are announced before the work starts. The report is released before the work
// runs, and afterwards only the local root is used, which keeps the tree alive throughout.
// Elements of nested reports are left alone.
template <typename Work>
void RFChildAccessible::perform(Work work) {
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    if (root)
        root->announceIfDue();
    std::optional<Found> found = m_isNested ? std::nullopt : find();
    if (!found)
        return;
    found->report.reset();
    work(*root->m_control, found->element);
    root->noticeChange();
}

void RFChildAccessible::act() {
    perform(rfActOnElement);
}

void RFChildAccessible::takeFocus() {
    perform(rfGoToElement);
}

void RFChildAccessible::select(CVSelection selection) {
    perform([&](RFRowframeCtrl& control, const RFElement& element) {
        // A selection exists only in the open editor, so the request is dropped unless this
        // element is the one being edited.
        if (control.editor().hasItem() && rfElementIsCurrent(control, element))
            control.editor().field().select(selection);
    });
}

void RFChildAccessible::replace(CVSelection range, std::u16string_view text) {
    perform(
        [&](RFRowframeCtrl& control, const RFElement& element) { rfTypeIntoElement(control, element, range, text); });
}

void RFChildAccessible::setNumber(double number) {
    perform([&](RFRowframeCtrl& control, const RFElement& element) { rfSpinElementTo(control, element, number); });
}

// Judges by the row found last, without a new search. Both bounds count: for rows 3 to 7, row 7
// was seen and 8 was not. Elements outside the rows count as seen, entries do not, and a nested
// element follows its owner.
bool RFChildAccessible::wasSeenAt(std::pair<int, int> rows) const {
    if (m_isNested)
        return !m_within.expired() && m_within.lock()->wasSeenAt(rows);
    return m_element.entry < 0 && (m_rowId == 0 || (m_element.row >= rows.first && m_element.row <= rows.second));
}
