#include "rf/gen/pages/argument_types.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "runtime/database/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <regex>

namespace {

// "id" of "where o.id in (:a, ". Empty when something else stands there, such as a calculation.
std::u16string comparedColumn(std::u16string_view before) {
    static const std::regex kComparison(
        R"re((?:\b(?:where|and|or|not|on|having|when)\s|[(,])\s*)re" // what a condition begins behind
        R"re(((?:[\w\x80-\xff$]+\.|"[^"]+"\.)*(?:[\w\x80-\xff$]+|"[^"]+"))\s*)re"
        R"re((?:[=<>!]+|\bis(?:\s+not)?\s|\b(?:not\s+)?in\s*\((?:\s*:\w+\s*,)*|\b(?:not\s+)?between\s(?:\s*\S+\s+and\s)?)\s*$)re",
        std::regex::icase);
    constexpr size_t kFarEnough = 400;
    const std::string text = ShrToUtf8(before.substr(before.size() - std::min(before.size(), kFarEnough)));
    std::smatch found;
    return std::regex_search(text, found, kComparison) ? ShrFromUtf8(found[1].str()) : std::u16string();
}

enum class Held { unknown, numbers, dates };

Held heldIn(CVTransaction& transaction, std::u16string_view select, std::u16string_view column) {
    const ShrSqlWriter& writer = transaction.connection->writer();
    const auto statement = ShrDbPrepare(transaction, writer.fill(writer.dialect().looseTypesQuery, u"", column));
    const ShrDbBind text{RFValueView::ofText(select)};
    if (!statement || !statement->execute({&text, 1}))
        return Held::unknown;
    constexpr ShrDbWanted kAnswer = {RFValueType::longInteger};
    statement->fetchAs({&kAnswer, 1});
    return statement->fetch() ? Held(statement->row()[0].longInteger) : Held::unknown;
}

// A part of a date may be meant, such as its year.
bool fits(std::u16string_view text, Held held) {
    if (held == Held::numbers)
        return RFValue::parse(text, RFValueType::number).has_value();
    constexpr size_t kYear = 4;
    return held != Held::dates || (text.size() >= kYear && std::ranges::all_of(text.substr(0, kYear), ShrIsDigit));
}

} // namespace

int rfFindMistypedArgument(const RFInstance& report, CVTransaction& transaction, std::u16string_view select) {
    const auto references = rfFindArgumentRefs(select, report.rowframe->table->arguments);
    if (!references || transaction.connection->writer().dialect().looseTypesQuery.empty())
        return 0;
    for (const RFArgumentRef& reference : *references) {
        const RFRetrievalArgument& argument = report.columns->arguments[size_t(reference.argument)];
        const auto isText = [](const RFValue& value) { return !value.isNull() && value.type() == RFValueType::string; };
        if (std::ranges::none_of(argument.values, isText))
            continue;
        const std::u16string column = comparedColumn(select.substr(0, reference.position));
        const Held held = column.empty() ? Held::unknown : heldIn(transaction, select, column);
        if (std::ranges::any_of(argument.values,
                                [&](const RFValue& value) { return isText(value) && !fits(value.view().text, held); }))
            return reference.argument + 1;
    }
    return 0;
}
