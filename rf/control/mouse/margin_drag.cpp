// The margins of a print preview, by their marks on the rulers.
#include "rf/control/mouse/drag.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

namespace {

// Lets the margins of a print preview be dragged by their marks. rfMarginGripAt finds the mark
// under a point, and rfMarginDrag makes a drag that shows a bar and sets the new margin on
// release. Both work from the table kMargins, so one path serves all four sides.
constexpr int kReach = 3; // pixels to both sides of a mark

struct Margin {
    bool RFEdges::*edge;
    int CVRect::*line;
    int32_t RFPrintSettings::*units;
    std::u16string_view name;
    bool isAcross;
    // Makes a movement towards the middle of the page positive: the right mark moved by -10 gives
    // a margin larger by 10.
    int inwards;
};
constexpr Margin kMargins[] = {
    {&RFEdges::left, &CVRect::left, &RFPrintSettings::marginLeft, u"left", true, 1},
    {&RFEdges::right, &CVRect::right, &RFPrintSettings::marginRight, u"right", true, -1},
    {&RFEdges::top, &CVRect::top, &RFPrintSettings::marginTop, u"top", false, 1},
    {&RFEdges::bottom, &CVRect::bottom, &RFPrintSettings::marginBottom, u"bottom", false, -1},
};

// Adds the scrolled distance and takes off the top of the sheet: y = 120 with position 300 and
// sheetTop 20 is 400.
CVPoint onCanvas(const RFPreview& preview, CVPoint point) {
    return {point.x + preview.position().x, point.y + preview.position().y - preview.sheetTop()};
}

class MarginDrag final : public RFDrag {
public:
    MarginDrag(RFRowframeCtrl& control, const Margin& margin, CVPoint start)
        : m_control(control), m_margin(margin), m_start(start) {}

    void track(CVPoint point) override {
        m_control.window()->setOverlay({m_margin.isAcross ? rfUprightBar(point.x) : rfLevelBar(point.y)});
    }

    // The margin can be moved between the edge of the paper and the opposite margin.
    void finish(CVPoint point) override {
        RFInstance& instance = m_control.instance();
        const RFPreview* preview = rfPreviewOf(instance);
        const int moved = m_margin.inwards * (m_margin.isAcross ? point.x - m_start.x : point.y - m_start.y);
        if (!preview || moved == 0)
            return;
        const CVRect &room = preview->canvas().margins, &paper = preview->canvas().paper;
        // Inwards, two pixels stay between opposite margins: in a room of 400, a movement of 500
        // counts as 398. Outwards, the limit is the 0 below.
        const int pixels = std::min(moved, std::max(0, (m_margin.isAcross ? room.width() : room.height()) - 2));
        const CVPoint units = preview->toUnits({std::abs(pixels), std::abs(pixels)});
        const int64_t change = int64_t(pixels < 0 ? -1 : 1) * (m_margin.isAcross ? units.x : units.y);
        int64_t before = instance.report->settings.print.*m_margin.units;
        if (before < 0) { // a negative margin gives the place of the edge, not its distance from the end of the paper
            // With the paper ending at 800 and the margin at 740, the distance is 60 pixels,
            // converted to units.
            const CVPoint behind = preview->toUnits({paper.right - room.right, paper.bottom - room.bottom});
            before = m_margin.isAcross ? behind.x : behind.y;
        }
        const int64_t margin = std::max<int64_t>(0, before + change);
        rfInstanceModify(instance,
                         u"rowframe.print.margin." + std::u16string(m_margin.name) + u"=" + ShrIntegerText(margin));
        // The change may have ended the report, so this comes before the event is fired.
        instance.stopIfEnded();
        instance.report->FireEvent(RFEventCode::marginsChanged);
    }

private:
    RFRowframeCtrl& m_control;
    // Refers to an entry of kMargins, which outlives each drag.
    const Margin& m_margin;
    const CVPoint m_start;
};

} // namespace

RFGrip rfMarginGripAt(const RFInstance& instance, CVPoint point) {
    const RFPreview* preview = rfPreviewOf(instance);
    if (!preview || preview->canvas().rulers == CVSize())
        return {};
    const RFPreviewCanvas& canvas = preview->canvas();
    const CVPoint at = onCanvas(*preview, point);
    if (!CVRect{0, 0, canvas.size.width, canvas.size.height}.contains(at))
        return {};
    for (const Margin& margin : kMargins) {
        // Marks of the left and right margins lie above and below the paper, those of the top and
        // bottom margins beside it.
        const bool isOnRuler = margin.isAcross ? at.y < canvas.paper.top || at.y >= canvas.paper.bottom
                                               : at.x < canvas.paper.left || at.x >= canvas.paper.right;
        // A mark at 100 is taken from 98 to 102. Where two marks are that close, the earlier entry
        // of the table wins.
        if (isOnRuler && std::abs((margin.isAcross ? at.x : at.y) - canvas.margins.*margin.line) < kReach) {
            RFGrip grip{RFGrip::Kind::margin};
            grip.edges.*margin.edge = true;
            return grip;
        }
    }
    return {};
}

std::unique_ptr<RFDrag> rfMarginDrag(RFRowframeCtrl& control, RFEdges edges, CVPoint start) {
    // One of the edges must be set, as in a grip from rfMarginGripAt, because the entry found is
    // used at once.
    const auto margin = std::ranges::find_if(kMargins, [&](const Margin& candidate) { return edges.*candidate.edge; });
    return std::make_unique<MarginDrag>(control, *margin, start);
}
