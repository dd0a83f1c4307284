/*
 * Gathers the rows of all sections into one table, built at the first lookup and only read
 * afterwards, and finds them by name or by token. The order of sections and rows matters: rows of
 * one name keep it, and the first row of a token wins. The table holds pointers and views into the
 * sections, which must outlive it.
 */
#include "rf/engine/expr/functions/operations.h"

#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <unordered_map>

namespace {

constexpr std::u16string_view kNumberSigns = u"+-.0123456789eE";

struct Table {
    std::unordered_map<std::u16string_view, std::vector<const RFExprOperation*>> byName;
    std::vector<const RFExprOperation*> byToken;

    Table() {
        for (auto section : {rfOperators(), rfReferences(), rfChoices(), rfNumberFunctions(), rfTextFunctions(),
                             rfDateFunctions(), rfValueFunctions(), rfRowFunctions(), rfPageFunctions(),
                             rfCrosstabFunctions(), rfAggregates(), rfReportFunctions()})
            for (const RFExprOperation& operation : section)
                add(operation);
    }

    void add(const RFExprOperation& operation) {
        if (!operation.name.empty())
            byName[operation.name].push_back(&operation);
        if (size_t(operation.token) >= byToken.size())
            byToken.resize(size_t(operation.token) + 1);
        // A row without a name can be reached only through this. Gaps between tokens stay null, so
        // rfExprOperation needs a token that some row has.
        if (!byToken[size_t(operation.token)])
            byToken[size_t(operation.token)] = &operation;
    }

    std::span<const RFExprOperation* const> find(std::u16string_view name) const {
        auto found = byName.find(name);
        return found == byName.end() ? std::span<const RFExprOperation* const>() : found->second;
    }
};

const Table& table() {
    static const Table table;
    return table;
}

} // namespace

std::span<const RFExprOperation* const> rfExprFindFunction(std::u16string_view name) {
    return table().find(ShrUpper(name));
}

std::vector<const RFExprOperation*> rfExprFunctions() {
    std::vector<const RFExprOperation*> functions;
    // Operator names such as "and" or "+" equal their lower-case form and drop out; MATCH, though
    // listed among the operators, stays.
    for (const auto& [name, rows] : table().byName)
        if (name != ShrLower(name))
            functions.insert(functions.end(), rows.begin(), rows.end());
    return functions;
}

std::span<const RFExprOperation* const> rfExprFindOperator(std::u16string_view name) {
    return table().find(ShrLower(name));
}

double rfReadNumberAtStart(std::u16string_view text) {
    constexpr size_t kLongestNumber = 1000; // every length is tried, so a long run of digits would take long
    text = text.substr(std::min(text.find_first_not_of(u' '), text.size()), kLongestNumber);
    // Cuts one character at a time from the end until the rest reads as a number: "12.5e+kg"
    // starts with "12.5e+" and ends at "12.5". A text of blanks is empty here and gives 0.
    for (size_t end = std::min(text.find_first_not_of(kNumberSigns), text.size()); end > 0; --end)
        if (auto value = rfReadNumber(text.substr(0, end)))
            return *value;
    return 0;
}

const RFExprOperation& rfExprOperation(int token) {
    return *table().byToken[size_t(token)];
}
