#include "tools/reference/chapters.h"

#include "rf/engine/expr/functions/operations.h"
#include "runtime/text/text.h"
#include "tools/reference/forms.h"
#include "tools/reference/meanings.h"

#include <iostream>
#include <map>
#include <set>

namespace {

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
        isOptional |= letter == '|';
        if (letter != '|')
            rfAddToList(operands, isOptional ? "[" + kWords.at(letter) + "]" : kWords.at(letter));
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

} // namespace

void rfPrintFunctions() {
    std::map<std::string, std::set<std::string>> results;
    std::map<std::string, std::string_view> meanings;
    for (const RFExprOperation* operation : rfExprFunctions()) {
        if (operation->syntax == RFExprSyntax::internal || operation->syntax == RFExprSyntax::refused)
            continue;
        const std::u16string name = ShrLower(operation->name);
        const std::string call = ShrToUtf8(name) + "(" + operandsOf(*operation) + ")";
        results[call].insert(resultOf(*operation));
        meanings[call] = rfMeaningOfFunction(name).line;
    }
    std::cout << "\n| function | gives | |\n|---|---|---|\n";
    for (const auto& [call, types] : results) {
        std::string list;
        for (const std::string& type : types)
            rfAddToList(list, type);
        std::cout << "| `" << call << "` | " << list << " | " << meanings[call] << " |\n";
    }
}
