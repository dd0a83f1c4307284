#include "rf/control/accessible/child_accessible.h"

#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/engine/rows/store/column_table.h"

RFChildAccessible::RFChildAccessible(RFRowframeAccessible& root, const RFElement& element)
    : m_root(std::static_pointer_cast<RFRowframeAccessible>(root.shared_from_this())), m_element(element),
      m_object(root.m_control->marks().watch(element.object)) {
    RFInstance& instance = root.m_control->instance();
    m_rows = instance.columns->sharedRows();
    m_rowId = element.row < 0 ? 0 : instance.columns->primary.row(element.row).id;
    m_replacements = instance.states.of<RFShownChanges>().replacements;
    m_code = rfElementEntry(instance, element).value_or(RFCodeTableEntry()).value;
}

// Mostly it is where it was, or next to that.
bool RFChildAccessible::findRow(const RFInstance& instance) {
    const RFDataBuffer& rows = instance.columns->primary;
    if (m_rows.lock() != instance.columns->sharedRows() ||
        m_replacements != instance.states.find<RFShownChanges>()->replacements)
        return false;
    for (const int row : {m_element.row, m_element.row + 1, m_element.row - 1})
        if (rows.isRow(row) && rows.row(row).id == m_rowId)
            return m_element.row = row, true;
    return (m_element.row = rows.FindRowById(m_rowId)) >= 0;
}

std::optional<RFElement> RFChildAccessible::find() {
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    m_isDead |= !root || !root->isAlive() || !m_object;
    if (m_isDead || !root->isReady())
        return std::nullopt;
    RFInstance& instance = root->m_control->instance();
    m_isDead = !m_object || !m_element.object->band || (m_rowId != 0 && !findRow(instance)) ||
               (m_rowId != 0) != rfComesWithRows(*m_element.object->band) || !root->m_order.contains(m_element.cell());
    if (!m_isDead && m_element.entry >= 0) {
        const std::optional<RFCodeTableEntry> entry = rfElementEntry(instance, m_element);
        m_isDead = !entry || entry->value != m_code;
    }
    return m_isDead ? std::nullopt : std::optional(m_element);
}

bool RFChildAccessible::isAlive() {
    find();
    return !m_isDead;
}

CVAccessibleFacts RFChildAccessible::facts() {
    const std::optional<RFElement> element = find();
    if (!element)
        return {.states = CVState::invisible};
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    lastUse = ++root->m_uses;
    CVAccessibleFacts facts = rfElementFacts(*root->m_control, *element);
    if (!m_told)
        m_told = facts;
    return facts;
}

void RFChildAccessible::announceChanges() {
    if (!m_told)
        return;
    const CVAccessibleFacts now = facts();
    tellChanges(*std::exchange(m_told, now), now);
}

bool RFChildAccessible::isOfSameItem(const RFChildAccessible* other) const {
    return other && other->m_object.get() == m_object.get() && other->m_rowId == m_rowId;
}

// Its text is read on arrival, and is no news. Among radio buttons the focus moves because the choice has.
void RFChildAccessible::arriveFrom(const RFChildAccessible* former) {
    const CVAccessibleFacts now = facts();
    if (!m_told)
        return;
    m_told->text = now.text;
    m_told->selection = now.selection;
    if (m_element.choice >= 0 && isOfSameItem(former))
        m_told->states.set(CVState::checked, false);
}

CVAccessible* RFChildAccessible::parent() {
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    const std::optional<RFElement> element = m_element.entry < 0 ? std::nullopt : find();
    return element ? static_cast<CVAccessible*>(root->childFor(element->cell()).get()) : root.get();
}

int RFChildAccessible::indexInParent() {
    const std::optional<RFElement> element = find();
    return !element ? -1 : element->entry >= 0 ? element->entry : m_root.lock()->m_order.indexOf(*element);
}

int RFChildAccessible::childCount() {
    const std::optional<RFElement> element = find();
    return element ? rfElementEntryCount(m_root.lock()->m_control->instance(), *element) : 0;
}

CVAccessible* RFChildAccessible::child(int index) {
    if (index < 0 || index >= childCount())
        return nullptr;
    RFElement entry = m_element;
    entry.entry = index;
    return m_root.lock()->childFor(entry).get();
}

template <typename Work>
void RFChildAccessible::perform(Work work) {
    const std::shared_ptr<RFRowframeAccessible> root = m_root.lock();
    if (root)
        root->announceIfDue();
    const std::optional<RFElement> element = find();
    if (!element)
        return;
    work(*root->m_control, *element);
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

bool RFChildAccessible::wasSeenAt(std::pair<int, int> rows) const {
    return m_element.entry < 0 && (m_rowId == 0 || (m_element.row >= rows.first && m_element.row <= rows.second));
}
