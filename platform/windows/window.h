// A window that shows one picture, with scroll bars. Its owner draws the parts that are asked for, and may draw at any
// other time, too: what it drew stays. Works without a display; nobody sees it then.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "platform/draw/region.h"
#include "platform/windows/scrolling.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string_view>

class CVPictureDevice;

// Keys by the numbers that hosts know them by. Letters and digits have the codes of their capitals.
enum class CVKey : std::uint8_t {
    back = 8,
    tab = 9,
    enter = 13,
    escape = 27,
    space = 32,
    pageUp = 33,
    pageDown = 34,
    end = 35,
    home = 36,
    left = 37,
    up = 38,
    right = 39,
    down = 40,
    insert = 45,
    erase = 46,
    f1 = 112,
};

struct CVHeldKeys {
    bool shift = false, control = false;
};

inline constexpr int kWheelNotch = 120;

// Hears what users and the desktop do to a window, not what it does itself. Any of these may destroy the window.
class CVWindowOwner {
public:
    virtual ~CVWindowOwner() = default;
    // Comes before painting: scroll bars may change here. False when this is no time to paint; asked again soon.
    virtual bool prepareToPaint() { return true; }
    virtual void paint(CVPictureDevice& device, const CVRegion& area) = 0;
    virtual bool mayClose() const { return true; }
    virtual void resized() {}
    virtual void moved() {}
    virtual void focusChanged(bool /*hasFocus*/) {}
    virtual void keyPressed(CVKey, CVHeldKeys) {}
    // The position counts for steps of that name only.
    virtual void scrolled(CVBar, CVScrollStep, std::int32_t /*position*/) {}
    virtual void thumbHeld(CVBar, bool /*isHeld*/) {}
    virtual void splitDragged(int /*x*/) {}
    // By one notch; above 0 is away from the user.
    virtual void wheelTurned(int /*angle*/, CVHeldKeys) {}
    virtual void timerElapsed() {}
};

class CVWindow {
public:
    // False on another thread than that of the application, or when the host's application knows no windows.
    static bool isPossible();
    static CVHeldKeys heldKeys();    // as of the last key or click
    static int linesPerWheelNotch(); // as the user set it

    CVWindow(CVWindowOwner& owner, CVSize size);
    ~CVWindow();
    CVWindow(const CVWindow&) = delete;

    void setTitle(std::u16string_view title);
    void resize(CVSize size);
    void move(CVPoint corner);
    CVPoint pointerPosition() const; // of the mouse, counted from the corner of the picture
    CVSize size() const;             // with the scroll bars
    CVSize pictureSize() const;      // without

    void setBarStyle(const CVBarStyle& style);
    void setScrollRange(CVBar bar, const CVScrollRange& range);
    CVScrollRange scrollRange(CVBar bar) const;
    // Where the picture is divided into two panes, each with a bar below it. 0: it is not.
    void setSplit(int x, int width);

    void invalidate(const CVRect& area);
    void invalidateAll();
    void invalidateLater(const CVRect& area, std::chrono::milliseconds delay);
    void update(); // paints what is invalid at once, if anybody can see it
    void draw(const std::function<void(CVDevice&)>& draw);

    void setTimer(std::chrono::milliseconds interval); // 0: none

    void show();
    void close();
    // Shows the window and lets users work until they close it or it is destroyed.
    void showUntilClosed();
    // The window as it looks, scroll bars included.
    CVPicture picture();

private:
    class Frame;
    struct FrameDeleter {
        void operator()(Frame* frame) const;
    };
    std::unique_ptr<Frame, FrameDeleter> m_frame;
};
