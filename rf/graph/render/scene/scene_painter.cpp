// The pens and brushes that the colours of a shape come to on a device, and the shapes drawn with them.
#include "rf/graph/render/scene/scene.h"

#include "rf/graph/model/graph.h"
#include "rf/graph/render/scene/symbols.h"
#include "runtime/theme.h"

#include <algorithm>

namespace {

// The result may still lie above kWhite, as a system colour or a transparent one, which the
// callers resolve. Only plain colours are mixed.
uint32_t chosen(const QMCPPDRAWCONTEXT& colors, BGRColorChoice choice) {
    constexpr int kWhiteOfLight = 30, kColorOfShade = 50; // percent
    if (choice == BGRColorChoice::light)
        return colors.color <= kWhite ? cvSeenOn(kWhite, colors.color, kWhiteOfLight) : colors.color;
    // A side tells its series; but a shade that somebody has chosen stays.
    if (choice == BGRColorChoice::shade && colors.color <= kWhite && colors.shade == zivShadeOf(colors.color))
        return cvSeenOn(colors.color, colors.shade, kColorOfShade);
    return choice == BGRColorChoice::color   ? colors.color
           : choice == BGRColorChoice::shade ? colors.shade
                                             : colors.background;
}

CVColor rgbOf(uint32_t color) {
    return color <= kWhite ? color : zivResolveSysColor(color) & kWhite;
}

// Passes only corners that begin with a horizontal edge, as addRectangle() gives them; a box that
// begins with a vertical one is painted as an ordinary polygon.
bool isRectangle(std::span<const CVPoint> p) {
    return p.size() == 4 && p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
}

} // namespace

CVBrush zivBrushOf(int fill, CVColor color, CVColor gaps) {
    constexpr int kHatches = 6;
    // Fills count from 1 and repeat after six: 1 and 7 both give (fill - 1) % 6 = 0, the
    // horizontal hatch. This relies on the hatches following one another in CVBrushStyle. At 0 or
    // less the brush is plain and the gaps go unused.
    return fill > 0 ? CVBrush{CVBrushStyle(int(CVBrushStyle::horizontal) + (fill - 1) % kHatches), color, gaps, true}
                    : CVBrush::solid(color);
}

BGRPaintRules zivPaintRulesOf(const BGRGRAPH& graph) {
    using enum BGRGraphType;
    constexpr BGRGraphType kFlat[] = {area, bar, stackedBar, column, stackedColumn, line, pie, scatter};
    BGRPaintRules rules = {.isModernLook = ShrIsModernLook()};
    rules.isSmooth = rules.isModernLook && std::ranges::count(kFlat, graph.graphType()) > 0;
    // A flat type can be in space as well, so this and isSmooth may both hold.
    rules.isInSpace = rules.isModernLook && (graph.is3D || graph.objects3D);
    rules.smoothsEdges = rules.isSmooth || rules.isInSpace;
    rules.smoothsPolygons = rules.isInSpace || (rules.isSmooth && graph.baseType() == BGRBaseType::area);
    rules.outlinesSlices = graph.GetSeriesCount() > 1;
    // A system colour or a transparent one cannot be mixed as it stands, so the ground falls back
    // to white.
    rules.ground = graph.colors.background <= kWhite ? graph.colors.background : kWhite;
    for (size_t i = 0; i < rules.seriesColors.size(); i++)
        rules.seriesColors[i] = graph.palette.zivDefaultSeriesColor(int(i));
    return rules;
}

// Turns single shapes into calls on the device during one PaintAll(). It keeps references, so
// scene, device and rules must outlive it. The methods are const but share m_outline as working
// space, so one painter must not draw from two threads at once.
class BGRScenePainter {
public:
    BGRScenePainter(const BGRScene& scene, CVDevice& device, const BGRPaintRules& rules)
        : m_scene(scene), m_device(device), m_rules(rules), m_isColor(device.metrics().isColor),
          m_pixel(device.metrics().dpiY / 96.) {}

    void draw(const QMCPPDRAWPRIMITIVE& primitive) const {
        const std::span<const CVPoint> points = m_scene.pointsOf(primitive);
        switch (primitive.shape) {
        case BGRShape::polyline:
            return drawPolyline(points, GetPen(chosen(primitive.colors, primitive.choice), primitive.detail));
        case BGRShape::polygon:
            return drawPolygon(primitive, points);
        case BGRShape::slice:
            // Relies on the order in which addSlice() stores the outline: the arc from start to
            // end, then the centre. The detail is the radius.
            return drawSlice(primitive, {points.back(), primitive.detail, points[points.size() - 2], points.front()});
        case BGRShape::symbol:
        case BGRShape::stamp:
            return drawSymbol(primitive, zivBoundsOf(points));
        case BGRShape::text:
            return drawText(m_scene.m_texts[size_t(primitive.detail)]);
        case BGRShape::spots:
            return;
        }
    }

private:
    // Rounds, but never below 1, so that a width of 0 is still seen: at 144 dots per inch 0 gives
    // 1, 1 gives 2 and 3 gives 5.
    int widthOnDevice(int width) const { return std::max(1, int(width * m_pixel + 0.5)); }

    // In the modern look, hairlines that nobody gave a colour are grey.
    CVPen GetPen(uint32_t color, int code) const {
        constexpr CVColor kGrey = 0x808080, kLightGrey = 0xDADADA, kDarkGrey = 0x505050;
        const bool isDark = cvGreen(GetSysColor(CVSystemColor::window)) < 0x80;
        const bool hasStyle = (code & 0xFF) <= int(BGRLineStyle::none);
        // kGridLine lies just past the styles and so becomes solid. The width is read as a signed
        // 16-bit number; a negative one ends as 1.
        CVPen pen = {hasStyle ? CVPenStyle(code & 0xFF) : CVPenStyle::solid, widthOnDevice(int16_t(code >> 8)),
                     m_isColor ? rgbOf(color) : kBlack};
        // Compares the whole code and not its low byte: a width of 1 already brings it to 256 or
        // more, which is no hairline.
        const bool isHairline = (code >= 0 && code < int(BGRLineStyle::none)) || code == kGridLine;
        // The colour is compared before it is resolved, so a system colour that comes out black
        // stays black. Code 0 gets the middle grey, the other hairlines a paler one, or a darker
        // one where the window is dark.
        if (m_rules.isModernLook && m_isColor && color == kBlack && isHairline)
            pen.color = code == 0 ? kGrey : isDark ? kDarkGrey : kLightGrey;
        return pen;
    }

    int zivPatternForColor(CVColor color) const {
        const auto found = std::ranges::find(m_rules.seriesColors, color);
        // A palette colour is hatched by its place, any other by its lowest bit, as 1 or 2. The
        // eighth colour has index 7 and pattern 8, which zivBrushOf() makes the same hatch as the
        // second, since 7 % 6 = 1.
        return 1 + int(found == m_rules.seriesColors.end() ? color & 1 : found - m_rules.seriesColors.begin());
    }

    // Pale and half transparent: however many lie over each other, they stay light, and the first is seen best.
    CVBrush veilOf(CVColor color) const {
        constexpr int kHalf = 50; // percent
        return CVBrush::solid(cvSeenOn(m_rules.ground, color, kHalf), kHalf);
    }

    // The lines of a hatch are in the background colour.
    CVBrush GetBrush(const QMCPPDRAWPRIMITIVE& primitive) const {
        const int fill = primitive.colors.fill;
        const uint32_t own = chosen(primitive.colors, primitive.choice);
        // With a hatch, the tests below for transparent and white look at the background, and the
        // shape's own colour goes into the gaps.
        const uint32_t color = fill > 0 ? primitive.colors.background : own;
        // Without colours a transparent shape becomes white instead of empty, and covers what lies
        // behind it. Others get a black hatch, from their fill or else from their colour.
        if (!m_isColor)
            return color & kTransparentColor || color == kWhite
                       ? CVBrush::solid(kWhite)
                       : zivBrushOf(fill > 0 ? fill : zivPatternForColor(rgbOf(color)), kBlack, kWhite);
        if (primitive.isVeil && fill <= 0 && !(color & kTransparentColor))
            return veilOf(rgbOf(color));
        // A hatch on a transparent background is not drawn at all, lines included.
        return color & kTransparentColor ? CVBrush::none() : zivBrushOf(fill, rgbOf(color), rgbOf(own));
    }

    // A hatch without colours would have no edge.
    bool hasOutlines() const { return !m_rules.isSmooth || !m_isColor; }

    void drawPolyline(std::span<const CVPoint> points, const CVPen& pen) const {
        if (points.size() == 2 && (points[0].x == points[1].x || points[0].y == points[1].y))
            return m_device.drawLine(points[0], points[1], pen);
        // Dashed and dotted pens stay sharp in every look.
        const bool isSmooth = m_rules.smoothsEdges && pen.style == CVPenStyle::solid;
        m_device.strokePolyline(points, pen, isSmooth ? CVEdges::smooth : CVEdges::sharp);
    }

    // In space, an edge that nobody gave a colour has that of its body: seen from the side, it is all that is seen.
    BGRColorChoice choiceOfEdge(const QMCPPDRAWPRIMITIVE& primitive) const {
        if (primitive.isSeamless)
            return primitive.choice;
        return m_rules.isInSpace && primitive.colors.background == kBlack ? BGRColorChoice::shade
                                                                          : BGRColorChoice::background;
    }

    void drawPolygon(const QMCPPDRAWPRIMITIVE& primitive, std::span<const CVPoint> corners) const {
        const CVBrush brush = GetBrush(primitive);
        const uint32_t edge = chosen(primitive.colors, choiceOfEdge(primitive));
        const CVPen pen = hasOutlines() ? GetPen(edge, 0) : CVPen::none();
        // Between the pieces of one face in space, smooth edges would shine through.
        const bool isSmooth = m_rules.smoothsPolygons && (m_rules.isSmooth || !primitive.isSeamless);
        const CVEdges edges = isSmooth ? CVEdges::smooth : CVEdges::sharp;
        // Must come before the test for a rectangle, which would take the parts of a pixel for
        // whole ones.
        if (primitive.grain > 1)
            return drawFinePolygon(corners, primitive.grain, pen, brush, edges);
        if (isRectangle(corners)) {
            // The bounds end on the outermost corners, so 1 is added to take in their pixels:
            // corners at 10 and 20 give a rectangle from 10 to 21.
            const CVRect rect = zivBoundsOf(corners);
            return m_device.drawShape(CVShape::rectangle({rect.left, rect.top, rect.right + 1, rect.bottom + 1}), pen,
                                      brush);
        }
        m_device.fillPolygon(corners, brush, edges);
        if (hasOutlines())
            drawOutline(corners, pen);
    }

    // A hatch would shrink with the pixels, and so gets whole ones.
    void drawFinePolygon(std::span<const CVPoint> corners, int grain, CVPen pen, const CVBrush& brush,
                         CVEdges edges) const {
        // Done before the scale is set, with corners rounded to whole pixels: at a grain of 16, 40
        // becomes (40 + 8) / 16 = 3.
        if (brush.style != CVBrushStyle::solid) {
            m_outline.clear();
            for (const CVPoint corner : corners)
                m_outline.push_back({(corner.x + grain / 2) / grain, (corner.y + grain / 2) / grain});
            m_device.fillPolygon(m_outline, brush, CVEdges::sharp);
        }
        // Named, so that it lives to the end of the method and the scale still holds for the
        // outline.
        const CVSavedState saved(m_device);
        m_device.scale(1. / grain, 1. / grain);
        if (brush.style == CVBrushStyle::solid)
            m_device.fillPolygon(corners, brush, edges);
        // Makes up for the scale: at a grain of 16, a width of 2 is passed as 32 and comes out as
        // 2 again.
        pen.width *= grain;
        drawOutline(corners, pen);
    }

    // Repeats the first corner to close the line, so there must be at least one. The corners must
    // not be a view of m_outline, which is overwritten here.
    void drawOutline(std::span<const CVPoint> corners, const CVPen& pen) const {
        m_outline.assign(corners.begin(), corners.end());
        m_outline.push_back(corners.front());
        m_device.strokePolyline(m_outline, pen, m_rules.smoothsEdges ? CVEdges::smooth : CVEdges::sharp);
    }

    void drawSlice(const QMCPPDRAWPRIMITIVE& primitive, const CVSlice& slice) const {
        const CVPen pen = hasOutlines()            ? GetPen(primitive.colors.background, 0)
                          : m_rules.outlinesSlices ? CVPen::solid(kWhite, widthOnDevice(1))
                                                   : CVPen::none();
        m_device.drawSlice(slice, pen, GetBrush(primitive), m_rules.isSmooth ? CVEdges::smooth : CVEdges::sharp);
    }

    void drawSymbol(const QMCPPDRAWPRIMITIVE& primitive, const CVRect& box) const {
        const uint32_t background = primitive.colors.background;
        const CVColor color = m_isColor ? rgbOf(primitive.colors.color) : kBlack;
        // A stamp has no inside. A symbol gets the background if that is a plain colour, and white
        // if it is not or if the device has no colours.
        const CVBrush hollow = primitive.shape == BGRShape::stamp  ? CVBrush::none()
                               : !m_isColor || background > kWhite ? CVBrush::solid(kWhite)
                                                                   : CVBrush::solid(background);
        zivDrawSymbol(m_device, primitive.detail, box, CVPen::solid(color, widthOnDevice(1)), hollow);
    }

    void drawText(const BGRPlacedText& text) const {
        // Filled only when there is a clip, and declared outside the condition so that the clip
        // lasts until the text is drawn.
        std::optional<CVSavedState> saved;
        if (!text.clip.empty()) {
            saved.emplace(m_device);
            m_device.clipPolygon(text.clip);
        }
        text.lettering->draw(m_device, text.shown, text.at, text.alignment);
    }

    const BGRScene& m_scene;
    CVDevice& m_device;
    const BGRPaintRules& m_rules;
    const bool m_isColor;
    const double m_pixel; // of the screen
    mutable std::vector<CVPoint> m_outline;
};

void BGRScene::PaintAll(CVDevice& device, const BGRPaintRules& rules, const std::optional<CVRect>& near) const {
    // Texts and slices reach beyond their points, lines by their width.
    auto isNear = [&](const QMCPPDRAWPRIMITIVE& primitive) {
        // With a grain the points are in parts of a pixel and cannot be compared with near, so
        // such shapes are painted in any case.
        if (primitive.shape == BGRShape::text || primitive.shape == BGRShape::slice || primitive.grain > 1)
            return true;
        // Only a polyline keeps a width in its detail, above the low byte: a width of 3 gives a
        // reach of 7.
        const int reach = 4 + (primitive.shape == BGRShape::polyline ? std::abs(int16_t(primitive.detail >> 8)) : 0);
        return zivBoundsOf(pointsOf(primitive)).grown(reach, reach).intersects(*near);
    };
    const BGRScenePainter painter(*this, device, rules);
    // Later shapes cover earlier ones. isNear() reads near without checking it, so it is asked
    // only when there is one. Hidden shapes are skipped here but still answer clicks.
    for (const QMCPPDRAWPRIMITIVE* primitive : m_order)
        if (!primitive->isHidden && (!near || isNear(*primitive)))
            painter.draw(*primitive);
}
