// The settings of one XHTML page, or of the XML and the style sheet that stand for it.
#pragma once

#include "rf/output/bands/render_driver.h"
#include "rf/output/web/web_args.h"

// The name of the report's entry in a library, or that by which its parent names it; else empty.
std::u16string rfWebReportName(const RFInstance&);

struct RFXHTMLGenArgs : RFWebGenArgs {
    enum class Purpose { xhtml, xml, exportTemplate };
    RFXHTMLGenArgs(RFInstance&, Purpose);
    // Of a report that stands in the page of another, in a row of that page: it takes no input, and shows all its rows.
    RFXHTMLGenArgs(RFInstance& child, const RFXHTMLGenArgs& parent, std::u16string_view name, int parentRow);

    // Reports without a name of their own are told apart by their series.
    void nameClient(int32_t generationId);
    bool canBeRendered() const;
    bool hasEvents() const { return generateScript && !buildingTemplate; }
    bool pagesInBrowser() const { return pagingMethod == RFHtmlPaging::xmlClientSide; }

    std::u16string clientObjectId; // begins the names of elements and classes
    std::u16string partPrefix;     // those of bands and lines, which a nested report has once for each row
    std::u16string pageName;       // the client object of the page
    bool hasDefaultName = false;
    bool buildingTemplate = false, nestedGeneration = false;
    bool xslFlavourOld = false, hasMozillaXslt = false;
    bool xmlInline = false;            // rows stand in the page, not in a file
    bool usesResourceCallback = false; // and so do rules and script

    RFRenderedRows rows; // that are written
    int pageRows = 0;    // 0: one page has them all
    // The style sheets suit this page only.
    bool regenerateStyleSheets = false;

private:
    void chooseRows();
};
