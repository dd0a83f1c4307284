/*
 * Reads the text of one criteria cell into connector, operation and values, and writes a criterion
 * back as text. A Parser tries numbers, null tests, "like", "in" and comparisons in a fixed order,
 * and what fits none of them may still be a plain text. Numbers are read by the rules of a region
 * and kept in the form of SQL. rfTranslateCriterion builds on this: it parses a text for two
 * regions and rewrites it only where the meanings differ.
 */
#include "rf/engine/query/criterion.h"

#include "runtime/text/characters.h"
#include "runtime/text/scanner.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>

namespace {

// Other punctuation in the place of an operation makes the criterion invalid.
constexpr std::u16string_view kComparisons[] = {u"<", u"<=", u"<>", u"=", u">", u">="};

// A colon, a letter, then letters, digits or underscores: ":a_1" is a reference, ":1a" and ":" are
// not.
bool isReference(std::u16string_view text) {
    const auto belongs = [](char16_t c) { return ShrIsLetter(c) || ShrIsDigit(c) || c == u'_'; };
    return text.size() > 1 && text[0] == u':' && ShrIsLetter(text[1]) && std::ranges::all_of(text.substr(1), belongs);
}

// As SQL takes it. Unlike a field, a criterion may also hold a number that SQL alone would read: "1.5" in Germany.
std::optional<std::u16string> numberOf(std::u16string_view typed, const ShrRegion& region, int digitsKept) {
    const std::u16string text = shrWithPlainSigns(typed);
    std::vector<std::u16string> numbers = shrNumbersMeant(text, region, digitsKept);
    // The reading of SQL is tried only when the region finds no number at all. Percents are still
    // treated as the region has it.
    if (numbers.empty() && rfReadNumber(text)) {
        ShrRegion sql = rfRegionOfSql();
        sql.countsPercents = region.countsPercents;
        numbers = shrNumbersMeant(text, sql, digitsKept);
    }
    // A text that can mean several numbers is refused rather than guessed at.
    return numbers.size() == 1 ? std::optional(numbers[0]) : std::nullopt;
}

// A zero would end the statement; the others stand for arguments while it is being built.
bool isNoCharacter(char16_t c) {
    return c == 0 || (c >= 0xFDD0 && c <= 0xFDEF);
}

// Half of a surrogate pair does not survive the way to UTF-8 and back, so the comparison finds it.
bool hasHalfCharacter(std::u16string_view text) {
    return ShrFromUtf8(ShrToUtf8(text)) != text;
}

// Good for one text: parse moves the criterion out. The text and the region are only referred to
// and must live as long as the parser.
class Parser {
public:
    Parser(std::u16string_view text, RFValueType type, const ShrRegion& region, int digitsKept)
        : m_text(text), m_scanner(text), m_type(type), m_region(region), m_digitsKept(digitsKept) {}

    std::optional<RFCriterion> parse() {
        // The connector is optional and keeps the letters as typed, so its length is also its
        // length in the cell.
        if (auto connector = takeWord(u"and"); connector || (connector = takeWord(u"or")))
            m_criterion.connector = *connector;
        return readComparison() ? std::optional(std::move(m_criterion)) : std::nullopt;
    }

private:
    bool isNumeric() const { return rfIsNumeric(m_type); }

    std::optional<std::u16string> takeWord(std::u16string_view word) {
        if (!m_scanner.acceptWord(word))
            return {};
        // After accepting the word the scanner stands right behind it, so the word is cut out
        // backwards from there.
        return std::u16string(m_text.substr(m_scanner.position() - word.size(), word.size()));
    }

    // A text may begin with a word of the grammar, too: "In der Au 5".
    bool readComparison() {
        const std::u16string_view rest = ShrTrim(m_scanner.rest());
        // Numbers come first, or the sign of "-5" would be looked at as an operation. A failed
        // attempt adds no value, so the other readings start afresh.
        if (isNumeric() && addNumber(rest))
            return true;
        if (isPhrase(rest, {u"is", u"null"}))
            return askForNull(u"=");
        if (isPhrase(rest, {u"is", u"not", u"null"}))
            return askForNull(u"<>");
        // This may use up a "not" that belongs to a plain text. The tests further down therefore
        // look at "rest", which was taken before it: "not sure" remains whole.
        const bool isNot = m_scanner.acceptWord(u"not");
        if (const auto like = takeWord(u"like"))
            return m_criterion.operation = isNot ? u"not like" : *like, readValue();
        // Without a bracket behind it "in" is an ordinary word, and the text falls through to the
        // next test.
        if (const auto in = takeWord(u"in"); in && m_scanner.peek() == ShrTokenClass::open)
            return m_criterion.operation = isNot ? u"not in" : *in, readList();
        // A bare "null" asks for null in a date column only. In a text column it is the text
        // "null", and a numeric column takes no words here.
        if (ShrTokenizer(rest).peek() == ShrTokenClass::word)
            return rfIsDateTime(m_type) && isNull(rest) ? askForNull(u"=") : !isNumeric() && add(rest);
        if (m_scanner.peek() != ShrTokenClass::punctuation || rest.starts_with(u'-') || rest.starts_with(u'+'))
            return readValue();
        const std::u16string operation(*m_scanner.next(ShrTokenClass::punctuation));
        // After "=" and "<>" a bare null asks for null in columns of every type. Quoted, it is a
        // text.
        if ((operation == u"=" || operation == u"<>") && isNull(m_scanner.rest()))
            return askForNull(operation);
        m_criterion.operation = operation;
        return std::ranges::count(kComparisons, operation) > 0 && readValue();
    }

    // Works with a scanner of its own, so a failed try does not move the parser's. The words must
    // be the whole text: "is null and void" is no null test.
    static bool isPhrase(std::u16string_view text, std::initializer_list<std::u16string_view> words) {
        ShrTokenizer scanner(text);
        return std::ranges::all_of(words, [&](auto word) { return scanner.acceptWord(word); }) &&
               scanner.expect(ShrTokenClass::end);
    }
    static bool isNull(std::u16string_view text) { return isPhrase(text, {u"null"}); }

    bool askForNull(std::u16string_view operation) {
        m_criterion.operation = operation;
        return m_criterion.meansNull = true;
    }

    bool readValue() {
        const std::u16string_view rest = ShrTrim(m_scanner.rest());
        const auto quoted = takeQuoted();
        // Nothing may follow a quoted value. An unquoted one runs to the end of the text and must
        // not be empty, while '' is a valid empty text.
        if (quoted ? !m_scanner.expect(ShrTokenClass::end) : rest.empty())
            return false;
        return addValue(quoted ? std::u16string_view(*quoted) : rest);
    }

    // 'O''Neil', as in SQL, or 'O~'Neil', as in definitions.
    std::optional<std::u16string> takeQuoted() {
        const std::u16string_view rest = ShrTrim(m_scanner.rest());
        auto part = m_scanner.next(ShrTokenClass::quoted);
        if (!part)
            return {};
        std::u16string text(*part);
        // Each further part that follows with the same quote adds one quote and its text: 'O' and
        // then 'Neil' make O'Neil. A quote of the other kind ends the value.
        while (m_scanner.following() == rest[0] && (part = m_scanner.next(ShrTokenClass::quoted)))
            text.append(1, rest[0]) += *part;
        return text;
    }

    bool readList() {
        m_criterion.isList = true;
        if (!m_scanner.expect(ShrTokenClass::open))
            return false;
        if (!(isNumeric() ? readListedNumbers() : readListedTexts()))
            return false;
        return m_scanner.expect(ShrTokenClass::close) && m_scanner.expect(ShrTokenClass::end);
    }

    bool readListedTexts() {
        // At least one value is needed, and one after each comma, so "()" and "(a,)" are refused.
        do {
            if (!readListed())
                return false;
        } while (m_scanner.accept(u','));
        return true;
    }

    bool readListed() {
        if (const auto quoted = takeQuoted())
            return add(*quoted);
        // An unquoted text ends at a comma or a closing bracket; one that contains either must be
        // quoted. If neither follows, it takes the rest, and the missing bracket is noticed by
        // readList.
        const size_t length = std::min(m_scanner.rest().find_first_of(u",)"), m_scanner.rest().size());
        const std::u16string_view listed = ShrTrim(m_scanner.rest().substr(0, length));
        m_scanner.moveTo(m_scanner.position() + length);
        return !listed.empty() && add(listed);
    }

    bool readListedNumbers() {
        // A comma can separate numbers and be a decimal point as well, so the list is split as a
        // whole and not piece by piece.
        const std::u16string_view list = m_scanner.rest().substr(0, m_scanner.rest().find(u')'));
        const auto isNumber = [&](std::u16string_view text) {
            return numberOf(text, m_region, m_digitsKept).has_value();
        };
        const std::vector<std::u16string_view> numbers = shrSplitNumbers(list, isNumber);
        m_scanner.moveTo(m_scanner.position() + list.size());
        // "12,50" may be one number, and two.
        const bool isDoubtful = numbers.size() == 2 && m_digitsKept != 0 && m_region.decimalPoint == u',' &&
                                !ShrIsBlank(numbers[1].data()[-1]) && isNumber(list);
        return !isDoubtful && !numbers.empty() &&
               std::ranges::all_of(numbers, [&](std::u16string_view number) { return addNumber(number); });
    }

    bool addValue(std::u16string_view value) {
        // A numeric column takes a ":name" as it stands. The numbers of a list do not come this
        // way, so references are not accepted there.
        return isNumeric() && !isReference(value) ? addNumber(value) : add(value);
    }

    bool addNumber(std::u16string_view text) {
        const auto number = numberOf(text, m_region, m_digitsKept);
        return number && add(*number);
    }

    bool add(std::u16string_view value) {
        m_criterion.values.emplace_back(value);
        return std::ranges::none_of(value, isNoCharacter) && !hasHalfCharacter(value);
    }

    const std::u16string_view m_text;
    ShrTokenizer m_scanner;
    const RFValueType m_type;
    const ShrRegion& m_region;
    const int m_digitsKept;
    RFCriterion m_criterion;
};

} // namespace

bool RFCriterion::isOr() const {
    return ShrEqualsIgnoringCase(connector, u"or");
}

std::optional<std::u16string_view> RFCriterion::reference() const {
    // Lists and null tests are ruled out first, for a null test has no values[0]. The result is a
    // view into the criterion, without the colon, and ends with it.
    return !isList && !meansNull && isReference(values[0]) ? std::optional(std::u16string_view(values[0]).substr(1))
                                                           : std::nullopt;
}

std::optional<RFCriterion> rfParseCriterion(std::u16string_view text, RFValueType type, const ShrRegion& region,
                                            int digitsKept) {
    return Parser(text, type, region, digitsKept).parse();
}

const ShrRegion& rfRegionOfSql() {
    // With no thousands separator, no sign is taken as grouping digits. The region is built once
    // and shared.
    static const ShrRegion region = [] {
        ShrRegion withoutGroups;
        withoutGroups.thousandsSeparator = u'\0';
        return withoutGroups;
    }();
    return region;
}

std::u16string rfCriterionText(const RFCriterion& criterion) {
    // An "or" with "in" and the values 1 and 2 gives "or in (1, 2)". Values are written without
    // quotes, which suits the numbers and moments that are passed here.
    std::u16string text = criterion.connector + (criterion.connector.empty() ? u"" : u" ") + criterion.operation + u' ';
    std::u16string_view separator = criterion.isList ? u"(" : u"";
    for (const std::u16string& value : criterion.values) {
        text.append(separator) += value;
        separator = u", ";
    }
    return text + (criterion.isList ? u")" : u"");
}

std::u16string rfTranslateCriterion(std::u16string_view text, RFValueType type, int digitsKept, const ShrRegion& from,
                                    const ShrRegion& to) {
    std::optional<RFCriterion> meant = rfParseCriterion(text, type, from, digitsKept);
    // Texts, dates and null tests do not depend on the region and are returned as typed. So is a
    // number that both regions read alike, which spares the user's own spelling. With a decimal
    // comma in "from", ">1,5" becomes "> 1.5" for SQL.
    if (!meant || meant == rfParseCriterion(text, type, to, digitsKept))
        return std::u16string(text);
    // Some regions read "1.125" as 1125, but none reads "1.1250" so. Only such a value gets the zero, for it would turn
    // "1.25" into 1250.
    for (std::u16string& value : meant->values)
        if (value.find(u'.') != value.npos && numberOf(value, to, digitsKept) != value)
            value.insert(std::min(value.find_first_of(u"eE"), value.size()), 1, u'0');
    return rfCriterionText(*meant);
}
