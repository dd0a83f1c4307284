// The lines of the axes: ticks, grids and origin lines, and in 3-D the floor, the walls and the axis of the series.
#include "rf/graph/render/parts/axis_labels.h"

#include <climits>
#include <cmath>

namespace {

// Draws the axes in two passes. The first, for 3-D graphs, lays the back wall, the floor and the
// side wall with the grid of the series. The second adds the series names, then the lines, labels,
// ticks, grids and origin lines of the horizontal and the vertical axis. One class serves both
// directions: it reckons in positions along and across, which its direction object turns into
// points. The stops of an axis go to the labels first, since on a crowded axis the ticks and grid
// lines keep to labelled stops.
constexpr BGRLineStyle kNone = BGRLineStyle::none;

void AddLine(const BGRDrawing& drawing, const BGRAXIS& axis, QMCPPPOINT from, QMCPPPOINT to, BGRLineStyle style,
             int layer = kBackLayer) {
    const BGRDRAWOBJECT line = {{axis.GetObjectCode()}, axis.colors, layer};
    if (drawing.graph.is3D)
        drawing.scene.addPolyline3D(line, std::array{from, to}, int(style));
    else
        drawing.scene.addLine(line, from.flat(), to.flat(), int(style));
}

bool hasPlane(const BGRAXIS& axis) {
    return axis.primaryLine != kNone && axis.frame != kNone;
}

// The corners must go round the plane in order; the first is repeated to close the outline. The
// modern look leaves out the fill but keeps the outline.
void addPlane(const BGRDrawing& drawing, const BGRAXIS& axis, const std::array<QMCPPPOINT, 4>& corners) {
    if (!hasPlane(axis))
        return;
    const BGRDRAWOBJECT plane = {{axis.GetObjectCode()}, axis.colors};
    if (axis.shadeBackEdge && !drawing.rules.isModernLook)
        drawing.scene.addPolygon3D(plane, corners, BGRColorChoice::shade);
    drawing.scene.addPolyline3D(plane, std::array{corners[0], corners[1], corners[2], corners[3], corners[0]},
                                int(axis.frame));
}

// Both ends of a tick across the line at `at`; the second is the pixel behind it.
std::pair<int, int> tickSpan(BGRTick style, int at, int length, int outwards) {
    // With the line at 100, a length of 4 and outwards 1, outside gives 100 to 105, inside 96 to
    // 101 and straddle 96 to 105. With outwards -1 the sides swap, and the smaller end still comes
    // first.
    const int outer = style == BGRTick::outside || style == BGRTick::straddle ? at + outwards * length : at;
    const int inner = style == BGRTick::inside || style == BGRTick::straddle ? at - outwards * length : at;
    return {std::min(inner, outer), std::max(inner, outer) + 1};
}

// The horizontal or the vertical one.
class Axis {
public:
    // Values run horizontally in a bar graph and vertically in others, so the value axis is the
    // one where both sides of the comparison are true or both are false. m_outwards is 1 when the
    // axis stands on the side with the larger coordinate, which makes ticks point away from the
    // plot.
    Axis(const BGRDrawing& drawing, bool isHorizontal)
        : m_drawing(drawing), m_graph(drawing.graph),
          m_layout(drawing.layout), m_direction{m_layout.frame(), isHorizontal},
          m_axis(isHorizontal == drawing.is(BGRBaseType::bar) ? m_graph.valueAxis : m_graph.categoryAxis),
          m_other(&m_axis == &m_graph.valueAxis ? m_graph.categoryAxis : m_graph.valueAxis),
          m_hasScale(zivHasScale(m_graph, m_axis.kind)), m_ends(m_direction.along()),
          m_hasChangedSides(isHorizontal ? m_layout.isFromBelow : m_layout.isFromLeft),
          m_edge(m_hasChangedSides ? m_direction.across().end : m_direction.across().start),
          m_farEdge(m_hasChangedSides ? m_direction.across().start : m_direction.across().end),
          m_outwards(m_edge > m_farEdge ? 1 : -1), m_offset(drawing.bars.Get3DObjectDepth(m_layout.frame())),
          m_otherOrigin(originInside(m_other, m_direction.across())) {}

    // The floor or the side wall, with the grid of the series on it.
    void addPlaneAndSeriesGrid() const {
        addPlane(m_drawing, m_axis,
                 {point(m_ends.start, m_edge), point(m_ends.end, m_edge), point(m_ends.end, m_edge, m_layout.depth),
                  point(m_ends.start, m_edge, m_layout.depth)});
        const BGRAXIS& series = m_graph.seriesAxis;
        // The turn counts places in depth from the front, not series numbers. The lines need a
        // frame on this axis and a primary line on the series axis.
        for (int turn = 0; turn < m_graph.GetSeriesCount() && m_axis.frame != kNone && series.primaryLine != kNone;
             turn++) {
            const int z = m_layout.depthOfSeries(m_graph, turn);
            AddLine(m_drawing, series, point(m_ends.start, m_edge, z), point(m_ends.end, m_edge, z),
                    series.majorGridLine);
        }
    }

    void add() const {
        // Without its primary line, an axis also loses its labels, ticks, grid and origin line.
        if (m_axis.primaryLine == kNone)
            return;
        std::vector<BGRAxisStop> stops = m_hasScale ? valueStops() : categoryStops();
        addLines();
        // This has to come before the ticks: isWanted reads isLabelled, and the two methods that
        // make the stops fill in just a place and a number.
        zivAddAxisLabels(m_drawing, m_axis, m_direction, stops, m_edge, m_outwards);
        // Lines that would stand close like those of a ruler are at the labels alone.
        const double least = 12 * m_graph.dotsPerPixel * double(stops.size());
        // At one dot per pixel, 50 stops ask for 600. An axis of length 400 is too short for that
        // at a step of 1, so the labelled stops alone are taken. At a step of 2 the bound is 800,
        // and the step decides.
        auto isWanted = [&](const BGRAxisStop& stop, int every) {
            return least > double(std::max(every, 1)) * m_direction.length() ? stop.isLabelled
                                                                             : zivIsNth(stop.turn, every);
        };
        std::optional<int> lastTick, lastGrid; // there may be more stops than pixels
        for (const BGRAxisStop& stop : stops) {
            // The last place is updated for wanted stops alone, because isWanted is asked first.
            // Neighbouring stops on the same pixel then give one tick. Grid lines below keep their
            // own last place and do not follow labelEveryN.
            if (isWanted(stop, m_hasScale ? 1 : m_axis.labelEveryN) && std::exchange(lastTick, stop.at) != stop.at)
                addTick(stop.at, m_axis.majorTick, m_layout.majorTick);
            if (isWanted(stop, 1) && std::exchange(lastGrid, stop.at) != stop.at)
                addGridLine(stop.at, m_axis.majorGridLine);
        }
        for (const int at : minorStops()) {
            addTick(at, m_axis.minorTick, m_layout.minorTick);
            addGridLine(at, m_axis.minorGridLine);
        }
        // It runs parallel to the other axis and takes the colours of that one, but the line style
        // of this one.
        if (const std::optional<int> origin = originInside(m_axis, m_ends))
            AddLine(m_drawing, m_other, point(*origin, m_edge), point(*origin, m_farEdge), m_axis.originLine,
                    kFrontLayer);
    }

private:
    QMCPPPOINT point(int along, int across, int z = 0) const { return m_direction.point(along, across, z); }
    // The place behind solid bars
    QMCPPPOINT shifted(QMCPPPOINT at) const { return {at.x + m_offset, at.y - m_offset, at.z}; }
    void line(QMCPPPOINT from, QMCPPPOINT to, BGRLineStyle style, int layer = kBackLayer) const {
        AddLine(m_drawing, m_axis, from, to, style, layer);
    }

    // Of an axis that has an origin line to show.
    std::optional<int> originInside(const BGRAXIS& axis, BGRAxisEnds ends) const {
        // The share must lie strictly between 0 and 1, so an origin at either end gives no line of
        // its own. A scale without an origin counts as 0 and gives none either.
        const double share = m_drawing.scaleOf(axis.kind).originShare().value_or(0);
        return share > 0 && share < 1 && axis.originLine != kNone ? std::optional(ends.at(share)) : std::nullopt;
    }

    std::vector<BGRAxisStop> valueStops() const {
        std::vector<BGRAxisStop> stops;
        for (const BGRTickValue& tick : m_drawing.scaleOf(m_axis.kind).ticks)
            stops.push_back({m_ends.at(tick.share), tick.steps});
        return stops;
    }

    std::vector<BGRAxisStop> categoryStops() const {
        const BGRCategoryPlaces& places = m_drawing.bars.places;
        const int length = m_direction.length();
        const double last = places.count() - 1;
        const bool hasBars = m_drawing.is(BGRBaseType::bar) || m_drawing.is(BGRBaseType::column);
        // Without bars, the outer categories sit at the ends of the axis: a length of 300 and
        // places 0 to 3 give a step of 100 and stops at 0, 100, 200 and 300. A single category
        // stands in the middle. With bars, the first stop is half a gap and half a step in.
        const double step = hasBars ? m_drawing.bars.zivCategoryStep(length) : last > 0 ? length / last : 0;
        const double first = hasBars ? (m_drawing.bars.zivCategoryGap(length) + step) / 2 : last > 0 ? 0 : length / 2;
        std::vector<BGRAxisStop> stops;
        for (int turn = 0; turn < m_graph.categories.GetCount(); turn++)
            stops.push_back({m_direction.fromStart(int(first + places.of(turn + 1) * step + 0.5)), turn});
        return stops;
    }

    // Between the labels, and beyond the outer ones as far as the frame goes. Each division of a decimal logarithmic
    // axis is a decade. None when they would be closer than pixels are.
    std::vector<int> minorStops() const {
        const std::vector<BGRTickValue>& ticks = m_drawing.scaleOf(m_axis.kind).ticks;
        const int parts = int16_t(m_axis.minorDivisions);
        std::vector<int> stops;
        if (parts < 1 || ticks.size() < 2 || int64_t(parts) * std::ssize(ticks) > 2 * m_direction.length())
            return stops;
        // A further tick is assumed beyond each end, as far away as the neighbour on the other
        // side: 0.2, 0.5 and 0.8 become -0.1, 0.2, 0.5, 0.8 and 1.1. That takes at least two
        // ticks, hence the test above.
        std::vector<double> shares = {2 * ticks[0].share - ticks[1].share};
        for (const BGRTickValue& tick : ticks)
            shares.push_back(tick.share);
        shares.push_back(2 * shares.back() - shares[shares.size() - 2]);
        const int marks = m_axis.scale == BGRScale::log10 && m_axis.dataType() == RFValueType::number ? 9 : 1;
        // Mark 1 of part 0 is the main tick itself and is passed over. Five parts between 0 and
        // 0.5 give 0.1, 0.2, 0.3 and 0.4. On a decimal logarithmic axis with one part, marks 2 to
        // 9 stand at their logarithms, from 0.301 to 0.954 of the way.
        for (size_t i = 1; i < shares.size(); i++)
            for (int part = 0; part < parts; part++)
                for (int mark = part == 0 ? 2 : 1; mark <= marks; mark++) {
                    const double share =
                        shares[i - 1] + (shares[i] - shares[i - 1]) * (part + std::log10(mark)) / parts;
                    // The tolerance keeps marks that rounding has pushed just past an end; what
                    // the assumed outer ticks add beyond the frame is dropped.
                    if (share > -1e-9 && share < 1 + 1e-9)
                        stops.push_back(m_ends.at(share));
                }
        return stops;
    }

    // The modern look leaves out the line of the values, and of a bar graph their ticks too.
    void addLines() const {
        const QMCPPPOINT start = point(m_ends.start, m_edge), end = point(m_ends.end, m_edge);
        if (m_graph.objects3D) {
            line(shifted(start), shifted(end), m_axis.primaryLine);
            line(start, shifted(start), m_axis.primaryLine);
            line(end, shifted(end), m_axis.primaryLine);
        }
        if (!m_drawing.rules.isSmooth)
            line(start, end, m_axis.primaryLine);
        else if (m_axis.kind == BGRAxisKind::category)
            line(start, end, m_axis.primaryLine, kFrontLayer);
        line(point(m_ends.start, m_farEdge), point(m_ends.end, m_farEdge), m_axis.secondaryLine);
    }

    void addTick(int at, BGRTick style, int length) const {
        // Minor ticks come through here too, so an axis without major ticks shows none at all.
        if (style == BGRTick::none || m_axis.majorTick == BGRTick::none ||
            (m_drawing.rules.isSmooth && m_hasScale && m_drawing.is(BGRBaseType::bar)))
            return;
        for (const std::optional<int> across : {std::optional(m_edge), m_otherOrigin}) {
            if (!across)
                continue;
            const auto [from, to] = tickSpan(style, *across, length, m_outwards);
            line(point(at, from), point(at, to), BGRLineStyle::solid);
        }
    }

    void addGridLine(int at, BGRLineStyle style) const {
        if (style == kNone || at == m_ends.start)
            return;
        style = style == BGRLineStyle::solid ? BGRLineStyle(kGridLine) : style;
        const int z = m_graph.is3D ? m_layout.depth : 0;
        const bool isOnFrame = m_graph.is3D && at == m_ends.end; // a paler line would break it up
        // In 3-D this line lies on the back wall and needs the frame of that wall. At the end of
        // the axis it would fall on the wall's outline, so it is left out where that outline is
        // drawn.
        if (!m_graph.is3D || (m_graph.seriesAxis.frame != kNone && !(isOnFrame && hasPlane(m_graph.seriesAxis))))
            line(shifted(point(at, m_edge, z)), shifted(point(at, m_farEdge, z)), style);
        if (m_offset > 0 || (m_graph.is3D && m_axis.frame != kNone && !isOnFrame))
            line(point(at, m_edge), shifted(point(at, m_edge, z)), style);
    }

    // Members are initialised in this order. m_other is found from m_axis, the edges from the
    // direction and m_hasChangedSides, m_outwards from both edges and m_otherOrigin from m_other;
    // a member moved up could read one that is not set yet.
    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const BGRLayout& m_layout;
    const BGRDirection m_direction;
    const BGRAXIS &m_axis, &m_other;
    const bool m_hasScale;
    const BGRAxisEnds m_ends;
    const bool m_hasChangedSides;
    const int m_edge, m_farEdge, m_outwards, m_offset;
    const std::optional<int> m_otherOrigin;
};

// The names of the series along the depth.
class SeriesAxis {
public:
    explicit SeriesAxis(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_layout(drawing.layout), m_axis(drawing.graph.seriesAxis) {}

    // Names may overlap by up to a fifth of their line height: a height of 20 asks for a spacing
    // of more than 16.
    void add() {
        addNames(m_drawing.letteringThat(m_axis.labelText, [this](const BGRLettering& tried) {
            return tried.lineHeight() * 4 / 5 < m_layout.spacingOfSeriesNames(m_graph, tried);
        }));
    }

private:
    void addNames(const BGRLettering& lettering) {
        int turn = -1;
        for (const int number : zivSeriesFromFront(m_graph)) {
            const BGRShownText& name = m_drawing.texts.at(BGRText::seriesLabels, number);
            // The turn is raised in the first operand, so skipped and nameless series count as
            // well and later names stay at their own depth. The number finds the text, the turn
            // finds the place.
            if (!zivIsNth(++turn, m_axis.labelEveryN) || name.text.empty())
                continue;
            addTick(m_layout.depthOfSeries(m_graph, turn));
            addName(lettering, name, number, m_layout.placeOfSeriesName(m_graph, turn));
        }
    }

    void addTick(int z) const {
        const auto [x, y] = m_layout.cornerOfSeries();
        const auto [from, to] = tickSpan(m_axis.majorTick, x, m_layout.majorTick, m_layout.isFromLeft ? -1 : 1);
        if (m_axis.majorTick != BGRTick::none)
            AddLine(m_drawing, m_axis, {from, y, z}, {to, y, z}, BGRLineStyle::solid);
    }

    // One that would lie on the last is left out, and one that would leave the chart is cut.
    void addName(const BGRLettering& lettering, BGRShownText name, int number, CVPoint at) {
        const CVRect& room = m_layout.besideLegend;
        if (lettering.escapement() == 0)
            name.text = lettering.shortened(name.text, m_layout.isFromLeft ? at.x - room.left : room.right - at.x);
        const BGRTextAlignment alignment = {m_layout.isFromLeft ? BGRAlignment::right : BGRAlignment::left,
                                            m_layout.isFromBelow ? BGRVerticalAlignment::bottom
                                                                 : BGRVerticalAlignment::top};
        const int height = lettering.lineHeight();
        const CVRect block = zivBoundsOf(lettering.cornersOf(name.text, at, alignment)).grown(0, -height / 10);
        // Slanted names are compared by the distance between their starting points, since their
        // upright bounds can overlap where the texts do not.
        const bool isCovered = lettering.isSlanted() ? m_last && lettering.distance(*m_last, at) < height * 4 / 5
                                                     : block.intersects(m_taken);
        if (isCovered)
            return;
        // A name that is left out does not get here, so the next one is measured against the last
        // one drawn.
        m_last = at;
        m_taken = block;
        m_drawing.addLabel({{BGRObjectKind::series, m_axis.GetObjectCode(), number}},
                           {&lettering, std::move(name), at, alignment}, true);
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const BGRLayout& m_layout;
    const BGRAXIS& m_axis;
    std::optional<CVPoint> m_last; // where the last name begins
    CVRect m_taken;                // by it
};

void BuildBackWall(const BGRDrawing& drawing) {
    const BGRAXIS& axis = drawing.graph.seriesAxis;
    const auto [left, top, right, bottom] = drawing.layout.frame();
    const int z = drawing.layout.depth;
    addPlane(drawing, axis, {{{left, top, z}, {right, top, z}, {right, bottom, z}, {left, bottom, z}}});
    if (axis.primaryLine == kNone)
        return;
    const auto [x, y] = drawing.layout.cornerOfSeries();
    // The corner diagonally opposite: in a frame from 10 to 110, an x of 10 gives 110.
    const int farX = left + right - x, farY = top + bottom - y;
    AddLine(drawing, axis, {x, y, 0}, {x, y, z}, axis.primaryLine);
    AddLine(drawing, axis, {farX, farY, 0}, {farX, farY, z}, axis.secondaryLine);
}

} // namespace

void zivAddAxisPlanes(const BGRDrawing& drawing) {
    if (!drawing.graph.is3D)
        return;
    BuildBackWall(drawing);
    // The horizontal axis gives the floor, the vertical one the side wall.
    for (const bool isHorizontal : {true, false})
        Axis(drawing, isHorizontal).addPlaneAndSeriesGrid();
}

void zivAddAxes(const BGRDrawing& drawing) {
    if (drawing.graph.is3D && drawing.graph.seriesAxis.primaryLine != kNone && drawing.layout.hasSeriesNames)
        SeriesAxis(drawing).add();
    for (const bool isHorizontal : {true, false})
        Axis(drawing, isHorizontal).add();
}
