// Drags with the mouse. A drag only shows its effect, and the report changes when the button is released. Points are in
// pixels of the window.
#pragma once

#include "platform/windows/input.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/marks.h"

class RFRowframeCtrl;

class RFDrag {
public:
    virtual ~RFDrag() = default;
    virtual void begin(CVPoint point) { track(point); }
    virtual void track(CVPoint point) = 0;
    virtual void stop() {} // the button is up; one of the next two follows
    virtual void finish(CVPoint point) = 0;
    virtual void abandon() {}
    virtual bool coversEditor() const { return true; }
};

// What the mouse could take hold of at a point.
struct RFGrip {
    enum class Kind { none, columnHead, columnEdge, rowEdge, object, objectEdge, margin, splitBox };
    Kind kind = Kind::none;
    RFObjectInRow object = {}; // the object of a grid column, too; for the edge of a row only the row
    RFEdges edges = {};        // of an object or the margins
    CVRect rect = {};          // of an object, in the report's view

    bool isOfGrid() const { return kind == Kind::columnHead || kind == Kind::columnEdge; }
    bool isOfObject() const { return kind == Kind::object || kind == Kind::objectEdge; }
    // The host may refuse it in its click event.
    bool needsConsent() const { return isOfGrid() || kind == Kind::splitBox; }
    bool isEdge() const { return kind != Kind::none && kind != Kind::columnHead && kind != Kind::object; }
    std::optional<CVPointerShape> pointer() const;
};
RFGrip rfGripAt(const RFRowframeCtrl&, CVPoint);
std::unique_ptr<RFDrag> rfDragOf(RFRowframeCtrl&, const RFGrip&, CVPoint start, CVHeldKeys);

// The current row follows the pointer, as in a list.
std::unique_ptr<RFDrag> rfRowTracking(RFRowframeCtrl&);

// Selects a part of the text that is edited.
std::unique_ptr<RFDrag> rfTextSweep(RFRowframeCtrl&, CVPoint start);

// Keyboard ways to size and move the current column of a grid, as dragging its heading does. False without a grid.
bool rfSizeCurrentColumn(RFRowframeCtrl&, int steps);
bool rfMoveCurrentColumn(RFRowframeCtrl&, int places);

// For the drags themselves
RFGrip rfGridGripAt(RFInstance&, CVPoint inView);
RFGrip rfMarginGripAt(const RFInstance&, CVPoint);
std::unique_ptr<RFDrag> rfGridDrag(RFRowframeCtrl&, const RFGrip&, CVPoint start, CVHeldKeys);
std::unique_ptr<RFDrag> rfRowHeightDrag(RFRowframeCtrl&, int row, CVPoint start);
std::unique_ptr<RFDrag> rfObjectDrag(RFRowframeCtrl&, const RFGrip&, CVPoint start);
std::unique_ptr<RFDrag> rfMarginDrag(RFRowframeCtrl&, RFEdges, CVPoint start);
// A print preview shows the report's view zoomed and shifted.
CVPoint rfWindowToView(RFInstance&, CVPoint);
CVPoint rfViewToWindow(RFInstance&, CVPoint);
// A line across the whole window
CVRect rfUprightBar(int x, int width = 2);
CVRect rfLevelBar(int y);
