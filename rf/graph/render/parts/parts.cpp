#include "rf/graph/render/parts/parts.h"

namespace {

// How far something must move to lie between two limits. What is too long keeps its start.
int shiftInto(int low, int high, int first, int last) {
    return std::max(first - low, std::min(0, last - high));
}

} // namespace

CVRect BGRDrawing::moveInside(BGRPlacedText& text) const {
    const CVRect block = zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment));
    if (!text.clip.empty())
        return block;
    const CVRect& room = layout.besideLegend;
    const int dx = shiftInto(block.left, block.right, room.left, room.right);
    const int dy = shiftInto(block.top, block.bottom, room.top, room.bottom);
    text.at = {text.at.x + dx, text.at.y + dy};
    return block.moved(dx, dy);
}

void BGRDrawing::addLabel(BGRDRAWOBJECT object, BGRPlacedText text, bool isInSpace) const {
    if (text.shown.text.empty())
        return;
    const CVRect block = moveInside(text);
    object.layer = isInSpace ? kNoLayer : kFrontLayer;
    scene.addText(object, std::move(text), block, isInSpace);
}

BGRDepthSlots::BGRDepthSlots(const BGRDrawing& drawing, int width) {
    const double room = width * drawing.graph.depth, slot = drawing.bars.zivSeriesBarWidth(int(room));
    thickness = int(slot);
    step = drawing.bars.ScaleBySpacing(slot);
    last = std::max(int(room - 1 - 2 * (slot * drawing.graph.gap + 0.5) - slot), 0);
}

std::vector<int> zivOverlaysFirst(const BGRGRAPH& graph) {
    std::vector<int> numbers;
    for (const bool overlays : {true, false})
        for (int number = 1; number <= graph.GetSeriesCount(); number++)
            if (graph.GetSeries(number)->isOverlay == overlays)
                numbers.push_back(number);
    return numbers;
}
