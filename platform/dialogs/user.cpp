#include "platform/dialogs/user.h"

#include "platform/desktop/application.h"
#include "platform/dialogs/modal.h"
#include "platform/process/library_call.h"
#include "platform/windows/window.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QThread>
#include <QWindow>

#include <algorithm>
#include <atomic>
#include <chrono>

namespace {
std::atomic<bool> hasScriptedUser = false;
constexpr size_t kLongestMessage = 2000; // a message may quote whatever was pasted

// Some titles say what happens next, and a window manager cuts what has no room between its buttons.
void makeRoomForTitle(QMessageBox& box) {
    constexpr int kTitleButtons = 140;
    QFont font = QApplication::font("QMdiSubWindowTitleBar");
    font.setBold(true);
    const int width = QFontMetrics(font).horizontalAdvance(box.windowTitle()) + kTitleButtons;
    if (auto* grid = qobject_cast<QGridLayout*>(box.layout()))
        grid->addItem(new QSpacerItem(width, 0), grid->rowCount(), 0, 1, grid->columnCount());
}

// Qt's box hands the focus on to its first button, and the tab key passes over that then.
void reachAllButtons(const QMessageBox& box) {
    box.findChild<QDialogButtonBox*>()->setFocusProxy(nullptr);
}

// A dialog that is too large for the screen gets scroll bars. Qt's own boxes do that by themselves.
void fitOnScreen(QDialog& dialog) {
    const CVSize room = CVWindow::roomOnScreen();
    const QSize least = dialog.minimumSizeHint();
    if ((least.width() <= room.width && least.height() <= room.height) || dialog.inherits("QMessageBox"))
        return;
    auto* area = new QScrollArea(&dialog);
    auto* content = new QWidget(area);
    content->setLayout(dialog.layout());
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(content);
    auto* whole = new QVBoxLayout(&dialog);
    whole->setContentsMargins({});
    whole->addWidget(area);
    whole->activate(); // the least size that the dialog had is none any more
    const int bar = area->verticalScrollBar()->sizeHint().width();
    dialog.resize(std::min(least.width() + bar, room.width), std::min(least.height() + bar, room.height));
}

// Over the middle of another window, as far as the screen has room there.
void centre(QWidget& dialog, const QRect& around) {
    const QScreen* screen = QGuiApplication::screenAt(around.center());
    const QRect room = (screen ? screen : dialog.screen())->availableGeometry();
    const QPoint wanted = around.center() - dialog.rect().center();
    dialog.move(std::max(room.left(), std::min(wanted.x(), room.right() - dialog.frameGeometry().width())),
                std::max(room.top(), std::min(wanted.y(), room.bottom() - dialog.frameGeometry().height())));
}

// People may still be typing when a message comes up. No letter may answer it, nor the Tab or Enter behind them, nor a
// Tab and a blank that nobody can have meant for it yet.
class DeafToTyping : public QObject {
public:
    DeafToTyping(QMessageBox& box, bool handsOn) : QObject(&box), m_box(box), m_handsOn(handsOn) {
        box.installEventFilter(this);
        for (QAbstractButton* button : box.buttons())
            button->installEventFilter(this);
    }

    // To whoever has the keys, once the box is closed.
    void handOn() {
        constexpr std::chrono::seconds kLongest(1); // until the desktop has given the keys back to some window
        for (const auto begin = std::chrono::steady_clock::now();
             !m_kept.empty() && !QApplication::focusWidget() && std::chrono::steady_clock::now() < begin + kLongest;
             QThread::msleep(5))
            QCoreApplication::processEvents();
        qApp->removeEventFilter(this);
        for (QKeyEvent* const key : std::exchange(m_kept, {}))
            if (const std::unique_ptr<QKeyEvent> kept(key); QWidget* const meant = QApplication::focusWidget())
                QCoreApplication::sendEvent(meant, kept.get());
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::WindowActivate)
            m_lastKey = std::chrono::steady_clock::now();
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (m_handsOn && ((isText(key) && key.key() != Qt::Key_Space) || !m_kept.empty())) {
            if (m_kept.empty())
                qApp->installEventFilter(this); // the next ones may come to another window already
            m_kept.push_back(key.clone());
            m_box.reject();
            return true;
        }
        if (isTypedOn(key.key()))
            return true;
        if (isText(key) && (m_isTyping || key.key() != Qt::Key_Space))
            return m_isTyping = true;
        const bool isSteering = key.key() != Qt::Key_Escape && key.key() != Qt::Key_Shift;
        return isSteering && std::exchange(m_isTyping, false);
    }

    static bool isText(const QKeyEvent& key) {
        return !key.text().isEmpty() && key.text().front().isPrint() &&
               !(key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier));
    }
    bool isTypedOn(int key) {
        constexpr int kThatChoose[] = {Qt::Key_Tab,   Qt::Key_Backtab, Qt::Key_Space, Qt::Key_Left,
                                       Qt::Key_Right, Qt::Key_Up,      Qt::Key_Down};
        constexpr std::chrono::milliseconds kToRead(600);
        const auto now = std::chrono::steady_clock::now();
        const bool isInOneGo = now - std::exchange(m_lastKey, now) < kToRead;
        m_isRead |= hasScriptedUser || !isInOneGo;
        return !m_isRead && std::ranges::find(kThatChoose, key) != std::end(kThatChoose);
    }

    QMessageBox& m_box;
    const bool m_handsOn;
    std::vector<QKeyEvent*> m_kept;
    bool m_isTyping = false, m_isRead = false;
    std::chrono::steady_clock::time_point m_lastKey = std::chrono::steady_clock::now();
};

// Beside the usual button there may be others, each in a line. Gives the number of the one that was pushed; 0 for the
// usual one.
int showMessageBox(std::u16string_view title, std::u16string_view text, std::u16string_view others,
                   const CVParent& owner, QMessageBox::StandardButton usual = QMessageBox::Ok,
                   bool handsTypingOn = false) {
    QString shown = cvQtText(text.substr(0, kLongestMessage)).remove(QLatin1Char('\r'));
    if (text.size() > kLongestMessage)
        shown += QChar(u'…');
    QMessageBox box(QMessageBox::Warning, cvQtText(title), shown, usual);
    box.setTextFormat(Qt::PlainText);
    QList<QAbstractButton*> added;
    for (const QString& label : cvQtText(others).split(QLatin1Char('\n'), Qt::SkipEmptyParts))
        added += box.addButton(label, QMessageBox::ActionRole);
    box.setEscapeButton(usual);
    if (added.size() > 1 && !handsTypingOn) // one of them does what people mostly want
        box.setDefaultButton(qobject_cast<QPushButton*>(added.front()));
    else
        box.setDefaultButton(usual);
    if (usual == QMessageBox::Cancel) // in a question, "Cancel" would not say what is cancelled
        box.button(usual)->setText(QStringLiteral("&Go Back"));
    makeRoomForTitle(box);
    reachAllButtons(box);
    DeafToTyping deaf(box, handsTypingOn);
    cvRunModal(box, owner);
    deaf.handOn();
    return int(added.indexOf(box.clickedButton())) + 1;
}

} // namespace

bool cvIsUserPresent() {
    const auto* application = qobject_cast<QApplication*>(QCoreApplication::instance());
    return application && application->thread() == QThread::currentThread() && (hasScriptedUser || cvHasDisplay());
}

void cvSetUserPresent(bool isPresent) {
    hasScriptedUser = isPresent;
}

int cvRunModal(QDialog& dialog, const CVParent& owner) {
    if (!cvIsUserPresent())
        return 0;
    QPointer<QWidget> over = owner.widget() ? owner.widget()->window() : nullptr;
    if (!over || !over->isVisible())
        over = QApplication::activeWindow();
    dialog.adjustSize();
    fitOnScreen(dialog);
    if (over && over->windowHandle()) {
        dialog.winId();
        dialog.windowHandle()->setTransientParent(over->windowHandle());
        centre(dialog, over->geometry());
    }
    // Whoever asks may be showing the hourglass.
    const bool isWaiting = QApplication::overrideCursor();
    if (isWaiting)
        QApplication::setOverrideCursor(Qt::ArrowCursor);
    const int result = [&] {
        const CVHostCallback waiting;
        return dialog.exec();
    }();
    if (isWaiting)
        QApplication::restoreOverrideCursor();
    if (over && over->isVisible())
        over->activateWindow();
    return result;
}

bool cvShowMessageBox(std::u16string_view title, std::u16string_view text, const CVParent& owner) {
    if (!cvIsUserPresent())
        return false;
    showMessageBox(title, text, {}, owner);
    return true;
}

bool cvShowMessageBoxWith(std::u16string_view button, std::u16string_view title, std::u16string_view text,
                          const CVParent& owner) {
    return cvIsUserPresent() && showMessageBox(title, text, button, owner) != 0;
}

int cvOfferButtons(std::u16string_view buttons, std::u16string_view title, std::u16string_view text,
                   const CVParent& owner) {
    return cvIsUserPresent() ? showMessageBox(title, text, buttons, owner, QMessageBox::Ok, true) : 0;
}

int cvAskBefore(std::u16string_view buttons, std::u16string_view title, std::u16string_view question,
                const CVParent& owner) {
    return cvIsUserPresent() ? showMessageBox(title, question, buttons, owner, QMessageBox::Cancel) : 0;
}

bool cvCloseMessageBox() {
    auto* box = cvIsUserPresent() ? qobject_cast<QMessageBox*>(QApplication::activeModalWidget()) : nullptr;
    if (box)
        box->accept();
    return box;
}

void cvCenterDialog(const CVParent& dialog) {
    QWidget* window = dialog.widget() ? dialog.widget()->window() : QApplication::activeModalWidget();
    if (!window)
        return;
    const QWindow* owner = window->windowHandle() ? window->windowHandle()->transientParent() : nullptr;
    centre(*window, owner ? owner->geometry() : window->screen()->availableGeometry());
}

void cvBeep() {
    if (cvIsUserPresent())
        QApplication::beep();
}

bool cvAskYesOrNo(std::u16string_view title, std::u16string_view question, const CVParent& owner) {
    if (!cvIsUserPresent())
        return false;
    QMessageBox box(QMessageBox::Question, cvQtText(title), cvQtText(question), QMessageBox::Yes | QMessageBox::No);
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(QMessageBox::Yes);
    reachAllButtons(box);
    const DeafToTyping deaf(box, false);
    return cvRunModal(box, owner) == QMessageBox::Yes;
}
