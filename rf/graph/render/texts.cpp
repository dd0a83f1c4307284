/*
 * Evaluates and formats the texts of a chart, one list for each kind of text. The expressions read
 * their data from the graph's anchor, so the anchor is built, loaded with the graph, and then
 * moved to a series, category, point or tick before each label is read. Reader does the moving and
 * reading, and BGRTexts keeps the results. When the anchor cannot be built, the lists stay as they
 * were.
 */
#include "rf/graph/render/texts.h"

#include "rf/graph/model/anchor.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/render/scale/tick_format.h"
#include "rf/graph/render/scene/lettering.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr std::u16string_view kNoName = u"–"; // of a category or a series that is null

// Whole percents that add up to 100, where nobody has said how slices are named: those that lose most are rounded up.
std::vector<BGRShownText> roundShares(const BGRSERIES& series) {
    struct Share {
        double exact;
        int shown;
    };
    std::vector<Share> shares;
    double sum = 0;
    for (int position = 1; position <= series.GetItemCount(); position++)
        sum += shares.emplace_back(std::max(series.termAt(position), 0.)).exact;
    int missing = 100;
    // Pointers are taken once the vector has its full size, since growing would move the shares.
    std::vector<Share*> byLoss;
    for (Share& share : shares) {
        share.exact *= sum > 0 ? 100 / sum : 0;
        missing -= share.shown = int(share.exact);
        byLoss.push_back(&share);
    }
    std::ranges::stable_sort(byLoss, std::greater(), [](const Share* share) { return share->exact - share->shown; });
    for (Share* share : byLoss)
        share->shown += missing-- > 0;
    std::vector<BGRShownText> texts;
    // Of 299 and 1, the first is rounded up to 100% and the second would read 0%, though it has a
    // slice.
    for (const Share& share : shares)
        texts.push_back({share.exact > 0 && share.shown == 0 ? u"<1%" : ShrIntegerText(share.shown) + u"%"});
    return texts;
}

class Reader {
public:
    explicit Reader(BGRGRAPH& graph) : m_graph(graph), m_anchor(graph.anchor()) {}

    // Reads at the place where the anchor stands now, so the caller has to load that first.
    BGRShownText read(BGRText text, bool isOfData = false) const {
        return read(text, isOfData, *m_graph.GetDisplayDef(text));
    }

    // Names and titles may hold escapes. Formats are as written.
    BGRShownText read(BGRText text, bool isOfData, const QMCPPDISPLAYDEF& look) const {
        constexpr size_t kLongest = 2047;
        RFValue value = m_anchor.evaluate(text);
        // Done to the value before it is formatted, so a tilde in the format itself is kept.
        if (value.type() == RFValueType::string && value.view().text.find(u'~') != std::u16string::npos)
            value = RFValueView::ofText(zivExpandTildeEscapes(value.view().text));
        BGRShownText shown = look.Format(value);
        shown.text.resize(std::min(shown.text.size(), kLongest));
        // A null may have been formatted as something else; for categories the dash replaces that.
        if (value.isNull() && isOfData && text != BGRText::pieLabels)
            shown.text = kNoName;
        return shown;
    }

    std::vector<BGRShownText> ofSeries(BGRText text) const {
        return each(text, false, m_graph.GetSeriesCount(), [&](int number) { m_anchor.LoadAnchorSeries(number); });
    }

    // A chart of one series needs no name for it, but a legend has several.
    std::vector<BGRShownText> ofLegend() const {
        std::vector<BGRShownText> names = ofSeries(BGRText::legend);
        // The dash stands in where both the label and the evaluated text are empty. The series is
        // looked up again because an expression may have removed it.
        for (size_t i = 0; i < names.size(); i++)
            if (const BGRSERIES* series = m_graph.GetSeries(int(i) + 1); series && series->label.empty())
                names[i].text = names[i].text.empty() ? kNoName : names[i].text;
        return names;
    }

    std::vector<BGRShownText> ofCategories(BGRText text) const {
        return each(text, true, m_graph.categories.GetCount(),
                    [&](int number) { m_anchor.LoadAnchorCategory(number); });
    }

    std::vector<BGRShownText> ofSlices() const {
        // Several rings are labelled by series, and without any series the list is empty.
        if (m_graph.GetSeriesCount() != 1)
            return ofSeries(BGRText::pieLabels);
        // The usual percentages depend on one another, so they are computed together and not one
        // point at a time.
        if (m_graph.GetDisplayDef(BGRText::pieLabels)->expression == zivUsualPieLabels())
            return roundShares(*m_graph.GetSeries(1));
        return each(BGRText::pieLabels, true, m_graph.GetSeries(1)->GetItemCount(),
                    [&](int number) { m_anchor.LoadAnchorDataPoint(1, number); });
    }

    std::vector<BGRShownText> ofAxis(BGRAxisKind kind, const BGRAxisScale& scale) const {
        const BGRText text = zivLabelsOf(kind);
        if (m_graph.GetAxis(kind)->primaryLine == BGRLineStyle::none)
            return {};
        // An axis without a scale has a label for each series or category, not for ticks.
        if (!zivHasScale(m_graph, kind))
            return kind == BGRAxisKind::series ? ofSeries(text) : ofCategories(text);
        const BGRAnchorColumn column = kind == BGRAxisKind::value ? BGRAnchorColumn::value : BGRAnchorColumn::category;
        // A copy, since the format may change with each tick and the graph's own definition must
        // not.
        QMCPPDISPLAYDEF look = *m_graph.GetDisplayDef(text);
        const bool isPlain = m_graph.GetAxis(kind)->dataType() == RFValueType::number &&
                             ShrEqualsIgnoringCase(look.displayFormat(), zivGetDefaultNumberFormat());
        std::vector<BGRShownText> texts;
        for (const BGRTickValue& tick : scale.ticks) {
            if (isPlain)
                look.keepDisplayFormat(zivFormatOfTick(scale, tick, kind));
            // The label's expression sees the tick as if it were the value or category of the
            // data.
            m_anchor.WriteAnchorValue(column, tick.value);
            texts.push_back(read(text, false, look));
        }
        return texts;
    }

private:
    template <typename Load>
    std::vector<BGRShownText> each(BGRText text, bool isOfData, int count, Load load) const {
        std::vector<BGRShownText> texts;
        texts.reserve(size_t(count));
        for (int number = 1; number <= count; number++) {
            load(number);
            texts.push_back(read(text, isOfData));
        }
        return texts;
    }

    BGRGRAPH& m_graph;
    BGRAnchor& m_anchor;
};

} // namespace

// With overlays 2 and 4 among four series, bars give 2, 4, 1, 3 and 3-D lines give 1, 3.
std::vector<int> zivLegendSeries(const BGRGRAPH& graph) {
    std::vector<int> numbers(size_t(graph.GetSeriesCount()));
    std::iota(numbers.begin(), numbers.end(), 1);
    const auto isOverlay = [&](int number) { return graph.GetSeries(number)->isOverlay; };
    if (graph.IsAreaBarOrColumnType())
        std::ranges::stable_partition(numbers, isOverlay);
    else if (graph.is3D)
        std::erase_if(numbers, isOverlay);
    return numbers;
}

// A pie names its categories. Elsewhere a single series needs no legend.
int zivLegendEntryCount(const BGRGRAPH& graph) {
    if (graph.legend.position == BGRLegendPlace::none)
        return 0;
    if (graph.baseType() == BGRBaseType::pie)
        return graph.categories.GetCount();
    return graph.GetSeriesCount() > 1 ? int(zivLegendSeries(graph).size()) : 0;
}

BGRTexts::BGRTexts(BGRGRAPH& graph, const BGRAxisScale& categories, const BGRAxisScale& values) {
    using enum BGRText;
    if (!graph.anchor().BuildExpressionAnchor())
        return;
    graph.anchor().LoadAnchorGraph();
    const Reader reader(graph);
    auto listOf = [&](BGRText text) -> auto& {
        return m_texts[size_t(text)];
    };
    for (const BGRText text : {title, seriesTitle, categoryTitle, valueTitle})
        listOf(text) = {reader.read(text)};
    const bool isPie = graph.baseType() == BGRBaseType::pie;
    // The names go by series number, not in the order of the legend: an entry is found with the
    // number from zivLegendSeries.
    if (zivLegendEntryCount(graph) > 0)
        listOf(legend) = isPie ? reader.ofCategories(legend) : reader.ofLegend();
    // A pie has no axes to label.
    if (isPie) {
        listOf(pieLabels) = reader.ofSlices();
        return;
    }
    listOf(valueLabels) = reader.ofAxis(BGRAxisKind::value, values);
    listOf(categoryLabels) = reader.ofAxis(BGRAxisKind::category, categories);
    if (graph.is3D)
        listOf(seriesLabels) = reader.ofAxis(BGRAxisKind::series, {});
}

// The search ignores case and finds the word anywhere in an expression. On false the old title is
// kept.
bool BGRTexts::readTitle(BGRGRAPH& graph) {
    auto namesTitle = [&](BGRText text) {
        return text != BGRText::title &&
               ShrLower(graph.GetDisplayDef(text)->expression).find(u"title") != std::u16string::npos;
    };
    if (std::ranges::any_of(kGraphTexts, namesTitle) || !graph.anchor().BuildExpressionAnchor())
        return false;
    graph.anchor().LoadAnchorGraph();
    m_texts[size_t(BGRText::title)] = {Reader(graph).read(BGRText::title)};
    return true;
}

const BGRShownText& BGRTexts::at(BGRText text, int number) const {
    static const BGRShownText none;
    // Number 0 wraps round to the largest size and so finds nothing. The empty text is static
    // because a reference to it is returned.
    return size_t(number) - 1 < all(text).size() ? all(text)[size_t(number) - 1] : none;
}
