#include "rf/graph/model/series.h"

#include "rf/graph/model/graph.h"
#include "runtime/text/text.h"

namespace {

// A series and a point take a picture in the same way.
template <typename Owner>
int takePicture(Owner& owner, std::u16string_view file) {
    const CVPicture picture = file.empty() ? CVPicture() : CVPicture::load(file);
    if (!file.empty() && !picture)
        return zivRefuse(u"The file is no picture.");
    owner.picture = picture;
    owner.symbol = picture ? kPictureSymbol : 0;
    return kGraphDone;
}

// A code that names no symbol is kept, and shows none.
template <typename Owner>
int takeSymbol(Owner& owner, int code) {
    if (code == kPictureSymbol)
        return zivRefuse(u"Pictures are set by the names of their files.");
    owner.symbol = code;
    owner.picture = {};
    return zivCheckFillPattern(code) == code ? kGraphDone : -2;
}

} // namespace

BGRSeriesName zivSplitOverlayName(std::u16string_view name) {
    constexpr std::u16string_view kPrefix = u"@OVERLAY\t";
    const bool isOverlay = ShrEqualsIgnoringCase(name.substr(0, kPrefix.size()), kPrefix);
    return {isOverlay ? name.substr(kPrefix.size()) : name, isOverlay};
}

BGRSERIES::BGRSERIES(BGRGRAPH& graph, std::u16string_view name)
    : label(name), colors(graph.colors), m_graph(graph), m_name(name) {}

BGRSERIES::BGRSERIES(BGRGRAPH& graph, const BGRSERIES& source, int position)
    : label(source.label), colors(source.colors), lineColor(source.lineColor), symbol(source.symbol),
      lineType(source.lineType), picture(source.picture), transparency(source.transparency),
      labelling(source.labelling), m_graph(graph), m_name(source.m_name) {
    for (const auto& point : source.m_items)
        m_items.push_back(!point ? nullptr
                                 : std::make_unique<BGRITEM>(
                                       BGRITEM{.x = point->x,
                                               .y = point->y,
                                               .colors = point->colors,
                                               .lineColor = point->lineColor,
                                               .symbol = point->symbol == kPictureSymbol ? kAsSeries : point->symbol,
                                               .lineType = point->lineType}));
    SetOverlay(source.isOverlay, position);
}

int BGRSERIES::SetBitmapEnum(int code) {
    if (code == symbol && code != kPictureSymbol)
        return kGraphDone;
    m_graph.MarkDirty();
    return takeSymbol(*this, code);
}

int BGRSERIES::SetItemBitmapEnum(int position, int code) {
    if (!GetItem(position))
        return zivRefuse(u"The series has no such point.");
    m_graph.MarkDirty();
    const int result = takeSymbol(*GetItem(position), code);
    return code == kAsSeries ? kGraphDone : result;
}

int BGRSERIES::SetPicture(std::u16string_view file) {
    m_graph.MarkDirty();
    return takePicture(*this, file);
}

int BGRSERIES::SetItemPicture(int position, std::u16string_view file) {
    m_graph.MarkDirty();
    return GetItem(position) ? takePicture(*GetItem(position), file) : zivRefuse(u"The series has no such point.");
}

int BGRSERIES::SetOverlay(bool wanted, int position) {
    isOverlay = wanted && m_graph.IsAreaBarOrColumnType();
    if (!m_graph.IsAreaBarOrColumnType())
        return kGraphUnchanged;
    if (isOverlay) {
        lineType = int(BGRLineStyle::solid);
        SetBitmapEnum(zivCheckFillPattern(position));
    }
    m_graph.MarkChanged();
    return kGraphDone;
}

void BGRSERIES::SetTransparency(int percent) {
    for (const auto& point : m_items)
        if (point && point->transparency != transparency)
            point->transparency = -1;
    transparency = percent;
    m_graph.MarkChanged();
}

void BGRSERIES::SetLabelling(int isOn) {
    for (const auto& point : m_items)
        if (point)
            point->labelling = -1;
    labelling = isOn;
    m_graph.MarkChanged();
}

void BGRSERIES::ApplyGraphTypeDefaults(int position) {
    const bool isLine = m_graph.baseType() == BGRBaseType::line;
    lineType = int(isLine ? BGRLineStyle::solid : BGRLineStyle::none);
    if (symbol != kPictureSymbol)
        SetBitmapEnum(isLine || isScatter() ? zivCheckFillPattern(position) : 0);
    SetOverlay(isOverlay, position);
}

QMCPPDRAWCONTEXT BGRSERIES::shownColorsOf(const BGRITEM& point, int position) const {
    QMCPPDRAWCONTEXT shown = colorsOf(point);
    if (m_graph.baseType() == BGRBaseType::pie && shown.color == colors.color) {
        shown.color = m_graph.colorOfSlice(position);
        shown.shade = zivShadeOf(shown.color);
    }
    return shown;
}

uint32_t BGRSERIES::lineColorOf(const BGRITEM& point) const {
    return point.lineColor.value_or(point.colors ? point.colors->color : lineColor.value_or(colors.color));
}

bool BGRSERIES::isScatter() const {
    return m_graph.baseType() == BGRBaseType::scatter;
}
