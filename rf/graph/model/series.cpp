/*
 * Creates and copies series, changes their looks, and works out the colours in which a point is
 * shown. A point's own look goes before that of its series, and marker values in it send the
 * reader back to the series. Symbols by turn and slice colours come from the graph, whose type
 * also decides whether a series can be an overlay. Setters tell the graph when they change
 * something.
 */
#include "rf/graph/model/series.h"

#include "rf/graph/model/graph.h"
#include "runtime/text/text.h"

namespace {

// A code that names no symbol is kept, and shows none.
int takeSymbol(int32_t& symbol, int code) {
    constexpr int kPicture = 77;
    if (code == kPicture)
        return zivRefuse(u"A symbol cannot be a picture.");
    symbol = code;
    return zivCheckFillPattern(code) == code ? kGraphDone : -2;
}

} // namespace

BGRSeriesName zivSplitOverlayName(std::u16string_view name) {
    constexpr std::u16string_view kPrefix = u"@OVERLAY\t";
    // The cut stops at the end of a short name, so no length check is needed. The name returned is
    // a view into the caller's text, which has to outlive it.
    const bool isOverlay = ShrEqualsIgnoringCase(name.substr(0, kPrefix.size()), kPrefix);
    return {isOverlay ? name.substr(kPrefix.size()) : name, isOverlay};
}

BGRSERIES::BGRSERIES(BGRGRAPH& graph, std::u16string_view name)
    : label(name), colors(graph.colors), m_graph(graph), m_name(name) {}

BGRSERIES::BGRSERIES(BGRGRAPH& graph, const BGRSERIES& source, int position)
    : label(source.label), colors(source.colors), lineColor(source.lineColor), symbol(source.symbol),
      lineType(source.lineType), transparency(source.transparency), labelling(source.labelling), m_graph(graph),
      m_name(source.m_name) {
    for (const auto& point : source.m_items) {
        // Gaps are copied as gaps, so that every point keeps its number.
        auto& copy = m_items.emplace_back(point ? std::make_unique<BGRITEM>() : nullptr);
        if (!point)
            continue;
        copy->x = point->x ? std::make_unique<RFValue>(*point->x) : nullptr;
        copy->y = point->y;
        if (const auto& look = point->ownLook)
            copy->lookToChange() = {look->colors, look->lineColor, look->symbol, look->lineType};
    }
    // Comes last because it asks the type of the new graph: where overlays are possible it puts a
    // solid line and a symbol by turn over the copied ones, elsewhere the series stops being an
    // overlay.
    SetOverlay(source.isOverlay, position);
}

int BGRSERIES::SetBitmapEnum(int code) {
    if (code == symbol)
        return kGraphDone;
    m_graph.MarkDirty();
    return takeSymbol(symbol, code);
}

int BGRSERIES::SetItemBitmapEnum(int position, int code) {
    if (!GetItem(position))
        return zivRefuse(u"The series has no such point.");
    m_graph.MarkDirty();
    const int result = takeSymbol(GetItem(position)->lookToChange().symbol, code);
    // The code for "as the series" is stored like a symbol, but counts as success whatever the
    // symbol check says of it.
    return code == kAsSeries ? kGraphDone : result;
}

int BGRSERIES::SetOverlay(bool wanted, int position) {
    isOverlay = wanted && m_graph.IsAreaBarOrColumnType();
    if (!m_graph.IsAreaBarOrColumnType())
        return kGraphUnchanged;
    if (isOverlay) {
        lineType = int(BGRLineStyle::solid);
        SetBitmapEnum(m_graph.palette.symbolInTurn(position));
    }
    m_graph.markChanged();
    return kGraphDone;
}

void BGRSERIES::SetTransparency(int percent) {
    for (const auto& point : m_items)
        if (point && point->ownLook && point->ownLook->transparency != transparency)
            point->ownLook->transparency = -1;
    transparency = percent;
    m_graph.markChanged();
}

void BGRSERIES::setLabelling(int isOn) {
    // Points give up their own setting, so that the new one holds for the whole series.
    for (const auto& point : m_items)
        if (point && point->ownLook)
            point->ownLook->labelling = -1;
    labelling = isOn;
    m_graph.markChanged();
}

void BGRSERIES::ApplyGraphTypeDefaults(int position) {
    const bool isLine = m_graph.baseType() == BGRBaseType::line;
    lineType = int(isLine ? BGRLineStyle::solid : BGRLineStyle::none);
    SetBitmapEnum(isLine || isScatter() ? m_graph.palette.symbolInTurn(position) : 0);
    // Has to follow the two defaults above, since an overlay replaces them with its own line and
    // symbol.
    SetOverlay(isOverlay, position);
}

QMCPPDRAWCONTEXT BGRSERIES::shownColorsOf(const BGRITEM& point, int position) const {
    QMCPPDRAWCONTEXT shown = colorsOf(point);
    if (m_graph.baseType() == BGRBaseType::pie && shown.color == colors.color) {
        shown.color = m_graph.colorOfSlice(position);
        // The shade is derived from the colour and must change with it.
        shown.shade = zivShadeOf(shown.color);
    }
    return shown;
}

uint32_t BGRSERIES::lineColorOf(const BGRITEM& point) const {
    const BGRPointLook& look = point.look();
    // The order is the point's line colour, the point's main colour, the series' line colour, the
    // series' main colour. A point with colours of its own thus ignores the line colour of its
    // series.
    return look.lineColor.value_or(look.colors ? look.colors->color : lineColor.value_or(colors.color));
}

bool BGRSERIES::isScatter() const {
    return m_graph.baseType() == BGRBaseType::scatter;
}
