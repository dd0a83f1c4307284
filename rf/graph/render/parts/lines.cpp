// Series that are drawn as points with lines between them: line graphs, overlays, scatter graphs. In 3-D, as ribbons.
#include "rf/graph/render/parts/drop_lines.h"
#include "rf/graph/render/scene/solids.h"
#include "runtime/settings.h"

#include <algorithm>

namespace {

constexpr int kBehindLayer = 25'000, kScatterLineLayer = 50'000;

// Where the points of a series lie: in the middle of their bars, or spread over the whole axis.
class Places {
public:
    explicit Places(const BGRDrawing& drawing)
        : direction(BGRDirection::ofCategories(drawing)), count(drawing.graph.GetPointCount()),
          m_values(drawing.values), m_ends(direction.across()) {
        const int length = direction.length();
        const bool hasBars = drawing.is(BGRBaseType::bar) || drawing.is(BGRBaseType::column);
        step = hasBars ? drawing.bars.zivCategoryStep(length) : double(length) / std::max(count - 1, 1);
        m_first = hasBars ? int(drawing.bars.zivCategoryGap(length) + step) / 2 : count == 1 ? length / 2 : 0;
    }

    // `shift`: further along the categories.
    CVPoint of(const BGRITEM& point, int position, int shift = 0) const {
        return direction.point(direction.fromStart(m_first + int((position - 1) * step + 0.5) + shift),
                               m_values.DataValueToPixel(m_ends, point.y));
    }

    const BGRDirection direction;
    const int count;
    double step;

private:
    const BGRAxisScale& m_values;
    const BGRAxisEnds m_ends;
    int m_first;
};

// The modern look fills a hollow symbol with `ground`.
void addMarker(const BGRDrawing& drawing, BGRDRAWOBJECT marker, const BGRSERIES& series, const BGRITEM& point,
               CVPoint at, int size, uint32_t ground) {
    if (!drawing.rules.isSmooth) {
        marker.colors = series.colorsOf(point);
        return drawing.scene.addStamp(marker, at, size, series.symbolOf(point));
    }
    marker.colors.background = ground;
    drawing.scene.addSymbol(marker, CVRect::at(at.x - size / 2, at.y - size / 2, size, size), series.symbolOf(point));
}

constexpr int kSmallestMarker = 6; // pixels of a screen

class FlatLines {
public:
    explicit FlatLines(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_places(drawing), m_isOverBars(drawing.is(BGRBaseType::bar)),
          m_width(m_isOverBars ? 0 : int16_t(ShrProfileGetInt(u"row frame", u"OverlayLineWidth", 1))),
          m_markerSize(std::max((m_graph.size.width + m_graph.size.height) /
                                    (drawing.rules.isSmooth && !m_isOverBars ? 115 : 100),
                                int(kSmallestMarker * m_graph.dotsPerPixel))) {}

    void add(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const bool bridgesGaps = m_graph.nullDataPlotOption && !m_isOverBars;
        const bool drops = !series.isOverlay && (m_graph.categoryAxis.dropLines != BGRLineStyle::none ||
                                                 m_graph.valueAxis.dropLines != BGRLineStyle::none);
        const bool isCrowded = m_places.step < 2 * m_markerSize;
        std::optional<CVPoint> before;
        for (int position = 1; position <= series.GetItemCount(); position++) {
            const BGRITEM* point = zivShownPoint(series, position);
            if (!point) {
                finishSpots(number, position);
                before = bridgesGaps ? before : std::nullopt;
                continue;
            }
            const CVPoint at = m_places.of(*point, position);
            if (before)
                extend(number, *before, at, {penOf(series.lineTypeOf(*point)), series.lineColorOf(*point)});
            // Markers that run together would hide the line. One that was given to a point is there to be seen.
            const bool hidesLine =
                isCrowded && point->symbol == kAsSeries && (before || beginsLine(series, position, bridgesGaps));
            if (m_drawing.rules.isSmooth && (hidesLine || series.symbolOf(*point) == 0))
                m_spots.push_back(at);
            else
                addMarker(m_drawing, {zivPointMeaning(number, position), series.colors, m_layer}, series, *point, at,
                          m_markerSize, m_graph.colors.background);
            if (drops && position > 1)
                addDropLines(number, position, at);
            before = at;
        }
        finish(number);
        finishSpots(number, series.GetItemCount() + 1);
        m_layer--;
    }

private:
    struct Look {
        int pen = 0;
        uint32_t color = 0;
        bool operator==(const Look&) const = default;
    };

    static bool beginsLine(const BGRSERIES& series, int position, bool bridgesGaps) {
        while (bridgesGaps && position < series.GetItemCount() && !zivShownPoint(series, position + 1))
            ++position;
        return zivShownPoint(series, position + 1);
    }

    int penOf(int type) const {
        const bool hasStyle = type != kAsSeries && type != kUnknownCode;
        return hasStyle ? (type & 0xFF) | std::max<int>({int16_t(type >> 8), m_width, 0}) << 8 : type;
    }

    // A line goes on as long as it looks the same.
    void extend(int number, CVPoint from, CVPoint to, Look look) {
        if (m_line.empty() || m_line.back() != from || look != m_look) {
            finish(number);
            m_line.push_back(from);
            m_look = look;
        }
        m_line.push_back(to);
    }

    void finish(int number) {
        m_drawing.scene.addPolyline({zivSeriesMeaning(number, -1), {m_look.color}, m_layer + 100}, m_line, m_look.pen);
        m_line.clear();
    }

    // Points without a marker can be clicked all the same. These are the ones before `end`.
    void finishSpots(int number, int end) {
        m_drawing.scene.addSpots({zivPointMeaning(number, end - int(m_spots.size())), {}, m_layer}, m_spots,
                                 m_markerSize);
        m_spots.clear();
    }

    void addDropLines(int number, int position, CVPoint at) const {
        const bool isOnFrame = position == m_places.count && m_graph.categoryAxis.secondaryLine != BGRLineStyle::none;
        const int foot = m_drawing.layout.frame().bottom;
        zivAddDropLines(m_drawing, {number, position, at, isOnFrame ? std::nullopt : std::optional(foot)}, kBehindLayer,
                        m_layer + 50);
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const Places m_places;
    const bool m_isOverBars;
    const int m_width, m_markerSize;
    int m_layer = -101; // of the markers
    std::vector<CVPoint> m_line, m_spots;
    Look m_look;
};

class Ribbons {
public:
    explicit Ribbons(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_places(drawing),
          m_slots(drawing, drawing.layout.frame().width() - 2),
          m_isReversed(m_places.direction.isHorizontal ? m_graph.rotation > 0 : m_graph.elevation < 0),
          m_z(m_slots.last) {
        if (!m_graph.IsAreaBarOrColumnType())
            return;
        // Overlays stand in front of all other series, and are painted after them however many points those have.
        m_z -= m_slots.step * int(std::ranges::count(m_graph.allSeries(), false, &BGRSERIES::isOverlay));
        m_layer = INT_MIN / 2;
    }

    // Each piece covers those before it, so they are made from the far end.
    void add(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const int count = series.GetItemCount(), way = m_isReversed ? -1 : 1, dropLayer = m_layer + 1;
        for (int position = m_isReversed ? count : 1; position >= 1 && position <= count; position += way) {
            const BGRITEM *point = zivShownPoint(series, position), *before = zivShownPoint(series, position - way);
            if (point && before)
                addPiece({zivSeriesMeaning(number, -1), series.colors}, m_places.of(*before, position - way),
                         m_places.of(*point, position));
            else if (point && !zivShownPoint(series, position + way))
                addLonePoint(series, number, position);
        }
        for (int position = 1; position <= count; position++)
            if (const BGRITEM* point = zivShownPoint(series, position))
                addPoint(number, position, m_places.of(*point, position), dropLayer);
        m_layer -= 4;
        m_z -= m_slots.step;
    }

private:
    void addPiece(const BGRDRAWOBJECT& look, CVPoint from, CVPoint to) {
        const bool isSeamless =
            m_slots.isThin() || std::abs(to.x - from.x) + std::abs(to.y - from.y) < kThinnestOutlined;
        zivAddRibbon(m_drawing.scene,
                     {.meaning = look.meaning, .colors = look.colors, .layer = m_layer, .isSeamless = isSeamless}, from,
                     to, m_z, m_slots.thickness);
        m_layer -= 4;
    }

    void addLonePoint(const BGRSERIES& series, int number, int position) {
        const BGRITEM& point = *series.GetItem(position);
        const int whole = int(m_places.step * 0.125 + 0.5), half = int(m_places.step * 0.0625 + 0.5);
        const int back = position == 1 ? 0 : position == m_places.count ? whole : half;
        const int forth = position == 1 ? whole : position == m_places.count ? 0 : half;
        addPiece({zivPointMeaning(number, position), series.colorsOf(point)}, m_places.of(point, position, -back),
                 m_places.of(point, position, forth));
    }

    // A point is clicked at the seam between its two pieces.
    void addPoint(int number, int position, CVPoint at, int dropLayer) const {
        const std::array<QMCPPPOINT, 2> seam = {{{at.x, at.y, m_z - 1}, {at.x, at.y, m_z + m_slots.thickness}}};
        m_drawing.scene.addPolyline3D({zivPointMeaning(number, position), {}, m_layer, true}, seam, 0);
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

template <typename Lines>
void addSeries(const BGRDrawing& drawing) {
    Lines lines(drawing);
    for (int number = drawing.graph.GetSeriesCount(); number >= 1; number--)
        if (drawing.graph.GetSeries(number)->isOverlay == drawing.graph.IsAreaBarOrColumnType())
            lines.add(number);
}

void addScatteredSeries(const BGRDrawing& drawing, int number) {
    const BGRGRAPH& graph = drawing.graph;
    const BGRSERIES& series = *graph.GetSeries(number);
    const CVRect& frame = drawing.layout.frame();
    std::optional<CVPoint> before;
    for (int position = 1; position <= series.GetItemCount(); position++) {
        const BGRITEM* point = zivShownPoint(series, position);
        const RFValue* x = point ? graph.xValue(*point, position) : nullptr;
        if (!x || x->isNull()) {
            before.reset();
            continue;
        }
        const CVPoint at = {drawing.categories.DataValueToPixel({frame.left, frame.right}, *x),
                            drawing.values.DataValueToPixel({frame.bottom - 1, frame.top}, point->y)};
        const uint32_t color = series.lineColorOf(*point);
        addMarker(drawing, {zivSeriesMeaning(number, position), {color}, kFrontLayer}, series, *point, at,
                  (graph.size.width + graph.size.height) / 100, color);
        if (before && series.lineTypeOf(*point) != kAsSeries)
            drawing.scene.addLine({zivSeriesMeaning(number, -1), {color}, kScatterLineLayer}, *before, at,
                                  series.lineTypeOf(*point));
        zivAddDropLines(drawing, {number, position, at, frame.bottom - 1}, kScatterLineLayer, kScatterLineLayer);
        before = at;
    }
}

} // namespace

void zivAddLines(const BGRDrawing& drawing) {
    drawing.graph.is3D ? addSeries<Ribbons>(drawing) : addSeries<FlatLines>(drawing);
}

void zivAddScatter(const BGRDrawing& drawing) {
    for (int number = drawing.graph.GetSeriesCount(); number >= 1; number--)
        addScatteredSeries(drawing, number);
}
