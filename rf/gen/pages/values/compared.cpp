#include "rf/gen/pages/values/compared.h"

#include <algorithm>

namespace {

using Kind = ShrSqlNode::Kind;
using Held = ShrDbHeld;

constexpr std::u16string_view kComparisons[] = {u"=",  u"==", u"<",       u">",  u"<=", u">=",
                                                u"<>", u"!=", u"between", u"in", u"is"};
constexpr std::u16string_view kOfNumbers = u" * / % ^ div mod & | << >> ";
constexpr std::u16string_view kOfTexts = u" || like ilike glob regexp rlike match similar ~ ~* !~ !~* at time zone ";
constexpr std::u16string_view kTextFunctions = u" lower upper ucase lcase trim ltrim rtrim replace concat concat_ws "
                                               u"to_date str_to_date to_number ";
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
    explicit Comparing(RFSelectValues& values)
        : m_values(values), m_nodes(values.tree().nodes), m_wanted(m_nodes.size()), m_isCompared(m_nodes.size(), true) {
        constexpr int kMostNames = 10; // one after the other for the same argument
        for (const ShrSqlSelect& select : values.tree().selects)
            for (const ShrSqlColumn& column : select.columns)
                m_isCompared[size_t(column.value)] = false;
        bool isNew = true;
        for (int names = 0; names < kMostNames && isNew; ++names) {
            for (size_t node = m_nodes.size(); node-- > 0;)
                passDown(m_nodes[node], m_wanted[node], m_isCompared[node]);
            isNew = passToNestedSelects();
        }
    }

    Held wanted(size_t node) const { return m_wanted[node]; }
    bool isCompared(size_t node) const { return m_isCompared[node]; }

private:
    void passDown(const ShrSqlNode& node, Held wanted, bool isCompared) {
        const bool isOperation = node.kind == Kind::operation, isCall = node.kind == Kind::call;
        const bool passesOn = isCall        ? node.isIn(kOfOneType)
                              : isOperation ? node.operands.size() == 1
                                            : true; // "case", a list and a cast
        for (const int operand : node.operands)
            m_isCompared[size_t(operand)] = isCompared || !passesOn;
        if (isOperation && (node.name == u"and" || node.name == u"or" || node.name == u"not"))
            return;
        if (isOperation && std::ranges::count(kComparisons, node.name) > 0)
            return passToCompared(node);
        if (isOperation && node.operands.size() > 1 && (node.name == u"+" || node.name == u"-"))
            return passToSummands(node, wanted);
        if (node.kind == Kind::cast)
            return tellAll(node, m_values.valueOf(int(&node - m_nodes.data())).held);
        if ((isOperation && node.isIn(kOfTexts)) || (isCall && node.isIn(kTextFunctions)))
            return tellAll(node, Held::texts);
        if (isOperation && node.operands.size() > 1)
            return node.isIn(kOfNumbers) ? tellAll(node, Held::numbers) : void();
        if (isCall && node.isIn(u" any all some ") && !node.operands.empty() &&
            m_nodes[size_t(node.operands[0])].kind != Kind::query)
            return tellAll(node, Held::lists);
        if (isCall && node.isIn(kOfDay))
            return tellDays(node, 0, 1);
        if (isCall && node.isIn(kOfLaterDay))
            return tellDays(node, 1, 3);
        if (isCall && node.isIn(kOfTwoDays))
            return tellDays(node, 0, 2);
        if (passesOn)
            passToAll(node, wanted);
    }

    // True when something new was told.
    bool passToNestedSelects() {
        bool isNew = false;
        for (size_t node = 0; node < m_nodes.size(); ++node)
            for (const int source : m_nodes[node].kind == Kind::column || m_nodes[node].kind == Kind::query
                                        ? m_values.behind(int(node))
                                        : std::vector<int>()) {
                Held& wanted = m_wanted[size_t(source)];
                if (wanted == Held::unknown && m_wanted[node] != Held::unknown) {
                    wanted = m_wanted[node];
                    isNew = true;
                }
                if (m_isCompared[node] && !m_isCompared[size_t(source)])
                    isNew = m_isCompared[size_t(source)] = true;
            }
        return isNew;
    }

    void tellAll(const ShrSqlNode& node, Held held) {
        for (const int operand : node.operands)
            m_wanted[size_t(operand)] = held;
    }
    void tellDays(const ShrSqlNode& node, size_t begin, size_t end) {
        for (size_t place = begin; place < std::min(end, node.operands.size()); ++place)
            m_wanted[size_t(node.operands[place])] = Held::dates;
    }
    // All operands have the same type.
    void passToAll(const ShrSqlNode& node, Held wanted) {
        for (const int operand : node.operands)
            wanted = wanted == Held::unknown ? heldIn(operand) : wanted;
        tellAll(node, wanted);
    }
    // Dates that are stored as texts may have a time at midnight or none, and texts without a time sort first. So only
    // the end of a period is passed with a time, and all other dates without.
    void passToCompared(const ShrSqlNode& node) {
        passToAll(node, Held::unknown);
        for (size_t place = 0; place < node.operands.size(); ++place)
            if (Held& held = m_wanted[size_t(node.operands[place])]; held == Held::moments && !isEnd(node.name, place))
                held = Held::dates;
    }
    static bool isEnd(std::u16string_view comparison, size_t place) {
        return place == 0   ? comparison == u">=" || comparison == u"<"
               : place == 1 ? comparison == u"<=" || comparison == u">"
                            : comparison == u"between";
    }
    // The second operand of a date is a number of days.
    void passToSummands(const ShrSqlNode& node, Held wanted) {
        const Held first = heldIn(node.operands[0]), last = heldIn(node.operands[1]);
        m_wanted[size_t(node.operands[0])] = wanted == Held::unknown ? last : wanted;
        m_wanted[size_t(node.operands[1])] = ShrDbAreDays(first) || ShrDbAreDays(wanted) ? Held::numbers
                                             : wanted == Held::unknown                   ? first
                                                                                         : wanted;
    }

    // A literal text does not tell the type: '' may stand for no value, and '2026-01-31' for a date.
    Held heldIn(int node) {
        return m_nodes[size_t(node)].kind == Kind::text ? Held::unknown : m_values.valueOf(node).held;
    }

    RFSelectValues& m_values;
    const std::vector<ShrSqlNode>& m_nodes;
    std::vector<Held> m_wanted;
    std::vector<bool> m_isCompared;
};

} // namespace

std::vector<RFComparedArgument> rfComparedArguments(RFSelectValues& values) {
    const std::vector<ShrSqlNode>& nodes = values.tree().nodes;
    const Comparing comparing(values);
    std::vector<RFComparedArgument> arguments;
    for (size_t i = 0; i < nodes.size(); ++i)
        if (nodes[i].kind == Kind::argument)
            arguments.push_back({nodes[i].name.substr(1), comparing.wanted(i), comparing.isCompared(i)});
    return arguments;
}
