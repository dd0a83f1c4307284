// Windows with a made-up owner: what users do reaches it, and it may end the window at any of these moments.
#include "platform/windows/window.h"

#include <QApplication>
#include <QScrollBar>
#include <QTimer>
#include <QWheelEvent>

#include <gtest/gtest.h>

#include <functional>
#include <vector>

namespace {

struct Scroll {
    CVAxis axis;
    CVScrollStep step;
    int position;
    bool operator==(const Scroll&) const = default;
};

struct Owner : CVWindowOwner {
    Owner() : window((CVWindow::isPossible(), std::make_unique<CVWindow>(*this, CVSize{200, 100}))) {}

    bool prepareToPaint() override { return isReady; }
    void paint(CVDevice& device, const CVRegion& area) override {
        painted.push_back(area.bounds());
        device.fillRect(area.bounds(), cvRgb(0, 0, 255));
        if (endsWhilePainting)
            window.reset();
    }
    void scrolled(CVAxis axis, CVScrollStep step, int32_t position) override {
        scrolls.push_back({axis, step, position});
        if (endsWhileScrolling)
            window.reset();
    }
    void timerElapsed() override { window->close(); }

    bool isReady = true, endsWhilePainting = false, endsWhileScrolling = false;
    std::vector<CVRect> painted;
    std::vector<Scroll> scrolls;
    std::unique_ptr<CVWindow> window;
};

QWidget* shown() {
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (widget->isVisible())
            return widget;
    return nullptr;
}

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
    owner.window->picture();
    owner.painted.clear();
    owner.window->picture();
    EXPECT_TRUE(owner.painted.empty());
    owner.window->invalidate({10, 10, 20, 30});
    owner.isReady = false;
    owner.window->picture();
    EXPECT_TRUE(owner.painted.empty());
    owner.isReady = true;
    owner.window->picture();
    EXPECT_EQ(owner.painted, (std::vector<CVRect>{{10, 10, 20, 30}}));
}

TEST(Window, KeysWheelAndBarsScroll) {
    Owner owner;
    owner.window->setScrollRange(CVAxis::vertical, {0, 3000000, 100});
    owner.window->show();
    QWidget* widget = shown();
    ASSERT_TRUE(widget);
    press(widget, Qt::Key_PageDown);
    press(widget, Qt::Key_Left);
    press(widget, Qt::Key_F5);
    EXPECT_EQ(owner.scrolls, (std::vector<Scroll>{{CVAxis::vertical, CVScrollStep::pageForward, 0},
                                                  {CVAxis::horizontal, CVScrollStep::lineBack, 0}}));

    owner.scrolls.clear();
    turnWheel(widget, -120);
    EXPECT_EQ(owner.scrolls.size(), size_t(QApplication::wheelScrollLines()));
    EXPECT_EQ(owner.scrolls.at(0), (Scroll{CVAxis::vertical, CVScrollStep::lineForward, 0}));

    for (const bool isLive : {false, true}) {
        owner.scrolls.clear();
        owner.window->setLiveScrolling(isLive);
        for (QScrollBar* bar : widget->findChildren<QScrollBar*>()) {
            if (bar->orientation() != Qt::Vertical)
                continue;
            bar->setSliderDown(true);
            bar->setSliderPosition(2000000);
            EXPECT_EQ(owner.scrolls.size(), isLive ? 1u : 0u);
            bar->setSliderDown(false);
        }
        ASSERT_FALSE(owner.scrolls.empty());
        EXPECT_EQ(owner.scrolls.front(), (Scroll{CVAxis::vertical, CVScrollStep::position, 2000000}));
    }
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
    turnWheel(shown(), 360);
    EXPECT_FALSE(scrolling.window);
    EXPECT_EQ(scrolling.scrolls.size(), 1u);
    EXPECT_FALSE(shown());
}

TEST(Window, IsShownUntilItIsClosedOrGone) {
    Owner owner;
    owner.window->setTimer(std::chrono::milliseconds(1));
    owner.window->showUntilClosed();
    EXPECT_FALSE(shown());
    owner.window->setTimer({});
    QTimer::singleShot(1, [&] { owner.window.reset(); });
    owner.window->showUntilClosed();
    EXPECT_FALSE(owner.window);
}

} // namespace
