// Exported functions: making, showing and ending charts, and what lies under a click.
#include "platform/draw/painter_device.h"
#include "rf/api/assembly.h"
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/report/messages.h"
#include "rf/graph/bridge/chart_bridge.h"
#include "rf/graph/bridge/chart_module.h"
#include "rf/graph/model/anchor.h"
#include "rf/graph/model/host_records.h"
#include "rf/graph/report/chart_rows.h"
#include "rf/graph/report/graph_object.h"
#include "rf/graph/report/graph_pdf.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <cstring>

namespace {

// Gathers what a chart needs from its surroundings. The function for finding a window's report is
// passed as a pointer, so the chart can call it through its home.
BGRHome homeOf(void* host, RFWindow window) {
    return {.extensions = &rfExtensions(),
            .host = static_cast<VmContext*>(host),
            .window = window,
            .reportOfWindow = rfControlReport};
}

// The chart is registered before the host sees a handle, so later calls can find it by that
// handle. If making it throws a std::exception, the reason is noted, the host gets null and
// nothing is registered.
template <typename Make>
RFGraph makeGraph(Make make) noexcept {
    try {
        const RFExportedCall call;
        return hostHandleOf(zivRegisterGraph(make()));
    } catch (const std::exception&) {
        rfNoteException();
        return nullptr;
    }
}

// Shared by both ways of drawing; the template argument names the method of the chart that does
// it.
template <auto Draw>
int32_t show(RFGraph graph, const RFCanvas* canvas, int32_t x, int32_t y, int32_t width, int32_t height) {
    // Positions and sizes must fit into 16 bits, from -32768 to 32767. A width of 40000, for
    // example, is refused.
    auto isSane = [](int32_t pixels) { return pixels >= INT16_MIN && pixels <= INT16_MAX; };
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // The canvas must be tested first, because the device below reads its fields.
        if (!rfIsCanvas(canvas) || !std::ranges::all_of(std::array{x, y, width, height}, isSane))
            return zivRefuse(u"There is nothing to draw on, or the place lies far off.");
        CVPictureDevice device(canvas->pixels, {canvas->width, canvas->height}, canvas->bytes_per_line);
        return (chart.*Draw)(device, CVRect::at(x, y, width, height));
    });
}

// The host's variable is set to 0 when there is no anchor, so it never keeps an old window.
// Without a place for the window the anchor isn't even asked for.
int32_t giveAnchor(BGRAnchor& anchor, BGRText columnsFor, RFWindow* window) {
    const bool isThere = window && anchor.GetExpressionAnchor(columnsFor);
    give(window, isThere ? windowOf(anchor) : 0);
    return isThere ? kGraphDone : zivRefuse(window ? u"The chart has no report for its expressions." : kNoPlace);
}

// Works row by row and collects neighbouring pixels inside the polygon into runs, each inverted as
// a rectangle one pixel high. No pixel is inverted twice in one call, since that would undo it.
// The offset moves the corners to their place on the device.
void invertPolygon(CVDevice& device, const std::vector<CVPoint>& corners, CVPoint offset) {
    const CVRect seen = device.clipBounds();
    for (int y = seen.top; y < seen.bottom; y++) {
        int start = seen.left;
        // The loop goes one step past the last pixel, so that a run reaching the right edge is
        // still drawn. With pixels 3 to 5 inside, start is 3 when x arrives at 6, and the
        // rectangle from 3 to 6 is inverted.
        for (int x = seen.left; x <= seen.right; x++) {
            if (x < seen.right && zivPolygonContains(corners, {x - offset.x, y - offset.y}))
                continue;
            if (start < x)
                device.invertRect({start, y, x, y + 1});
            start = x + 1;
        }
    }
}

} // namespace

RFWindow windowOf(BGRAnchor& anchor) {
    RFInstance* instance = anchor.GetExpressionAnchor();
    if (!instance)
        return 0;
    // Both settings are made each time before the window is handed out. The report is marked as a
    // data store, and the anchor learns which function ends such a report.
    instance->isDataStore = true;
    anchor.destroyReport = rfDestroyReport;
    return rfNestedWindow(instance);
}

// There is nothing to set up, so the answer is 1 whatever the host passes.
int32_t ZIV_Init(void*) {
    const RFExportedCall call;
    return 1;
}

int32_t ZIV_ForceNoCoprocessor() {
    const RFExportedCall call;
    return 0;
}

RFGraph ZIV_CreateGraph(void* host, void*, RFWindow window, int32_t width, int32_t height) {
    return makeGraph([&] {
        // The defaults are applied before the chart is registered, so no handle leads to a chart
        // without them.
        const auto chart = std::make_shared<BGRGRAPH>(homeOf(host, window), CVSize{width, height});
        chart->ApplyDefaults();
        return chart;
    });
}

// The window comes from the settings and not from a parameter, so they must be there before the
// home can be built.
RFGraph ZIV_ReCreateGraph(void* host, void*, const BGRGRAPHSETTINGS* settings) {
    return settings ? makeGraph([&] { return zivMakeGraph(homeOf(host, RFWindow(settings->window)), *settings); })
                    : rfRefuse(nullptr, u"There are no settings of a chart.");
}

// Without a new host the copy keeps the host of the original.
RFGraph ZIV_CopyGraph(RFGraph graph) {
    return ZIV_CopyGraphAcrossStorage(graph, nullptr, nullptr);
}

RFGraph ZIV_CopyGraphAcrossStorage(RFGraph graph, void* host, void*) {
    return withGraph<RFGraph>(graph, [&](BGRGRAPH& chart) {
        const auto copy = std::make_shared<BGRGRAPH>(chart);
        // Copying the chart also copies its home, so it is replaced before the copy is registered.
        copy->home = homeOf(host ? host : chart.home.host.given(), windowOf(chart));
        return hostHandleOf(zivRegisterGraph(copy));
    });
}

int32_t ZIV_DestroyGraph(RFGraph graph) {
    // Reasons noted earlier are kept, so a host that cleans up after a failure can still ask for
    // the cause of that failure.
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return zivDestroyGraph(handleOf(graph)) ? kGraphDone : rfRefuse(kGraphRefused, kNoGraph);
}

RFGraph ZIV_GetLastGraph() {
    const RFExportedCall call;
    return hostHandleOf(zivLastGraph());
}

int32_t ZIV_Reset(RFGraph graph, int32_t what) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.Reset(BGRReset(what)); });
}

int32_t ZIV_GetHWND(RFGraph graph, RFWindow* window) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return give(window, windowOf(chart)); });
}

int32_t ZIV_SetHWND(RFGraph graph, RFWindow window) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        chart.home.window = window;
        return kGraphDone;
    });
}

int32_t ZIV_CreateTestData(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        chart.createSampleData(BGRSampleData::test);
        return kGraphDone;
    });
}

int32_t ZIV_CreateSampleData(RFGraph graph, int32_t threeSeries) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        chart.createSampleData(threeSeries ? BGRSampleData::threeSeries : BGRSampleData::oneSeries);
        return kGraphDone;
    });
}

// Writes only a summary to the log. Mark 7 with three series of five points gives "Graph 7: 3
// series of 5 points".
int32_t ZIV_DumpStorage(RFGraph graph, int32_t mark) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        ShrLog(ShrLogSeverity::info, u"Graph " + ShrIntegerText(mark) + u": " + ShrIntegerText(chart.GetSeriesCount()) +
                                         u" series of " + ShrIntegerText(chart.GetPointCount()) + u" points");
        return kGraphDone;
    });
}

// Draws into the chart's cache; the canvas is ignored.
int32_t ZIV_UpdateGraph(RFGraph graph, const RFCanvas*) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.RenderToCache(); });
}

int32_t ZIV_ShowGraph(RFGraph graph, const RFCanvas* canvas, int32_t x, int32_t y, int32_t width, int32_t height) {
    return show<&BGRGRAPH::Draw>(graph, canvas, x, y, width, height);
}

// Only the second canvas is drawn on, and the first one is ignored.
int32_t ZIV_ShowGraphDirect(RFGraph graph, const RFCanvas*, const RFCanvas* canvas, int32_t x, int32_t y, int32_t width,
                            int32_t height) {
    return show<&BGRGRAPH::DrawDirect>(graph, canvas, x, y, width, height);
}

int32_t ZIV_Clipboard(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.CopyToClipboard(); });
}

void ZIV_ResetDirectXInstaller() {
    const RFExportedCall call;
    zivResetDirectXInstaller();
}

int32_t ZIV_GetClickedObject(RFGraph graph, const int32_t place[2], int32_t* kind, int32_t* series, int32_t* point) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        if (!place)
            return zivRefuse(u"There is no point.");
        BGRClickedObject clicked = chart.GetClickedObject({place[0], place[1]});
        // Only a click that found nothing finer than the graph itself is asked about again. The
        // second search gets the first result and may refine it.
        if (clicked.status == kGraphDone && clicked.kind == BGRObjectKind::graph)
            zivGetDirectXClickedObject(chart, {place[0], place[1]}, clicked);
        // The three values are written even if the status reports a failure, so the host has to
        // look at the status first.
        give(kind, clicked.kind);
        give(series, clicked.series);
        give(point, clicked.point);
        return clicked.status;
    });
}

int32_t ZIV_GetPainterObject(RFGraph graph, const int32_t place[2], int32_t* kind) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // Without a place the result carries only the refusal, and the kind is still written from
        // its default. This function gives the part that was hit, where ZIV_GetClickedObject gives
        // the kind.
        const BGRClickedObject clicked =
            place ? chart.GetClickedObject({place[0], place[1]}) : BGRClickedObject{kGraphRefused};
        give(kind, clicked.part);
        return clicked.status;
    });
}

int32_t ZIV_InvertPainterObject(RFGraph graph, RFWindow window, int32_t x, int32_t y, int32_t kind) {
    constexpr int32_t kNoPart = 12;
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // The number for no part counts as done without drawing, so a host can pass it on without
        // a test of its own.
        if (kind == kNoPart)
            return kGraphDone;
        const std::vector<CVPoint> outline = chart.painterOutline(BGRObjectKind(kind));
        RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
        if (outline.empty() || !control || !control->window())
            return zivRefuse(u"The chart has no such part, or there is no window.");
        // Inverting the same part at the same place a second time takes the mark away again.
        control->window()->draw([&](CVDevice& device) { invertPolygon(device, outline, {int16_t(x), int16_t(y)}); });
        return kGraphDone;
    });
}

const char16_t* ZIV_GetClickedObjectTypeName(int32_t kind) {
    const RFExportedCall call;
    constexpr int kParts = 12, kFirstOther = 50, kInvalid = 53;
    // The returned pointer must outlive the call, so the name is kept for each thread. The next
    // call on the same thread replaces it.
    thread_local std::u16string name;
    // The messages follow each other without the gap in the numbers: 0 to 11 stay, 50 to 52 become
    // 12 to 14, and whatever else is taken as 53 and becomes 15. So 51 gives message 13 and 20
    // gives message 15.
    const int other = kind >= kFirstOther && kind < kInvalid ? kind : kInvalid;
    name =
        rfLoadMessage(RFMessage::clickedPartNames + (kind >= 0 && kind < kParts ? kind : other - kFirstOther + kParts));
    return name.c_str();
}

int32_t ZIV_GetExpressionAnchor(RFGraph graph, RFWindow* anchor) {
    return withGraph(graph,
                     [&](BGRGRAPH& chart) { return giveAnchor(chart.anchor(), BGRAnchor::kAllColumns, anchor); });
}

int32_t ZIV_SetExpressionAnchor(RFGraph graph, RFWindow parent, RFWindow* anchor) {
    return ZIV_SetExpressionAnchorEx(graph, parent, anchor, 0);
}

int32_t ZIV_SetExpressionAnchorEx(RFGraph graph, RFWindow parent, RFWindow* anchor, int32_t text) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        const int32_t result = giveAnchor(chart.anchor(), BGRText(text), anchor);
        // The anchor now belongs to the parent, so the chart must no longer own it. The pointer
        // can be read here because giveAnchor succeeds only with a place for the window.
        if (result == kGraphDone) {
            chart.anchor().isOwned = false;
            rfWindowGetRowframeCtrl(*anchor)->setParent(parent);
        }
        return result;
    });
}

int32_t ZIV_ReleaseExpressionAnchor(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // Gives the ownership back to the chart after ZIV_SetExpressionAnchorEx took it away. The
        // parent of the window is not changed here.
        chart.anchor().isOwned = true;
        return kGraphDone;
    });
}

int32_t ZIV_DestroyExpressionAnchor(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.anchor().DestroyExpressionAnchor(); });
}

int32_t ZIV_GetExpressionComputeColumnNumber(RFGraph graph, int32_t text) {
    return withGraph(graph,
                     [&](BGRGRAPH& chart) { return chart.anchor().GetExpressionComputeColumnNumber(BGRText(text)); });
}

int32_t rfGraphSortCmp(RFGraphSortContext* context, int32_t row, int32_t otherRow) {
    return rfWithReport<int32_t>(context ? context->report : nullptr, 0, [&](RFRowframe& report) {
        const RFGraphGob* object = rfFindGraphObject(report, rfHostText(context->graph));
        // An unknown graph or a row outside the report counts as equal, and series_changed then
        // keeps its old value.
        if (!object || std::min(row, otherRow) < 1 || std::max(row, otherRow) > report.RowCount())
            return 0;
        // The host counts rows from 1 and the comparison from 0, so rows 1 and 3 are compared as 0
        // and 2.
        const RFGraphRowOrder found =
            rfGraphCompareRows(report.instance, *object, context->series_index, row - 1, otherRow - 1);
        context->series_changed = found.seriesDiffers;
        return found.order;
    });
}

int32_t rfGraphSaveAsPdf(RFInstance* instance, const char16_t* graph, const char16_t* file) {
    return rfWithReport<int32_t>(instance, RF_FAILED, [&](RFRowframe& report) -> int {
        const ShrReasonScope call;
        // Success is 1 here, not the 0 with which the row-passing exports answer.
        if (rfSaveGraphAsPdf(report, rfHostText(graph), rfHostText(file)))
            return 1;
        call.explain(u"There is no such graph.");
        return RF_FAILED;
    });
}
