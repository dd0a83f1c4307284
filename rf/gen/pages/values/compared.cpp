/*
 * Walks the expression tree of a select from the outside inwards and gives its arguments the types
 * of what they are compared with. A round goes through the nodes backwards, handing types from a
 * node to its operands, and then carries what reached a column or a nested select over to the
 * expressions behind it. Rounds repeat while that second step finds something new, up to a limit.
 * The constructor of Comparing does this work; rfComparedArguments then reads the results at the
 * argument nodes, and rfEither merges the findings of two places into one.
 */
#include "rf/gen/pages/values/compared.h"

#include <algorithm>
#include <set>

namespace {

using Kind = ShrSqlNode::Kind;
using Held = ShrDbHeld;

constexpr std::u16string_view kComparisons[] = {u"=",  u"==", u"<",       u">",  u"<=", u">=",
                                                u"<>", u"!=", u"between", u"in", u"is"};
constexpr std::u16string_view kOfNumbers = u" * / % ^ div mod & | << >> ";
constexpr std::u16string_view kOfTexts = u" || like ilike glob regexp rlike match similar ~ ~* !~ !~* at time zone ";
constexpr std::u16string_view kTextFunctions = u" lower upper ucase lcase trim ltrim rtrim replace concat concat_ws "
                                               u"to_date str_to_date to_number ";
// The result has the type of the operands, so a wanted type passes through: in "sold >=
// coalesce(:since, '')" the type of sold reaches :since.
constexpr std::u16string_view kOfOneType = u" coalesce ifnull nullif nvl isnull greatest least min max abs round ";
// Functions that take days, by the places where these stand.
constexpr std::u16string_view kOfDay = u" date datetime julianday unixepoch date_add date_sub adddate subdate last_day "
                                       u"year quarter month week day weekday dayofweek dayofyear date_format to_char ";
constexpr std::u16string_view kOfLaterDay = u" strftime date_trunc date_part extract timestampdiff ";
constexpr std::u16string_view kOfTwoDays = u" datediff ";

// Passes types from the conditions down to the arguments: an argument has the type of the value that it is compared
// with. That may happen somewhere else: "with p as (select :since as day) select ... where sold >= p.day".
class Comparing {
public:
    // The answers of with() and isCompared() are complete when the constructor returns. `values`
    // must outlive this object, which keeps references to it and to its nodes.
    Comparing(RFSelectValues& values, std::u16string_view product)
        : m_values(values), m_product(product), m_nodes(values.tree().nodes), m_with(m_nodes.size()),
          m_isCompared(m_nodes.size(), true), m_behind(m_nodes.size()) {
        constexpr int kMostNames = 10; // one after the other for the same argument
        for (size_t node = 0; node < m_nodes.size(); ++node)
            if (m_nodes[node].kind == Kind::column || m_nodes[node].kind == Kind::query)
                m_behind[node] = m_values.behind(int(node));
        // A column of a select starts as merely shown. ":x" and "coalesce(:x, 1)" stay so, but in
        // ":x * 2" the argument counts as compared, because a product does not pass its own state
        // on.
        for (const ShrSqlSelect& select : values.tree().selects)
            for (const ShrSqlColumn& column : select.columns)
                m_isCompared[size_t(column.value)] = false;
        bool isNew = true;
        // A type gets through one more name in each round: a nested select that reads a column of
        // another one needs a further round.
        for (int names = 0; names < kMostNames && isNew; ++names) {
            // Backwards, so that a node has its type before it hands it on. This relies on
            // operands standing before the node that uses them.
            for (size_t node = m_nodes.size(); node-- > 0;)
                passDown(m_nodes[node], m_with[node], m_isCompared[node]);
            isNew = passToNestedSelects();
        }
    }

    const RFComparedWith& with(size_t node) const { return m_with[node]; }
    bool isCompared(size_t node) const { return m_isCompared[node]; }

private:
    void passDown(const ShrSqlNode& node, RFComparedWith with, bool isCompared) {
        const bool isOperation = node.kind == Kind::operation, isCall = node.kind == Kind::call;
        const bool passesOn = isCall        ? node.isIn(kOfOneType)
                              : isOperation ? node.operands.size() == 1
                                            : true; // "case", a list and a cast
        // This comes before the returns below, so that operands which are told no type still learn
        // whether they are compared.
        for (const int operand : node.operands)
            m_isCompared[size_t(operand)] = isCompared || !passesOn;
        if (isOperation && (node.name == u"and" || node.name == u"or" || node.name == u"not"))
            return;
        if (isOperation && std::ranges::count(kComparisons, node.name) > 0)
            return passToCompared(node);
        if (isOperation && node.operands.size() > 1 && (node.name == u"+" || node.name == u"-"))
            return passToSummands(node, with.held);
        // The written type decides, whatever the result is compared with. A type such as
        // "integer[]" also makes the argument a list.
        if (node.kind == Kind::cast) {
            const ShrDbTaken taken = rfTakenByType(node.name, m_product);
            return tellAll(node, {rfHeldAs(taken.type), taken.shape});
        }
        if ((isOperation && node.isIn(kOfTexts)) || (isCall && node.isIn(kTextFunctions)))
            return tellAll(node, {Held::texts});
        // An operation with two operands that is in none of the lists tells its operands nothing.
        if (isOperation && node.operands.size() > 1)
            return node.isIn(kOfNumbers) ? tellAll(node, {Held::numbers}) : void();
        // In "id = any(:ids)" the argument is a list whose values have the type of id. A nested
        // select in this place is not a list of that kind.
        if (isCall && node.isIn(u" any all some ") && !node.operands.empty() &&
            m_nodes[size_t(node.operands[0])].kind != Kind::query)
            return tellAll(node, {with.held, ShrDbShape::list});
        if (isCall && node.isIn(kOfDay))
            return tellDays(node, 0, 1);
        if (isCall && node.isIn(kOfLaterDay))
            return tellDays(node, 1, 3);
        if (isCall && node.isIn(kOfTwoDays))
            return tellDays(node, 0, 2);
        // The parts of a row got their types from the comparison, one by one. Passing one type to
        // them all would overwrite these.
        if (passesOn && !(node.kind == Kind::list && isRow(node)))
            passToAll(node, with);
    }

    // True when something new was told.
    bool passToNestedSelects() {
        bool isNew = false;
        for (size_t node = 0; node < m_nodes.size(); ++node)
            for (const int source : m_behind[node]) {
                RFComparedWith& with = m_with[size_t(source)];
                // A type that is already there is not replaced, so the first one found wins. The
                // whole entry is copied: in "sold <= p.day" the argument behind p.day also becomes
                // the end of a period.
                if (with.held == Held::unknown && m_with[node].held != Held::unknown) {
                    with = m_with[node];
                    isNew = true;
                }
                if (m_isCompared[node] && !m_isCompared[size_t(source)])
                    isNew = m_isCompared[size_t(source)] = true;
            }
        return isNew;
    }

    void tellAll(const ShrSqlNode& node, const RFComparedWith& with) {
        for (const int operand : node.operands)
            m_with[size_t(operand)] = with;
    }
    // `end` is not included, and is cut to the operands there are: with 1 and 3, "strftime('%Y',
    // :day)" has just its second operand told.
    void tellDays(const ShrSqlNode& node, size_t begin, size_t end) {
        for (size_t place = begin; place < std::min(end, node.operands.size()); ++place)
            m_with[size_t(node.operands[place])] = {Held::moments};
    }
    // All operands have the same type.
    void passToAll(const ShrSqlNode& node, RFComparedWith with) {
        for (const int operand : node.operands)
            with.held = with.held == Held::unknown ? heldIn(operand) : with.held;
        tellAll(node, with);
    }
    // "(sold, id) > (:day, :id)", and "in ((:day, :id), (:other, 1))"
    bool isRow(const ShrSqlNode& node) const { return m_rows.contains(&node); }
    // False means that the first operand is no list and nothing was done, so the caller has to
    // treat the operands as single values.
    bool passToRows(const ShrSqlNode& comparison) {
        const ShrSqlNode& first = m_nodes[size_t(comparison.operands[0])];
        if (first.kind != Kind::list)
            return false;
        std::vector<int> rows = comparison.operands;
        if (comparison.name == u"in" && rows.size() == 2)
            if (const ShrSqlNode& list = m_nodes[size_t(rows[1])];
                list.kind == Kind::list && !list.operands.empty() &&
                m_nodes[size_t(list.operands[0])].kind == Kind::list) {
                // The inner rows are compared with the first one too. The list around them is
                // marked as well, or it would later pass one type to whole rows.
                rows.insert(rows.end(), list.operands.begin(), list.operands.end());
                m_rows.insert(&list);
            }
        for (const int row : rows) {
            const ShrSqlNode& other = m_nodes[size_t(row)];
            m_rows.insert(&other);
            // Types go both ways, place by place, so the arguments may stand on either side.
            // Places beyond the shorter row are left alone.
            for (size_t place = 0; place < std::min(first.operands.size(), other.operands.size()); ++place)
                for (const auto& [from, to] : {std::pair(&first, &other), std::pair(&other, &first)})
                    if (const Held held = heldIn(from->operands[place]); held != Held::unknown)
                        m_with[size_t(to->operands[place])].held = held;
        }
        return true;
    }
    void passToCompared(const ShrSqlNode& node) {
        if (passToRows(node))
            return;
        passToAll(node, {});
        for (size_t place = 0; place < node.operands.size(); ++place)
            m_with[size_t(node.operands[place])].isEnd = isEnd(node.name, place);
    }
    // The end is the operand whose own day still belongs to the side below it: the second in "sold
    // <= :day" and "sold > :day", the first in ":day >= sold", and the third in "sold between
    // :since and :until".
    static bool isEnd(std::u16string_view comparison, size_t place) {
        return place == 0   ? comparison == u">=" || comparison == u"<"
               : place == 1 ? comparison == u"<=" || comparison == u">"
                            : comparison == u"between";
    }
    // The second operand of a date is a number of days.
    void passToSummands(const ShrSqlNode& node, Held wanted) {
        if (const ShrSqlNode& second = m_nodes[size_t(node.operands[1])];
            second.kind == Kind::operation && second.name == u"interval") {
            // The number reaches the argument when the interval is visited in its turn, as in
            // "sold + interval :n day".
            m_with[size_t(node.operands[0])].held = Held::moments;
            m_with[size_t(node.operands[1])].held = Held::numbers;
            return;
        }
        // With a date in sold, "sold + :n" makes :n a number. In "sold >= :day - :n" the wanted
        // type is a date: :day takes it and :n becomes a number. In ":n + amount" nothing is
        // wanted, and :n takes the type of amount.
        const Held first = heldIn(node.operands[0]), last = heldIn(node.operands[1]);
        m_with[size_t(node.operands[0])].held = wanted == Held::unknown ? last : wanted;
        m_with[size_t(node.operands[1])].held = ShrDbAreDays(first) || ShrDbAreDays(wanted) ? Held::numbers
                                                : wanted == Held::unknown                   ? first
                                                                                            : wanted;
    }

    // A literal text does not tell the type: '' may stand for no value, and '2026-01-31' for a date. A column that
    // shows an argument has the type that was found for it elsewhere.
    Held heldIn(int node) {
        if (m_nodes[size_t(node)].kind == Kind::text)
            return Held::unknown;
        Held held = m_values.valueOf(node).held;
        for (const int source : m_behind[size_t(node)])
            held = held == Held::unknown ? m_with[size_t(source)].held : held;
        return held;
    }

    RFSelectValues& m_values;
    const std::u16string_view m_product;
    const std::vector<ShrSqlNode>& m_nodes;
    std::vector<RFComparedWith> m_with;
    std::vector<bool> m_isCompared;
    std::vector<std::vector<int>> m_behind; // the expressions whose values a column shows
    std::set<const ShrSqlNode*> m_rows;     // lists whose parts have types of their own
};

} // namespace

// One side is taken whole, with its shape and isEnd. Unknown gives way to the other side, whole
// numbers give way to numbers, and texts win from either side. In other cases the first one stays,
// so the order of the two matters.
RFComparedWith rfEither(const RFComparedWith& a, const RFComparedWith& b) {
    if (a.held == ShrDbHeld::unknown || b.held == ShrDbHeld::texts)
        return b;
    return a.held == ShrDbHeld::wholeNumbers && b.held == ShrDbHeld::numbers ? b : a;
}

std::vector<RFComparedArgument> rfComparedArguments(RFSelectValues& values, std::u16string_view product) {
    const std::vector<ShrSqlNode>& nodes = values.tree().nodes;
    const Comparing comparing(values, product);
    std::vector<RFComparedArgument> arguments;
    // An argument written in three places gives three entries, which may differ in type.
    for (size_t i = 0; i < nodes.size(); ++i)
        if (nodes[i].kind == Kind::argument)
            arguments.push_back({nodes[i].name.substr(1), comparing.with(i), comparing.isCompared(i)});
    return arguments;
}
