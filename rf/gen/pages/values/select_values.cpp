/*
 * Reads an SQL text into a tree and works out, for each select, what its columns hold and count
 * and which of them are keys of its lines. The constructor hands the nodes to their selects and
 * calls linesOf, which finds the tables, the places of column names, the tables that stand once
 * and the values, and then writes the result. relationOf merges the selects of a "union" and is
 * what an outer select sees as its table. The steps share m_scopes, m_places and m_values and read
 * what earlier ones stored, so their order is fixed.
 */
#include "rf/gen/pages/values/select_values.h"

#include "rf/gen/pages/values/words.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>

namespace {

using Kind = ShrSqlNode::Kind;
using enum RFAddend;

// Beyond 64 tables, all tables of a select count as unknown. The column limit is tested before
// each table of a "*", so the last one may exceed it.
constexpr size_t kMostTables = 64, kMostColumns = 5000;

bool isCalled(const ShrSqlTable& table, std::u16string_view name) {
    return ShrEqualsIgnoringCase(rfStoredName(table.alias.empty() ? table.name : table.alias), name);
}

// "*", and "o.*"
bool isOfEveryone(const ShrSqlNode& node, const ShrSqlTable& table) {
    return node.name == u"*" || isCalled(table, rfStoredName(node.name.substr(0, node.name.size() - 2)));
}

// "*" has a column only once that "using" shares with a table before it.
bool isSharedBefore(const ShrSqlSelect& select, std::span<const RFRelation* const> tables, size_t table,
                    std::u16string_view column) {
    return std::ranges::any_of(select.joins, [&](const ShrSqlJoin& join) {
        const auto isIt = [&](std::u16string_view shared) {
            return ShrEqualsIgnoringCase(rfStoredName(shared), column);
        };
        const auto isThere = [&](const RFRelation* other) { return other->find(column).has_value(); };
        // In "orders join items using (order_id)" the column of items is left out and that of
        // orders stays, as only tables right of the join are tested.
        return table >= join.right && table < join.end && (join.isNatural || std::ranges::any_of(join.sharing, isIt)) &&
               std::ranges::any_of(tables.subspan(join.left, join.right - join.left), isThere);
    });
}

// What the selects of a "union" have counted so far in one of its columns. Totals that are written by hand count the
// rows above them again.
class CountedInUnion {
public:
    // False when it may have been counted before.
    bool add(const RFSelectValue& value, const RFRelation& lines) {
        bool isNew = true;
        for (const RFCounted& counted : value.addend == nothing ? std::vector<RFCounted>() : value.counted) {
            // An unknown entry may stand for anything, so it is new only if nothing came before
            // it, and after it nothing else is new.
            isNew &= counted != kAnything || m_lines.empty();
            isNew &= !m_lines.contains(kAnything);
            std::vector<const RFRelation*>& before = m_lines[counted];
            // The select must exclude the rows of each one that counted the same before. Once 50
            // are recorded the comparison is skipped and the answer is no, which bounds the work.
            isNew &= before.size() < kMostSelects && std::ranges::all_of(before, [&](const RFRelation* other) {
                         return haveOtherRows(lines, *other, counted.table);
                     });
            before.push_back(&lines);
        }
        return isNew;
    }

private:
    static constexpr RFCounted kAnything = {};
    static constexpr size_t kMostSelects = 50;

    static bool haveOtherRows(const RFRelation& a, const RFRelation& b, int table) {
        // One contradicting pair is enough: "kind = 'lamp'" in one select and "kind = 'chair'" in
        // the other share no row.
        return std::ranges::any_of(a.requirements, [&](const RFRequirement& one) {
            return one.column.table == table &&
                   std::ranges::any_of(b.requirements, [&](const RFRequirement& other) { return one.excludes(other); });
        });
    }

    std::map<RFCounted, std::vector<const RFRelation*>> m_lines;
};

} // namespace

std::u16string rfStoredName(std::u16string_view written) {
    return ShrSqlSplitName(written).back().text;
}

RFAddend rfAddendCalled(std::u16string_view name) {
    return rfIsCalledKey(name) ? key : rfIsCalledAmount(name) ? amount : measure;
}

// m_tree is read from the member m_sql, not from the parameter, and gives the vectors their sizes,
// so the members must be declared in that order. The vectors have their full size before linesOf
// hands out references to scopes.
RFSelectValues::RFSelectValues(RFCatalogue& catalogue, std::u16string_view sql)
    : m_catalogue(catalogue), m_sql(sql), m_tree(ShrSqlRead(m_sql)), m_scopes(m_tree.selects.size()),
      m_values(m_tree.nodes.size()), m_places(m_tree.nodes.size()) {
    for (size_t node = 0; node < m_tree.nodes.size(); ++node)
        if (const int select = m_tree.nodes[node].select; select >= 0)
            scopeOf(select).nodes.push_back(int(node));
    for (int select = 0; select < int(m_scopes.size()); ++select) // nested selects come before those that use them
        linesOf(select);
}

// Combines the columns of all selects of a "union".
const RFRelation& RFSelectValues::relationOf(int query) {
    const ShrSqlSelect& first = m_tree.selects[size_t(query)];
    const RFRelation& lines = linesOf(query);
    Scope& scope = scopeOf(query);
    // A query that is still being read was reached again from its own tables and gets a result
    // without columns. Otherwise a result that has columns is finished and is used again.
    if (scope.state == Scope::reading || !scope.result.columns().empty())
        return scope.result;
    if (first.next < 0)
        return lines;
    std::vector<RFRelation::Column> columns = lines.columns();
    std::vector<CountedInUnion> counted(columns.size());
    for (size_t i = 0; i < columns.size(); ++i)
        counted[i].add(columns[i].value, lines);
    scope.result.rows = lines.rows;
    for (int next = first.next; next >= 0; next = m_tree.selects[size_t(next)].next) {
        const RFRelation& nextLines = linesOf(next);
        const std::vector<RFRelation::Column>& others = nextLines.columns();
        scope.result.rows = rfTogether(scope.result.rows, nextLines.rows);
        for (size_t i = 0; i < columns.size(); ++i) {
            RFSelectValue& value = columns[i].value;
            RFSelectValue other = i < others.size() ? others[i].value : RFSelectValue();
            if (other.addend == measure && rfIsCalledAmount(columns[i].name)) // which is its name here, too
                other.addend = amount;
            const bool isNew = counted[i].add(other, nextLines);
            // Taken before the merge overwrites addend, since the doubt below depends on whether
            // the column added up until this select.
            const bool addsUp = value.addend == amount || value.addend == sum;
            value.addend = rfEither(value.addend, other.addend);
            value.held = rfEither(value.held, other.held);
            value.doubt = value.doubt.empty() ? other.doubt : value.doubt;
            value.counted = rfTogether(value.counted, other.counted);
            if (addsUp && value.addend == figure && value.doubt.empty())
                value.doubt = u"other lines of the \"union\" hold no amounts";
            // Example: "select kind, sum(amount) ... group by kind", followed by a select of 'all'
            // and sum(amount), counts the same column twice. No requirement keeps the rows apart,
            // so the column becomes repeated and is not added to its own total.
            if (!isNew && (value.addend == amount || value.addend == sum)) {
                value.addend = repeated;
                value.doubt = u"lines of the \"union\" may be totals of others";
            }
        }
    }
    // Columns are added last, because a result with columns counts as finished. It gets no keys or
    // requirements, since those of one select need not hold for the lines of the others.
    for (RFRelation::Column& column : columns)
        scope.result.add(std::move(column.name), std::move(column.value));
    scope.result.isWhole = lines.isWhole;
    return scope.result;
}

const RFRelation& RFSelectValues::linesOf(int select) {
    Scope& scope = scopeOf(select);
    if (scope.state != Scope::unread)
        return scope.lines;
    // Set before findNames, which may come back here through relationOf when a query names itself;
    // the early return then ends the recursion.
    scope.state = Scope::reading;
    findNames(select);
    for (const int node : scope.nodes)
        if (nodeAt(node).kind == Kind::column)
            m_places[size_t(node)] = find(select, nodeAt(node).name);
    findLines(select);
    for (const int node : scope.nodes)
        m_values[size_t(node)] = evaluate(select, node);
    writeResult(select);
    scope.state = Scope::read;
    return scope.lines;
}

std::vector<int> RFSelectValues::behind(int node) const {
    std::vector<int> nodes;
    std::vector<std::pair<int, size_t>> columns; // of queries, by their place
    // Follows a column into the query behind its table; a table of the database has none and is
    // skipped. If the table is the query itself, its columns were not known when the name was
    // read, so the name is looked up in the lines written since. The check for duplicates also
    // ends the circle that such a query makes.
    const auto add = [&](int select, const RFColumnPlace& place) {
        const ShrSqlTable& table = m_tree.selects[size_t(select)].tables[place.table];
        const int query = std::max(table.query, table.itself);
        const std::optional<size_t> column =
            table.itself < 0 ? place.column : m_scopes[size_t(query)].lines.find(rfStoredName(nodeAt(node).name));
        if (query >= 0 && column && std::ranges::count(columns, std::pair(query, *column)) == 0)
            columns.emplace_back(query, *column);
    };
    if (nodeAt(node).kind == Kind::query)
        columns.emplace_back(nodeAt(node).query, 0);
    else if (const std::optional<Place>& place = m_places[size_t(node)])
        add(place->select, place->column);
    // The list grows during the loop, and each select of a "union" is visited, because all of them
    // supply the column at that place.
    for (size_t i = 0; i < columns.size(); ++i)
        for (int part = columns[i].first; part >= 0; part = m_tree.selects[size_t(part)].next) {
            const std::vector<Shown>& shown = m_scopes[size_t(part)].shown;
            if (columns[i].second >= shown.size())
                continue;
            const Shown& column = shown[columns[i].second];
            if (column.node >= 0)
                nodes.push_back(column.node);
            else if (column.place) // of a "*"
                add(part, *column.place);
        }
    return nodes;
}

void RFSelectValues::findNames(int select) {
    // Shared by all unknown tables, and static so that its address stays valid in scope.tables. It
    // is not whole, so find can accept a name in it without knowing the column.
    static const RFRelation kNobodyKnows = [] {
        RFRelation relation;
        relation.doubt = u"nobody can tell what its table gives";
        relation.rows = {RFCounted()};
        return relation;
    }();
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    for (const ShrSqlColumn& column : read.columns)
        if (!column.name.empty())
            scopeOf(select).named.try_emplace(ShrLower(rfStoredName(column.name)), column.value);
    for (const ShrSqlTable& table : read.tables) {
        const bool isKnown = read.tables.size() <= kMostTables && (table.query >= 0 || !table.name.empty());
        scopeOf(select).tables.push_back(!isKnown           ? &kNobodyKnows
                                         : table.query >= 0 ? &relationOf(table.query)
                                                            : &m_catalogue.relationOf(table.name));
    }
}

std::optional<RFSelectValues::Place> RFSelectValues::find(int select, std::u16string_view name) const {
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(name);
    const std::u16string& column = parts.back().text;
    const std::u16string owner = parts.size() > 1 ? parts[parts.size() - 2].text : u"";
    // Inner selects hide outer ones. An outer select whose tables have not been found yet has an
    // empty list here and is passed over.
    for (; select >= 0; select = m_tree.selects[size_t(select)].outer) {
        const ShrSqlSelect& read = m_tree.selects[size_t(select)];
        const std::vector<const RFRelation*>& tables = m_scopes[size_t(select)].tables;
        for (size_t i = 0; i < tables.size() && tables.size() <= kMostTables; ++i) {
            const ShrSqlTable& table = read.tables[i];
            const bool isNamed = !owner.empty() && isCalled(table, owner);
            if (!owner.empty() && !isNamed)
                continue;
            const auto renamed = std::ranges::find_if(table.columns, [&](std::u16string_view other) {
                return ShrEqualsIgnoringCase(rfStoredName(other), column);
            });
            const std::optional<size_t> place = renamed == table.columns.end()
                                                    ? tables[i]->find(column)
                                                    : std::optional(size_t(renamed - table.columns.begin()));
            if (place && *place < tables[i]->columns().size())
                return Place{select, {i, *place}};
            // A table with unknown columns is taken for the owner if it is named or the only one.
            // Among several tables an unqualified name stays open, and the search goes on.
            if (!tables[i]->isWhole && (isNamed || tables.size() == 1))
                return Place{select, {i, std::nullopt}};
        }
    }
    return std::nullopt;
}

std::optional<RFColumnPlace> RFSelectValues::ownPlace(int select, int node) const {
    // A column of an outer select has a place too, but its table number counts in that select's
    // list and would point to a wrong table here.
    const std::optional<Place>& place = m_places[size_t(node)];
    return place && place->select == select ? std::optional(place->column) : std::nullopt;
}

int RFSelectValues::meant(int select, int node) const {
    const std::vector<ShrSqlColumn>& columns = m_tree.selects[size_t(select)].columns;
    const ShrSqlNode& written = nodeAt(node);
    // A position, as in "group by 2", of at most four digits: "12" is 1 * 10 + 2. A number beyond
    // the columns stands for itself.
    if (written.kind == Kind::number && written.name.size() < 5) {
        size_t number = 0;
        for (const char16_t digit : written.name)
            number = number * 10 + size_t(digit - u'0');
        return number >= 1 && number <= columns.size() ? columns[number - 1].value : node;
    }
    if (written.kind != Kind::column || m_places[size_t(node)])
        return node;
    const auto& named = m_scopes[size_t(select)].named;
    const auto found = named.find(ShrLower(rfStoredName(written.name)));
    // Only an expression with a smaller node number is taken, so following names cannot run in a
    // circle.
    return found != named.end() && found->second < node ? found->second : node;
}

// Finds the tables whose rows appear in only one line each. With "group by" or "distinct", lines must contain a whole
// key of the table.
void RFSelectValues::findLines(int select) {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    Scope& scope = scopeOf(select);
    const size_t tables = scope.tables.size();
    // No table stands once at first, so each early return below leaves that cautious answer. After
    // the first return, nothing has been put into scope.joined either.
    scope.standOnce.assign(tables, false);
    scope.givesSets = givesSets(select);
    if (tables > kMostTables || read.hasSubtotals || !read.isUnderstood)
        return;
    // RFLines keeps views of the tree and of scope.tables, and the lambda keeps `this`, so none of
    // them may move or be refilled while scope.joined is in use.
    scope.joined.emplace(m_tree, read, scope.tables, [this, select](int node) { return ownPlace(select, node); });
    if (scope.givesSets)
        return;
    const bool isMerged = read.isGrouped || read.isDistinct;
    std::vector<int> parts; // the expressions that make lines differ, and their operands
    for (const int group : read.groups)
        parts.push_back(meant(select, group));
    for (const ShrSqlColumn& column : read.columns)
        if (!read.isGrouped)
            parts.push_back(column.value);
    // Without merging, each combination of rows is a line of its own, so all tables count. With
    // it, only the tables that the parts name do.
    std::vector<bool> counts(tables, !isMerged); // whether lines differ by columns of the table
    std::vector<bool> isWhole(tables);           // whether lines contain all its columns
    std::vector<RFColumnPlace> plain;
    const size_t plainParts = parts.size();
    // Operands are appended behind the first plainParts entries. "group by o.id" puts the column
    // into plain, whereas "group by o.id + 1" only marks orders as counting.
    for (size_t i = 0; i < parts.size() && isMerged; ++i) {
        const ShrSqlNode& node = nodeAt(parts[i]);
        if (const std::optional<RFColumnPlace> place = ownPlace(select, parts[i])) {
            counts[place->table] = true;
            if (i < plainParts)
                plain.push_back(*place);
        }
        for (size_t table = 0; table < tables && node.kind == Kind::everyone; ++table)
            if (isOfEveryone(node, read.tables[table]))
                counts[table] = isWhole[table] = true;
        parts.insert(parts.end(), node.operands.begin(), node.operands.end());
    }
    for (size_t table = 0; table < tables; ++table) {
        // Only keys are asked, not uniqueKeys, because several rows with null there would be
        // merged into one line.
        const auto isTold = [&](const RFRelation::Key& columns) {
            return isWhole[table] || std::ranges::all_of(columns, [&](size_t column) {
                       return std::ranges::find(plain, RFColumnPlace{table, column}) != plain.end();
                   });
        };
        // Grouped by o.id, with items joined, orders stand once: their key is there and items do
        // not count. Grouped by o.id and i.id, items count too. An order does not tell its item,
        // so orders fail, while an item tells its order and stands once.
        scope.standOnce[table] = (!isMerged || std::ranges::any_of(scope.tables[table]->keys, isTold)) &&
                                 scope.joined->haveOnce({table}, counts);
    }
}

// Whether a function among the columns may give several lines for one row, as PostgreSQL's "unnest" does.
bool RFSelectValues::givesSets(int select) const {
    std::vector<int> open;
    for (const ShrSqlColumn& column : m_tree.selects[size_t(select)].columns)
        open.push_back(column.value);
    for (size_t i = 0; i < open.size(); ++i) {
        const ShrSqlNode& node = nodeAt(open[i]);
        if (node.kind == Kind::call && !rfIsKnownFunction(node) && m_catalogue.givesSets(node.name))
            return true;
        open.insert(open.end(), node.operands.begin(), node.operands.end());
    }
    return false;
}

void RFSelectValues::findRequirements(int select) {
    Scope& scope = scopeOf(select);
    size_t count = 0;
    for (const RFRelation* table : scope.tables) {
        scope.lines.rows = rfTogether(scope.lines.rows, table->rows);
        count += table->rows.size();
    }
    // Orders joined with orders give a count of 2 but one entry after merging. A list that
    // rfTogether has cut to the unknown entry differs as well, and also leaves the select without
    // requirements.
    if (count != scope.lines.rows.size()) // a table is joined with itself: which of its rows would be meant?
        return;
    std::vector<RFRequirement>& requirements = scope.lines.requirements;
    for (const RFRelation* table : scope.tables)
        requirements.insert(requirements.end(), table->requirements.begin(), table->requirements.end());
    for (const int part : ShrSqlConditions(m_tree, m_tree.selects[size_t(select)].where)) {
        const ShrSqlNode& node = nodeAt(part);
        const bool isComparison = node.kind == Kind::operation && node.operands.size() == 2;
        // Only a column on the left of the operator is used; "5 < o.size" adds nothing.
        const std::optional<RFColumnPlace> place = isComparison ? ownPlace(select, node.operands[0]) : std::nullopt;
        if (!place || !place->column)
            continue;
        const RFSelectValue& column = scope.tables[place->table]->columns()[*place->column].value;
        const ShrSqlNode& other = nodeAt(node.operands[1]);
        std::optional<RFValue> value;
        if (other.kind == Kind::number)
            value = RFValue::parse(other.name, RFValueType::decimal);
        else if (other.kind == Kind::text || other.kind == Kind::argument)
            value = RFValueView::ofText(other.name);
        // A requirement names a column of the database, so the value must be that column itself
        // and not a calculation or a mixture of several.
        if (value && column.isPlain && column.counted.size() == 1)
            requirements.push_back({column.counted[0], std::u16string(node.name), *value, other.kind == Kind::argument,
                                    column.held == ShrDbHeld::texts});
    }
}

// "1", or "case when paid then 0 else 1 end".
bool RFSelectValues::marksRows(const ShrSqlNode& node) const {
    if (node.kind == Kind::choice)
        return std::ranges::all_of(node.operands, [&](int value) { return marksRows(nodeAt(value)); });
    return node.kind == Kind::null || (node.kind == Kind::number && (node.name == u"0" || node.name == u"1"));
}

void RFSelectValues::writeResult(int select) {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    Scope& scope = scopeOf(select);
    RFRelation& lines = scope.lines;
    lines.isWhole = true;
    // Has to come before the columns, since it fills lines.rows, which add gives to values that
    // count their own lines.
    findRequirements(select);
    if (!read.isUnderstood)
        lines.rows = {RFCounted()};
    std::vector<Shown>& shown = scope.shown;
    const auto add = [&](const std::u16string& name, RFSelectValue value, Shown column) {
        const size_t place = lines.columns().size();
        shown.push_back(column);
        if (value.counted.empty())
            value.counted = lines.rows;
        lines.add(place < read.columnNames.size() ? rfStoredName(read.columnNames[place]) : name, std::move(value));
    };
    for (const ShrSqlColumn& column : read.columns) {
        const ShrSqlNode& node = nodeAt(column.value);
        if (node.kind != Kind::everyone) {
            RFSelectValue value = m_values[size_t(column.value)];
            const std::u16string name = column.name.empty() ? u"" : rfStoredName(column.name);
            const std::optional<RFColumnPlace> place = ownPlace(select, column.value);
            // The sum of "1 as orders" is a number of rows, so it becomes an amount; a name that
            // is called a key stays a constant.
            const bool isCount = value.addend == constant && marksRows(node) && !rfIsCalledKey(name); // "1 as orders"
            const bool isAmount = value.addend == measure && !value.isRepeated && rfIsCalledAmount(name);
            if (isCount || isAmount) // "hours * rate as amount"
                value.addend = amount;
            add(rfStoredName(!column.name.empty()        ? column.name
                             : node.kind == Kind::column ? node.name
                                                         : column.text),
                value, {column.value, place});
            continue;
        }
        for (size_t table = 0; table < scope.tables.size() && lines.columns().size() < kMostColumns; ++table) {
            const RFRelation& relation = *scope.tables[table];
            if (!isOfEveryone(node, read.tables[table]))
                continue;
            lines.isWhole &= relation.isWhole;
            // "*" leaves out what "using" has merged, while "o.*" gives all columns. They have no
            // expression of their own, hence the -1, and are known by their place.
            for (size_t i = 0; i < relation.columns().size(); ++i)
                if (const std::u16string& name = relation.columns()[i].name;
                    node.name != u"*" || !isSharedBefore(read, scope.tables, table, name))
                    add(name, ofTable(select, {table, i}, name), {-1, RFColumnPlace{table, i}});
        }
    }
    lines.keys = keysOf(select);
}

// The keys of the select's lines: keys of tables whose rows appear in only one line, or the columns of "group by".
std::vector<RFRelation::Key> RFSelectValues::keysOf(int select) const {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    const Scope& scope = m_scopes[size_t(select)];
    const std::vector<Shown>& shown = scope.shown;
    // Asked before the case of a single line, since a function can give several lines without a
    // table, too.
    if (scope.givesSets || !read.isUnderstood)
        return {};
    const auto isAggregate = [&](const Shown& column) {
        return column.node >= 0 && m_values[size_t(column.node)].isAggregate;
    };
    // The key without columns lets RFLines::tells accept this select at once when it is a table of
    // another one. An aggregate without "group by" turns all rows into one line.
    if (scope.tables.empty() || (!read.isGrouped && std::ranges::any_of(shown, isAggregate)))
        return {{}}; // there is only one line
    std::vector<RFRelation::Key> keys;
    // Translates the parts into numbers of the select's own columns. A part that is not shown
    // drops the whole key, as the remaining columns alone need not be unique.
    const auto addKey = [&](const std::vector<Shown>& parts) {
        RFRelation::Key key;
        for (const Shown& part : parts) {
            const auto found = std::ranges::find_if(shown, [&](const Shown& column) {
                return (part.place && part.place == column.place) || (part.node >= 0 && part.node == column.node);
            });
            if (found == shown.end())
                return;
            key.push_back(size_t(found - shown.begin()));
        }
        keys.push_back(std::move(key));
    };
    if (read.isGrouped && !read.hasSubtotals) {
        std::vector<Shown> groups;
        for (const int group : read.groups)
            groups.push_back({meant(select, group), ownPlace(select, meant(select, group))});
        addKey(groups);
    }
    // For "select o.id, i.id" from orders joined with their items, only items stand once, so the
    // key is {1}, the place of i.id.
    for (size_t table = 0; table < scope.tables.size(); ++table)
        if (scope.standOnce[table])
            for (const RFRelation::Key& key : scope.tables[table]->keys) {
                std::vector<Shown> columns;
                for (const size_t column : key)
                    columns.push_back({-1, RFColumnPlace{table, column}});
                addKey(columns);
            }
    return keys;
}
