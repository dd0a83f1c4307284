// A window that shows one picture, with scroll bars. Its owner draws the parts that are asked for, and may draw at any
// other time, too: what it drew stays. Works without a display; nobody sees it then.
#pragma once

#include "platform/draw/picture.h"
#include "platform/draw/region.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string_view>

enum class CVAxis : std::int8_t { horizontal, vertical };
enum class CVScrollStep : std::int8_t { lineBack, lineForward, pageBack, pageForward, start, end, position };

// Any of these may destroy the window.
class CVWindowOwner {
public:
    virtual ~CVWindowOwner() = default;
    // Comes before painting: scroll bars may change here. False when this is no time to paint; asked again soon.
    virtual bool prepareToPaint() { return true; }
    virtual void paint(CVDevice& device, const CVRegion& area) = 0;
    virtual void resized() {}
    // The user scrolls by bar, wheel or key. The position counts for steps of that name only.
    virtual void scrolled(CVAxis, CVScrollStep, std::int32_t /*position*/) {}
    virtual void timerElapsed() {}
};

struct CVScrollRange {
    std::int32_t position = 0, maximum = 0; // nothing to scroll: no bar
    std::int32_t page = 0;                  // how much is seen at once
    bool operator==(const CVScrollRange&) const = default;
};

class CVWindow {
public:
    // False on another thread than that of the application, or when the host's application knows no windows.
    static bool isPossible();

    CVWindow(CVWindowOwner& owner, CVSize size);
    ~CVWindow();
    CVWindow(const CVWindow&) = delete;

    void setTitle(std::u16string_view title);
    void resize(CVSize size);
    void move(CVPoint corner);
    CVSize size() const;        // with the scroll bars
    CVSize pictureSize() const; // without
    void setScrollRange(CVAxis axis, const CVScrollRange& range);
    CVScrollRange scrollRange(CVAxis axis) const;
    // The report follows the thumb while it is dragged, not only once it is let go.
    void setLiveScrolling(bool isLive);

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
