// Bars and columns: side by side, stacked, or one series behind the other.
#include "rf/graph/render/parts/parts.h"
#include "rf/graph/render/scene/solids.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace {

// Keeps the measures that the three arrangements share. Each arrangement finds the end of a bar
// with endOf, its beginning along the categories with startOf, and joins them in rectOf. Of two
// layers the lower number lies in front.
class Bars {
public:
    explicit Bars(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_direction(BGRDirection::ofCategories(drawing)),
          m_ends(m_direction.across()), m_base(drawing.values.baseLine(m_ends)),
          m_thickness(int(drawing.bars.zivBarWidth(m_direction.length()))),
          m_gap(drawing.bars.zivCategoryGap(m_direction.length())),
          m_step(drawing.bars.zivCategoryStep(m_direction.length())) {}

    void addSideBySide() const {
        const double offset = m_drawing.bars.zivBarStep(m_direction.length());
        // Overlays ahead of the bars take up no place: with one of them, series 2 gets turn 0.
        const int leading = m_graph.CountLeadingOverlaySeries();
        const bool isFromTop = m_graph.readsDown && !m_direction.isHorizontal;
        int layer = kDataLayer + 10;
        for (int number = m_graph.GetSeriesCount(); number >= 1; number--) {
            const BGRSERIES& series = *m_graph.GetSeries(number);
            // Read from the top, the last series comes first: of three series, the third gets turn
            // 0 and the first gets turn 2.
            const int turn = isFromTop ? m_graph.GetSeriesCount() - number : number - leading - 1;
            for (int position = 1; !series.isOverlay && position <= series.GetItemCount(); position++) {
                if (const std::optional<int> end = endOf(zivPlaceOfPoint(m_drawing, series, position), m_base))
                    addBar(objectOf(number, position, layer),
                           rectOf(startOf(position, turn * offset) + 0.5, m_base, *end));
                // Counts on for points without a bar too, so a layer depends on the place in the
                // sequence and not on the values.
                layer += m_graph.objects3D && !isFromTop ? 3 : -3;
            }
        }
    }

    void addStacked() const {
        // The sum is in values and the end in pixels. Positive and negative terms grow apart from
        // the base line, each with a stack of its own.
        struct Stack {
            double sum;
            int end, layer, layerStep;
        };
        // A logarithmic axis has no place for negative terms, so these are left out there.
        const bool isLinear = m_graph.valueAxis.scale != BGRScale::log10 && m_graph.valueAxis.scale != BGRScale::logE;
        for (int position = 1, count = m_graph.GetPointCount(); position <= count; position++) {
            Stack above = {0, m_base, kDataLayer, -4}, below = {0, m_base, kDataLayer, 4};
            for (int number = 1; number <= m_graph.GetSeriesCount(); number++) {
                const BGRSERIES& series = *m_graph.GetSeries(number);
                // An overlay counts as 0 and so adds nothing to the sums.
                const double term = series.isOverlay ? 0 : series.termAt(position);
                if (term == 0 || (term < 0 && !isLinear))
                    continue;
                Stack& stack = term > 0 ? above : below;
                // The running sum is placed, not the term: after 20, a term of 30 gives a bar from
                // the place of 20 to that of 50. This also keeps the pieces right on a logarithmic
                // axis.
                const std::optional<int> end =
                    endOf(m_drawing.values.placeOf(RFValueView::ofNumber(stack.sum += term)), stack.end);
                // The sum has already grown by now, so later terms still stand at the right height
                // although this one shows nothing.
                if (!end)
                    continue;
                const int from = std::exchange(stack.end, *end);
                addBar(objectOf(number, position, stack.layer += stack.layerStep),
                       rectOf(startOf(position), from, stack.end));
            }
        }
    }

    // Each covers those before it, so they are made from the far end. In the usual view they also stand beside each
    // other.
    void addInDepth() const {
        const int width = m_drawing.layout.frame().width();
        const BGRDepthSlots slots(m_drawing, m_direction.isHorizontal ? width - 2 : width);
        // Depending on how the graph is turned, either the first or the last category is the far
        // one.
        const bool isReversed = m_direction.isHorizontal ? m_graph.rotation > 0 : m_graph.elevation < 0;
        const double step = m_graph.hasBarsBesideEachOther() ? m_drawing.bars.zivBarStep(m_direction.length()) : 0;
        // The turn is lowered before it is used, so it starts one too high. Overlays take neither
        // a turn nor a slot in depth.
        int z = slots.last, layer = kDataLayer, turn = zivBodyCount(m_graph);
        for (const int number : std::views::reverse(zivSeriesFromFront(m_graph))) {
            const BGRSERIES& series = *m_graph.GetSeries(number);
            if (series.isOverlay)
                continue;
            turn--;
            for (int i = 1; i <= series.GetItemCount(); i++) {
                const int position = isReversed ? series.GetItemCount() + 1 - i : i;
                if (const std::optional<int> end = endOf(zivPlaceOfPoint(m_drawing, series, position), m_base)) {
                    // Each bar takes the present layer and leaves one 6 lower, in front of it, for
                    // the next.
                    BGRDRAWOBJECT bar = objectOf(number, position, std::exchange(layer, layer - 6));
                    bar.isSeamless |= slots.isThin();
                    zivAddBar3D(m_drawing.scene, bar, rectOf(startOf(position, turn * step) + 0.5, m_base, *end), z,
                                slots.thickness);
                }
            }
            z -= slots.step;
        }
    }

private:
    // A bar runs up to the edge of the frame. Nothing for one without a value, or that lies beyond the edge altogether.
    std::optional<int> endOf(std::optional<double> place, int from) const {
        // A missing place is read as 0 only to get through the clamp; the next line still returns
        // nothing for it. A place of 1.3 ends at the frame's edge, and is dropped only if the bar
        // would also begin there. A value on the base line inside the frame keeps its flat bar.
        const int end = m_ends.at(std::clamp(place.value_or(0), 0., 1.));
        return place && (zivIsSeen(*place) || end != from) ? std::optional(end) : std::nullopt;
    }

    // The left edge of a column, the lower one of a bar.
    double startOf(int position, double offset = 0) const {
        // The sign lets the same sum serve axes that run towards lower pixels, where the lower
        // edge of a bar is its start.
        return m_direction.along().start +
               m_direction.sign() * (m_gap + m_drawing.bars.places.of(position) * m_step + offset);
    }

    // With more bars than pixels each still takes one.
    CVRect rectOf(double start, int from, int to) const {
        // The start is cut to a whole pixel, so callers that want it rounded add 0.5 beforehand.
        // The two points may come in either order, since their bounds are taken.
        const int end = int(start) + m_direction.sign() * std::max(m_thickness, 1);
        return zivBoundsOf(std::array{m_direction.point(int(start), from), m_direction.point(end, to)});
    }

    BGRDRAWOBJECT objectOf(int number, int position, int layer) const {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        return {.meaning = zivPointMeaning(number, position),
                .colors = series.colorsOf(*series.GetItem(position)),
                .layer = layer,
                .isSeamless = m_thickness < kThinnestOutlined};
    }

    void addBar(const BGRDRAWOBJECT& bar, const CVRect& rect) const {
        // Solid bars in a flat graph. A graph that is 3-D as a whole does not come through here,
        // but through addInDepth.
        if (m_graph.objects3D)
            zivAddSolidBar(m_drawing.scene, bar, rect, m_thickness, !m_direction.isHorizontal);
        else
            m_drawing.scene.addRectangle(bar, rect);
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    const BGRDirection m_direction;
    const BGRAxisEnds m_ends;
    // m_base is a pixel across the categories, where bars begin.
    const int m_base, m_thickness;
    const double m_gap, m_step;
};

} // namespace

void zivAddBars(const BGRDrawing& drawing) {
    const Bars bars(drawing);
    // 3-D is asked first, so a graph that is also marked as stacked still gets its bars in depth.
    if (drawing.graph.is3D)
        bars.addInDepth();
    else if (drawing.graph.stacked)
        bars.addStacked();
    else
        bars.addSideBySide();
}
