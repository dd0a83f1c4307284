/*
 * Finishes a generated report in two steps, finishGenerated first and finishRetrieved once the
 * rows are there. The first looks up the style in a table of layout functions and passes the title
 * on; a style that is not in the table gets at most a title. Whether it is a crosstab, graph or
 * letter is asked of the report itself, by its processing number.
 */
#include "app/finishing/finishing.h"

#include "app/finishing/crosstab_page.h"
#include "app/finishing/form_page.h"
#include "app/finishing/formats.h"
#include "app/finishing/rows_page.h"
#include "app/generate.h"
#include "app/text.h"

#include <algorithm>
#include <strings.h>

namespace {

struct Finish {
    const char* style;
    void (*layOut)(Report&, const std::string& title);
};
constexpr Finish kFinishes[] = {
    {"grid", layOutRows},     {"tabular", layOutRows}, {"group", layOutRows},   {"tree", layOutRows},
    {"gridtree", layOutRows}, {"form", layOutForm},    {"label", layOutLabels}, {"crosstab", layOutCrosstab},
};

bool isLetter(const Report& report) {
    return report.describe("rowframe.processing") == "7"; // each row starts a page of its own
}

bool isCrosstab(const Report& report) {
    return report.describe("rowframe.processing") == "4";
}

bool isGraph(const Report& report) {
    return report.describe("rowframe.processing") == "3"; // with a title of its own
}

} // namespace

void finishGenerated(Report& report, const Options& options, const Login& login) {
    if (!options.title.empty())
        report.modify("rowframe.print.documentname=" + inQuotes(options.title));
    // A key that is corrected costs nothing that the select left out.
    if (report.answerTo("rowframe.table.updatetable").size() > 1)
        report.modify("rowframe.table.updatekeyinplace=yes");
    const std::string style = styleOf(options);
    // Case does not count, so "Grid" finds "grid".
    const auto* const finish =
        std::ranges::find_if(kFinishes, [&](const Finish& each) { return strcasecmp(each.style, style.c_str()) == 0; });
    if (finish != std::end(kFinishes)) {
        // A crosstab gets its formats within layOutCrosstab instead.
        if (!isCrosstab(report)) { // there they are counted
            formatByCatalog(report, login);
            countBytes(report);
        }
        finish->layOut(report, options.title);
        if (!isCrosstab(report))
            giveAnswersTheirWords(report);
        Report::leaveRowsByEnter();
    } else if (!options.title.empty() && !isLetter(report) && !isGraph(report))
        putTitleAbove(report, options.title);
}

void finishRetrieved(Report& report, const Options& options) {
    if (styleOf(options).find('(') == std::string::npos)
        alignDecimals(report);
    // Comes last, because the sums are measured in the format that the value has by then; whatever
    // changes that format has to run before.
    if (isCrosstab(report))
        fitCrosstabToPaper(report);
}
