/*
 * Works out what the words and indexes of a property path refer to. startAt finds the object or
 * column that a path begins with and sets flags for its kind. rfStorageApplyKeyword then adds
 * flags for the buffer, the selection or the original values, and the order of the words counts,
 * since each is checked against the flags already set. The range functions at the end read these
 * flags to turn indexes into rows and columns.
 */
#include "rf/api/paths/path.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/rows/current/current_item.h"
#include "runtime/text/text.h"

#include <algorithm>

using enum RFPathFlag;

namespace {

// `refusedAfter` holds the flags that must not be set yet when the word comes. So "selected" may
// follow "original", but "original" may not follow "selected".
struct Keyword {
    std::u16string_view word;
    RFPathFlag sets;
    RFFlags<RFPathFlag> refusedAfter;
};

// A buffer comes first and once; current and original values exclude each other.
constexpr Keyword kKeywords[] = {
    {u"data", data, {data, column, compute}},
    {u"primary", primary, {deleted, filter, original, selected, current, primary}},
    {u"current", current, {compute, original, selected, current}},
    {u"delete", deleted, {compute, deleted, filter, original, selected, current, primary}},
    {u"filter", filter, {compute, deleted, filter, original, selected, current, primary}},
    {u"original", original, {original, selected, current}},
    {u"selected", selected, {filter, selected}},
};

} // namespace

RFPathSubject rfFindPathSubject(const RFRowframe& report, std::u16string_view name) {
    if (name.empty())
        return {};
    const RFColumnTable& table = *report.instance.columns;
    // Objects come before columns, so an object hides a column of the same name. An object that is
    // neither a column nor a computed field gets column 0, which means none.
    if (RFGob* object = report.FindObjectByName(ShrLower(name))) {
        if (object->kind == RFObjectKind::compute)
            return {object, static_cast<RFComputeGob*>(object)->number};
        return {object, object->kind == RFObjectKind::column ? static_cast<RFColumnGob*>(object)->column : 0};
    }
    const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
    // A lone "#" is no number and is looked up as a name.
    const bool isNumber = name.size() > 1 && name[0] == u'#' && std::ranges::all_of(name.substr(1), isDigit);
    const int number = isNumber ? rfColumnNumberIn(table, name.substr(1)) : table.numberOf(name);
    return {number ? table.columns[size_t(number)].object : nullptr, number};
}

bool RFPath::startAt(std::u16string_view name) {
    const RFPathSubject found = rfFindPathSubject(report(), name);
    if (!found)
        return false;
    text = subjectName = name;
    if (found.object && found.object->kind == RFObjectKind::compute)
        flags.set(compute);
    else if (found.object && found.object->kind == RFObjectKind::ole)
        flags.set(hostedControl);
    else if (found.column)
        flags.set(column);
    return true;
}

RFBufferKind RFPath::buffer() const {
    return RFBufferKind(has(deleted) ? RF_DELETED : has(filter) ? RF_FILTERED : RF_PRIMARY);
}

bool rfStorageApplyKeyword(RFPath& path, std::u16string_view word) {
    for (const Keyword& keyword : kKeywords) {
        if (ShrEqualsIgnoringCase(word, keyword.word) && !path.flags.hasAny(keyword.refusedAfter)) {
            path.flags.set(keyword.sets);
            return true;
        }
    }
    return false;
}

bool rfPathIsOneItem(const RFPath& path, size_t indexCount) {
    return indexCount == (path.has(data) ? 2 : 1);
}

// Of the data: [row], [row, column] or [row, column, row, column]. Of a column: [row] or [row, row].
RFPathResult rfPathRange(const RFPath& path, RFPathIndexes indexes, RFPathRange& range) {
    const size_t count = indexes.size();
    if (count > 2 && !(count == 4 && path.has(data)))
        return RFPathResult::wrongIndexes;
    if (count > 0) {
        // The second row of the range, or the first again when only one is given. A column's [5,
        // 2] gives rows 1 to 4, counted from 0; the data's [2, 3, 6, 1] gives rows 1 to 5 and
        // columns 1 to 3.
        const uint32_t other = count == 4 ? indexes[2] : count == 2 && !path.has(data) ? indexes[1] : indexes[0];
        range.firstRow = int64_t(std::min(indexes[0], other)) - 1;
        range.lastRow = int64_t(std::max(indexes[0], other)) - 1;
        // The rows are 64 bits wide, so index 0 becomes -1 and is caught here instead of wrapping
        // round. The upper limit keeps each row within an int.
        if (range.firstRow < 0 || range.lastRow >= INT32_MAX)
            return RFPathResult::noRow;
    }
    if (!path.has(data)) {
        range.firstColumn = range.lastColumn = path.subject().column;
        return range.firstColumn ? RFPathResult::done : RFPathResult::noColumn;
    }
    // Entry 0 of the table is no column, so the highest column number is one less than the count.
    const auto columns = uint32_t(path.instance->columns->count() - 1);
    const uint32_t first = count >= 2 ? std::min(indexes[1], indexes.back()) : 1;
    const uint32_t last = count >= 2 ? std::max(indexes[1], indexes.back()) : columns;
    // Only the end is cut to the table. With 5 columns, 4 to 9 becomes 4 to 5, but 6 to 9 is
    // refused, as is everything in a table without columns.
    if (first < 1 || first > columns)
        return RFPathResult::noColumn;
    range.firstColumn = int(first);
    range.lastColumn = int(std::min(last, columns));
    return RFPathResult::done;
}

bool rfStorageColumnsReadable(const RFColumnTable& table, const RFPathRange& range) {
    for (int number = range.firstColumn; number <= std::min(range.lastColumn, table.count() - 1); ++number)
        if (table.columns[size_t(number)].isBlob())
            return false;
    return true;
}

std::vector<int> rfPathSelectedRows(const RFPath& path, int64_t firstRow) {
    std::vector<int> rows;
    // The search starts behind the row it is given, counted from 1. A firstRow of 2, counted from
    // 0, is the third row, so passing 2 makes row 3 the first candidate, and it is stored as 2.
    // Other buffers give an empty list.
    if (path.buffer() == RFBufferKind::primary)
        for (int row = int(firstRow); (row = rfNextSelectedRow(path.report(), row)) != 0;)
            rows.push_back(row - 1);
    return rows;
}
