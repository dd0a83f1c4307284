// The settings of one XHTML page, or of the XML and the style sheet that stand for it.
#pragma once

#include "rf/output/bands/render_driver.h"
#include "rf/output/web/web_args.h"

struct RFXHTMLGenArgs : RFWebGenArgs {
    enum class Purpose { xhtml, xml, exportTemplate };
    RFXHTMLGenArgs(RFInstance&, Purpose);
    // Of a report that stands in the page of another: it takes no input, and shows all its rows.
    RFXHTMLGenArgs(RFInstance& child, const RFXHTMLGenArgs& parent, std::u16string_view name);

    // Reports without a name of their own are told apart by their series.
    void nameClient(int32_t generationId);
    bool canBeRendered() const;
    bool hasEvents() const { return generateScript && !buildingTemplate && !nestedGeneration; }
    bool pagesInBrowser() const { return pagingMethod == RFHtmlPaging::xmlClientSide; }

    std::u16string clientObjectId; // begins the names of elements and classes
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
