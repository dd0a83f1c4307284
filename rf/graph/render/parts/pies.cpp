// Pies. Every series is a ring, the first one innermost; its slices run clockwise from the top.
#include "rf/graph/render/parts/parts.h"
#include "rf/graph/render/scene/solids.h"

#include <algorithm>
#include <cmath>

namespace {

// With more points than this, a label is tried at its own place only.
constexpr int kMostThatStepAside = 36;
constexpr double kPointer = 1.1; // where pointers end in 3-D, in radii
constexpr double kTop = 1.570796, kHalfTurn = 3.141592, kFullTurn = 6.283184;

// Angles grow clockwise on a screen whose y runs downwards: kTop leads straight up, and a quarter
// turn more leads to the right. The casts cut off fractions, after rounding has been added.
CVPoint movedOut(CVPoint from, double distance, double angle, double rounding = 0) {
    return {from.x - int(std::cos(angle) * distance + rounding), from.y - int(std::sin(angle) * distance + rounding)};
}

class Pie {
public:
    // The members are initialised in the order of their declaration, and later ones use earlier
    // ones: the lettering needs m_graph, the radius needs m_graph and m_room. The depth is a share
    // of the diameter, and m_z starts with the place of the outermost ring.
    explicit Pie(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_lettering(drawing.scene.lettering(m_graph.pieText)),
          m_count(m_graph.GetSeriesCount()), m_centre(drawing.layout.centre), m_room(drawing.layout.plotSize / 2),
          m_radius(zivComputePieRadius(m_graph, m_room)) {
        const double depth = 2 * m_radius * m_graph.depth, slot = zivSeriesBarWidth(drawing.graph, int(depth));
        m_thickness = int(slot + 0.5);
        m_step = drawing.bars.ScaleBySpacing(slot);
        m_z = int(depth - 0.5 - slot * m_graph.gap) - m_thickness - 2;
    }

    void add() {
        // Goes from the outermost ring inwards. Slices are given to the scene without an inner
        // radius, so each ring spans the whole way to the centre. The label of a ring is placed
        // with the same m_z as its slices, so m_z may change only after both.
        for (int number = m_count; number >= 1; number--) {
            addSlices(number);
            if (m_count > 1)
                addRingLabel(number);
            m_z -= m_step;
        }
    }

private:
    // Flat rings are equally wide, those in 3-D equally large.
    double radiusOf(int ring) const {
        // With a radius of 100 and four rings, the first two end at 25 and 50 when flat, but at 50
        // and about 71 in 3-D, where the square root gives equal areas. Ring 0 gives 0, which
        // addRingLabel needs for the innermost ring.
        return m_graph.is3D ? std::sqrt(ring * m_radius * m_radius / m_count) : int(m_radius * ring / m_count + 0.5);
    }

    void addSlices(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        long double sum = 0, done = 0; // the sum of doubles may be no double
        // Negative values count as zero here and are skipped below, so 1, -5 and 3 give a quarter
        // and three quarters of the turn. Without positive values the sum stays 0, but then
        // nothing is divided by it.
        for (int position = 1; position <= series.GetItemCount(); position++)
            sum += std::max(series.termAt(position), 0.);
        double start = m_seam = kTop;
        for (int position = 1; position <= series.GetItemCount(); position++) {
            if (!(series.termAt(position) > 0))
                continue;
            done += series.termAt(position);
            // Each end comes from the running sum rather than from adding up angles, so rounding
            // errors don't pile up and the last slice closes the circle.
            const double end = double(done / sum) * kFullTurn + kTop;
            addSlice(number, position, std::exchange(start, end), end);
        }
    }

    void addSlice(int number, int position, double start, double end) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const BGRITEM& point = *series.GetItem(position);
        const double radius = radiusOf(number), middle = (start + end) / 2;
        // An exploded slice moves along its middle by a share of its own ring's radius: 10 percent
        // of 200 pixels makes 20.
        const CVPoint centre = movedOut(m_centre, point.look().explodePercent / 100. * radius, middle);
        BGRDRAWOBJECT slice = {zivPointMeaning(number, position), series.shownColorsOf(point, position), kBackLayer};
        // Compares the length of the outer arc in pixels: at a radius of 100, an angle of 0.03
        // gives 3, which is below the limit of 4.
        slice.isSeamless = (end - start) * radius < kThinnestOutlined;
        if (series.colorsOf(point).color == series.colors.color)
            slice.colors.background = m_graph.palette.sliceBackground.value_or(slice.colors.background);
        if (m_graph.is3D) {
            slice.layer = 2 * number;
            // A flat slice starts at m_seam instead of start. The seam advances only when the
            // scene reports that it took the slice; otherwise the next one also covers the angle
            // of this one.
            zivAddSlice3D(m_drawing.scene, slice, centre, int(radius + 0.5), start, end, m_z + 1, m_thickness);
        } else if (m_drawing.scene.addSlice(slice, centre, int(radius), m_seam, end)) {
            m_seam = end;
        }
        // With several rings the labels name the rings, not the slices, and addRingLabel adds
        // them.
        if (m_count > 1)
            return;
        const uint32_t color = m_drawing.rules.isModernLook ? slice.colors.color : m_graph.colors.color;
        if (m_graph.is3D)
            addLabel(slice.meaning, position, color, edgeSeen(centre, radius, middle),
                     edgeSeen(centre, kPointer * m_radius, middle));
        else
            addLabel(slice.meaning, position, color,
                     zivPointAtAngle(centre, m_drawing.rules.isSmooth ? radius : int(radius) / 2, middle),
                     zivPointAtAngle(m_centre, 1.1 * m_room, middle));
    }

    void addRingLabel(int number) {
        // Spreads the labels over the right half of the pie: three rings get theirs at 45, 90 and
        // 135 degrees clockwise from the top.
        const double angle = number / (m_count + 1.) * kHalfTurn + kTop;
        const double middle = (radiusOf(number - 1) + radiusOf(number)) / 2;
        const BGRMeaning meaning = zivSeriesMeaning(number, -1);
        if (m_graph.is3D)
            addLabel(meaning, number, m_graph.colors.color, seen(movedOut(m_centre, middle, angle, 0.5), m_z),
                     edgeSeen(m_centre, kPointer * m_radius, angle));
        else
            addLabel(meaning, number, m_graph.colors.color, zivPointAtAngle(m_centre, int(middle), angle),
                     zivPointAtAngle(m_centre, 1.1 * m_room, angle));
    }

    CVPoint seen(CVPoint at, int z) const { return m_drawing.layout.view.ProjectPoint({at.x, at.y, z}).flat(); }

    // At the outer edge of the top, or of the foot where that reaches further.
    CVPoint edgeSeen(CVPoint centre, double radius, double angle) const {
        const CVPoint at = movedOut(centre, radius, angle, 0.5);
        const CVPoint top = seen(at, m_z), foot = seen(at, m_z + m_thickness);
        // Below the centre the lower of the two points on the screen is taken, above it the higher
        // one, so that the line starts at the visible outline.
        return (foot.y > top.y) == (at.y > centre.y) ? foot : top;
    }

    // Adds a label, with a line from its slice. It steps away from the pie when another label has its place, and is
    // left out when there is no room near by: dozens of lines would hide the pie.
    void addLabel(const BGRMeaning& meaning, int number, uint32_t lineColor, CVPoint from, CVPoint at) {
        // The number is the position of a slice when there is one ring, and the number of the ring
        // when there are several.
        BGRShownText shown = m_drawing.texts.at(BGRText::pieLabels, number);
        if (shown.text.empty())
            return;
        const bool isRight = at.x > m_centre.x, isAbove = at.y < m_centre.y;
        const CVRect& chart = m_drawing.layout.besideLegend;
        // Only level text is shortened, since the distance to the side of the chart limits its
        // width alone.
        if (m_lettering.escapement() == 0)
            shown.text = m_lettering.shortened(shown.text, isRight ? chart.right - at.x : at.x - chart.left);
        // The text is anchored at the corner nearest to the pie, so it grows away from it.
        const BGRTextAlignment away = {isRight ? BGRAlignment::left : BGRAlignment::right,
                                       isAbove ? BGRVerticalAlignment::bottom : BGRVerticalAlignment::top};
        const CVRect block = zivBoundsOf(m_lettering.cornersOf(shown.text, at, away));
        const std::optional<CVPoint> step = stepToFreePlace(block, isRight ? 1 : -1, isAbove ? -1 : 1);
        if (!step)
            return;
        at = {at.x + step->x, at.y + step->y};
        // The block is remembered a little less high, by 2 pixels at top and bottom for a line
        // height of 20, so that labels may stand close above each other. Labels added later have
        // to avoid it, which gives earlier ones the first choice.
        m_labels.push_back(block.moved(step->x, step->y).grown(0, -m_lettering.lineHeight() / 10));
        m_drawing.scene.addLine({meaning, {lineColor}, kFrontLayer}, from, at, 0);
        // The label of a ring comes with point -1, which becomes 0 here.
        m_drawing.addLabel({{meaning.clicked, BGRObjectKind::pieLabels, meaning.series, std::max(meaning.point, 0)}},
                           {&m_lettering, std::move(shown), at, away}, false);
    }

    std::optional<CVPoint> stepToFreePlace(const CVRect& block, int sideways, int outwards) const {
        const int half = block.height() / 2 + 1;
        // Including the block itself means that the first place can't fail for lack of room, only
        // because of another label.
        const CVRect room = m_drawing.layout.area(BGRArea::body).united(block);
        // At the top and at the bottom of the pie there is room on the other side of the line.
        const bool isAtPole = std::abs((sideways > 0 ? block.left : block.right) - m_centre.x) < m_room / 2;
        // Tried in this order, nearest first. A block 20 pixels high gives a half of 11, so it
        // steps outwards by 11, then by 22, before it goes sideways. Away from the poles the
        // fourth step is zero and merely repeats the first.
        const CVPoint steps[] = {{0, 0},
                                 {0, outwards * half},
                                 {0, outwards * 2 * half},
                                 {isAtPole ? -sideways * (block.width() + half) : 0, 0},
                                 {sideways * (block.width() + half), 0}};
        const bool isCrowded = m_graph.GetPointCount() > kMostThatStepAside;
        for (const CVPoint step : std::span(steps).first(isCrowded ? 1 : std::size(steps))) {
            const CVRect place = block.moved(step.x, step.y);
            // The union equals the room only if the place lies entirely within it.
            if (room.united(place) == room &&
                std::ranges::none_of(m_labels, [&](const CVRect& other) { return other.intersects(place); }))
                return step;
        }
        return std::nullopt;
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const BGRLettering& m_lettering;
    const int m_count;
    const CVPoint m_centre;
    const int m_room; // half of what the layout gave
    const double m_radius;
    int m_thickness, m_step, m_z; // of rings in 3-D
    double m_seam = kTop;         // where the next slice begins: those that are too thin leave no gap
    std::vector<CVRect> m_labels;
};

} // namespace

void zivAddPie(const BGRDrawing& drawing) {
    Pie(drawing).add();
}
