// Exported functions: the data of a chart to and from files.
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/graph/dialogs/file_dialogs.h"
#include "rf/output/import/import.h"
#include "rf/output/saveas/facade.h"

// Passes a host's request to save or import chart data on to the code that does the work. An empty
// file name leads to a dialog, unless the data goes to the clipboard or a quiet report forbids
// asking. A dialog without an answer ends as a refusal, and nothing is written.
int32_t ZIV_SaveAs(RFGraph graph, const char16_t* file, int32_t format, int32_t options, int32_t encoding) {
    return withGraph(graph, [&](BGRGRAPH& chart) -> int {
        std::optional request = BGRSaveRequest{std::u16string(rfHostText(file)), int16_t(format),
                                               (options & ZIV_WITH_HEADINGS) != 0, int16_t(encoding)};
        if (request->file.empty() && request->format != ZIV_TO_CLIPBOARD) {
            const bool mayAsk = !chart.home.instance || !chart.home.instance->isQuiet;
            request = mayAsk ? zivSaveGraphDataDialog(request->withHeadings) : std::nullopt;
        }
        if (!request)
            return rfRefuse(RF_FAILED, u"No file was chosen.");
        return rfWriteFile(request->file, [&] { return zivSaveData(chart, *request) ? 1 : RF_FAILED; });
    });
}

int32_t ZIV_Import(RFGraph graph, RFImportRequest* request) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // Made before the import starts, so that it spans the call whose negative result explain
        // then puts into words.
        const ShrReasonScope import;
        const int result = request ? zivImportData(chart, *request) : RF_IMPORT_BAD_REQUEST;
        if (result < 0)
            import.explain(rfImportProblem(result));
        return result;
    });
}
