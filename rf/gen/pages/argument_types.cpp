#include "rf/gen/pages/argument_types.h"

#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/database/retrieve/retrieve_text.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/gen/pages/values/compared.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/expected_arguments.h"
#include "runtime/database/select/tokens.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Held = ShrDbHeld;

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

bool isDay(const RFValue& value) {
    return value.isNull() || ShrDbIsMidnight(value.view().dateTime);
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

// "{1,2}" of "1, 2", as PostgreSQL reads lists.
std::u16string asList(std::u16string_view text) {
    if (ShrTrim(text).starts_with(u'{'))
        return std::u16string(text);
    std::u16string list;
    for (const std::optional<std::u16string>& element :
         rfSplitArrayArgument(text, RFValueType::string, RFArgumentTexts::passed))
        ShrDbAppendToList(list, {element ? RFValueView::ofText(*element) : RFValueView()});
    return (list.empty() ? u"{" : list) + u"}";
}

// What an argument is compared with in all its places.
struct Compared {
    Held held = Held::unknown;
    bool isUnclear = false; // at one of them
    bool isText = false;    // the database takes it for one
};

// Reads the texts of an argument as what they are compared with. A text that could mean something else as well is never
// passed on: it would choose other rows in silence.
class Reader {
public:
    Reader(RFRetrievalArgument& argument, std::u16string_view name) : m_argument(argument), m_name(name) {}

    // Says what is wrong; empty: nothing.
    std::u16string read(const Compared& compared, bool isOpen) {
        if (m_argument.type == RFValueType::decimal && compared.held == Held::texts)
            leaveTexts(m_argument);
        if (!rfIsText(m_argument.type))
            return {};
        switch (compared.held) {
        case Held::flags:
            readAnswers();
            return take(RFValueType::decimal, u"yes and no", u"1 or 0");
        case Held::numbers:
            return take(RFValueType::decimal, u"numbers", u"1234.5");
        case Held::dates:
        case Held::moments:
            return takeDays(compared.held);
        case Held::times: // "30:00" may be a duration, and stays a text
            readAll(RFValueType::time);
            return {};
        case Held::lists:
            for (RFValue& value : m_argument.values)
                if (!value.isNull())
                    value = RFValueView::ofText(asList(value.view().text));
            return {};
        case Held::unknown:
            if (const RFValueType type = typeByLook(); isOpen && !compared.isText && type != RFValueType::string)
                return take(type, type == RFValueType::decimal ? u"numbers" : u"days", u"2026-01-31");
            return compared.isUnclear ? doubtOfText() : u"";
        case Held::texts:
            return {};
        }
        return {};
    }

private:
    // Pages show "Yes" and "No" for them.
    void readAnswers() {
        for (RFValue& value : m_argument.values) {
            const std::u16string_view word = value.isNull() ? std::u16string_view() : value.view().text;
            if (const bool isYes = shrIsSameText(word, u"yes"); isYes || shrIsSameText(word, u"no"))
                value = RFValueView::ofText(isYes ? u"1" : u"0");
            else if (const std::optional<RFValue> answer = ShrParseAnswer(word, RFValueType::decimal))
                value = RFValueView::ofText(answer->view().asText());
        }
    }

    // False when one of them is no such value.
    bool readAll(RFValueType type) {
        std::vector<RFValue> values;
        for (const RFValue& text : m_argument.values) {
            const std::u16string_view written = text.isNull() ? std::u16string_view() : text.view().text;
            const ShrPassedValue passed = ShrTrim(written).empty() ? ShrPassedValue{RFValue(RFValueView(type)), {}}
                                                                   : shrReadPassed(written, type);
            if (!passed.value) {
                m_wrong = written;
                m_doubt = passed.doubt;
                return false;
            }
            values.push_back(*passed.value);
        }
        m_argument.type = type;
        m_argument.values = std::move(values);
        return true;
    }

    std::u16string take(RFValueType type, std::u16string_view what, std::u16string_view example) {
        if (readAll(type))
            return {};
        const std::u16string shown = nameOf(m_wrong);
        return m_doubt.empty() ? shown + u" is compared with " + std::u16string(what) + u": write it like " +
                                     std::u16string(example) + u"."
                               : shown + u" can be " + m_doubt + u": write one of them.";
    }

    // Where days are compared as texts, "2025-12-31" sorts before "2025-12-31 00:00:00", so that days are passed
    // without a time.
    std::u16string takeDays(Held held) {
        std::u16string mistake = take(RFValueType::datetime, u"days", u"2026-01-31");
        if (mistake.empty() && held == Held::dates && std::ranges::all_of(m_argument.values, isDay)) {
            m_argument.type = RFValueType::date;
            for (RFValue& value : m_argument.values)
                value = value.convertedTo(RFValueType::date).value_or(RFValue(RFValueView(RFValueType::date)));
        }
        return mistake;
    }

    // That of all values, where it looks the same in every country. Else that of texts.
    RFValueType typeByLook() const {
        std::optional<RFValueType> type;
        for (const RFValue& value : m_argument.values) {
            const RFValueType own = value.isNull() ? RFValueType::string : ::typeByLook(value.view().text);
            type = !type || own == *type ? own : RFValueType::string;
        }
        return type.value_or(RFValueType::string);
    }

    // "3,6" and "5.3.2026" look like a number and a day in somebody's country.
    std::u16string doubtOfText() const {
        for (const RFValue& value : m_argument.values) {
            const std::u16string_view text = value.isNull() ? std::u16string_view() : value.view().text;
            for (const RFValueType type : {RFValueType::decimal, RFValueType::date}) {
                if (ShrTrim(text).empty() || RFValue::parse(text, type) ||
                    (type == RFValueType::date && !shrHasWholeYear(text)))
                    continue;
                const ShrPassedValue meant = shrReadPassed(text, type);
                if (!meant.value && meant.doubt.empty())
                    continue;
                return nameOf(text) + u" may be a text or a " + (type == RFValueType::date ? u"day" : u"number") +
                       u" here: write " + (meant.value ? std::u16string(meant.value->view().asText()) : meant.doubt) +
                       u", or let the select cast " + m_name + u" to a text.";
            }
        }
        return {};
    }

    std::u16string nameOf(std::u16string_view text) const { return m_name + u" \"" + std::u16string(text) + u"\""; }

    RFRetrievalArgument& m_argument;
    const std::u16string m_name;
    std::u16string m_wrong, m_doubt;
};

// What the database itself expects, by the number of the argument.
std::vector<std::vector<ShrDbType>> expectedTypes(const RFInstance& instance, CVTransaction& transaction,
                                                  std::u16string_view select) {
    const std::vector<RFRetrieveArgument>& arguments = instance.report->table->arguments;
    std::vector<std::vector<ShrDbType>> types(arguments.size());
    const auto references = rfFindArgumentRefs(select, arguments);
    if (!references || transaction.connection->isWorking()) // a refused question might end the work of a host
        return types;
    std::u16string question;
    std::vector<size_t> asked; // for the arguments with these numbers
    size_t end = 0;
    for (const RFArgumentRef& reference : *references) {
        question.append(select, end, reference.position - end);
        end = reference.position + reference.length;
        const bool hasType = !rfIsTestedForNull(select.substr(end));
        question += hasType ? u"?" : u"null";
        if (hasType)
            asked.push_back(size_t(reference.argument));
    }
    const auto statement = transaction.connection->prepare(question.append(select, end));
    const auto told = dynamic_cast<ShrDbExpectedArguments*>(statement.get());
    const std::vector<ShrDbType> expected = told ? told->expectedTypes() : std::vector<ShrDbType>();
    for (size_t i = 0; i < std::min(expected.size(), asked.size()); ++i)
        types[asked[i]].push_back(expected[i]);
    return types;
}

// Where one place compares texts, the argument must be a text: a computed text never equals a number.
Compared comparedAt(std::span<const RFComparedArgument> places, std::u16string_view name,
                    std::span<const ShrDbType> expected) {
    Compared all;
    for (const RFComparedArgument& place : places)
        if (ShrEqualsIgnoringCase(place.name, name)) {
            all.held = all.held == Held::unknown || place.held == Held::texts ? place.held : all.held;
            all.isUnclear |= place.held == Held::unknown && place.isCompared;
        }
    for (const ShrDbType type : expected) {
        const Held held = rfHeldAs(type);
        all.isText |= held == Held::texts;
        if (held != Held::unknown && held != Held::texts)
            all = {held};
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

std::u16string rfReadComparedArguments(RFInstance& instance, CVTransaction& transaction, std::u16string_view select,
                                       bool areOpen) {
    std::vector<RFRetrievalArgument>& arguments = instance.columns->arguments;
    if (arguments.empty())
        return {};
    RFCatalogue catalogue(transaction);
    RFSelectValues values(catalogue, select);
    const std::vector<RFComparedArgument> places = rfComparedArguments(values);
    const std::vector<std::vector<ShrDbType>> expected = expectedTypes(instance, transaction, select);
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::u16string& name = instance.report->table->arguments[i].name;
        const Compared compared = comparedAt(places, name, expected[i]);
        if (std::u16string mistake = Reader(arguments[i], u':' + name).read(compared, areOpen); !mistake.empty())
            return mistake;
    }
    return {};
}
