// All that a chart says. It is evaluated before anything is laid out, since expressions may call the host, and the host
// may change the chart: afterwards there may be more or fewer series and points than texts.
#pragma once

#include "rf/graph/model/display_definition.h"

#include <array>
#include <vector>

class BGRAxisScale;
class BGRGRAPH;

class BGRTexts {
public:
    BGRTexts() = default;
    BGRTexts(BGRGRAPH&, const BGRAxisScale& categories, const BGRAxisScale& values);
    bool readTitle(BGRGRAPH&); // anew. False when other texts may be made of it.

    // Of a title there is one. Labels and entries go with the ticks, the categories or the series; those of a pie with
    // the points of its only series, or else with its rings.
    const std::vector<BGRShownText>& all(BGRText text) const { return m_texts[size_t(text)]; }
    // Counted from 1; empty where there is none.
    const BGRShownText& at(BGRText, int number = 1) const;
    std::vector<BGRShownText>& all(BGRText text) { return m_texts[size_t(text)]; } // for line breaks

private:
    std::array<std::vector<BGRShownText>, std::size(kGraphTexts) + 1> m_texts;
};

// The numbers of the series that a legend names, in its order: overlays lead where they lie over bars or areas, and
// 3-D lines have none.
std::vector<int> zivLegendSeries(const BGRGRAPH&);
// How many entries the legend needs room for; 0 when the chart shows none.
int zivLegendEntryCount(const BGRGRAPH&);
