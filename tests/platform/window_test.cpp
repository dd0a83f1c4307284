// Windows with a made-up owner: what users do reaches it, and it may end the window at any of these moments.
#include "platform/windows/window.h"

#include "platform/desktop/application.h"
#include "platform/draw/painter_device.h"

#include <QApplication>
#include <QScrollBar>
#include <QTimer>
#include <QWheelEvent>

#include <gtest/gtest.h>

#include <functional>
#include <vector>

namespace {

struct Scroll {
    CVBar bar;
    CVScrollStep step;
    int position;
    bool operator==(const Scroll&) const = default;
};

// The window is declared last, so it is made after the flags and lists and destroyed before them:
// whatever it tells its owner at either time finds them whole. Tests end the window by resetting
// this pointer, in several cases from within one of the window's own calls.
struct Owner : CVWindowOwner {
    // The comma operator calls isPossible first and drops its answer; the window is made after
    // that.
    explicit Owner(const CVWindowPlace& place = {})
        : window((CVWindow::isPossible(), std::make_unique<CVWindow>(*this, CVSize{200, 100}, place))) {}

    bool prepareToPaint() override { return isReady; }
    void paint(CVPictureDevice& device, const CVRegion& area) override {
        painted.push_back(area.bounds());
        device.fillRect(area.bounds(), cvRgb(0, 0, 255));
        if (endsWhilePainting)
            window.reset();
    }
    void scrolled(CVBar bar, CVScrollStep step, int32_t position) override { scrolls.push_back({bar, step, position}); }
    void wheelTurned(int angle, CVHeldKeys) override {
        turns.push_back(angle);
        if (endsWhileScrolling)
            window.reset();
    }
    bool keyPressed(const CVKeyStroke& stroke) override {
        keys.push_back(stroke.key);
        return true;
    }
    // Closing keeps the object, so a test can go on using the window; only a reset of the pointer
    // ends it.
    void timerElapsed() override { window->close(); }
    void parentEnded() override { window.reset(); }

    bool isReady = true, endsWhilePainting = false, endsWhileScrolling = false;
    std::vector<CVRect> painted;
    std::vector<Scroll> scrolls;
    std::vector<int> turns;
    std::vector<CVKey> keys;
    std::unique_ptr<CVWindow> window;
};

// Takes the first visible window that Qt lists, so a test that wants a certain one must have no
// other on show. Null means that nothing is visible.
QWidget* shown() {
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (widget->isVisible())
            return widget;
    return nullptr;
}

// sendEvent delivers before it returns, so by then the owner has heard of the turn and the
// widget's window may be gone.
void turnWheel(QWidget* widget, int angle) {
    QWheelEvent event({5, 5}, {5, 5}, {}, {0, angle}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(widget, &event);
}

void press(QWidget* widget, int key) {
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
    QApplication::sendEvent(widget, &event);
}

TEST(Window, PaintsOnlyWhatIsInvalid) {
    Owner owner;
    // Uses up what is invalid in a new window, so that the next call finds nothing to paint.
    owner.window->picture();
    owner.painted.clear();
    owner.window->picture();
    EXPECT_TRUE(owner.painted.empty());
    owner.window->invalidate({10, 10, 20, 30});
    // An owner that is not ready is not asked to paint, and the area stays invalid: once it is
    // ready, the next call paints the same rectangle.
    owner.isReady = false;
    owner.window->picture();
    EXPECT_TRUE(owner.painted.empty());
    owner.isReady = true;
    owner.window->picture();
    EXPECT_EQ(owner.painted, (std::vector<CVRect>{{10, 10, 20, 30}}));
}

TEST(Window, TellsOfKeysWheelAndBars) {
    Owner owner;
    owner.window->setScrollRange(CVBar::vertical, {0, 3000000, 100});
    owner.window->show();
    QWidget* widget = shown();
    ASSERT_TRUE(widget);
    press(widget, Qt::Key_PageDown);
    press(widget, Qt::Key_Left);
    press(widget, Qt::Key_F5);
    EXPECT_EQ(owner.keys, (std::vector{CVKey::pageDown, CVKey::left, CVKey(116)}));

    // Parts of a notch add up, across a change of direction too: -60 + 30 - 90 makes -120 and one
    // report, then 240 makes two reports of 120.
    for (const int angle : {-60, 30, -90, 240})
        turnWheel(widget, angle);
    EXPECT_EQ(owner.turns, (std::vector{-120, 120, 120}));

    // Without live bars a held slider reports nothing until it is let go; with them the move
    // itself is reported.
    for (const bool isLive : {false, true}) {
        owner.scrolls.clear();
        owner.window->setBarStyle({.isLive = isLive});
        for (QScrollBar* bar : widget->findChildren<QScrollBar*>()) {
            if (bar->orientation() != Qt::Vertical)
                continue;
            bar->setSliderDown(true);
            bar->setSliderPosition(2000000);
            EXPECT_EQ(owner.scrolls.size(), isLive ? 1u : 0u);
            bar->setSliderDown(false);
        }
        // Also catches the case that no vertical bar was found, in which front() would have no
        // entry to return.
        ASSERT_FALSE(owner.scrolls.empty());
        EXPECT_EQ(owner.scrolls.front(), (Scroll{CVBar::vertical, CVScrollStep::position, 2000000}));
    }
}

TEST(Window, TheSplitBoxStandsBetweenTheBarsOfThePanes) {
    Owner owner;
    owner.window->setBarStyle({.canSplit = true});
    owner.window->setScrollRange(CVBar::horizontal, {0, 500, 200});
    owner.window->setSplit(0, 10);
    owner.window->show();
    EXPECT_TRUE(owner.window->splitBox().contains({4, 95}));

    owner.window->setSplit(80, 10);
    // 110 is what the window's width of 200 leaves after the split at 80 and the box of 10. The
    // points 40 and 150 thus lie on either side of the box, on different bars.
    owner.window->setScrollRange(CVBar::secondHorizontal, {0, 500, 110});
    EXPECT_TRUE(owner.window->splitBox().contains({84, 95}));
    for (const int x : {40, 150})
        qobject_cast<QScrollBar*>(shown()->childAt(x, 95))->triggerAction(QScrollBar::SliderPageStepAdd);
    ASSERT_EQ(owner.scrolls.size(), 2u);
    EXPECT_EQ(owner.scrolls[0].bar, CVBar::horizontal);
    EXPECT_EQ(owner.scrolls[1].bar, CVBar::secondHorizontal);
}

TEST(Window, MayEndDuringItsOwnCalls) {
    Owner painting;
    painting.endsWhilePainting = true;
    painting.window->show();
    QApplication::processEvents();
    EXPECT_FALSE(painting.window);

    Owner scrolling;
    scrolling.endsWhileScrolling = true;
    scrolling.window->show();
    // 360 is three notches of 120, but the owner ends the window at the first, so the other two
    // must not reach it.
    turnWheel(shown(), 360);
    EXPECT_FALSE(scrolling.window);
    EXPECT_EQ(scrolling.turns.size(), 1u);
    EXPECT_FALSE(shown());
}

TEST(Window, GoesFromMemoryWithoutALoopOfOurs) {
    cvProcessMessages(); // windows of other tests
    const auto before = QApplication::topLevelWidgets().size();
    Owner owner;
    owner.window->show();
    // Set after show, so that painting begun there cannot end the window before update is called
    // through the pointer.
    owner.endsWhilePainting = true;
    owner.window->update(); // as for a host's message
    EXPECT_FALSE(owner.window);
    cvProcessMessages();
    EXPECT_EQ(QApplication::topLevelWidgets().size(), before);
}

// Hosts that let Qt process its events without beginning its loop never see what waits for one.
TEST(Window, TakesItsPopUpsFromMemoryAtOnce) {
    cvProcessMessages(); // windows of other tests
    const auto before = QApplication::topLevelWidgets().size();
    Owner owner;
    const Owner list({.parent = owner.window->asParent(), .isPopUp = true});
    // Ending the parent reaches parentEnded of the list's owner, which drops its window in turn.
    // No messages are processed before the widgets are counted again.
    owner.window.reset();
    EXPECT_FALSE(list.window);
    EXPECT_EQ(QApplication::topLevelWidgets().size(), before);
}

TEST(Window, IsShownUntilItIsClosedOrGone) {
    Owner owner;
    owner.window->setTimer(std::chrono::milliseconds(1));
    owner.window->showUntilClosed();
    EXPECT_FALSE(shown());
    // Stops the timer, which would otherwise close the window during the second showing.
    owner.window->setTimer({});
    // Destroys the window while showUntilClosed still runs in it, so that call has to return
    // without using the object again.
    QTimer::singleShot(1, [&] { owner.window.reset(); });
    owner.window->showUntilClosed();
    EXPECT_FALSE(owner.window);
}

} // namespace
