/*
 * Holds the settings of a chart and keeps them consistent when its type, view, texts or data types
 * change. SetGraphType is the centre: it looks up the facts of the new type, then resets view,
 * legend, axes and series from them. Setters answer with the codes kGraphDone, kGraphUnchanged or
 * kGraphRefused, and mark the chart so that it is drawn again. Changing the data type of an axis
 * clears the data that were stored under the old type.
 */
#include "rf/graph/model/graph.h"

#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/graph/model/anchor.h"

#include <algorithm>

namespace {

struct TypeFacts {
    BGRBaseType base;
    bool is3D = false, objects3D = false, stacked = false;
};

// One row for each BGRGraphType, in the order of its numbers: row 7 is column3D, a column with
// is3D. A new type needs its row at the same place.
constexpr CVRowsBy<BGRGraphType, TypeFacts> kTypes({
    {BGRBaseType::area},
    {BGRBaseType::bar},
    {.base = BGRBaseType::bar, .is3D = true},
    {.base = BGRBaseType::bar, .objects3D = true},
    {.base = BGRBaseType::bar, .stacked = true},
    {.base = BGRBaseType::bar, .objects3D = true, .stacked = true},
    {BGRBaseType::column},
    {.base = BGRBaseType::column, .is3D = true},
    {.base = BGRBaseType::column, .objects3D = true},
    {.base = BGRBaseType::column, .stacked = true},
    {.base = BGRBaseType::column, .objects3D = true, .stacked = true},
    {BGRBaseType::line},
    {BGRBaseType::pie},
    {BGRBaseType::scatter},
    {.base = BGRBaseType::pie, .is3D = true},
    {.base = BGRBaseType::area, .is3D = true},
    {.base = BGRBaseType::line, .is3D = true},
});

// Hosts may store any number as a type. The unsigned cast makes a negative one large, so one
// comparison turns away both ends, and callers must expect null.
const TypeFacts* factsOf(BGRGraphType type) {
    return uint32_t(type) < kGraphTypeCount ? &kTypes[type] : nullptr;
}

QMCPPDISPLAYDEF defaultTextOf(CVSize size, const QMCPPDRAWCONTEXT& colors) {
    QMCPPDISPLAYDEF text;
    // A twentieth of the chart's height: 400 pixels give 20, and the title, at one and a half
    // times that, gets 30.
    text.font.height = int16_t(size.height) / 20;
    text.colors = colors;
    text.colors.background = kTransparentColor;
    return text;
}

// The half rounds to the nearest percent. Without it a stored 0.29 would come back as 28, since
// 0.29 * 100 falls just short of 29 in a double.
int percentOf(double fraction) {
    return int(fraction * 100 + 0.5);
}

// The messages lie in a row in the order of BGRText, the title (1) at offset 0 and the pie labels
// (9) at offset 8. The number 0, which hosts may use for the legend, must not get here. Just the
// legend of a pie has a message of its own, because it names slices instead of series.
std::u16string defaultExpression(BGRText text, BGRBaseType base) {
    const bool namesSlices = text == BGRText::legend && base == BGRBaseType::pie;
    return rfLoadMessage(namesSlices ? RFMessage::pieLegendExpression
                                     : RFMessage::chartTextExpressions + (int(text) - 1));
}

} // namespace

std::u16string zivUsualPieLabels() {
    return defaultExpression(BGRText::pieLabels, BGRBaseType::pie);
}

std::u16string zivNoTitle() {
    return rfLoadMessage(RFMessage::noChartTitle);
}

// Members are initialised in the order of their declaration, so defaultText must stay declared
// before the texts, legend and axes that copy it.
BGRGraphLooks::BGRGraphLooks(CVSize size, const QMCPPDRAWCONTEXT& colors)
    : size(size), colors(colors), defaultText(defaultTextOf(size, colors)), titleText(defaultText),
      pieText(defaultText), legend{.text = defaultText}, seriesAxis(BGRAxisKind::series, colors, defaultText),
      categoryAxis(BGRAxisKind::category, colors, defaultText), valueAxis(BGRAxisKind::value, colors, defaultText) {
    titleText.font.weight = 700;
    titleText.font.height = int(titleText.font.height * 1.5);
    titleText.alignment = BGRAlignment::centre;
    titleText.verticalAlignment = BGRVerticalAlignment::top;
}

BGRGRAPH::BGRGRAPH(const BGRHome& home, CVSize size, const QMCPPDRAWCONTEXT& colors)
    : BGRGraphLooks(size, colors), home(home), categories(*this) {}

BGRGRAPH::BGRGRAPH(const BGRGRAPH& source)
    : BGRGraphLooks(source), home(source.home), categories(*this, source.categories), m_type(source.m_type),
      m_baseType(source.m_baseType), m_sampleData(source.m_sampleData), m_seriesSort(source.m_seriesSort) {
    // The report instance built the source, not this copy; without it MarkDirty leaves that
    // report's display alone.
    home.instance = nullptr;
    for (const auto& series : source.m_series)
        m_series.push_back(std::make_unique<BGRSERIES>(*this, *series, GetSeriesCount() + 1));
    // The keys of m_seriesByName are views that own no text, so the index is built for the copied
    // series and not taken from the source.
    indexSeries();
}

BGRGRAPH::~BGRGRAPH() = default;

void BGRGRAPH::ApplyDefaults() {
    // A new chart has the type area, so this is a real change and runs all of SetGraphType. The
    // base type must be set before the default expressions are chosen below.
    SetGraphType(BGRGraphType::column);
    SetSeriesSort(BGRSort::ascending);
    title = seriesAxis.title = categoryAxis.title = valueAxis.title = zivNoTitle();
    EnsureDefaultExpressions();
}

void BGRGRAPH::MarkDirty() {
    isDirty = true;
    // Grows with each call, also when isDirty was set already.
    ++m_version;
    if (home.instance && !home.instance->columns->rows().isInPass()) // else it is being made, or painted
        home.instance->display->invalidateAll(false);
}

// A scatter graph has numbers on this axis, all others what their categories are.
void BGRGRAPH::adaptCategoryAxis(BGRGraphType next) {
    // Called while m_type is still the old type. Past this check exactly one of the two types is
    // scatter, since SetGraphType has turned away equal ones.
    if (m_type != BGRGraphType::scatter && next != BGRGraphType::scatter)
        return;
    const RFValue* const first = categories.GetAt(1);
    // Leaving scatter, the axis follows the first category, or takes strings when there is none.
    // Entering it, the axis follows the x values of the points, but just when no category exists.
    if (m_type == BGRGraphType::scatter)
        categoryAxis.takeDataType(first ? first->type() : RFValueType::string);
    else if (const RFValue* const x = extremeX().largest;
             x && !first) // of points that it had as a scatter graph before
        categoryAxis.takeDataType(x->type());
    // The old format may not suit the new kind of values, so the labels go back to the general
    // one.
    categoryAxis.labelText.keepDisplayFormat(zivGetDefaultNumberFormat());
}

// Overwrites angles, perspective and depth that were set before the type changed. Depth is a
// fraction: 0.5 reads as 50 in GetDepth.
void BGRGRAPH::takeUsualView() {
    const bool isPie3D = m_type == BGRGraphType::pie3D;
    elevation = isPie3D ? -60 : 20;
    rotation = -20;
    perspective = isPie3D ? 1 : 2;
    depth = isPie3D ? 0.5 : 1;
}

int BGRGRAPH::SetGraphType(BGRGraphType type, bool withTestData) {
    if (type == m_type)
        return kGraphUnchanged;
    markChanged();
    // Asks m_anchor directly, because anchor() would create one merely to clear it.
    if (m_anchor)
        m_anchor->DestroyExpressionAnchor();
    // Must come before m_type changes, as it compares the old type with the new one.
    adaptCategoryAxis(type);
    m_type = type;
    // An unknown number is kept as the type, but base type, flags and view then stay those of the
    // type before.
    if (const TypeFacts* facts = factsOf(type)) {
        m_baseType = facts->base;
        is3D = facts->is3D;
        objects3D = facts->objects3D;
        stacked = facts->stacked;
        takeUsualView();
        nullDataPlotOption = type == BGRGraphType::line ? 0 : nullDataPlotOption;
        // Replaces any expression that the legend had, since a pie names slices and other types do
        // not.
        legend.text.expression = defaultExpression(BGRText::legend, m_baseType);
        for (BGRAXIS* axis : {&seriesAxis, &categoryAxis, &valueAxis})
            axis->ApplyTypeDefaults(m_baseType);
        const bool hasRealValues = m_sampleData == BGRSampleData::none && extremeValues().largest;
        // Asked after base type and stacked are set, because the answer depends on them. A time
        // axis that becomes stacked turns to numbers here, unless real values exist; those keep
        // their type.
        if (!acceptsDataType(BGRAxisKind::value, valueAxis.dataType()) && !hasRealValues)
            valueAxis.takeDataType(RFValueType::number);
    }
    for (int number = 1; number <= GetSeriesCount(); number++)
        GetSeries(number)->ApplyGraphTypeDefaults(number);
    if (withTestData)
        createSampleData(BGRSampleData::test);
    else
        RefreshSampleData();
    return kGraphDone;
}

int BGRGRAPH::Set3D(int isOn) {
    // Asks the row of the type and not the present flag, so a bar3D chart that was made flat can
    // be turned back. Switching off is allowed for each type.
    if (isOn && !(factsOf(m_type) && factsOf(m_type)->is3D))
        return zivRefuse(u"Charts of this type are flat.");
    is3D = isOn;
    MarkDirty();
    return kGraphDone;
}

// Clamps before narrowing to 16 bits, so a huge value ends at the limit and does not wrap.
// SetRotation(120) stores 90 and answers kGraphUnchanged, which tells the caller that the value
// was adjusted.
int BGRGRAPH::setClamped(int16_t& setting, int value, int lowest, int highest) {
    setting = int16_t(std::clamp(value, lowest, highest));
    MarkDirty();
    return setting == value ? kGraphDone : kGraphUnchanged;
}

// Clamps in whole percent and stores a fraction: an overlap of 150 becomes 100, then 1.0. The 3-D
// session is dropped just when the fraction really differs.
int BGRGRAPH::setPercent(double& setting, int percent, int lowest, int highest) {
    const double before = setting;
    int16_t taken = 0;
    const int result = setClamped(taken, percent, lowest, highest);
    setting = taken / 100.;
    if (setting != before)
        ReleaseDirectXSession();
    return result;
}

int BGRGRAPH::SetOverlap(int percent) {
    // The plain types alone; stacked, solid and 3-D bars and columns are refused.
    const bool hasNeighbours = m_type == BGRGraphType::bar || m_type == BGRGraphType::column;
    return hasNeighbours ? setPercent(overlap, percent, 0, 100) : zivRefuse(u"Only bars and columns overlap.");
}

int BGRGRAPH::SetGap(int percent) {
    return setPercent(gap, percent, 0, 999);
}

int BGRGRAPH::SetDepth(int percent) {
    return setPercent(depth, percent, 10, 500);
}

int BGRGRAPH::SetElevation(int degrees) {
    return setClamped(elevation, degrees, -90, 90);
}

int BGRGRAPH::SetRotation(int degrees) {
    return setClamped(rotation, degrees, -90, 90);
}

int BGRGRAPH::SetPerspective(int distance) {
    return setClamped(perspective, distance, 1, 100);
}

int BGRGRAPH::GetOverlap() const {
    return percentOf(overlap);
}

int BGRGRAPH::GetGap() const {
    return percentOf(gap);
}

int BGRGRAPH::GetDepth() const {
    return percentOf(depth);
}

// The array follows the numbers of BGRAxisKind. Null for other numbers, so callers that pass on a
// host's kind must check.
BGRAXIS* BGRGRAPH::GetAxis(BGRAxisKind kind) {
    BGRAXIS* const axes[] = {&seriesAxis, &categoryAxis, &valueAxis};
    return uint32_t(kind) < std::size(axes) ? axes[size_t(kind)] : nullptr;
}

int BGRGRAPH::SetTitle(std::u16string_view text) {
    title = std::u16string(text);
    anchor().WriteAnchorValue(BGRAnchorColumn::title, RFValueView::ofText(title)); // also of one that is made now
    // Marks the title alone; this method itself touches neither isDirty nor the version.
    isTitleDirty = true;
    return kGraphDone;
}

int BGRGRAPH::SetAxisLabel(BGRAxisKind kind, std::u16string_view text) {
    if (!GetAxis(kind))
        return zivRefuse(u"The chart has no such axis.");
    GetAxis(kind)->title = std::u16string(text);
    anchor().refreshTitles();
    markChanged();
    return kGraphDone;
}

// Indexed by BGRText, with the legend at 0 as well as at 8. Null for numbers outside 0 to 9.
QMCPPDISPLAYDEF* BGRGRAPH::GetDisplayDef(BGRText text) {
    QMCPPDISPLAYDEF* const texts[] = {&legend.text,
                                      &titleText,
                                      &seriesAxis.titleText,
                                      &categoryAxis.titleText,
                                      &valueAxis.titleText,
                                      &seriesAxis.labelText,
                                      &categoryAxis.labelText,
                                      &valueAxis.labelText,
                                      &legend.text,
                                      &pieText};
    return uint32_t(text) < std::size(texts) ? texts[size_t(text)] : nullptr;
}

void BGRGRAPH::EnsureDefaultExpressions() {
    // kGraphTexts holds valid numbers without 0, so GetDisplayDef is not null here and
    // defaultExpression gets no negative offset.
    for (const BGRText text : kGraphTexts)
        if (std::u16string& expression = GetDisplayDef(text)->expression; expression.empty())
            expression = defaultExpression(text, m_baseType);
}

BGRAnchor& BGRGRAPH::anchor() {
    if (!m_anchor)
        m_anchor = std::make_unique<BGRAnchor>(*this);
    return *m_anchor;
}

bool BGRGRAPH::acceptsDataType(BGRAxisKind kind, RFValueType type) const {
    // Relies on the order of RFValueType: none and types outside string to time are turned away
    // for all axes.
    if (type < RFValueType::string || type > RFValueType::time)
        return false;
    switch (kind) {
    case BGRAxisKind::series:
        return type == RFValueType::string;
    case BGRAxisKind::category:
        // The category axis of a scatter graph measures x values, so it cannot hold strings.
        return type != RFValueType::string || m_baseType != BGRBaseType::scatter;
    case BGRAxisKind::value:
        // Stacks and slices are made of sums, so they need numbers; elsewhere times will do too,
        // but strings will not.
        return stacked || m_baseType == BGRBaseType::pie ? type == RFValueType::number : type != RFValueType::string;
    }
    // Reached with a kind that is none of the three, which a host may pass.
    return false;
}

// The same type returns early and so keeps the data. Otherwise they are cleared before the axis
// changes, so that no value of the old type is left under the new one. Callers check
// acceptsDataType first.
void BGRGRAPH::takeDataType(BGRAXIS& axis, RFValueType type) {
    if (type == axis.dataType())
        return;
    Reset(axis.kind == BGRAxisKind::category ? BGRReset::categories : BGRReset::points);
    axis.takeDataType(type);
}

int BGRGRAPH::SetDataType(BGRAxisKind kind, RFValueType type) {
    BGRAXIS* axis = GetAxis(kind);
    // The usual type: strings for the categories of a column chart, numbers for those of a scatter
    // graph and for the value axis.
    if (type == RFValueType::none)
        type = acceptsDataType(kind, RFValueType::string) ? RFValueType::string : RFValueType::number;
    if (axis && type == axis->dataType())
        return kGraphUnchanged;
    // Also catches a kind without an axis, so the pointer is not null below.
    if (!acceptsDataType(kind, type))
        return zivRefuse(u"The axis takes no values of this type.");
    takeDataType(*axis, type);
    RefreshSampleData();
    return kGraphDone;
}

// More than a test: a type that fits is taken at once, and clears data if it differs from the
// present one. Unlike SetDataType it notes no reason for a refusal.
bool BGRGRAPH::ValidItemDataType(BGRAxisKind kind, RFValueType type) {
    if (!acceptsDataType(kind, type))
        return false;
    takeDataType(*GetAxis(kind), type);
    return true;
}

bool BGRGRAPH::CheckItemDataTypes(RFValueType category, RFValueType value) {
    if (category == categoryAxis.dataType() && value == valueAxis.dataType())
        return true;
    // The value type is tested first, without side effects, because taking the category type may
    // already clear the categories.
    return acceptsDataType(BGRAxisKind::value, value) && ValidItemDataType(BGRAxisKind::category, category) &&
           ValidItemDataType(BGRAxisKind::value, value);
}
