// Series that are drawn as points with lines between them: line graphs, overlays, scatter graphs. In 3-D, as ribbons.
#include "rf/graph/render/parts/drop_lines.h"
#include "rf/graph/render/parts/trace.h"
#include "rf/graph/render/scene/solids.h"
#include "runtime/settings.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace {

// Higher layers lie further back, so these two are behind the data and the markers.
constexpr int kBehindLayer = 25'000, kScatterLineLayer = 50'000;

// Where the points of a series lie: in the middle of their bars, or spread over the whole axis.
class Places {
public:
    // With bars, gap and step are the ones the bars themselves use, so that points stand over the
    // middle of their categories.
    explicit Places(const BGRDrawing& drawing)
        : direction(BGRDirection::ofCategories(drawing)), count(drawing.graph.GetPointCount()), m_drawing(drawing),
          m_ends(direction.across()) {
        const int length = direction.length();
        const bool hasBars = drawing.is(BGRBaseType::bar) || drawing.is(BGRBaseType::column);
        // The points reach from one end to the other, so there is one step less than there are
        // places: a length of 300 with 4 places gives 100. The lower limit of 1 avoids dividing by
        // zero for a single place.
        step = hasBars ? drawing.bars.zivCategoryStep(length)
                       : double(length) / std::max(drawing.bars.places.count() - 1, 1.);
        // With bars, a gap of 10 and a step of 40 put the first point at 25. Without them it
        // stands at the very start, or in the middle if it is the only one.
        m_first = hasBars ? int(drawing.bars.zivCategoryGap(length) + step) / 2 : count == 1 ? length / 2 : 0;
    }

    // `shift`: further along the categories.
    std::optional<BGRSpot> of(const BGRSERIES& series, int position, int shift = 0) const {
        // The place across is a share of the frame and may lie outside it. It is kept that way so
        // that between can cut a line exactly at the edge.
        const std::optional<double> across = zivPlaceOfPoint(m_drawing, series, position);
        if (!across)
            return std::nullopt;
        return BGRSpot{direction.fromStart(m_first + int(m_drawing.bars.places.of(position) * step + 0.5) + shift),
                       *across};
    }
    CVPoint pixelOf(const BGRSpot& spot) const { return direction.point(spot.along, m_ends.at(spot.across)); }

    struct Line {
        CVPoint from, to;
    };
    // Nothing when the frame shows none of it.
    std::optional<Line> between(const BGRSpot& from, const BGRSpot& to) const {
        const std::optional<BGRSeenPart> part = zivSeenPart(from.across, to.across);
        if (!part)
            return std::nullopt;
        // The share runs along the line from 0 to 1. If the values go from 0.5 to 1.5 and the
        // places from 100 to 200, the frame shows the first half, and the line ends at place 150.
        const auto at = [&](double share) {
            return pixelOf(
                {int(std::lround(std::lerp(from.along, to.along, share))), std::lerp(from.across, to.across, share)});
        };
        return Line{at(part->from), at(part->to)};
    }

    const BGRDirection direction;
    const int count;
    double step;

private:
    const BGRDrawing& m_drawing;
    const BGRAxisEnds m_ends;
    int m_first;
};

// The modern look fills a hollow symbol with `ground`.
void addMarker(const BGRDrawing& drawing, BGRDRAWOBJECT marker, const BGRSERIES& series, const BGRITEM& point,
               CVPoint at, int size, uint32_t ground) {
    // The plain look replaces the caller's colors with those of the point and ignores the ground.
    if (!drawing.rules.isSmooth) {
        marker.colors = series.colorsOf(point);
        return drawing.scene.addStamp(marker, at, size, series.symbolOf(point));
    }
    marker.colors.background = ground;
    drawing.scene.addSymbol(marker, CVRect::at(at.x - size / 2, at.y - size / 2, size, size), series.symbolOf(point));
}

int sizeOfMarkers(const BGRDrawing& drawing) {
    const bool isSmall = drawing.rules.isSmooth && !drawing.is(BGRBaseType::bar);
    // Markers grow with the graph down to a smallest size: 1000 by 700 in the smooth look without
    // bars gives 1700 / 170 = 10, and smaller graphs stop at 8 pixels of a screen.
    const int share = isSmall ? 170 : 100, smallest = isSmall ? 8 : 6; // pixels of a screen
    return std::max((drawing.graph.size.width + drawing.graph.size.height) / share,
                    int(smallest * drawing.graph.dotsPerPixel));
}

// Draws one series for each call of add. The line and the spots are gathered in m_line and m_spots
// and have to be handed over before the next series begins, as both are used again.
class FlatLines {
public:
    explicit FlatLines(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_places(drawing), m_isOverBars(drawing.is(BGRBaseType::bar)),
          m_markerSize(sizeOfMarkers(drawing)), m_isCrowded(zivWouldMarkersHideLines(drawing)) {}

    void add(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        // Over bars a gap stays open, whatever the graph's option says.
        const bool bridgesGaps = m_graph.nullDataPlotOption && !m_isOverBars;
        std::optional<BGRSpot> before;
        for (int position = 1; position <= series.GetItemCount(); position++) {
            const std::optional<BGRSpot> spot = m_places.of(series, position);
            if (!spot || !spot->isSeen())
                finishSpots(number, position);
            // Without a point before it no line is drawn to this one. When gaps are bridged, the
            // last point with a place is kept instead.
            if (!bridgesGaps && !zivIsReached(m_drawing, series, position))
                before.reset();
            if (!spot)
                continue;
            const BGRITEM& point = *series.GetItem(position);
            // Asked for points beyond the frame too, because a part of the line to them may still
            // be seen.
            if (const auto line = before ? m_places.between(*before, *spot) : std::nullopt)
                extend(number, line->from, line->to,
                       {zivPenOfLine(m_drawing, series.lineTypeOf(point)), series.lineColorOf(point)});
            // A marker that was given to a point is there to be seen.
            const bool hidesLine = m_isCrowded && point.look().symbol == kAsSeries &&
                                   (before || beginsLine(series, position, bridgesGaps));
            // The marker needs the point itself inside the frame, unlike the line to it.
            if (spot->isSeen())
                addPoint(number, position, hidesLine);
            // Also kept for a point that is not seen, so that the line from it back into the frame
            // is drawn.
            before = spot;
        }
        finish(number);
        finishSpots(number, series.GetItemCount() + 1);
        // The next series lies one layer in front.
        m_layer--;
    }

private:
    // Compared as a whole: a change of pen or color between two points starts a new line.
    struct Look {
        int pen = 0;
        uint32_t color = 0;
        bool operator==(const Look&) const = default;
    };

    bool beginsLine(const BGRSERIES& series, int position, bool bridgesGaps) const {
        if (!bridgesGaps)
            return zivIsReached(m_drawing, series, position + 1);
        // Looks past points without a place: from point 1 with 2 and 3 missing, it stops at 3 and
        // finds point 4. If there is none up to the end, no line begins here.
        while (position < series.GetItemCount() && !m_places.of(series, position + 1))
            ++position;
        return m_places.of(series, position + 1).has_value();
    }

    // Draws the marker or, in the smooth look where it is hidden or there is none, keeps the place
    // as a spot to be clicked. The plain look draws a marker for each point.
    void addPoint(int number, int position, bool hidesLine) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const BGRITEM& point = *series.GetItem(position);
        const CVPoint at = m_places.pixelOf(*m_places.of(series, position));
        if (m_drawing.rules.isSmooth && (hidesLine || series.symbolOf(point) == 0))
            m_spots.push_back(at);
        else
            addMarker(m_drawing, {zivPointMeaning(number, position), series.colors, m_layer}, series, point, at,
                      m_markerSize, m_graph.colors.background);
        const bool drops =
            m_graph.categoryAxis.dropLines != BGRLineStyle::none || m_graph.valueAxis.dropLines != BGRLineStyle::none;
        // The first point has no drop lines, and neither has an overlay.
        if (drops && !series.isOverlay && position > 1)
            addDropLines(number, position, at);
    }

    // A line goes on as long as it looks the same.
    void extend(int number, CVPoint from, CVPoint to, Look look) {
        const int style = look.pen & 0xFF;
        const bool hasDashes = style >= int(BGRLineStyle::dash) && style <= int(BGRLineStyle::dashDotDot);
        // A gap or a cut at the frame's edge also ends the line, since the new piece then does not
        // start where the last one stopped.
        if (!m_line.endsAt(from) || look != m_look) {
            finish(number);
            m_look = look;
            m_line.append(from);
        }
        m_line.append(to, hasDashes);
    }

    void finish(int number) {
        // The first series has its markers at -101 and its line at -1, so the lines of the first
        // 100 series lie behind the markers of all. A series without any line comes here with no
        // points.
        m_drawing.scene.addPolyline({zivSeriesMeaning(number, -1), {m_look.color}, m_layer + 100}, m_line.points(),
                                    m_look.pen);
        m_line.clear();
    }

    // Points without a marker can be clicked all the same, but not in place of a marker beside them. These are the ones
    // before `end`.
    void finishSpots(int number, int end) {
        m_drawing.scene.addSpots({zivPointMeaning(number, end - int(m_spots.size())), {}, m_layer}, m_spots,
                                 m_markerSize * 3 / 4);
        m_spots.clear();
    }

    void addDropLines(int number, int position, CVPoint at) const {
        // The last point may lie on the second line of the category axis, where a line down would
        // only cover that one.
        const bool isOnFrame = position == m_places.count && m_graph.categoryAxis.secondaryLine != BGRLineStyle::none;
        const int foot = m_drawing.layout.frame().bottom;
        // The line to the value axis lies between the series' markers and its line: -51 for the
        // first series.
        zivAddDropLines(m_drawing, {number, position, at, isOnFrame ? std::nullopt : std::optional(foot)}, kBehindLayer,
                        m_layer + 50);
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const Places m_places;
    const bool m_isOverBars;
    const int m_markerSize;
    const bool m_isCrowded;
    int m_layer = -101; // of the markers
    BGRTrace m_line;
    std::vector<CVPoint> m_spots;
    Look m_look;
};

// Builds each series as a row of solid pieces in its own slot in depth. m_z and m_layer go on from
// one series to the next, so the series have to be added from the far end.
class Ribbons {
public:
    explicit Ribbons(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_places(drawing),
          m_slots(drawing, drawing.layout.frame().width() - 2),
          m_isReversed(m_places.direction.isHorizontal ? m_graph.rotation > 0 : m_graph.elevation < 0),
          m_z(m_slots.last) {
        // In a graph without bars or areas the ribbons have all the slots to themselves and begin
        // in the last one.
        if (!m_graph.IsAreaBarOrColumnType())
            return;
        // Overlays stand in front of all other series, and are painted after them however many points those have.
        m_z -= m_slots.step * zivBodyCount(m_graph);
        // Half of the lowest int leaves plenty of room for the layers to go on falling.
        m_layer = INT_MIN / 2;
    }

    // Each piece covers those before it, so they are made from the far end.
    void add(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        // The drop lines take a layer just behind the series' own pieces and still in front of the
        // series before, which ends 4 layers further back.
        const int count = series.GetItemCount(), way = m_isReversed ? -1 : 1, dropLayer = m_layer + 1;
        for (int position = m_isReversed ? count : 1; position >= 1 && position <= count; position += way) {
            // A piece needs both of its ends. Going backwards it joins a point to the one after
            // it, so it is the next point that has to be reached. The places are read without a
            // test, so zivIsReached may only hold where both points have one.
            const bool isReached = zivIsReached(m_drawing, series, position),
                       leadsOn = zivIsReached(m_drawing, series, position + 1);
            if (m_isReversed ? leadsOn : isReached)
                addPiece({zivSeriesMeaning(number, -1), series.colors}, *m_places.of(series, position - way),
                         *m_places.of(series, position));
            else if (m_places.of(series, position) && !isReached && !leadsOn)
                addLonePoint(series, number, position);
        }
        // Runs after all pieces, when m_layer has fallen below theirs, so the seams lie in front
        // and can be clicked.
        for (int position = 1; position <= count; position++)
            if (const std::optional<BGRSpot> spot = m_places.of(series, position); spot && spot->isSeen())
                addPoint(number, position, m_places.pixelOf(*spot), dropLayer);
        m_layer -= 4;
        m_z -= m_slots.step;
    }

private:
    void addPiece(const BGRDRAWOBJECT& look, const BGRSpot& first, const BGRSpot& last) {
        const std::optional<Places::Line> line = m_places.between(first, last);
        // The frame shows nothing of this piece, and no layer is used up.
        if (!line)
            return;
        const auto [from, to] = *line;
        // Short pieces go without an outline, as those in thin slots do.
        const bool isSeamless =
            m_slots.isThin() || std::abs(to.x - from.x) + std::abs(to.y - from.y) < kThinnestOutlined;
        zivAddRibbon(m_drawing.scene,
                     {.meaning = look.meaning, .colors = look.colors, .layer = m_layer, .isSeamless = isSeamless}, from,
                     to, m_z, m_slots.thickness);
        m_layer -= 4;
    }

    void addLonePoint(const BGRSERIES& series, int number, int position) {
        // A point with no neighbour gets a ribbon an eighth of a step long. With a step of 80 it
        // reaches from 5 before to 5 behind its place; the first point has 10 behind it and the
        // last 10 before it, so that neither leaves the axis.
        const int whole = int(m_places.step * 0.125 + 0.5), half = int(m_places.step * 0.0625 + 0.5);
        const int back = position == 1 ? 0 : position == m_places.count ? whole : half;
        const int forth = position == 1 ? whole : position == m_places.count ? 0 : half;
        addPiece({zivPointMeaning(number, position), series.colorsOf(*series.GetItem(position))},
                 *m_places.of(series, position, -back), *m_places.of(series, position, forth));
    }

    // A point is clicked at the seam between its two pieces.
    void addPoint(int number, int position, CVPoint at, int dropLayer) const {
        // One unit in front of the ribbon up to its far side.
        const std::array<QMCPPPOINT, 2> seam = {{{at.x, at.y, m_z - 1}, {at.x, at.y, m_z + m_slots.thickness}}};
        m_drawing.scene.addPolyline3D({zivPointMeaning(number, position), {}, m_layer, true}, seam, 0);
        // The last point gets no line to the category axis, and the first gets no drop lines at
        // all.
        const bool drops = position < m_graph.GetSeries(number)->GetItemCount();
        const int foot = m_places.direction.across().start;
        if (position > 1)
            zivAddDropLines3D(m_drawing, {number, position, at, drops ? std::optional(foot) : std::nullopt}, m_z - 1,
                              dropLayer);
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const Places m_places;
    const BGRDepthSlots m_slots;
    const bool m_isReversed;
    int m_z, m_layer = kDataLayer;
};

// Shared by flat lines and ribbons. In a graph of areas, bars or columns only the overlays are
// lines; in others only the series that are not overlays.
template <typename Lines>
void addSeries(const BGRDrawing& drawing) {
    // One object for all series, because the layers, and the depth of ribbons, count on from one
    // to the next.
    Lines lines(drawing);
    for (const int number : std::views::reverse(zivSeriesFromFront(drawing.graph)))
        if (drawing.graph.GetSeries(number)->isOverlay == drawing.graph.IsAreaBarOrColumnType())
            lines.add(number);
}

// Here the categories are a scale as well, so points may come in any order along it. Each line is
// drawn by itself, cut by both axes.
class Scatter {
public:
    explicit Scatter(const BGRDrawing& drawing)
        : m_drawing(drawing), m_frame(drawing.layout.frame()), m_markerSize(sizeOfMarkers(drawing)) {}

    void add(int number) const {
        const BGRSERIES& series = *m_drawing.graph.GetSeries(number);
        std::optional<Place> before;
        for (int position = 1; position <= series.GetItemCount(); position++) {
            // The place before is replaced even if this one is missing, so a gap breaks the line.
            const std::optional<Place> place = placeOf(series, position), last = std::exchange(before, place);
            if (!place)
                continue;
            const BGRITEM& point = *series.GetItem(position);
            const uint32_t color = series.lineColorOf(point);
            // Drawn before the test whether the point is seen, so that a line leaving the frame
            // goes up to its edge.
            if (last && series.lineTypeOf(point) != kAsSeries)
                addLine({zivSeriesMeaning(number, -1), {color}, kScatterLineLayer}, *last, *place,
                        series.lineTypeOf(point));
            if (!zivIsSeen(place->x) || !zivIsSeen(place->y))
                continue;
            const CVPoint at = pixelOf(*place);
            // The ground is the marker's own color, which fills hollow symbols in the smooth look.
            addMarker(m_drawing, {zivSeriesMeaning(number, position), {color}, kFrontLayer}, series, point, at,
                      m_markerSize, color);
            // The foot is on the same row of pixels as the lower end of the scale in pixelOf.
            zivAddDropLines(m_drawing, {number, position, at, m_frame.bottom - 1}, kScatterLineLayer,
                            kScatterLineLayer);
        }
    }

private:
    struct Place { // on both axes
        double x, y;
    };

    std::optional<Place> placeOf(const BGRSERIES& series, int position) const {
        const std::optional<double> y = zivPlaceOfPoint(m_drawing, series, position);
        // The x is looked up only for a point with a y. A point that lacks either one, or whose x
        // is null, has no place.
        const RFValue* value = y ? m_drawing.graph.xValue(*series.GetItem(position), position) : nullptr;
        const auto x = value && !value->isNull() ? m_drawing.categories.placeOf(*value) : std::nullopt;
        return x ? std::optional(Place{*x, *y}) : std::nullopt;
    }
    CVPoint pixelOf(const Place& place) const {
        return {BGRAxisEnds{m_frame.left, m_frame.right}.at(place.x),
                BGRAxisEnds{m_frame.bottom - 1, m_frame.top}.at(place.y)};
    }

    // What both axes show of it.
    void addLine(const BGRDRAWOBJECT& line, const Place& from, const Place& to, int pen) const {
        // Each axis gives the share of the line that it shows, and the overlap is drawn: 0.2 to 1
        // and 0 to 0.6 leave 0.2 to 0.6. If one axis shows nothing, the values 1 and 0 make the
        // test below fail.
        const std::optional<BGRSeenPart> x = zivSeenPart(from.x, to.x), y = zivSeenPart(from.y, to.y);
        const double first = x && y ? std::max(x->from, y->from) : 1, last = x && y ? std::min(x->to, y->to) : 0;
        const auto at = [&](double share) {
            return pixelOf({std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)});
        };
        if (first < last)
            m_drawing.scene.addLine(line, at(first), at(last), pen);
    }

    const BGRDrawing& m_drawing;
    const CVRect m_frame;
    const int m_markerSize;
};

} // namespace

bool zivWouldMarkersHideLines(const BGRDrawing& drawing) {
    // Markers count as crowded when the usual distance between points is less than three of them:
    // with markers of 10, a step of 20 is crowded and one of 30 is not.
    return Places(drawing).step * drawing.bars.places.usualStep() < 3 * sizeOfMarkers(drawing);
}

int zivPenOfLine(const BGRDrawing& drawing, int type) {
    // These types carry no width to be worked out, and over bars a type is used as it is.
    if (type == kAsSeries || type == kUnknownCode || drawing.is(BGRBaseType::bar))
        return type;
    const int usual = drawing.rules.isSmooth ? 2 : 1; // smooth edges make a thin line pale
    const int width = int16_t(ShrProfileGetInt(u"row frame", u"OverlayLineWidth", usual));
    // The low byte keeps the style and the bits above it get the greater width, with 0 as the
    // least. With a setting of 2, type 0x0001 becomes 0x0201, while 0x0301 keeps its width of 3.
    return (type & 0xFF) | std::max<int>({int16_t(type >> 8), width, 0}) << 8;
}

void zivAddLines(const BGRDrawing& drawing) {
    drawing.graph.is3D ? addSeries<Ribbons>(drawing) : addSeries<FlatLines>(drawing);
}

void zivAddScatter(const BGRDrawing& drawing) {
    const Scatter scatter(drawing);
    for (int number = drawing.graph.GetSeriesCount(); number >= 1; number--)
        scatter.add(number);
}
