/*
 * Plays a user at the program's windows: it sends keys and mouse events to the window in front,
 * reads controls by number and answers dialogs with scripts that were queued beforehand. A
 * control's number is its object name as text. The Watcher sees dialogs appear and runs their
 * scripts from the event loop, because the code that opened a modal dialog is held up until it
 * closes. A script must therefore be queued before the action that opens its dialog. Keys, clicks
 * and wheel turns end with wait(), so their effects can be read afterwards.
 */
#include "tests/support/scripted_user.h"

#include "platform/desktop/application.h"
#include "platform/desktop/kept_input.h"
#include "platform/dialogs/user.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTabBar>
#include <QTimer>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

#include <deque>

// Filters the events of the whole application for as long as the user exists, and holds the
// scripts that are still to be played.
class ScriptedUser::Watcher : public QObject {
public:
    explicit Watcher(ScriptedUser& user) : m_user(user) { qApp->installEventFilter(this); }

    // Finds the window a user would deal with: a modal one, then a visible progress box, then the
    // active window. While none is active, any visible window that accepts the focus will do.
    QWidget* front() const {
        if (QWidget* modal = QApplication::activeModalWidget())
            return modal;
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && showsLongWork(window))
                return window;
        if (QWidget* active = QApplication::activeWindow(); active && active->isVisible())
            return active;
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && !window->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus))
                return window;
        return nullptr;
    }

    // Activates the window in front, unless it is a progress box. Events handled in wait() may
    // open or close windows, so front() is asked again afterwards. Without a window the test fails
    // and the result is null, which callers have to check.
    QWindow* activeWindow() {
        if (QWidget* window = front(); window && !window->isActiveWindow() && !showsLongWork(window))
            window->activateWindow();
        m_user.wait();
        EXPECT_TRUE(front()) << "no window is open";
        return front() ? front()->windowHandle() : nullptr;
    }

    // The point counts from the control's upper left corner. It goes through screen coordinates,
    // because the window that receives the event may be another than the control's.
    void useMouse(QTest::MouseAction action, int control, CVPoint point) {
        QWindow* window = activeWindow();
        const QWidget* target = m_user.widget(control);
        ASSERT_TRUE(window && target && target->isVisible()) << "control " << control << " cannot be seen";
        QPoint global = target->mapToGlobal(QPoint(point.x, point.y));
        // A list may have popped up over the point.
        for (QWidget* other : QApplication::topLevelWidgets())
            if (other->isVisible() && other->windowType() == Qt::ToolTip &&
                !other->windowFlags().testFlag(Qt::WindowTransparentForInput) && other->geometry().contains(global))
                window = other->windowHandle();
        // The real pointer moves too, for code that asks for its position instead of reading the
        // event.
        QCursor::setPos(global);
        const Qt::MouseButton button = action == QTest::MouseMove ? Qt::NoButton : Qt::LeftButton;
        QTest::mouseEvent(action, window, button, {}, window->mapFromGlobal(global));
        m_user.wait();
    }

    // Played in the order they were queued. Boxes have their own queue because one without a
    // script is simply answered with Return, while any other modal dialog without a script fails
    // the test.
    std::deque<std::function<void()>> forDialogs, forBoxes;

private:
    // At the Show event the dialog is not yet ready for input, so a timer of 0 ms puts attend()
    // off until the event loop runs again. QPointer becomes null if the dialog is deleted before
    // that. Spontaneous events come from the window system and do not mean a newly opened dialog.
    // The result false lets each event go on to its receiver.
    bool eventFilter(QObject* watched, QEvent* event) override {
        auto* dialog = event->type() == QEvent::Show ? qobject_cast<QDialog*>(watched) : nullptr;
        if (dialog && (dialog->isModal() || showsLongWork(dialog)) && !event->spontaneous())
            QTimer::singleShot(0, this, [this, dialog = QPointer(dialog)] { attend(dialog); });
        return false;
    }

    // Such a box leaves the keys with the window, and lets them wait.
    static bool showsLongWork(const QWidget* window) { return window->objectName() == QLatin1String("progress"); }

    // The script leaves the queue before it runs: it may open a further dialog, whose attend()
    // then comes here again and must find the next script.
    static bool playNext(std::deque<std::function<void()>>& scripts) {
        if (scripts.empty())
            return false;
        const auto script = std::move(scripts.front());
        scripts.pop_front();
        script();
        return true;
    }

    // A script may close or delete the dialog, so it is checked again after each step. The text
    // and title of a message box are recorded before its script runs, so the script can already
    // read them.
    void attend(const QPointer<QDialog>& dialog) {
        if (!dialog || !dialog->isVisible())
            return;
        if (forDialogs.empty() && showsLongWork(dialog))
            return; // the machine is slow today
        activeWindow();
        if (const auto* box = qobject_cast<QMessageBox*>(dialog)) {
            m_user.messages.push_back(box->text().toStdString());
            m_user.lastMessageTitle = box->windowTitle().toStdString();
            playNext(forBoxes);
            if (dialog && dialog->isVisible())
                m_user.press("Return");
        } else if (!playNext(forDialogs)) {
            ADD_FAILURE() << "nobody expected the dialog " << m_user.title();
        }
        // Closing the dialog ends its event loop; otherwise the test would hang instead of
        // reporting the failure.
        if (dialog && dialog->isVisible() && !showsLongWork(dialog)) {
            ADD_FAILURE() << "the dialog stays open: " << m_user.title();
            dialog->done(0);
        }
    }

    ScriptedUser& m_user;
};

// The application has to exist before the Watcher, which installs itself on qApp.
ScriptedUser::ScriptedUser() {
    cvEnsureApplication(true);
    cvSetUserPresent(true);
    m_watcher = std::make_unique<Watcher>(*this);
}

ScriptedUser::~ScriptedUser() {
    EXPECT_TRUE(m_watcher->forDialogs.empty() && m_watcher->forBoxes.empty()) << "an expected dialog never came";
    cvSetUserPresent(false);
}

void ScriptedUser::inNextDialog(std::function<void()> script) {
    m_watcher->forDialogs.push_back(std::move(script));
}

void ScriptedUser::inNextMessageBox(std::function<void()> script) {
    m_watcher->forBoxes.push_back(std::move(script));
}

// Handling one event may post another, so the queue is processed twice. After that it goes on for
// as long as kept input is being handed on.
void ScriptedUser::wait() {
    for (int round = 0; round < 2; ++round)
        QCoreApplication::processEvents();
    while (CVKeptInput::isHandingOn())
        QCoreApplication::processEvents();
}

// Other characters are sent as the key of their capital with the character itself as text: "a"
// becomes Key_A with "a". The window is looked up for each one, since the one before may have
// opened or closed a window.
void ScriptedUser::type(std::u16string_view text) {
    for (char16_t character : text) {
        if (character == u'\t' || character == u'\n') {
            press(character == u'\t' ? "Tab" : "Return");
        } else if (QWindow* window = m_watcher->activeWindow()) {
            const auto key = Qt::Key(QChar(character).toUpper().unicode());
            QTest::sendKeyEvent(QTest::Click, window, key, QString(QChar(character)), {});
        }
    }
    wait();
}

// Takes key names separated by a comma and a space: "Alt+F, Down" is two presses, each sent to the
// window that is in front at that moment.
void ScriptedUser::press(const char* keys) {
    for (const QString& name : QString::fromUtf8(keys).split(QStringLiteral(", "))) {
        const QKeyCombination key = QKeySequence(name)[0];
        // Qt moves the focus backwards on Key_Backtab, which is what a keyboard produces for
        // Shift+Tab.
        const bool isBackTab = key.key() == Qt::Key_Tab && key.keyboardModifiers().testFlag(Qt::ShiftModifier);
        // Space needs its text to be entered in a field; the other keys are sent without any.
        const bool isTyping = key.key() == Qt::Key_Space;
        if (QWindow* window = m_watcher->activeWindow())
            QTest::sendKeyEvent(QTest::Click, window, isBackTab ? Qt::Key_Backtab : key.key(),
                                isTyping ? QStringLiteral(" ") : QString(), key.keyboardModifiers());
        // A mnemonic shows its button pressed for a moment.
        auto isHeld = [](const QWidget* widget) {
            const auto* button = qobject_cast<const QAbstractButton*>(widget);
            return button && button->isDown();
        };
        while (key.keyboardModifiers().testFlag(Qt::AltModifier) &&
               std::ranges::any_of(QApplication::allWidgets(), isHeld))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    wait();
}

// Clicks at most 8 pixels from the left edge, because a check box reacts to its mark and label but
// not to the empty space beside them. A control of 100 by 20 is clicked at (8, 10), one that is 10
// wide at x = 5.
void ScriptedUser::click(int control) {
    const QWidget* target = widget(control);
    ASSERT_TRUE(target) << "there is no control " << control;
    click(control, {std::min(target->width() / 2, 8), target->height() / 2});
}

void ScriptedUser::click(int control, CVPoint point) {
    m_watcher->useMouse(QTest::MouseClick, control, point);
}

void ScriptedUser::doubleClick(int control, CVPoint point) {
    m_watcher->useMouse(QTest::MouseDClick, control, point);
}

void ScriptedUser::pressMouse(int control, CVPoint point) {
    m_watcher->useMouse(QTest::MousePress, control, point);
}

void ScriptedUser::moveMouse(int control, CVPoint point) {
    m_watcher->useMouse(QTest::MouseMove, control, point);
}

void ScriptedUser::releaseMouse(int control, CVPoint point) {
    m_watcher->useMouse(QTest::MouseRelease, control, point);
}

void ScriptedUser::drag(int from, CVPoint start, int to, CVPoint end) {
    pressMouse(from, start);
    moveMouse(to, end);
    releaseMouse(to, end);
}

// Positive notches turn the wheel up, negative ones down; Qt counts 120 for one notch. The pointer
// is taken to be in the middle of the window, and what lies there is looked up for each notch,
// since scrolling can change it.
void ScriptedUser::turnWheel(int notches) {
    QWindow* window = m_watcher->activeWindow();
    ASSERT_TRUE(window);
    const QPoint point(window->width() / 2, window->height() / 2);
    for (int i = 0; i < std::abs(notches); ++i) {
        QWidget* under = m_watcher->front()->childAt(point);
        QWheelEvent turn(point, window->mapToGlobal(point), {}, {0, notches > 0 ? 120 : -120}, {}, {},
                         Qt::NoScrollPhase, false);
        // Only a desktop's events climb to the parents by themselves.
        for (QWidget* target = under ? under : m_watcher->front(); target; target = target->parentWidget())
            if (turn.accept(); QApplication::sendEvent(target, &turn) && turn.isAccepted())
                break;
    }
    wait();
}

// An exact entry wins over an earlier one that only begins with the text: of "A4 small" and "A4",
// "A4" picks the second.
void ScriptedUser::pick(int list, std::u16string_view entry) {
    const std::vector<std::string> all = entries(list);
    const std::string wanted = QStringView(entry).toString().toStdString();
    auto found = std::ranges::find(all, wanted);
    if (found == all.end())
        found = std::ranges::find_if(all, [&](const std::string& text) { return text.starts_with(wanted); });
    ASSERT_NE(found, all.end()) << wanted << " is not in the list";
    const int index = int(found - all.begin());
    if (auto* box = qobject_cast<QComboBox*>(widget(list))) {
        box->setFocus();
        // Moves one entry per key, so from 0 to 3 takes three times Down. The limit ends the loop
        // if the box does not follow the keys.
        for (int tries = box->count(); tries > 0 && box->currentIndex() != index; --tries)
            press(box->currentIndex() < index ? "Down" : "Up");
        return;
    }
    QPoint point;
    if (auto* box = qobject_cast<QListWidget*>(widget(list))) {
        box->scrollToItem(box->item(index));
        // The item's rectangle is relative to the viewport, while click() counts from the list's
        // corner. Cutting it to the viewport keeps the point on the visible part of a wide item.
        point = box->viewport()->pos() + (box->visualItemRect(box->item(index)) & box->viewport()->rect()).center();
    } else {
        const auto* tabs = widget(list)->findChild<QTabBar*>();
        point = tabs->pos() + tabs->tabRect(index).center();
    }
    click(list, {point.x(), point.y()});
}

// Prefers a visible match, but returns a hidden one if there is no other, so that sees() can tell
// it is hidden. Null means no window or no such control.
QWidget* ScriptedUser::widget(int control) const {
    QWidget* front = m_watcher->front();
    if (!front || control == kWindow)
        return front;
    // Pages of a sheet may share their numbers.
    const auto found = front->findChildren<QWidget*>(QString::number(control));
    const auto shown = std::ranges::find_if(found, &QWidget::isVisible);
    return shown != found.end() ? *shown : found.value(0);
}

std::string ScriptedUser::title() const {
    return widget(kWindow) ? widget(kWindow)->windowTitle().toStdString() : "";
}

// Takes the first of these properties that the widget has: a plain text edit answers to the first,
// a combo box to the second, a group box to the last.
std::string ScriptedUser::text(int control) const {
    for (const char* property : {"plainText", "currentText", "text", "title"})
        if (const QWidget* found = widget(control); found && found->property(property).isValid())
            return found->property(property).toString().toStdString();
    return {};
}

// A plain text edit has no such property, so its cursor is asked. Qt puts the character U+2029
// there for a line break.
std::string ScriptedUser::selectedText(int control) const {
    if (const auto* lines = qobject_cast<QPlainTextEdit*>(widget(control)))
        return lines->textCursor().selectedText().toStdString();
    return widget(control) ? widget(control)->property("selectedText").toString().toStdString() : "";
}

// A cast that does not fit gives null and its loop does not run, so only the matching kind of
// widget adds entries.
std::vector<std::string> ScriptedUser::entries(int list) const {
    std::vector<std::string> texts;
    auto collect = [&](const auto* box, auto textAt) {
        for (int i = 0; box && i < box->count(); ++i)
            texts.push_back(textAt(*box, i).toStdString());
    };
    collect(qobject_cast<QListWidget*>(widget(list)), [](auto& box, int i) { return box.item(i)->text(); });
    collect(qobject_cast<QComboBox*>(widget(list)), [](auto& box, int i) { return box.itemText(i); });
    collect(qobject_cast<QTabWidget*>(widget(list)), [](auto& box, int i) { return box.tabText(i); });
    return texts;
}

bool ScriptedUser::sees(int control) const {
    return widget(control) && widget(control)->isVisible();
}

bool ScriptedUser::isEnabled(int control) const {
    return widget(control) && widget(control)->isEnabled();
}

bool ScriptedUser::isTicked(int control) const {
    return widget(control) && widget(control)->property("checked").toBool();
}

// Climbs from the widget with the focus to the nearest one whose name is a number, since the focus
// may sit in an inner part of a control. Other names convert to 0 and are passed over.
int ScriptedUser::focused() const {
    for (const QWidget* at = widget(kWindow) ? widget(kWindow)->focusWidget() : nullptr; at; at = at->parentWidget())
        if (const int number = at->objectName().toInt())
            return number;
    return 0;
}

// Compares the room a text needs in its font with the part of the widget that is not clipped: one
// that needs 80 pixels and shows 60 is reported. The & of a mnemonic takes no room. A window must
// be open.
std::vector<std::string> ScriptedUser::cutTexts() const {
    std::vector<std::string> cut;
    for (const QWidget* part : widget(kWindow)->findChildren<QWidget*>()) {
        if (!part->isVisible() || (!qobject_cast<const QLabel*>(part) && !qobject_cast<const QAbstractButton*>(part)))
            continue;
        const QString text = part->property("text").toString();
        const QSize needed = part->fontMetrics().size(Qt::TextShowMnemonic, text);
        const QRect seen = part->visibleRegion().boundingRect();
        if (!text.isEmpty() && (seen.width() < needed.width() || seen.height() < needed.height()))
            cut.push_back(text.toStdString());
    }
    return cut;
}

// Qt draws the window into the picture itself, so other windows above it do not appear. The ending
// of the file name decides the format.
void ScriptedUser::photograph(const std::string& file) const {
    widget(kWindow)->grab().save(QString::fromStdString(file));
}
