/*
 * Makes the chart of a graph object when somebody asks for it, and keeps it until its rows, fields
 * or settings change. Bind sets up the Chart that holds the handle and hears of changed rows.
 * Paint, ensureGraph and the spoken description all go through BuildGraph, which decides whether
 * the chart at hand still holds; if not, build fills it, gives it colours and tells the host.
 * Colours and the switch for sample data are states of the outermost report, which nested ones
 * look up there. Host code may run during the event and during drawing, so both are done under
 * Busy.
 */
#include "rf/graph/report/graph_object.h"

#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/report/above/row_digest.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_files.h"
#include "rf/graph/render/category_places.h"
#include "rf/graph/render/draw_root.h"
#include "rf/graph/report/chart_rows.h"
#include "rf/graph/report/chart_settings.h"
#include "rf/graph/report/document_colors.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct SampleData {
    bool isOn = false;
};

// A report inside another one shows its rows when it has any.
bool wantsSamples(const RFInstance& instance) {
    // The outermost report shows samples even when it has rows of its own.
    return rfNestedOwner(instance).states.of<SampleData>().isOn &&
           (!instance.isNestedChild || instance.columns->primary.rowCount() == 0);
}

// A negative range means the page, 0 all rows, and n the group of level n around the row. With two
// groups, range 3 becomes min(3, 2) - 1 = 1, the inner level counted from 0; without groups the
// level is -1 and all rows are meant.
RFRowRange rowsOf(RFInstance& instance, int range, int row) {
    const int count = instance.columns->primary.rowCount();
    if (range < 0) {
        const RFRowRange page = instance.totals->rowsOfPage();
        return {std::max(page.first, 0), std::min(page.end, count)};
    }
    const int level = std::min(range, int(instance.report->groups.size())) - 1;
    // Without rows the clamp below would have an upper bound of -1, under its lower one.
    if (level < 0 || count == 0)
        return {0, count};
    RFTotals& totals = *instance.totals;
    totals.refreshGroups(RFTotals::GroupOrder::keep);
    return totals.group(level, totals.groupOfRow(level, std::clamp(row, 0, count - 1)));
}

// The expressions of the computed fields that an object names, and of those that they name.
using FieldExpressions = std::vector<std::pair<std::u16string, RFProperty>>;

// Null for a name that is missing or belongs to another kind of object; collectFields passes over
// null.
RFProperty fieldExpression(const RFRowframe& report, std::u16string_view name) {
    const RFGob* field = report.FindObjectByName(name);
    return field && field->kind == RFObjectKind::compute ? static_cast<const RFComputeGob*>(field)->expression
                                                         : nullptr;
}

void collectFields(const RFRowframe& report, const RFProperty& property, FieldExpressions& fields) {
    if (!property)
        return;
    for (const RFProperty& element : property->elements)
        collectFields(report, element, fields);
    // A name is recorded even if its field is missing, with null, so that a field made later under
    // that name counts as a change. Each name is taken once, which also ends the search when
    // fields name each other.
    if (property->tree)
        for (const std::u16string& name : rfExprCollectReferences(*property->tree).computedFields)
            if (std::ranges::count(fields, name, &FieldExpressions::value_type::first) == 0)
                fields.emplace_back(name, fieldExpression(report, name));
}

FieldExpressions fieldsOf(const RFRowframe& report, RFGob& object) {
    FieldExpressions fields;
    object.attributes().forEachProperty(
        object, [&](RFProperty& property, const RFAttribute&) { collectFields(report, property, fields); });
    // The list grows while it is walked, hence the index. The property is copied, as adding to the
    // vector may move its elements away from under a reference. If the graph names a, a names b
    // and b names a, the list becomes a, b and the loop ends.
    for (size_t i = 0; i < fields.size(); i++)
        collectFields(report, RFProperty(fields[i].second), fields);
    return fields;
}

void forEachGraph(RFRowframe& report, const std::function<void(RFGraphGob&)>& visit) {
    report.forEachObject([&](RFGob& object) {
        if (object.kind == RFObjectKind::graph)
            visit(static_cast<RFGraphGob&>(object));
    });
}

} // namespace

// The chart that the object has, and what it was made of.
struct RFGraphGob::Chart final : RFRowDigest {
    Chart(RFInstance& instance, const RFGraphGob& object) : instance(instance), object(object) {}

    // Does nothing while the chart is busy, since a caller further up is still working with it.
    // The handle is cleared before the graph is destroyed.
    void drop() {
        if (!isBusy)
            zivDestroyGraph(std::exchange(handle, BGRHandle::none));
    }

    // What hosts did to the chart lasts while items change that it does not show.
    void rowsChanged(const RFRowsEvent& event) override {
        // New rows bring new names, so the turns start again. A nested report leaves them alone,
        // as the whole document shares them.
        if (event.change == RFRowsChange::replaced && !instance.isNestedChild)
            instance.states.of<RFDocumentColors>().forget();
        // The chart stays only if one item changed, in a known column that the object does not
        // depend on. A column of 0 or less names none, so the chart goes.
        if (event.change != RFRowsChange::itemChanged || event.column <= 0 ||
            std::ranges::count(instance.report->dependencies.ofColumn(event.column), &object,
                               &RFDependentObject::object))
            drop();
    }

    // Row events do not tell of a changed computed field, so the expressions are compared with
    // those noted in build.
    bool fieldsAreUnchanged() const {
        return std::ranges::all_of(
            fields, [&](const auto& field) { return fieldExpression(*instance.report, field.first) == field.second; });
    }

    // The host may do anything while it is told of a chart or draws a part of it. The chart stays meanwhile.
    struct Busy {
        // chart is declared before was and so is set first, which the second initializer needs.
        // Busy may be nested: the inner one finds true and puts true back, so only the outermost
        // ends the state. The shared pointer keeps the Chart alive even if the object lets go of
        // it.
        explicit Busy(std::shared_ptr<Chart> busy) : chart(std::move(busy)), was(std::exchange(chart->isBusy, true)) {}
        ~Busy() { chart->isBusy = was; }
        const std::shared_ptr<Chart> chart;
        const bool was;
    };

    RFInstance& instance;
    const RFGraphGob& object;
    BGRHandle handle = BGRHandle::none;
    bool isBusy = false;
    RFRowRange rows;
    int row = 0;                    // that it was asked for
    uint32_t metricsGeneration = 0; // of its fonts
    RFChartColors systemColors;
    // As they were when the chart was last filled.
    FieldExpressions fields;
};

RFGraphGob::RFGraphGob() : RFAddedGob(RFObjectKind::graph) {}

RFGraphGob::~RFGraphGob() {
    reportEnded();
}

void RFGraphGob::reportEnded() {
    // Unlike drop, this does not wait for a busy chart, as the object or its report is going. The
    // destructor may call it a second time; the handle is none by then.
    if (m_chart)
        zivDestroyGraph(std::exchange(m_chart->handle, BGRHandle::none));
}

// In a group's band a chart means that group. Once it meant all rows there, unless it said otherwise.
static int16_t usualRange(RFCompileContext& context, const RFGraphGob& chart) {
    // An object without a band counts as one in the detail band, which means all rows. The header
    // of the first group has index 0 and gives range 1.
    const RFBandKind kind = chart.band ? chart.band->kind : RFBandKind::detail;
    if (kind != RFBandKind::groupHeader && kind != RFBandKind::groupTrailer)
        return 0;
    const auto group = int16_t(chart.band->index + 1);
    if (!context.isOfOlderRelease)
        return group;
    rfTellDoubt(context.instance, rfNameForAuthors(context.instance, chart) +
                                      u" draws all rows under each group, as in earlier releases. Write range=" +
                                      ShrIntegerText(group) + u" for those of the group.");
    return 0;
}

void RFGraphGob::Bind(RFCompileContext& context) {
    RFAddedGob::Bind(context);
    // Only a range that nobody wrote is replaced. The result stays in the object, so a later Bind
    // finds a number and leaves it.
    if (range == kOfBand)
        range = usualRange(context, *this);
    destroyGraphs();
    // A second Bind keeps the Chart, so that it is added to the row digests only once.
    if (m_chart)
        return;
    m_chart = std::make_shared<Chart>(context.instance, *this);
    context.instance.states.of<RFRowDigests>().add(m_chart);
}

void RFGraphGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // Whatever the attribute is, the chart goes and is made anew when next asked for.
    destroyGraphs();
    RFAddedGob::afterChange(context, attribute);
}

void RFGraphGob::destroyGraphs() {
    if (m_chart)
        m_chart->drop();
}

BGRHandle RFGraphGob::BuildGraph(RFInstance& instance, int row, CVSize size) {
    // A host that asks for the chart while it is told of it gets the one being worked on, instead
    // of starting another build inside the first.
    if (!m_chart || m_chart->isBusy)
        return m_chart ? m_chart->handle : BGRHandle::none;
    Chart& chart = *m_chart;
    const RFRowPass pass(*instance.columns); // neither rows nor objects go meanwhile
    const RFRowRange rows = rowsOf(instance, range, row);
    // For range 0 the rows need no comparison, because rowsChanged drops the chart when they
    // change. For a group or page the row counts as well as the bounds: expressions are evaluated
    // for it, so a chart made for row 0 is filled again for row 5 of the same group.
    const std::shared_ptr<BGRGRAPH> graph = zivFindGraph(chart.handle);
    // A report inside another one gets other rows for each of its places, and is not told.
    const bool isCurrent =
        graph && !instance.isNestedChild && chart.fieldsAreUnchanged() &&
        (range == 0 || (rows.first == chart.rows.first && rows.end == chart.rows.end && row == chart.row));
    // The generation is noted even if the chart is to be rebuilt. Inside the condition below, &&
    // would skip the exchange in that case.
    const bool hasCurrentFonts =
        std::exchange(chart.metricsGeneration, instance.metricsGeneration) == instance.metricsGeneration;
    if (isCurrent && !hasCurrentFonts)
        rfGraphGobApplyFontHeights(instance, row, *this, *graph);
    const RFChartColors now = RFChartColors::ofSystem(), before = std::exchange(chart.systemColors, now);
    if (isCurrent && before != now) // a window in the colours of the desktop, and paper
        rfGraphGobExchangeColors(before, now, *graph);
    if (!isCurrent) {
        // build reads the rows from here, so they are set first. Only charts of the first group
        // level are filled again in place; others get a new handle. The size counts just for a new
        // one.
        chart.rows = rows;
        build(instance, row, size, graph && range == 1);
    }
    return chart.handle;
}

// The groups of the first level take turns in one chart, of which the host hears once.
void RFGraphGob::build(RFInstance& instance, int row, CVSize size, bool reuses) {
    Chart& chart = *m_chart;
    if (!reuses) {
        chart.drop();
        const auto made = std::make_shared<BGRGRAPH>(
            BGRHome{.extensions = &instance.extensions, .host = instance.host, .instance = &instance}, size);
        RFInstance& owner = rfNestedOwner(instance);
        const bool isOnWebPage = RFWebPaging::of(owner) != nullptr; // which looks the same, whoever makes it
        made->palette = BGRPalette(isOnWebPage || owner.states.of<RFDocumentColors>().areCalm);
        made->ApplyDefaults();
        chart.handle = zivRegisterGraph(made);
    }
    // From here on host code may run. Busy keeps the handle and graph keeps the chart itself until
    // the end.
    const Chart::Busy busy(m_chart);
    const std::shared_ptr<BGRGRAPH> graph = zivFindGraph(chart.handle);
    chart.row = row;
    chart.fields = fieldsOf(*instance.report, *this);

    // With samples the chart is filled from an empty range, which still applies the settings, and
    // the sample data come after. Samples take no turns in the colours of the document.
    const bool showsSamples = wantsSamples(instance);
    fill(instance, row, *graph, showsSamples ? RFRowRange() : chart.rows);
    if (showsSamples)
        graph->createSampleData(series ? BGRSampleData::threeSeries : BGRSampleData::oneSeries);
    else
        giveColors(instance, row, *graph);
    RFDocumentColors& ofDocument = rfNestedOwner(instance).states.of<RFDocumentColors>();
    if (reuses)
        return ofDocument.giveThoseOfHost(*graph, thingsIn(*graph));
    // The colours are noted after giveColors and before the event; learn then takes any difference
    // for the work of the host. Noted later, nothing would differ.
    const std::vector<uint32_t> colors = RFDocumentColors::shownBy(*graph);
    instance.report->FireEvent(RFEventCode::graphMade, {std::u16string_view(std::u16string(name))});
    ofDocument.learn(*graph, thingsIn(*graph), colors);
}

void RFGraphGob::fill(RFInstance& instance, int row, BGRGRAPH& graph, RFRowRange rows) const {
    // A chart that is filled again still holds the former group. The settings need the data to
    // know what the axes hold, so they come before the data are moved away, and the view comes
    // last, as it needs a chart that has its data.
    graph.Reset(BGRReset::all);
    RFChartData data = rfGraphGobReadRows(instance, row, *this, rows);
    rfGraphGobApplySettings(instance, row, *this, data, graph);
    if (const std::u16string_view problem = rfGraphGobAddData(std::move(data), graph); !problem.empty())
        rfTellDoubt(instance, u"The graph " + name + u" is not complete: " + std::u16string(problem) + u".");
    rfGraphGobGiveUsualView(*this, graph);
}

// The expression that names what has a colour.
std::u16string RFGraphGob::thingsIn(const BGRGRAPH& graph) const {
    // The slices of a pie are categories, elsewhere the series have the colours.
    const RFProperty& things = graph.baseType() == BGRBaseType::pie ? category : series;
    return things ? things->source : u"";
}

// The first group may lack some of the series: they follow each other as in the whole report.
void RFGraphGob::giveColors(RFInstance& instance, int row, BGRGRAPH& graph) const {
    RFDocumentColors& colors = rfNestedOwner(instance).states.of<RFDocumentColors>();
    const std::u16string things = thingsIn(graph);
    // The copy is filled with all rows just to hand out turns in the order of the whole report,
    // and is then thrown away. If the report has North and South but the first group only South,
    // South still gets turn 2. give makes the expression known, so this happens once for each
    // until the colours are forgotten.
    if (range != 0 && !colors.knows(things)) {
        BGRGRAPH whole(graph);
        fill(instance, row, whole, {0, instance.columns->primary.rowCount()});
        colors.give(whole, things);
    }
    colors.give(graph, things);
}

bool RFGraphGob::hasGraph() const {
    return m_chart && zivFindGraph(m_chart->handle);
}

BGRHandle RFGraphGob::ensureGraph(RFInstance& instance) {
    // An existing chart is returned whatever group or page it shows, since the caller names no
    // row.
    if (hasGraph() && m_chart->fieldsAreUnchanged())
        return m_chart->handle;
    // The rows of a page are known only once the layout is up to date.
    if (range < 0 && instance.isLayoutStale)
        instance.report->Relayout(false);
    const RFRowPass pass(*instance.columns);
    return BuildGraph(instance, kFirstRow, {GetWidth(instance, kFirstRow), GetHeight(instance, kFirstRow)});
}

void RFGraphGob::Paint(RFInstance& instance, int row, CVDevice& device, const CVRect& place) {
    // While the chart is busy, as when a host repaints during the event, nothing is drawn.
    if (!m_chart || m_chart->isBusy)
        return;
    const std::shared_ptr<BGRGRAPH> graph = zivFindGraph(BuildGraph(instance, row, {place.width(), place.height()}));
    if (!graph)
        return;
    // Drawing may call the host, which must not lose the chart halfway.
    const Chart::Busy busy(m_chart);
    const bool isPicture = device.metrics().kind == CVDeviceKind::picture && !instance.units.isOnPaper();
    isPicture ? graph->Draw(device, place) : graph->DrawDirect(device, place);
    // The host may have ended the report during drawing, so this comes before the warnings use the
    // instance and the object.
    instance.stopIfEnded();
    // The warnings look at the scene that was just drawn and so have to follow the drawing.
    for (const BGRPlacedText& text : graph->drawRoot->scene().texts())
        rfWarnOfMissingCharacter(instance, *this, text.lettering->font().missingCharacter(text.shown.text));
    if (zivLeadsBackInTime(*graph))
        rfWarnOfDisorderedDates(instance, *this);
    for (const BGRAxisKind kind : {BGRAxisKind::category, BGRAxisKind::value})
        if (graph->drawRoot->cutsData(kind)) {
            // The limits name the range in the warning, such as "0 to 100"; one without a text is
            // left blank.
            const BGRAXIS& axis = *graph->GetAxis(kind);
            rfWarnOfCutChart(instance, *this,
                             axis.GetMinValueText().value_or(u"") + u" to " + axis.GetMaxValueText().value_or(u""));
        }
}

std::optional<ShrValueTable> RFGraphGob::shownTable(RFInstance& instance) {
    // A chart of a group or page holds only part of the rows, so only range 0 gives a table.
    const std::shared_ptr<BGRGRAPH> graph = range == 0 ? zivFindGraph(ensureGraph(instance)) : nullptr;
    return graph ? std::optional(zivShownTable(*graph)) : std::nullopt;
}

bool RFGraphGob::suitsAnyDesktop(uint32_t below) const {
    // A missing colour counts as one of the system. The designed value is used, as there is no row
    // to evaluate an expression for.
    const auto isOfSystem = [](const RFProperty& color) {
        return !color || rfIsSystemColor(uint32_t(rfDesignedValue(color)));
    };
    const RFGraphDisp* const texts[] = {&titleText,
                                        &legendText,
                                        &pieText,
                                        &seriesAxis.labelsText,
                                        &seriesAxis.titleText,
                                        &categoryAxis.labelsText,
                                        &categoryAxis.titleText,
                                        &valueAxis.labelsText,
                                        &valueAxis.titleText};
    // Without a background of its own the chart shows what is below it, so that colour decides
    // instead.
    return (backColor ? isOfSystem(backColor) : rfIsSystemColor(below)) &&
           std::ranges::all_of(texts, [&](const RFGraphDisp* text) {
               return isOfSystem(text->textColor) && isOfSystem(text->backColor);
           });
}

RFGraphGob* rfFindGraphObject(const RFRowframe& report, std::u16string_view name) {
    // The name is put in lower case first, so callers may write it in any case.
    RFGob* object = report.FindObjectByName(ShrLower(name));
    return object && object->kind == RFObjectKind::graph ? static_cast<RFGraphGob*>(object) : nullptr;
}

void rfSortChartAsRows(RFRowframe& report) {
    RFInstance& instance = report.instance;
    const RFGraphGob* const chart = rfFindGraphObject(report, u"gr_1");
    const std::vector<RFSortKey>& keys = instance.columns->owner().sortKeys;
    if (!chart || !chart->values || instance.presentation != RFPresentation::graph || keys.empty())
        return;
    const int column = rfExprPlainColumn(*keys[0].key->tree),
              sort = rfInstanceEvalInteger(instance, 0, chart->categorySort);
    const bool isInOrder = sort == int(BGRSort::ascending) || sort == int(BGRSort::descending);
    // The order of the rows can be carried over only if a value totals the very column they are
    // sorted by. With rows sorted by column 3, largest first, and a value that sums column 3, the
    // categories are sorted largest first, too. An ascending or descending category sort that is
    // already set stays.
    const bool isTotalled = std::ranges::any_of(chart->values->elements, [&](const RFProperty& value) {
        const RFExprReferences references = rfExprCollectReferences(*value->tree);
        return references.hasAggregate && std::ranges::count(references.columns, column) > 0;
    });
    if (column > 0 && isTotalled && !isInOrder)
        rfInstanceModify(instance, u"gr_1.category.sort=" +
                                       ShrIntegerText(keys[0].isDescending ? kLargestFirst : kSmallestFirst));
}

BGRHandle rfGetGraphByName(RFRowframe& report, std::u16string_view name) {
    RFGraphGob* wanted = report.instance.isNestedChild ? nullptr : rfFindGraphObject(report, name);
    if (!wanted)
        return BGRHandle::none;
    // A handle above the last one must be new. If the last was 7, getting 8 means that the chart
    // was made just now, and the other charts of the report are then made as well; getting 5 means
    // that it was there before.
    const BGRHandle last = zivLastGraph();
    const BGRHandle handle = wanted->ensureGraph(report.instance);
    if (handle > last) {
        // Each new chart is told to the host, so the objects must stay in place while the loop
        // goes through them.
        const RFRowPass pass(*report.instance.columns);
        forEachGraph(report, [&](RFGraphGob& object) {
            if (&object != wanted)
                object.ensureGraph(report.instance);
        });
    }
    return handle;
}

void rfDestroyAllGraphs(RFRowframe& report) {
    forEachGraph(report, &RFGraphGob::destroyGraphs);
}

void rfSetGraphSampleData(RFRowframe& report, bool isOn) {
    // Setting the same state again keeps the charts and what hosts did to them. Charts in nested
    // reports need no drop, as BuildGraph never takes those for current.
    if (std::exchange(report.instance.states.of<SampleData>().isOn, isOn) != isOn)
        rfDestroyAllGraphs(report);
}
