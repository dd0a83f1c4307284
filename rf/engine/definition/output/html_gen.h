// How interactive HTML pages are made from a report.
#pragma once

#include "rf/engine/definition/output/output_setting.h"
#include "rf/engine/objects/settings.h"

// The underlying type has to stay int32_t, because kRFEnumeration reads and writes the member as
// one. The values must agree with kPaging.
enum class RFHtmlPaging : int32_t { postBack = 0, callback = 1, xmlClientSide = 2 };

// Settings that a host makes by Modify for the pages of a running report. Definitions do not hold them.
struct RFHtmlGenRuntimeOptions {
    // These are plain values, not expressions: a request sets them once for the whole report.
    bool fourGLWeb = false;
    bool disableDataContext = false, disableRowSelectedState = false;
    bool controlDisable = false, displayOnly = false;
    bool renderBackground = false, renderForeground = false, renderGraph = false;
    // Starts as true, unlike the other switches here, so a host has to turn it off.
    bool renderGobsInZeroHeightBand = true;
    bool queryModeRendering = false, shareDataRendering = false, shareDataRenderingAsSlave = false;
    bool cvNetButtonRendering = false, cvNetReadOnlyEvents = false;
    bool standardCompliant = false, clientCallbackable = false, pageCallbackRendering = false;
    bool highlightText = false;
    bool suppressEditEditFormat = false, suppressDynamicOptions = false;
    bool dynamicEventHook = false, doubleClickedEvent = false, rButtonDownEvent = false;
    bool controlsAsCvStyle = false, scriptCallbackDDRF = false;
    std::u16string masterObjectName, exemptedScriptCallbackDDRF;
    std::u16string treeViewMinusIconUrl, treeViewPlusIconUrl;
};

class RFHTMLGen : public RFOutputSetting {
public:
    // The keyword opens the statement when it is written; the ending is the default one of
    // RFOutputSetting.
    RFHTMLGen() : RFOutputSetting(u"htmlgen") {}
    const RFAttributeTable& attributes() const override;

    // An RFProperty holds an expression and starts without one, so "not given" differs from a
    // given "no".
    RFProperty browser, htmlVersion;
    RFProperty generateJavaScript, clientEvents, clientValidation, clientComputedFields, clientFormatting,
        clientScriptable;
    RFProperty firstOnPage, pageSize;
    // A plain number has no such empty state: without an attribute it is postBack.
    RFHtmlPaging paging = RFHtmlPaging::postBack;
    RFProperty objectName, netscapeLayers, tabIndexBase, generateDDRFFrames;

    RFHtmlLink selfLink; // how the page asks for itself again
    RFProperty encodeSelfLinkArgs;

    RFProperty resourceBase, commonJSFile, dateJSFile, numberJSFile, stringJSFile, userJSFile;

    // Part of the object, so it starts from the defaults again when rfSyntaxParseOutput puts a
    // freshly read RFHTMLGen in place.
    RFHtmlGenRuntimeOptions runtime;
};
