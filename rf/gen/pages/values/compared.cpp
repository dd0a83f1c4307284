#include "rf/gen/pages/values/compared.h"

#include <algorithm>
#include <set>

namespace {

using Kind = ShrSqlNode::Kind;
using Held = ShrDbHeld;

constexpr std::u16string_view kComparisons[] = {u"=",  u"==", u"<",       u">",  u"<=", u">=",
                                                u"<>", u"!=", u"between", u"in", u"is"};
constexpr std::u16string_view kPatterns = u" like ilike glob regexp rlike match similar ";
constexpr std::u16string_view kOfTexts = u" lower upper ucase lcase trim ltrim rtrim replace concat concat_ws ";
constexpr std::u16string_view kOfOneType = u" coalesce ifnull nullif nvl isnull greatest least min max abs round ";

// Passes types from the conditions down to the arguments: an argument has the type of the value that it is compared
// with.
class Comparing {
public:
    explicit Comparing(RFSelectValues& values)
        : m_values(values), m_nodes(values.tree().nodes), m_wanted(m_nodes.size()) {
        for (size_t node = m_nodes.size(); node-- > 0;)
            passDown(m_nodes[node], m_wanted[node]);
    }

    Held wanted(size_t node) const { return m_wanted[node]; }

private:
    void passDown(const ShrSqlNode& node, Held wanted) {
        const bool isOperation = node.kind == Kind::operation;
        if (isOperation && (node.name == u"and" || node.name == u"or" || node.name == u"not"))
            return;
        if (isOperation && std::ranges::count(kComparisons, node.name) > 0)
            return passToCompared(node);
        if (isOperation && node.operands.size() > 1 && (node.name == u"+" || node.name == u"-"))
            return passToSummands(node, wanted);
        if (isOperation && node.operands.size() > 1)
            return tellAll(node, node.name == u"||" || node.isIn(kPatterns) ? Held::texts : Held::numbers);
        if (node.kind == Kind::call && node.isIn(kOfTexts))
            return tellAll(node, Held::texts);
        if (node.kind == Kind::cast)
            return tellAll(node, m_values.valueOf(int(&node - m_nodes.data())).held);
        if (isOperation || node.kind == Kind::choice || node.kind == Kind::list ||
            (node.kind == Kind::call && node.isIn(kOfOneType)))
            passToAll(node, wanted);
    }

    void tellAll(const ShrSqlNode& node, Held held) {
        for (const int operand : node.operands)
            m_wanted[size_t(operand)] = held;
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
};

} // namespace

std::vector<RFComparedArgument> rfComparedArguments(RFSelectValues& values) {
    const ShrSqlTree& tree = values.tree();
    std::set<int> shown;
    for (const ShrSqlSelect& select : tree.selects)
        for (const ShrSqlColumn& column : select.columns)
            shown.insert(column.value);
    const Comparing comparing(values);
    std::vector<RFComparedArgument> arguments;
    for (size_t i = 0; i < tree.nodes.size(); ++i)
        if (const int node = int(i); tree.nodes[i].kind == Kind::argument)
            arguments.push_back({tree.nodes[i].name.substr(1), comparing.wanted(i), shown.contains(node)});
    return arguments;
}
