/*
 * Brings the features of reports together in one object: what statements, presentation styles,
 * data sources, file formats, dialogs and services there are, and which function does the work of
 * each. The tables are constants made of function pointers; rfExtensions() joins them at its first
 * call and then hands out the same object. A feature takes part by its row or member here. Checks
 * at compile time see to it that the table of file formats leaves out none that can be exported.
 */
#include "rf/api/assembly.h"

#include "rf/api/slots/data_tables.h"
#include "rf/control/control_window.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/file_dialogs.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/scroll/scroll_answers.h"
#include "rf/control/scroll/seen_rows.h"
#include "rf/crosstab/crosstab_object.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/crosstab/crosstab_requests.h"
#include "rf/crosstab/stored_source.h"
#include "rf/data/database/retrieve/replace_select.h"
#include "rf/data/database/retrieve/reselect.h"
#include "rf/data/database/retrieve/retrieve.h"
#include "rf/data/database/update/update.h"
#include "rf/data/nested_retrieve.h"
#include "rf/data/rest/rest_source.h"
#include "rf/data/retrieving.h"
#include "rf/data/service/service.h"
#include "rf/data/updating.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/graph/report/graph_image.h"
#include "rf/graph/report/graph_object.h"
#include "rf/hosted/controls/open_control.h"
#include "rf/hosted/objects/custom.h"
#include "rf/hosted/objects/ink_picture.h"
#include "rf/hosted/objects/ole.h"
#include "rf/hosted/objects/table_blob.h"
#include "rf/hosted/stored_blobs.h"
#include "rf/output/html/html_pages.h"
#include "rf/output/import/import.h"
#include "rf/output/import/import_doubts.h"
#include "rf/output/preview/preview.h"
#include "rf/output/print/print_request.h"
#include "rf/output/print/printer_choice.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/saveas/metafile_output.h"
#include "rf/output/saveas/stored_data.h"
#include "rf/output/xhtml/xhtml_pages.h"
#include "rf/output/xml/xml_export.h"
#include "rf/output/xslfo/xslfo_export.h"
#include "rf/storage/drop_down_rows.h"
#include "rf/storage/library.h"
#include "rf/storage/nested_rows.h"

#include <algorithm>

namespace {

// The keyword selects the class of object that the one parsing template is made for. Keyword and
// class may differ in name: "custom" makes an RFWpfGob.
constexpr RFStatement kStatements[] = {
    {.keyword = u"crosstab", .parseObject = rfSyntaxParseObject<RFCrosstabGob>},
    {.keyword = u"custom", .parseObject = rfSyntaxParseObject<RFWpfGob>},
    {.keyword = u"inkpic", .parseObject = rfSyntaxParseObject<RFInkPicGob>},
    {.keyword = u"ole", .parseObject = rfSyntaxParseObject<RFOleGob>},
    {.keyword = u"tableblob", .parseObject = rfSyntaxParseObject<RFTableBlobGob>},
    {.keyword = u"graph", .parseObject = rfSyntaxParseObject<RFGraphGob>},
};

constexpr RFImageKind kImageKinds[] = {
    kCrosstabImage, kInkPictureImage, kOleImage, kTableBlobImage, kWpfImage, kGraphImage,
};

// Grid and tree grid differ in nothing but the presentation, so both take their steps from here.
constexpr RFStyle gridStyle(RFPresentation presentation) {
    return {
        .presentation = presentation, .finishDefinition = rfBuildGridColumns, .arrangeObjects = rfArrangeGridColumns};
}

// A style names only the steps in which it differs; the others keep the defaults of RFStyle. The
// lambda for labels is there because rfPrepareLabelLayout takes the report alone, so what was
// modified is dropped.
constexpr RFStyle kStyles[] = {
    {.presentation = RFPresentation::richText, .start = rfPrepareLetters},
    gridStyle(RFPresentation::grid),
    {.presentation = RFPresentation::crosstab,
     .finishDefinition = rfFinishCrosstab,
     .arrangeObjects = rfArrangeCrosstab},
    gridStyle(RFPresentation::treeGrid),
    {.presentation = RFPresentation::label,
     .start = rfOpenLabels,
     .arrangeObjects = [](RFRowframe& report, RFFlags<RFModifyEffect>) { rfPrepareLabelLayout(report); }},
};

constexpr RFDataSource kDataSources[] = {
    kWebServiceSource,
    kRestSource,
    {RFRetrieveDbi::make, RFUpdateDbi::make},
};

using enum RFSaveAsRule;
using Table = ShrExportFormat;
// The order is that of the file dialog.
constexpr RFSaveAsType kSaveAsTypes[] = {
    {RF_SAVE_CSV, u"CSV", u".csv", rfSaveRowsAs, Table::csv, {asksEncoding, hasHeadings}},
    {RF_SAVE_DBASE2, u"Dbase 2", u".dbf", rfSaveRowsAs, Table::dbase2},
    {RF_SAVE_DBASE3, u"Dbase 3", u".dbf", rfSaveRowsAs, Table::dbase3},
    {RF_SAVE_DIF, u"DIF", u".dif", rfSaveRowsAs, Table::dif, asksEncoding},
    {RF_SAVE_EMF, u"Enhanced Metafile", u".emf", rfSaveAsMetafile},
    {RF_SAVE_BIFF2, u"Excel", u".xls", rfSaveRowsAs, Table::biff2, hasHeadings},
    {RF_SAVE_BIFF5, u"Excel5", u".xls", rfSaveRowsAs, Table::biff5, hasHeadings},
    {RF_SAVE_BIFF8, u"Excel8", u".xls", rfSaveRowsAs, Table::biff8, hasHeadings},
    {RF_SAVE_HTML_TABLE, u"HTML Table", u".htm", rfSaveAsHTMLFile, {}, asksEncoding},
    {RF_SAVE_PDF, u"PDF", u".pdf", rfSaveAsPdf},
    {RF_SAVE_REPORT, u"Quelmar Report", u".kvr", rfSaveAsReportFile},
    {RF_SAVE_SQL, u"SQL", u".sql", rfSaveRowsAs, Table::sql, asksEncoding},
    {RF_SAVE_SYLK, u"SYLK", u".slk", rfSaveRowsAs, Table::sylk, hasHeadings},
    {RF_SAVE_TEXT, u"Text", u".txt", rfSaveRowsAs, Table::text, {asksEncoding, hasHeadings}},
    {RF_SAVE_WKS, u"WKS", u".wks", rfSaveRowsAs, Table::wks, hasHeadings},
    {RF_SAVE_WK1, u"WK1", u".wk1", rfSaveRowsAs, Table::wk1, hasHeadings},
    {RF_SAVE_WMF, u"Windows Metafile", u".wmf", rfSaveAsMetafile},
    {RF_SAVE_XML, u"XML", u".xml", rfSaveAsXmlWithSchema},
    {RF_SAVE_XSLFO, u"XSL-FO", u".fo", rfSaveAsXslfo},
    {RF_SAVE_XLSX, u"Excel12(*.xlsx)", u".xlsx", rfSaveRowsAs, Table::xlsx, {givesOne, hasHeadings}},
    {RF_SAVE_XLSB, u"Excel12(*.xlsb)", u".xlsb", rfSaveRowsAs, Table::xlsb, {givesOne, hasHeadings}},
    {RF_SAVE_CLIPBOARD, u"", u"", rfSaveRowsAs, Table::clipboard},
    {RF_SAVE_HTML_PAGE, u"", u"", rfSaveAsHTMLFile},
};
// The format is wrapped in an optional to compare it with the table of a row. For csv the first
// row matches and the count is 1. XML has a row too, but one that names no table and would not be
// found, hence the exception.
constexpr bool isSavedAs(Table format) {
    return std::ranges::count(kSaveAsTypes, std::optional(format), &RFSaveAsType::table) > 0 ||
           format == Table::xml; // only charts are saved as XML in this way
}
// The list that is included next calls this macro for its formats, so each becomes a check of its
// own. A format that is added there without a row above stops the build with this message.
#define SHR_EXPORT_FORMAT(name, ...) static_assert(isSavedAs(Table::name), "No row above writes this format.");
#include "runtime/export/formats.inc"

constexpr RFFileAccess kFileAccess = {rfSaveAsRequested, rfImportFile, rfSaveRowsAsDialog, rfImportDialog, rfAskToGoOn};

constexpr RFStoredPart kStoredParts[] = {
    kStoredCrosstabSource,
    kStoredBlobs,
    kStoredDropDowns,
    kStoredNestedReports,
};

// These go by position. Where two members have the same signature, swapping their functions would
// still compile, so keep to the order of the struct; the same holds for kFileAccess and
// kQuestions.
constexpr RFDataAccess kDataAccess = {rfRetrieveRows,   rfRetrieveMoreRows, rfCancelRetrieve, rfUpdateRows,
                                      rfReselectOneRow, rfFindGoneRows,     rfReplaceSelect,  rfRetrieveChild};

constexpr RFUserQuestions kQuestions = {
    rfRetrievalArgumentsDialog,
    [](RFInstance& instance, const std::u16string& select, CVTransaction& transaction) {
        // The dialog takes a struct where the caller has separate arguments. It gets the address
        // of the caller's transaction, not a copy.
        return rfQueryCriteriaDialog(instance, {.select = select, .transaction = &transaction});
    },
    rfRefusedRowDialog, rfWhatIsSeen};

// Turns a service into a plain function that can stand in a member of RFExtensions: it makes the
// service for one report instance and returns it as its interface. The caller owns the result and
// deletes it through the interface, which therefore needs a virtual destructor.
template <typename Interface, typename Service>
std::unique_ptr<Interface> make(RFInstance& instance) {
    return std::make_unique<Service>(instance);
}

} // namespace

const RFExtensions& rfExtensions() {
    // Here only the assignment on the right matters: being static, it runs once, at the first
    // call, and sets the global hook for controls. The constant itself is not read. Until somebody
    // asks for the extensions, the hook is not set from here.
    [[maybe_unused]] static const RFControlNotifier notifier = rfControlNotifier = RF_ole_control_notify;
    // Comes before the extensions because they are built from it. Each module supplies its own
    // table of answers, and own<RFRowframe> adapts it to the one type that this table collects.
    static const RFAttributeTable reportAnswers({
        own<RFRowframe>(rfHtmlAnswers()),
        own<RFRowframe>(rfXhtmlAnswers()),
        own<RFRowframe>(rfScrollAnswers()),
        own<RFRowframe>(rfXmlAnswers()),
        own<RFRowframe>(rfImportAnswers()),
        own<RFRowframe>(rfCellSelectionAnswers()),
        own<RFRowframe>(rfCrosstabRequests()),
        own<RFRowframe>(rfPrinterAnswers()),
        own<RFRowframe>(rfLibraryAnswers()),
    });
    // Members have to be named in the order in which RFExtensions declares them, or C++ refuses
    // them. The three make functions are only pointed to here: no layout, display or preview
    // exists before one of them is called with an instance.
    static const RFExtensions extensions = {
        .statements = kStatements,
        .styles = kStyles,
        .dataSources = kDataSources,
        .reportAnswers = reportAnswers,
        .saveAsTypes = kSaveAsTypes,
        .imageKinds = kImageKinds,
        .storedParts = kStoredParts,
        .makeLayout = make<RFLayout, RFLayoutService>,
        .makeDisplay = make<RFDisplay, RFRenderingEngine>,
        .makePreview = make<RFPreviewMode, RFPreview>,
        .bringViewUpToDate = rfBringViewUpToDate,
        .retrieveDataTable = rfDataTableRetrieve,
        .endReport = rfDestroyReport,
        .data = kDataAccess,
        .files = kFileAccess,
        .ask = kQuestions,
        .print = rfPrintReport,
        .loadReport = rfLoadNamedReport,
    };
    return extensions;
}
