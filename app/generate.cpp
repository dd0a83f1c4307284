/*
 * Turns a select and a style into the text of a report definition. generateDefinition connects,
 * settles the style and then branches: a crosstab is derived from a grid definition, a graph has
 * its chart filled in, and tables and trees are generated after a form that supplies their column
 * names and widths. In between, a definition is edited as text or loaded into a temporary Report,
 * changed there and described back. What goes wrong on the way is thrown as a runtime_error worded
 * for the user.
 */
#include "generate.h"

#include "finishing/columns.h"
#include "finishing/frame.h"
#include "finishing/graph.h"
#include "select_arguments.h"
#include "short_names.h"
#include "text.h"

#include <rowframe/crosstabs.h>
#include <rowframe/generate.h>
#include <rowframe/transaction.h>

#include <algorithm>
#include <array>
#include <stdexcept>
#include <strings.h>

namespace {

using Transaction = std::unique_ptr<RFTransaction, decltype(&rfFreeTransaction)>;

Transaction connect(const Login& login) {
    // RFLogin holds bare pointers into these strings. They need names of their own, because
    // temporaries would be gone before rfCreateTransaction reads them.
    const std::u16string vendor = toUtf16(login.vendor), database = toUtf16(login.database),
                         server = toUtf16(login.server);
    const std::u16string user = toUtf16(login.user), password = toUtf16(login.password),
                         parameters = toUtf16(login.parameters);
    const RFLogin texts{vendor.c_str(),   database.c_str(), server.c_str(), user.c_str(),
                        password.c_str(), nullptr,          nullptr,        parameters.c_str()};
    Transaction transaction(rfCreateTransaction(&texts), rfFreeTransaction);
    // The throw frees the transaction, too, but only after its error text has been copied into the
    // message.
    if (rfTransactionConnect(transaction.get()) != 0)
        throw std::runtime_error("cannot connect: " + toUtf8(rfTransactionError(transaction.get())));
    return transaction;
}

// What the generator says and nobody sees: the ground of an object that has none, the colour of a gradient, and last
// how plain HTML tables look, which only hosts ask for.
std::string withoutNoise(std::string definition) {
    // Without such a statement rfind gives npos, and the minimum keeps the whole text. The newline
    // in the pattern ties it to the start of a line.
    definition.resize(std::min(definition.rfind("\nhtmltable("), definition.size()));
    for (const std::string_view ground :
         {R"(background.mode="1" background.color="536870912" )", R"(background.gradient.color="8421504" )"})
        for (size_t at = 0; (at = definition.find(ground, at)) != definition.npos;)
            definition.erase(at, ground.size());
    return definition;
}

std::string generate(const Transaction& transaction, const Options& options, const std::string& style) {
    const SelectArguments arguments(options.select, options.arguments);
    char16_t error[256];
    char16_t* const text = rfSyntaxFromSQL(nullptr, nullptr, transaction.get(), toUtf16(options.select).c_str(),
                                           arguments.get(), toUtf16(style).c_str(), error);
    // The text is copied before the library's buffer is freed, so that the throw below leaves
    // nothing behind.
    const std::string definition = text ? toUtf8(text) : "";
    rfSyntaxFree(nullptr, text);
    // A message counts as a failure even if a text came with it, and so does a missing text
    // without a message. The user sees the message up to its first blank line, or whole if it has
    // none.
    if (const std::string message = toUtf8(error); !message.empty() || !text)
        throw std::runtime_error(message.substr(0, message.find("\n\n")));
    return withoutNoise(definition);
}

// By its number, its name in the report, or the one that it has in the database.
size_t columnNumber(const Report& plain, const std::vector<std::string>& columns, const std::string& wanted) {
    // The first column that matches in any way wins, whatever the case of the letters. A column
    // that is orders.city in the database answers to both "orders.city" and "city"; without a dot,
    // find gives npos, npos + 1 is 0, and substr returns the whole name again.
    for (size_t number = 1; number <= columns.size(); ++number) {
        const std::string inDatabase = plain.nameInDatabase("#" + std::to_string(number));
        for (const std::string& name :
             {std::to_string(number), columns[number - 1], inDatabase, inDatabase.substr(inDatabase.find('.') + 1)})
            if (strcasecmp(name.c_str(), wanted.c_str()) == 0)
                return number;
    }
    std::string names;
    for (const std::string& name : columns)
        names += (names.empty() ? "" : ", ") + name;
    throw std::runtime_error("--group-by " + wanted + ": the select has no such column, only " + names);
}

// The numbers of the columns to group by, from the outermost group on.
std::vector<size_t> groupColumns(const Report& plain, const std::string& groupBy) {
    const std::vector<std::string> columns = split(plain.describe("rowframe.table.columns"), '\t');
    // The order given by the user is the order of the levels. A column named twice counts once: if
    // city is column 2, "city,1,2" gives 2 and 1.
    std::vector<size_t> numbers;
    for (const std::string& name : split(groupBy, ','))
        if (const size_t number = columnNumber(plain, columns, name); std::ranges::count(numbers, number) == 0)
            numbers.push_back(number);
    return numbers;
}

// The leading blank lets the section be appended to a style as it is: columns 2 and 1 give "
// group(2 1 )".
std::string groupSection(const std::vector<size_t>& columns) {
    std::string section = " group(";
    for (const size_t column : columns)
        section += std::to_string(column) + " ";
    return section + ")";
}

// The generator makes one group of all columns. Each gets a level of its own, with its own header and trailer.
std::string withLevels(std::string definition, const Report& plain, const std::vector<size_t>& columns) {
    const auto replace = [&](const std::string& old, const std::string& text) {
        if (const size_t at = definition.find(old); at != definition.npos)
            definition.replace(at, old.size(), text);
    };
    // The + 1 steps over the newline, which stays in place. The statement is kept up to its
    // "by=(", so that what the generator wrote about the group can be repeated for the other
    // levels, and then the whole is cut out up to its closing "))".
    const size_t start = definition.find("\ngroup(level=1 ") + 1, end = definition.find("by=(", start);
    const std::string statement = definition.substr(start, end - start);
    definition.erase(start, definition.find("))", end) + 2 - start);
    std::string groups;
    for (size_t i = 0; i < columns.size(); ++i) {
        const std::string level = std::to_string(i + 1), column = std::to_string(columns[i]);
        // From the first blank on, the old statement is copied behind the new level number.
        // Columns 3 and 1 thus become level 1 by the name of column 3 and level 2 by that of
        // column 1.
        groups += "group(level=" + level + statement.substr(statement.find(' ')) + "by=(\"" +
                  plain.describe("#" + column + ".name") + "\"))\n";
        // The generator puts these columns into the header of its single group, so each has to
        // move to the header of its own level. The blank behind the number keeps id=1 from
        // matching id=12.
        replace("column(band=header.1 id=" + column + " ", "column(band=header." + level + " id=" + column + " ");
    }
    return definition.insert(start, groups);
}

// The generator makes no column narrower than its heading, except in forms; headings can wrap.
std::string withWidthsOfValues(const std::string& definition, const Report& form) {
    // The widths are carried over by name, so the form and this definition must call their columns
    // alike; both come from generateWord with the same select.
    Report report({"--select", definition});
    for (const std::string& name : split(form.describe("rowframe.table.columns"), '\t'))
        report.modify(name + ".width=" + form.describe(name + ".width"));
    return report.describe("rowframe.syntax");
}

// The last column of the select is the value, the one before it makes the columns, and all others the rows.
std::string crosstabOf(const std::string& grid) {
    const Report plain({"--select", grid});
    const std::vector<std::string> columns = split(plain.describe("rowframe.table.columns"), '\t');
    if (columns.size() < 3)
        throw std::runtime_error("--style crosstab wants a select of rows, columns and a value, in that order");
    // Of the columns a, b, c and d, the rows become "a, b", c makes the columns and d is the
    // value. The loop compares i + 2 with the size because a subtraction would be unsigned.
    std::string rows = columns.front();
    for (size_t i = 1; i + 2 < columns.size(); ++i)
        rows += ", " + columns[i];
    const std::string &across = columns.end()[-2], &value = columns.back(), type = plain.describe(value + ".coltype");
    // Texts, dates and times cannot be added up, so they are counted. Measures are averaged, and
    // other values are summed.
    const bool counts = type.starts_with("char") || type.starts_with("date") || type.starts_with("time");
    const bool isMeasure = selectedColumn(plain, value).isMeasure;
    const std::string total = counts ? "count(" : isMeasure ? "avg(" : "sum(";
    Report source({"--select", grid + "\ncrosstab(band=foreground rows='" + rows + "' columns='" + across +
                                   "' values='" + total + value + " for crosstab)' sourcenames='" + rows + ", " +
                                   across + ", " + value + "')"});
    if (isMeasure && plain.answerTo(value + ".format").find('0') == std::string::npos) // whole; its average is not
        source.modify(value + ".format='#,##0.00'");
    // In units of a thousandth of a centimetre, which styleOfWord chooses for a grid: a letter
    // takes 2 mm, and the room for a total 14 mm.
    constexpr int kLetter = 200, kRoomForTotal = 7 * kLetter; // behind a key, or before the name of what is added up
    const auto widthOf = [&](const std::string& column) { return std::stoi(source.describe(column + ".width")); };
    // Never makes a column narrower, so several demands on the same column can follow one another
    // in any order, and the largest holds.
    const auto widen = [&](const std::string& column, int width) {
        source.modify(column + ".width=" + std::to_string(std::max(widthOf(column), width)));
    };
    // Stops before the innermost row column, the third from the end. With a, b, c and d only a
    // gets the extra room.
    for (size_t i = 0; i + 3 < columns.size(); ++i)
        widen(columns[i], widthOf(columns[i]) + kRoomForTotal);
    widen(columns.front(), int(terminalWidth(source.answerTo(value + "_t.text"))) * kLetter + kRoomForTotal);
    widen(columns.size() > 3 ? columns[1] : value, int(terminalWidth(across)) * kLetter); // its name stands there
    // An across column 2400 wide asks for 2700, an eighth more; one of 6000 would ask for 6750 and
    // is held to 5000.
    widen(value, std::min(widthOf(across) * 9 / 8, 25 * kLetter)); // keys are the headings, in bold
    RFInstance* made = nullptr;
    // The crosstab is built from the program of source, so the widths and the format have to be
    // set by now.
    const RFWindow window = rfCrosstabDefDynamic(rfGetProgram(source.window()), &made);
    if (window == 0)
        throw std::runtime_error("--style crosstab: these columns make no crosstab");
    std::string paper = "rowframe.print.paper.size=" + std::to_string(userPaper()) + " rowframe.print.orientation=1";
    for (const std::string side : {"left", "right", "top", "bottom"})
        paper += " rowframe.print.margin." + side + "=" + plain.describe("rowframe.print.margin." + side);
    rfStgFree(window, rfModify(window, toUtf16(paper).c_str()));
    char16_t* const text = rfDescribe(window, u"rowframe.syntax");
    // The text is copied before it is freed, and freed before the window goes, because rfStgFree
    // needs that window.
    const std::string definition = toUtf8(text);
    rfStgFree(window, text);
    rfDestroyWindow(window);
    return definition;
}

// Labels are measured in thousandths of an inch, so one is 3.6 by 2.1 inches, with ten on a sheet.
// The other styles use thousandths of a centimetre, which makes their margins 1.5 cm.
std::string styleOfWord(const std::string& word) {
    const auto is = [&](const char* style) { return strcasecmp(word.c_str(), style) == 0; };
    // What a new object has by itself need not be written into the definition. The cells of a grid have lines enough.
    const std::string font = "(font.face='Arial' font.height=-" + std::to_string(kUsualPoints);
    const std::string focus = is("grid") || is("gridtree") ? "" : " edit.focusrectangle=yes";
    const std::string fonts = " column" + font + " font.weight=400" + focus + ") text" + font + " font.weight=700)";
    if (is("label"))
        return "style(type=label vertical_spread=0) rowframe(units=2 label.width=3600 label.height=2100 label.rows=5 "
               "label.columns=2)" +
               fonts;
    const std::string letter =
        is("richtext") ? " richtext.backcolor=16777215 richtext.inputfieldbackcolor=16777215" : "";
    return "style(type=" + word + ") rowframe(units=3 print.margin.left=1500 print.margin.right=1500" +
           " print.margin.top=1500 print.margin.bottom=1500" + letter + ")" + fonts;
}

// Those whose rows are laid out anew (finishing/rows_page.h).
bool hasColumnsSideBySide(const std::string& word) {
    return std::ranges::any_of(std::array{"grid", "tabular", "group", "tree", "gridtree"},
                               [&](const char* style) { return strcasecmp(word.c_str(), style) == 0; });
}

// Its columns are known only when it was called, and it may change data: once is enough.
bool callsProcedure(const std::string& select) {
    constexpr std::string_view kWord = "execute";
    // For a select of nothing but white space the minimum points at the closing null, where the
    // comparison simply fails.
    const size_t start = std::min(select.find_first_not_of(" \t\r\n"), select.size());
    return strncasecmp(select.c_str() + start, kWord.data(), kWord.size()) == 0;
}

// The other styles of the library hold what a select cannot give: a criterion, an object, reports inside.
void requireKnownStyle(const std::string& word) {
    constexpr std::array kStyles = {"grid", "tabular",  "form",  "label",    "group",
                                    "tree", "gridtree", "graph", "crosstab", "richtext"};
    if (std::ranges::none_of(kStyles, [&](const char* style) { return strcasecmp(word.c_str(), style) == 0; }))
        throw std::runtime_error(
            "--style " + word +
            ": the styles are grid, tabular, form, label, group, tree, gridtree, graph, crosstab and richtext");
}

bool isTree(const std::string& style) {
    return strcasecmp(style.c_str(), "tree") == 0 || strcasecmp(style.c_str(), "gridtree") == 0;
}

// The generator also spells out what every chart does by itself.
std::string withPlainChart(std::string definition) {
    // The last such statement is taken, and everything from there to the end gives way to the
    // short one.
    const size_t start = definition.rfind("graph(band=background ");
    return definition.replace(start, definition.npos,
                              "graph(name=gr_1 band=background x='1' y='1' width='1' height='1' sizetodisplay=1 "
                              "graphtype='7' backcolor='16777215' values.majorgridline='2')");
}

// A letter's text has the names, too, and in its own way.
std::string generateWord(const Transaction& transaction, const Options& options, const std::string& word,
                         const std::string& groups = "") {
    const std::string definition = generate(transaction, options, styleOfWord(word) + groups);
    return strcasecmp(word.c_str(), "richtext") == 0 ? definition : withShortNames(definition);
}

std::string graphOf(const Transaction& transaction, const Options& options) {
    Report graph({"--select", withPlainChart(generateWord(transaction, options, "graph"))});
    // A procedure must not be called again just to learn its columns, so the graph's own report
    // serves as their source. For a select, a second definition in the grid style does.
    if (callsProcedure(options.select))
        fillGraph(graph, graph, options.title);
    else
        fillGraph(graph, Report({"--select", generateWord(transaction, options, "grid")}), options.title);
    return graph.describe("rowframe.syntax");
}

} // namespace

// Grouping turns a table, a grid or an unnamed style into "group"; a tree, for example, keeps its
// name and takes the groups as its branches. Otherwise a named style stands as given.
std::string styleOf(const Options& options) {
    const auto is = [&](const char* style) { return strcasecmp(options.style.c_str(), style) == 0; };
    if (!options.groupBy.empty() && (is("") || is("tabular") || is("grid")))
        return "group";                                                                 // a table with groups
    return !options.style.empty() ? options.style : options.shows ? "grid" : "tabular"; // a grid's columns can be moved
}

std::string generateDefinition(const Options& options, const Login& login) {
    const Transaction transaction = connect(login);
    const std::string word = styleOf(options);
    // A style with a parenthesis is a full style text by the user. It goes to the generator as it
    // is, without the check of its name, the default fonts or the short names.
    const bool isWord = word.find('(') == word.npos;
    if (isWord)
        requireKnownStyle(word);
    if (isTree(word) && options.groupBy.empty())
        throw std::runtime_error("--style " + word + " wants a --group-by: its groups are the branches");
    if (strcasecmp(word.c_str(), "crosstab") == 0)
        return crosstabOf(generateWord(transaction, options, "grid"));
    if (strcasecmp(word.c_str(), "graph") == 0)
        return graphOf(transaction, options);
    const auto generated = [&](const std::string& groups) {
        return isWord ? generateWord(transaction, options, word, groups)
                      : generate(transaction, options, word + groups);
    };
    // One generation is enough here: there are no groups to look up, and the widths either do not
    // matter or would cost another call of the procedure.
    if (options.groupBy.empty() && (!hasColumnsSideBySide(word) || callsProcedure(options.select)))
        return generated("");
    // The form is there to be asked, not shown: it resolves the names in --group-by and knows the
    // widths that the values need.
    const Report form({"--select", generateWord(transaction, options, "form")});
    const std::vector<size_t> groups = groupColumns(form, options.groupBy);
    const std::string definition = generated(groups.empty() ? "" : groupSection(groups));
    if (!isWord || !hasColumnsSideBySide(word))
        return definition;
    // The levels come first, because withLevels searches for the generator's own wording, and
    // withWidthsOfValues returns the definition as a Report writes it.
    return withWidthsOfValues(groups.empty() ? definition : withLevels(definition, form, groups), form);
}
