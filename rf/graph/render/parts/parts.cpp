/*
 * Keeps labels within the chart, shares out the depth of a 3-D chart and works out which series
 * stands in front of which. A label goes through addLabel, which has moveInside shift it and then
 * hands the text and its block to the scene together. The slots and the order of series are only
 * computed here and add nothing to the scene.
 */
#include "rf/graph/render/parts/parts.h"

#include <algorithm>
#include <cmath>

namespace {

// How far something must move to lie between two limits. What is too long keeps its start.
int shiftInto(int low, int high, int first, int last) {
    // With limits 0 and 100, a span from 90 to 130 moves by -30. One from 20 to 150 moves by -20
    // and runs over the far end, because the outer max lets the start win.
    return std::max(first - low, std::min(0, last - high));
}

} // namespace

CVRect BGRDrawing::moveInside(BGRPlacedText& text) const {
    const CVRect block = zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment));
    // A text with a clip stays where it is, even if it reaches out of the room.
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
    // This changes text.at, so it has to run before the text is moved into the scene.
    const CVRect block = moveInside(text);
    object.layer = isInSpace ? kNoLayer : kFrontLayer;
    scene.addText(object, std::move(text), block, isInSpace);
}

BGRDepthSlots::BGRDepthSlots(const BGRDrawing& drawing, int width) {
    const double room = width * drawing.graph.depth, slot = zivSeriesBarWidth(drawing.graph, int(room));
    thickness = int(slot);
    step = drawing.bars.ScaleBySpacing(slot);
    last = std::max(int(room - 1 - 2 * (slot * drawing.graph.gap + 0.5) - slot), 0);
}

std::vector<int> zivSeriesFromFront(const BGRGRAPH& graph) {
    const auto sizeOf = [&](int number) {
        const BGRSERIES& series = *graph.GetSeries(number);
        double sum = 0;
        for (int position = 1; position <= series.GetItemCount(); position++)
            sum += std::abs(series.termAt(position));
        return sum;
    };
    const bool keepsOrder = graph.is3D && (graph.seriesSort() != BGRSort::unsorted || graph.hasBarsBesideEachOther());
    std::vector<std::pair<double, int>> overlays, others;
    for (int number = 1; number <= graph.GetSeriesCount(); number++)
        if (graph.GetSeries(number)->isOverlay)
            overlays.emplace_back(0, number);
        else
            others.emplace_back(keepsOrder ? 0 : sizeOf(number), number);
    // Pairs compare by size, then by number, so equal sizes, and the zeros of a kept order, leave
    // the series in ascending order.
    std::ranges::sort(others);
    if (graph.hasBarsBesideEachOther() && graph.baseType() == BGRBaseType::bar && graph.readsDown)
        std::ranges::reverse(others); // the first one lies on top
    std::vector<int> numbers;
    for (const auto* group : {&overlays, &others})
        for (const auto& [size, number] : *group)
            numbers.push_back(number);
    return numbers;
}
