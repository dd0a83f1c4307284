// Areas: flat ones over each other, or bodies behind each other. Missing points leave gaps.
#include "rf/graph/render/parts/drop_lines.h"
#include "rf/graph/render/scene/solids.h"

#include <algorithm>

namespace {

constexpr int kEdgeLayer = 25'000, kEdgePen = int(BGRLineStyle::solid) | 2 << 8;

int baseLineOf(const BGRDrawing& drawing, BGRAxisEnds ends) {
    const BGRAXIS& axis = drawing.graph.valueAxis;
    return axis.dataType() == RFValueType::number && axis.minimum > 0 ? ends.start : drawing.values.baseLine(ends);
}

class FlatAreas {
public:
    explicit FlatAreas(const BGRDrawing& drawing)
        : m_drawing(drawing), m_frame(drawing.layout.frame()), m_ends{m_frame.bottom - 1, m_frame.top + 1},
          m_base(baseLineOf(drawing, m_ends) + drawing.rules.isSmooth), m_count(drawing.graph.GetPointCount()),
          m_spacing((m_frame.width() - 1.) / std::max(m_count - 1, 1)) {}

    void add(int number, int layer) const {
        const BGRSERIES& series = *m_drawing.graph.GetSeries(number);
        CVPoint before;
        for (int position = 1; position <= series.GetItemCount(); position++) {
            const BGRITEM* point = zivShownPoint(series, position);
            if (!point)
                continue;
            const CVPoint at = {m_frame.left + int((m_count == 1 ? 1 : position - 1) * m_spacing + 0.5),
                                m_drawing.values.DataValueToPixel(m_ends, point->y)};
            BGRDRAWOBJECT piece = {zivSeriesMeaning(number, 0), series.colorsOf(*point), layer};
            piece.isSeamless = true;
            // Smooth pieces reach into the next one, or the ground would shine through between them.
            const int overlap = m_drawing.rules.isSmooth;
            if (m_count == 1 || zivShownPoint(series, position - 1)) {
                const CVPoint from = m_count == 1 ? CVPoint{m_frame.left, at.y} : before;
                addPiece(piece, {from.x + 1 - overlap, from.y}, {at.x + overlap, at.y});
                if (m_drawing.rules.isSmooth) // also where another area hides it
                    m_drawing.scene.addLine({piece.meaning, piece.colors, kEdgeLayer}, from, at, kEdgePen);
            } else if (!zivShownPoint(series, position + 1)) {
                const int left = at.x + (position == 1 ? 1 : position == m_count ? -2 : -1);
                addPiece(piece, {left, at.y}, {left + 2, at.y});
            }
            m_drawing.scene.addLine({zivPointMeaning(number, position), {}, kFrontLayer, true}, {at.x, m_base}, at, 0);
            const bool drops = position < series.GetItemCount();
            if (position > 1)
                zivAddDropLines(m_drawing, {number, position, at, drops ? std::optional(m_base + 1) : std::nullopt},
                                kFrontLayer, kFrontLayer);
            before = at;
        }
    }

private:
    void addPiece(const BGRDRAWOBJECT& piece, CVPoint from, CVPoint to) const {
        m_drawing.scene.addPolygon(piece, std::array<CVPoint, 4>{{{from.x, m_base}, from, to, {to.x, m_base}}});
    }

    const BGRDrawing& m_drawing;
    const CVRect m_frame;
    const BGRAxisEnds m_ends;
    const int m_base, m_count;
    const double m_spacing;
};

class AreaBodies {
public:
    explicit AreaBodies(const BGRDrawing& drawing)
        : m_drawing(drawing), m_frame(drawing.layout.frame()), m_ends{m_frame.bottom, m_frame.top + 1},
          m_base(baseLineOf(drawing, m_ends)), m_count(drawing.graph.GetPointCount()),
          m_spacing(double(m_frame.width()) / std::max(m_count - 1, 1)), m_slots(drawing, m_frame.width() - 2),
          m_z(m_slots.last) {}

    void add(int number) {
        const BGRSERIES& series = *m_drawing.graph.GetSeries(number);
        std::vector<Body> bodies;
        for (int first = 1; first <= series.GetItemCount(); first++) {
            if (!zivShownPoint(series, first) || zivShownPoint(series, first - 1))
                continue;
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
            if (zivShownPoint(series, position))
                addPoint(series, number, position);
        m_layer -= 4;
        m_z -= m_slots.step;
    }

private:
    struct Body {
        std::vector<CVPoint> profile;
        const BGRITEM* last;
    };

    CVPoint placeOf(const BGRSERIES& series, int position) const {
        return {m_frame.left + int((position - 1) * m_spacing + 0.5),
                m_drawing.values.DataValueToPixel(m_ends, series.GetItem(position)->y)};
    }

    // The points from `first` up to the next gap. A body ends where they cross the base line.
    void cutIntoBodies(const BGRSERIES& series, int first, std::vector<Body>& bodies) const {
        CVPoint before = placeOf(series, first);
        const bool isAlone = !zivShownPoint(series, first + 1);
        const int left = isAlone && first > 1 ? before.x - 1 : before.x;
        std::vector<CVPoint> profile = {{left, m_base}, {left, before.y}};
        int position = first;
        for (; zivShownPoint(series, position + 1); position++) {
            const CVPoint at = placeOf(series, position + 1);
            if ((before.y > m_base) != (at.y > m_base)) {
                const double share = double(before.y - m_base) / (before.y - at.y);
                profile.push_back({before.x + int(share * (at.x - before.x) + 0.5), m_base});
                bodies.push_back({std::exchange(profile, {profile.back()}), series.GetItem(position + 1)});
            }
            profile.push_back(before = at);
        }
        if (isAlone)
            profile.push_back({m_count == 1 ? m_frame.right : before.x + (position < m_count), before.y});
        profile.push_back({profile.back().x, m_base});
        bodies.push_back({std::move(profile), series.GetItem(position)});
    }

    void addPoint(const BGRSERIES& series, int number, int position) const {
        const CVPoint at = placeOf(series, position);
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

void zivAddAreas(const BGRDrawing& drawing) {
    const FlatAreas flat(drawing);
    AreaBodies bodies(drawing);
    const int count = drawing.graph.GetSeriesCount();
    for (int number = count; number >= 1; number--) {
        if (drawing.graph.GetSeries(number)->isOverlay)
            continue;
        if (drawing.graph.is3D)
            bodies.add(number);
        else
            flat.add(number, kDataLayer - (count - number));
    }
}
