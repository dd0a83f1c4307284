// Finds what a value of a select means from its expression.
#include "rf/gen/pages/values/select_values.h"
#include "runtime/database/dialects/column_types.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>

namespace {

using Kind = ShrSqlNode::Kind;
using enum RFAddend;

// Functions by their results. Other functions have an unknown result.
constexpr std::u16string_view kSums = u" sum total count ";
// Apart from their type, ofCall treats these alike: the result is a figure, which cannot be added
// up over the lines.
constexpr std::u16string_view kOfSeveral =
    u" avg median mode stddev stddev_pop stddev_samp std variance var_pop var_samp group_concat string_agg array_agg "
    u"json_agg json_group_array any_value first_value last_value nth_value lag lead rank dense_rank percent_rank "
    u"cume_dist ntile row_number percentile_cont percentile_disc bool_and bool_or every corr ";
constexpr std::u16string_view kRounds = u" round trunc truncate ";
// "coalesce(amount, 0)" and "round(amount, 2)" can be added up just as amount can, so the first
// operand decides.
constexpr std::u16string_view kSameAsFirst = u" coalesce ifnull nvl isnull round trunc truncate ";
constexpr std::u16string_view kTexts =
    u" strftime substr substring mid left right upper ucase lower lcase trim ltrim rtrim btrim lpad rpad replace "
    u"printf format hex quote concat concat_ws to_char date_format group_concat string_agg monthname dayname char chr "
    u"initcap repeat reverse translate regexp_replace split_part substring_index soundex md5 typeof ";
// What these leave of a date may still be the whole day, so ofCall looks at their operands before
// it calls the result a text.
constexpr std::u16string_view kPartsOfTexts = u" substr substring mid left trim ltrim rtrim btrim ";
constexpr std::u16string_view kDates = u" date datetime now date_trunc to_date to_timestamp str_to_date last_day "
                                       u"date_add date_sub adddate subdate make_date make_timestamp timestamp curdate ";
constexpr std::u16string_view kTimes = u" time curtime make_time ";
constexpr std::u16string_view kNumbers =
    u" count length char_length character_length octet_length year month day hour minute second week quarter weekday "
    u"dayofweek dayofmonth dayofyear extract date_part datediff timestampdiff julianday unixepoch unix_timestamp instr "
    u"position strpos rank dense_rank row_number ntile sign floor ceil ceiling power sqrt mod ";
// Their numbers name a year, a day or an hour.
constexpr std::u16string_view kPartsOfDates =
    u" strftime date_format to_char extract date_part year month day hour minute second week quarter weekday dayofweek "
    u"dayofmonth dayofyear yearweek ";
// Their type comes from the operands. Some of them are also in other lists, which decide whether
// the result adds up.
constexpr std::u16string_view kSameTypes =
    u" sum total avg min max abs round trunc truncate coalesce ifnull nullif nvl isnull greatest least if iif "
    u"any_value first_value last_value lag lead ";

// A nested select has no name of its own in the text, so its alias is shown.
std::u16string doubtOfRows(const ShrSqlTable& table) {
    return u"one row of " + rfStoredName(table.name.empty() ? table.alias : table.name) +
           u" may stand in several lines";
}

std::u16string_view lastPart(std::u16string_view name) {
    // Without a dot rfind gives npos, and npos + 1 is 0, which leaves the whole name.
    return name.substr(name.rfind(u'.') + 1);
}

// The words are compared with the name behind the last dot, so a function written with its schema
// is found too. The helper node is there to use the matching of isIn.
bool isCallOf(const ShrSqlNode& node, std::u16string_view words) {
    ShrSqlNode last;
    last.name = lastPart(node.name);
    return last.isIn(words);
}

// Whether it writes whole days, which are compared as texts: "strftime('%Y-%m-%d', sold)".
bool writesDays(const std::u16string_view format) {
    constexpr std::u16string_view kFormats[] = {u"'%Y-%m-%d'", u"'%F'", u"'YYYY-MM-DD'", u"'yyyy-mm-dd'"};
    return std::ranges::count(kFormats, format) > 0;
}

// Nobody knows how the text of a day is written: an argument for it has to mean one thing.
ShrDbHeld asText(ShrDbHeld held) {
    return ShrDbAreDays(held) ? ShrDbHeld::unknown : ShrDbHeld::texts;
}

// The last operand of "substr(sold, 1, 10)". Four letters are a year, which is written in one way.
bool hasWholeDay(const ShrSqlNode& last) {
    return last.kind != Kind::number || last.name == u"10";
}

bool isInterval(const ShrSqlNode& node) {
    return node.kind == Kind::operation && node.name == u"interval";
}

// Tells values of a single row from results over several rows. A repeated value belongs here: it
// is still a value of one row, though that row stands in several lines.
bool isOfRow(RFAddend addend) {
    return addend <= amount || addend == repeated;
}

// A product with an amount is an amount, as "quantity * (1 - discount)".
RFAddend productOf(RFAddend a, RFAddend b) {
    if (a <= constant || b <= constant)
        return std::max(a, b);
    // Two sums must be caught before the next test, which would make their product a sum.
    if (a == figure || b == figure || (a == sum && b == sum))
        return figure;
    if (a == sum || b == sum) // the other factor is the same in all rows of the group
        return sum;
    return a == amount || b == amount ? amount : std::max(a, b);
}

// Whether a result can be added up. "amount - discount" with two amounts is an amount, but "amount
// + 5" is a measure, as its total depends on the number of rows. "amount / 100" stays an amount,
// "amount / quantity" is a measure, and the quotient of two sums is a figure.
RFAddend resultOf(std::u16string_view operation, RFAddend a, RFAddend b) {
    const bool isSum = operation == u"+" || operation == u"-";
    if (operation == u"*")
        return productOf(a, b);
    if (isSum && (a == b || a == nothing || b == nothing))
        return std::max(a, b);
    if (operation == u"/" && b == constant)
        return a;
    return isOfRow(a) && isOfRow(b) ? measure : figure;
}

// What calculations have of each value that goes into them.
void takeMarks(RFSelectValue& value, const RFSelectValue& operand) {
    value.isAggregate |= operand.isAggregate;
    value.isCalculated |= operand.isCalculated;
    value.counted = rfTogether(value.counted, operand.counted);
}

} // namespace

// Null stands for a type that was not found and gives unknown. `known` is read further only for a
// number, where it cannot be null.
ShrDbHeld rfHeldAs(const ShrDbColumnType* known) {
    switch (known ? known->type : ShrDbType::other) {
    case ShrDbType::text:
    case ShrDbType::looseText:
    case ShrDbType::longText:
        return ShrDbHeld::texts;
    case ShrDbType::number:
        return known->form == ShrDbForm::integer ? ShrDbHeld::wholeNumbers : ShrDbHeld::numbers;
    case ShrDbType::flag:
        return ShrDbHeld::flags;
    case ShrDbType::date:
        return ShrDbHeld::dates;
    case ShrDbType::datetime:
        return ShrDbHeld::moments;
    case ShrDbType::time:
        return ShrDbHeld::times;
    default:
        return ShrDbHeld::unknown;
    }
}

// Finds the column type for the type written in a cast. "INTEGER[]" becomes "integer" with the
// shape of a list. Without a bracket, find gives npos and the name keeps its length.
ShrDbTaken rfTakenByType(std::u16string_view written, std::u16string_view product) {
    std::u16string type = ShrLower(written);
    const size_t list = type.find(u'[');
    const ShrDbShape shape = list == type.npos ? ShrDbShape::one : ShrDbShape::list;
    type.resize(std::min(list, type.size()));
    // These words are written in casts, as in "cast(x as signed)", and are looked up as integers.
    if (type == u"signed" || type == u"unsigned" || type == u"int")
        type = u"integer";
    // The types of the given product go first, then those found without one.
    for (const std::u16string_view known : {product, std::u16string_view()})
        if (const ShrDbColumnType* const found = ShrDbFindColumnType(known, type))
            return {found, shape};
    // SQLite accepts any word as a type, so there is an answer for each name. For other products
    // the type stays null, which rfHeldAs takes as unknown.
    return {product == u"SQLite" ? &ShrSqliteColumnType(type) : nullptr, shape};
}

// The sums and the rounding functions are not listed, because kNumbers and kSameTypes contain
// them. A name that is added to one of the smaller lists has to be in one of these six as well.
bool rfIsKnownFunction(const ShrSqlNode& call) {
    return std::ranges::any_of(std::array{kTexts, kDates, kTimes, kNumbers, kSameTypes, kOfSeveral},
                               [&](std::u16string_view words) { return isCallOf(call, words); });
}

// For values of one column in a "union", or alternatives of one expression.
RFAddend rfEither(RFAddend a, RFAddend b) {
    if (a == b || b == nothing)
        return a;
    if (a == nothing)
        return b;
    if (a == constant || b == constant) // a constant has the meaning of the other values
        return std::max(a, b) == sum ? amount : std::max(a, b);
    if (std::max(a, b) == sum && std::min(a, b) == amount)
        return amount;
    return std::max(a, b) >= repeated ? std::max(a, b) : std::max(a, b) == sum ? figure : measure;
}

// Some dates with a time make moments of all, and some numbers with a fraction the same.
ShrDbHeld rfEither(ShrDbHeld a, ShrDbHeld b) {
    const bool isMoment = a == ShrDbHeld::dates && b == ShrDbHeld::moments;
    const bool hasFractions = a == ShrDbHeld::wholeNumbers && b == ShrDbHeld::numbers;
    return a == ShrDbHeld::unknown || isMoment || hasFractions ? b : a;
}

// Reads the values of the operands from m_values, so these must have been evaluated before the
// node itself.
RFSelectValue RFSelectValues::evaluate(int select, int number) {
    const ShrSqlNode& node = nodeAt(number);
    const auto first = [&] { return node.operands.empty() ? RFSelectValue() : m_values[size_t(node.operands[0])]; };
    switch (node.kind) {
    case Kind::column:
        return ofColumn(select, number);
    case Kind::number:
        // Adding 0 changes no total, so it is kept apart from other constants. Only the exact text
        // "0" counts: "0.0" is a constant.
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
        // A cast changes the type but not whether the value adds up, so the rest is taken from the
        // operand. A date that is cast to a text becomes unknown, and so does a cast to a list.
        RFSelectValue value = first();
        const ShrDbTaken type = rfTakenByType(node.name, m_catalogue.dialect().product);
        const ShrDbHeld made = type.shape == ShrDbShape::one ? rfHeldAs(type.type) : ShrDbHeld::unknown;
        value.held = made == ShrDbHeld::texts ? asText(value.held) : made;
        value.isCalculated = false;
        return value;
    }
    case Kind::call:
        return ofCall(select, node);
    case Kind::choice:
    case Kind::list: {
        // The loop meets the first operand again, which changes nothing: a value merged with
        // itself stays the same.
        RFSelectValue all = first();
        all.isPlain = false;
        for (const int operand : node.operands) {
            const RFSelectValue& value = m_values[size_t(operand)];
            all.addend = rfEither(all.addend, value.addend);
            all.held = rfEither(all.held, value.held);
            all.isRepeated |= value.isRepeated;
            takeMarks(all, value);
        }
        return all;
    }
    case Kind::query:
        return ofQuery(select, node.query);
    default:
        return {};
    }
}

// A name is first taken as a column of a table, which may belong to an outer select. Otherwise it
// may mean another expression of the select, whose value is then used. If it means nothing but
// itself, the value is unknown.
RFSelectValue RFSelectValues::ofColumn(int select, int number) {
    const std::u16string_view name = nodeAt(number).name;
    if (const std::optional<Place>& place = m_places[size_t(number)])
        return ofTable(place->select, place->column, name);
    const int named = meant(select, number);
    return named != number ? m_values[size_t(named)] : RFSelectValue{};
}

// `select` is the one whose tables contain the column, not necessarily the one that uses it. The
// value starts from what the table knows of the column and is then lowered if rows of the table
// may stand in several lines.
RFSelectValue RFSelectValues::ofTable(int select, const RFColumnPlace& place, std::u16string_view name) {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    const RFRelation& table = *m_scopes[size_t(select)].tables[place.table];
    RFSelectValue value;
    if (place.column)
        value = table.columns()[*place.column].value;
    else if (table.doubt.empty())
        value = {.addend = rfAddendCalled(rfStoredName(name)), .isPlain = true, .counted = {RFCounted()}};
    else
        value = {.counted = {RFCounted()}, .doubt = table.doubt};
    // A sum made in a nested select is an ordinary value of one row for the select around it, and
    // can be summed again there.
    value.isAggregate = false;
    value.addend = value.addend == sum ? amount : value.addend;
    const std::vector<bool>& standOnce = m_scopes[size_t(select)].standOnce;
    // No row is repeated, so an amount may stay an amount. standOnce may have fewer entries than
    // there are tables, and a table without one counts as repeated.
    if (place.table < standOnce.size() && standOnce[place.table])
        return value;
    if (read.isGrouped) { // the same in all rows of the group
        // The doubt must be set before the next line turns the amount into a key.
        if (value.addend == amount)
            value.doubt = u"of lines that are alike only one is left";
        value.addend = isOfRow(value.addend) ? key : value.addend;
    } else if (value.addend == amount || value.addend == measure) {
        const ShrSqlTable& written = read.tables[place.table];
        // When orders are joined with their items, the freight of an order with three items stands
        // in three lines, and adding it up would count it three times. A measure does not add up
        // anyway and stays one.
        value.addend = value.addend == amount ? repeated : measure;
        value.isRepeated = true;
        // With a single table no join can repeat its rows, so "distinct" is the reason to name.
        value.doubt = read.isDistinct && scopeOf(select).tables.size() == 1
                          ? u"of lines that are alike only one is left"
                          : doubtOfRows(written);
    }
    return value;
}

// Needs at least one operand. Of three, as in "between", the first and the last decide.
RFSelectValue RFSelectValues::ofOperation(const ShrSqlNode& node) const {
    const RFSelectValue &a = m_values[size_t(node.operands[0])], &b = m_values[size_t(node.operands.back())];
    if (isInterval(node))
        return {.addend = a.addend};
    // A sign or a "not" leaves type, marks and doubt as they are.
    if (node.operands.size() == 1)
        return a;
    RFSelectValue value{.held = heldBy(node, a.held, b.held)};
    takeMarks(value, a);
    takeMarks(value, b);
    value.isCalculated |= node.isIn(u" * / ");
    value.addend = resultOf(node.name, a.addend, b.addend);
    // "freight * 2" is as repeated as freight, but "freight * quantity" is not when quantity
    // differs from line to line: one factor that is not repeated is enough.
    value.isRepeated = (a.isRepeated || a.addend <= constant) && (b.isRepeated || b.addend <= constant);
    // A result that adds up needs no doubt, so the doubts of its operands are dropped. Otherwise
    // the doubt of the first operand goes before that of the last.
    const bool mayBeDoubtful = value.addend >= repeated || (isOfRow(a.addend) && isOfRow(b.addend));
    const bool addsUp = value.addend == amount || value.addend == sum;
    value.doubt = !mayBeDoubtful || addsUp ? u"" : a.doubt.empty() ? b.doubt : a.doubt;
    return value;
}

// "sold + 7" is a date, and the difference of two dates is a number of days. Operations not named
// here give numbers, which includes comparisons.
ShrDbHeld RFSelectValues::heldBy(const ShrSqlNode& operation, ShrDbHeld a, ShrDbHeld b) const {
    const bool keepsTypes = m_catalogue.dialect().columnsTakeAll; // a number in JSON comes as one
    // A day glued to a text has no known form, so the result is unknown as soon as either side is
    // a day.
    if (operation.name == u"||")
        return ShrDbAreDays(a) ? asText(a) : asText(b);
    if (operation.name == u"->>")
        return keepsTypes ? ShrDbHeld::unknown : ShrDbHeld::texts;
    const bool isSum = operation.name == u"+" || operation.name == u"-";
    const bool isDay = isInterval(nodeAt(operation.operands.back())) || (isSum && ShrDbAreDays(a) != ShrDbAreDays(b));
    return isDay ? ShrDbHeld::dates : ShrDbHeld::numbers;
}

// Works in two steps: the loop settles the type, marks and first doubt from the operands, and the
// branches after it decide whether the result adds up. They may replace the doubt that the loop
// found.
RFSelectValue RFSelectValues::ofCall(int select, const ShrSqlNode& node) const {
    RFSelectValue value{.held = isCallOf(node, kTexts)     ? ShrDbHeld::texts
                                : isCallOf(node, kDates)   ? ShrDbHeld::dates
                                : isCallOf(node, kTimes)   ? ShrDbHeld::times
                                : isCallOf(node, kNumbers) ? ShrDbHeld::numbers
                                                           : ShrDbHeld::unknown};
    RFAddend highest = nothing;
    for (const int operand : node.operands) {
        const RFSelectValue& other = m_values[size_t(operand)];
        highest = std::max(highest, other.addend);
        takeMarks(value, other);
        // "strftime('%Y-%m-%d', sold)" starts as a text and becomes a date here.
        if (value.held == ShrDbHeld::texts && writesDays(nodeAt(operand).name))
            value.held = ShrDbHeld::dates;
        // "substr(sold, 1, 10)" of a date becomes unknown at its first operand and is left so by
        // the later ones. "substr(sold, 1, 4)" stays a text.
        if (value.held == ShrDbHeld::texts && isCallOf(node, kPartsOfTexts) &&
            hasWholeDay(nodeAt(node.operands.back())))
            value.held = asText(other.held);
        // In "if(paid, amount, 0)" the type of paid must not mix with the types of the results.
        const bool isCondition = operand == node.operands.front() && isCallOf(node, u" if iif ");
        if (isCallOf(node, kSameTypes) && !isCondition)
            value.held = rfEither(value.held, other.held);
        value.doubt = value.doubt.empty() ? other.doubt : value.doubt;
    }
    // An average has fractions of any length, and rounding ends that: "round(avg(price), 2)" is
    // not marked as calculated.
    value.isCalculated = isCallOf(node, u" avg ") || (value.isCalculated && !isCallOf(node, kRounds));
    const bool isSum = isCallOf(node, kSums);
    // With one operand min and max go over rows. With several, as in "max(a, b)", they compare
    // values within one row.
    const bool isExtreme = node.operands.size() == 1 && isCallOf(node, u" min max ");
    if (isSum || isExtreme || node.isWindow || isCallOf(node, kOfSeveral)) {
        // A window function keeps the lines of the select, so it does not make the value an
        // aggregate.
        value.isAggregate |= !node.isWindow;
        const std::u16string doubt = doubtOfSum(select, node);
        // Sums over a window or of distinct values cannot be added up further. A plain sum can,
        // unless doubtOfSum finds a reason against it.
        value.addend = !isSum || node.isWindow || node.isDistinct ? figure : doubt.empty() ? sum : repeated;
        value.doubt = value.addend == repeated ? doubt : u"";
        value.isCount = isCallOf(node, u" count ");
        if (value.isCount)
            value.counted.clear();
        // A customer who buys in two months is counted in both, so the counts by month add up to
        // too many.
        if (value.isCount && node.isDistinct && !node.isWindow)
            value.doubt = u"several lines may count the same ones";
    } else if (isCallOf(node, kSameAsFirst) && !node.operands.empty()) {
        // The type was already merged from the operands by the loop. Only the addend and its
        // repetition come from the first one.
        value.addend = m_values[size_t(node.operands[0])].addend;
        value.isRepeated = m_values[size_t(node.operands[0])].isRepeated;
    } else if (isCallOf(node, kPartsOfDates)) {
        value.addend = key;
    } else {
        // "abs(amount)" comes here: it is a measure, and the doubt says why it is no amount. A
        // call without operands, such as "now()", is a measure as well.
        value.addend = isOfRow(highest) ? measure : figure;
        if (highest == amount)
            value.doubt = u"nobody can tell whether " + ShrLower(node.name) + u"(...) adds up";
    }
    return value;
}

// Why the sums of all lines may hold some rows more than once. Sums by mark do when a sale has several marks.
std::u16string RFSelectValues::doubtOfSum(int select, const ShrSqlNode& node) const {
    const ShrSqlSelect& read = m_tree.selects[size_t(select)];
    const Scope& scope = m_scopes[size_t(select)];
    if (read.hasSubtotals)
        return u"there are subtotals among the lines";
    if (!scope.joined)
        return u"rowframe does not understand the whole select";
    if (scope.givesSets)
        return u"a function of the select may give several lines";
    // A count has no column whose rows could be repeated by a join.
    if (isCallOf(node, u" count ") || node.operands.empty())
        return {};
    const std::vector<RFColumnPlace> places = scope.joined->placesIn(node.operands[0]);
    // The column may come from a nested select where its values were already repeated. Then the
    // reason found there is passed on.
    for (const RFColumnPlace& place : places)
        if (const RFRelation& table = *scope.tables[place.table];
            place.column && table.columns()[*place.column].value.isRepeated)
            return table.columns()[*place.column].value.doubt;
    const std::vector<bool> all(scope.tables.size(), true);
    // "sum(i.amount)" over orders joined with items is fine, as an item stands in one line, but
    // "sum(o.freight)" is not. A sum of constants has no places and no doubt. The text names the
    // table of the first column.
    return places.empty() || scope.joined->haveOnce(rfTablesOf(places), all)
               ? std::u16string()
               : doubtOfRows(read.tables[places.front().table]);
}

// A select as a value. "(select sum(i.amount) from items i where i.order_id = o.id)" can be added up when each order
// stands in one line.
RFSelectValue RFSelectValues::ofQuery(int select, int query) {
    const RFRelation& relation = relationOf(query);
    if (relation.columns().empty())
        return {};
    // A select used as a value gives its first column.
    RFSelectValue value = relation.columns()[0].value;
    value.isAggregate = false; // it is the inner select that has one line for it
    if (value.addend != sum && value.addend != amount)
        return value;
    // The condition must contain a whole key of the outer table: then each inner row belongs to one line.
    std::vector<RFColumnPlace> given;
    // Collects the outer columns that are set equal to a column of the inner select. Both orders
    // are tried, since "i.order_id = o.id" may also be written the other way round.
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
                return {
                    .addend = amount, .held = value.held, .isCalculated = value.isCalculated, .counted = value.counted};
    // No whole key was given, so two lines may get the same inner rows and count them twice.
    value.addend = repeated;
    value.doubt = u"a select within it may give the same for several lines";
    return value;
}
