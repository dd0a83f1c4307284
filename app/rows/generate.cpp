#include "app/rows/generate.h"

#include "app/file_types.h"
#include "app/files.h"
#include "app/rows/rows_text.h"
#include "app/text.h"

#include <rowframe/generate.h>

#include <algorithm>
#include <array>
#include <iostream>
#include <stdexcept>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

bool is(const std::string& style, const char* word) {
    return strcasecmp(style.c_str(), word) == 0;
}

// The other styles of the library hold what a select cannot give: a criterion, an object, reports inside.
void requireKnownStyle(const std::string& style) {
    constexpr std::array kStyles = {"grid", "tabular",  "form",  "label",    "group",
                                    "tree", "gridtree", "graph", "crosstab", "richtext"};
    if (std::ranges::none_of(kStyles, [&](const char* word) { return is(style, word); }))
        throw std::runtime_error(
            "--style " + style +
            ": the styles are grid, tabular, form, label, group, tree, gridtree, graph, crosstab and richtext");
}

std::string styleOf(const Options& options) {
    const std::string& style = options.style;
    if (style.find('(') != style.npos) {
        if (!(options.title + options.totals).empty())
            throw std::runtime_error(
                "--title and --total are for the words of --style; such a string has a title('...')");
        return style;
    }
    if (!style.empty())
        requireKnownStyle(style);
    if ((is(style, "tree") || is(style, "gridtree")) && options.groupBy.empty())
        throw std::runtime_error("--style " + style + " wants a --group-by: its groups are the branches");
    const bool isTable = style.empty() || is(style, "grid");
    if (isTable && !options.groupBy.empty())
        return "group";
    return !style.empty() ? style : options.shows ? "grid" : "tabular"; // a grid's columns can be moved
}

bool isPipe(int descriptor) {
    struct stat status = {};
    return fstat(descriptor, &status) == 0 && S_ISFIFO(status.st_mode);
}

} // namespace

// Whether the call asks for nothing but the rows in a file or for the next program: then they can be written as they
// come, without a page. A file behind ">" gets them when all are there, so that it never holds a part of them.
bool wantsRowsAlone(const Options& options) {
    const bool asksMore = options.shows || options.updates || !options.questions.empty() || !options.changes.empty() ||
                          !options.imports.empty() || !(options.filter + options.sort).empty() ||
                          !(options.style + options.groupBy + options.title + options.totals).empty();
    const bool goesOn = options.outputs.size() == 1 ? holdsPlainRows(options.outputs[0])
                                                    : options.printsRows() && isPipe(STDOUT_FILENO);
    return !options.select.empty() && !asksMore && goesOn;
}

void passSelectedRows(const Options& options, const Login& login) {
    const RFSelectLook look{u"tabular", u"", u"", u""};
    Report rows(rfOpenSelect(toUtf16(options.select).c_str(), nullptr, &look), "--select");
    rows.connect(login);
    bool isFirst = true;
    const auto print = [&](RFWindow portion) {
        std::cout << rowsWithTabs(portion, std::exchange(isFirst, false)) << std::flush;
        return bool(std::cout);
    };
    options.outputs.empty() ? rows.passRowsOn(print) : rows.passRowsTo(options.outputs[0], !options.omitsHeadings);
    try {
        rows.retrieve(options.arguments, false);
    } catch (const std::exception&) {
        requirePrinted(); // it was ended because nobody takes its rows
        throw;
    }
}

Report reportOfSelect(const Options& options, const Login& login) {
    constexpr int kEnoughToMeasure = 1000;
    const std::string style = styleOf(options);
    const std::u16string texts[] = {toUtf16(style), toUtf16(options.groupBy), toUtf16(options.title),
                                    toUtf16(options.totals)};
    const RFSelectLook look{texts[0].c_str(), texts[1].c_str(), texts[2].c_str(), texts[3].c_str()};
    const Report::Seen seen = options.shows ? Report::Seen::inWindow : Report::Seen::never; // somebody waits
    Report rows(rfOpenSelect(toUtf16(options.select).c_str(), nullptr, &look), "--select", seen);
    rows.connect(login);
    rows.retrieve(options.arguments, false, options.onlyGenerates() ? kEnoughToMeasure : 0);

    char16_t* const text = rfSelectDefinition(rows.instance());
    const Definition definition{"--select", text ? toUtf8(text) : ""};
    rfSyntaxFree(nullptr, text);
    Report page(definition, seen);
    if (!options.title.empty()) // letters have no other place for it
        page.modify("rowframe.print.documentname=" + inQuotes(options.title));
    page.connect(login);
    rfTakeSelectedRows(page.window(), rows.instance());
    return page;
}
