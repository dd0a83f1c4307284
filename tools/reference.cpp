// Writes docs/reference.md from the engine's own tables:  build/dev/bin/reference > docs/reference.md
#include "rf/api/assembly.h"
#include "rf/engine/common/extensions.h"
#include "rf/engine/common/store/column_table.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/expr/functions/operations.h"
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
    list += (list.empty() ? "" : between) + item;
}

struct Reading {
    const RFAttributeTable* table = nullptr; // the one that was asked last
    bool isAtEnd = false;
};

// Lets a statement read the beginning of its text.
Reading read(const RFStatement& statement, const std::u16string& text) {
    std::u16string error;
    const auto instance = rfCompile(u"release 25; table(column=(type=long name=a dbname='a'))", error);
    if (statement.keyword == u"table")
        instance->columns = nullptr;
    RFCompileContext context(*instance, text);
    if (statement.parseObject)
        statement.parseObject(context);
    else
        statement.parseSettings(context);
    return {context.lastTable, context.scanner.position() == text.size()};
}

struct Subject {
    std::u16string title;
    const RFStatement* statement;
    std::u16string opening = {}; // leads from the statement to a part of it
};

std::string formOfProperty(const RFAttribute& attribute) {
    switch (attribute.kind) {
    case RFExprKind::any:
    case RFExprKind::number:
        return "\"expression\"";
    case RFExprKind::list:
        return "\"expressions\"";
    case RFExprKind::longInteger:
        return attribute.axis == RFAxis::none ? "\"number\" ƒ" : "\"length\" ƒ";
    case RFExprKind::boolean:
        return "\"yes or no\" ƒ";
    case RFExprKind::displayFormat:
        return "\"format\" ƒ";
    default:
        return "\"text\" ƒ";
    }
}

std::string formOf(const Subject& subject, std::u16string_view name, const RFAttribute& attribute) {
    std::string forms;
    for (const RFKeyword& keyword : attribute.words)
        add(forms, code(keyword.word));
    if (!forms.empty())
        return forms;
    if (attribute.codec == &kProperty)
        return formOfProperty(attribute);
    // A value is understood when the reader gets to a second one behind it.
    const auto takes = [&](std::u16string_view value) {
        const std::u16string pair = std::u16string(name) + u"=" + std::u16string(value);
        return attribute.inStatement && read(*subject.statement, subject.opening + pair + u" " + pair).isAtEnd;
    };
    const std::u16string number = ShrIntegerText(std::clamp(1, attribute.range.lowest, attribute.range.highest));
    if (takes(u"someword"))
        add(forms, "word");
    else if (takes(u"yes"))
        add(forms, "`yes`, `no`");
    if (takes(number) && attribute.range.highest < INT16_MAX)
        add(forms, std::to_string(attribute.range.lowest) + " to " + std::to_string(attribute.range.highest));
    else if (takes(number))
        add(forms, "number");
    if (takes(u"'some text'"))
        add(forms, attribute.codec->forEachProperty ? "\"value\" ƒ" : "\"text\"");
    else if (takes(u"'" + number + u"'"))
        add(forms, "\"number\"");
    return forms.empty() && attribute.inStatement ? "a form of its own" : forms;
}

using Rows = std::map<std::u16string, std::string>; // by name, without that first cell

Rows rowsOf(const Subject& subject, const RFAttributeTable& table) {
    Rows rows;
    table.forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
        std::string uses;
        if (attribute.inStatement && attribute.codec->parse)
            add(uses, attribute.required ? "**required**" : "statement");
        if (subject.opening.empty() && attribute.describable && attribute.codec->describe)
            add(uses, "Describe");
        if (subject.opening.empty() && attribute.modifiable && attribute.codec->parse)
            add(uses, "Modify");
        if (!uses.empty())
            rows.emplace(name, formOf(subject, name, attribute) + " | " + uses);
    });
    return rows;
}

void print(const Rows& rows) {
    std::cout << "\n| attribute | value | in |\n|---|---|---|\n";
    for (const auto& [name, cells] : rows)
        std::cout << "| " << code(name) << " | " << cells << " |\n";
}

// What an object has in common with the text object is told there.
void printStatements() {
    std::u16string error;
    const auto instance = rfCompile(u"release 25; table()", error);
    std::vector<Subject> subjects;
    for (const RFStatement* statement : rfStatements(*instance)) {
        subjects.push_back({std::u16string(statement->keyword), statement});
        if (statement->keyword == u"table")
            subjects.push_back({u"table(column=", statement, u"column=("});
    }
    const auto rank = [](const Subject& subject) {
        return !subject.statement->parseObject ? 0 : subject.title == u"text" ? 1 : 2;
    };
    std::ranges::stable_sort(subjects, {},
                             [&](const Subject& subject) { return std::pair(rank(subject), subject.title); });

    Rows ofText;
    for (const Subject& subject : subjects) {
        std::cout << "\n### " << code(subject.title + u"(…)" + (subject.opening.empty() ? u"" : u")")) << "\n";
        const RFAttributeTable* const table = read(*subject.statement, subject.opening + u"unknown=1").table;
        if (!table) {
            std::cout << "\nIt has no attributes of the usual form.\n";
            continue;
        }
        Rows rows = rowsOf(subject, *table);
        if (subject.statement->keyword == u"rowframe")
            for (auto& [name, cells] : rowsOf(subject, rfExtensions().reportAnswers))
                rows[name] = cells;
        std::string shared;
        std::erase_if(rows, [&](const auto& row) {
            const bool isShared = ofText.contains(row.first) && ofText[row.first] == row.second;
            if (isShared)
                add(shared, code(row.first));
            return isShared;
        });
        if (!shared.empty())
            std::cout << "\nAs for `text`: " << shared << ".\n";
        print(rows);
        if (subject.title == u"text")
            ofText = rows;
    }
}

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
    case RFExprSyntax::share:
    case RFExprSyntax::runningShare:
        return "value for range";
    default:
        break;
    }
    std::string operands;
    bool isOptional = false;
    for (const char letter : operation.operands) {
        isOptional |= letter == '|';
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
    return kWords.contains(operation.type) ? kWords.at(operation.type) : "drawing";
}

void printFunctions() {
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
        std::cout << "| `" << call << "` | " << list << " |\n";
    }
}

} // namespace

int main() {
    std::cout << R"(# Reference

Every statement, attribute and function. `tools/reference.cpp` makes this page from the engine's tables; the
[guide](guide.md) explains what a name does not.

A value shown in "quotes" is written in quotes, the others are not. ƒ marks those that may differ from row to row:
`"default~texpression"`. An attribute may stand in its statement, be asked for with Describe, or be changed with Modify.

## Statements
)";
    printStatements();
    std::cout << R"(
## Functions

Operands in brackets may be left out. A range is `all`, `group 1`, `page`, `crosstab` or `graph`; `distinct` may follow it.
)";
    printFunctions();
}
