// What the mouse does in a report's window: clicks (clicks.cpp), moves (hover.cpp) and drags (drag.h). The host hears
// of each first, and may end the report: RFInvalidObjectException leaves the call then.
#pragma once

#include "platform/windows/input.h"
#include "rf/engine/render/marks.h"

#include <chrono>
#include <functional>
#include <optional>

class RFDrag;
class RFRowframeCtrl;
class RFTooltipWindow;
struct RFHit;
struct RFInstance;
enum class RFEventCode : uint16_t;

class RFMouse {
public:
    explicit RFMouse(RFRowframeCtrl& control);
    ~RFMouse();

    // Gives the answer of the message that stands for it. The editor passes on what happens over it.
    int64_t take(const CVMouseEvent& event, bool isOverEditor = false);
    // Tells the host of a click on an object, which need not be in view, and does nothing else. False when it refuses.
    bool announceClick(const RFObjectInRow& object, CVPoint point);
    void showPointer(); // for what is under the mouse now
    void onMouseLeave();
    void hideTooltip(); // until the pointer comes to another object
    void cancel();      // whatever is being dragged stays as it was
    bool isDragging() const;
    void sweepText(CVPoint from); // of the current item, where the button was pressed

    // What the event that is running is about
    struct Clicked {
        int row = 0, column = 0; // from 1
        bool isCriteriaRequired = false;
    };
    const Clicked& clicked() const { return m_clicked; }
    const RFTooltipWindow* tooltip() const { return m_tooltip.get(); }

private:
    // What lies under a point, in a form that outlasts events.
    struct Target {
        CVPoint point;
        int row = -1;         // in the detail band, from 0
        RFObjectInRow object; // a column of that row, else whatever is on top
        RFObjectInRow item;   // the column that a click would edit
        bool isLabel = false; // of that item
        bool isBesideGrid = false;
        uint32_t rowChanges = 0;
    };
    // Calls back with the point of the report that is seen there: on a page of the 3D view, if that is shown.
    void lookAt(CVPoint point, const std::function<void(CVPoint)>& look) const;
    std::pair<RFHit, CVPoint> hitAt(CVPoint point) const; // with the point in the report's view
    Target locate(CVPoint point) const;
    void findUnder(CVPoint seen, Target& target) const;
    Target bringIntoView(CVPoint point);
    Target findPressed(const CVMouseEvent& event, bool isOverEditor);
    bool isWherePressed(CVPoint point) const; // but for an unsteady hand
    bool isStale(const Target& target) const;
    int32_t FireMouseEvent(RFEventCode code, const Target& target);

    int64_t OnLButtonDown(const CVMouseEvent& event, bool isOverEditor);
    int64_t OnLButtonUp(CVPoint point);
    int64_t OnLButtonDblClk(CVMouseEvent event, bool isOverEditor);
    int64_t onRButton(const CVMouseEvent& event);
    int64_t OnMouseMove(const CVMouseEvent& event, bool isOverEditor);

    struct Press;
    bool pressTreeNode(CVPoint point);
    void takeFocus();
    bool takeFocus(Press& press);
    bool moveItem(Press& press);
    bool offerToHosted(const Press& press);
    bool marksCells() const; // from the current one on
    void markFromEditor(const CVMouseEvent& event);
    void beginDrag(const Press& press);

    bool moveTo(const Target& target);
    void actOnItem(const Target& target, bool hasArrived);
    void pressButton(const Target& target);
    bool prolongDoubleClick(const Target& target); // true for one more quick click on the same button
    void pressHeading(const Press& press);
    bool releaseHeading(CVPoint point); // true when the rows have another order now
    void showPressed(bool isDown);
    void beginDrag(std::unique_ptr<RFDrag> drag, CVPoint point);
    std::shared_ptr<RFDrag> endDrag();

    void showPointer(CVPoint point, const RFHit& hit);
    void showHot(const RFHit& hit, CVPoint inView);
    void showTooltip(const RFHit& hit, CVPoint point);

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    Clicked m_clicked;
    std::shared_ptr<RFDrag> m_drag; // whoever calls it holds it: an event may end it
    bool m_isButtonHeld = false;    // one of the report
    RFObjectRef m_heading;          // that was pressed: the click ends where it began
    struct {
        CVPoint point;
        std::chrono::steady_clock::time_point at;
        int scrolled = 0; // how far its row has moved since
    } m_press;            // the last one
    struct {
        const void* button = nullptr; // only to be compared
        std::chrono::steady_clock::time_point at;
    } m_doubleClick;
    RFObjectInRow m_tipped;
    std::unique_ptr<RFTooltipWindow> m_tooltip;
};
