#include "app/rows/generate.h"

#include "app/text.h"

#include <rowframe/files.h>
#include <rowframe/generate.h>

#include <algorithm>
#include <array>
#include <stdexcept>
#include <strings.h>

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

// New rows belong to those that the select reads, also where it does not show by which column. People add some to
// report files, and to lists inside other reports, which are definitions.
std::string forChanges(const std::string& style, const Options& options) {
    const bool takesRows =
        options.shows || options.updates || std::ranges::any_of(options.outputs, [](const Output& output) {
            return output.kind == Output::Kind::definition || output.saveAsType == RF_SAVE_REPORT;
        });
    return style + (style.find('(') == style.npos && takesRows ? " edited" : "");
}

// The database takes an empty field of a file as an empty text. Nobody shall have to fill all of them in.
void allowEmptyTexts(Report& page) {
    for (const std::string& name : split(page.answerTo("rowframe.objects"), '\t'))
        if (page.answerTo(name + ".edit.required") == "yes")
            page.modify(name + ".edit.required=no");
}

} // namespace

Report rowsOfSelect(const Options& options, const Login& login) {
    const RFSelectLook look{u"tabular", u"", u"", u""};
    Report rows(rfOpenSelect(toUtf16(options.select).c_str(), nullptr, &look), "--select");
    rows.connect(login);
    return rows;
}

Report reportOfSelect(const Options& options, const Login& login) {
    const std::string style = forChanges(styleOf(options), options);
    const std::u16string texts[] = {toUtf16(style), toUtf16(options.groupBy), toUtf16(options.title),
                                    toUtf16(options.totals)};
    const RFSelectLook look{texts[0].c_str(), texts[1].c_str(), texts[2].c_str(), texts[3].c_str()};
    const Report::Seen seen = options.shows ? Report::Seen::inWindow : Report::Seen::never; // somebody waits
    Report rows(rfOpenSelect(toUtf16(options.select).c_str(), nullptr, &look), "--select", seen);
    rows.connect(login);
    if (options.importsAlone())
        rows.wantColumnsAlone(false);
    rows.retrieve(options.arguments, options.shows);

    if (!options.filter.empty() && (is(options.style, "graph") || is(options.style, "crosstab")))
        rows.filter(options.filter); // they are drawn for the rows that count

    std::string changes;
    for (const std::string& change : options.changes)
        changes += change + '\n';
    char16_t* const text = rfSelectDefinitionFor(rows.instance(), toUtf16(changes).c_str());
    const Definition definition{"--select", text ? toUtf8(text) : ""};
    rfSyntaxFree(nullptr, text);
    Report page(definition, seen);
    if (!options.title.empty()) // letters have no other place for it
        page.modify("rowframe.print.documentname=" + inQuotes(options.title));
    if (!options.imports.empty())
        allowEmptyTexts(page);
    page.connect(login);
    rfTakeSelectedRows(page.window(), rows.instance());
    return page;
}
