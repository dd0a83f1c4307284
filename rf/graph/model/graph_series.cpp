// The list of a chart's series.
#include "rf/graph/model/graph.h"
#include "runtime/text/text.h"

#include <algorithm>

// Series count from 1, so number 1 is m_series[0]. Null for a number out of range is also how
// other methods test a number.
BGRSERIES* BGRGRAPH::GetSeries(int number) const {
    return number >= 1 && number <= GetSeriesCount() ? m_series[size_t(number - 1)].get() : nullptr;
}

// The overlay prefix is cut off first: a name finds its series with or without it.
int BGRGRAPH::FindSeries(std::u16string_view name) const {
    const auto found = m_seriesByName.find(zivSplitOverlayName(name).name);
    return found == m_seriesByName.end() ? -1 : found->second;
}

// Must run whenever series change their numbers or names. emplace keeps what is there, so of two
// series with one name the lower number is found.
void BGRGRAPH::indexSeries() {
    m_seriesByName.clear();
    for (int number = 1; number <= GetSeriesCount(); number++)
        m_seriesByName.emplace(zivSplitOverlayName(GetSeries(number)->name()).name, number);
}

// The name counts with its prefix, which puts overlays before the others.
int BGRGRAPH::sortedPlaceOfSeries(std::u16string_view name) const {
    auto isGreater = [&](const auto& series) { return series->label > name; };
    // Before the first greater label: C added to B, D gets place 2. Equal labels stay in front.
    if (m_seriesSort == BGRSort::ascending)
        return int(std::ranges::find_if(m_series, isGreater) - m_series.begin()) + 1;
    // Behind the last greater label, searched from the end: C added to D, B also gets place 2.
    return int(m_series.rend() - std::find_if(m_series.rbegin(), m_series.rend(), isGreater)) + 1;
}

int BGRGRAPH::AddSeries(std::u16string_view name, int position) {
    if (position < 0)
        return zivRefuse(u"There is no such place among the series.");
    // A sorted chart ignores the position that was asked for. Otherwise 0 means the end, and so
    // does any place beyond it.
    if (m_seriesSort == BGRSort::ascending || m_seriesSort == BGRSort::descending)
        position = sortedPlaceOfSeries(name);
    return insertSeries(name, position == 0 ? GetSeriesCount() + 1 : std::min(position, GetSeriesCount() + 1));
}

int BGRGRAPH::appendSeries(std::u16string_view name) {
    return insertSeries(name, GetSeriesCount() + 1);
}

int BGRGRAPH::insertSeries(std::u16string_view given, int position) {
    // No second series is made for a known name; the caller gets the number of the first.
    if (const int namesake = FindSeries(given); namesake > 0)
        return namesake;
    const auto [name, isOverlay] = zivSplitOverlayName(given);
    BGRSERIES& series = **m_series.insert(m_series.begin() + (position - 1), std::make_unique<BGRSERIES>(*this, name));
    series.isOverlay = isOverlay;
    // A series at the end leaves the numbers of the others alone, so adding it to the index is
    // enough. Anywhere else the later ones move up, and all must be indexed and coloured again.
    if (position == GetSeriesCount()) {
        m_seriesByName.emplace(series.name(), position);
        colorSeries(position, palette.seriesBackground.value_or(colors.color));
    } else {
        RecolorSeries();
    }
    markChanged();
    return position;
}

int BGRGRAPH::DeleteSeries(int number) {
    if (!GetSeries(number))
        return zivRefuse(u"The chart has no such series.");
    m_series.erase(m_series.begin() + (number - 1));
    // The series behind the gap moved down by one, and the index still has their old numbers.
    RecolorSeries();
    return kGraphDone;
}

void BGRGRAPH::renameSeries(BGRSERIES& series, std::u16string_view name) {
    series.m_name = std::u16string(name);
    indexSeries();
    MarkDirty();
}

void BGRGRAPH::colorSeries(int number, uint32_t background) {
    BGRSERIES& series = *GetSeries(number);
    // The colour follows the number, not the series, and the shade is half of it: 0xFF8040 gives
    // 0x7F4020.
    series.colors.color = palette.zivDefaultSeriesColor(number);
    series.colors.shade = zivShadeOf(series.colors.color);
    series.colors.background = background;
    series.ApplyGraphTypeDefaults(number);
}

// After series got other numbers.
void BGRGRAPH::RecolorSeries() {
    indexSeries();
    for (int number = 1; number <= GetSeriesCount(); number++)
        colorSeries(number, colors.color);
    markChanged();
}

// Stops at the first series that is no overlay; overlays behind it do not count.
int BGRGRAPH::CountLeadingOverlaySeries() const {
    return int(std::ranges::find_if(m_series, [](const auto& series) { return !series->isOverlay; }) -
               m_series.begin());
}

int BGRGRAPH::SetSeriesSort(BGRSort sort) {
    if (sort == m_seriesSort)
        return kGraphDone;
    m_seriesSort = sort;
    markChanged();
    if (RefreshSampleData() || (sort != BGRSort::ascending && sort != BGRSort::descending))
        return kGraphDone;
    // Names that differ only in case keep their order. The series take their colours along, as
    // only the index is rebuilt.
    std::ranges::stable_sort(m_series, [&](const auto& a, const auto& b) {
        const int order =
            ShrCompareIgnoringCase(zivSplitOverlayName(a->name()).name, zivSplitOverlayName(b->name()).name);
        return sort == BGRSort::ascending ? order < 0 : order > 0;
    });
    indexSeries();
    return kGraphDone;
}

int BGRGRAPH::Reset(BGRReset what) {
    if (what > BGRReset::points)
        return zivRefuse(u"Charts have no such part.");
    // The index goes with the list, or FindSeries would give numbers of series that are gone.
    if (what == BGRReset::all || what == BGRReset::series) {
        m_seriesByName.clear();
        m_series.clear();
    }
    // Whatever part is named, no point is left: series that stay are emptied.
    for (const auto& series : m_series)
        series->DeleteAllItems();
    if (what == BGRReset::all || what == BGRReset::categories)
        categories.Clear();
    if (what == BGRReset::all)
        m_sampleData = BGRSampleData::none;
    lentDateTimes.clear();
    markChanged();
    return kGraphDone;
}
