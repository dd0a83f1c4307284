// Slots: the graphs of a report. What is inside a chart has an interface of its own.
#include "include/rowframe/graph.h"
#include "rf/api/slots/adapters.h"
#include "rf/graph/report/graph_object.h"

namespace RFExternalFunctions {

int32_t IsGraphCreated(RFInstance* instance, RFText name, int32_t* flag, int32_t* code) {
    return rfSlotAnswers(instance, code, [&](RFRowframe& report) -> int {
        const RFGraphGob* graph = rfFindGraphObject(report, rfHostText(name));
        if (graph)
            rfPut(flag, graph->hasGraph());
        return graph ? 0 : RF_UNKNOWN;
    });
}

int32_t BuildGraphs(RFInstance* instance) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        std::vector<std::u16string> names; // the host hears of each chart, and may change the report then
        report.forEachObject([&](const RFGob& object) {
            if (object.kind == RFObjectKind::graph)
                names.push_back(object.name);
        });
        for (const std::u16string& name : names)
            rfGetGraphByName(report, name);
    });
}

int32_t SetGraphSampleData(RFInstance* instance, int32_t isOn) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { rfSetGraphSampleData(report, isOn != 0); });
}

int32_t HasForegroundGraph(RFInstance* instance) {
    const RFRowframe* report = rfLiveReport(instance);
    return report && report->foreground && report->foreground->CountGobsOfKind(RFObjectKind::graph) > 0;
}

int32_t GetClickedGraphObject(RFInstance* instance, RFText name, int32_t x, int32_t y, int32_t* series, int32_t* point,
                              int32_t* kind) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const BGRHandle graph = rfGetGraphByName(report, rfHostText(name));
        const int32_t place[] = {x, y};
        if (graph == BGRHandle::none)
            rfPut(kind, RF_NO_GRAPH);
        else
            ZIV_GetClickedObject(RFGraph(graph), place, kind, series, point);
    });
}

} // namespace RFExternalFunctions
