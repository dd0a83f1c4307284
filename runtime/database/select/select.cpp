/*
 * Reads SQL by recursive descent into a tree of selects and expression nodes that refer to each
 * other by index. All methods of Reader share one place among the tokens: readQuery() takes a
 * query with its "with", its unions and its tail, readSelect() a single select, and
 * ShrSqlReadExpression() moves the same place over an expression. Nothing fails outright: a select
 * that cannot be followed loses isUnderstood, and reading goes on at the next place that is known.
 * ShrSqlConditions() and ShrSqlEquals() then take the conditions of a finished tree apart.
 */
#include "runtime/database/select/select.h"

#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/expression.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <span>

namespace {

using Keeps = ShrSqlJoin::Keeps;
using Token = ShrSqlToken::Kind;

constexpr int kDeepestQuery = 50;
constexpr std::u16string_view kJoiners = u" union intersect except minus ";
constexpr std::u16string_view kTail = u" order limit offset fetch for lock option ";
// The joiners and the tail words together: where a select may stop because readQuery() or
// readTail() goes on from there.
constexpr std::u16string_view kBehindSelect =
    u" union intersect except minus order limit offset fetch for lock option ";
// These words cannot name a column without "as". Otherwise "select pay from emp" would call the
// column "from".
constexpr std::u16string_view kClauses =
    u" from where group having window order limit offset fetch for union intersect "
    u"except minus into qualify ";
// The same for tables: in "emp left join dept", "left" must not become the alias of "emp".
constexpr std::u16string_view kBehindTables =
    u" join inner cross left right full natural straight_join on using where "
    u"group having window order limit offset fetch for union intersect except "
    u"minus into qualify tablesample use force ignore indexed not partition ";

// While a select is read, "around" holds its number, and newSelect() stores that as the outer
// select of whatever is found inside. Those who change it put the old number back.
class Reader final : public ShrSqlReading {
public:
    using ShrSqlReading::ShrSqlReading;

    void read() {
        std::vector<std::u16string_view> names;
        if (now().isWord(u"create")) { // "create view name (a, b) as select ..."
            while (!now().isWord(u"as") && now().kind != Token::end)
                if (now().kind == Token::open)
                    names = readNames();
                else
                    skip();
            skip();
        }
        tree.top = readQuery();
        if (now().is(u";"))
            skip();
        // Taken only now, as reading adds selects and may move those that are there. Whatever is
        // left over behind the query means that it was not understood as a whole.
        ShrSqlSelect& top = tree.selects[size_t(tree.top)];
        top.isUnderstood &= now().kind == Token::end;
        top.columnNames = std::move(names);
    }

    int readQueryInParentheses() override {
        // The matching parenthesis is noted first, so that reading can go on behind it even if the
        // query inside was left early. In that case the query counts as not understood.
        const size_t closing = now().closing;
        skip();
        const int query = readQuery();
        selectOf(query).isUnderstood &= at == closing;
        at = std::min(closing + 1, tokens.size() - 1);
        ShrSqlNode node{ShrSqlNode::Kind::query};
        node.query = query;
        return add(std::move(node));
    }

private:
    struct Named {
        std::u16string_view name;
        int query;
    };

    // The reference holds only until the next newSelect(). That is why the methods hand numbers to
    // each other.
    ShrSqlSelect& selectOf(int number) { return tree.selects[size_t(number)]; }
    int newSelect() {
        tree.selects.emplace_back();
        tree.selects.back().outer = around;
        return int(tree.selects.size()) - 1;
    }
    void misunderstand(int select) { selectOf(select).isUnderstood = false; }

    // Several selects, if "union" joins them. Gives the first one.
    int readQuery() {
        // Gives an empty select and does not move on. For a query in parentheses,
        // readQueryInParentheses() then jumps to the closing one.
        if (m_depth == kDeepestQuery) {
            const int unread = newSelect();
            misunderstand(unread);
            return unread;
        }
        ++m_depth;
        const size_t namesBefore = m_named.size();
        if (now().isWord(u"with"))
            readWith();
        const int first = readPart();
        bool isDistinct = false;
        for (int last = first; now().isAnyWord(kJoiners);) {
            skip();
            const bool keepsAll = now().isWord(u"all");
            if (now().isAnyWord(u" all distinct "))
                skip();
            // A part may be a chain itself, from "values" or a union in parentheses, so the next
            // part is hung behind its last select.
            while (selectOf(last).next >= 0)
                last = selectOf(last).next;
            const int next = readPart();
            selectOf(last).next = next;
            // One joiner without "all" is enough: "a union all b union c" makes all three selects
            // distinct.
            isDistinct |= !keepsAll;
            last = next;
        }
        for (int part = first; part >= 0 && isDistinct; part = selectOf(part).next)
            selectOf(part).isDistinct = true;
        // The order belongs to the whole query but is kept at its first select. The right side of
        // the assignment is evaluated first, so selectOf() is asked only after readTail() may have
        // added selects.
        selectOf(first).orders = readTail();
        // Names from this query's "with" end with it, and those of the outer queries stay.
        m_named.resize(namesBefore);
        --m_depth;
        return first;
    }

    int readPart() {
        if (!now().opensQuery)
            return readSelect();
        // In "(select a) union (select b)" each part has its own parentheses. Only the number of
        // the query is handed on here.
        const int node = readQueryInParentheses();
        return tree.nodes[size_t(node)].query;
    }

    void readWith() {
        skip();
        if (now().isWord(u"recursive"))
            skip();
        while (now().isName()) {
            const std::u16string_view name = now().text;
            skip();
            std::vector<std::u16string_view> columns =
                now().opensQuery ? std::vector<std::u16string_view>() : readNames();
            while (now().isAnyWord(u" as not materialized "))
                skip();
            if (now().kind != Token::open)
                return;
            // The query may name itself, and is known then as something that nobody can tell.
            m_named.push_back({name, -1});
            // The place stays right during the inner query, because readQuery() cuts m_named back
            // to the length that it found.
            const size_t place = m_named.size() - 1, selectsBefore = tree.selects.size();
            const int query = tree.nodes[size_t(readQueryInParentheses())].query;
            selectOf(query).columnNames = std::move(columns);
            m_named[place].query = query;
            // Tables that named the query while it was being read hold a number made from its
            // place: -2 for place 0, -3 for place 1. Now that the query has its real number, they
            // get that. Only selects added since then can hold such a number.
            for (ShrSqlSelect& select : std::span(tree.selects).subspan(selectsBefore))
                for (ShrSqlTable& table : select.tables)
                    table.itself = table.itself == asUnread(place) ? query : table.itself;
            if (!now().is(u","))
                return;
            skip();
        }
    }

    // Stands for a query that is being read, by its place among the names.
    static int asUnread(size_t place) { return -2 - int(place); }

    // "(a, b)"
    std::vector<std::u16string_view> readNames() {
        std::vector<std::u16string_view> names;
        if (now().kind != Token::open)
            return names;
        // Commas and whatever else is no name are passed over. Without a parenthesis the place
        // does not move, so callers may ask for names that are optional.
        const size_t closing = now().closing;
        for (skip(); at < closing; skip())
            if (now().isName())
                names.push_back(now().text);
        skip();
        return names;
    }

    // "values (1, 'a'), (2, 'b')": each line is a select without tables.
    int readValues() {
        int first = -1, last = -1;
        do {
            skip();
            // Made before "around" changes, so the line gets the enclosing select as its outer
            // one, while queries among its values get the line. The lines are chained through
            // "next" just like the parts of a union.
            const int line = newSelect();
            const int outer = std::exchange(around, line);
            if (now().isWord(u"row"))
                skip();
            const size_t closing = now().kind == Token::open ? now().closing : at;
            skip();
            do
                readColumn(line);
            while (takeComma());
            selectOf(line).isUnderstood = at == closing;
            // Goes behind the closing parenthesis if reading stopped before it, but never back.
            at = std::max(at, std::min(closing + 1, tokens.size() - 1));
            around = outer;
            (last < 0 ? first : selectOf(last).next) = line;
            last = line;
        } while (now().is(u","));
        return first;
    }

    int readSelect() {
        if (now().isWord(u"values") && ahead().kind != Token::end)
            return readValues();
        const int number = newSelect();
        if (!now().isWord(u"select")) {
            misunderstand(number);
            // No word is given to stop at, so this goes up to the end, a semicolon or the
            // parenthesis that closes the query.
            skipToClause(u" ");
            return number;
        }
        const int outer = std::exchange(around, number);
        skip();
        readQualifiers(number);
        do
            readColumn(number);
        while (takeComma());
        // The place stays at "into", so no tables are read, and the test further down skips to
        // what may follow a select.
        if (now().isWord(u"into"))
            misunderstand(number);
        if (now().isWord(u"from"))
            readTables(number);
        while (now().isAnyWord(u" where group having window qualify "))
            readClause(number);
        if (!now().isAnyWord(kBehindSelect) && now().kind != Token::close && now().kind != Token::end &&
            !now().is(u";")) {
            misunderstand(number);
            skipToClause(kBehindSelect);
        }
        around = outer;
        return number;
    }

    bool takeComma() {
        const bool isComma = now().is(u",");
        if (isComma)
            skip();
        return isComma;
    }

    // Up to one of the words, or the end of this query.
    void skipToClause(std::u16string_view words) {
        // Parentheses are passed as a whole, so that a "limit" in an inner query does not end the
        // search.
        while (now().kind != Token::end && now().kind != Token::close && !now().is(u";") && !now().isAnyWord(words))
            now().kind == Token::open ? skipParentheses() : skip();
    }

    void readQualifiers(int select) {
        for (; now().isAnyWord(u" distinct all top sql_calc_found_rows straight_join "); skip()) {
            selectOf(select).isDistinct |= now().isWord(u"distinct");
            if (now().isWord(u"top") || (now().isWord(u"distinct") && ahead().isWord(u"on"))) {
                // Behind "top" comes a number or a parenthesis, behind "distinct on" a
                // parenthesis. The step back makes up for the skip() of the loop: with "top" at 1
                // and "10" at 2, the place goes to 2, 3 and back to 2, and the loop moves it to 3,
                // the first column.
                at += now().isWord(u"top") ? 1 : 2;
                now().kind == Token::open ? skipParentheses() : skip();
                --at;
            }
        }
    }

    // Gives the text of an expression, and its node.
    std::u16string_view readWithText(int& node) {
        const char16_t* const begin = now().text.data();
        node = ShrSqlReadExpression(*this);
        // The tokens view one text, so the result runs from the first token to the end of the last
        // one, with the blanks between. If nothing was read, the last token lies before the
        // beginning, and std::max makes the result empty. The place is at least 1 here, as the
        // callers have passed a word such as "select".
        const ShrSqlToken& last = tokens[at - 1];
        return {begin, std::max(begin, last.text.data() + last.text.size())};
    }

    void readColumn(int select) {
        ShrSqlColumn column;
        column.text = readWithText(column.value);
        const bool isNamed = now().isWord(u"as");
        if (isNamed)
            skip();
        // Behind "as" any token is taken as the name. Without it, a text in quotes or a name will
        // do, as in "pay total", unless the word goes on with the select.
        if (isNamed || now().kind == Token::text || (now().isName() && !now().isAnyWord(kClauses))) {
            column.name = now().text;
            skip();
        }
        selectOf(select).columns.push_back(column);
    }

    void readClause(int select) {
        const bool isWhere = now().isWord(u"where"), isGroup = now().isWord(u"group");
        if (now().isWord(u"window"))
            return skipToClause(kBehindSelect);
        skip();
        if (isGroup)
            return readGroups(select);
        // The conditions of "having" and "qualify" are read as well, to get past them and to take
        // their inner queries into the tree, but only that of "where" is kept at the select.
        const int condition = ShrSqlReadExpression(*this);
        if (isWhere)
            selectOf(select).where = condition;
    }

    void readGroups(int select) {
        skip(); // "by"
        std::vector<int> groups;
        bool hasSubtotals = false;
        do {
            // Leaves "sets (...)", which then reads like a call, as "rollup (...)" does. The
            // operands of such a call become the groups: "rollup (a, b)" gives a and b, with
            // subtotals.
            if (now().isWord(u"grouping") && ahead().isWord(u"sets"))
                skip();
            const int group = ShrSqlReadExpression(*this);
            const ShrSqlNode& node = tree.nodes[size_t(group)];
            if (node.kind == ShrSqlNode::Kind::call && node.isIn(u" rollup cube sets ")) {
                hasSubtotals = true;
                groups.insert(groups.end(), node.operands.begin(), node.operands.end());
            } else {
                groups.push_back(group);
            }
        } while (takeComma());
        if (now().isWord(u"with")) { // "group by a, b with rollup"
            hasSubtotals = true;
            // Adding to the place directly can pass the last token, which skip() would not do, so
            // it is brought back.
            at += 2;
            at = std::min(at, tokens.size() - 1);
        }
        ShrSqlSelect& read = selectOf(select);
        read.groups = std::move(groups);
        read.isGrouped = true;
        read.hasSubtotals = hasSubtotals;
    }

    // What stands there may hold arguments, as in "limit :count". Gives the order that it asks for.
    std::vector<ShrSqlOrder> readTail() {
        std::vector<ShrSqlOrder> orders;
        while (now().isAnyWord(kTail)) {
            const bool isOrder = now().isWord(u"order");
            skip();
            if (now().isWord(u"by"))
                skip();
            // All tail clauses go through the same loop, but only "order" leaves something: "order
            // by a desc, b limit 10" gives two orders, and the 10 is read and dropped.
            do {
                ShrSqlOrder order;
                order.text = readWithText(order.value);
                for (; now().isAnyWord(u" asc desc nulls first last rows row only next "); skip())
                    order.isDescending |= now().isWord(u"desc");
                if (isOrder)
                    orders.push_back(order);
            } while (takeComma());
            // A clause that has more to it is passed over up to the next tail word, without any
            // effect on isUnderstood.
            if (now().kind != Token::close && now().kind != Token::end && !now().is(u";") && !now().isAnyWord(kTail))
                skipToClause(kTail);
        }
        return orders;
    }

    // ---- Tables ----

    struct Group { // of tables that are joined before the others: the whole "from", or what stands in parentheses
        size_t begin = 0;
        size_t waiting = 0; // joins that had no condition yet when it began
    };

    void readTables(int select) {
        skip();
        // The first group is the whole "from" and is never closed here. More than one group at the
        // end therefore means a parenthesis that was left open.
        std::vector<Group> groups = {{}};
        std::vector<size_t> waiting; // joins whose conditions are still to come
        for (bool wantsTable = true;;) {
            if (wantsTable) {
                // A parenthesis without a query holds joined tables. A table is still wanted
                // behind it, so "((a join b ..." opens two groups.
                if (now().kind == Token::open && !now().opensQuery) {
                    groups.push_back({selectOf(select).tables.size(), waiting.size()});
                    skip();
                    continue;
                }
                readTable(select);
                wantsTable = false;
            } else if (now().kind == Token::close && groups.size() > 1) {
                // Joins begun in the parentheses can get no condition outside them. Dropping them
                // keeps a later "on" for the joins that began before.
                waiting.resize(std::min(waiting.size(), groups.back().waiting));
                groups.pop_back();
                skip();
            } else if (now().is(u",")) {
                skip();
                // In "a, b join c" the tables are 0, 1 and 2. The comma sets the beginning to 1,
                // so the left side of the join is b alone.
                groups.back().begin = selectOf(select).tables.size(); // what follows is joined among itself
                wantsTable = true;
            } else if (now().isWord(u"on")) {
                skip();
                // Read before finishJoin() is called, because an inner query in the condition may
                // move the selects, and with them the join that it refers to.
                const int condition = ShrSqlReadExpression(*this);
                if (waiting.empty())
                    return misunderstand(select);
                finishJoin(select, waiting).condition = condition;
            } else if (now().isWord(u"using")) {
                skip();
                std::vector<std::u16string_view> shared = readNames();
                if (waiting.empty())
                    return misunderstand(select);
                finishJoin(select, waiting).sharing = std::move(shared);
            } else if (!readJoin(select, groups.back().begin, waiting)) {
                break;
            } else {
                wantsTable = true;
            }
        }
        selectOf(select).isUnderstood &= groups.size() == 1;
    }

    ShrSqlJoin& finishJoin(int select, std::vector<size_t>& waiting) {
        ShrSqlSelect& read = selectOf(select);
        // A condition belongs to the latest join that still waits. In "a left join b join c on x
        // on y", x goes to the join of b and c, and y to the left join, whose right side then runs
        // from table 1 up to 3 and so holds both b and c.
        ShrSqlJoin& join = read.joins[waiting.back()];
        waiting.pop_back();
        join.end = read.tables.size();
        return join;
    }

    // "natural left outer join"
    bool readJoin(int select, size_t begin, std::vector<size_t>& waiting) {
        ShrSqlSelect& read = selectOf(select);
        if (!waiting.empty() && read.joins[waiting.back()].right > begin)
            begin = read.joins[waiting.back()].right; // "a left join b join c on ... on ..."
        // The right side is taken to be the one table that comes next. finishJoin() sets the end
        // anew if there is a condition, and natural and cross joins keep this one.
        ShrSqlJoin join{.left = begin, .right = read.tables.size(), .end = read.tables.size() + 1};
        bool hasCondition = true;
        for (; now().isAnyWord(u" natural inner cross left right full outer "); skip()) {
            join.isNatural |= now().isWord(u"natural");
            hasCondition &= !now().isAnyWord(u" natural cross ");
            join.keeps = now().isWord(u"left")    ? Keeps::left
                         : now().isWord(u"right") ? Keeps::right
                         : now().isWord(u"full")  ? Keeps::all
                                                  : join.keeps;
        }
        if (!now().isAnyWord(u" join straight_join "))
            return false;
        skip();
        // Natural and cross joins do not wait, so an "on" that follows goes to an earlier join.
        if (hasCondition)
            waiting.push_back(read.joins.size());
        read.joins.push_back(std::move(join));
        return true;
    }

    void readTable(int select) {
        while (now().isAnyWord(u" lateral only "))
            skip();
        ShrSqlTable table;
        if (now().opensQuery) {
            table.query = tree.nodes[size_t(readQueryInParentheses())].query;
        } else if (now().isName()) {
            const size_t first = at;
            const char16_t* const begin = now().text.data();
            const char16_t* end = begin + now().text.size();
            for (skip(); now().is(u".") && ahead().isName(); skip()) {
                skip();
                end = now().text.data() + now().text.size();
            }
            // The name turns out to be a function, so the place goes back and the whole call is
            // read as an expression. The table then keeps an empty name.
            if (now().kind == Token::open) { // a function, which may have arguments
                at = first;
                ShrSqlReadExpression(*this);
            } else {
                table.name = {begin, end};
            }
            lookUp(table);
        } else {
            misunderstand(select);
        }
        skipHints();
        if (now().isWord(u"as"))
            skip();
        if (now().isName() && !now().isAnyWord(kBehindTables)) {
            table.alias = now().text;
            skip();
            table.columns = readNames();
        }
        skipHints();
        // Added even if no table was found, since joins refer to tables by their position.
        selectOf(select).tables.push_back(std::move(table));
    }

    // How the database shall read the table: "use index (a)", "indexed by a", "tablesample system (1)", "with
    // ordinality"
    void skipHints() {
        for (;;) {
            // Two tokens for "not indexed" and "with ordinality", three for "indexed by a". The
            // loop takes several hints in a row.
            const bool isPair = (now().isWord(u"not") && ahead().isWord(u"indexed")) || ahead().isWord(u"ordinality");
            if (now().isWord(u"indexed") || isPair) {
                at = std::min(at + (isPair ? 2 : 3), tokens.size() - 1);
            } else if (now().isAnyWord(u" use force ignore partition tablesample repeatable with ")) {
                while (now().isName())
                    skip();
                skipParentheses();
            } else {
                return;
            }
        }
    }

    // Finds the query that a "with" gives this name. Quotes make no difference, and the nearest one counts.
    void lookUp(ShrSqlTable& table) {
        const std::vector<ShrSqlNamePart> name = ShrSqlSplitName(table.name);
        const auto found = std::ranges::find_if(m_named.rbegin(), m_named.rend(), [&](const Named& known) {
            return ShrEqualsIgnoringCase(ShrSqlSplitName(known.name).back().text, name.back().text);
        });
        // A name with a qualifier, such as "hr.emp", is never that of a "with".
        if (found == m_named.rend() || table.name.empty() || name.size() > 1)
            return;
        table.query = found->query;
        if (found->query < 0)
            table.itself = asUnread(size_t(m_named.rend() - found) - 1);
        // The name serves as the alias until readTable() finds one of its own behind it. Emptying
        // the name marks the table as no table of the database.
        table.alias = table.name;
        table.name = {};
    }

    std::vector<Named> m_named; // what "with" has named so far, from the outermost query on
    // How many calls of readQuery() are open. The early return at the limit comes before the count
    // is raised, so it need not lower it.
    int m_depth = 0;
};

} // namespace

ShrSqlTree ShrSqlRead(std::u16string_view sql) {
    Reader reader(sql);
    reader.read();
    // A member is not moved by itself on return, hence std::move. The column names in the tree are
    // views, so the text must outlive it.
    return std::move(reader.tree);
}

std::vector<int> ShrSqlConditions(const ShrSqlTree& tree, int condition) {
    std::vector<int> all;
    // A stack in place of recursion. The last operand is taken first, so "a and b and c" comes out
    // as c, b, a. An "or" stays whole as one condition, and a negative number, for no condition,
    // gives an empty list.
    for (std::vector<int> open = {condition}; !open.empty();) {
        const int number = open.back();
        open.pop_back();
        if (number < 0)
            continue;
        const ShrSqlNode& node = tree.nodes[size_t(number)];
        if (node.kind == ShrSqlNode::Kind::operation && node.name == u"and")
            open.insert(open.end(), node.operands.begin(), node.operands.end());
        else
            all.push_back(number);
    }
    return all;
}

std::vector<std::pair<int, int>> ShrSqlEquals(const ShrSqlTree& tree, int condition) {
    std::vector<std::pair<int, int>> equals;
    for (const int part : ShrSqlConditions(tree, condition)) {
        const ShrSqlNode& node = tree.nodes[size_t(part)];
        // Only equalities that must hold for each row get here: those under an "or" are not among
        // the parts. "a.id = b.id and a.pay > 1" gives one pair, the nodes of a.id and b.id.
        if (node.kind == ShrSqlNode::Kind::operation && node.operands.size() == 2 &&
            (node.name == u"=" || node.name == u"=="))
            equals.emplace_back(node.operands[0], node.operands[1]);
    }
    return equals;
}
