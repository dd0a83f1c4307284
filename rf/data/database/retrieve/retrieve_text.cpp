/*
 * Turns the text of a table's select or procedure call into the statement to send, with the
 * arguments replaced by "?" or by literals. RetrieveText first swaps each reference to an argument
 * for a two-character marker, so that the conversion of a painted select and the parsers see one
 * plain name there. It then sorts the references by their surroundings and copies the text,
 * writing at each marker what the database, the type and the value call for. Bound values are
 * collected in the order of their "?". One argument that cannot be written gives up the whole
 * statement.
 */
#include "rf/data/database/retrieve/retrieve_text.h"

#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/query/criteria_sql.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/painted_select.h"
#include "runtime/database/select/scanner.h"
#include "runtime/database/select/select.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/database/select/tokens.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Marks an argument in the text; the character behind it is the number of the reference. The marker is no valid
// character, so that no select contains it, and a parser of SQL reads both as a name.
constexpr char16_t kMarker = u'\uFDD0';
constexpr char16_t kFirstReference = u'\u4E00';
// The numbers run from 0 to 0x7FFF, so the last reference is U+CDFF. That stays below the
// surrogates at U+D800, and each number fits one char16_t.
constexpr size_t kMostReferences = 0x8000; // databases take fewer

// The references must be sorted by position and must not overlap: the text between two of them is
// copied from the end of the former, and the difference would wrap otherwise. With "a = :x and b =
// :x" both places get a number of their own, 0 and 1, though they name one argument.
std::u16string markReferences(const std::u16string& source, const std::vector<RFArgumentRef>& references) {
    std::u16string text;
    size_t copied = 0;
    for (size_t i = 0; i < references.size(); ++i) {
        const RFArgumentRef& reference = references[i];
        text.append(source, copied, reference.position - copied);
        text += kMarker;
        text += char16_t(kFirstReference + i);
        copied = reference.position + reference.length;
    }
    return text.append(source, copied);
}

// A select may be a call by its text: "1 execute report :a".
bool isCall(std::u16string_view sql) {
    // Skips a leading result count and blanks. For a text of nothing else find_first_not_of gives
    // npos, which min turns into the full length. The beginnings end with a blank, so that a name
    // such as "executed" is no call.
    constexpr std::u16string_view kBeginnings[] = {u"exec ", u"execute ", u"use proc "};
    sql.remove_prefix(std::min(sql.find_first_not_of(u"0123456789 "), sql.size()));
    return std::ranges::any_of(kBeginnings, [&](std::u16string_view beginning) {
        return ShrEqualsIgnoringCase(sql.substr(0, beginning.size()), beginning);
    });
}

// A comparison with null is never true in SQL: "= null" becomes "IS NULL".
void appendNullComparison(std::u16string& text) {
    // Cuts the operator and one blank on either side off the text, but just when it returns true;
    // otherwise the text stays as it was. "a = " becomes "a", and the caller makes "a IS NULL" of
    // it.
    const auto endsWithout = [&text](std::u16string_view operation) {
        std::u16string_view before = text;
        if (before.ends_with(u' '))
            before.remove_suffix(1);
        if (!before.ends_with(operation))
            return false;
        before.remove_suffix(operation.size());
        // This "=" is the end of a longer operator. Cutting it from "a <= " would leave "a <", so
        // the text is kept and becomes "a <= NULL".
        if (operation == u"=" && !before.empty() && std::u16string_view(u"!<>").find(before.back()) != before.npos)
            return false;
        if (before.ends_with(u' '))
            before.remove_suffix(1);
        text.resize(before.size());
        return true;
    };
    if (endsWithout(u"="))
        text += u" IS NULL";
    else if (endsWithout(u"<>"))
        text += u" IS NOT NULL";
    else
        text += u"NULL";
}

// "= ''" behind an argument asks whether it was left empty.
bool isComparedWithEmptyText(std::u16string_view behind) {
    // Reads two tokens: the operator, then a literal that must be exactly two quotes. The check
    // for the end comes between them, so a text that stops after the operator is no match.
    ShrSqlScanner next(behind);
    next.nextToken();
    const bool isComparison = next.text() == u"=" || next.text() == u"<>" || next.text() == u"!=";
    return isComparison && next.nextToken() != ShrSqlPiece::end && next.text() == u"''";
}

// Whether a literal needs a blank before it. Without one, "5-" and "-1" would make a comment, "like" and "E'..'" one
// word, and "!=" and "-1" an unknown operator.
bool wouldMerge(std::u16string_view before, char16_t first) {
    if (before.empty())
        return false;
    const char16_t last = before.back();
    // A negative number needs the blank behind other operator characters: "a -" and "-1" become "a
    // - -1". Behind a plain "=" it can follow at once.
    if (first == u'-')
        return before.ends_with(u"!=") || std::u16string_view(u"-~!@#%^&|").find(last) != before.npos;
    // A quote counts too, because two literals in a row would read as one with a quote inside: 'a'
    // and 'b' would make 'a''b'.
    return ShrIsLetter(last) || ShrIsDigit(last) || last == u'_' || last == u'\'';
}

// The marked references that stand in functions and in "case", where their type decides about that of the others.
std::u16string referencesInCalls(std::u16string_view source) {
    // Words that the scanner takes for names but that may stand before a parenthesis without
    // calling anything. Without this list the reference in "x in (:a)" would count as an argument
    // of a function.
    constexpr std::u16string_view kNoFunctions =
        u" in and or not where on when then else from join as having values any all some exists between like is ";
    std::u16string references;
    // One entry for each open level, true for a call or a "case". A reference counts when any
    // level around it is true, so the one in "coalesce((:a), b)" is found through the inner
    // parenthesis.
    std::vector<bool> open; // parentheses, and "case"
    bool isBehindName = false;
    for (const ShrSqlToken& token : ShrSqlTokens(source)) {
        if (token.kind == ShrSqlToken::Kind::open || token.isWord(u"case"))
            open.push_back(isBehindName || token.isWord(u"case"));
        else if ((token.kind == ShrSqlToken::Kind::close || token.isWord(u"end")) && !open.empty())
            open.pop_back();
        else if (token.text.starts_with(kMarker) && std::ranges::count(open, true) > 0)
            references += token.text[1];
        isBehindName = token.isName() && !token.isAnyWord(kNoFunctions);
    }
    return references;
}

// Those beside one of these signs, also in parentheses of their own.
std::u16string referencesBeside(std::span<const std::u16string_view> signs, std::u16string_view source) {
    using Kind = ShrSqlToken::Kind;
    std::u16string references;
    const std::vector<ShrSqlToken> tokens = ShrSqlTokens(source);
    const auto isSign = [&](size_t at) { return at < tokens.size() && std::ranges::count(signs, tokens[at].text) > 0; };
    for (size_t at = 0; at < tokens.size(); ++at) {
        if (!tokens[at].text.starts_with(kMarker))
            continue;
        // For the first token, at - 1 wraps to the largest size_t. The bounds checks in the loop
        // and in isSign then reject it, as they do a position behind the last token.
        size_t before = at - 1, behind = at + 1;
        // Steps outwards while a pair of parentheses encloses just the reference: in "b + ((:a))"
        // two steps reach the "+".
        while (before < tokens.size() && behind < tokens.size() && tokens[before].kind == Kind::open &&
               tokens[behind].kind == Kind::close) {
            --before;
            ++behind;
        }
        if (isSign(before) || isSign(behind))
            references += tokens[at].text[1];
    }
    return references;
}
constexpr std::u16string_view kCalculations[] = {u"+", u"-", u"*", u"/", u"%"};
constexpr std::u16string_view kComparisons[] = {u"=", u"<>", u"!=", u"<", u">", u"<=", u">="};

// Those that are compared with a value in JSON, which may be the number 14 or the text "14".
std::u16string referencesForJson(std::u16string_view source) {
    constexpr std::u16string_view kEqualities[] = {u"=", u"==", u"<>", u"!="};
    std::u16string references;
    // Most selects have no JSON, and this cheap search spares them the parse into a tree.
    if (source.find(u"->>") == source.npos && ShrLower(source).find(u"json_extract") == source.npos)
        return references;
    const ShrSqlTree tree = ShrSqlRead(source);
    for (const ShrSqlNode& node : tree.nodes) {
        if (node.kind != ShrSqlNode::Kind::operation || std::ranges::count(kEqualities, node.name) == 0)
            continue;
        const ShrSqlNode &left = tree.nodes[size_t(node.operands[0])], &right = tree.nodes[size_t(node.operands[1])];
        // Counts with the JSON on the left and the reference on the right, as appendForJson
        // rewrites the operator that stands directly before the value.
        if ((left.name == u"->>" || left.isIn(u" json_extract ")) && right.name.starts_with(kMarker))
            references += right.name[1];
    }
    return references;
}

// Good for one call of build(), which moves the result out. It keeps references to the instance
// and the transaction, and the bound values point into the instance's arguments, so these must
// outlive the statement.
class RetrieveText {
public:
    RetrieveText(const RFInstance& instance, const CVTransaction& transaction)
        : m_instance(instance), m_table(*instance.report->table), m_arguments(instance.columns->arguments),
          m_transaction(transaction), m_writer(transaction.connection->writer()),
          m_isProcedure(m_table.kind == RFTableKind::procedure) {}

    std::optional<RFRetrieveSql> build() {
        const auto written =
            rfHasCriteriaRows(m_instance) ? rfSelectWithCriteria(m_instance, m_writer) : m_table.source;
        const auto references = written ? rfFindArgumentRefs(*written, m_table.arguments) : std::nullopt;
        // More references would run past the characters set aside for their numbers.
        if (!references || references->size() > kMostReferences)
            return std::nullopt;
        // Their positions hold for the written text alone. Once the text is marked and converted,
        // just the argument numbers are of use.
        m_references = *references;
        std::u16string source = markReferences(*written, m_references);
        const bool isPainted = ShrIsPaintedSelect(source);
        if (isPainted) {
            auto select = ShrSelectToSql(source, m_writer);
            if (!select)
                return std::nullopt;
            source = std::move(*select);
        }
        if (isPainted || m_references.empty())
            source = ShrSqlJoinLines(source);
        // Must be known before the first value is written: in a call, "@a = " passes a value, and
        // a null there has to stay NULL instead of turning into "IS NULL".
        m_isCall = m_isProcedure || isCall(source);
        const bool binds = bindsValues();
        // Built from the final text, because the loop asks it by position in this very string. A
        // later change to source would shift the answers.
        const ShrSqlSelectLists lists(source);
        const ShrSqlDialect& dialect = m_writer.dialect();
        // References whose type the database could not tell from a "?". Those whose argument is no
        // text are written as literals, which show their type.
        const std::u16string withoutType = dialect.bindsTexts     ? referencesInCalls(source)
                                           : dialect.guessesTypes ? referencesBeside(kCalculations, source)
                                                                  : u"";
        // A database that takes the type of a value from what it is compared with needs none there.
        const std::u16string compared = dialect.guessesTypes ? referencesBeside(kComparisons, source) : u"";
        const std::u16string forJson = dialect.columnsTakeAll ? referencesForJson(source) : u"";
        const RFArgumentsLeftEmpty* const leftEmpty = m_instance.states.find<RFArgumentsLeftEmpty>();
        bool isDone = true;
        for (size_t i = 0; i < source.size(); ++i) {
            // A marker takes two characters. The position for lists.has() is that of the marker,
            // so it is asked before i moves on to the number; the loop then steps over that too.
            if (source[i] != kMarker) {
                m_sql.text += source[i];
                continue;
            }
            const char16_t reference = source[i + 1];
            const bool isCompared = compared.find(reference) != compared.npos;
            const bool isInList = lists.has(i) && !isCompared;
            ++i;
            const std::u16string_view behind = std::u16string_view(source).substr(i + 1);
            // From the character to the reference, and from there to the argument. An argument
            // named at several places is written, and where possible bound, once for each.
            const auto number = size_t(m_references[reference - kFirstReference].argument);
            const RFRetrievalArgument& argument = m_arguments[number];
            const bool isRefused = dialect.refusesTypeless && rfIsTestedForNull(behind);
            const bool losesType = withoutType.find(reference) != withoutType.npos && !rfIsText(argument.type);
            const bool isForJson = forJson.find(reference) != forJson.npos && rfIsNumeric(argument.type);
            const bool isBound = binds && !isInList && !isRefused && !losesType;
            // The order matters. Arrays come first, as the other branches look at the first value
            // alone. JSON is kept from nulls because appendForJson reads values[0], which an
            // argument without values does not have.
            if (argument.isArray)
                isDone = appendArray(argument, isInList);
            else if (leftEmpty && leftEmpty->contains(number) && isNull(argument) && isComparedWithEmptyText(behind))
                m_sql.text += u"''";
            else if (isForJson && !isNull(argument))
                isDone = appendForJson(argument, isBound);
            else
                isDone = appendValue(argument, isBound, isInList, isCompared && !losesType && mayBeAnswers(argument));
            if (!isDone)
                return std::nullopt;
        }
        return std::move(m_sql);
    }

private:
    // A select that is shown to the user must contain its values, so it binds none. A single array
    // among the arguments stops binding for all of them, even where the text does not use it,
    // unless the database allows both together.
    bool bindsValues() const {
        const ShrDbRules& rules = m_transaction.rules;
        const bool hasArray = std::any_of(m_arguments.begin(), m_arguments.end(),
                                          [](const RFRetrievalArgument& argument) { return argument.isArray; });
        return !m_isProcedure && !rfPromptsForCriteria(m_instance) && rules.bindsValues &&
               (!hasArray || rules.bindsBesideLists);
    }

    static bool isNull(const RFRetrievalArgument& argument) {
        return argument.values.empty() || argument.values[0].isNull();
    }

    // "= 14" becomes "in (14, '14')". A number that SQLite would round goes as a text alone.
    bool appendForJson(const RFRetrievalArgument& argument, bool isBound) {
        constexpr size_t kExactDigits = 15;
        // For "x = " begin lies directly behind "x" and end behind "=", so that sign is "="
        // without blanks. Behind an opening parenthesis nothing is left between the two.
        const size_t end = m_sql.text.find_last_not_of(u' ') + 1, begin = m_sql.text.find_last_not_of(u"=<>! ") + 1;
        const std::u16string sign(ShrTrim(std::u16string_view(m_sql.text).substr(begin, end - begin)));
        if (sign.empty()) // in parentheses
            return appendValue(argument, isBound, false);
        m_sql.text.resize(begin);
        m_sql.text += sign.starts_with(u'=') ? u" in (" : u" not in (";
        const RFValueView number = argument.values[0].view();
        const std::u16string text = rfNumberAsWritten(number);
        // Counts characters, so a sign or a decimal point uses up a place as well. 14 gives "in
        // (14, '14')", but a number of 16 digits gives the text alone.
        if (text.size() <= kExactDigits) {
            if (!appendLiteral(number))
                return false;
            m_sql.text += u", ";
        }
        const bool isDone = appendLiteral(RFValueView::ofText(text));
        m_sql.text += u')';
        return isDone;
    }

    // Some databases compare answers with no numbers.
    bool mayBeAnswers(const RFRetrievalArgument& argument) const {
        // One value beside 0, 1 and null settles it for the whole argument: 0 and 1 are written as
        // texts, but 0 and 2 both stay numbers. An argument without values passes.
        return m_writer.dialect().flags == ShrSqlDialect::Flags::texts && rfIsNumeric(argument.type) &&
               std::ranges::all_of(argument.values, [](const RFValue& value) {
                   const double number = value.view().asNumber();
                   return value.isNull() || number == 0 || number == 1;
               });
    }

    bool appendValue(const RFRetrievalArgument& argument, bool isBound, bool isInList, bool isText = false) {
        const RFValueView value = argument.values.empty() ? RFValueView(argument.type) : argument.values[0].view();
        // Nulls are rewritten where they are compared. In a call or a select list there is no
        // operator to replace, and some databases keep "= null" as it is.
        const bool comparesNull = value.isNull() && !m_isCall && !isInList && !m_transaction.rules.keepsNullComparisons;
        if (comparesNull) {
            appendNullComparison(m_sql.text);
            return true;
        }
        // A null is bound just for databases that keep such comparisons. It is never marked as
        // text, so that it is written as a null.
        if (!isBound || (value.isNull() && !m_transaction.rules.keepsNullComparisons))
            return appendLiteral(value, isText && !value.isNull());
        // The "?" and its value must be added together, since the values are matched to the marks
        // by their order.
        m_sql.text += u'?';
        m_sql.values.push_back({value});
        return true;
    }

    bool appendLiteral(const RFValueView& value, bool isText = false) {
        std::u16string literal;
        if (!m_writer.appendLiteral(literal, {.value = value, .isText = isText}))
            return false;
        // The bool is the count of blanks, 0 or 1. A literal must not be empty, as its first
        // character decides.
        m_sql.text.append(wouldMerge(m_sql.text, literal.front()), u' ').append(literal);
        return true;
    }

    bool appendArray(const RFRetrievalArgument& argument, bool isInList) {
        const bool areTexts = mayBeAnswers(argument);
        for (const RFValue& value : argument.values) {
            // Compares addresses, not values, so that a later element equal to the first still
            // gets its comma.
            if (&value != &argument.values.front())
                m_sql.text += u',';
            // Behind "(" or "," there is no operator to cut, so this writes plain NULL: 1, null, 3
            // become "1,NULL,3". A lone null behind "=" becomes "IS NULL".
            if (value.isNull() && !m_isCall && !isInList)
                appendNullComparison(m_sql.text);
            else if (!appendLiteral(value, areTexts))
                return false;
        }
        // "IN ()" is an error in SQL. "IN (NULL)" finds nothing, as an empty list should.
        if (argument.values.empty())
            m_sql.text += u"NULL";
        return true;
    }

    const RFInstance& m_instance;
    const RFTable& m_table;
    const std::vector<RFRetrievalArgument>& m_arguments;
    const CVTransaction& m_transaction;
    const ShrSqlWriter& m_writer;
    const bool m_isProcedure;
    // Also true for a select whose text is a call. Such a select may still bind values, while
    // m_isProcedure rules that out.
    bool m_isCall = false;
    std::vector<RFArgumentRef> m_references;
    RFRetrieveSql m_sql;
};

} // namespace

std::optional<RFRetrieveSql> rfRetrieveBuildSql(const RFInstance& instance, const CVTransaction& transaction) {
    return RetrieveText(instance, transaction).build();
}

bool rfIsTestedForNull(std::u16string_view behind) {
    ShrSqlScanner next(behind);
    next.nextToken();
    return next.isWord(u"is");
}

bool rfPromptsForCriteria(const RFInstance& instance) {
    // The flag sits on entry 0 of the columns, which must therefore exist for a select.
    return instance.report->table->kind == RFTableKind::select &&
           instance.columns->columns[0].flags.has(RFColumnFlag::criteriaDialog);
}
