#include "platform/desktop/kept_input.h"

#include "platform/desktop/clipboard.h"

#include <QAbstractButton>
#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QInputMethodEvent>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <deque>
#include <memory>
#include <optional>
#include <utility>

namespace {

bool isClick(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
}

bool isPress(QEvent::Type type) {
    return isClick(type) || type == QEvent::KeyPress || type == QEvent::InputMethod;
}

bool isOfMouse(QEvent::Type type) {
    return isClick(type) || type == QEvent::MouseButtonRelease || type == QEvent::MouseMove;
}

std::unique_ptr<QEvent> movedTo(QPointF onScreen, const QWindow& window, const QMouseEvent& event) {
    const QPointF place = window.mapFromGlobal(onScreen);
    auto moved = std::make_unique<QMouseEvent>(event.type(), place, place, onScreen, event.button(), event.buttons(),
                                               event.modifiers(), event.pointingDevice());
    moved->setTimestamp(event.timestamp());
    return moved;
}

bool isText(const QEvent& event) {
    return event.type() == QEvent::InputMethod ||
           (event.type() == QEvent::KeyPress && !static_cast<const QKeyEvent&>(event).text().isEmpty() &&
            static_cast<const QKeyEvent&>(event).text().front().isPrint());
}

bool isPaste(const QEvent& event) {
    if (event.type() == QEvent::Shortcut)
        return QKeySequence::keyBindings(QKeySequence::Paste).contains(static_cast<const QShortcutEvent&>(event).key());
    return event.type() == QEvent::KeyPress && static_cast<const QKeyEvent&>(event).matches(QKeySequence::Paste);
}

// Keys that were read together arrive behind the letters that an input method has made of some of them. X11 tells when
// each was pressed.
class KeyAtHand final : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
        constexpr uint8_t kKeyPress = 2, kSentByProgram = 0x80;
        const auto* const event = static_cast<const uint8_t*>(message); // of the protocol: kind, key, number, time
        if (type == "xcb_generic_event_t" && (event[0] & ~kSentByProgram) == kKeyPress) {
            std::memcpy(&time, event + 4, sizeof(time));
            ++waiting;
        }
        return false;
    }
    uint32_t time = 0; // unknown
    int waiting = 0;   // since a key has come
};

class Keeper final : public QObject {
public:
    static Keeper& ofApplication() {
        static QPointer<Keeper> keeper; // a host may end its application, and make another one
        if (!keeper)
            keeper = new Keeper;
        return *keeper;
    }

    void begin(QWidget* box, std::function<void()> escape, CVStillMeant isStillMeant) {
        m_meant = std::make_shared<const CVStillMeant>(std::move(isStillMeant));
        m_isOn = m_hasWorked = true;
        m_box = box;
        m_escape = std::move(escape);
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
        m_roundsToRead = kRoundsToRead;
        m_next.start(0);
    }
    void keyHasCome() { m_key.waiting = 0; }
    bool putsBehindKeys(const QEvent& letter) {
        constexpr int kOfLetter = 2;                              // the dead key, and the one behind it
        static const QByteArray method = qgetenv("QT_IM_MODULE"); // others get each key first, and hand it on in order
        QWindow* const window = QGuiApplication::focusWindow();
        if (m_isOn || m_passing || m_next.isActive() || m_key.waiting <= kOfLetter ||
            !(method.isEmpty() || method == "compose") || !window)
            return false;
        m_isLost = m_isJustOver = false;
        m_isOrdering = true;
        m_dialogBefore = QApplication::activeModalWidget();
        qApp->installEventFilter(this);
        return keep(*window, letter, m_key.time);
    }
    bool isHandingOn() const { return !m_isOn && !m_passing && m_next.isActive() && !isSomebodyAsked(); }

private:
    struct Kept {
        QPointer<QObject> receiver;
        std::unique_ptr<QEvent> event;
        std::shared_ptr<const CVStillMeant> meant; // null when no work was running
        uint32_t time;                             // 0: unknown
        CVCopiedThen::Content copied;              // for a paste
    };

    Keeper() : QObject(qApp) {
        qApp->installNativeEventFilter(&m_key);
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
        case QEvent::Shortcut: // of a menu, which has taken the key already
            return keep(*receiver, *event);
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
        const uint32_t time = m_key.time;
        {
            const QScopedValueRollback sorting(m_isSorting, true);
            QCoreApplication::processEvents(); // brings the other keys
        }
        QWindow* const window = QGuiApplication::focusWindow();
        return window && keep(isBox(*window) && m_home ? *m_home : *window, event, time);
    }

    bool isBox(const QObject& window) const { return m_box && m_box->isVisible() && &window == m_box->windowHandle(); }

    bool takeFromWindow(QObject& window, QEvent& event) {
        const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
        if (event.type() == QEvent::KeyPress && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape && m_box &&
            m_box->isVisible())
            return m_escape(), true;
        if (isBox(window))
            return isKey ? keep(m_home ? *m_home : window, event) : takeFromBox(event);
        if (event.type() == QEvent::Close)
            return !m_passing && keepClosing(window, event);
        const bool isLooking =
            event.type() == QEvent::Wheel ||
            (event.type() == QEvent::MouseMove && static_cast<QMouseEvent&>(event).buttons() == Qt::NoButton);
        // Between a press and its release, a button would take it for a way out.
        return isLooking ? m_isOn || !m_kept.empty() : keep(window, event);
    }

    // Only its button has its clicks. Others were meant for what is seen below, or was before the box came.
    bool takeFromBox(const QEvent& event) {
        if (!isOfMouse(event.type()))
            return false;
        const auto& mouse = static_cast<const QMouseEvent&>(event);
        const bool isForButton = qobject_cast<QAbstractButton*>(m_box->childAt(mouse.position().toPoint()));
        if (isForButton || !m_home || mouse.type() == QEvent::MouseMove)
            return false;
        return keep(*m_home, *movedTo(mouse.globalPosition(), *m_home, mouse));
    }

    bool keep(QObject& receiver, const QEvent& event, uint32_t time = 0) {
        if (isPress(event.type()))
            m_lastPress = std::chrono::steady_clock::now();
        auto place = m_kept.end();
        if (event.isInputEvent() && m_isOrdering)
            time = uint32_t(static_cast<const QInputEvent&>(event).timestamp());
        while (time != 0 && place != m_kept.begin() && std::prev(place)->time > time)
            --place;
        if (event.isInputEvent())
            time = uint32_t(static_cast<const QInputEvent&>(event).timestamp());
        if (!m_isOn && !m_next.isActive())
            m_next.start(0);
        m_kept.insert(place, {&receiver, std::unique_ptr<QEvent>(event.clone()),
                              m_isOn || m_roundsToRead > 0 ? m_meant : nullptr, time,
                              isPaste(event) ? CVCopiedThen::now() : nullptr});
        return true;
    }

    // Who is impatient closes a window several times.
    bool keepClosing(QObject& window, QEvent& event) {
        event.ignore();
        const bool isKnown = std::ranges::any_of(
            m_kept, [&](const Kept& kept) { return kept.receiver == &window && kept.event->type() == QEvent::Close; });
        return isKnown || keep(window, event);
    }

    // What follows a click was meant for the same row.
    bool hasPlace(Kept& kept) {
        if (std::exchange(m_isJustOver, false))
            m_isLost = !m_meant->keys();
        if (isClick(kept.event->type())) {
            const auto& click = static_cast<const QMouseEvent&>(*kept.event);
            const QPoint at = click.globalPosition().toPoint();
            const auto moved = kept.meant ? kept.meant->click({at.x(), at.y()}) : std::optional(CVPoint{});
            m_isLost = !moved;
            m_moved = moved ? QPointF(moved->x, moved->y) : QPointF();
        }
        if (!m_isLost && !m_moved.isNull() && isOfMouse(kept.event->type()) && kept.receiver) {
            const auto& mouse = static_cast<const QMouseEvent&>(*kept.event);
            kept.event = movedTo(mouse.globalPosition() + m_moved, static_cast<QWindow&>(*kept.receiver), mouse);
        }
        return !m_isLost || !(isPress(kept.event->type()) || isOfMouse(kept.event->type()));
    }

    // One after the other, as from a desktop: what each of them has posted comes before the next.
    void handOn() {
        if (m_isOn)
            return;                                            // other work has begun
        if (m_isSorting || std::exchange(m_isOrdering, false)) // the queue comes first
            return m_next.start(0);
        constexpr int kLook = 50;
        if (isSomebodyAsked()) {
            m_isLost |= m_passing && !m_hasWorked; // the one before was refused, and the next ones did not know it
            return m_next.start(kLook);
        }
        if (m_roundsToRead > 0 && --m_roundsToRead > 0 && m_kept.empty())
            return m_next.start(0);
        if (m_kept.empty()) {
            m_isJustOver = false;
            qApp->removeEventFilter(this);
            m_moved = {};
            if (std::exchange(m_hasLostText, false))
                m_meant->tellLoss();
            return;
        }
        Kept next = std::move(m_kept.front());
        m_kept.pop_front();
        m_next.start(0); // also if this one opens a menu
        if (!hasPlace(next)) {
            m_hasLostText |= isText(*next.event);
            return;
        }
        QObject* receiver = next.receiver;
        if (receiver && next.event->type() == QEvent::InputMethod)
            receiver = static_cast<QWindow*>(receiver)->focusObject();
        if (receiver) {
            const QScopedValueRollback passing(m_passing, next.event.get());
            const CVCopiedThen copied(next.copied);
            m_hasWorked = false;
            QCoreApplication::sendEvent(receiver, next.event.get());
        }
    }

    KeyAtHand m_key;
    QPointer<QWidget> m_box, m_dialogBefore;
    QPointer<QWindow> m_home; // where the keys went before the box came
    std::function<void()> m_escape;
    std::shared_ptr<const CVStillMeant> m_meant;
    std::deque<Kept> m_kept;
    QEvent* m_passing = nullptr;
    bool m_isOn = false, m_isJustOver = false;
    bool m_isSorting = false;               // a letter among the keys that came with it
    bool m_isOrdering = false;              // the same, where no work is running
    static constexpr int kRoundsToRead = 2; // of the event loop: then all has come that was typed before the end
    int m_roundsToRead = 0;
    bool m_hasWorked = false;                     // since the last one was handed on
    bool m_isLost = false, m_hasLostText = false; // what is typed has no place any more
    QPointF m_moved;                              // since the last click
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

bool CVKeptInput::isHandingOn() {
    return qApp && Keeper::ofApplication().isHandingOn();
}

bool CVKeptInput::putsBehindKeys(const QEvent& letter) {
    return Keeper::ofApplication().putsBehindKeys(letter);
}

void CVKeptInput::keyHasCome() {
    Keeper::ofApplication().keyHasCome();
}

bool CVKeptInput::isComing() {
    return Keeper::ofApplication().isComing();
}
