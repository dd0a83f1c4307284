#include "rf/gen/pages/argument_types.h"

#include "rf/data/database/arguments.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "runtime/database/sql_text.h"
#include "runtime/database/sql_writer.h"
#include "runtime/database/table_columns.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <regex>
#include <set>

namespace {

// "id" of "where o.id in (:a, ", "sold" of "where date(sold) = ", and "price" of "where (price * 2) < ". Empty when
// something else stands there.
std::u16string comparedColumn(std::u16string_view before) {
    static const std::string kColumn = R"re(((?:[\w\x80-\xff$]+\.|"[^"]+"\.)*(?:[\w\x80-\xff$]+|"[^"]+")))re",
                             kCalculation = R"re((?:\s*[-+*/]\s*[\w\x80-\xff$."]+)*)re",
                             kCalculated = kColumn + kCalculation;
    static const std::regex kComparison(
        R"re((?:\b(?:where|and|or|not|on|having|when)\b|[(,])\s*(?:)re" +
            kCalculated + // what a condition begins behind
            R"re(|\(\s*)re" + kCalculated + R"re(\s*\))re" + kCalculation +
            R"re(|(?:date|datetime|sum|avg|min|max|round|abs)\s*\(\s*)re" + kCalculated +
            R"re(\s*\))\s*(?:[=<>!]+|\bis(?:\s+not)?\s|\b(?:not\s+)?in\s*\((?:\s*:\w+\s*,)*|)re"
            R"re(\b(?:not\s+)?between\s(?:\s*\S+\s+and\s)?)\s*$)re",
        std::regex::icase);
    const std::string text = ShrToUtf8(before);
    std::smatch found;
    return std::regex_search(text, found, kComparison) ? ShrFromUtf8(found[1].str() + found[2].str() + found[3].str())
                                                       : std::u16string();
}

// "like :x", and "lower(name) = :x"
bool isAmongTexts(std::string_view before) {
    static const std::regex kTexts(R"re((?:\b(?:i?like|glob|regexp|rlike|similar)\b|\|\||)re"
                                   R"re(\b(?:lower|upper|[lr]?trim|replace|substr\w*|concat|left|right)\s*\())re"
                                   R"re((?:(?!\b(?:and|or|when|then|join)\b)[\s\S])*$)re",
                                   std::regex::icase);
    return std::regex_search(before.begin(), before.end(), kTexts);
}

// "select :day as told", which compares nothing
bool isOnlyShown(std::u16string_view select, size_t position) {
    const std::u16string before = ShrLower(ShrTrim(select.substr(0, position)));
    return ShrSqlIsInSelectList(select, position) && (before.ends_with(u',') || before.ends_with(u"select"));
}

using Held = ShrDbHeld;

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

// "8:30" and "8:30 PM", which SQLite would compare letter by letter with "08:30:00". "30:00" may be how long something
// took, and stays a text.
void readTimes(RFRetrievalArgument& argument) {
    const auto values = readAll(argument.values, RFValueType::time);
    if (!values)
        return;
    argument.type = RFValueType::time;
    argument.values = *values;
}

bool readAs(RFRetrievalArgument& argument, Held held) {
    if (held == Held::texts && argument.type == RFValueType::decimal)
        leaveTexts(argument);
    if (held == Held::times && rfIsText(argument.type))
        readTimes(argument);
    if (held == Held::unknown || held == Held::texts || held == Held::times || !rfIsText(argument.type))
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

// Who writes 3,6 or 5.3.2026 means no text, but what it is compared with does not tell.
void tellOfTexts(const RFRetrievalArgument& argument) {
    for (const RFValue& value : argument.values) {
        const std::u16string text(value.isNull() ? u"" : value.view().text);
        for (const RFValueType type : {RFValueType::decimal, RFValueType::date}) {
            const bool isPlain = ShrTrim(text).empty() || RFValue::parse(text, type);
            const std::optional<RFValue> meant = isPlain ? std::nullopt : shrReadPassed(text, type).value;
            if (meant && (type == RFValueType::decimal || shrHasWholeYear(text)))
                return ShrLog(ShrLogSeverity::warning,
                              u"\"" + text + u"\" is compared as a text: write " + meant->view().asText() +
                                  (type == RFValueType::decimal ? u" for the number" : u" for the day"));
        }
    }
}

} // namespace

int rfReadComparedArguments(RFInstance& report, CVTransaction& transaction, std::u16string_view select) {
    const auto references = rfFindArgumentRefs(select, report.rowframe->table->arguments);
    if (!references || transaction.connection->writer().dialect().looseTypesQuery.empty())
        return 0;
    std::set<int> unknown;
    for (const RFArgumentRef& reference : *references) {
        RFRetrievalArgument& argument = report.columns->arguments[size_t(reference.argument)];
        constexpr size_t kFarEnough = 400;
        const size_t begin = reference.position - std::min(reference.position, kFarEnough);
        const std::u16string_view before = select.substr(begin, reference.position - begin);
        const std::u16string column = comparedColumn(before);
        const bool isOpen = rfIsText(argument.type) || argument.type == RFValueType::decimal;
        const Held held = isOpen && !column.empty() ? ShrDbHeldIn(transaction, select, column) : Held::unknown;
        if (!readAs(argument, held))
            return reference.argument + 1;
        if (held == Held::unknown && !isAmongTexts(ShrToUtf8(before)) && !isOnlyShown(select, reference.position))
            unknown.insert(reference.argument);
    }
    for (const int number : unknown)
        if (const RFRetrievalArgument& argument = report.columns->arguments[size_t(number)]; rfIsText(argument.type))
            tellOfTexts(argument);
    return 0;
}
