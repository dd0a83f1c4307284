/*
 * Turns the texts that people write for the arguments of a select into typed values.
 * comparedArguments collects what each argument is compared with, from the select and from the
 * database, and a Reader then converts the values of one argument by that. The conversion runs
 * either directly on the arguments of an instance, or later in a retrieval, through a callback
 * that rfRetrieveForPeople puts into the states of the instance. Messages are passed back as
 * texts, and an empty one means success.
 */
#include "rf/gen/pages/argument_types.h"

#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/database/retrieve/open_columns.h"
#include "rf/data/database/retrieve/retrieve_text.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/gen/pages/values/compared.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/painted_select.h"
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
    // Texts of different length are never alike, so the pattern also fixes the length. Only the
    // form is checked: "2026-99-99" passes.
    return std::ranges::equal(text, pattern,
                              [](char16_t c, char16_t wanted) { return wanted == u'0' ? ShrIsDigit(c) : c == wanted; });
}

constexpr std::u16string_view kDay = u"0000-00-00", kMinute = u"00:00";

// Recognises only notations that mean the same in every country. A number that begins with a zero is a code.
RFValueType typeByLook(std::u16string_view text) {
    if (isLike(text, kDay))
        return RFValueType::date;
    // What follows the minute is not looked at, so "2026-01-31T18:30:15" is a datetime as well.
    if (text.size() > kDay.size() && isLike(text.substr(0, kDay.size()), kDay) &&
        (text[kDay.size()] == u' ' || text[kDay.size()] == u'T') &&
        isLike(text.substr(kDay.size() + 1, kMinute.size()), kMinute))
        return RFValueType::datetime;
    // Drops one minus. "-12.50" is parted into "12" and ".50"; without a point the fraction is
    // empty.
    const std::u16string_view digits = text.substr(text.starts_with(u'-'));
    const size_t point = std::min(digits.find(u'.'), digits.size());
    const std::u16string_view whole = digits.substr(0, point), fraction = digits.substr(point);
    const bool isNumber = !whole.empty() && std::ranges::all_of(whole, ShrIsDigit) && fraction != u"." &&
                          std::ranges::all_of(fraction.substr(!fraction.empty()), ShrIsDigit);
    // "0.5" is a number, because its whole part is a single digit, and "007" is a text. So are
    // "5." and ".5", which lack digits on one side.
    return isNumber && (whole.size() == 1 || whole[0] != u'0') ? RFValueType::decimal : RFValueType::string;
}

// A null counts as a day, so that it does not force a time upon the other values of a list.
bool isDay(const RFValue& value) {
    return value.isNull() || ShrDbIsMidnight(value.view().dateTime);
}

// Numbers keep their digits: "1.50" may be the name of a version.
RFValue asText(const RFValue& value) {
    return value.isNull() ? RFValueView(RFValueType::string) : RFValueView::ofText(rfNumberAsWritten(value.view()));
}

// The type and the values have to change together, or the argument would hold values of another
// type than it says.
void leaveTexts(RFRetrievalArgument& argument) {
    argument.type = RFValueType::string;
    for (RFValue& value : argument.values)
        value = asText(value);
}

// "30:00" is no time of day, and stays a text.
bool isDuration(std::u16string_view text) {
    return text.find(u':') != text.npos &&
           std::ranges::all_of(ShrTrim(text), [](char16_t c) { return ShrIsDigit(c) || c == u':' || c == u'.'; });
}

// What an argument is compared with in all its places.
struct Compared {
    RFComparedWith with;
    bool isUnclear = false; // at one of them
    bool isText = false;    // the database takes it for one
};

// Reads the texts of an argument as what they are compared with. A text that could mean something else as well is never
// passed on: it would choose other rows in silence.
class Reader {
public:
    // Keeps a reference and changes the argument in place, so the argument has to outlive the
    // reader. With isTyped a text is first tried with ShrParseValue.
    Reader(RFRetrievalArgument& argument, std::u16string_view name, bool isTyped = false)
        : m_argument(argument), m_name(name), m_isTyped(isTyped) {}

    // Says what is wrong; empty: nothing. With `isOneText` the values of a list are still in one.
    std::u16string read(const Compared& compared, bool isOpen, bool isOneText) {
        // The order of the steps matters. Numbers for a text column become texts first, other
        // typed values are left alone, and a list in one text is split before its elements are
        // read one by one.
        const auto& [held, shape, isEnd] = compared.with;
        if (m_argument.type == RFValueType::decimal && held == Held::texts)
            leaveTexts(m_argument);
        if (!rfIsText(m_argument.type))
            return {};
        if (shape != ShrDbShape::one)
            return readSeveral(held, shape);
        if (isOneText && m_argument.isArray)
            if (std::u16string mistake = split(held); !mistake.empty())
                return mistake;
        if (held != Held::unknown)
            return readAs(held, isEnd);
        // The look decides only where nothing else is known: the comparison tells nothing, the
        // select is open and the database does not take the value for a text. "2026-01-31" then
        // becomes a date, while "5.3.2026" stays a text and may be doubted below.
        if (const RFValueType type = typeByLook(); isOpen && !compared.isText && type != RFValueType::string)
            return take(type, type == RFValueType::decimal ? u"numbers" : u"days", u"2026-01-31");
        return compared.isUnclear ? doubtOfText() : u"";
    }

private:
    std::u16string readAs(Held held, bool isEnd) {
        // Each kind comes with its own word and example for the message. Texts and unknown kinds
        // are left as they are.
        switch (held) {
        case Held::flags:
            // Has to come first, since take reads numbers, and a "Yes" is none until it has become
            // "1".
            readAnswers();
            return take(RFValueType::decimal, u"yes and no", u"yes or no");
        case Held::wholeNumbers:
        case Held::numbers:
            // readAll hands this on to shrReadWritten, so it is set before.
            m_isWhole = held == Held::wholeNumbers;
            return take(RFValueType::decimal, u"numbers", u"1234.5");
        case Held::dates:
        case Held::moments:
            // Only the end of a period in a column with times keeps its midnight.
            return takeDays(held == Held::moments && isEnd);
        case Held::times:
            // When readAll fails it leaves the refused text in m_wrong and the argument untouched.
            // If that text is a duration, the argument is passed on as the text it was.
            return readAll(RFValueType::time) || isDuration(m_wrong) ? u"" : refusal(u"times", u"18:30");
        default:
            return {};
        }
    }

    // Pages show "Yes" and "No" for them.
    void readAnswers() {
        // Nulls and other words stay as they are, so a "maybe" is refused afterwards as no number.
        for (RFValue& value : m_argument.values)
            if (const auto answer = value.isNull() ? std::nullopt : shrReadYesOrNo(value.view().text))
                value = RFValueView::ofText(*answer ? u"1" : u"0");
    }

    // False when one of them is no such value.
    bool readAll(RFValueType type) {
        // The values are collected aside and replace the old ones only when all of them could be
        // read. An argument is therefore never half converted.
        std::vector<RFValue> values;
        for (const RFValue& text : m_argument.values) {
            const std::u16string_view written = text.isNull() ? std::u16string_view() : text.view().text;
            // A null or blank text becomes a null of the wanted type.
            const std::optional<RFValue> typed = ShrTrim(written).empty() ? RFValue(RFValueView(type))
                                                 : m_isTyped              ? ShrParseValue(written, type)
                                                                          : std::nullopt;
            const ShrPassedValue passed = typed ? ShrPassedValue{typed, {}} : shrReadWritten(written, type, m_isWhole);
            if (!passed.value) {
                // For the message in refusal: the doubt is filled when the text has more than one
                // meaning, and empty when it has none.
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
        return readAll(type) ? u"" : refusal(what, example);
    }

    // For example: :from "abc" is compared with days: write it like 2026-01-31.
    std::u16string refusal(std::u16string_view what, std::u16string_view example) const {
        const std::u16string shown = nameOf(m_wrong);
        return m_doubt.empty() ? shown + u" is compared with " + std::u16string(what) + u": write it like " +
                                     std::u16string(example) + u"."
                               : shown + u" can be " + m_doubt + u": write one of them.";
    }

    // Where days are compared as texts, "2025-12-31" sorts before "2025-12-31 00:00:00", so that days are passed
    // without a time, but for the end of a period.
    std::u16string takeDays(bool isEnd) {
        // Read as datetime first, so that a written time is accepted and kept.
        std::u16string mistake = take(RFValueType::datetime, u"days", u"2026-01-31");
        if (!mistake.empty() || isEnd)
            return mistake;
        // Of "2026-01-31" and "2026-02-01 18:30" the first is passed as a date and the second with
        // its time. The argument becomes a date only when all of its values are days.
        if (std::ranges::all_of(m_argument.values, isDay))
            m_argument.type = RFValueType::date;
        for (RFValue& value : m_argument.values)
            if (isDay(value))
                value = value.convertedTo(RFValueType::date).value_or(RFValue(RFValueView(RFValueType::date)));
        return mistake;
    }

    // Commas part the values of a list, but "12,5" is one number in many countries.
    std::u16string split(Held held) {
        // The whole list is in the first value, which is the only one looked at.
        if (m_argument.values.empty() || m_argument.values[0].isNull())
            return {};
        // A copy, because the values that hold the text are cleared before it is split.
        const std::u16string text(m_argument.values[0].view().text);
        // Whole numbers have no decimal comma, so "12,5" can only be two of them and needs no
        // question.
        const std::optional<std::u16string> number = held == Held::numbers && text.find(u',') != text.npos
                                                         ? shrReadNumberInAnyWay(text, ShrRegion()).withComma
                                                         : std::nullopt;
        if (number)
            return nameOf(text) + u" can be " + *number + u" or several numbers: write " + *number +
                   u", or a blank behind each comma.";
        m_argument.values.clear();
        // With an apostrophe the elements are quoted, and the splitter for texts below has to take
        // them apart.
        if ((held == Held::numbers || held == Held::wholeNumbers) && text.find(u'\'') == text.npos) {
            const auto isNumber = [](std::u16string_view part) {
                const ShrNumberReadings readings = shrReadNumberInAnyWay(part, ShrRegion());
                return readings.withPoint || readings.withComma;
            };
            for (const std::u16string_view number : shrSplitNumbers(text, isNumber))
                m_argument.values.push_back(RFValueView::ofText(number));
            return {};
        }
        // An element without a value becomes a null, not an empty text.
        for (const std::optional<std::u16string>& element :
             rfSplitArrayArgument(text, RFValueType::string, RFArgumentTexts::passed))
            m_argument.values.push_back(element ? RFValueView::ofText(*element) : RFValueView(RFValueType::string));
        return {};
    }

    // As PostgreSQL reads several values in one text.
    std::u16string readSeveral(Held held, ShrDbShape shape) {
        // Each value is brought into the database's notation for itself and stays a text. Blank
        // values and those with quotation marks are passed on unchanged.
        for (RFValue& value : m_argument.values) {
            const std::u16string text(ShrTrim(value.isNull() ? std::u16string_view() : value.view().text));
            if (text.empty() || text.find(u'"') != text.npos) // in its own notation
                continue;
            std::u16string several;
            if (std::u16string mistake =
                    shape == ShrDbShape::range ? asRange(text, held, several) : asList(text, held, several);
                !mistake.empty())
                return mistake;
            value = RFValueView::ofText(several);
        }
        return {};
    }

    // "{1,2}" of "1, 2"
    std::u16string asList(std::u16string_view text, Held held, std::u16string& list) const {
        // Braces that are already there are taken off, so that "{1,2}" and "1, 2" go the same way.
        if (text.size() > 1 && text.starts_with(u'{'))
            text = text.substr(1, text.size() - 2);
        RFRetrievalArgument parts{m_argument.name, RFValueType::string, true, {RFValueView::ofText(text)}};
        // A second reader works on a temporary argument, which gives the elements the same rules
        // and messages as an ordinary list and leaves m_argument alone.
        Reader reader(parts, m_name, m_isTyped);
        std::u16string mistake = reader.split(held);
        if (mistake.empty())
            mistake = reader.readAs(held, false);
        for (const RFValue& part : parts.values)
            ShrDbAppendToList(list, {part});
        // A list without elements still needs its opening brace, and becomes "{}".
        list = (list.empty() ? u"{" : list) + u"}";
        return mistake;
    }

    // "[2026-01-01,)" of "[1.1.2026, )"
    std::u16string asRange(std::u16string_view text, Held held, std::u16string& range) const {
        const size_t comma = text.find(u',');
        // Set before the test, so that a text that is no range goes back as it came.
        range = text;
        // Exactly one comma is allowed. "[1,5,3,5]" with decimal commas could not be parted with
        // certainty.
        const bool isRange = (text[0] == u'[' || text[0] == u'(') && comma != text.npos && comma == text.rfind(u',');
        if (!isRange) // the database says what is wrong, or knows a word for it
            return {};
        // An end left out becomes a null in readAs and is written as nothing again, which leaves
        // that side open. The brackets are taken over, since they tell whether an end belongs to
        // the range.
        RFRetrievalArgument ends{m_argument.name,
                                 RFValueType::string,
                                 true,
                                 {RFValueView::ofText(ShrTrim(text.substr(1, comma - 1))),
                                  RFValueView::ofText(ShrTrim(text.substr(comma + 1, text.size() - comma - 2)))}};
        std::u16string mistake = Reader(ends, m_name, m_isTyped).readAs(held, false);
        const auto textOf = [](const RFValue& end) { return end.isNull() ? std::u16string() : end.view().asText(); };
        range = text[0] + textOf(ends.values[0]) + u',' + textOf(ends.values[1]) + text.back();
        return mistake;
    }

    // That of all values, where it looks the same in every country. Else that of texts.
    RFValueType typeByLook() const {
        std::optional<RFValueType> type;
        for (const RFValue& value : m_argument.values) {
            const RFValueType own = value.isNull() ? RFValueType::string : ::typeByLook(value.view().text);
            // The first difference makes it a text, and a text it stays, because no later value
            // can change it back. A null looks like a text, so a list with one is not typed by its
            // look. The two colons call the function outside, which this method hides.
            type = !type || own == *type ? own : RFValueType::string;
        }
        return type.value_or(RFValueType::string);
    }

    // "3,6" and "5.3.2026" look like a number and a day in somebody's country.
    std::u16string doubtOfText() const {
        for (const RFValue& value : m_argument.values) {
            const std::u16string_view text = value.isNull() ? std::u16string_view() : value.view().text;
            for (const RFValueType type : {RFValueType::decimal, RFValueType::date}) {
                // What parse accepts has a fixed notation and needs no question, and a date
                // without its whole year is not taken for a day.
                if (ShrTrim(text).empty() || RFValue::parse(text, type) ||
                    (type == RFValueType::date && !shrHasWholeYear(text)))
                    continue;
                const ShrPassedValue meant = shrReadWritten(text, type);
                // Neither a reading nor several of them: the text cannot be meant as this type.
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
    const bool m_isTyped;
    bool m_isWhole = false; // it can only be a whole number
    std::u16string m_wrong, m_doubt;
};

// What the database itself takes, by the number of the argument.
std::vector<std::vector<ShrDbTaken>> takenTypes(const RFInstance& instance, CVTransaction& transaction,
                                                std::u16string_view select) {
    // The result has one list for each argument of the definition, even when nothing could be
    // asked. comparedArguments relies on that size.
    const std::vector<RFRetrieveArgument>& arguments = instance.report->table->arguments;
    std::vector<std::vector<ShrDbTaken>> types(arguments.size());
    const auto references = rfFindArgumentRefs(select, arguments);
    if (!references || transaction.connection->isWorking()) // a refused question might end the work of a host
        return types;
    std::u16string question;
    std::vector<size_t> asked; // for the arguments with these numbers
    size_t end = 0;
    // Copies the select piece by piece and puts a placeholder where an argument stood. An argument
    // gets a new number at each place: "a > :x or b = :x" becomes "a > $1 or b = $2", and both
    // answers go to x.
    for (const RFArgumentRef& reference : *references) {
        question.append(select, end, reference.position - end);
        end = reference.position + reference.length;
        // A test for null tells nothing about the type, so this place gets a plain null and no
        // number.
        const bool hasType = !rfIsTestedForNull(select.substr(end));
        if (hasType)
            asked.push_back(size_t(reference.argument));
        question += hasType ? u'$' + ShrIntegerText(int64_t(asked.size())) : u"null";
    }
    const std::vector<ShrDbTaken> taken = ShrDbTakenValues(transaction, question.append(select, end));
    // The database may answer for fewer places than were asked.
    for (size_t i = 0; i < std::min(taken.size(), asked.size()); ++i)
        types[asked[i]].push_back(taken[i]);
    return types;
}

Compared comparedAt(std::span<const RFComparedArgument> places, std::u16string_view name,
                    std::span<const ShrDbTaken> taken) {
    Compared all;
    // The same argument may stand at several places, whatever the case of its letters, and
    // rfEither joins what they say.
    for (const RFComparedArgument& place : places)
        if (ShrEqualsIgnoringCase(place.name, name)) {
            all.with = rfEither(all.with, place.with);
            // A single comparison with something unknown is enough to make the argument unclear.
            all.isUnclear |= place.with.held == Held::unknown && place.isCompared;
        }
    RFComparedWith told;
    for (const ShrDbTaken& type : taken) {
        const Held held = rfHeldAs(type.type);
        all.isText |= held == Held::texts || held == Held::unknown;
        // That the database takes a plain text is noted in isText, but does not replace what the
        // select says. The end of a period comes from the select, as a type cannot tell it.
        if (held != Held::texts || type.shape != ShrDbShape::one)
            told = rfEither(told, {held, type.shape, all.with.isEnd});
    }
    // Of "price > ? * 2" a database says that it is whole.
    const bool isKnownBetter = told.held == Held::wholeNumbers && all.with.held == Held::numbers;
    // The answer of the database replaces everything, including both flags, which are false again
    // afterwards.
    if ((told.held != Held::unknown || told.shape != ShrDbShape::one) && !isKnownBetter)
        all = {.with = told};
    return all;
}

// By the number of the argument.
std::vector<Compared> comparedArguments(const RFInstance& instance, CVTransaction& transaction,
                                        std::u16string_view select) {
    RFCatalogue catalogue(transaction);
    RFSelectValues values(catalogue, select);
    const std::vector<RFComparedArgument> places = rfComparedArguments(values, catalogue.dialect().product);
    const std::vector<std::vector<ShrDbTaken>> taken = takenTypes(instance, transaction, select);
    std::vector<Compared> compared;
    for (size_t i = 0; i < taken.size(); ++i)
        compared.push_back(comparedAt(places, instance.report->table->arguments[i].name, taken[i]));
    return compared;
}

// A declared date counts as a moment too, so that the end of a period is treated like that of a
// datetime. Texts give unknown, since they say nothing about what was meant.
Held heldAs(RFValueType declared) {
    switch (declared) {
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        return Held::wholeNumbers;
    case RFValueType::date:
    case RFValueType::datetime:
        return Held::moments;
    case RFValueType::time:
        return Held::times;
    default:
        return rfIsNumeric(declared) ? Held::numbers : Held::unknown;
    }
}

// Gives each declared argument its value. Says what is wrong; empty: nothing.
std::u16string readWritten(RFInstance& instance, CVTransaction& transaction,
                           std::span<const std::optional<std::u16string>> texts) {
    // Expects no more texts than there are declared arguments, because all three lists are used
    // with the same index.
    std::vector<Compared> all = comparedArguments(instance, transaction, instance.report->table->source);
    for (size_t i = 0; i < texts.size(); ++i) {
        RFRetrievalArgument& argument = instance.columns->arguments[i];
        // No text was given: the argument keeps what it has.
        if (!texts[i])
            continue;
        const std::u16string name = u':' + instance.report->table->arguments[i].name;
        Compared& compared = all[i];
        compared.isUnclear = false; // the definition tells what it is
        // The declared type is used only where neither the select nor the database tells one.
        if (compared.with.held == Held::unknown)
            compared.with.held = heldAs(argument.type);
        // Reads into a separate argument of texts, because the reader leaves most typed arguments
        // alone. The values are brought to the declared type afterwards.
        RFRetrievalArgument read{
            argument.name, RFValueType::string, argument.isArray, {RFValueView::ofText(*texts[i])}};
        if (std::u16string mistake = Reader(read, name).read(compared, false, true); !mistake.empty())
            return mistake;
        argument.values.clear();
        for (const RFValue& value : read.values) {
            const bool isDayOfMoment = value.type() == RFValueType::date && argument.type == RFValueType::datetime;
            const bool isUnread = rfIsText(value.type()) && !rfIsText(argument.type) && !value.isNull();
            // A day for a datetime stays a date, so that it is passed without a time as takeDays
            // decided. A text that the reader left as it was gets another reading in the declared
            // type, and a text argument takes numbers with their digits as written.
            const std::optional<RFValue> own = isDayOfMoment    ? value
                                               : value.isNull() ? RFValue(RFValueView(argument.type))
                                               : isUnread       ? shrReadWritten(value.view().text, argument.type).value
                                               : rfIsText(argument.type) ? asText(value)
                                                                         : value.convertedTo(argument.type);
            if (!own)
                return name + u" takes a " + rfArgumentTypeWord(instance.report->table->arguments[i]) +
                       u", and got \"" + *texts[i] + u"\".";
            argument.values.push_back(*own);
        }
    }
    return {};
}

} // namespace

// Lists each name once, in the order of its first place and without the colon. All begin as texts;
// their types are found later from what they are compared with.
std::vector<RFRetrieveArgument> rfArgumentsOfSelect(std::u16string_view select) {
    std::vector<RFRetrieveArgument> arguments;
    const ShrSqlTree tree = ShrSqlRead(select);
    for (const ShrSqlToken& token : ShrSqlTokens(select))
        if (token.kind == ShrSqlToken::Kind::argument &&
            std::ranges::none_of(arguments, [&](const RFRetrieveArgument& known) {
                return ShrEqualsIgnoringCase(known.name, token.text.substr(1));
            }))
            arguments.push_back({std::u16string(token.text.substr(1)), RFValueType::string, false});
    // Only "in" with one argument as its whole right side marks a list. "in (:a, :b)" has more
    // operands, and both stay single values.
    for (const ShrSqlNode& node : tree.nodes) // "region in (:regions)"
        if (node.kind == ShrSqlNode::Kind::operation && node.name == u"in" && node.operands.size() == 2)
            if (const ShrSqlNode& list = tree.nodes[size_t(node.operands[1])]; list.kind == ShrSqlNode::Kind::argument)
                for (RFRetrieveArgument& argument : arguments)
                    argument.isList |= ShrEqualsIgnoringCase(argument.name, list.name.substr(1));
    return arguments;
}

// Converts the arguments of the instance in place and writes the types it found into declared,
// which needs room for all of them. It stops at the first mistake, when the arguments before it
// are already converted.
std::u16string rfReadComparedArguments(RFInstance& instance, CVTransaction& transaction, std::u16string_view select,
                                       bool areOpen, std::span<RFRetrieveArgument> declared) {
    std::vector<RFRetrievalArgument>& arguments = instance.columns->arguments;
    if (arguments.empty())
        return {};
    const std::vector<Compared> all = comparedArguments(instance, transaction, select);
    RFOpenColumns& open = instance.states.of<RFOpenColumns>();
    // Taken back at once, because after this reading the values of a list are separate and must
    // not be split again.
    const bool areOneText = std::exchange(open.haveListsOneText, false);
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::u16string& name = instance.report->table->arguments[i].name;
        const Compared& compared = all[i];
        // Noted before the reading, which may turn the blank text into a null that looks like any
        // other.
        if (const std::vector<RFValue>& given = arguments[i].values; given.size() == 1 && rfIsText(given[0].type()) &&
                                                                     !given[0].isNull() &&
                                                                     ShrTrim(given[0].view().text).empty())
            instance.states.of<RFArgumentsLeftEmpty>().insert(i);
        if (std::u16string mistake =
                Reader(arguments[i], u':' + name, open.areTyped).read(compared, areOpen, areOneText);
            !mistake.empty())
            return mistake;
        // Another time the value may have a time of day.
        const bool mayHaveTime = arguments[i].type == RFValueType::date && compared.with.held == Held::moments;
        // "2026-01-31" for a column with times is passed as a date this time, but declared as
        // datetime.
        declared[i].type = mayHaveTime ? RFValueType::datetime : arguments[i].type;
    }
    return {};
}

// Goes one of three ways: it repeats the last values, it leaves the texts to rfRetrieveForHost, or
// it lets the retrieval read them by what the select compares them with.
int rfRetrieveForPeople(RFRowframe& report, RFRetrieveArgs arguments) {
    RFInstance& owner = report.rowOwner().instance;
    const std::vector<RFRetrievalArgument>& declared = owner.columns->arguments;
    const auto hasValue = [](const RFRetrievalArgument& each) { return !each.values.empty(); };
    // Nothing was passed and nobody may be asked, but all arguments still have values: retrieve
    // with the same ones.
    if (arguments.count <= 0 && !declared.empty() && !rfMayAskUser(owner) && std::ranges::all_of(declared, hasValue)) {
        RFRetrieveArgList same;
        for (const RFRetrievalArgument& each : declared)
            same.push_back({each.type, each.isArray, each.values});
        return report.Retrieve(false, &same);
    }
    const RFTable& table = *owner.report->table;
    const bool isSelect =
        table.kind == RFTableKind::select && !owner.states.find<RFOpenColumns>() && !ShrIsPaintedSelect(table.source);
    // The maximum keeps a negative count from becoming a huge size. Fewer texts than arguments
    // also go to the host's way, so that the loop below never reads behind the end.
    if (!isSelect || !arguments.values || size_t(std::max(arguments.count, 0)) < declared.size() || declared.empty())
        return rfRetrieveForHost(report, false, arguments, RFArgumentTexts::written);
    std::vector<std::optional<std::u16string>> texts;
    RFRetrieveArgList later; // the select gives them their values
    for (size_t i = 0; i < declared.size(); ++i) {
        // A null pointer means that no text was given, which is not the same as a blank one; that
        // is marked in the last member.
        const char16_t* const text = arguments.values[i];
        texts.push_back(text ? std::optional<std::u16string>(text) : std::nullopt);
        later.push_back({declared[i].type, declared[i].isArray, {}, text && ShrTrim(text).empty()});
    }
    // The reading needs the transaction, so it is left here for the retrieval. The texts are
    // captured as copies, the instance by reference.
    owner.states.of<RFWrittenArguments>().read = [&owner, texts](CVTransaction& transaction) {
        const std::u16string mistake = readWritten(owner, transaction, texts);
        return mistake.empty() || transaction.fail(-1, mistake);
    };
    const int rows = report.Retrieve(false, &later);
    // The retrieval may have ended the instance, whose states are then left alone. Otherwise the
    // callback is removed, or a later retrieval could read these old texts again.
    if (!owner.hasEnded())
        owner.states.of<RFWrittenArguments>().read = nullptr;
    return rows;
}
