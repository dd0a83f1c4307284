// Whatever comes as a file of points: a chart takes its rows or refuses them, and can be saved and drawn afterwards.
#include "include/rowframe/graph.h"
#include "platform/files.h"

#include <cstdlib>
#include <fstream>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const CVTempFile file;
    std::ofstream(file.path(), std::ios::binary).write(reinterpret_cast<const char*>(data), std::streamsize(size));
    std::u16string name = file.name();
    const RFGraph graph = ZIV_CreateGraph(nullptr, nullptr, 0, 80, 60);
    ZIV_SetGraphType(graph, size % 7 == 0 ? ZIV_SCATTER : ZIV_COLUMN);
    ZIV_SetCategoryDataType(graph, size % 2 ? ZIV_TEXTS : int32_t(size % 5 + 1));
    int imported = 0;
    for (const int format : {RF_IMPORT_TABS, RF_IMPORT_CSV, RF_IMPORT_DBASE, RF_IMPORT_XML}) {
        RFImportRequest request = {name.data(), int16_t(format | RF_IMPORT_FILE), int32_t(size % 3)};
        const int result = ZIV_Import(graph, &request);
        imported += result > 0;
    }
    if ((imported > 0 && ZIV_GetSeriesCount(graph) == 0) || ZIV_SaveAs(graph, u"/dev/null", 3, 0, RF_UTF8) != 1 ||
        ZIV_UpdateGraph(graph, nullptr) != 0)
        std::abort();
    ZIV_DestroyGraph(graph);
    return 0;
}
