// How elements come to Qt's accessibility layer, and the news that it passes on.
#include "platform/desktop/timer.h"
#include "platform/windows/frame.h"
#include "platform/windows/qt_accessible.h"

namespace {

template <typename Event, typename... Arguments>
void send(QAccessibleInterface* about, Arguments... arguments) {
    Event event(about, arguments...);
    QAccessible::updateAccessibility(&event);
}

void send(QAccessibleInterface* about, QAccessible::Event type) {
    std::optional<QAccessibleEvent> event;
    // Made from an interface, the event of an object would forget that object.
    about->object() ? event.emplace(about->object(), type) : event.emplace(about, type);
    QAccessible::updateAccessibility(&*event);
}

// Screen readers echo what was typed: only the part that differs is told.
void tellText(QAccessibleInterface* about, std::u16string_view before, std::u16string_view now) {
    size_t start = size_t(std::ranges::mismatch(before, now).in1 - before.begin());
    if (start > 0 && QChar::isHighSurrogate(before[start - 1]))
        --start;
    before.remove_prefix(start);
    now.remove_prefix(start);
    auto same = size_t(std::mismatch(before.rbegin(), before.rend(), now.rbegin(), now.rend()).first - before.rbegin());
    if (same > 0 && QChar::isLowSurrogate(before[before.size() - same]))
        --same;
    if (before.size() > same)
        send<QAccessibleTextRemoveEvent>(about, int(start), QStringView(before).chopped(same).toString());
    if (now.size() > same)
        send<QAccessibleTextInsertEvent>(about, int(start), QStringView(now).chopped(same).toString());
}

// Stands for children that nobody has asked for. The bus knows of changes only as a child that comes or goes.
class Unasked final : public CVAccessible {
public:
    explicit Unasked(CVAccessible& parent) : m_parent(parent) {}
    bool isAlive() override { return false; }
    CVAccessibleFacts facts() override { return {}; }
    CVAccessible* parent() override { return &m_parent; }
    int childCount() override { return 0; }
    CVAccessible* child(int) override { return nullptr; }

private:
    CVAccessible& m_parent;
};

} // namespace

bool CVAccessible::isAnybodyListening() {
    return QAccessible::isActive();
}

// Not at once: the interface may be in the middle of a question.
CVAccessible::~CVAccessible() {
    if (m_id != 0)
        cvPost([id = m_id] {
            if (QAccessible::accessibleInterface(id))
                QAccessible::deleteAccessibleInterface(id);
        });
}

void CVAccessible::describe(CVWindow& window) {
    m_window = &window;
    window.frame().accessibleRoot = weak_from_this();
}

void* CVAccessible::native() {
    if (m_id == 0)
        m_id = QAccessible::registerAccessibleInterface(new CVElementInterface(*this));
    return QAccessible::accessibleInterface(m_id);
}

void CVAccessible::tell(CVNews news) {
    QAccessibleInterface* about = cvInterfaceOf(this);
    switch (news) {
    case CVNews::focused:
        return send(about, QAccessible::Focus);
    case CVNews::added:
        return send(about, QAccessible::ObjectCreated);
    case CVNews::removed:
        m_isLeaving = true;
        send(about, QAccessible::ObjectDestroyed);
        m_isLeaving = false;
        return;
    case CVNews::childrenChanged: // told of a new order, Qt would ask for every child and name it to the bus
        return std::make_shared<Unasked>(*this)->tell(CVNews::removed);
    case CVNews::scrolled:
        return send(about, QAccessible::VisibleDataChanged);
    }
}

// The length of what was typed. A completion is selected behind it, and screen readers speak that when told apart.
static size_t lengthTyped(const CVAccessibleFacts& facts) {
    const CVSelection& selected = facts.selection;
    return selected.start() > 0 && selected.end() == facts.text->size() ? selected.start() : facts.text->size();
}

void CVAccessible::tellChanges(const CVAccessibleFacts& before, const CVAccessibleFacts& now) {
    QAccessibleInterface* about = cvInterfaceOf(this);
    const auto differs = [&](CVState state) { return before.states.has(state) != now.states.has(state); };
    QAccessible::State changed;
    changed.checked = differs(CVState::checked) || differs(CVState::mixed);
    changed.checkStateMixed = differs(CVState::mixed);
    changed.expanded = differs(CVState::expanded);
    changed.disabled = differs(CVState::disabled);
    if (!(changed == QAccessible::State()))
        send<QAccessibleStateChangeEvent>(about, changed);
    if (differs(CVState::invisible)) // clients keep the states that they have read
        send(about, now.states.has(CVState::invisible) ? QAccessible::ObjectHide : QAccessible::ObjectShow);
    if (before.name != now.name)
        send(about, QAccessible::NameChanged);
    if (before.description != now.description)
        send(about, QAccessible::DescriptionChanged);
    if (now.number && before.number != now.number)
        send<QAccessibleValueChangeEvent>(about, *now.number);
    if (!before.text || !now.text)
        return;
    const size_t typed = lengthTyped(now), typedBefore = lengthTyped(before);
    const bool isCompleted = typed < now.text->size();
    if (isCompleted && (before.text != now.text || (typedBefore < typed && typedBefore < before.text->size()))) {
        tellText(about, *before.text, now.text->substr(0, typed));
        tellText(about, now.text->substr(0, typed), *now.text);
    } else if (before.text != now.text && now.selection.start() == 0 && now.selection.end() == now.text->size()) {
        tellText(about, *before.text, u""); // readers speak what is selected, but no part of it
        tellText(about, u"", *now.text);
    } else if (before.text != now.text) {
        tellText(about, *before.text, *now.text);
    }
    if (!now.states.has(CVState::focused) || before.selection == now.selection)
        return;
    if (before.selection.caret != now.selection.caret)
        send<QAccessibleTextCursorEvent>(about, int(now.selection.caret));
    if (before.selection.anchor != before.selection.caret || now.selection.anchor != now.selection.caret)
        send<QAccessibleTextSelectionEvent>(about, int(now.selection.start()), int(now.selection.end()));
}
