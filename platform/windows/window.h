// A window that shows one picture, with scroll bars: on its own, inside another one, or popping up over it. Its owner
// draws the parts that are asked for, and may draw at any other time, too: what it drew stays. Works without a display;
// nobody sees it then.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "platform/draw/region.h"
#include "platform/windows/input.h"
#include "platform/windows/parent.h"
#include "platform/windows/scrolling.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

class CVFrame;
class CVPictureDevice;

inline constexpr int kWheelNotch = 120;

// Hears what users and the desktop do to a window, not what it does itself. Any of these may destroy the window.
class CVWindowOwner : public CVInputOwner {
public:
    // Comes before painting: scroll bars may change here. False when this is no time to paint; asked again soon.
    virtual bool prepareToPaint() { return true; }
    virtual void paint(CVPictureDevice& device, const CVRegion& area) = 0;
    virtual bool mayClose() const { return true; }
    virtual void resized() {}
    virtual void moved() {}
    virtual void displaced() {} // it was hidden, or the window around it has moved
    virtual void parentEnded() {}
    // The window's editors are parts of it: it keeps the focus while one of them has it.
    virtual void focusChanged(bool /*hasFocus*/) {}
    virtual void activatedByMouse(const CVParent& /*hadFocus*/) {}
    virtual void pointerLeft() {}
    // The position counts for steps of that name only.
    virtual void scrolled(CVBar, CVScrollStep, std::int32_t /*position*/) {}
    virtual void thumbHeld(CVBar, bool /*isHeld*/) {}
    // By one notch; above 0 is away from the user.
    virtual void wheelTurned(int /*angle*/, CVHeldKeys) {}
    virtual void timerElapsed() {}
};

struct CVWindowPlace {
    CVParent parent = {};
    bool isPopUp = false; // over its parent and beyond it, placed on the screen; it never takes the keys
    bool hasBorder = false;
    bool isGlass = false; // clicks go to what lies behind it
};

class CVWindow {
public:
    // False on another thread than that of the application, or when the host's application knows no windows.
    static bool isPossible();
    static CVHeldKeys heldKeys();    // as of the last key or click
    static int linesPerWheelNotch(); // as the user set it
    static CVSize roomOnScreen();    // for the next window of its own, inside the frame that it gets

    CVWindow(CVWindowOwner& owner, CVSize size, const CVWindowPlace& place = {});
    ~CVWindow();
    CVWindow(const CVWindow&) = delete;

    void leave(); // for good: it is hidden and tells its owner nothing more

    void setTitle(std::u16string_view title);
    void resize(CVSize size);
    void move(CVPoint corner);
    CVPoint corner() const;
    CVSize size() const;        // with the scroll bars, without the border
    CVSize pictureSize() const; // without both
    CVParent asParent() const;
    // Points count from the corner of the picture.
    CVPoint pointerPosition() const;
    CVPoint toScreen(CVPoint point) const;
    CVRect screenAround(CVPoint point) const; // what windows may use of the monitor that shows the point

    void setBarStyle(const CVBarStyle& style);
    void setScrollRange(CVBar bar, const CVScrollRange& range);
    CVScrollRange scrollRange(CVBar bar) const;
    // Where the picture is divided into two panes, each with a bar below it. 0: it is not.
    void setSplit(int x, int width);
    CVRect splitBox() const; // below the picture, where people take hold of that division; empty when there is none

    void invalidate(const CVRect& area);
    void invalidateAll();
    void invalidateLater(const CVRect& area, std::chrono::milliseconds delay);
    void update(); // paints what is invalid at once, if anybody can see it
    void draw(const std::function<void(CVDevice&)>& draw);
    // Bars that lie over the picture and leave it as it is, to show where something is being dragged.
    void setOverlay(std::vector<CVRect> bars);
    void roundCorners(int radius); // for the size that it has now
    void setPointer(CVPointerShape shape);
    void setPointer(const CVPicture& picture);

    void setTimer(std::chrono::milliseconds interval); // 0: none

    // Takes the keys, unless one of its editors has them. The owner hears of it once the desktop agrees.
    void takeFocus();
    void setTakesFocusByClick(bool takes);
    // On to the next or the previous control of the window around it, if there is any.
    void passFocus(bool isForward);
    bool hasNeighbours() const;
    void setEnabled(bool isEnabled);

    bool isShown() const;
    void show();
    void close();
    // Shows the window and lets users work until they close it or it is destroyed. It may stay in view then, for what
    // there is to ask about it.
    void showUntilClosed(bool staysThen = false);
    // The window as it looks, scroll bars and editors included.
    CVPicture picture();

    CVFrame& frame() const { return *m_frame; } // for the platform itself

private:
    CVFrame* const m_frame; // ends itself once its window is gone
};
