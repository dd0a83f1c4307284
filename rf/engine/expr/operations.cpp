/*
 * Gathers the sections of operations into one table, built at the first lookup, and finds entries
 * by name or by token. Functions are looked up in upper case and operators in lower case, so the
 * names in the sections must be written that way. The table keeps pointers and name views into the
 * sections, which must outlive it.
 */
#include "rf/engine/expr/operations.h"

#include "runtime/text/text.h"

#include <unordered_map>

namespace {

struct Table {
    std::unordered_map<std::u16string_view, std::vector<const RFExprOperation*>> byName;
    std::vector<const RFExprOperation*> byToken;

    Table() {
        for (auto section :
             {rfOperators(), rfReferences(), rfChoices(), rfNumberFunctions(), rfTextFunctions(), rfDateFunctions(),
              rfValueFunctions(), rfRowFunctions(), rfCrosstabFunctions(), rfAggregates()})
            for (const RFExprOperation& operation : section)
                add(operation);
    }

    void add(const RFExprOperation& operation) {
        if (!operation.name.empty())
            byName[operation.name].push_back(&operation);
        if (size_t(operation.token) >= byToken.size())
            byToken.resize(size_t(operation.token) + 1);
        // Where several operations have one token, the first in section order answers for it; the
        // name index keeps them all.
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

std::span<const RFExprOperation* const> rfExprFindOperator(std::u16string_view name) {
    return table().find(ShrLower(name));
}

// The token must belong to an operation in the table, as nothing is checked here.
const RFExprOperation& rfExprOperation(int token) {
    return *table().byToken[size_t(token)];
}
