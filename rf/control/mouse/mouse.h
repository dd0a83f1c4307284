// Mouse input of a report's window: clicks (clicks.cpp), moves (hover.cpp) and drags (drag.h). The host gets each event
// first and may end the report: then RFInvalidObjectException is thrown.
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

    // Handles an event and returns the answer of the corresponding message. The editor passes on events above it.
    int64_t take(const CVMouseEvent& event, bool isOverEditor = false);
    // Tells the host of a click on an object, which need not be in view, and does nothing else. False when it refuses.
    bool announceClick(const RFObjectInRow& object, CVPoint point);
    void showPointer(); // for what is under the mouse now
    void onMouseLeave();
    void hideTooltip(); // until the pointer comes to another object
    void cancel();      // ends a drag without an effect
    bool isDragging() const;
    bool marksCells() const;      // a drag, from the current one on
    void sweepText(CVPoint from); // of the current item, where the button was pressed

    // The place of the click whose event the host is handling
    struct Clicked {
        int row = 0, column = 0; // from 1
        bool isCriteriaRequired = false;
    };
    const Clicked& clicked() const { return m_clicked; }
    const RFTooltipWindow* tooltip() const { return m_tooltip.get(); }

private:
    // What lies under a point. It stays safe to use after events of the host.
    struct Target {
        CVPoint point;
        int row = -1;               // in the detail band, from 0
        RFObjectInRow object;       // a column of that row, else whatever is on top
        RFObjectInRow item;         // the column that a click would edit
        std::optional<int> itemTop; // of a press, where the user sees that item
        bool isLabel = false;       // of that item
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
    bool isWherePressed(CVPoint point) const; // within a few pixels
    CVPoint meantByDrag(CVPoint point) const;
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
    void markFromEditor(const CVMouseEvent& event);
    void beginDrag(const Press& press);

    std::optional<int> topOf(const RFObjectInRow& item) const;
    void followItem(Target& target);
    bool moveTo(Target& target);
    void actOnItem(const Target& target, bool hasArrived);
    int choiceAt(const Target& target) const; // the check box or radio button there; -1: none
    void releaseChoice(CVPoint point, const Target& target);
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
    std::shared_ptr<RFDrag> m_drag; // callers keep a copy of the pointer, because an event may end the drag
    bool m_isButtonHeld = false;    // a push button of the report
    struct {
        RFObjectInRow item;
        int number = -1;
        uint32_t rowChanges = 0;
    } m_choice;            // the pressed check box or radio button; a click must end on the same one
    RFObjectRef m_heading; // the pressed heading; a click must end on the same one
    struct {
        CVPoint point;
        std::chrono::steady_clock::time_point at;
        int scrolled = 0; // how far its row has moved since
    } m_press;            // the last one
    struct {
        const void* button = nullptr; // for comparisons only: the button may be destroyed
        std::chrono::steady_clock::time_point at;
    } m_doubleClick;
    RFObjectInRow m_tipped;
    std::unique_ptr<RFTooltipWindow> m_tooltip;
};
