/*
 * Turns texts into the typed values of retrieval arguments and puts such values into an instance.
 * The writer of a text decides how it is read: typed, passed and written texts take different ways
 * through readText, and arrays are split into elements before that. rfRetrieveForHost leads from
 * the strings of a host through rfInstanceArgumentsFromTexts to Retrieve. rfInstanceSetArguments
 * checks a finished list against the declared arguments and replaces them as a whole or not at
 * all.
 */
#include "rf/data/database/retrieve/arguments.h"

#include "rf/data/database/retrieve/open_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/drivers/fetched_row.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/region.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

ShrPassedValue readWritten(std::u16string_view text, RFValueType type) {
    return shrReadWritten(text, type, type == RFValueType::longInteger || type == RFValueType::unsignedLong);
}

std::optional<RFValue> readText(std::u16string_view text, RFValueType type, RFArgumentTexts writer,
                                const ShrRegion& region) {
    switch (writer) {
    case RFArgumentTexts::typed:
        return rfReadTypedArgument(text, type);
    case RFArgumentTexts::passed:
        return rfReadPassedArgument(text, type, region);
    case RFArgumentTexts::written:
        break;
    }
    // For written texts, blank means null unless the type is a text, where blanks are a value of
    // their own.
    if (!rfIsText(type) && ShrTrim(text).empty())
        return RFValueView(type);
    // What was compared with yes and no is a number in a definition.
    if (const std::optional<bool> answer = rfIsNumeric(type) ? shrReadYesOrNo(text) : std::nullopt)
        return RFValue::parse(*answer ? u"1" : u"0", type);
    return readWritten(text, type).value;
}

// A number with more digits than a double holds stays a decimal, so that takeArgument refuses it and no digits are
// lost.
std::optional<RFValue> readArgument(std::u16string_view text, RFValueType type, RFArgumentTexts writer,
                                    const ShrRegion& region) {
    // The decimal reading serves as a test. 9007199254740993 has no exact double, so it is
    // returned as a decimal, and losesDigits then makes takeArgument refuse it. Where no digits
    // are at stake, the text is read again as the number that was asked for.
    const auto digits =
        type == RFValueType::number ? readText(text, RFValueType::decimal, writer, region) : std::nullopt;
    return digits && !digits->isNull() && !ShrDbIsExactAsNumber(digits->view().decimal)
               ? digits
               : readText(text, type, writer, region);
}

// Nothing when one of them is no value of the type.
std::optional<std::vector<RFValue>> readAll(std::span<const std::optional<std::u16string>> texts, RFValueType type,
                                            RFArgumentTexts writer, const ShrRegion& region) {
    std::vector<RFValue> values;
    // A missing text becomes a null of the type and keeps its place in the list.
    for (const std::optional<std::u16string>& text : texts) {
        const std::optional<RFValue> value =
            text ? readArgument(*text, type, writer, region) : RFValue(RFValueView(type));
        if (!value)
            return std::nullopt;
        values.push_back(*value);
    }
    return values;
}

bool losesDigits(const RFValue& value, RFValueType type) {
    return type == RFValueType::number && value.type() == RFValueType::decimal && !value.isNull() &&
           !ShrDbIsExactAsNumber(value.view().decimal);
}

// False when the value does not have the declared type. A decimal may stand for a number, unless it would lose digits.
bool takeArgument(RFRetrievalArgument& argument, const RFRetrieveValue& given) {
    const bool isDecimalForNumber = argument.type == RFValueType::number && given.type == RFValueType::decimal;
    if (given.isArray != argument.isArray || (given.type != argument.type && !isDecimalForNumber))
        return false;
    // The checks come before the old values are cleared, so a refused argument is left as it was.
    if (std::ranges::any_of(given.values, [&](const RFValue& value) { return losesDigits(value, argument.type); }))
        return false;
    argument.values.clear();
    for (const RFValue& value : given.values)
        argument.values.push_back(value.isNull() ? RFValue(RFValueView(argument.type))
                                                 : value.convertedTo(argument.type).value_or(RFValue()));
    // A single argument ends up with exactly one value: an empty list gives a null, and values
    // after the first are dropped.
    if (!argument.isArray)
        argument.values.resize(1, RFValueView(argument.type));
    return true;
}

// "1,5 2,5" can mean two numbers with a decimal comma, or four numbers.
bool hasFractionsWithCommas(std::u16string_view text) {
    // True if there are at least two words and each has exactly one comma, with something on both
    // sides. "1,5" alone is only one word, "1,5 2" has a word without a comma, and in "1, 2" the
    // comma ends its word, so these three are read as lists.
    size_t count = 0;
    for (text = ShrTrim(text); !text.empty(); text = ShrTrim(text)) {
        const std::u16string_view word = text.substr(0, size_t(std::ranges::find_if(text, ShrIsBlank) - text.begin()));
        const size_t comma = word.find(u',');
        const bool isFraction = comma != word.npos && comma > 0 && comma + 1 < word.size() && word.rfind(u',') == comma;
        if (!isFraction)
            return false;
        ++count;
        text.remove_prefix(word.size());
    }
    return count > 1;
}

std::u16string takeQuoted(std::u16string_view text, size_t& at) {
    std::u16string element;
    // Starts on the opening quote and leaves `at` behind the closing one. Two quotes in a row
    // stand for one: the inner step moves to the second, which is appended, so 'it''s' gives it's.
    // If the closing quote is missing, the rest of the text is taken.
    for (++at; at < text.size(); ++at) {
        if (text[at] == u'\'' && (++at == text.size() || text[at] != u'\''))
            break;
        element += text[at];
    }
    return element;
}

} // namespace

bool rfInstanceSetArguments(RFInstance& instance, const RFRetrieveArgList& given) {
    // Works on a copy, so that a bad argument in the middle of the list leaves the instance
    // unchanged.
    std::vector<RFRetrievalArgument> arguments = instance.columns->arguments;
    // Too few values are refused. Surplus ones are ignored, since the loops below run over the
    // declared arguments.
    if (given.size() < arguments.size()) {
        rfShowMessage(instance, rfLoadMessage(RFMessage::argumentCountDiffers, arguments.size(), given.size()));
        return false;
    }
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (!takeArgument(arguments[i], given[i])) {
            rfShowMessage(instance, rfLoadMessage(RFMessage::argumentTypeDiffers, i + 1));
            return false;
        }
    }
    // Replaced only after the whole list was accepted, so that it matches the arguments stored
    // below.
    RFArgumentsLeftEmpty& leftEmpty = instance.states.of<RFArgumentsLeftEmpty>();
    leftEmpty.clear();
    for (size_t i = 0; i < arguments.size(); ++i)
        if (given[i].isLeftEmpty)
            leftEmpty.insert(i);
    instance.columns->arguments = std::move(arguments);
    return true;
}

std::optional<RFRetrieveArgList> rfInstanceArgumentsFromTexts(RFInstance& instance, RFArgumentTexts writer,
                                                              std::span<const std::optional<std::u16string>> texts) {
    const std::vector<RFRetrievalArgument>& declared = instance.columns->arguments;
    RFOpenColumns* const open = instance.states.find<RFOpenColumns>();
    // Leaves word for the open columns that a list of texts arrives as one text, which is why such
    // a list is not split below, and whether it was typed.
    if (open) {
        open->haveListsOneText = true;
        open->areTyped = writer == RFArgumentTexts::typed;
    }
    RFRetrieveArgList list;
    // A list that is too short is not reported here. rfInstanceSetArguments compares the counts.
    for (size_t i = 0; i < std::min(texts.size(), declared.size()); ++i) {
        const RFValueType type = declared[i].type;
        RFRetrieveValue& value = list.emplace_back(RFRetrieveValue{type, declared[i].isArray, {}});
        auto read = value.isArray && !(open && rfIsText(type))
                        ? rfParseArrayArgument(texts[i].value_or(u""), type, writer)
                        : readAll({&texts[i], 1}, type, writer, instance.formats.region());
        if (!read) {
            const RFRetrieveArgument& argument = instance.report->table->arguments[i];
            const std::u16string text = texts[i].value_or(u"");
            // Read once more for the message alone: a text with several possible readings gets a
            // hint to choose one, and any other names the type that is expected.
            const std::u16string doubt =
                writer == RFArgumentTexts::written && !value.isArray ? readWritten(text, type).doubt : u"";
            ShrLog(ShrLogSeverity::error,
                   u":" + argument.name +
                       (doubt.empty() ? u" takes a " + rfArgumentTypeWord(argument) + u", and got \"" + text + u"\""
                                      : u" \"" + text + u"\" can be " + doubt + u": write one of them."));
            rfShowMessage(instance, rfLoadMessage(RFMessage::argumentTypeDiffers, i + 1));
            return std::nullopt;
        }
        value.values = std::move(*read);
        // Only a blank text counts as left empty. A missing one gives a null as well, but without
        // this mark.
        value.isLeftEmpty = writer == RFArgumentTexts::written && texts[i] && ShrTrim(*texts[i]).empty();
    }
    return list;
}

std::optional<RFValue> rfReadTypedArgument(std::u16string_view text, RFValueType type) {
    const std::optional<RFValue> typed = ShrParseValue(text, type);
    // The rules for written texts are a second chance for what ShrParseValue cannot read.
    return typed ? typed : readWritten(text, type).value;
}

std::optional<RFValue> rfReadPassedArgument(std::u16string_view text, RFValueType type, const ShrRegion& region) {
    if (!rfIsText(type) && ShrTrim(text).empty())
        return RFValueView(type);
    const ShrPassedValue passed = shrReadPassed(text, type, region);
    // The possible readings go to the log, as the caller gets only the value and could not name
    // them.
    if (!passed.doubt.empty())
        ShrLog(ShrLogSeverity::error, u"\"" + std::u16string(text) + u"\" can be " + passed.doubt);
    return passed.value;
}

std::optional<std::vector<RFValue>> rfParseArrayArgument(std::u16string_view text, RFValueType type,
                                                         RFArgumentTexts writer) {
    // Written and passed lists are split at each comma, so "1,5 2,5" would silently become four
    // numbers. Typed ones are exempt, because there the region of the user decides what a comma
    // means.
    if (writer != RFArgumentTexts::typed && rfIsNumeric(type) && hasFractionsWithCommas(text)) {
        ShrLog(ShrLogSeverity::error,
               u"Commas part the values of \"" + std::u16string(text) + u"\": write fractions with a point");
        return std::nullopt;
    }
    // The elements are read with a default region, whereas single values get the region of the
    // instance.
    return readAll(rfSplitArrayArgument(text, type, writer), type, writer, ShrRegion());
}

std::vector<std::optional<std::u16string>> rfSplitArrayArgument(std::u16string_view text, RFValueType type,
                                                                RFArgumentTexts writer) {
    // In regions with a decimal comma, a comma does not separate typed numbers.
    const bool commaSeparates =
        writer != RFArgumentTexts::typed || !rfIsNumeric(type) || ShrUserRegion()->decimalPoint != u',';
    const auto isSeparator = [&](char16_t c) { return c == u',' && commaSeparates; };
    // Names of two words are one value. In the dialog people may type blanks between texts.
    const bool blankSeparates = writer == RFArgumentTexts::typed || !rfIsText(type);
    // For passed texts, "New York, Rome" gives two elements, because blanks do not part them. For
    // numbers, "1 2,3" gives three.
    std::vector<std::optional<std::u16string>> elements;
    size_t at = 0;
    const auto skipBlanks = [&] {
        while (at < text.size() && ShrIsBlank(text[at]))
            ++at;
    };
    // Each round takes one element and then the comma behind it, if there is one. A comma at the
    // end therefore adds no element: "1," is a list of one.
    for (skipBlanks(); at < text.size(); skipBlanks()) {
        if (text[at] == u'\'') {
            elements.emplace_back(takeQuoted(text, at));
        } else if (isSeparator(text[at])) {
            // A comma where an element should begin means a missing one, so "1,,2" gives 1,
            // nothing and 2. The comma itself is consumed at the end of the round.
            elements.emplace_back();
        } else {
            const size_t begin = at;
            while (at < text.size() && !(blankSeparates && ShrIsBlank(text[at])) && !isSeparator(text[at]))
                ++at;
            // Trimmed because an element that may contain blanks runs up to the comma, and takes
            // the blanks before it along.
            elements.emplace_back(ShrTrim(text.substr(begin, at - begin)));
        }
        skipBlanks();
        if (at < text.size() && isSeparator(text[at]))
            ++at;
    }
    return elements;
}

std::u16string rfNumberAsWritten(const RFValueView& number) {
    std::u16string text = number.asText();
    // Only a decimal has a scale to show. Other numbers are returned as asText gives them.
    const int scale = number.type == RFValueType::decimal ? number.decimal.scale() : 0;
    if (scale == 0)
        return text;
    if (text.find(u'.') == text.npos)
        text += u'.';
    // Fills up with zeros to the scale: 1.5 with scale 3 has its point at place 1, so the length
    // becomes 1 + 1 + 3 = 5 and the text 1.500.
    text.resize(text.find(u'.') + 1 + size_t(scale), u'0');
    return text;
}

int rfRetrieveForHost(RFRowframe& report, bool tellsEveryRow, RFRetrieveArgs arguments, RFArgumentTexts writer) {
    if (arguments.count <= 0)
        return report.Retrieve(tellsEveryRow);
    // A count without values is an error of the call and gets another code than a text that cannot
    // be read.
    if (!arguments.values)
        return ShrNoteReason(u"The values of the arguments are missing."), RF_UNKNOWN;
    RFInstance& owner = report.rowOwner().instance;
    std::vector<std::optional<std::u16string>> texts;
    // No more strings are read from the host than there are declared arguments, and no more than
    // it says it has.
    const size_t count = std::min(size_t(arguments.count), owner.columns->arguments.size());
    // A null pointer stands for a missing text and becomes a null value, while an empty string
    // stays a text.
    for (const char16_t* text : std::span(arguments.values, count))
        texts.push_back(text ? std::optional<std::u16string>(text) : std::nullopt);
    // The reason for a failure has been logged and shown by then, so only the code is returned.
    const auto values = rfInstanceArgumentsFromTexts(owner, writer, texts);
    return values ? report.Retrieve(tellsEveryRow, &*values) : RF_FAILED;
}
