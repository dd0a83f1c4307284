// The keywords of the `graph(` statement, in the order in which they are written.
#include "rf/engine/objects/common_attributes.h"
#include "rf/graph/report/graph_object.h"

namespace {

using Graph = RFGraphGob;
using Axis = RFGraphAxis;

// The smallest int32_t, since 0 is a value that an author may well write, for a rotation for
// instance.
constexpr int32_t kNoNumber = INT32_MIN; // no number is the usual one: the chart decides when there is none

constexpr RFAttribute kSizeToDisplay[] = {
    flag<&RFGob::flags>(u"sizetodisplay", RFObjectFlag::sizeToDisplay).refreshes(RFModifyEffect::repaint)};

constexpr RFAttribute kHead[] = {
    property<&Graph::graphType>(u"graphtype").otherwise(2),
    property<&Graph::title>(u"title", RFExprKind::text),
};

constexpr RFAttribute kLooks[] = {
    property<&Graph::backColor>(u"backcolor").otherwise(kNoNumber),
    property<&Graph::border>(u"border").refreshes(RFModifyEffect::horizontalExtent),
    property<&Graph::color>(u"color"),
    property<&Graph::depth>(u"depth").otherwise(kNoNumber),
    property<&Graph::elevation>(u"elevation").otherwise(kNoNumber),
    property<&Graph::legend>(u"legend").otherwise(4),
};

// render3d and new3drendering lead to the same member, and the second is marked as unwritten, so
// that written text holds only the first. The lists keep their expressions as elements, which
// collectFields and rfSortChartAsRows in graph_object.cpp go through one by one. series.sort and
// category.sort belong to the graph itself, though the axis blocks use the same prefixes.
constexpr RFAttribute kViewAndData[] = {
    property<&Graph::overlapPercent>(u"overlappercent"),
    property<&Graph::perspective>(u"perspective").otherwise(kNoNumber),
    property<&Graph::rotation>(u"rotation").otherwise(kNoNumber),
    property<&Graph::shadeColor>(u"shadecolor"),
    property<&Graph::spacing>(u"spacing").otherwise(100),
    property<&Graph::plotNullData>(u"plotnulldata", RFExprKind::number),
    property<&Graph::render3D>(u"render3d", RFExprKind::number),
    property<&Graph::render3D>(u"new3drendering", RFExprKind::number).unwritten(),
    property<&Graph::series>(u"series", RFExprKind::list),
    property<&Graph::seriesSort>(u"series.sort"),
    property<&Graph::category>(u"category", RFExprKind::list),
    property<&Graph::categorySort>(u"category.sort"),
    property<&Graph::values>(u"values", RFExprKind::list),
};

// One block serves three axes: the table below puts "series.", "category." or "values." before
// each keyword, so that "label" after "values." is the label of valueAxis. A limit has two
// keywords, one for a number and one for a date and time. graph_image.cpp names these 23 keywords
// again, so a name that changes here must change there, too.
constexpr RFAttribute kAxis[] = {
    property<&Axis::autoScale>(u"autoscale").otherwise(1),
    property<&Axis::displayEveryNLabels>(u"displayeverynlabels"),
    property<&Axis::dropLines>(u"droplines"),
    property<&Axis::frame>(u"frame").otherwise(1),
    property<&Axis::label>(u"label", RFExprKind::text),
    property<&Axis::majorDivisions>(u"majordivisions"),
    property<&Axis::majorGridLine>(u"majorgridline"),
    property<&Axis::majorTic>(u"majortic").otherwise(3),
    property<&Axis::maximumValue>(u"maximumvalue", RFExprKind::number),
    property<&Axis::minimumValue>(u"minimumvalue", RFExprKind::number),
    property<&Axis::maximumDateTime>(u"maxvaldatetime", RFExprKind::datetime),
    property<&Axis::minimumDateTime>(u"minvaldatetime", RFExprKind::datetime),
    property<&Axis::minorDivisions>(u"minordivisions"),
    property<&Axis::minorGridLine>(u"minorgridline"),
    property<&Axis::minorTic>(u"minortic").otherwise(1),
    property<&Axis::originLine>(u"originline").otherwise(kNoNumber),
    property<&Axis::primaryLine>(u"primaryline").otherwise(1),
    property<&Axis::roundTo>(u"roundto", RFExprKind::number),
    property<&Axis::roundToUnit>(u"roundtounit"),
    property<&Axis::scaleType>(u"scaletype").otherwise(1),
    property<&Axis::scaleValue>(u"scalevalue").otherwise(1),
    property<&Axis::secondaryLine>(u"secondaryline"),
    property<&Axis::shadeBackEdge>(u"shadebackedge").otherwise(kNoNumber),
};

// A plain number and not an expression: Bind compares and replaces it directly. What a missing one
// means depends on the band, see usualRange, so it is always written.
constexpr RFAttribute kRange[] = {integer<&Graph::range>(u"range").alwaysWritten()};

// The description is what valuesInWords looks for before it turns to the chart. The role is a
// plain number, not an expression.
constexpr RFAttribute kAccessibility[] = {
    property<&RFAccessibility::description>(u"accessibledescription", RFExprKind::text),
    property<&RFAccessibility::name>(u"accessiblename", RFExprKind::text),
    integer<&RFAccessibility::role>(u"accessiblerole").notModifiable(),
};

constexpr RFAttribute kFocus[] = {
    yesNoFlag<&RFGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&Graph::tabSequence>(),
    enabled<&Graph::enabled>(),
};

// listPlace is apart from the order of writing: the title's text, at 7, is written before those of
// the category axis, at 1 and 2. Each place from 1 to 10 is used once, and 0 by four blocks.
template <auto Block>
RFAttributeSection text(std::u16string_view prefix, int listPlace) {
    return group<Block>(rfGraphDispAttributes(), prefix).listedAt(listPlace);
}

// Two steps lead to such a text, from the graph to the axis and on to the block in it, which the
// single member pointer of group cannot express. Both are template arguments, so the lambda
// captures nothing. The cast needs an object that is a graph.
template <auto Member, auto Block>
RFAttributeSection axisText(std::u16string_view prefix, int listPlace) {
    return {rfGraphDispAttributes(),
            [](RFObject& object) -> void* { return &(static_cast<Graph&>(object).*Member.*Block); }, prefix, listPlace};
}

} // namespace

// Settings that a graph lacks are up to its chart, so no usual values are written for them.
void RFGraphGob::WriteSyntax(RFSyntaxWriter& writer) const {
    // The flag is off for the base class's part alone; its old value is put back for whatever the
    // caller writes next.
    const bool writesWhatCounts = std::exchange(writer.writesWhatCounts, false);
    RFAddedGob::WriteSyntax(writer);
    writer.writesWhatCounts = writesWhatCounts;
}

const RFAttributeTable& RFGraphGob::attributes() const {
    // Made on the first call and shared by all graphs, as the entries hold members and not
    // addresses in one object. Mind the names: "dispattr." after an axis leads to labelsText, but
    // "labeldispattr." to titleText, so "values.labeldispattr.alignment" ends in
    // valueAxis.titleText.
    static const RFAttributeTable table =
        rfObjectAttributes({}, {
                                   own(kSizeToDisplay),
                                   group<&Graph::tooltip>(rfTooltipAttributes()).listedAt(10),
                                   own(rfBoxAttributes()),
                                   own(kHead),
                                   text<&Graph::titleText>(u"title.dispattr.", 7),
                                   text<&Graph::pieText>(u"pie.dispattr.", 9),
                                   own(kLooks),
                                   text<&Graph::legendText>(u"legend.dispattr.", 8),
                                   own(kViewAndData),
                                   group<&Graph::seriesAxis>(kAxis, u"series.").listedAt(0),
                                   axisText<&Graph::seriesAxis, &Axis::labelsText>(u"series.dispattr.", 5),
                                   axisText<&Graph::seriesAxis, &Axis::titleText>(u"series.labeldispattr.", 6),
                                   group<&Graph::categoryAxis>(kAxis, u"category.").listedAt(0),
                                   axisText<&Graph::categoryAxis, &Axis::labelsText>(u"category.dispattr.", 1),
                                   axisText<&Graph::categoryAxis, &Axis::titleText>(u"category.labeldispattr.", 2),
                                   group<&Graph::valueAxis>(kAxis, u"values.").listedAt(0),
                                   axisText<&Graph::valueAxis, &Axis::labelsText>(u"values.dispattr.", 3),
                                   axisText<&Graph::valueAxis, &Axis::titleText>(u"values.labeldispattr.", 4),
                                   own(kRange),
                                   group<&Graph::accessibility>(kAccessibility).listedAt(0),
                                   own(kFocus),
                               });
    return table;
}
