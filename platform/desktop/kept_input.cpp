#include "platform/desktop/kept_input.h"

#include "platform/process/module.h"

#include <QAccessible>
#include <QApplication>
#include <QEventLoop>
#include <QInputMethodEvent>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <chrono>
#include <deque>
#include <memory>
#include <optional>
#include <utility>

// Exported by Qt for events that do not come from a desktop: only then the shortcuts of menus hear of a key.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key, Qt::KeyboardModifiers held,
                                               const QString& text, bool isRepeated, ushort count);

namespace {

// Input methods send their letters at once, while keys from before them still wait in Qt's queue. Only a function of
// its own empties that and does nothing else. It is looked up by name: a package that links it depends on one version
// of Qt.
void sendWaitingKeys() {
    static auto* const send = cvLoadedFunction<bool(QEventLoop::ProcessEventsFlags)>(
        "_ZN22QWindowSystemInterface22sendWindowSystemEventsE6QFlagsIN10QEventLoop17ProcessEventsFlagEE");
    if (send)
        send(QEventLoop::AllEvents);
}

bool isClick(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
}

bool isPress(QEvent::Type type) {
    return isClick(type) || type == QEvent::KeyPress || type == QEvent::InputMethod;
}

// A button is the same one, wherever the rows have moved.
bool isOnButton(const QEvent& click) {
    constexpr int kDeepest = 20;
    const QPoint at = static_cast<const QMouseEvent&>(click).globalPosition().toPoint();
    QWidget* const widget = QApplication::widgetAt(at);
    QAccessibleInterface* found = widget ? QAccessible::queryAccessibleInterface(widget) : nullptr;
    for (int depth = 0; found && found->role() != QAccessible::Button; ++depth)
        found = depth < kDeepest ? found->childAt(at.x(), at.y()) : nullptr;
    return found;
}

class Keeper final : public QObject {
public:
    static Keeper& ofApplication() {
        static QPointer<Keeper> keeper; // a host may end its application, and make another one
        if (!keeper)
            keeper = new Keeper;
        return *keeper;
    }

    void begin(QWidget* box, std::function<void()> escape, CVStillMeant isStillMeant) {
        dropStrays();
        m_isStillMeant = std::move(isStillMeant);
        m_isOn = true;
        m_box = box;
        m_escape = std::move(escape);
        m_hasEscaped = false;
        m_home = QGuiApplication::focusWindow();
        m_dialogBefore = QApplication::activeModalWidget();
        qApp->removeEventFilter(this);
        qApp->installEventFilter(this);
    }
    bool isWaiting() const {
        return std::ranges::any_of(m_kept, [](const Kept& kept) { return isPress(kept.event->type()); });
    }
    bool isComing() const {
        constexpr std::chrono::milliseconds kBetweenWords(800);
        return std::chrono::steady_clock::now() - m_lastPress < kBetweenWords;
    }
    void end() {
        m_isOn = false;
        m_box = nullptr;
        m_escape = nullptr;
        m_isJustOver = true;
        if (m_kept.empty())
            qApp->removeEventFilter(this);
        else
            m_next.start(0);
    }

private:
    struct Kept {
        QPointer<QObject> receiver;
        std::unique_ptr<QEvent> event;
        std::optional<bool> isOnButton = {}; // of a click, as soon as the window can be asked
    };

    Keeper() : QObject(qApp) {
        m_next.setSingleShot(true);
        connect(&m_next, &QTimer::timeout, this, [this] { handOn(); });
    }

    // Whoever is asked something looks there first. What they typed before waits until they have answered.
    bool isSomebodyAsked() const {
        const QWidget* dialog = QApplication::activeModalWidget();
        return dialog && dialog != m_dialogBefore;
    }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event == m_passing)
            return false;
        if (isSomebodyAsked())
            return false;
        switch (event->type()) {
        case QEvent::ShortcutOverride: // else the shortcuts of a menu would act at once
            event->setAccepted(!m_isTryingShortcut);
            return !m_isTryingShortcut;
        case QEvent::InputMethod:
            return !m_passing && takeComposed(*event); // editors send some themselves when they are left
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::Close:
            return receiver->isWindowType() && takeFromWindow(*receiver, *event);
        default:
            return false;
        }
    }

    // The editor that is open now may be another one when the letters arrive: they belong to the window, as keys do.
    bool takeComposed(const QEvent& event) {
        sendWaitingKeys();
        QWindow* const window = QGuiApplication::focusWindow();
        return window && keep(isBox(*window) && m_home ? *m_home : *window, event);
    }

    bool isBox(const QObject& window) const { return m_box && m_box->isVisible() && &window == m_box->windowHandle(); }

    bool takeFromWindow(QObject& window, QEvent& event) {
        const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
        const bool isEscape = isKey && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
        const bool isBoxSeen = m_box && m_box->isVisible();
        if (isEscape && event.type() == QEvent::KeyPress && isBoxSeen)
            return m_hasEscaped = true, m_escape(), true;
        if (isEscape && event.type() == QEvent::KeyRelease && std::exchange(m_hasEscaped, false))
            return true;
        const bool isForBox = isBox(window);
        if (isKey)
            return keep(isForBox && m_home ? *m_home : window, event);
        if (isForBox)
            return false;
        if (event.type() == QEvent::Close)
            return !m_passing && keepClosing(window, event);
        const bool isLooking =
            event.type() == QEvent::Wheel ||
            (event.type() == QEvent::MouseMove && static_cast<QMouseEvent&>(event).buttons() == Qt::NoButton);
        return isLooking ? m_isOn : keep(window, event);
    }

    bool keep(QObject& receiver, const QEvent& event) {
        if (isPress(event.type()))
            m_lastPress = std::chrono::steady_clock::now();
        m_kept.push_back({&receiver, std::unique_ptr<QEvent>(event.clone())});
        return true;
    }

    // Who is impatient closes a window several times.
    bool keepClosing(QObject& window, QEvent& event) {
        event.ignore();
        const bool isKnown = std::ranges::any_of(
            m_kept, [&](const Kept& kept) { return kept.receiver == &window && kept.event->type() == QEvent::Close; });
        return isKnown || keep(window, event);
    }

    // Rows may have moved since somebody clicked on one: by the work, by what its host did then, or by the keys before
    // the click. What follows was meant for that row, too. A window is closed all the same.
    void dropStrays() {
        if (m_kept.empty())
            return;
        const bool areKeysLost = std::exchange(m_isJustOver, false) && !m_isStillMeant.keys();
        if (!areKeysLost && m_isStillMeant.clicks())
            return;
        const auto first = std::ranges::find_if(m_kept, [&](const Kept& kept) {
            const QEvent::Type type = kept.event->type();
            return areKeysLost ? isPress(type) : isClick(type) && !kept.isOnButton.value_or(false);
        });
        m_kept.erase(
            std::remove_if(first, m_kept.end(), [](const Kept& kept) { return kept.event->type() != QEvent::Close; }),
            m_kept.end());
    }

    // One after the other, as from a desktop: what each of them has posted comes before the next.
    void handOn() {
        if (m_isOn)
            return; // other work has begun
        constexpr int kLook = 50;
        if (isSomebodyAsked())
            return m_next.start(kLook);
        for (Kept& kept : m_kept)
            if (isClick(kept.event->type()) && !kept.isOnButton)
                kept.isOnButton = isOnButton(*kept.event);
        dropStrays();
        if (m_kept.empty())
            return qApp->removeEventFilter(this);
        const Kept next = std::move(m_kept.front());
        m_kept.pop_front();
        m_next.start(0); // also if this one opens a menu
        QObject* receiver = next.receiver;
        if (receiver && next.event->type() == QEvent::InputMethod)
            receiver = static_cast<QWindow*>(receiver)->focusObject();
        if (receiver && !isShortcut(*next.event)) {
            const QScopedValueRollback passing(m_passing, next.event.get());
            QCoreApplication::sendEvent(receiver, next.event.get());
        }
    }

    bool isShortcut(const QEvent& event) {
        QObject* const focus = QGuiApplication::focusObject();
        if (event.type() != QEvent::KeyPress || !focus)
            return false;
        const auto& key = static_cast<const QKeyEvent&>(event);
        const QScopedValueRollback trying(m_isTryingShortcut, true);
        return qt_sendShortcutOverrideEvent(focus, key.timestamp(), key.key(), key.modifiers(), key.text(),
                                            key.isAutoRepeat(), ushort(key.count()));
    }

    QPointer<QWidget> m_box, m_dialogBefore;
    QPointer<QWindow> m_home; // where the keys went before the box came
    std::function<void()> m_escape;
    CVStillMeant m_isStillMeant;
    std::deque<Kept> m_kept;
    QEvent* m_passing = nullptr;
    bool m_isOn = false, m_isTryingShortcut = false, m_hasEscaped = false, m_isJustOver = false;
    std::chrono::steady_clock::time_point m_lastPress;
    QTimer m_next;
};

} // namespace

CVKeptInput::CVKeptInput(QWidget& box, std::function<void()> escape, CVStillMeant isStillMeant) {
    Keeper::ofApplication().begin(&box, std::move(escape), std::move(isStillMeant));
}

CVKeptInput::CVKeptInput(CVStillMeant isStillMeant) {
    Keeper::ofApplication().begin(nullptr, {}, std::move(isStillMeant));
}

CVKeptInput::~CVKeptInput() {
    Keeper::ofApplication().end();
}

bool CVKeptInput::isWaiting() {
    return qApp && Keeper::ofApplication().isWaiting();
}

bool CVKeptInput::isComing() {
    return Keeper::ofApplication().isComing();
}
