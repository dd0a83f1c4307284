// Keys, mouse, wheel and focus on their way to the owner of a window.
#include "platform/windows/frame.h"
#include "platform/windows/qt_accessible.h"
#include "platform/windows/qt_input.h"
#include "platform/windows/x11.h"

#include <QApplication>
#include <QWheelEvent>
#include <QWindow>

#include <memory>
#include <utility>

bool CVFrame::holdsFocus() const {
    const QWidget* focus = window()->focusWidget();
    return focus == this || (focus && focus->parentWidget() == this && !dynamic_cast<const CVFrame*>(focus));
}

void CVFrame::takeFocus() {
    if (!holdsFocus())
        setFocus();
    if (!m_foreignParent || !isVisible())
        return;
    if (const std::uintptr_t focus = cvX11Focus(); focus != winId())
        m_focusBefore = focus;
    cvX11GiveFocus(winId());
    askForKeys();
}

// Keys belong to the window with the focus, wherever the pointer rests.
void CVFrame::askForKeys() {
    if (m_foreignParent)
        cvX11AskForKeys(winId(), cvX11Focus() == winId());
}

void CVFrame::passFocus(bool isForward) {
    if (m_foreignParent) {
        if (m_focusBefore != 0 && cvX11Focus() == winId()) // unless the host has taken it already
            cvX11GiveFocus(m_focusBefore);
        return askForKeys();
    }
    if (isWindow())
        return;
    QWidget* const before = window()->focusWidget();
    for (int step = 0; step < 2 && holdsFocus(); ++step) // the way back from an editor leads to this frame first
        focusNextPrevChild(isForward);
    if (holdsFocus() && before)
        before->setFocus();
}

bool CVFrame::hasNeighbours() const {
    if (m_foreignParent)
        return m_focusBefore != 0;
    for (const QWidget* field = nextInFocusChain(); field != this; field = field->nextInFocusChain())
        if ((field->focusPolicy() & Qt::TabFocus) && field->isVisible() && field->isEnabled() && !isAncestorOf(field) &&
            !field->isAncestorOf(this))
            return true;
    return false;
}

const CVParent& CVFrame::lastFocus() {
    static CVParent& last = *new CVParent;
    static QPointer<QCoreApplication> watched;
    if (std::exchange(watched, qApp) != qApp) {
        last = CVParent::withFocus();
        connect(qApp, &QApplication::focusChanged, qApp, [] { last = CVParent::withFocus(); });
    }
    return last;
}

void CVFrame::noticeFocus(const QFocusEvent& event) {
    // Menus and calendars only borrow the keys.
    if (event.lostFocus() && event.reason() == Qt::PopupFocusReason)
        return;
    // In a dialog that opens, readers hear of the window only behind the item that had the focus before.
    const bool hasOpened = event.gotFocus() && event.reason() == Qt::ActiveWindowFocusReason && m_hasFocus;
    if (event.reason() == Qt::PopupFocusReason || hasOpened)
        cvTellFocusAgain(accessibleRoot);
    const bool hasFocus = event.gotFocus() || (holdsFocus() && QApplication::focusWidget() == window()->focusWidget());
    if (hasFocus && !m_hasFocus && event.reason() == Qt::MouseFocusReason && !m_foreignParent)
        tell([&](CVWindowOwner& owner) { owner.activatedByMouse(lastFocus()); });
    if (std::exchange(m_hasFocus, hasFocus) != hasFocus)
        tell([&](CVWindowOwner& owner) { owner.focusChanged(hasFocus); });
}

bool CVFrame::takeKey(QKeyEvent& event) {
    const QWidget* focus = QApplication::focusWidget();
    // What an editor lets pass is for the windows around this one.
    if (focus && focus != this && isAncestorOf(focus))
        return false;
    tell([](CVWindowOwner& owner) { owner.prepareForInput(); });
    if (cvFollowFocus(*this, focus, event))
        return true;
    bool isTaken = false;
    tell([&](CVWindowOwner& owner) { isTaken = cvPressKey(owner, event); });
    return isTaken || cvFollowFocus(*this, focus, event);
}

void CVFrame::watchTopWindow() {
    if (m_topWindow)
        m_topWindow->removeEventFilter(this);
    m_topWindow = isWindow() ? nullptr : window();
    if (m_topWindow)
        m_topWindow->installEventFilter(this);
}

// Not every desktop lets clicks through a window of glass.
void CVFrame::clickBehind(const QMouseEvent& press) {
    hide();
    if (QWidget* const behind = QApplication::widgetAt(press.globalPosition().toPoint()))
        QMetaObject::invokeMethod(
            behind,
            [behind, click = std::shared_ptr<QMouseEvent>(press.clone())] {
                QMouseEvent meant(click->type(), behind->mapFromGlobal(click->globalPosition()),
                                  click->globalPosition(), click->button(), click->buttons(), click->modifiers());
                QCoreApplication::sendEvent(behind, &meant);
            },
            Qt::QueuedConnection);
}

bool CVFrame::event(QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress && windowFlags().testFlag(Qt::WindowTransparentForInput)) {
        clickBehind(*static_cast<QMouseEvent*>(event));
        return true;
    }
    if (std::optional<CVMouseEvent> mouse = cvMouseEvent(*event, m_picture.topLeft())) {
        mouse->pressure = m_penPressure;
        mouse->isEraserEnd = m_penPressure && m_isEraserEnd;
        if (mouse->action == CVMouseAction::pressed && m_foreignParent && focusPolicy() == Qt::StrongFocus) {
            if (!m_hasFocus)
                tell([&](CVWindowOwner& owner) {
                    owner.activatedByMouse(CVParent::ofX11Window(m_foreignParent->winId()));
                });
            takeFocus();
        }
        if (!mouse->isLeftDown && mouseGrabber() == this)
            releaseMouse();
        tell([&](CVWindowOwner& owner) { owner.mouseUsed(*mouse); });
        event->accept();
        return true;
    }
    switch (event->type()) {
    case QEvent::KeyPress: // here, before Tab moves the focus
        event->setAccepted(takeKey(*static_cast<QKeyEvent*>(event)));
        return event->isAccepted();
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        noticeFocus(*static_cast<QFocusEvent*>(event));
        return true;
    case QEvent::TabletPress: // the mouse event that follows each of these gets the pressure
    case QEvent::TabletMove:
        if (const auto& pen = *static_cast<QTabletEvent*>(event); pen.buttons() != Qt::NoButton) {
            m_penPressure = pen.pressure();
            m_isEraserEnd = pen.pointerType() == QPointingDevice::PointerType::Eraser;
        }
        break;
    case QEvent::TabletRelease:
        m_penPressure.reset();
        break;
    case QEvent::Leave:
        tell([](CVWindowOwner& owner) { owner.pointerLeft(); });
        break;
    case QEvent::Show:
        watchTopWindow();
        askForKeys();
        break;
    case QEvent::Hide:
        tell([](CVWindowOwner& owner) { owner.displaced(); });
        break;
    case QEvent::WindowActivate: // Qt looks for a widget inside, and gives up when another window had the focus
        if (isWindow() && !focusWidget() && focusPolicy() != Qt::NoFocus)
            setFocus(Qt::ActiveWindowFocusReason);
        askForKeys();
        break;
    case QEvent::WindowDeactivate:
        askForKeys();
        break;
    case QEvent::PaletteChange: // the desktop has other colours now
        invalidate(QRect({}, m_picture.size()));
        break;
    case QEvent::WindowBlocked:
        m_wantsFocusBack = m_hasFocus;
        break;
    case QEvent::WindowUnblocked:
        // Once the desktop has handed the keys to the host's window.
        if (std::exchange(m_wantsFocusBack, false) && m_foreignParent)
            QTimer::singleShot(100, this, [this] { takeFocus(); });
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

bool CVFrame::eventFilter(QObject* watched, QEvent* event) {
    if (watched == m_topWindow) {
        if (event->type() == QEvent::Move)
            tell([](CVWindowOwner& owner) { owner.displaced(); });
        return false;
    }
    // The wheel does the same over a scroll bar as beside it.
    if (event->type() != QEvent::Wheel)
        return false;
    wheelEvent(static_cast<QWheelEvent*>(event));
    return true;
}

// Fine wheels and touch pads turn by small parts of a notch: these add up.
template <typename Call>
void CVFrame::forEachNotch(int& sum, int angle, Call call) {
    for (sum += angle; std::abs(sum) >= kWheelNotch;) {
        const int notch = sum > 0 ? kWheelNotch : -kWheelNotch;
        sum -= notch;
        tell([&](CVWindowOwner& owner) { call(owner, notch); });
    }
}

bool CVFrame::isBeingTurned() const {
    constexpr std::chrono::milliseconds kPause{400};
    return std::chrono::steady_clock::now() - m_turnedAt < kPause;
}

void CVFrame::wheelEvent(QWheelEvent* event) {
    const CVOwnerCall calling;
    event->accept();
    m_turnedAt = std::chrono::steady_clock::now();
    const CVHeldKeys held = cvHeldKeys(event->modifiers());
    const QPoint turned = held.shift ? event->angleDelta().transposed() : event->angleDelta();
    const CVBar across = m_bars.barBelow(mapFromGlobal(event->globalPosition().toPoint()));
    forEachNotch(m_turned.rx(), turned.x(), [&](CVWindowOwner& owner, int angle) {
        owner.scrolled(across, angle > 0 ? CVScrollStep::lineBack : CVScrollStep::lineForward, 0);
    });
    forEachNotch(m_turned.ry(), turned.y(), [&](CVWindowOwner& owner, int angle) { owner.wheelTurned(angle, held); });
}
