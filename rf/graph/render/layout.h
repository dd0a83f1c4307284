// Where the parts of a chart go: title, legend, the strips of the axes and the frame between them, and how that is seen
// in 3-D. Making it gives the automatic fonts of the chart their heights.
#pragma once

#include "rf/graph/model/axis.h"
#include "rf/graph/model/plot_planes.h"
#include "rf/graph/render/legend_grid.h"
#include "rf/graph/render/scene/view.h"

#include <array>
#include <string_view>

class BGRLettering;
class BGRTexts;

class BGRLayout {
public:
    BGRLayout() = default;
    BGRLayout(BGRGRAPH&, BGRTexts&); // names in a crowded legend may lose their line breaks

    bool hasPlot = false; // else there is no room for axes and data
    CVSize margin;
    int majorTick = 0, minorTick = 0; // their lengths
    CVPoint centre;
    int plotSize = 0; // the shorter side of the frame, or the diameter of a pie
    BGRLegendGrid legend;
    CVRect besideLegend; // the rest of the chart

    QMCPPVIEW view;
    bool depthRunsRight = false, depthRunsUp = false;
    // Seen from below, the horizontal axis lies on top; from the left, the vertical axis and that of the series change
    // sides.
    bool isFromBelow = false, isFromLeft = false;

    // In 3-D the series follow each other along the depth. Their names stand there, unless a legend has them and there
    // is little room.
    bool hasSeriesNames = true;
    CVPoint cornerOfSeries() const; // where their axis begins: the open corner of the floor
    int depthOfSeries(const BGRGRAPH&, int turn) const;
    CVPoint placeOfSeriesName(const BGRGRAPH&, int turn) const;
    int spacingOfSeriesNames(const BGRGRAPH&, const BGRLettering&) const;

    const CVRect& area(BGRArea which) const { return m_areas[size_t(which)]; }
    const CVRect& frame() const { return area(BGRArea::plot); }
    int labelDistance() const { return 3 * majorTick / 2; } // from their axis
    int depth = 0;                                          // of the box
    // The widest and the tallest of these texts, as they are turned.
    CVSize extentOf(BGRText text) const { return m_extents[size_t(text)]; }

    // The categories may be written in another size, or turned.
    const QMCPPDISPLAYDEF& lookOfLabels(const BGRAXIS& axis) const {
        return m_names && axis.kind == BGRAxisKind::category ? *m_names : axis.labelText;
    }

    // Whether the title may become this text while all else stays where it is.
    bool takesTitle(const BGRGRAPH&, std::u16string_view);

private:
    friend class BGRLayouter;

    std::array<CVRect, size_t(BGRArea::plot) + 1> m_areas = {};
    std::array<CVSize, std::size(kGraphTexts) + 1> m_extents = {};
    std::optional<QMCPPDISPLAYDEF> m_names;
};
