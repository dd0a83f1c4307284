// The title of a chart, and those of its axes.
#include "rf/graph/render/parts/parts.h"

namespace {

// In 3-D a title keeps its distance from a point of the box, wherever that is seen.
struct Anchor {
    std::optional<int> x, y; // none: that of the title itself
    int z = 0;
};

void addTitle(const BGRDrawing& drawing, BGRText which, const QMCPPDISPLAYDEF& look, BGRObjectKind kind, BGRArea area,
              std::optional<Anchor> anchor = {}) {
    const CVRect& box = drawing.layout.area(area);
    const BGRLettering& lettering = drawing.scene.lettering(look);
    BGRPlacedText text = {&lettering, drawing.texts.at(which), {}, {look.alignment}};
    text.at = lettering.AlignTextPosition(text.shown.text, box);
    // The box of a slanted title is just as large as the title, unless the chart has no room for that.
    if (const CVSize size = drawing.layout.extentOf(which); size.width > box.width() || size.height > box.height()) {
        text.shown.text = lettering.shortened(text.shown.text, lettering.AvailableLineLength(text.at, box));
        text.at = lettering.AlignTextPosition(text.shown.text, box);
    }
    const BGRDRAWOBJECT object = {.meaning = {kind}, .layer = kFrontLayer};
    if (!anchor)
        return drawing.scene.addText(object, std::move(text), box);
    const QMCPPPOINT from = {anchor->x.value_or(text.at.x), anchor->y.value_or(text.at.y), anchor->z};
    const auto shiftFrom = [&](QMCPPPOINT point) {
        const QMCPPPOINT seen = drawing.layout.view.ProjectPoint(point);
        return CVPoint{seen.x - from.x, seen.y - from.y};
    };
    CVPoint shift = shiftFrom(from);
    // An axis that is seen at a slant comes nearer at one end of its title.
    const CVRect block = zivBoundsOf(lettering.cornersOf(text.shown.text, text.at, text.alignment));
    for (const bool isFarEnd : {false, true}) {
        if (anchor->y) {
            const int y = shiftFrom({isFarEnd ? block.right : block.left, from.y, from.z}).y;
            shift.y = block.top >= from.y ? std::max(shift.y, y) : std::min(shift.y, y);
        } else if (anchor->x) {
            const int x = shiftFrom({from.x, isFarEnd ? block.bottom : block.top, from.z}).x;
            shift.x = block.left >= from.x ? std::max(shift.x, x) : std::min(shift.x, x);
        }
    }
    text.at = {text.at.x + shift.x, text.at.y + shift.y};
    drawing.addLabel(object, std::move(text), true);
}

void addAxisTitle(const BGRDrawing& drawing, BGRAxisKind axis, BGRArea area, Anchor anchor) {
    addTitle(drawing, zivTitleOf(axis), drawing.graph.GetAxis(axis)->titleText,
             BGRObjectKind(int(BGRObjectKind::seriesTitle) + int(axis)), area,
             drawing.graph.is3D ? std::optional(anchor) : std::nullopt);
}

} // namespace

void zivAddTitle(const BGRDrawing& drawing) {
    addTitle(drawing, BGRText::title, drawing.graph.titleText, BGRObjectKind::title, BGRArea::title);
}

void zivAddAxisTitles(const BGRDrawing& drawing) {
    const BGRLayout& layout = drawing.layout;
    const CVRect& frame = layout.frame();
    const bool isBar = drawing.is(BGRBaseType::bar);
    addAxisTitle(drawing, isBar ? BGRAxisKind::value : BGRAxisKind::category, BGRArea::horizontalTitle,
                 {.y = layout.isFromBelow ? frame.top : frame.bottom});
    addAxisTitle(drawing, isBar ? BGRAxisKind::category : BGRAxisKind::value, BGRArea::verticalTitle,
                 {.x = layout.isFromLeft ? frame.right : frame.left});
    if (drawing.graph.is3D)
        addAxisTitle(
            drawing, BGRAxisKind::series, BGRArea::seriesTitle,
            {.x = layout.isFromLeft ? frame.left + 2 * layout.labelDistance() : frame.right, .z = layout.depth});
}
