#include "rf/gen/pages/values/select_values.h"

#include "rf/gen/pages/values/words.h"
#include "runtime/database/sql_writer.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Kind = ShrSqlNode::Kind;
using enum RFAddend;

constexpr size_t kMostTables = 64, kMostColumns = 5000;

// Functions, by what they give. Of others nobody knows it here.
constexpr std::u16string_view kSums = u" sum total count ";
constexpr std::u16string_view kOfSeveral =
    u" avg median mode stddev stddev_pop stddev_samp std variance var_pop var_samp group_concat string_agg array_agg "
    u"json_agg json_group_array any_value first_value last_value nth_value lag lead rank dense_rank percent_rank "
    u"cume_dist ntile row_number percentile_cont percentile_disc bool_and bool_or every corr ";
constexpr std::u16string_view kRounds = u" round trunc truncate ";
constexpr std::u16string_view kSameAsFirst = u" coalesce ifnull nvl isnull round trunc truncate ";
constexpr std::u16string_view kTexts =
    u" strftime substr substring mid left right upper ucase lower lcase trim ltrim rtrim btrim lpad rpad replace "
    u"printf "
    u"format hex quote concat concat_ws to_char date_format group_concat string_agg monthname dayname char chr initcap "
    u"repeat reverse translate regexp_replace split_part substring_index soundex md5 typeof ";
constexpr std::u16string_view kDates = u" date datetime now date_trunc to_date to_timestamp str_to_date last_day "
                                       u"date_add date_sub adddate subdate make_date make_timestamp timestamp curdate ";
constexpr std::u16string_view kNumbers =
    u" count length char_length character_length octet_length year month day hour minute second week quarter weekday "
    u"dayofweek dayofmonth dayofyear extract date_part datediff timestampdiff julianday unixepoch unix_timestamp instr "
    u"position strpos rank dense_rank row_number ntile sign floor ceil ceiling power sqrt mod ";
constexpr std::u16string_view kSameTypes =
    u" sum total avg min max abs round trunc truncate coalesce ifnull nullif nvl isnull greatest least if iif "
    u"any_value first_value last_value lag lead ";

// A name as the tables have it.
std::u16string stored(std::u16string_view written) {
    return ShrSqlSplitName(written).back().text;
}

std::u16string_view lastPart(std::u16string_view name) {
    return name.substr(name.rfind(u'.') + 1);
}

bool isCalled(const ShrSqlTable& table, std::u16string_view name) {
    return ShrEqualsIgnoringCase(stored(table.alias.empty() ? table.name : table.alias), name);
}

// "*", and "o.*"
bool isOfEveryone(const ShrSqlNode& node, const ShrSqlTable& table) {
    return node.name == u"*" || isCalled(table, stored(node.name.substr(0, node.name.size() - 2)));
}

bool isCallOf(const ShrSqlNode& node, std::u16string_view words) {
    ShrSqlNode last;
    last.name = lastPart(node.name);
    return last.isIn(words);
}

ShrDbHeld heldByType(std::u16string_view type) {
    const std::u16string word = ShrLower(type);
    for (const auto& [beginning, held] : {std::pair(u"date", ShrDbHeld::dates),
                                          {u"timestamp", ShrDbHeld::dates},
                                          {u"time", ShrDbHeld::times},
                                          {u"char", ShrDbHeld::texts},
                                          {u"varchar", ShrDbHeld::texts},
                                          {u"text", ShrDbHeld::texts},
                                          {u"nchar", ShrDbHeld::texts},
                                          {u"int", ShrDbHeld::numbers},
                                          {u"dec", ShrDbHeld::numbers},
                                          {u"num", ShrDbHeld::numbers},
                                          {u"real", ShrDbHeld::numbers},
                                          {u"float", ShrDbHeld::numbers},
                                          {u"double", ShrDbHeld::numbers},
                                          {u"big", ShrDbHeld::numbers},
                                          {u"small", ShrDbHeld::numbers},
                                          {u"signed", ShrDbHeld::numbers},
                                          {u"unsigned", ShrDbHeld::numbers}})
        if (word.starts_with(beginning))
            return held;
    return ShrDbHeld::unknown;
}

bool isOfRow(RFAddend addend) {
    return addend <= amount || addend == repeated;
}

// Of values that stand one below the other, or one for another.
RFAddend either(RFAddend a, RFAddend b) {
    if (a == b || b == nothing)
        return a;
    if (a == nothing)
        return b;
    if (std::max(a, b) == sum && std::min(a, b) == amount)
        return amount;
    return std::max(a, b) >= repeated ? std::max(a, b) : std::max(a, b) == sum ? figure : measure;
}

// Each summand of "quantity * (1 - discount)" has an amount in it.
RFAddend productOf(RFAddend a, RFAddend b) {
    if (a <= constant || b <= constant)
        return std::max(a, b);
    if (a == figure || b == figure || (a == sum && b == sum))
        return figure;
    if (a == sum || b == sum) // what a group goes by is the same in all its rows
        return sum;
    return a == amount || b == amount ? amount : std::max(a, b);
}

// What "using" shares with a table before it, "*" has once.
bool isSharedBefore(const ShrSqlSelect& select, std::span<const RFRelation* const> tables, size_t table,
                    std::u16string_view column) {
    return std::ranges::any_of(select.joins, [&](const ShrSqlJoin& join) {
        const auto isIt = [&](std::u16string_view shared) { return ShrEqualsIgnoringCase(stored(shared), column); };
        const auto isThere = [&](const RFRelation* other) { return other->find(column).has_value(); };
        return table >= join.right && table < join.end && (join.isNatural || std::ranges::any_of(join.sharing, isIt)) &&
               std::ranges::any_of(tables.subspan(join.left, join.right - join.left), isThere);
    });
}

} // namespace

RFAddend rfAddendCalled(std::u16string_view name) {
    return rfIsCalledKey(name) ? key : rfIsCalledMeasure(name) ? measure : amount;
}

RFSelectValues::RFSelectValues(RFCatalogue& catalogue, std::u16string_view sql)
    : m_catalogue(catalogue), m_sql(sql), m_tree(ShrSqlRead(m_sql)), m_scopes(m_tree.selects.size()),
      m_values(m_tree.nodes.size()), m_places(m_tree.nodes.size()) {
    for (size_t node = 0; node < m_tree.nodes.size(); ++node)
        if (const int select = m_tree.nodes[node].select; select >= 0)
            scopeOf(select).nodes.push_back(int(node));
    for (int select = 0; select < int(m_scopes.size()); ++select) // each before those that name it
        linesOf(select);
}

// With a "union", a column is what it is in all the selects.
const RFRelation& RFSelectValues::relationOf(int query) {
    const ShrSqlSelect& first = m_tree.selects[size_t(query)];
    const RFRelation& lines = linesOf(query);
    Scope& scope = scopeOf(query);
    if (scope.state == Scope::reading || !scope.result.columns().empty())
        return scope.result;
    if (first.next < 0)
        return lines;
    std::vector<RFRelation::Column> columns = lines.columns();
    for (int next = first.next; next >= 0; next = m_tree.selects[size_t(next)].next) {
        const std::vector<RFRelation::Column>& others = linesOf(next).columns();
        for (size_t i = 0; i < columns.size(); ++i) {
            RFSelectValue& value = columns[i].value;
            const RFSelectValue other = i < others.size() ? others[i].value : RFSelectValue();
            value.addend = either(value.addend, other.addend);
            value.held = value.held == ShrDbHeld::unknown ? other.held : value.held;
            value.doubt = value.doubt.empty() ? other.doubt : value.doubt;
        }
    }
    for (RFRelation::Column& column : columns)
        scope.result.add(std::move(column.name), std::move(column.value));
    scope.result.isWhole = lines.isWhole;
    return scope.result;
}

const RFRelation& RFSelectValues::linesOf(int select) {
    Scope& scope = scopeOf(select);
    if (scope.state != Scope::unread)
        return scope.lines;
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

void RFSelectValues::findNames(int select) {
    static const RFRelation kNobodyKnows = [] {
        RFRelation relation;
        relation.doubt = u"nobody can tell what its table gives";
        return relation;
    }();
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    for (const ShrSqlColumn& column : read.columns)
        if (!column.name.empty())
            scopeOf(select).named.try_emplace(ShrLower(stored(column.name)), column.value);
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
    for (; select >= 0; select = m_tree.selects[size_t(select)].outer) {
        const ShrSqlSelect& read = m_tree.selects[size_t(select)];
        const std::vector<const RFRelation*>& tables = m_scopes[size_t(select)].tables;
        for (size_t i = 0; i < tables.size() && tables.size() <= kMostTables; ++i) {
            const ShrSqlTable& table = read.tables[i];
            const bool isNamed = !owner.empty() && isCalled(table, owner);
            if (!owner.empty() && !isNamed)
                continue;
            const auto renamed = std::ranges::find_if(
                table.columns, [&](std::u16string_view other) { return ShrEqualsIgnoringCase(stored(other), column); });
            const std::optional<size_t> place = renamed == table.columns.end()
                                                    ? tables[i]->find(column)
                                                    : std::optional(size_t(renamed - table.columns.begin()));
            if (place && *place < tables[i]->columns().size())
                return Place{select, {i, *place}};
            if (!tables[i]->isWhole && (isNamed || tables.size() == 1))
                return Place{select, {i, std::nullopt}};
        }
    }
    return std::nullopt;
}

std::optional<RFColumnPlace> RFSelectValues::ownPlace(int select, int node) const {
    const std::optional<Place>& place = m_places[size_t(node)];
    return place && place->select == select ? std::optional(place->column) : std::nullopt;
}

int RFSelectValues::meant(int select, int node) const {
    const std::vector<ShrSqlColumn>& columns = m_tree.selects[size_t(select)].columns;
    const ShrSqlNode& written = nodeAt(node);
    if (written.kind == Kind::number && written.name.size() < 5) {
        size_t number = 0;
        for (const char16_t digit : written.name)
            number = number * 10 + size_t(digit - u'0');
        return number >= 1 && number <= columns.size() ? columns[number - 1].value : node;
    }
    if (written.kind != Kind::column || m_places[size_t(node)])
        return node;
    const auto& named = m_scopes[size_t(select)].named;
    const auto found = named.find(ShrLower(stored(written.name)));
    return found != named.end() && found->second < node ? found->second : node;
}

// Where rows become one line, those that are told apart by a column of it still have one each.
void RFSelectValues::findLines(int select) {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    Scope& scope = scopeOf(select);
    const size_t tables = scope.tables.size();
    scope.standOnce.assign(tables, false);
    if (tables > kMostTables || read.hasSubtotals)
        return;
    const bool isMerged = read.isGrouped || read.isDistinct;
    std::vector<int> parts; // of a line, and what computes them
    for (const int group : read.groups)
        parts.push_back(meant(select, group));
    for (const ShrSqlColumn& column : read.columns)
        if (!read.isGrouped)
            parts.push_back(column.value);
    std::vector<bool> counts(tables, !isMerged),
        isWhole(tables); // whether lines differ by such a table, and have all of it
    std::vector<RFColumnPlace> plain;
    const size_t plainParts = parts.size();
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
    const RFFindPlace findPlace = [&](int node) { return ownPlace(select, node); };
    const RFLines lines(m_tree, read, scope.tables, findPlace);
    for (size_t table = 0; table < tables; ++table) {
        const auto isTold = [&](const RFRelation::Key& columns) {
            return isWhole[table] || std::ranges::all_of(columns, [&](size_t column) {
                       return std::ranges::find(plain, RFColumnPlace{table, column}) != plain.end();
                   });
        };
        scope.standOnce[table] =
            (!isMerged || std::ranges::any_of(scope.tables[table]->keys, isTold)) && lines.hasOnce(table, counts);
    }
}

void RFSelectValues::writeResult(int select) {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    Scope& scope = scopeOf(select);
    RFRelation& lines = scope.lines;
    lines.isWhole = true;
    std::vector<Shown> shown;
    const auto add = [&](const std::u16string& name, RFSelectValue value, Shown column) {
        const size_t place = lines.columns().size();
        shown.push_back(column);
        lines.add(place < read.columnNames.size() ? stored(read.columnNames[place]) : name, std::move(value));
    };
    for (const ShrSqlColumn& column : read.columns) {
        const ShrSqlNode& node = nodeAt(column.value);
        if (node.kind != Kind::everyone) {
            RFSelectValue value = m_values[size_t(column.value)];
            if (value.addend == amount && !column.name.empty())
                value.addend = rfAddendCalled(stored(column.name));
            add(stored(!column.name.empty()        ? column.name
                       : node.kind == Kind::column ? node.name
                                                   : column.text),
                value, {column.value, ownPlace(select, column.value)});
            continue;
        }
        for (size_t table = 0; table < scope.tables.size() && lines.columns().size() < kMostColumns; ++table) {
            const RFRelation& relation = *scope.tables[table];
            if (!isOfEveryone(node, read.tables[table]))
                continue;
            lines.isWhole &= relation.isWhole;
            for (size_t i = 0; i < relation.columns().size(); ++i)
                if (const std::u16string& name = relation.columns()[i].name;
                    node.name != u"*" || !isSharedBefore(read, scope.tables, table, name))
                    add(name, ofTable(select, {table, i}, name), {-1, RFColumnPlace{table, i}});
        }
    }
    lines.keys = keysOf(select, shown);
}

// By what each line can be found: the key of a row that stands in no other one, or what its group goes by.
std::vector<RFRelation::Key> RFSelectValues::keysOf(int select, std::span<const Shown> shown) const {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    const Scope& scope = m_scopes[size_t(select)];
    const auto isAggregate = [&](const Shown& column) {
        return column.node >= 0 && m_values[size_t(column.node)].isAggregate;
    };
    if (scope.tables.empty() || (!read.isGrouped && std::ranges::any_of(shown, isAggregate)))
        return {{}}; // there is one line
    std::vector<RFRelation::Key> keys;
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

// ---- What a value is ----

RFSelectValue RFSelectValues::evaluate(int select, int number) {
    const ShrSqlNode& node = nodeAt(number);
    const auto first = [&] { return node.operands.empty() ? RFSelectValue() : m_values[size_t(node.operands[0])]; };
    switch (node.kind) {
    case Kind::column:
        return ofColumn(select, number);
    case Kind::number:
        return {.addend = node.name == u"0" ? nothing : constant, .held = ShrDbHeld::numbers};
    case Kind::text:
        return {.addend = constant, .held = ShrDbHeld::texts};
    case Kind::null:
        return {.addend = nothing};
    case Kind::argument:
        return {.addend = constant};
    case Kind::operation:
        return ofOperation(node);
    case Kind::cast: {
        RFSelectValue value = first();
        value.held = heldByType(node.name);
        value.isCalculated = false;
        return value;
    }
    case Kind::call:
        return ofCall(node, m_tree.selects[size_t(select)].hasSubtotals);
    case Kind::choice:
    case Kind::list: {
        RFSelectValue all = first();
        all.isPlain = false;
        for (const int operand : node.operands) {
            const RFSelectValue& value = m_values[size_t(operand)];
            all.addend = either(all.addend, value.addend);
            all.held = all.held == ShrDbHeld::unknown ? value.held : all.held;
            all.isAggregate |= value.isAggregate;
            all.isCalculated |= value.isCalculated;
        }
        return all;
    }
    case Kind::query:
        return ofQuery(select, node.query);
    default:
        return {};
    }
}

RFSelectValue RFSelectValues::ofColumn(int select, int number) {
    const std::u16string_view name = nodeAt(number).name;
    if (const std::optional<Place>& place = m_places[size_t(number)])
        return ofTable(place->select, place->column, name);
    const int named = meant(select, number);
    return named != number ? m_values[size_t(named)] : RFSelectValue{};
}

RFSelectValue RFSelectValues::ofTable(int select, const RFColumnPlace& place, std::u16string_view name) {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    const RFRelation& table = *m_scopes[size_t(select)].tables[place.table];
    RFSelectValue value;
    if (place.column)
        value = table.columns()[*place.column].value;
    else if (table.doubt.empty())
        value = {.addend = rfAddendCalled(stored(name)), .isPlain = true};
    else
        value.doubt = table.doubt;
    value.isAggregate = false;
    value.addend = value.addend == sum ? amount : value.addend;
    const std::vector<bool>& standOnce = m_scopes[size_t(select)].standOnce;
    if (place.table < standOnce.size() && standOnce[place.table])
        return value;
    if (read.isGrouped) // it names the group
        value.addend = isOfRow(value.addend) ? key : value.addend;
    else if (value.addend == amount) {
        const ShrSqlTable& written = read.tables[place.table];
        value.addend = repeated;
        value.doubt = read.isDistinct && scopeOf(select).tables.size() == 1
                          ? u"of lines that are alike only one is left"
                          : u"one row of " + stored(written.name.empty() ? written.alias : written.name) +
                                u" may stand in several lines";
    }
    return value;
}

RFSelectValue RFSelectValues::ofOperation(const ShrSqlNode& node) const {
    const RFSelectValue &a = m_values[size_t(node.operands[0])], &b = m_values[size_t(node.operands.back())];
    if (node.operands.size() == 1)
        return a;
    RFSelectValue value{.held = ShrDbHeld::numbers,
                        .isAggregate = a.isAggregate || b.isAggregate,
                        .isCalculated = node.isIn(u" * / ") || a.isCalculated || b.isCalculated};
    const bool isSum = node.name == u"+" || node.name == u"-";
    const bool isOfRows = isOfRow(a.addend) && isOfRow(b.addend);
    if (node.name == u"*")
        value.addend = productOf(a.addend, b.addend);
    else if (isSum && (a.addend == b.addend || a.addend == nothing || b.addend == nothing))
        value.addend = std::max(a.addend, b.addend);
    else if (node.name == u"/" && b.addend == constant)
        value.addend = a.addend;
    else
        value.addend = isOfRows ? measure : figure;
    if (value.addend >= repeated || isOfRows)
        value.doubt = a.doubt.empty() ? b.doubt : a.doubt;
    if (value.addend == amount || value.addend == sum)
        value.doubt.clear();
    if (node.name == u"||" || node.name == u"->>")
        value.held = ShrDbHeld::texts;
    else if (node.isIn(u" interval ") || (isSum && ShrDbAreDays(a.held) != ShrDbAreDays(b.held)))
        value.held = ShrDbHeld::dates;
    return value;
}

RFSelectValue RFSelectValues::ofCall(const ShrSqlNode& node, bool hasSubtotals) const {
    RFSelectValue value{.held = isCallOf(node, kTexts)     ? ShrDbHeld::texts
                                : isCallOf(node, kDates)   ? ShrDbHeld::dates
                                : isCallOf(node, kNumbers) ? ShrDbHeld::numbers
                                                           : ShrDbHeld::unknown};
    RFAddend highest = nothing;
    for (const int operand : node.operands) {
        const RFSelectValue& other = m_values[size_t(operand)];
        highest = std::max(highest, other.addend);
        value.isAggregate |= other.isAggregate;
        value.isCalculated |= other.isCalculated;
        if (value.held == ShrDbHeld::unknown && isCallOf(node, kSameTypes))
            value.held = other.held;
        value.doubt = value.doubt.empty() ? other.doubt : value.doubt;
    }
    value.isCalculated = isCallOf(node, u" avg ") || (value.isCalculated && !isCallOf(node, kRounds));
    const bool isSum = isCallOf(node, kSums);
    const bool isExtreme = node.operands.size() == 1 && isCallOf(node, u" min max ");
    if (isSum || isExtreme || node.isWindow || isCallOf(node, kOfSeveral)) {
        value.isAggregate |= !node.isWindow;
        value.addend = !isSum || node.isWindow || node.isDistinct ? figure : hasSubtotals ? repeated : sum;
        value.doubt = value.addend == repeated ? u"there are subtotals among the lines" : u"";
    } else if (isCallOf(node, kSameAsFirst) && !node.operands.empty()) {
        value.addend = m_values[size_t(node.operands[0])].addend;
    } else {
        value.addend = isOfRow(highest) ? measure : figure;
        if (highest == amount)
            value.doubt = u"nobody can tell whether " + ShrLower(node.name) + u"(...) adds up";
    }
    return value;
}

// "(select sum(i.amount) from items i where i.order_id = o.id)" adds up with the orders.
RFSelectValue RFSelectValues::ofQuery(int select, int query) {
    const RFRelation& relation = relationOf(query);
    if (relation.columns().empty())
        return {};
    RFSelectValue value = relation.columns()[0].value;
    if (value.addend != sum && value.addend != amount)
        return value;
    // Each row that is added up belongs to one line then.
    std::vector<RFColumnPlace> given;
    for (const auto& [a, b] : ShrSqlEquals(m_tree, m_tree.selects[size_t(query)].where))
        for (const auto& [inner, outer] : {std::pair(a, b), std::pair(b, a)})
            if (const std::optional<RFColumnPlace> place = ownPlace(select, outer); place && ownPlace(query, inner))
                given.push_back(*place);
    const Scope& scope = scopeOf(select);
    for (size_t table = 0; table < scope.tables.size(); ++table)
        for (const RFRelation::Key& key : scope.tables[table]->keys)
            if (scope.standOnce[table] && value.addend == sum && std::ranges::all_of(key, [&](size_t column) {
                    return std::ranges::find(given, RFColumnPlace{table, column}) != given.end();
                }))
                return {.addend = amount, .held = value.held, .isCalculated = value.isCalculated};
    value.addend = repeated;
    value.doubt = u"a select within it may give the same for several lines";
    return value;
}
