#include "rf/gen/pages/argument_types.h"

#include "rf/data/database/arguments.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "runtime/database/fetched_row.h"
#include "runtime/database/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <regex>

namespace {

// "id" of "where o.id in (:a, ", "sold" of "where date(sold) = ", and "price" of "where price * 2 < ". Empty when
// something else stands there.
std::u16string comparedColumn(std::u16string_view before) {
    static const std::string kColumn = R"re(((?:[\w\x80-\xff$]+\.|"[^"]+"\.)*(?:[\w\x80-\xff$]+|"[^"]+")))re"
                                       R"re((?:\s*[-+*/]\s*[\w\x80-\xff$."]+)*)re"; // and what is calculated with it
    static const std::regex kComparison(
        R"re((?:\b(?:where|and|or|not|on|having|when)\s|[(,])\s*(?:)re" + kColumn + // what a condition begins behind
            R"re(|(?:date|datetime|sum|avg|min|max|round|abs)\s*\(\s*)re" + kColumn +
            R"re(\s*\))\s*(?:[=<>!]+|\bis(?:\s+not)?\s|\b(?:not\s+)?in\s*\((?:\s*:\w+\s*,)*|)re"
            R"re(\b(?:not\s+)?between\s(?:\s*\S+\s+and\s)?)\s*$)re",
        std::regex::icase);
    constexpr size_t kFarEnough = 400;
    const std::string text = ShrToUtf8(before.substr(before.size() - std::min(before.size(), kFarEnough)));
    std::smatch found;
    return std::regex_search(text, found, kComparison) ? ShrFromUtf8(found[1].str() + found[2].str())
                                                       : std::u16string();
}

enum class Held { unknown, numbers, dates, texts };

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

// Nothing when one of them is none.
std::optional<std::vector<RFValue>> readAll(const std::vector<RFValue>& texts, RFValueType type) {
    std::vector<RFValue> values;
    for (const RFValue& text : texts) {
        const std::optional<RFValue> value =
            text.isNull() ? RFValue(RFValueView(type)) : rfReadPassedArgument(text.view().text, type);
        if (!value)
            return std::nullopt;
        values.push_back(*value);
    }
    return values;
}

bool isDay(const RFValue& value) {
    return value.isNull() || ShrDbIsMidnight(value.view().dateTime);
}

// "2026-03", which is compared with the text of a date.
bool isPartOfDate(const RFValue& value) {
    constexpr size_t kYear = 4;
    const std::u16string_view text = value.view().text;
    return value.isNull() || (text.size() >= kYear && std::ranges::all_of(text.substr(0, kYear), ShrIsDigit));
}

// With the zeros at its end
std::u16string asWritten(const RFDecimal& number) {
    std::u16string text = number.toText();
    if (number.scale() == 0)
        return text;
    if (text.find(u'.') == text.npos)
        text += u'.';
    text.resize(text.find(u'.') + 1 + size_t(number.scale()), u'0');
    return text;
}

// "1.50" looks like a number, and may be the name of a version.
void leaveTexts(RFRetrievalArgument& argument) {
    argument.type = RFValueType::string;
    for (RFValue& value : argument.values)
        value = value.isNull() ? RFValueView(argument.type) : RFValueView::ofText(asWritten(value.view().decimal));
}

bool readAs(RFRetrievalArgument& argument, Held held) {
    if (held == Held::texts && argument.type == RFValueType::decimal)
        leaveTexts(argument);
    if (held == Held::unknown || held == Held::texts || !rfIsText(argument.type))
        return true;
    const bool areDates = held == Held::dates;
    if (areDates && std::ranges::all_of(argument.values, isPartOfDate))
        return true;
    const auto values = readAll(argument.values, areDates ? RFValueType::datetime : RFValueType::decimal);
    if (!values)
        return false;
    argument.type = !areDates                             ? RFValueType::decimal
                    : std::ranges::all_of(*values, isDay) ? RFValueType::date
                                                          : RFValueType::datetime;
    std::ranges::transform(*values, argument.values.begin(), [&](const RFValue& value) {
        return value.convertedTo(argument.type).value_or(RFValue(RFValueView(argument.type)));
    });
    return true;
}

} // namespace

int rfReadComparedArguments(RFInstance& report, CVTransaction& transaction, std::u16string_view select) {
    const auto references = rfFindArgumentRefs(select, report.rowframe->table->arguments);
    if (!references || transaction.connection->writer().dialect().looseTypesQuery.empty())
        return 0;
    for (const RFArgumentRef& reference : *references) {
        RFRetrievalArgument& argument = report.columns->arguments[size_t(reference.argument)];
        const std::u16string column = comparedColumn(select.substr(0, reference.position));
        const bool isOpen = rfIsText(argument.type) || argument.type == RFValueType::decimal;
        if (isOpen && !column.empty() && !readAs(argument, heldIn(transaction, select, column)))
            return reference.argument + 1;
    }
    return 0;
}
