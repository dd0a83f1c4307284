#include "rf/gen/pages/argument_types.h"

#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/gen/pages/values/compared.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/tokens.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Held = ShrDbHeld;

// Nothing when one text is not a value of the type.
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

// Whether the text has the digits and signs of the pattern, where 0 stands for any digit.
bool isLike(std::u16string_view text, std::u16string_view pattern) {
    return std::ranges::equal(text, pattern,
                              [](char16_t c, char16_t wanted) { return wanted == u'0' ? ShrIsDigit(c) : c == wanted; });
}

constexpr std::u16string_view kDay = u"0000-00-00", kMinute = u"00:00";

// Recognises only notations that mean the same in every country. A number that begins with a zero is a code.
RFValueType typeByLook(std::u16string_view text) {
    if (isLike(text, kDay))
        return RFValueType::date;
    if (text.size() > kDay.size() && isLike(text.substr(0, kDay.size()), kDay) &&
        (text[kDay.size()] == u' ' || text[kDay.size()] == u'T') &&
        isLike(text.substr(kDay.size() + 1, kMinute.size()), kMinute))
        return RFValueType::datetime;
    const std::u16string_view digits = text.substr(text.starts_with(u'-'));
    const size_t point = std::min(digits.find(u'.'), digits.size());
    const std::u16string_view whole = digits.substr(0, point), fraction = digits.substr(point);
    const bool isNumber = !whole.empty() && std::ranges::all_of(whole, ShrIsDigit) && fraction != u"." &&
                          std::ranges::all_of(fraction.substr(!fraction.empty()), ShrIsDigit);
    return isNumber && (whole.size() == 1 || whole[0] != u'0') ? RFValueType::decimal : RFValueType::string;
}

// "2026-03", which is compared with the text of a date.
bool isPartOfDate(const RFValue& value) {
    return value.isNull() || isLike(value.view().text, u"0000") || isLike(value.view().text, u"0000-00");
}

// With trailing zeros
std::u16string asWritten(const RFDecimal& number) {
    std::u16string text = number.toText();
    if (number.scale() == 0)
        return text;
    if (text.find(u'.') == text.npos)
        text += u'.';
    text.resize(text.find(u'.') + 1 + size_t(number.scale()), u'0');
    return text;
}

// Turns numbers back into texts for columns of texts: "1.50" may be the name of a version.
void leaveTexts(RFRetrievalArgument& argument) {
    argument.type = RFValueType::string;
    for (RFValue& value : argument.values)
        value = value.isNull() ? RFValueView(argument.type) : RFValueView::ofText(asWritten(value.view().decimal));
}

// Converts "8:30" and "8:30 PM" to times, because SQLite compares texts letter by letter with "08:30:00". "30:00" may
// be a duration and stays a text.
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
    const bool areDates = ShrDbAreDays(held);
    if (areDates && std::ranges::all_of(argument.values, isPartOfDate))
        return true;
    const auto values = readAll(argument.values, areDates ? RFValueType::datetime : RFValueType::decimal);
    if (!values)
        return false;
    // Where days are compared as texts, "2025-12-31" sorts before "2025-12-31 00:00:00", so that days are passed
    // without a time.
    const bool areTold = held == Held::dates && std::ranges::all_of(*values, isDay);
    argument.type = !areDates ? RFValueType::decimal : areTold ? RFValueType::date : RFValueType::datetime;
    std::ranges::transform(*values, argument.values.begin(), [&](const RFValue& value) {
        return value.convertedTo(argument.type).value_or(RFValue(RFValueView(argument.type)));
    });
    return true;
}

// Warns about values such as 3,6 or 5.3.2026, which look like a number or day in the user's notation but are compared
// as texts, because the type of the other side is unknown.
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

// For arguments whose type nothing else tells. False for a date that does not exist, such as 2026-02-30.
bool readByLook(RFRetrievalArgument& argument) {
    std::optional<RFValueType> type;
    for (const RFValue& value : argument.values)
        if (const RFValueType own = value.isNull() ? RFValueType::string : typeByLook(value.view().text);
            !type || own == *type)
            type = own;
        else
            type = RFValueType::string;
    if (!type || *type == RFValueType::string)
        return true;
    const auto values = readAll(argument.values, *type);
    if (values) {
        argument.type = *type;
        argument.values = *values;
    }
    return values.has_value();
}

// What one argument is compared with in all its places.
struct Compared {
    Held held = Held::unknown;
    bool isUnclear = false; // at one of them
};

Compared comparedAt(std::span<const RFComparedArgument> places, std::u16string_view name) {
    Compared all;
    for (const RFComparedArgument& place : places)
        if (ShrEqualsIgnoringCase(place.name, name)) {
            // Where one place compares texts, the argument must be a text: a computed text never equals a number.
            all.held = all.held == Held::unknown || place.held == Held::texts ? place.held : all.held;
            all.isUnclear |= place.held == Held::unknown && !place.isShown;
        }
    return all;
}

} // namespace

std::vector<RFRetrieveArgument> rfArgumentsOfSelect(std::u16string_view select) {
    std::vector<RFRetrieveArgument> arguments;
    const ShrSqlTree tree = ShrSqlRead(select);
    for (const ShrSqlToken& token : ShrSqlTokens(select))
        if (token.kind == ShrSqlToken::Kind::argument &&
            std::ranges::none_of(arguments, [&](const RFRetrieveArgument& known) {
                return ShrEqualsIgnoringCase(known.name, token.text.substr(1));
            }))
            arguments.push_back({std::u16string(token.text.substr(1)), RFValueType::string, false});
    for (const ShrSqlNode& node : tree.nodes) // "region in (:regions)"
        if (node.kind == ShrSqlNode::Kind::operation && node.name == u"in" && node.operands.size() == 2)
            if (const ShrSqlNode& list = tree.nodes[size_t(node.operands[1])]; list.kind == ShrSqlNode::Kind::argument)
                for (RFRetrieveArgument& argument : arguments)
                    argument.isList |= ShrEqualsIgnoringCase(argument.name, list.name.substr(1));
    return arguments;
}

int rfReadComparedArguments(RFInstance& instance, CVTransaction& transaction, std::u16string_view select,
                            bool areOpen) {
    std::vector<RFRetrievalArgument>& arguments = instance.columns->arguments;
    if (arguments.empty())
        return 0;
    RFCatalogue catalogue(transaction);
    RFSelectValues values(catalogue, select);
    const std::vector<RFComparedArgument> places = rfComparedArguments(values);
    for (size_t i = 0; i < arguments.size(); ++i) {
        RFRetrievalArgument& argument = arguments[i];
        const Compared compared = comparedAt(places, instance.report->table->arguments[i].name);
        const bool mayChange = rfIsText(argument.type) || argument.type == RFValueType::decimal;
        const bool isOpen = areOpen && compared.held == Held::unknown;
        if (mayChange && !(isOpen ? readByLook(argument) : readAs(argument, compared.held)))
            return int(i) + 1;
        if (compared.isUnclear && rfIsText(argument.type) &&
            !transaction.connection->writer().dialect().heldQuery.empty())
            tellOfTexts(argument);
    }
    return 0;
}
