/*
 * Gives the series or slices of charts their colours by name, so that a name under the same
 * expression looks alike from chart to chart as far as the palette allows. give finds a turn in
 * the palette for each name and remembers it. shownBy, called before the host hears of a chart,
 * and learn, called after, show by comparison what the host has painted; giveThoseOfHost puts that
 * on a chart that follows. Series and slices count from 1, the lists of names and colours from 0.
 */
#include "rf/graph/report/document_colors.h"

#include "rf/graph/model/graph.h"

#include <set>

namespace {

bool isPie(const BGRGRAPH& chart) {
    return chart.baseType() == BGRBaseType::pie;
}

int countOf(const BGRGRAPH& chart) {
    return isPie(chart) ? chart.categories.GetCount() : chart.GetSeriesCount();
}

std::vector<std::u16string> namesOf(const BGRGRAPH& chart) {
    std::vector<std::u16string> names;
    for (int number = 1; number <= countOf(chart); ++number)
        names.push_back(isPie(chart) ? chart.categories.GetAt(number)->view().asText()
                                     : chart.GetSeries(number)->name());
    return names;
}

// Null for a slice that no ring has.
BGRITEM* sliceOf(const BGRGRAPH& chart, int number) {
    for (const auto& ring : chart.allSeries())
        if (BGRITEM* const slice = ring->GetItem(number))
            return slice;
    return nullptr;
}

uint32_t shownColor(const BGRGRAPH& chart, int number) {
    if (!isPie(chart))
        return chart.GetSeries(number)->colors.color;
    const BGRITEM* const slice = sliceOf(chart, number);
    // A colour of the slice's own goes before that of its turn.
    return slice && slice->look().colors ? slice->look().colors->color : chart.colorOfSlice(number);
}

void paint(BGRGRAPH& chart, int number, int turn) {
    if (isPie(chart))
        return chart.categories.setColorTurn(number, turn);
    BGRSERIES& series = *chart.GetSeries(number);
    series.colors.color = chart.palette.zivDefaultSeriesColor(turn);
    series.colors.shade = zivShadeOf(series.colors.color);
    series.ApplyGraphTypeDefaults(turn);
}

void paint(BGRGRAPH& chart, int number, const QMCPPDRAWCONTEXT& colors) {
    if (!isPie(chart)) {
        chart.GetSeries(number)->colors = colors;
        return;
    }
    for (const auto& ring : chart.allSeries())
        if (BGRITEM* const slice = ring->GetItem(number))
            slice->lookToChange().colors = colors;
}

} // namespace

void RFDocumentColors::give(BGRGRAPH& chart, const std::u16string& expression) {
    const std::vector<std::u16string> names = namesOf(chart);
    Things& known = m_known[expression];
    const int colorCount = chart.palette.count();
    std::set<int> taken; // neighbours differ as long as there are colours left
    // With 8 colours, of which 1 and 2 are taken, turn 9 goes on to 11, as 9 and 10 fall on those
    // two. Once all are taken, a turn stays as it came.
    const auto take = [&](int turn) {
        while (int(taken.size()) < colorCount && !taken.insert(turn % colorCount).second)
            ++turn;
        return turn;
    };
    // 0 stands for a name without a turn; new turns start at 1.
    std::vector<int> turns(names.size());
    // Known names choose first, or a new one could take their colour. The remembered turn stays,
    // even if take moves it for this chart.
    for (size_t i = 0; i < names.size(); ++i)
        if (const auto thing = known.find(names[i]); thing != known.end())
            turns[i] = take(thing->second.turn);
    // The size is read before the name is added: in an empty map North and South get 1 and 2, and
    // East in a later chart gets 3.
    for (size_t i = 0; i < names.size(); ++i)
        if (turns[i] == 0)
            known.try_emplace(names[i], Thing{turns[i] = take(int(known.size()) + 1)});

    for (size_t i = 0; i < names.size(); ++i)
        if (const int number = int(i) + 1; turns[i] != number) // else it is coloured already
            paint(chart, number, turns[i]);
    chart.markChanged();
}

void RFDocumentColors::giveThoseOfHost(BGRGRAPH& chart, const std::u16string& expression) {
    const std::vector<std::u16string> names = namesOf(chart);
    for (size_t i = 0; i < names.size(); ++i)
        if (const auto& ofHost = m_known[expression][names[i]].ofHost)
            paint(chart, int(i) + 1, *ofHost);
}

std::vector<uint32_t> RFDocumentColors::shownBy(const BGRGRAPH& chart) {
    std::vector<uint32_t> colors;
    for (int number = 1; number <= countOf(chart); ++number)
        colors.push_back(shownColor(chart, number));
    return colors;
}

void RFDocumentColors::learn(const BGRGRAPH& chart, const std::u16string& expression,
                             const std::vector<uint32_t>& before) {
    const std::vector<std::u16string> names = namesOf(chart);
    Things& known = m_known[expression];
    // Colours from an earlier call count no longer, so a name that the host now leaves alone has
    // none of the host.
    for (auto& [name, thing] : known)
        thing.ofHost.reset();
    // The host may have changed the number of series meanwhile, so only numbers that both lists
    // have are compared.
    for (size_t i = 0; i < std::min(names.size(), before.size()); ++i) {
        const int number = int(i) + 1;
        if (shownColor(chart, number) == before[i])
            continue;
        if (!isPie(chart))
            known[names[i]].ofHost = chart.GetSeries(number)->colors;
        else if (const BGRITEM* const slice = sliceOf(chart, number))
            known[names[i]].ofHost = slice->look().colors;
    }
}
