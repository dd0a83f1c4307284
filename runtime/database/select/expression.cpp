/*
 * Reads the tokens of one SQL expression into nodes of the reading's tree and gives the index of
 * the topmost one. It parses by operator strength with two stacks: operands already read, and
 * operators or parentheses that wait for theirs. m_wantsOperand switches between readOperand and
 * readOperator; a finished entry takes its operands off the stack and leaves its own node there. A
 * comma or closing parenthesis outside of all that was opened here stays unread for the caller.
 * Gaps become empty nodes, so incomplete text gives a tree too.
 */
#include "runtime/database/select/expression.h"

#include <algorithm>

namespace {

using Kind = ShrSqlNode::Kind;
using Token = ShrSqlToken::Kind;

// From loose to tight; finishDownTo compares these as numbers. negation stands below comparison,
// so "not a = 1" denies the whole comparison, and joining above it, so "a || b = c" compares the
// joined text. opened is no operator but a wall at which finishDownTo stops.
enum Strength { opened, either, both, negation, comparison, joining, sum, product, sign };

// Words that no value begins with.
constexpr std::u16string_view kClauses = u" from where group having window order limit union intersect except minus "
                                         u"offset fetch for on using join when then else end as into ";

int strengthOf(std::u16string_view operation) {
    if (operation == u"+" || operation == u"-")
        return sum;
    if (operation == u"*" || operation == u"/" || operation == u"%")
        return product;
    constexpr std::u16string_view kComparisons[] = {u"=", u"==", u"<", u">", u"<=", u">=", u"<>", u"!="};
    // Signs that are not listed, such as "||", count as joining.
    return std::ranges::count(kComparisons, operation) > 0 ? comparison : joining;
}

// Reads an expression without recursion. Operators wait here for their operands, and parentheses until they are closed.
class Expression {
public:
    explicit Expression(ShrSqlReading& reading) : m_reading(reading) {}

    int read() {
        for (bool goesOn = true; goesOn;)
            goesOn = m_wantsOperand ? readOperand() : readOperator();
        // The text ended where a value was due, as in "a +". The empty node stands for it, and
        // m_operands.back() below needs at least one.
        if (m_wantsOperand)
            push({});
        while (!m_waiting.empty()) {
            if (m_waiting.back().strength == opened) // nobody has closed it
                m_waiting.back().node.kind = Kind::unknown;
            finishLast();
        }
        return m_operands.back();
    }

private:
    // All of m_operands from operandsBelow on belongs to this entry when it is finished, so a call
    // gets its arguments without counting them.
    struct Waiting {
        int strength = opened;
        ShrSqlNode node;          // to be
        size_t operandsBelow = 0; // before the first of its own
        bool isCondition = false; // of a choice: what is read next is none of its values
    };

    const ShrSqlToken& now() const { return m_reading.now(); }

    void push(ShrSqlNode node) {
        m_operands.push_back(m_reading.add(std::move(node)));
        m_wantsOperand = false;
    }
    void take(Kind kind) {
        push({kind, now().text});
        m_reading.skip();
    }
    // operands tells how many have been read already: 1 for an operator between two values, whose
    // left side is on the stack, 0 for a prefix or a parenthesis.
    void wait(int strength, Kind kind, std::u16string_view name, size_t operands) {
        m_waiting.push_back({strength, {kind, name}, m_operands.size() - operands});
        m_wantsOperand = true;
    }

    void finishLast() {
        Waiting last = std::move(m_waiting.back());
        m_waiting.pop_back();
        last.node.operands.assign(m_operands.begin() + ptrdiff_t(last.operandsBelow), m_operands.end());
        m_operands.resize(last.operandsBelow);
        // "(a)" leaves just a, while "(a, b)" and "()" become lists.
        if (last.node.kind == Kind::list && last.node.operands.size() == 1) // plain parentheses
            m_operands.push_back(last.node.operands[0]);
        else
            push(std::move(last.node));
        m_wantsOperand = false;
    }
    void finishDownTo(int strength) {
        // Equal strength is finished too, so "a - b - c" becomes "(a - b) - c". In "a + b * c" the
        // "+" is weaker than the new "*" and goes on waiting.
        while (!m_waiting.empty() && m_waiting.back().strength >= strength && m_waiting.back().strength != opened)
            finishLast();
    }
    // What is open around this place; null: nothing.
    Waiting* around() {
        // either is the weakest operator, so only something opened can be left on top. The pointer
        // holds until m_waiting changes.
        finishDownTo(either);
        return m_waiting.empty() ? nullptr : &m_waiting.back();
    }

    bool readOperand() {
        const ShrSqlToken& token = now();
        switch (token.kind) {
        case Token::end:
            return false;
        case Token::close:
            return closeEmpty();
        case Token::number:
            take(Kind::number);
            return true;
        case Token::text:
            take(Kind::text);
            return true;
        case Token::argument:
            take(Kind::argument);
            return true;
        case Token::open:
            if (token.opensQuery) {
                // The query has its node in the tree already; push would add another.
                m_operands.push_back(m_reading.readQueryInParentheses());
                m_wantsOperand = false;
                return true;
            }
            wait(opened, Kind::list, {}, 0);
            m_reading.skip();
            return true;
        case Token::sign:
            return readSign();
        default:
            return readName();
        }
    }

    // "f()", and "1, )", which is none
    bool closeEmpty() {
        if (m_waiting.empty())
            return false;
        // Nothing is pushed for "f()". The parenthesis stays unread in either case: readOperator
        // sees it next and closes the call.
        if (m_waiting.back().strength != opened || m_operands.size() != m_waiting.back().operandsBelow)
            push({});
        m_wantsOperand = false;
        return true;
    }

    bool readSign() {
        if (now().is(u"*"))
            take(Kind::everyone);
        else if (now().is(u"-") || now().is(u"+") || now().is(u"~") || now().is(u"!")) {
            wait(sign, Kind::operation, now().text, 0);
            m_reading.skip();
        } else if (now().is(u",") || now().is(u";")) {
            // A missing value, as in "f(, a)". The comma itself is left to readOperator.
            push({});
        } else {
            take(Kind::unknown); // such as "?"
        }
        return true;
    }

    bool readName() {
        const ShrSqlToken &token = now(), &next = m_reading.ahead();
        const bool isCall = next.kind == Token::open;
        if (token.isAnyWord(u" null ")) {
            take(Kind::null);
        } else if (token.isWord(u"not")) {
            wait(negation, Kind::operation, u"not", 0);
            m_reading.skip();
        } else if (token.isWord(u"case")) {
            wait(opened, Kind::choice, token.text, 0);
            m_waiting.back().isCondition = true;
            m_reading.skip();
            // Only readChoice understands "when", and it works between operands. So "case when"
            // gets an empty node where "case a when" has its a, and readChoice drops either.
            m_wantsOperand = !now().isWord(u"when");
            if (!m_wantsOperand)
                push({});
        } else if (token.isWord(u"distinct") || (token.isWord(u"all") && !isCall)) {
            // Marks the innermost entry that waits, which is the call in "count(distinct a)".
            if (!m_waiting.empty())
                m_waiting.back().node.isDistinct |= token.isWord(u"distinct");
            m_reading.skip();
        } else if (next.kind == Token::text && token.kind == Token::word &&
                   (token.text.data() + token.text.size() == next.text.data() || // "N'...'"
                    token.isAnyWord(u" date time timestamp timestamptz interval "))) {
            m_reading.skip();
            take(Kind::text);
            // token is still the word in front, although now() has moved on. In "interval '1' day"
            // the unit follows the text.
            if (token.isWord(u"interval"))
                skipUnit();
        } else if (token.isWord(u"interval") && !isCall && !next.is(u".") && !next.is(u",")) { // "interval 1 day"
            m_reading.skip();
            // The unit behind the value is taken in readWordBetween.
            wait(sign, Kind::operation, u"interval", 0);
        } else if (token.isAnyWord(kClauses) && !isCall && !next.is(u".")) {
            return false;
        } else {
            readPath();
        }
        return true;
    }

    void skipUnit() {
        if (now().isAnyWord(u" year quarter month week day hour minute second microsecond "))
            m_reading.skip();
    }

    // "o.freight", "o.*" and "sum(". In the tree a name is all of it.
    void readPath() {
        const char16_t* const begin = now().text.data();
        const ShrSqlToken* last = &now();
        m_reading.skip();
        while (now().is(u".") && (m_reading.ahead().isName() || m_reading.ahead().is(u"*"))) {
            m_reading.skip();
            last = &now();
            m_reading.skip();
        }
        // One view from the first to the last part, so the texts of the tokens must lie in the
        // same buffer.
        const std::u16string_view name = {begin, last->text.data() + last->text.size()};
        if (now().kind != Token::open)
            return push({last->is(u"*") ? Kind::everyone : Kind::column, name});
        if (now().opensQuery) { // "exists (select ..."
            const int query = m_reading.readQueryInParentheses();
            return push({Kind::call, name, {query}});
        }
        m_reading.skip();
        wait(opened, Kind::call, name, 0);
    }

    bool readOperator() {
        const ShrSqlToken& token = now();
        switch (token.kind) {
        case Token::end:
            return false;
        case Token::close:
            // A parenthesis that was not opened here belongs to the caller and is not skipped.
            if (!around())
                return false;
            m_reading.skip();
            finishLast();
            return true;
        case Token::sign:
            return readSignBetween();
        case Token::word:
            return readWordBetween();
        case Token::quotedName:
            if (token.text[0] != u'[')
                return goOnWithin();
            m_reading.skip(); // an element of a list
            return true;
        default:
            return goOnWithin();
        }
    }

    bool readSignBetween() {
        const std::u16string_view text = now().text;
        if (text == u";")
            return false;
        if (text == u",") {
            Waiting* const opening = around();
            // With nothing open, the comma separates things of the caller and ends this
            // expression.
            if (!opening || opening->node.kind == Kind::choice)
                return false;
            m_reading.skip();
            m_wantsOperand = true;
        } else if (text == u"::") {
            m_reading.skip();
            // No waiting operator is finished first, so "a + b::int" casts b alone.
            cast(takeType());
        } else {
            m_reading.skip();
            operation(strengthOf(text), text);
        }
        return true;
    }

    void operation(int strength, std::u16string_view name) {
        finishDownTo(strength);
        wait(strength, Kind::operation, name, 1);
    }

    void cast(std::u16string_view type) {
        const int operand = m_operands.back();
        m_operands.pop_back();
        push({Kind::cast, type, {operand}});
    }
    // "decimal" of "decimal(10, 2)", and "int[]" for a list.
    std::u16string_view takeType() {
        std::u16string_view type = now().text;
        m_reading.skip();
        // These words are skipped, not kept: "timestamp with time zone" gives "timestamp".
        while (now().isAnyWord(u" precision varying with without time zone "))
            m_reading.skip();
        if (now().kind == Token::open)
            m_reading.skipParentheses();
        if (now().text.starts_with(u'[')) {
            type = {type.data(), now().text.data() + now().text.size()};
            m_reading.skip();
        }
        return type;
    }

    bool readWordBetween() {
        const ShrSqlToken &token = now(), &next = m_reading.ahead();
        if (token.isWord(u"and"))
            return readAnd();
        if (token.isWord(u"or")) {
            m_reading.skip();
            operation(either, u"or");
            return true;
        }
        const bool isDenied = token.isWord(u"not");
        const ShrSqlToken& word = isDenied ? next : token;
        for (const std::u16string_view known :
             {u"in", u"between", u"like", u"ilike", u"glob", u"regexp", u"rlike", u"match", u"similar", u"is"})
            if (word.isWord(known) && !(known == u"in" && isInCall())) {
                // The tree does not keep the denial: "a not in (1, 2)" and "a in (1, 2)" both
                // become "in", as "is not null" becomes "is".
                m_reading.at += isDenied ? 2 : 1;
                operation(comparison, known);
                if (known == u"is")
                    skipWords(u" not distinct from ");
                else if (known == u"similar")
                    skipWords(u" to ");
                return true;
            }
        if (token.isAnyWord(u" collate ")) {
            m_reading.skip();
            m_reading.skip();
            const int operand = m_operands.back();
            m_operands.pop_back();
            push({Kind::operation, u"collate", {operand}});
        } else if (token.isAnyWord(u" isnull notnull ")) {
            m_reading.skip();
            operation(comparison, u"is");
            // "a isnull" gives the same nodes as "a is null". The right side is complete with
            // this, so an operator is read next.
            push({Kind::null});
        } else if (token.isAnyWord(u" div mod xor escape ")) {
            m_reading.skip();
            // escape binds tighter than like, so in "a like 'x!%' escape '!'" it takes the pattern
            // and not the comparison.
            operation(token.isWord(u"escape") ? joining : token.isWord(u"xor") ? either : product, token.text);
        } else if (token.isWord(u"at") && next.isWord(u"time")) {
            m_reading.at += 3;
            operation(sign, u"at time zone");
        } else if (token.isWord(u"over")) {
            m_reading.skip();
            // The call is the operand read last. What its window looks like is skipped.
            node().isWindow = true;
            now().kind == Token::open ? m_reading.skipParentheses() : m_reading.skip();
        } else if ((token.isWord(u"filter") || token.isWord(u"within")) && node().kind == Kind::call) {
            m_reading.at += token.isWord(u"within") ? 2 : 1;
            m_reading.skipParentheses();
        } else if (!m_waiting.empty() && m_waiting.back().strength == sign &&
                   m_waiting.back().node.name == u"interval") {
            // The unit of "interval 1 day" is dropped, and the interval is finished with its one
            // operand.
            m_reading.skip();
            finishLast();
        } else {
            return readChoice() || goOnWithin();
        }
        return true;
    }

    ShrSqlNode& node() { return m_reading.tree.nodes[size_t(m_operands.back())]; }
    void skipWords(std::u16string_view words) {
        while (now().isAnyWord(words))
            m_reading.skip();
    }
    // "position('a' in town)"
    bool isInCall() {
        // Searched from the top, so only the innermost open parenthesis counts: in "position((a in
        // b), c)" the "in" is a comparison again.
        const auto opening = std::ranges::find(m_waiting.rbegin(), m_waiting.rend(), int(opened), &Waiting::strength);
        return opening != m_waiting.rend() && opening->node.kind == Kind::call && opening->node.isIn(u" position ");
    }

    // The "and" of "between 1 and 2" belongs to the "between".
    bool readAnd() {
        m_reading.skip();
        // Finishes the sum in "between 1 + 1 and 5" but leaves the between on top. With 2
        // operands, the value and the lower bound, this "and" is its own. With 3 the between is
        // complete, as at the second "and" of "a between 1 and 2 and b", and conditions are
        // joined.
        finishDownTo(joining);
        if (!m_waiting.empty() && m_waiting.back().node.name == u"between" &&
            m_operands.size() == m_waiting.back().operandsBelow + 2) {
            m_wantsOperand = true;
            return true;
        }
        operation(both, u"and");
        return true;
    }

    // "when", "then", "else" and "end" of a "case"
    bool readChoice() {
        if (!now().isAnyWord(u" when then else end "))
            return false;
        Waiting* const choice = around();
        if (!choice || choice->node.kind != Kind::choice)
            return false;
        // Takes conditions and the compared value off the stack, so the choice keeps only the
        // values it can give: "case when a > 1 then 'x' else 'y' end" has the operands 'x' and
        // 'y'. The nodes of the condition stay in the tree.
        if (choice->isCondition && m_operands.size() > choice->operandsBelow)
            m_operands.pop_back();
        choice->isCondition = now().isWord(u"when");
        const bool isEnd = now().isWord(u"end");
        m_reading.skip();
        m_wantsOperand = !isEnd;
        if (isEnd)
            finishLast();
        return true;
    }

    // Words of their own stand in calls: "extract(year from sold)", "cast(a as text)", "trim(both ' ' from a)".
    bool goOnWithin() {
        Waiting* const opening = around();
        if (!opening)
            return false;
        if (opening->node.kind != Kind::call) {
            // Such a word in a list or a choice is not understood. The node says so, and reading
            // goes on to find its end.
            opening->node.kind = Kind::unknown;
        } else if (now().isWord(u"as")) {
            m_reading.skip();
            opening->node.kind = Kind::cast;
            // The type replaces the name of the function: "cast(a as text)" becomes a cast named
            // text with the operand a.
            opening->node.name = takeType();
        } else if (now().isWord(u"order")) {
            // Skips the order in "string_agg(a, ',' order by b)". Inner parentheses go as a whole,
            // so the one that stops this loop closes the call.
            while (now().kind != Token::close && now().kind != Token::end)
                now().kind == Token::open ? m_reading.skipParentheses() : m_reading.skip();
            return true;
        }
        if (now().kind == Token::close)
            return true;
        // Drops separating words like the "from" of "extract(year from sold)". Anything else is
        // read as the next operand.
        if (now().isAnyWord(kClauses) || now().isWord(u"separator"))
            m_reading.skip();
        m_wantsOperand = true;
        return true;
    }

    ShrSqlReading& m_reading;
    std::vector<int> m_operands;
    std::vector<Waiting> m_waiting;
    // cast() and node() use m_operands.back() without a check. They are reached only while this is
    // false and an operand has been read.
    bool m_wantsOperand = true;
};

} // namespace

bool ShrSqlNode::isIn(std::u16string_view words) const {
    return ShrSqlToken{ShrSqlToken::Kind::word, name}.isAnyWord(words);
}

void ShrSqlReading::skipParentheses() {
    // Moves behind the closing parenthesis, but not past the last token. Where none opens, nothing
    // moves.
    at = now().kind == ShrSqlToken::Kind::open ? std::min(now().closing + 1, tokens.size() - 1) : at;
}

// Gives an index and not a pointer, because nodes move when the vector grows.
int ShrSqlReading::add(ShrSqlNode node) {
    node.select = around;
    tree.nodes.push_back(std::move(node));
    return int(tree.nodes.size()) - 1;
}

int ShrSqlReadExpression(ShrSqlReading& reading) {
    return Expression(reading).read();
}
