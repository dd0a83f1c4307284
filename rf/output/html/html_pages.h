// The ways to ask a report for HTML. Each may run functions of the host, and throws when one destroyed the report.
#pragma once

#include <optional>
#include <span>
#include <string>

class RFRowframe;
struct RFAttribute;
struct RFHTMLGenArgs;
struct RFInstance;
struct RFSaveAsInfo;

// What stands between <BODY> and its end: the answers "data.html" and "data.htmltable". A page is live when the
// definition says htmlrf=yes; a table never is, and takes no input.
std::u16string rfGenerateHTMLPage(const RFRowframe&);
std::u16string rfGenerateHTMLTable(const RFRowframe&);
std::span<const RFAttribute> rfHtmlAnswers();
// The writer of both save-as types.
int rfSaveAsHTMLFile(RFRowframe&, const RFSaveAsInfo&);

// A plain form that the host evaluates itself. Rows and columns count from 1; below 1: no limit.
struct RFHTMLFormRequest {
    std::u16string action;
    int firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;
};
std::optional<std::u16string> rfGenerateHTMLFormText(RFRowframe&, const RFHTMLFormRequest&);

// The report that a column drops down. Nothing when there is no such column or report.
std::optional<std::u16string> rfGenerateHTMLFragment(RFRowframe&, std::u16string_view column);
struct RFRenderedChild {
    std::u16string markup, name;
    int heightInPixels = 0; // 0: only the browser knows
};
RFRenderedChild rfRenderDropDownHTML(const RFHTMLGenArgs& parent, RFInstance& child, std::u16string_view usualName);
