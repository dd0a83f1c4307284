/*
 * Splits the length of a category axis into bars and gaps, and the depth of a 3-D chart into
 * series. The constructor fixes how many steps, side-by-side series and gaps there are;
 * zivBarWidth solves for the width from these, and the group width, category gap and 3-D depth
 * build on it. The object keeps a reference to the graph, which must outlive it.
 */
#include "rf/graph/render/bar_geometry.h"

#include "rf/graph/model/graph.h"
#include "rf/graph/render/scene/solids.h"

#include <cmath>

BGRBarGeometry::BGRBarGeometry(const BGRGRAPH& graph)
    : places(graph), m_graph(graph), m_points(places.count()),
      m_series(graph.stacked || (graph.is3D && !graph.hasBarsBesideEachOther())
                   ? 1
                   : std::max(1, graph.GetSeriesCount() - graph.CountLeadingOverlaySeries())),
      m_gap(graph.gap * (graph.hasBarsBesideEachOther() && m_series > 1 ? 2 : 1)) {}

double BGRBarGeometry::zivBarWidth(int length) const {
    // Overlapping series count for less than a bar each: 3 series overlapping by 0.5 are 2 bars
    // wide. With 4 places and a gap of 0.5, a length of 420 gives 420 / (2 * 4 + 5 * 0.5) = 40.
    const double bars = m_series - (m_series - 1) * (m_graph.objects3D ? 0 : m_graph.overlap);
    return m_points == 0 ? -1 : length / (bars * m_points + (m_points + 1) * m_gap);
}

// Bars are as wide as whole pixels. Of those that are thinner, several share one.
double BGRBarGeometry::zivBarStep(int length) const {
    const double width = zivBarWidth(length), share = m_graph.objects3D ? 1 : 1 - m_graph.overlap;
    return width < 1 ? share * width : std::ceil(share * std::floor(width));
}

double BGRBarGeometry::zivBarGroupWidth(int length) const {
    const double width = zivBarWidth(length), share = m_graph.objects3D ? 1 : 1 - m_graph.overlap;
    return width < 1 ? width + share * width * (m_series - 1)
                     : std::floor(width) + std::ceil(share * std::floor(width) * (m_series - 1));
}

double BGRBarGeometry::zivCategoryGap(int length) const {
    // Pixels lost by rounding bars down go into the gaps, one more than there are places, as both
    // ends have one.
    const double rest = length - m_points * zivBarGroupWidth(length);
    return rest > 0.1 ? rest / (m_points + 1) : 0;
}

int BGRBarGeometry::Get3DObjectDepth(const CVRect& frame) const {
    const int length = m_graph.baseType() == BGRBaseType::bar ? frame.height() : frame.width();
    return m_graph.objects3D ? zivSolidBarOffset(int(zivBarWidth(length))) : 0;
}

double zivSeriesBarWidth(const BGRGRAPH& graph, int depth) {
    const int count = graph.GetSeriesCount();
    return count == 0 ? -1 : depth / ((count + 1) * graph.gap + count);
}

int BGRBarGeometry::ScaleBySpacing(double width) const {
    return int((m_graph.gap + 1) * width + 0.5);
}

double zivComputePieRadius(const BGRGRAPH& graph, double radius) {
    double reach = 0;
    for (int number = 1; number <= graph.GetSeriesCount(); number++) {
        const BGRSERIES& series = *graph.GetSeries(number);
        // Rings of equal area: of 4 series, the first ends at half the radius.
        const double ring = std::sqrt(radius * radius * number / graph.GetSeriesCount());
        for (int position = 1; position <= series.GetItemCount(); position++)
            if (const BGRITEM* point = series.GetItem(position))
                reach = std::max(reach, point->look().explodePercent / 100. * ring);
    }
    // Pulled-out slices shrink with the pie: a radius of 100 and a reach of 25 give 80, and 80 +
    // 20 is 100 again.
    return radius > 0 ? radius * radius / (reach + radius) : 1;
}
