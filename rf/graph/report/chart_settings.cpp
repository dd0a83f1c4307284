/*
 * Carries the properties of a report's graph object, evaluated for one row, over to a chart. The
 * numbers they give are turned into the chart's own codes by small tables, and most properties
 * that are left out leave the chart's value alone. The chart type is set before the rest, because
 * which texts, axes and label blocks count depends on it. Three further functions work on a chart
 * that has its type: one renews the font heights, one exchanges system colours, and one gives 3D
 * charts a view where the object names none. That last one also reads the number of series, so the
 * chart needs its series by then.
 */
#include "rf/graph/report/chart_settings.h"

#include "rf/engine/objects/object_font.h"
#include "rf/engine/report/colors.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/render/bar_geometry.h"
#include "rf/graph/render/texts.h"
#include "rf/graph/report/chart_rows.h"
#include "rf/graph/report/graph_object.h"

namespace {

// What the numbers of the statement stand for: those from `first` on, and all others.
template <typename Code, size_t Count>
struct Numbering {
    int first;
    std::array<Code, Count> codes;
    Code otherwise;

    // Numbers out of range fall back to `otherwise` and never index past the table. With `kTypes`,
    // 3 gives `codes[2]`, which is `bar3D`, while 0 and 18 both give `bar`. The subtraction can't
    // overflow, since it runs only once `number` has reached `first`, which is 0 or more in these
    // tables.
    Code operator()(int number) const {
        return number >= first && number - first < int(Count) ? codes[size_t(number - first)] : otherwise;
    }
};

using Type = BGRGraphType;
// The position in the list is the number in the statement less 1, so a new type can only be added
// at the end, with the count raised.
constexpr Numbering<Type, 17> kTypes = {1,
                                        {Type::area, Type::bar, Type::bar3D, Type::solidBar, Type::stackedBar,
                                         Type::solidStackedBar, Type::column, Type::column3D, Type::solidColumn,
                                         Type::stackedColumn, Type::solidStackedColumn, Type::line, Type::pie,
                                         Type::scatter, Type::area3D, Type::line3D, Type::pie3D},
                                        Type::bar};
using Line = BGRLineStyle;
// Counts from 0, so 0 means no line here, whereas 1 means no tick in `kTicks`.
constexpr Numbering<Line, 6> kLines = {
    0, {Line::none, Line::solid, Line::dash, Line::dot, Line::dashDot, Line::dashDotDot}, Line::solid};
constexpr Numbering<BGRTick, 4> kTicks = {
    1, {BGRTick::none, BGRTick::inside, BGRTick::outside, BGRTick::straddle}, BGRTick::outside};
// Starts at 2, because 1 means linear like any number that is not listed.
constexpr Numbering<BGRScale, 2> kScales = {2, {BGRScale::log10, BGRScale::logE}, BGRScale::linear};
constexpr Numbering<BGRValueKind, 3> kValueKinds = {
    2, {BGRValueKind::cumulative, BGRValueKind::percentage, BGRValueKind::cumulativePercentage}, BGRValueKind::actual};
// The further values 3 to 5 of `RFCategorySort` fall outside and give `unsorted`, so the chart is
// not told to sort for them.
constexpr Numbering<BGRSort, 2> kSorts = {1, {BGRSort::ascending, BGRSort::descending}, BGRSort::unsorted};
constexpr Numbering<BGRAlignment, 2> kAlignments = {1, {BGRAlignment::right, BGRAlignment::centre}, BGRAlignment::left};
using Place = BGRLegendPlace;
constexpr Numbering<Place, 4> kLegendPlaces = {0, {Place::none, Place::left, Place::right, Place::top}, Place::bottom};

bool hasExpressions(const RFProperty& list) {
    return list && !list->elements.empty();
}

// The block that the slices of a pie are labelled by: its own counts only with a colour.
const RFGraphDisp& pieBlockOf(const RFGraphGob& object, const BGRGRAPH& graph) {
    const bool hasOwn = graph.baseType() == BGRBaseType::pie && (object.pieText.textColor || object.pieText.backColor);
    return hasOwn ? object.pieText : object.legendText;
}

// The texts that take their looks from the object, with the blocks that say how.
std::vector<std::pair<BGRText, const RFGraphDisp*>> blocksOf(const RFGraphGob& object, const BGRGRAPH& graph) {
    std::vector<std::pair<BGRText, const RFGraphDisp*>> blocks = {{BGRText::title, &object.titleText},
                                                                  {BGRText::legend, &object.legendText},
                                                                  {BGRText::pieLabels, &pieBlockOf(object, graph)}};
    auto add = [&](BGRAxisKind kind, const RFProperty& list, const RFGraphAxis& axis) {
        if (hasExpressions(list))
            blocks.emplace_back(zivLabelsOf(kind), &axis.labelsText);
        // In 3D the series axis has a title even without a series list; its labels still need the
        // list.
        if (hasExpressions(list) || (kind == BGRAxisKind::series && graph.is3D))
            blocks.emplace_back(zivTitleOf(kind), &axis.titleText);
    };
    add(BGRAxisKind::series, object.series, object.seriesAxis);
    add(BGRAxisKind::category, object.category, object.categoryAxis);
    add(BGRAxisKind::value, object.values, object.valueAxis);
    return blocks;
}

// Holds references only and lives for a single `apply`. All properties are evaluated for the same
// row.
class Settings {
public:
    Settings(RFInstance& instance, int row, const RFGraphGob& object, BGRGRAPH& graph)
        : m_instance(instance), m_row(row), m_object(object), m_graph(graph) {}

    void apply(const RFChartData& data) {
        // Has to come first: `blocksOf` asks for the chart type, and `applyText` compares with the
        // background colour set here.
        applyLooks();
        if (hasExpressions(m_object.series)) {
            applyAxis(m_object.seriesAxis, m_graph.seriesAxis, RFValueType::string);
            m_graph.SetSeriesSort(kSorts(integer(m_object.seriesSort)));
        }
        if (hasExpressions(m_object.category)) {
            applyAxis(m_object.categoryAxis, m_graph.categoryAxis, data.categoryType);
            m_graph.categories.SetSort(kSorts(integer(m_object.categorySort)));
            m_graph.readsDown = data.readsDown;
        }
        if (hasExpressions(m_object.values))
            applyAxis(m_object.valueAxis, m_graph.valueAxis, data.valueType);
        for (const auto& [text, block] : blocksOf(m_object, m_graph))
            applyText(text, *block);
        // Runs after the blocks because `pieBlockOf` may have chosen the legend's block there. For
        // a 3D pie the expression of `pieText` counts even when that block has no colours.
        if (m_graph.graphType() == BGRGraphType::pie3D && m_object.pieText.displayExpression)
            m_graph.pieText.expression = text(m_object.pieText.displayExpression);
        // Follows all steps that may set an expression, so that those from the object are already
        // in place.
        m_graph.EnsureDefaultExpressions();
        m_graph.markChanged();
    }

private:
    int32_t integer(const RFProperty& property) const { return rfInstanceEvalInteger(m_instance, m_row, property); }
    std::u16string text(const RFProperty& property) const {
        return std::u16string(rfInstanceEvalStringProperty(m_instance, m_row, property));
    }
    // Empty both when the property is left out and when it evaluates to null; callers that must
    // tell these apart test the property themselves.
    std::optional<double> number(const RFProperty& property) const {
        const double value = property ? rfInstanceEvalNumberProperty(m_instance, m_row, property) : kNullNumber;
        return value == kNullNumber ? std::nullopt : std::optional(value);
    }
    uint32_t color(const RFProperty& property) const { return rfResolveColor(uint32_t(integer(property))); }
    uint32_t ground(const RFProperty& property, uint32_t whenLeftOut = kTransparentColor) const {
        if (!property)
            return whenLeftOut;
        const auto stored = uint32_t(integer(property));
        // A colour with the transparent flag is kept as stored and not sent through
        // `rfResolveColor`.
        return stored & kTransparentColor ? stored : rfResolveColor(stored);
    }

    // What the statement leaves out stays as the chart has it.
    template <typename Setting, typename Convert = std::identity>
    void take(Setting& setting, const RFProperty& property, Convert convert = {}) const {
        // The conversion comes before the cast, so a table can supply an enum. Without a table the
        // integer is cast directly, and for a `bool` anything but 0 is true.
        if (property)
            setting = Setting(convert(integer(property)));
    }

    void applyLooks() {
        m_graph.SetGraphType(rfGraphTypeOf(m_instance, m_row, m_object));
        m_graph.border = 0; // the report draws it
        m_graph.isOnPaper = !m_object.backColor;
        m_graph.colors = {color(m_object.color), ground(m_object.backColor), ground(m_object.shadeColor, kBlack)};
        // Pairs each property with its setter. Only given properties reach their setter, so the
        // others keep the chart's value.
        const std::pair<const RFProperty&, int (BGRGRAPH::*)(int)> view[] = {
            {m_object.perspective, &BGRGRAPH::SetPerspective},
            {m_object.rotation, &BGRGRAPH::SetRotation},
            {m_object.depth, &BGRGRAPH::SetDepth},
            {m_object.elevation, &BGRGRAPH::SetElevation},
            {m_object.spacing, &BGRGRAPH::SetGap},
            {m_object.overlapPercent, &BGRGRAPH::SetOverlap}};
        for (const auto& [property, set] : view)
            if (property)
                (m_graph.*set)(integer(property));
        if (m_object.title)
            m_graph.title = text(m_object.title);
        // Unlike the settings around them, this one and the next are always written: left out or
        // null turns them off.
        m_graph.nullDataPlotOption = number(m_object.plotNullData).value_or(0) != 0;
        m_graph.new3DRendering = number(m_object.render3D).value_or(0) != 0;
        take(m_graph.legend.position, m_object.legend, kLegendPlaces);
    }

    void applyAxis(const RFGraphAxis& given, BGRAXIS& axis, RFValueType type) {
        // Must precede `applyLimits`, which asks the axis for its data type.
        m_graph.SetDataType(axis.kind, type);
        if (given.label)
            axis.title = text(given.label);
        take(axis.labelEveryN, given.displayEveryNLabels);
        take(axis.autoScale, given.autoScale);
        applyLimits(given, axis);
        take(axis.majorDivisions, given.majorDivisions);
        take(axis.minorDivisions, given.minorDivisions);
        if (given.roundTo)
            axis.roundTo = number(given.roundTo).value_or(0);
        // The check relies on the units standing in order from `years` to `microseconds`; a number
        // outside that range becomes `automatic`.
        if (const auto unit = BGRUnit(integer(given.roundToUnit)); given.roundToUnit)
            axis.SetRoundToUnit(unit >= BGRUnit::years && unit <= BGRUnit::microseconds ? unit : BGRUnit::automatic);
        take(axis.scale, given.scaleType, kScales);
        take(axis.valueKind, given.scaleValue, kValueKinds);
        take(axis.frame, given.frame, kLines);
        take(axis.primaryLine, given.primaryLine, kLines);
        take(axis.secondaryLine, given.secondaryLine, kLines);
        take(axis.originLine, given.originLine, kLines);
        take(axis.dropLines, given.dropLines, kLines);
        take(axis.majorGridLine, given.majorGridLine, kLines);
        take(axis.minorGridLine, given.minorGridLine, kLines);
        take(axis.majorTick, given.majorTic, kTicks);
        take(axis.minorTick, given.minorTic, kTicks);
        take(axis.shadeBackEdge, given.shadeBackEdge);
    }

    void applyLimits(const RFGraphAxis& given, BGRAXIS& axis) const {
        const std::optional<double> lowest = number(given.minimumValue), highest = number(given.maximumValue);
        // When both limits are given, a null one counts as 0: null and 50 give 0 to 50. When only
        // one is given and it is null, the axis keeps its limits.
        if (given.minimumValue && given.maximumValue)
            axis.SetMinMaxValue(lowest.value_or(0), highest.value_or(0));
        else if (lowest || highest)
            lowest ? axis.SetMinValue(*lowest) : axis.SetMaxValue(*highest);

        const RFDateTime first = rfInstanceEvalDateTimeProperty(m_instance, m_row, given.minimumDateTime);
        const RFDateTime last = rfInstanceEvalDateTimeProperty(m_instance, m_row, given.maximumDateTime);
        // On a time axis only the time of day of a limit is compared with the values, so its date
        // is dropped.
        auto onAxis = [&](const RFDateTime& limit) {
            return axis.dataType() == RFValueType::time ? limit.timeOnly() : limit;
        };
        // A limit counts only if it has a date. Two are set in one call, a single one leaves the
        // other end alone.
        if (first.hasDate() && last.hasDate())
            axis.SetMinMaxDateTime(onAxis(first), onAxis(last));
        else if (first.hasDate() || last.hasDate())
            first.hasDate() ? axis.SetMinDateTime(onAxis(first)) : axis.SetMaxDateTime(onAxis(last));
    }

    void applyText(BGRText which, const RFGraphDisp& block) const {
        QMCPPDISPLAYDEF& look = *m_graph.GetDisplayDef(which);
        // Texts that have no colour are black, but black on black could not be read.
        const CVColor letters = RFChartColors::ofSystem().letters;
        const bool isOnBlack = !block.backColor && m_graph.colors.background == kBlack && letters == kBlack;
        // The block's own text colour wins in every case. White is chosen only if the block has
        // neither colour and both the chart's background and the system's letters are black.
        look.colors.color = block.textColor ? color(block.textColor) : isOnBlack ? kWhite : letters;
        look.colors.background = ground(block.backColor);
        // Without an `autosize` property, a text is sized automatically unless its font has a
        // height.
        look.isAutoSized = block.autosize ? integer(block.autosize) != 0 : !block.font.height;
        take(look.alignment, block.alignment, kAlignments);
        // The chart's font is set aside while the described one takes its place, so that weight
        // and escapement can be put back below where the object doesn't give them.
        const CVFontSpec own = std::exchange(look.font, rfDescribeFont(m_instance, m_row, block.font));
        look.font.exactSize = 0; // charts scale their fonts by the height
        if (look.font.face.empty())
            look.font.face = zivGetDefaultFont().face;
        if (!block.font.weight)
            look.font.weight = own.weight;
        if (!block.font.escapement)
            look.font.escapement = own.escapement;
        take(look.fontOrientation, block.font.orientation);
        look.keepDisplayFormat(text(block.format));
        if (block.displayExpression)
            look.expression = text(block.displayExpression);
    }

    RFInstance& m_instance;
    const int m_row;
    const RFGraphGob& m_object;
    BGRGRAPH& m_graph;
};

} // namespace

// Left-out numbering has no special path: whatever the evaluation gives outside 1 to 17 becomes
// `bar`.
BGRGraphType rfGraphTypeOf(RFInstance& instance, int row, const RFGraphGob& object) {
    return kTypes(rfInstanceEvalInteger(instance, row, object.graphType));
}

void rfGraphGobApplySettings(RFInstance& instance, int row, const RFGraphGob& object, const RFChartData& data,
                             BGRGRAPH& graph) {
    Settings(instance, row, object, graph).apply(data);
}

// Touches nothing but the heights, so other changes to the looks survive. Uses the same choice of
// blocks as `rfGraphGobApplySettings`, and therefore needs a chart whose type is already set.
void rfGraphGobApplyFontHeights(RFInstance& instance, int row, const RFGraphGob& object, BGRGRAPH& graph) {
    for (const auto& [text, block] : blocksOf(object, graph))
        graph.GetDisplayDef(text)->font.height = rfDescribeFont(instance, row, block->font).height;
    graph.markChanged();
}

// Asks the system on each call. To exchange colours later, the caller has to keep the earlier
// result.
RFChartColors RFChartColors::ofSystem() {
    return {GetSysColor(CVSystemColor::windowText), GetSysColor(CVSystemColor::window)};
}

// Colours are matched by value, so one that differs from the earlier system colour stays, such as
// white letters chosen when the system's were black.
void rfGraphGobExchangeColors(const RFChartColors& before, const RFChartColors& now, BGRGRAPH& graph) {
    if (graph.colors.background == before.ground)
        graph.colors.background = now.ground;
    for (const BGRText text : kGraphTexts)
        if (uint32_t& color = graph.GetDisplayDef(text)->colors.color; color == before.letters)
            color = now.letters;
    graph.markChanged();
}

// Bars are half as deep as they are wide, so that those at the back still end near the scale. Without a legend, the
// names of the series need more room at the depth.
static int depthOfBars(const BGRGRAPH& graph, int roomForNames) {
    constexpr int kLeast = 5, kWhole = 100; // percent
    if (zivLegendEntryCount(graph) == 0)
        return roomForNames;
    const int series = graph.GetSeriesCount();
    // One slot for each bar plus a gap between bars and at both ends. With 3 series and a gap of 1
    // that is 3 + 4 = 7 slots; at a bar width of 10 the depth is 7 * 10 / 2 = 35.
    const double slots = series + (series + 1) * graph.gap;
    // `roomForNames` must not be below `kLeast`, or the clamp is undefined; the caller passes at
    // least 20.
    return std::clamp(int(slots * BGRBarGeometry(graph).zivBarWidth(kWhole) / 2), kLeast, roomForNames);
}

// Each series is seen over or between those before it.
void rfGraphGobGiveUsualView(const RFGraphGob& object, BGRGRAPH& graph) {
    // Flat charts are left as they are. Otherwise each value is filled in only where the object
    // has no property for it, so this belongs after the settings.
    if (!graph.is3D)
        return;
    if (graph.baseType() == BGRBaseType::pie) { // lies level
        if (!object.elevation && !object.rotation)
            graph.SetRotation(0);
        return;
    }
    // `depthOfSeries` is the depth for each series, and `mostDepth` limits their sum.
    struct {
        int elevation, rotation, depthOfSeries, mostDepth;
    } constexpr kLying = {2, -25, 12, 36}, kStanding = {28, -12, 27, 80}, kAreas = {35, -15, 32, 130};
    constexpr int kLeastDepth = 20;
    const bool isLying = graph.baseType() == BGRBaseType::bar;
    const auto& view = isLying ? kLying : graph.baseType() == BGRBaseType::area ? kAreas : kStanding;
    // One given angle is enough to clear this, even though the other is still filled in from the
    // table.
    graph.standsUpright = !object.elevation && !object.rotation;
    if (!object.elevation)
        graph.SetElevation(view.elevation);
    if (!object.rotation)
        graph.SetRotation(view.rotation);
    if (!object.depth) {
        // Four series of lying bars would need 48 and get 36, a single one would need 12 and gets
        // 20, and two series of columns get 54.
        const int depth = std::clamp(view.depthOfSeries * graph.GetSeriesCount(), kLeastDepth, view.mostDepth);
        graph.SetDepth(graph.hasBarsBesideEachOther() ? depthOfBars(graph, depth) : depth);
    }
    if (!object.perspective)
        graph.SetPerspective(1);
    // The names of the series stand beside each other there.
    constexpr int kFalling = 3150;
    // Changes the font in place, and only when its escapement is still 0, so a direction set
    // before is kept.
    if (int& turn = graph.seriesAxis.labelText.font.escapement; isLying && graph.standsUpright && turn == 0)
        turn = kFalling;
}
