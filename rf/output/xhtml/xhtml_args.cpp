/*
 * Works out the settings with which a report instance is written as a page, as XML or as an export
 * template. One constructor serves a report that has the page to itself and ends by choosing its
 * rows and its way of paging; the other serves a report nested in a row of another and takes most
 * settings from the parent's. The first leaves clientObjectId and partPrefix empty, so nameClient
 * has to run before names are built from them. The first row of the page is kept in the instance's
 * own state and is corrected there.
 */
#include "rf/output/xhtml/xhtml_args.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/web/markup.h"
#include "rf/storage/report_file.h"

#include <algorithm>

namespace {

// The setting for XHTML goes before that for HTML, and a report with neither asks its parent, up
// to the outermost one. The result is empty if none of them names a browser.
std::u16string browserTextOf(RFInstance& instance) {
    const RFOutputSettings& output = *instance.report->output;
    for (const RFProperty& setting : {output.xhtmlGen->browser, output.htmlGen->browser})
        if (const std::u16string_view text = rfInstanceEvalStringProperty(instance, kFirstRow, setting); !text.empty())
            return std::u16string(text);
    RFInstance* parent = rfNestedParent(instance);
    return parent ? browserTextOf(*parent) : u"";
}

constexpr std::u16string_view kDefaultName = u"webRF";

// The default name is returned as it is, so the constructor can recognise it by comparison.
std::u16string clientNameOf(const RFInstance& instance) {
    const std::u16string name = rfWebReportName(instance);
    return name.empty() ? std::u16string(kDefaultName) : rfScriptIdentifier(name);
}

} // namespace

std::u16string rfWebReportName(const RFInstance& instance) {
    std::u16string_view name;
    if (const auto* nested = instance.states.find<RFNestedInfo>(); nested && nested->object)
        name = nested->object->dataObject;
    else if (const auto* entry = instance.states.find<RFReportFileRecord>())
        name = entry->name;
    // The name ends at its first dot: "orders.main" gives "orders". Without a dot, find gives npos
    // and the whole name stays.
    return std::u16string(name.substr(0, name.find(u'.')));
}

RFXHTMLGenArgs::RFXHTMLGenArgs(RFInstance& instance, Purpose purpose)
    : RFWebGenArgs(instance), buildingTemplate(purpose == Purpose::exportTemplate) {
    const bool isComposite = instance.presentation == RFPresentation::composite;
    // A name set in the options wins, and hasDefaultName then stays false, so nameClient adds no
    // number to it.
    if (objectName.empty()) {
        objectName = clientNameOf(instance);
        hasDefaultName = objectName == kDefaultName;
    }
    pageName = objectName;
    xmlWeb = purpose == Purpose::xml;
    browser = RFWebBrowser::detect(browserTextOf(instance));
    xslFlavourOld = browser.isMsie() && (browser.version == 4 || browser.version == 5);
    hasMozillaXslt = browser.isNetscape() && browser.version >= 6 && browser.version <= 9;
    scriptLevel4 = true;
    inputForm = buildingTemplate || (inputForm && generateScript && !isComposite);
    usesResourceCallback = hasResourceCallback && !xmlWeb && (isComposite || rfNestedParent(instance));
    xmlInline =
        rfWebSwitch(instance, instance.report->output->xmlGen->isInline, false) || (!xmlWeb && pageCallbackRendering);
    if (instance.presentation == RFPresentation::graph) // its graph stands in no band of its own
        renderBackground = renderForeground = true;
    chooseRows();
}

RFXHTMLGenArgs::RFXHTMLGenArgs(RFInstance& child, const RFXHTMLGenArgs& parent, std::u16string_view name, int parentRow)
    : RFWebGenArgs(child), pageName(parent.pageName), buildingTemplate(parent.buildingTemplate), nestedGeneration(true),
      rows(rfAllRows(child)) {
    // The classes of a nested report are the same for all rows of its parent.
    clientObjectId = !objectName.empty() ? objectName : clientNameOf(child);
    // With the id "lines" in parent row 3 this is "lines_3", so bands differ by row while the
    // classes do not.
    partPrefix = rfJoined(clientObjectId, u'_', parentRow);
    static_cast<RFHtmlGenRuntimeOptions&>(*this) = parent;
    generateScript = parent.generateScript;
    // Replaced only now, because clientObjectId above had to come from the child's own name.
    objectName = name;
    browser = parent.browser;
    scriptLevel4 = childRendering = true;
    inputForm = rowFocusIndicator = false;
    pagingMethod = RFHtmlPaging::postBack;
    if (child.presentation == RFPresentation::graph)
        renderBackground = renderForeground = true;
}

void RFXHTMLGenArgs::chooseRows() {
    constexpr int kLargestWholeTree = 100;
    const RFRowframe& report = *instance->report;
    rows = rfAllRows(*instance);
    const int count = rows.end;
    // A template needs one sample row, the last: of 5 rows it takes row 4, and of none it starts
    // at 0. Its pageRows stays 0, as does that of a tree with up to 100 rows.
    if (buildingTemplate)
        rows.first = std::max(count - 1, 0);
    else if (!treeView || count > kLargestWholeTree)
        pageRows = rfWebPageStep(*instance);

    const bool canPageInBrowser = pageRows > 0 && count > 0 && !treeView && generateScript;
    if ((xmlWeb && !instance->isDataStore) || (pagesInBrowser() && !(xmlWeb && canPageInBrowser)))
        pagingMethod = RFHtmlPaging::postBack;
    if (buildingTemplate)
        return;
    int& first = RFWebGenState::of(*instance).firstRow;
    // A reference into the instance's state, so the corrected row is remembered too. With 20 rows
    // a stored 35 becomes 19.
    first = pageRows == 0 || pagesInBrowser() ? 0 : std::clamp(first, 0, std::max(count - 1, 0));
    if (pagesInBrowser())
        return;
    rows.first = first;
    // Summed in 64 bits, as a large page step could overflow an int. From row 40 with 20 to a
    // page, 50 rows end at 50.
    if (pageRows > 0)
        rows.end = int(std::min<int64_t>(count, int64_t(first) + pageRows));
    const bool hasSummary = report.summary && !report.summary->objects.empty();
    const bool lastPageDiffers = !xmlWeb || (hasSummary && pagingMethod == RFHtmlPaging::postBack);
    regenerateStyleSheets =
        pageRows == 0 || count <= pageRows || !report.groups.empty() || (rows.end == count && lastPageDiffers);
}

// A default name "webRF" with id 12 gives "webRF12"; id 0 adds nothing. The long control prefix is
// then cut to "rf", so "objWebRowframeControl1" becomes "rf1".
void RFXHTMLGenArgs::nameClient(int32_t generationId) {
    constexpr std::u16string_view kControl = u"objWebRowframeControl";
    clientObjectId = hasDefaultName && generationId != 0 ? rfJoined(objectName, generationId) : objectName;
    if (clientObjectId.starts_with(kControl))
        clientObjectId.replace(0, kControl.size(), u"rf");
    partPrefix = clientObjectId;
}

bool RFXHTMLGenArgs::canBeRendered() const {
    using enum RFPresentation;
    const RFPresentation style = instance->presentation;
    const bool isRefused = buildingTemplate && !nestedGeneration && (style == graph || style == composite);
    return !isRefused && hasLayout();
}
