#include "platform/desktop/kept_input.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <deque>
#include <memory>
#include <utility>

// Exported by Qt for events that do not come from a desktop: only then the shortcuts of menus hear of a key.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key, Qt::KeyboardModifiers held,
                                               const QString& text, bool isRepeated, ushort count);

namespace {

class Keeper final : public QObject {
public:
    static Keeper& ofApplication() {
        static QPointer<Keeper> keeper; // a host may end its application, and make another one
        if (!keeper)
            keeper = new Keeper;
        return *keeper;
    }

    void begin(QWidget& box, std::function<void()> escape) {
        m_box = &box;
        m_escape = std::move(escape);
        m_hasEscaped = false;
        m_home = QGuiApplication::focusWindow();
        m_dialogBefore = QApplication::activeModalWidget();
        qApp->removeEventFilter(this);
        qApp->installEventFilter(this);
    }
    void end() {
        m_box = nullptr;
        m_escape = nullptr;
        if (m_kept.empty())
            qApp->removeEventFilter(this);
        else
            m_next.start(0);
    }

private:
    struct Kept {
        QPointer<QObject> receiver;
        std::unique_ptr<QEvent> event;
    };

    Keeper() : QObject(qApp) {
        m_next.setSingleShot(true);
        connect(&m_next, &QTimer::timeout, this, [this] { handOn(); });
    }

    // Whoever is asked something looks there first, and what they typed before may belong nowhere any more.
    bool isSomebodyAsked() const {
        const QWidget* dialog = QApplication::activeModalWidget();
        return dialog && dialog != m_dialogBefore;
    }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event == m_passing)
            return false;
        if (isSomebodyAsked()) {
            m_kept.clear();
            return false;
        }
        switch (event->type()) {
        case QEvent::ShortcutOverride: // else the shortcuts of a menu would act at once
            event->setAccepted(!m_isTryingShortcut);
            return !m_isTryingShortcut;
        case QEvent::InputMethod:
            return keep(*receiver, *event);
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

    bool takeFromWindow(QObject& window, QEvent& event) {
        const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
        const bool isEscape = isKey && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
        const bool isBoxSeen = m_box && m_box->isVisible();
        if (isEscape && event.type() == QEvent::KeyPress && isBoxSeen)
            return m_hasEscaped = true, m_escape(), true;
        if (isEscape && event.type() == QEvent::KeyRelease && std::exchange(m_hasEscaped, false))
            return true;
        const bool isForBox = isBoxSeen && &window == m_box->windowHandle();
        if (isKey)
            return keep(isForBox && m_home ? *m_home : window, event);
        if (isForBox)
            return false;
        if (event.type() == QEvent::Close) {
            event.ignore();
            return m_box;
        }
        const bool isLooking =
            event.type() == QEvent::Wheel ||
            (event.type() == QEvent::MouseMove && static_cast<QMouseEvent&>(event).buttons() == Qt::NoButton);
        return isLooking ? bool(m_box) : keep(window, event);
    }

    bool keep(QObject& receiver, const QEvent& event) {
        m_kept.push_back({&receiver, std::unique_ptr<QEvent>(event.clone())});
        return true;
    }

    // One after the other, as from a desktop: what each of them has posted comes before the next.
    void handOn() {
        if (m_box)
            return; // other work has begun
        if (isSomebodyAsked())
            m_kept.clear();
        if (m_kept.empty())
            return qApp->removeEventFilter(this);
        const Kept next = std::move(m_kept.front());
        m_kept.pop_front();
        m_next.start(0); // also if this one opens a menu
        if (next.receiver && !isShortcut(*next.event)) {
            m_passing = next.event.get();
            QCoreApplication::sendEvent(next.receiver, next.event.get());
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
    std::deque<Kept> m_kept;
    const QEvent* m_passing = nullptr;
    bool m_isTryingShortcut = false, m_hasEscaped = false;
    QTimer m_next;
};

} // namespace

CVKeptInput::CVKeptInput(QWidget& box, std::function<void()> escape) {
    Keeper::ofApplication().begin(box, std::move(escape));
}

CVKeptInput::~CVKeptInput() {
    Keeper::ofApplication().end();
}
