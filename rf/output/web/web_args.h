// The settings of a report's web pages, evaluated once for one page; and what a report remembers between two pages.
#pragma once

#include "platform/rows_by.h"
#include "rf/engine/definition/output/html_gen.h"

#include <array>
#include <vector>

struct RFInstance;

class RFPageFile;

struct RFWebGenState {
    static RFWebGenState& of(RFInstance&);

    int firstRow = 0;                         // of the page, from 0; new rows start at the top again
    int32_t generation = 0;                   // of the last page that carried a context
    static void renewGeneration(RFInstance&); // a number that no page of another process has
    // This process has made the page, and saved nothing of it: as far as it remembers.
    static bool isSurelyUnsaved(int32_t generation);
    static void noteSaved(int32_t generation);
    bool isItemRefused = false; // the current one, for which the last update was refused

    // What the last post could not do, to be told beside its row.
    struct Refusal {
        int32_t row = 0; // its id
        std::u16string why;
    };
    std::vector<Refusal> refusals;

    // Rows that the last page knew, and this one has by another number or key: the one that somebody works on, and new
    // ones.
    struct Found {
        int before = -1, now = -1; // from 0; now -1: it is not here any more
    };
    int32_t answered = 0; // the generation of that page
    std::vector<Found> found;
    void answer(int32_t page) {
        answered = page;
        found.clear();
    }

    // What pages that are transformed in the browser posted
    std::array<int32_t, 2> transformValues{};
    bool hasStyleSheet = false;
    std::vector<int32_t> treeNodes;
    std::u16string selectedNode;
};

struct RFWebBrowser {
    enum class Kind { none, msie, netscape, opera }; // the browsers of today all call themselves Netscape 6
    Kind kind = Kind::none;
    int version = 0;

    static RFWebBrowser detect(std::u16string_view identification);
    bool isMsie() const { return kind == Kind::msie; }
    bool isNetscape() const { return kind == Kind::netscape; }
    bool isOldNetscape() const { return isNetscape() && version < 6; }
};

// The groups of the client script, each of which a page may take from a file.
enum class RFScriptFile { common, date, number, string, user };

struct RFWebGenArgs : RFHtmlGenRuntimeOptions {
    RFWebGenArgs() = default; // of no report
    explicit RFWebGenArgs(RFInstance&);

    // With the resource base before it, unless it names a host.
    std::u16string ResolveResourcePath(std::u16string_view address) const;
    // For a name in the definition: what the host's callback makes of it, when it has one.
    std::u16string ResolveResourceName(std::u16string_view name) const;
    // Of script and style sheets, when the host listens. It may end the report.
    bool hasListener() const;
    void tellHost(int32_t kind, std::u16string_view text) const;
    // Others can only show their values.
    bool hasLayout() const;
    bool hasDocumentModel() const { return browser.isNetscape() ? browser.version > 4 : scriptLevel4; }

    RFInstance* instance = nullptr;
    RFPageFile* file = nullptr; // that the page goes to; none when somebody wants its text
    std::u16string objectName;  // of the page's client object: an identifier
    std::u16string resourceBase;
    std::array<std::u16string, cvValueCount<RFScriptFile>()>
        scriptFiles; // resolved; empty: the script stands in the page
    RFWebBrowser browser;
    bool hasResourceCallback = false;

    bool inputForm = false;
    bool childRendering = false; // of a drop-down or a nested report
    bool xmlWeb = false;
    bool gridStyle = false, treeView = false;
    bool rowFocusIndicator = false;
    bool generateScript = true, scriptLevel4 = false, dropDownFrames = true;
    bool clientEvents = true, clientValidation = true, clientFormatting = true, clientComputedFields = true;
    bool clientScriptable = false;
    bool encodeSelfLinkArgs = true;
    RFHtmlPaging pagingMethod = RFHtmlPaging::postBack;
    int pageSize = 0; // in lines; 0: all rows
    int tabIndexBase = 0;
};

// A yes-or-no setting of the web statements.
bool rfWebSwitch(RFInstance&, const RFProperty&, bool otherwise);
// The rows of a page; 0 when it has them all.
int rfWebPageStep(RFInstance&);
// A switch of the section "DataStore Behavior" in the user's settings.
bool rfWebEngineSwitch(std::u16string_view name, bool otherwise = false);
