/*
 * Answers Qt's questions about one element by asking the CVAccessible behind it. The element is
 * held only weakly and asked through cvAsk, so one that has gone gives an empty answer. Questions
 * are answered at once, mostly from facts taken afresh, while what a client wants done (focus,
 * action, selection, text, number) goes through later() and runs after the client has its answer.
 * An element that is leaving is the exception: its validity and its parent are still told, so that
 * the news of its going gets out.
 */
#include "platform/desktop/timer.h"
#include "platform/draw/qt_shapes.h"
#include "platform/windows/frame.h"
#include "platform/windows/qt_accessible.h"

#include <climits>

namespace {

// Clients name the end of a text by -1.
size_t offsetOf(int offset) {
    // The length is not looked up here: INT_MAX lies beyond it, and CVEditor::select(), for one,
    // cuts a position to its text.
    return offset < 0 ? INT_MAX : size_t(offset);
}

} // namespace

CVAccessibleFacts CVElementInterface::facts() const {
    // Taken anew at each call and never kept. For an element that has gone these are the default
    // facts: no states, no text, no number.
    return cvAsk(m_element, [](CVAccessible& element) { return element.facts(); });
}

void CVElementInterface::later(std::function<void(CVAccessible&)> work) const {
    cvPost([element = m_element, work = std::move(work)] {
        // The element may go between the posting and this call, so it is asked for again. The
        // comma gives cvAsk a value, which the work itself does not have.
        cvAsk(element, [&](CVAccessible& alive) { return work(alive), true; });
    });
}

// Qt passes on no news of an element that is not valid, not even that it goes.
bool CVElementInterface::isValid() const {
    const std::shared_ptr<CVAccessible> element = m_element.lock();
    return (element && element->m_isLeaving) || cvAsk(m_element, [](CVAccessible&) { return true; });
}

QWindow* CVElementInterface::window() const {
    // Climbs by recursion: each element asks the one above it, until the frame's own interface,
    // the parent of the root, answers with its window.
    const QAccessibleInterface* above = parent();
    return above ? above->window() : nullptr;
}

QAccessibleInterface* CVElementInterface::parent() const {
    const std::shared_ptr<CVAccessible> element = m_element.lock();
    if (element && element->m_isLeaving)
        return cvInterfaceOf(element->parent());
    return cvAsk(m_element, [](CVAccessible& alive) {
        // Only the root has m_window, set by describe(). That is where the tree of elements joins
        // the tree of widgets.
        return alive.m_window ? QAccessible::queryAccessibleInterface(&alive.m_window->frame())
                              : cvInterfaceOf(alive.parent());
    });
}

int CVElementInterface::childCount() const {
    return cvAsk(m_element, [](CVAccessible& element) { return element.childCount(); });
}

QAccessibleInterface* CVElementInterface::child(int index) const {
    return cvAsk(m_element, [&](CVAccessible& element) { return cvInterfaceOf(element.child(index)); });
}

QAccessibleInterface* CVElementInterface::childAt(int x, int y) const {
    return cvAsk(m_element, [=](CVAccessible& element) { return cvInterfaceOf(element.childAt({x, y})); });
}

QAccessibleInterface* CVElementInterface::focusChild() const {
    return cvAsk(m_element, [](CVAccessible& element) { return cvInterfaceOf(element.focusedChild()); });
}

int CVElementInterface::indexInParent() const {
    // No answer comes as 0, which would pass for the first child. Shifted by one, index 3 travels
    // as 4 and comes back as 3, while a missing answer ends as -1.
    return cvAsk(m_element, [](CVAccessible& element) { return element.indexInParent() + 1; }) - 1;
}

int CVElementInterface::indexOfChild(const QAccessibleInterface* child) const {
    // The child is asked for its own place instead of being looked for among all children, which
    // would make each of them. An interface of another kind, such as a widget's, gives -1.
    const auto* element = dynamic_cast<const CVElementInterface*>(child);
    return element && element->parent() == this ? element->indexInParent() : -1;
}

QString CVElementInterface::text(QAccessible::Text which) const {
    const CVAccessibleFacts known = facts();
    switch (which) {
    case QAccessible::Name:
        // Told after the facts were taken, so whatever the element does about it cannot change the
        // name that is returned now.
        cvAsk(m_element, [](CVAccessible& element) { return element.nameWasRead(), true; });
        return QString::fromStdU16String(known.name);
    case QAccessible::Description:
        return QString::fromStdU16String(known.description);
    case QAccessible::Value:
        return QString::fromStdU16String(known.text.value_or(u""));
    case QAccessible::Accelerator:
        return QString::fromStdU16String(known.shortcut);
    default:
        return {};
    }
}

void CVElementInterface::setText(QAccessible::Text which, const QString& text) {
    // The value is the one text that a client may set; 0 and -1 span the whole of it.
    if (which == QAccessible::Value)
        replaceText(0, -1, text);
}

QRect CVElementInterface::rect() const {
    return cvToQt(facts().rect);
}

QAccessible::Role CVElementInterface::role() const {
    const CVAccessibleFacts known = facts();
    if (known.role == CVRole::text && known.number) // readers follow the number then
        return QAccessible::SpinBox;
    // The numbers pass to Qt by a plain cast, so a new role must have the number that Qt knows it
    // by, or be mapped here as the drop list is.
    return QAccessible::Role(known.role == CVRole::dropList ? CVRole::comboBox : known.role);
}

QAccessible::State CVElementInterface::state() const {
    const RFFlags<CVState> states = facts().states;
    QAccessible::State state;
    // The facts of an element that has gone look like those of a plain, visible one, so this has
    // to be asked separately.
    state.invalid = !cvAsk(m_element, [](CVAccessible&) { return true; });
    state.invisible = states.has(CVState::invisible) || state.invalid;
    state.offscreen = states.has(CVState::offscreen);
    state.disabled = states.has(CVState::disabled);
    state.sizeable = states.has(CVState::sizeable);
    state.readOnly = states.has(CVState::readOnly);
    state.passwordEdit = states.has(CVState::password);
    state.editable = state.selectableText = states.has(CVState::editable);
    state.focusable = states.has(CVState::focusable);
    state.focused = states.has(CVState::focused);
    state.checkable = states.has(CVState::checkable);
    state.checked = states.has(CVState::checked);
    state.checkStateMixed = states.has(CVState::mixed);
    state.expandable = states.has(CVState::expandable);
    state.expanded = states.has(CVState::expanded);
    state.collapsed = state.expandable && !state.expanded;
    state.selectable = states.has(CVState::selectable);
    state.selected = states.has(CVState::selected);
    state.multiLine = states.has(CVState::multiLine);
    return state;
}

// Clients remember which interfaces an element has: those of a text stay, whether it can be changed just now or not.
void* CVElementInterface::interface_cast(QAccessible::InterfaceType type) {
    // Each base has its own address within this object and the caller casts the void pointer back
    // to exactly that base, so the cast to it must come first.
    if (type == QAccessible::ActionInterface)
        return static_cast<QAccessibleActionInterface*>(this);
    if (type == QAccessible::TextInterface && facts().text)
        return static_cast<QAccessibleTextInterface*>(this);
    if (type == QAccessible::EditableTextInterface && facts().text)
        return static_cast<QAccessibleEditableTextInterface*>(this);
    if (type == QAccessible::ValueInterface && facts().number)
        return static_cast<QAccessibleValueInterface*>(this);
    return nullptr;
}

QStringList CVElementInterface::actionNames() const {
    const CVAccessibleFacts known = facts();
    QStringList names;
    // The element's own action has to stay first: keyBindingsForAction() gives the shortcut to the
    // name at index 0.
    if (!known.action.empty())
        names << QString::fromStdU16String(known.action);
    if (known.states.has(CVState::focusable))
        names << setFocusAction();
    return names;
}

void CVElementInterface::doAction(const QString& name) {
    if (name == setFocusAction())
        later([](CVAccessible& element) { element.takeFocus(); });
    else if (actionNames().contains(name))
        later([](CVAccessible& element) { element.act(); });
}

QStringList CVElementInterface::keyBindingsForAction(const QString& name) const {
    const QString shortcut = text(QAccessible::Accelerator);
    // An unknown name has index -1 and gets nothing, as does the focus action when it stands
    // second.
    return shortcut.isEmpty() || actionNames().indexOf(name) != 0 ? QStringList() : QStringList(shortcut);
}

void CVElementInterface::setCurrentValue(const QVariant& value) {
    later([number = value.toDouble()](CVAccessible& element) { element.setNumber(number); });
}

void CVTextInterface::selection(int index, int* start, int* end) const {
    const CVSelection found = index == 0 ? selected() : CVSelection();
    *start = int(found.start());
    *end = int(found.end());
}

// There are no attributes to tell, so whatever offset is asked for, the whole text is one run.
QString CVTextInterface::attributes(int, int* start, int* end) const {
    *start = 0;
    *end = characterCount();
    return {};
}

void CVElementInterface::setSelection(int, int start, int end) {
    // The start becomes the anchor and the end the caret. The index of the selection is ignored,
    // as there is only one.
    later([=](CVAccessible& element) { element.select({offsetOf(start), offsetOf(end)}); });
}

// The text that is edited may be longer than the one that is shown: the whole of the one means the whole of the other.
void CVElementInterface::replaceText(int start, int end, const QString& text) {
    // With 5 characters shown, 0 to 5 turns into 0 to the very end, whereas 0 to 3 stays as it is.
    const bool isAll = start == 0 && end >= characterCount();
    later([range = CVSelection{offsetOf(start), offsetOf(isAll ? -1 : end)},
           typed = text.toStdU16String()](CVAccessible& element) { element.replace(range, typed); });
}
