#include "rf/data/database/retrieve/result_columns.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/select.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

bool fits(ShrDbType type, const RFColumnDef& column) {
    const RFValueType wanted = column.type;
    if (type == ShrDbType::other)
        return false;
    // The version of a row may be anything that changes with it.
    if (type == ShrDbType::anything || wanted == RFValueType::timestamp)
        return true;
    switch (type) {
    case ShrDbType::text:
    case ShrDbType::longText:
        return wanted == RFValueType::string;
    case ShrDbType::looseText:
        return wanted == RFValueType::string || wanted == RFValueType::decimal || rfIsDateTime(wanted);
    case ShrDbType::number:
        return rfIsNumeric(wanted);
    case ShrDbType::flag:
        return rfIsNumeric(wanted) || wanted == RFValueType::string;
    case ShrDbType::date:
        return wanted == RFValueType::date || wanted == RFValueType::datetime;
    case ShrDbType::time: // some are longer than a day
        return wanted == RFValueType::time || wanted == RFValueType::string;
    case ShrDbType::datetime:
        return rfIsDateTime(wanted);
    case ShrDbType::binary:
        return wanted == RFValueType::string && column.flags.has(RFColumnFlag::binaryHex);
    default:
        return false;
    }
}

bool areCalledAlike(const RFColumnDef& column, const ShrDbColumn& selected) {
    return ShrEqualsIgnoringCase(column.name, selected.name) ||
           ShrEqualsIgnoringCase(ShrSqlSplitName(column.databaseName).back().text, selected.name);
}

// Whether another column of the report has this name and gets a result column of another name. Names may occur twice.
bool hasNamesake(const std::vector<RFColumnDef>& columns, const std::vector<ShrDbColumn>& result,
                 const RFColumnMatch& match, const ShrDbColumn& selected) {
    return std::ranges::any_of(columns, [&](const RFColumnDef& column) {
        if (!column.isFetched() || !areCalledAlike(column, selected))
            return false;
        const size_t source =
            size_t(std::ranges::find(match.targets, &column - columns.data()) - match.targets.begin());
        return source == result.size() || !areCalledAlike(column, result[source]);
    });
}

// The warning for the log when the names show that columns are bound wrongly. Empty when they do not.
std::u16string faultOf(const std::vector<RFColumnDef>& columns, const std::vector<ShrDbColumn>& result,
                       const RFColumnMatch& match) {
    for (size_t i = 0; i < result.size(); ++i) {
        const RFColumnDef& target = columns[size_t(match.targets[i])];
        if (match.targets[i] == 0)
            return u"The select has more columns than the table: \"" + result[i].name + u"\" is left out.";
        if (!areCalledAlike(target, result[i]) && hasNamesake(columns, result, match, result[i]))
            return u"The select's \"" + result[i].name + u"\" goes into the column \"" + target.name +
                   u"\": columns are bound by position.";
    }
    return match.isComplete ? u""
                            : u"The select has fewer columns than the table: those behind the first " +
                                  ShrIntegerText(int64_t(result.size())) + u" stay empty.";
}

struct Warned {
    bool ofOtherColumns = false;
};

} // namespace

bool rfColumnTakes(const RFColumnDef& column, const ShrDbColumn& result, const ShrDbConnection& connection) {
    // A string column without a limit (its length is 1) can hold every value, also numbers with more digits than ours.
    const bool isWritten = result.type != ShrDbType::binary && result.type != ShrDbType::other;
    const bool holdsAll = isWritten || connection.writer().dialect().columnsTakeAll;
    return (holdsAll && column.type == RFValueType::string && column.length == 1) || fits(result.type, column);
}

std::optional<RFColumnMatch> rfMatchColumns(const RFColumnTable& table, const std::vector<ShrDbColumn>& result,
                                            const ShrDbConnection& connection) {
    RFColumnMatch match = {std::vector<int>(result.size()), true};
    size_t next = 0;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[number];
        if (!column.isFetched())
            continue;
        if (next == result.size()) {
            match.isComplete = false;
            break;
        }
        if (!rfColumnTakes(column, result[next], connection)) {
            ShrLog(ShrLogSeverity::error, u"Column " + ShrIntegerText(int64_t(next) + 1) + u" of the select, \"" +
                                              result[next].name + u"\", does not fit the table's column \"" +
                                              column.name + u"\" of type " +
                                              std::u16string(rfColumnTypeWord(column.type)) + u".");
            return std::nullopt;
        }
        match.targets[next++] = number;
    }
    match.isComplete = match.isComplete && next == result.size();
    return match;
}

static bool asksForAllColumns(std::u16string_view select) {
    if (select.find(u'*') == select.npos)
        return false;
    const ShrSqlTree tree = ShrSqlRead(select);
    return std::ranges::any_of(tree.selects[size_t(tree.top)].columns, [&](const ShrSqlColumn& column) {
        return tree.nodes[size_t(column.value)].kind == ShrSqlNode::Kind::everyone;
    });
}

std::optional<RFColumnMatch> rfMatchChangedTable(const RFColumnTable& table, const std::vector<ShrDbColumn>& result,
                                                 const ShrDbConnection& connection, std::u16string_view select) {
    std::vector<int> targets(result.size()), fetched, missing;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (!column.isFetched())
            continue;
        fetched.push_back(number);
        const auto own = std::ranges::find_if(result, [&](const ShrDbColumn& selected) {
            return areCalledAlike(column, selected) && targets[size_t(&selected - result.data())] == 0;
        });
        if (own == result.end())
            missing.push_back(number);
        else
            targets[size_t(own - result.begin())] = number;
    }
    const bool areNamed = missing.size() * 2 < fetched.size(); // else the report has names of its own
    // Calculations have other names in each database, and stay in their order.
    for (size_t i = 0; i < result.size() && !missing.empty(); ++i)
        if (targets[i] == 0 && result[i].table.empty()) {
            targets[i] = missing.front();
            missing.erase(missing.begin());
        }
    const bool isAsBefore =
        fetched.size() <= result.size() && std::ranges::equal(fetched, std::span(targets).first(fetched.size()));
    if (isAsBefore || !areNamed || !asksForAllColumns(select))
        return std::nullopt;
    for (size_t i = 0; i < result.size(); ++i)
        if (targets[i] != 0 && !rfColumnTakes(table.columns[size_t(targets[i])], result[i], connection))
            missing.push_back(targets[i]);
    return RFColumnMatch{missing.empty() ? std::move(targets) : std::vector<int>(), fetched.size() == result.size()};
}

ShrDbWanted rfWantedFor(const RFColumnDef& column) {
    return {column.type, column.scale, column.flags.has(RFColumnFlag::key)};
}

std::vector<ShrDbWanted> rfWantedFor(const RFColumnTable& table, const std::vector<int>& columns) {
    std::vector<ShrDbWanted> wanted;
    for (const int column : columns)
        wanted.push_back(rfWantedFor(table.columns[size_t(column)]));
    return wanted;
}

void rfWarnOfOtherColumns(RFInstance& instance, const std::vector<RFColumnDef>& columns,
                          const std::vector<ShrDbColumn>& result, const RFColumnMatch& match) {
    const std::u16string fault = faultOf(columns, result, match);
    if (!fault.empty() && !std::exchange(instance.states.of<Warned>().ofOtherColumns, true))
        ShrLog(ShrLogSeverity::warning, fault);
}
