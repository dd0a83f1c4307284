// Areas: flat ones over each other, or bodies behind each other. Missing points leave gaps.
#include "rf/graph/render/parts/drop_lines.h"
#include "rf/graph/render/parts/trace.h"
#include "rf/graph/render/scene/solids.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace {

// Turns the area series of a graph into shapes for the scene, from the series at the back to the
// one in front. In flat graphs, connected points gather in an outline that is closed down to the
// base line at a gap or a change of colours. In 3-D graphs, a run of points is cut into solid
// profiles where it crosses the base line. Both ways split lines at the edges of the frame in the
// same manner, and both give lower layer numbers to later series.
constexpr int kEdgeLayer = 25'000, kEdgePen = int(BGRLineStyle::solid) | 3 << 8;

// The y that areas stand on. If an axis of numbers begins above zero, say at 20, this is the start
// of the axis; otherwise the value scale decides.
int baseLineOf(const BGRDrawing& drawing, BGRAxisEnds ends) {
    const BGRAXIS& axis = drawing.graph.valueAxis;
    return axis.dataType() == RFValueType::number && axis.minimum > 0 ? ends.start : drawing.values.baseLine(ends);
}

// From one point to the next. Where the line leaves the frame, the area ends at the edge.
struct Stretch {
    CVPoint from, to;
    bool isSeen; // the line itself, and not the edge
};

// Gives one to three stretches, joined end to end. If the seen part goes from share 0.25 to 1, the
// first quarter follows the edge and is marked unseen, and the rest is the line itself. The edge
// comes from holding the value between 0 and 1 while the place along the axis moves on.
std::vector<Stretch> stretchesBetween(const BGRSpot& first, const BGRSpot& last, BGRAxisEnds ends) {
    const std::optional<BGRSeenPart> seen = zivSeenPart(first.across, last.across);
    const auto [from, to] = seen.value_or(BGRSeenPart());
    const auto at = [&](double share) {
        return CVPoint{int(std::lround(std::lerp(first.along, last.along, share))),
                       ends.at(std::clamp(std::lerp(first.across, last.across, share), 0., 1.))};
    };
    std::vector<Stretch> stretches;
    if (from > 0)
        stretches.push_back({at(0), at(from), false});
    stretches.push_back({at(from), at(to), seen.has_value()});
    if (to < 1)
        stretches.push_back({at(to), at(1), false});
    return stretches;
}

// Each as one shape between its gaps. What stands in front lets through what lies behind, and every area has a line
// along its values.
class FlatAreas {
public:
    // The smooth look puts the base line one pixel lower, as the flag counts as 1: 199 becomes
    // 200. The divisor of the spacing is at least 1, so a single place does not divide by zero.
    explicit FlatAreas(const BGRDrawing& drawing)
        : m_drawing(drawing), m_frame(drawing.layout.frame()), m_ends{m_frame.bottom - 1, m_frame.top + 1},
          m_base(baseLineOf(drawing, m_ends) + drawing.rules.isSmooth), m_count(drawing.graph.GetPointCount()),
          m_spacing((m_frame.width() - 1.) / std::max(drawing.bars.places.count() - 1, 1.)),
          m_areVeils(drawing.rules.isSmooth && zivBodyCount(drawing.graph) > 1) {}

    // A stretch takes the colours of the later of its two points, because the piece is set up
    // before the outline is extended to that point. A gap needs no step of its own: the next
    // stretch does not begin where the outline ends, and extend then closes the old shape.
    void add(int number, int layer) {
        const BGRSERIES& series = *m_drawing.graph.GetSeries(number);
        const auto startPiece = [&](int position) {
            const QMCPPDRAWCONTEXT colors = series.colorsOf(*series.GetItem(position));
            // finish draws with the colours still held in m_piece, so it has to run before the new
            // piece replaces them.
            if (colors != m_piece.colors)
                finish();
            m_piece = {.meaning = zivSeriesMeaning(number, 0), .colors = colors, .layer = layer, .isSeamless = true};
        };
        for (int position = 1; position <= series.GetItemCount(); position++) {
            const std::optional<BGRSpot> spot = spotOf(series, position);
            if (!spot)
                continue;
            startPiece(position);
            // A lone point fills a width instead of a spot: its value is carried level from the
            // left edge to its place, which spotOf puts one full spacing further right.
            if (m_count == 1)
                extend({m_frame.left, spot->across}, *spot);
            else if (zivIsReached(m_drawing, series, position))
                extend(*spotOf(series, position - 1), *spot);
            else if (!zivIsReached(m_drawing, series, position + 1))
                addSliver(*spot, position);
            if (spot->isSeen())
                addPoint(number, position, {spot->along, m_ends.at(spot->across)});
        }
        finish();
    }

private:
    std::optional<BGRSpot> spotOf(const BGRSERIES& series, int position) const {
        const std::optional<double> place = zivPlaceOfPoint(m_drawing, series, position);
        const int along = m_frame.left + int((m_count == 1 ? 1 : m_drawing.bars.places.of(position)) * m_spacing + 0.5);
        return place ? std::optional(BGRSpot{along, *place}) : std::nullopt;
    }

    void extend(const BGRSpot& first, const BGRSpot& last) {
        for (const auto& [from, to, isSeen] : stretchesBetween(first, last, m_ends)) {
            // An unseen stretch lies level on one edge, so its end speaks for the whole. At the
            // base line it would have no height, and the shape is closed; on the far edge the area
            // goes on at full height.
            if (!isSeen && std::abs(to.y - m_base) <= 1) { // all of it lies beyond the base line
                finish();
                continue;
            }
            if (!m_outline.endsAt(from))
                finish();
            if (m_outline.isEmpty())
                m_outline.append(from);
            m_outline.append(to);
            if (!isSeen || !m_edge.endsAt(from))
                finishEdge();
            if (isSeen && m_edge.isEmpty())
                m_edge.append(from);
            if (isSeen)
                m_edge.append(to);
        }
    }

    void finish() {
        if (!m_outline.isEmpty()) {
            std::vector<CVPoint> corners = m_outline.points();
            // One more pixel to the right: points from x 10 to 20 give a shape from 10 to 21, and
            // addArea goes down to the base line there.
            corners.push_back({corners.back().x + 1, corners.back().y});
            BGRDRAWOBJECT area = m_piece;
            // Set on a copy, so that m_piece stays without it for addSliver.
            area.isVeil = m_areVeils;
            addArea(area, std::move(corners));
        }
        m_outline.clear();
        finishEdge();
    }

    void finishEdge() {
        if (m_drawing.rules.isSmooth) // also where another area hides it
            m_drawing.scene.addPolyline({m_piece.meaning, m_piece.colors, kEdgeLayer}, m_edge.points(), kEdgePen);
        m_edge.clear();
    }

    // A point without neighbours
    void addSliver(const BGRSpot& spot, int position) const {
        // Two pixels wide, and moved inwards at both ends of the graph. For a point at x 100 it
        // goes from 101 to 103 at the first position, from 98 to 100 at the last, and from 99 to
        // 101 between them.
        const int left = spot.along + (position == 1 ? 1 : position == m_count ? -2 : -1);
        const int top = m_ends.at(std::clamp(spot.across, 0., 1.));
        if (spot.isSeen() || std::abs(top - m_base) > 1)
            addArea(m_piece, {{left, top}, {left + 2, top}}); // as a veil, nobody would see it
    }

    void addPoint(int number, int position, CVPoint at) const {
        m_drawing.scene.addLine({zivPointMeaning(number, position), {}, kFrontLayer, true}, {at.x, m_base}, at, 0);
        const bool drops = position < m_drawing.graph.GetSeries(number)->GetItemCount();
        if (position > 1)
            zivAddDropLines(m_drawing, {number, position, at, drops ? std::optional(m_base + 1) : std::nullopt},
                            kFrontLayer, kFrontLayer);
    }

    // From these points down to the base line.
    void addArea(const BGRDRAWOBJECT& piece, std::vector<CVPoint> corners) const {
        // There must be at least one corner, and they must run from left to right, as the first
        // and the last give the two sides.
        const int left = corners.front().x, right = corners.back().x;
        corners.push_back({right, m_base});
        corners.push_back({left, m_base});
        m_drawing.scene.addPolygon(piece, corners);
    }

    // Members are initialised in this order: the ends need the frame, and the base line needs the
    // ends.
    const BGRDrawing& m_drawing;
    const CVRect m_frame;
    const BGRAxisEnds m_ends;
    const int m_base, m_count;
    const double m_spacing;
    const bool m_areVeils;
    BGRDRAWOBJECT m_piece;
    BGRTrace m_outline, m_edge;
};

// The depth and the layer go down with each series added, so series must come in from the back to
// the front.
class AreaBodies {
public:
    explicit AreaBodies(const BGRDrawing& drawing)
        : m_drawing(drawing), m_frame(drawing.layout.frame()), m_ends{m_frame.bottom, m_frame.top + 1},
          m_base(baseLineOf(drawing, m_ends)), m_count(drawing.graph.GetPointCount()),
          m_spacing(double(m_frame.width()) / std::max(drawing.bars.places.count() - 1, 1.)),
          m_slots(drawing, m_frame.width() - 2), m_z(m_slots.last) {}

    void add(int number) {
        const BGRSERIES& series = *m_drawing.graph.GetSeries(number);
        std::vector<Body> bodies;
        for (int first = 1; first <= series.GetItemCount(); first++) {
            if (spotOf(series, first) && !zivIsReached(m_drawing, series, first))
                cutIntoBodies(series, first, bodies);
        }
        // Each covers those before it.
        if (m_drawing.graph.rotation > 0)
            std::ranges::reverse(bodies);
        for (const Body& body : bodies)
            zivAddProfile(m_drawing.scene,
                          {.meaning = zivSeriesMeaning(number, 0),
                           .colors = series.colorsOf(*body.last),
                           .layer = std::exchange(m_layer, m_layer - 4),
                           .isSeamless = m_slots.isThin() || m_spacing < kThinnestOutlined},
                          body.profile, m_z, m_slots.thickness);
        for (int position = 1; position <= series.GetItemCount(); position++)
            if (const std::optional<BGRSpot> spot = spotOf(series, position); spot && spot->isSeen())
                addPoint(series, number, position);
        m_layer -= 4;
        m_z -= m_slots.step;
    }

private:
    struct Body {
        std::vector<CVPoint> profile;
        const BGRITEM* last;
    };

    std::optional<BGRSpot> spotOf(const BGRSERIES& series, int position) const {
        const std::optional<double> place = zivPlaceOfPoint(m_drawing, series, position);
        return place ? std::optional(
                           BGRSpot{m_frame.left + int(m_drawing.bars.places.of(position) * m_spacing + 0.5), *place})
                     : std::nullopt;
    }
    CVPoint pixelOf(const BGRSpot& spot) const { return {spot.along, m_ends.at(std::clamp(spot.across, 0., 1.))}; }

    // The points from `first` up to the next gap. A body ends where they cross the base line.
    void cutIntoBodies(const BGRSERIES& series, int first, std::vector<Body>& bodies) const {
        BGRSpot spot = *spotOf(series, first);
        CVPoint before = pixelOf(spot);
        // A point without neighbours is widened to have a body at all. At x 50 it goes from 49 to
        // 51, at the first position from 50 to 51, at the last from 49 to 50. If the graph has one
        // point, it reaches the right of the frame.
        const bool isAlone = !zivIsReached(m_drawing, series, first + 1);
        const int left = isAlone && first > 1 ? before.x - 1 : before.x;
        std::vector<CVPoint> profile = {{left, m_base}, {left, before.y}};
        bool isSeen = spot.isSeen();
        int position = first;
        for (; zivIsReached(m_drawing, series, position + 1); position++) {
            const BGRSpot next = *spotOf(series, position + 1);
            for (const Stretch& stretch : stretchesBetween(spot, next, m_ends)) {
                const CVPoint at = stretch.to;
                // A y exactly on the base line counts as above it. The two sides differ here, so
                // the divisor is not zero. From (10, 80) to (30, 40) over a base at 50, the share
                // is 30 / 40 = 0.75 and the crossing is at x 25.
                if ((before.y > m_base) != (at.y > m_base)) {
                    const double share = double(before.y - m_base) / (before.y - at.y);
                    profile.push_back({before.x + int(share * (at.x - before.x) + 0.5), m_base});
                    // The crossing point closes this body and opens the next. The closed one takes
                    // its colours from the item after the crossing.
                    bodies.push_back({std::exchange(profile, {profile.back()}), series.GetItem(position + 1)});
                }
                profile.push_back(before = at);
            }
            spot = next;
            isSeen |= spot.isSeen();
        }
        if (isAlone)
            profile.push_back({m_count == 1 ? m_frame.right : before.x + (position < m_count), before.y});
        profile.push_back({profile.back().x, m_base});
        // A run that lies wholly on the base line is left out, unless one of its points is in
        // range.
        if (isSeen || std::ranges::any_of(profile, [&](CVPoint at) { return at.y != m_base; }))
            bodies.push_back({std::move(profile), series.GetItem(position)});
    }

    void addPoint(const BGRSERIES& series, int number, int position) const {
        const CVPoint at = pixelOf(*spotOf(series, position));
        const int reach = int(m_spacing / 5), left = at.x - reach, right = at.x + reach;
        zivAddProfile(m_drawing.scene, {zivPointMeaning(number, position), {}, m_layer - 1, true},
                      std::array<CVPoint, 4>{{{left, m_base}, {left, at.y}, {right, at.y}, {right, m_base}}}, m_z - 1,
                      m_slots.thickness);
        const bool drops = position < series.GetItemCount();
        if (position > 1)
            zivAddDropLines3D(m_drawing, {number, position, at, drops ? std::optional(m_base) : std::nullopt}, m_z - 1,
                              m_layer);
    }

    const BGRDrawing& m_drawing;
    const CVRect m_frame;
    const BGRAxisEnds m_ends;
    const int m_base, m_count;
    const double m_spacing;
    const BGRDepthSlots m_slots;
    int m_z, m_layer = kDataLayer;
};

} // namespace

// One object serves the whole loop, because the bodies remember the depth and the layer they have
// reached. Overlays are passed over and use up no layer.
void zivAddAreas(const BGRDrawing& drawing) {
    const BGRGRAPH& graph = drawing.graph;
    FlatAreas flat(drawing);
    AreaBodies bodies(drawing);
    int layer = kDataLayer;
    for (const int number : std::views::reverse(zivSeriesFromFront(graph)))
        if (!graph.GetSeries(number)->isOverlay)
            graph.is3D ? bodies.add(number) : flat.add(number, layer--);
}
