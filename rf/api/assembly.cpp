#include "rf/api/assembly.h"

#include "rf/api/slots/data_tables.h"
#include "rf/control/scroll/scroll_answers.h"
#include "rf/data/access.h"
#include "rf/data/classic/retrieve.h"
#include "rf/data/classic/update.h"
#include "rf/engine/common/above/save_as.h"
#include "rf/engine/common/extensions.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/graph/report/graph_object.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/preview/preview.h"
#include "rf/output/print/print_request.h"
#include "rf/storage/library.h"

namespace {

constexpr RFStatement kStatements[] = {
    {.keyword = u"graph", .parseObject = rfSyntaxParseObject<RFGraphGob>},
};

constexpr RFStyle gridStyle(RFPresentation presentation) {
    return {
        .presentation = presentation, .finishDefinition = rfBuildGridColumns, .arrangeObjects = rfArrangeGridColumns};
}

constexpr RFStyle kStyles[] = {
    gridStyle(RFPresentation::grid),
    gridStyle(RFPresentation::crosstab),
    gridStyle(RFPresentation::treeGrid),
    {.presentation = RFPresentation::label,
     .start = rfPrepareLabelLayout,
     .arrangeObjects = [](RFRowframe& report, RFFlags<RFModifyEffect>) { rfPrepareLabelLayout(report); }},
};

constexpr RFDataSource kDataSources[] = {
    {RFRetrieveDbi::make, RFUpdateDbi::make},
};

constexpr RFSaveAsType kSaveAsTypes[] = {
    {RFSaveAsFormat::pdf,
     [](RFRowframe& report, const RFSaveAsRequest& request) { return rfPdfSaveAs(report.instance, request.file); }},
};

constexpr RFDataAccess kDataAccess = {rfRetrieveRows, rfRetrieveMoreRows, rfCancelRetrieve,
                                      rfUpdateRows,   rfReselectOneRow,   rfReplaceSelect};

template <typename Interface, typename Service>
std::unique_ptr<Interface> make(RFInstance& instance) {
    return std::make_unique<Service>(instance);
}

} // namespace

const RFExtensions& rfExtensions() {
    static const RFAttributeTable reportAnswers({
        own<RFRowframe>(rfScrollAnswers()),
    });
    static const RFExtensions extensions = {
        .statements = kStatements,
        .styles = kStyles,
        .dataSources = kDataSources,
        .reportAnswers = reportAnswers,
        .saveAsTypes = kSaveAsTypes,
        .makeLayout = make<RFLayout, RFLayoutService>,
        .makeDisplay = make<RFDisplay, RFRenderingEngine>,
        .makePreview = make<RFPreviewMode, RFPreview>,
        .retrieveDataTable = rfDataTableRetrieve,
        .data = kDataAccess,
        .print = rfPrintReport,
        .loadReport = rfLoadNamedReport,
    };
    return extensions;
}
