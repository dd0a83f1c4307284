// Writes docs/reference.md from the engine's own tables:  build/dev/bin/reference > docs/reference.md
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <iostream>
#include <map>
#include <set>

namespace {

using namespace rfattribute;

std::string code(std::u16string_view text) {
    return "`" + ShrToUtf8(text) + "`";
}

void add(std::string& list, const std::string& item, const char* between = ", ") {
    // The separator is written from the second item on. A list stays empty until something is
    // added, and callers take an empty one to mean that nothing was found.
    list += (list.empty() ? "" : between) + item;
}

// The outcome of one trial: which table the parser consulted and whether it came through the whole
// text.
struct Reading {
    const RFAttributeTable* table = nullptr; // the one that was asked last
    // Judged by the position of the scanner alone; what the parser returns or reports is not
    // looked at.
    bool isAtEnd = false;
};

// Lets a statement read the beginning of its text.
Reading read(const RFStatement& statement, const std::u16string& text) {
    std::u16string error;
    const auto instance = rfCompile(u"release 25; table(column=(type=long name=a dbname='a'))", error);
    // The definition compiled above already has a table with column `a`. Its columns are taken
    // out, so that a table statement under trial starts without them.
    if (statement.keyword == u"table")
        instance->columns = nullptr;
    RFCompileContext context(*instance, text);
    // A statement with parseObject describes an object, the others hold settings. The same test
    // separates the two groups in the rest of the program.
    if (statement.parseObject)
        statement.parseObject(context);
    else
        statement.parseSettings(context);
    return {context.lastTable, context.scanner.position() == text.size()};
}

// One section of the page. Mostly that is a whole statement, but `table(column=` shares its
// statement with `table` and differs by its title and opening.
struct Subject {
    std::u16string title;
    const RFStatement* statement;
    std::u16string opening = {}; // leads from the statement to a part of it
};

// Here the kind of the expression is enough and nothing is tried out. The first two forms go
// without ƒ, since their value is an expression itself.
std::string formOfProperty(const RFAttribute& attribute) {
    switch (attribute.kind) {
    case RFExprKind::any:
    case RFExprKind::number:
        return "\"expression\"";
    case RFExprKind::list:
        return "\"expressions\"";
    case RFExprKind::longInteger:
        // A whole number that belongs to an axis is a measure on the page and is called a length.
        return attribute.axis == RFAxis::none ? "\"number\" ƒ" : "\"length\" ƒ";
    case RFExprKind::boolean:
        return "\"yes or no\" ƒ";
    case RFExprKind::displayFormat:
        return "\"format\" ƒ";
    default:
        return "\"text\" ƒ";
    }
}

// Of an attribute that stands in no statement: two values of its form make a difference.
std::string formOfRequest(const Subject& subject, std::u16string_view name, const RFAttribute& attribute) {
    std::string forms;
    // Keywords settle the form at once; the trials further down are for attributes without any.
    for (const RFKeyword& keyword : attribute.words)
        add(forms, code(keyword.word));
    if (!forms.empty())
        return forms;
    // Gives `rowframe.units` for `units` of `rowframe`, `rowframe.table.sort` for `sort` of
    // `table`, and `column.x` for `x` of the object `column`.
    const std::u16string statement = subject.statement->keyword == u"rowframe" ? u"" : subject.title + u".";
    const std::u16string path =
        (subject.statement->parseObject ? u"" : u"rowframe.") + statement + std::u16string(name);
    // Compiles a new report for each value, so that no trial depends on an earlier one. Its table
    // column is named `column` because the path to an object begins with the title of its
    // statement. The answer is "!" when Modify refuses, else what Describe says afterwards, or the
    // value itself where Describe cannot be asked.
    const auto changedTo = [&](std::u16string_view value) {
        std::u16string error;
        const auto report = rfCompile(u"release 25; detail(height=9) table(column=(type=char(9) name=column dbname='a')"
                                      u" retrieve='select a from b') viewport3d(quality=1)"
                                      u" column(band=detail id=1 x='0' y='0' width='9' height='9')",
                                      error);
        const bool isRefused = rfInstanceModify(*report, path + u"=" + std::u16string(value)).has_value();
        return isRefused ? u"!" : attribute.describable ? rfInstanceDescribe(*report, path) : std::u16string(value);
    };
    // Without Describe a refusal is the one sign there is, and a request that takes even this word
    // gives none.
    if (changedTo(u"anything") != u"!" && !attribute.describable)
        return {}; // nobody can tell
    constexpr std::tuple<const char*, std::u16string_view, std::u16string_view> kForms[] = {
        {"\"text\"", u"\"'a'\"", u"\"'b'\""},
        {"\"text\"", u"'1=1'", u"'1=2'"}, // a rule
        {"`yes`, `no`", u"yes", u"no"},
        {"number", u"1", u"2"}};
    // The first pair with two different answers wins, so the order above matters. If both texts
    // are refused, "!" equals "!" and the search goes on; if `1` and `2` then come back as they
    // were set, the form is "number". A pair of which one value is refused counts as well.
    for (const auto& [form, one, other] : kForms)
        if (changedTo(one) != changedTo(other))
            return form;
    return {};
}

std::string formOf(const Subject& subject, std::u16string_view name, const RFAttribute& attribute) {
    std::string forms;
    if (attribute.codec == &kProperty)
        return formOfProperty(attribute);
    // A value is understood when the reader gets to a second one behind it.
    const auto takes = [&](std::u16string_view value) {
        // For the value `yes` of an attribute `a` the text is `a=yes a=yes`, with the opening in
        // front for a part of a statement. Attributes that stand in no statement take nothing, so
        // all trials below fail for them and the result stays empty.
        const std::u16string pair = std::u16string(name) + u"=" + std::u16string(value);
        return attribute.inStatement && read(*subject.statement, subject.opening + pair + u" " + pair).isAtEnd;
    };
    // The word is preferred. Where the parser wants its number instead, both are shown, so that a
    // keyword with the value 2 appears as `2` and the word behind it.
    for (const RFKeyword& keyword : attribute.words)
        if (takes(keyword.word))
            add(forms, code(keyword.word));
        else if (takes(ShrIntegerText(keyword.value)))
            add(forms, ShrToUtf8(ShrIntegerText(keyword.value)) + " " + ShrToUtf8(keyword.word));
    if (!forms.empty())
        return forms;
    // A number that the range allows: 1 if possible, 5 for a range from 5 to 20, and 0 for one
    // from -10 to 0. Otherwise the trial could fail because of the range and not because of the
    // form.
    const std::u16string number = ShrIntegerText(std::clamp(1, attribute.range.lowest, attribute.range.highest));
    // An attribute that takes any word would take `yes` too, so the made-up word has to be tried
    // first.
    if (takes(u"someword"))
        add(forms, "word");
    else if (takes(u"yes"))
        add(forms, "`yes`, `no`");
    // A limit of INT16_MAX or more is treated as none and gives just "number". The lower end is
    // shown as 0 at least: a range from -5 to 100 appears as "0 to 100".
    if (takes(number) && attribute.range.highest < INT16_MAX)
        add(forms,
            std::to_string(std::max(0, attribute.range.lowest)) + " to " + std::to_string(attribute.range.highest));
    else if (takes(number))
        add(forms, "number");
    // Free text is tried before a number in quotes, because an attribute that takes any text would
    // accept the number as well.
    if (takes(u"'some text'"))
        add(forms, attribute.codec->forEachProperty ? "\"value\" ƒ" : "\"text\"");
    else if (takes(u"'" + number + u"'"))
        add(forms, "\"number\"");
    if (!forms.empty() || !attribute.inStatement)
        return forms;
    // Answered by name, without a trial: the inner key is `xml` for export.xml and `xhtml` for
    // other statements.
    if (name == u"template")
        return subject.title == u"export.xml" ? R"(such as `(name="t" xml="<a/>")`)"
                                              : R"(such as `(name="t" xhtml="<a/>")`)";
    // Whole values, for what the general trials above do not recognise. The first one that the
    // parser takes is printed, so where several would do, the order decides. Each must be complete
    // with its brackets and quotes, since the same attribute follows directly behind it in the
    // trial.
    constexpr std::u16string_view kExamples[] = {u"detail",
                                                 u"allabove",
                                                 u"memory",
                                                 u"WS",
                                                 u"char(20)",
                                                 uR"("rtf")",
                                                 uR"("id='a'")",
                                                 uR"((wsdl="shop.wsdl" method="items"))",
                                                 uR"((expandedtreenodeiconname="open.png"))",
                                                 uR"((("id", COLUMN=("a", NEW, IN))))",
                                                 uR"((("since", date)))",
                                                 uR"(("a"))",
                                                 uR"((("a")))"};
    const auto example = std::ranges::find_if(kExamples, takes);
    return example == std::end(kExamples) ? "a form of its own" : "such as " + code(*example);
}

using Rows = std::map<std::u16string, std::string>; // by name, without that first cell

// Objects are refused without their place, which only letters do not need.
bool isRequired(const Subject& subject, std::u16string_view name, const RFAttribute& attribute) {
    constexpr std::u16string_view kPlace[] = {u"band", u"x", u"y", u"width", u"height"};
    return attribute.required ||
           (subject.statement->parseObject && std::ranges::find(kPlace, name) != std::end(kPlace));
}

// Asks the table for its attributes and makes one row for each that can be used somewhere. The
// cell text is the form, a bar and the uses; that bar separates the last two columns of the
// printed table.
Rows rowsOf(const Subject& subject, const RFAttributeTable& table) {
    Rows rows;
    table.forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
        std::string uses;
        // A flag alone is not enough: the codec must also have the function that does the work,
        // parse for statement and Modify, describe for Describe.
        if (attribute.inStatement && attribute.codec->parse)
            add(uses, isRequired(subject, name, attribute) ? "**required**" : "statement");
        // For a part of a statement, which has an opening, the statement is the only use that is
        // listed.
        if (subject.opening.empty() && attribute.describable && attribute.codec->describe)
            add(uses, "Describe");
        if (subject.opening.empty() && attribute.modifiable && attribute.codec->parse)
            add(uses, "Modify");
        // Modify is added last, so the end of the text tells whether it is there. Such an
        // attribute cannot be tried in a statement, and its form is found through requests
        // instead.
        const bool isOnlyModified = !attribute.inStatement && uses.ends_with("Modify");
        // If the table gives a name twice, emplace keeps the first row.
        if (!uses.empty())
            rows.emplace(name,
                         (isOnlyModified ? formOfRequest(subject, name, attribute) : formOf(subject, name, attribute)) +
                             " | " + uses);
    });
    return rows;
}

// The rows come out sorted by name, because the map is. An empty map still prints the heading.
void print(const Rows& rows) {
    std::cout << "\n| attribute | value | in |\n|---|---|---|\n";
    for (const auto& [name, cells] : rows)
        std::cout << "| " << code(name) << " | " << cells << " |\n";
}

// Needs an entry for each title whose parser consults no attribute table. printStatements uses
// at(), which throws when one is missing and so ends the program instead of leaving a gap in the
// page.
const std::map<std::u16string_view, const char*> kFormsOfTheirOwn = {
    {u"combine", "Is accepted and does nothing."},
    {u"data",
     "Rows that travel with the definition, value after value: `data(1, \"Ann\", 2026-01-31, 2, \"Ben\", null,)`."},
    {u"sparse", "`sparse(names=\"region~tcustomer\")` names columns that show a value only where it changes."},
};

// What an object has in common with the text object is told there.
void printStatements() {
    std::u16string error;
    // The list of statements is asked of an instance, so the smallest definition is compiled for
    // it.
    const auto instance = rfCompile(u"release 25; table()", error);
    std::vector<Subject> subjects;
    for (const RFStatement* statement : rfStatements(*instance)) {
        subjects.push_back({std::u16string(statement->keyword), statement});
        // The columns of a table have attributes of their own, so they get a section besides that
        // of the table.
        if (statement->keyword == u"table")
            subjects.push_back({u"table(column=", statement, u"column=("});
    }
    // Settings come first, then `text`, then the other objects. `text` has to precede those, as
    // their rows are compared with its rows.
    const auto rank = [](const Subject& subject) {
        return !subject.statement->parseObject ? 0 : subject.title == u"text" ? 1 : 2;
    };
    std::ranges::stable_sort(subjects, {},
                             [&](const Subject& subject) { return std::pair(rank(subject), subject.title); });

    Rows ofText;
    for (const Subject& subject : subjects) {
        std::cout << "\n### " << code(subject.title + u"(…)" + (subject.opening.empty() ? u"" : u")")) << "\n";
        // The made-up attribute makes the parser look up a name, which leaves the table in the
        // reading. Its value does not matter, and neither does whether the parser gets to the end.
        const RFAttributeTable* const table = read(*subject.statement, subject.opening + u"unknown=1").table;
        if (!table) {
            std::cout << "\n" << kFormsOfTheirOwn.at(subject.title) << "\n";
            continue;
        }
        Rows rows = rowsOf(subject, *table);
        // Answers from the extensions join the rows of `rowframe` and replace those of the same
        // name.
        if (subject.statement->keyword == u"rowframe")
            for (auto& [name, cells] : rowsOf(subject, rfExtensions().reportAnswers))
                rows[name] = cells;
        std::string shared;
        // A row is left out if both its name and its cells equal those of `text`; one with another
        // form or other uses stays. Testing with contains first keeps operator[] from adding empty
        // rows to ofText.
        std::erase_if(rows, [&](const auto& row) {
            const bool isShared = ofText.contains(row.first) && ofText[row.first] == row.second;
            if (isShared)
                add(shared, code(row.first));
            return isShared;
        });
        if (!shared.empty())
            std::cout << "\nAs for `text`: " << shared << ".\n";
        print(rows);
        // Until here ofText is empty, so the statements before `text`, and `text` itself, print
        // all their rows.
        if (subject.title == u"text")
            ofText = rows;
    }
}

// Puts the operands of a function into words. Functions with a syntax of their own get a fixed
// wording, the others are spelled out from their letters, one operand each.
std::string operandsOf(const RFExprOperation& operation) {
    static const std::map<char, std::string> kWords = {{'s', "text"},    {'n', "number"},       {'N', "number"},
                                                       {'m', "decimal"}, {'b', "condition"},    {'d', "date"},
                                                       {'t', "time"},    {'T', "time or date"}, {'x', "anything"}};
    switch (operation.syntax) {
    case RFExprSyntax::choice:
        return "condition, value, other value";
    case RFExprSyntax::caseOf:
        return "value when … then … else …";
    case RFExprSyntax::column:
        return "column";
    case RFExprSyntax::aggregate:
        // These two need an order and a place as well; all other aggregates fall through to the
        // wording shared with the shares.
        if (operation.name == u"LARGE" || operation.name == u"SMALL")
            return "value, order, place for range";
        [[fallthrough]];
    case RFExprSyntax::share:
    case RFExprSyntax::runningShare:
        return "value for range";
    case RFExprSyntax::crosstab:
        return operation.operands.empty() ? "value" : "value, level, text";
    default:
        break;
    }
    std::string operands;
    bool isOptional = false;
    for (const char letter : operation.operands) {
        // The bar is no operand but makes all behind it optional: "sn|n" gives "text, number,
        // [number]".
        isOptional |= letter == '|';
        // A letter without a word makes at() throw, so a new one has to be added to kWords.
        if (letter != '|')
            add(operands, isOptional ? "[" + kWords.at(letter) + "]" : kWords.at(letter));
    }
    return operands;
}

std::string resultOf(const RFExprOperation& operation) {
    static const std::map<RFExprType, std::string> kWords = {{RFExprType::text, "text"},
                                                             {RFExprType::number, "number"},
                                                             {RFExprType::decimal, "decimal"},
                                                             {RFExprType::boolean, "condition"},
                                                             {RFExprType::time, "time"},
                                                             {RFExprType::date, "date"},
                                                             {RFExprType::bitmap, "picture"},
                                                             {RFExprType::richText, "rich text"},
                                                             {RFExprType::richTextFile, "rich text"}};
    // A type that is not in the list is called a drawing, and so would be a new type until it gets
    // a word.
    return kWords.contains(operation.type) ? kWords.at(operation.type) : "drawing";
}

// What neither the name nor the operands say.
const std::map<std::string_view, const char*> kRemarks = {
    {"asc", "the code of the first character"},
    {"asca", "of the first byte in the code page, which has none for letters that it lacks: -1"},
    {"bitmap", "the picture in that file"},
    {"ceiling", "the next whole number above"},
    {"cumpct", "the sum up to this row, as a part of the whole"},
    {"cumsum", "the sum up to this row"},
    {"cumulativepercent", "as `cumpct`"},
    {"cumulativesum", "as `cumsum`"},
    {"currentrow", "the row of the cursor"},
    {"daynumber", "1 is Sunday"},
    {"daysafter", "from the first to the second"},
    {"describe", "what Describe answers"},
    {"fact", "the factorial"},
    {"fill", "the text again and again, up to that length"},
    {"filla", "as `lefta`"},
    {"fontheight", "of the object of that name"},
    {"getrow", "the row that is calculated"},
    {"gettext", "what was typed, in a validation rule; the column itself still has its old value there"},
    {"int", "the next whole number below"},
    {"isexpanded", "row, level"},
    {"large", "of the row with the highest `order`, the second highest ..."},
    {"lastpos", "where the second text begins last; 0: nowhere"},
    {"lefta", "counts in bytes of the code page; empty when the text has letters that it lacks"},
    {"lena", "in bytes of the code page; -1 when the text has letters that it lacks"},
    {"log", "natural"},
    {"logten", "to the base 10"},
    {"lookupdisplay", "what the column shows for its value"},
    {"match", "a pattern such as `^[A-Z]+$`"},
    {"mid", "from that character on, so many"},
    {"mida", "as `lefta`"},
    {"mode", "the most frequent value"},
    {"pageabs", "of the whole, also where `page()` begins anew"},
    {"pageacross", "the sheet, from the left"},
    {"percent", "a part of the whole, such as 0.25"},
    {"pi", "times the number"},
    {"pos", "where the second text begins; 0: nowhere"},
    {"posa", "as `lena`"},
    {"profileint", "file, section, key, and what counts without it"},
    {"profilestring", "file, section, key, and what counts without it"},
    {"rand", "a whole number from 1 up to that one"},
    {"relativedate", "so many days later"},
    {"relativetime", "so many seconds later on that day"},
    {"replace", "from that character on, so many, by the second text"},
    {"replacea", "as `lefta`"},
    {"righta", "as `lefta`"},
    {"round", "to so many decimals"},
    {"secondsafter", "from the first to the second"},
    {"small", "of the row with the lowest `order`, the second lowest ..."},
    {"stdev", "of a sample"},
    {"stdevp", "of all"},
    {"string", "in that display format"},
    {"truncate", "after so many decimals"},
    {"var", "of a sample"},
    {"varp", "of all"},
    {"wordcap", "Every Word Like This"},
};

void printFunctions() {
    // The key is the call as it will be printed. Variants whose operands read the same share a
    // row, such as those with `n` and `N`, which are both "number". The set names each of their
    // results once.
    std::map<std::string, std::set<std::string>> results;
    for (const RFExprOperation* operation : rfExprFunctions())
        if (operation->syntax != RFExprSyntax::internal && operation->syntax != RFExprSyntax::refused)
            results[ShrToUtf8(ShrLower(operation->name)) + "(" + operandsOf(*operation) + ")"].insert(
                resultOf(*operation));
    std::cout << "\n| function | gives |\n|---|---|\n";
    for (const auto& [call, types] : results) {
        std::string list;
        for (const std::string& type : types)
            add(list, type);
        // The remark is looked up by the name before the bracket, so all variants of a function
        // get the same one. The names in kRemarks must be in lower case, like the keys.
        const auto remark = kRemarks.find(std::string_view(call).substr(0, call.find('(')));
        std::cout << "| `" << call << "` | " << list << (remark == kRemarks.end() ? "" : ": ")
                  << (remark == kRemarks.end() ? "" : remark->second) << " |\n";
    }
}

} // namespace

int main() {
    // The text contains a bracket followed by a double quote, in the example for `evaluate`, which
    // would end a plain raw string; hence the delimiter `page`.
    std::cout << R"page(# Reference

Every statement, attribute and function. `tools/reference.cpp` makes this page from the engine's tables; the
[guide](guide.md) explains what a name does not.

A value shown in "quotes" is written in quotes, the others are not. ƒ marks those that may differ from row to row:
`"default~texpression"`. The `blur` of objects is kept, but nothing is drawn blurred.

An attribute may stand in its statement, be asked for with Describe, or be changed with Modify:

| request | |
|---|---|
| `title.color`, `#2.dbname` | of an object, or of the second column |
| `rowframe.units`, `rowframe.table.sort` | of the report, or of a statement without a name |
| `rowframe.header.height`, `rowframe.trailer.1.height` | of a band, or of a group's |
| `title.attributes`, `rowframe.objects` | lists: what can be asked, and whom |
| `evaluate("sum(amount for all)", 1)` | Describe alone: an expression, in a row |
| `title.text='Hi' title.x=9` | Modify alone: several changes have blanks between them |
| `create text(...)`, `destroy title` | Modify alone: a new object, and one less |

## Statements
)page";
    // Writes directly to the output, as printFunctions does, so the order of these calls is the
    // order of the page and each heading must be printed before its call.
    printStatements();
    std::cout << R"(
## Expressions

| operators, the strongest first | |
|---|---|
| `^`; `*` `/`; `+` `-` | `+` also joins texts |
| `between 1 and 9`, `in (1, 2)`, `like 'A%'` | also with `not` before them. `like` takes everything behind it for its pattern |
| `=` `<>` `<` `<=` `>` `>=` | |
| `and` `or` | equally strong, from left to right |
| `not` | everything behind it |

Texts stand in single or double quotes, dates and times in none: `sold > 2026-01-31`.

## Functions

Operands in brackets may be left out. A range is `all`, `group 1`, `page`, `crosstab` or `graph`; `distinct` may follow it.
`lena`, `mida` and the like count bytes instead of characters.
)";
    printFunctions();
}
