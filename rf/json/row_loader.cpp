/*
 * Appends JSON rows to row buffers. The three load methods leave range and counting to loadRange
 * and pass single rows to loadPlainRow or, if they carry a status, to loadStatusRow. Both take
 * cells from the placing, convert them and write at the index just past the last row, so a row
 * comes into being once something is stored in it. finishRow then sets its flags, or reports that
 * there is no row to count.
 */
#include "rf/json/row_loader.h"

#include "include/rowframe/engine.h"
#include "platform/rows_by.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/rounding.h"
#include "rf/json/format.h"
#include "rf/json/values.h"

namespace {

// Calls `load` with each row of the range and its number, and returns how often it gave true.
template <typename Load>
int loadRange(const JsonNode* rows, const RFJsonRowRange& range, Load load) {
    // A start that is not given is below 1 and passes even without rows, which gives 0. A start of
    // 1 on an empty array gives the code.
    if (range.first > (rows ? rows->GetCount() : 0))
        return RF_JSON_BEYOND_ROWS;
    if (!rows)
        return 0;
    int number = 0, added = 0;
    for (const JsonNode& row : *rows) {
        if (++number >= range.first)
            added += load(row, number);
        // An end that is not given never equals a number, so the loop runs through. When the work
        // is given up, the rows added so far stay and are counted.
        if (number == range.last || RFDataWork::isGivenUp())
            break;
    }
    return added;
}

bool finishRow(RFDataBuffer& buffer, int index, int status) {
    if (!buffer.isRow(index))
        return false;
    rfJsonApplyStatus(buffer.row(index).flags, buffer.GetKind(), status);
    // Asked after the status was applied, because that is what makes the row new or not.
    if (buffer.row(index).isNew())
        buffer.leaveNullsToDatabase(index);
    return true;
}

RFMessage mismatchIn(RFBufferKind buffer, bool isOriginal) {
    using enum RFMessage;
    struct Messages {
        RFMessage ofValue, ofOriginal;
    };
    constexpr CVRowsBy<RFBufferKind, Messages> kMessages({{jsonPrimaryValue, jsonPrimaryOriginal},
                                                          {jsonDeleteValue, jsonDeleteOriginal},
                                                          {jsonFilterValue, jsonFilterOriginal}});
    return isOriginal ? kMessages[buffer].ofOriginal : kMessages[buffer].ofValue;
}

} // namespace

std::optional<RFJsonStatusRow> RFJsonStatusRow::of(const JsonNode& row) {
    const std::optional<int32_t> status = row.GetMemberInt(u"row-status");
    const JsonNode* columns = row.FindMember(u"columns");
    // An empty list of columns makes a row as invalid as a missing status does. The result refers
    // to the node and must not outlive it.
    if (!status || !columns || columns->GetCount() == 0)
        return std::nullopt;
    return RFJsonStatusRow{*status, *columns};
}

// Sets all three flags either way, so nothing remains of an earlier state. Whether a row counts as
// deleted depends on the buffer, not on the status.
void rfJsonApplyStatus(RFFlags<RFRowFlag>& flags, RFBufferKind buffer, int status) {
    const auto is = [&](RFRowStatus known) { return status == int(known); };
    flags.set(RFRowFlag::isNew, is(RFRowStatus::isNew) || is(RFRowStatus::newModified));
    flags.set(RFRowFlag::modified, is(RFRowStatus::dataModified) || is(RFRowStatus::newModified));
    flags.set(RFRowFlag::excluded, buffer == RFBufferKind::deleted);
}

RFJsonStatusItem::RFJsonStatusItem(const JsonNode& parts) {
    // Static, because the members may still point to it after the constructor has returned.
    static constexpr JsonNode kNull = {};
    const int count = parts.GetCount();
    now = count > 0 ? &*parts.begin() : &kNull;
    // [5, 1, 3] has the original 3, and [5, 1] has null as its original. [5] and [5, 0, 3] count
    // as unchanged, so `before` stays null.
    if (count > 1 && now->next()->GetInt64() == 1)
        before = count > 2 ? now->next()->next() : &kNull;
}

RFJsonRowLoader::RFJsonRowLoader(RFInstance& instance, RFJsonPlacing placing, RFJsonErrorList& errors,
                                 std::optional<std::u16string_view> childName)
    : m_dataRows(instance), m_table(instance.columns->owner()), m_region(instance.formats.region()),
      m_placing(std::move(placing)), m_errors(errors), m_childName(childName) {}

int RFJsonRowLoader::LoadRows(const JsonNode* rows, RFBufferKind kind, const RFJsonRowRange& range) {
    RFDataBuffer& buffer = m_table.buffer(kind);
    return loadRange(rows, range, [&](const JsonNode& row, int number) { return loadPlainRow(row, number, buffer); });
}

int RFJsonRowLoader::loadStatusRows(const JsonNode* rows, RFBufferKind kind, const RFJsonRowRange& range) {
    return loadRange(rows, range, [&](const JsonNode& node, int number) {
        const std::optional<RFJsonStatusRow> row = RFJsonStatusRow::of(node);
        return row && loadStatusRow(*row, number, rfJsonBufferKey(kind), m_table.buffer(kind));
    });
}

// Rows of every status share one array, so the range counts deleted rows too, even those that the
// choice of a buffer leaves out.
int RFJsonRowLoader::LoadModelRows(const JsonNode& rows, int buffer, const RFJsonRowRange& range) {
    RFDataBuffer& living = buffer == RF_FILTERED ? m_table.filtered : m_table.primary;
    return loadRange(&rows, range, [&](const JsonNode& node, int number) {
        const std::optional<RFJsonStatusRow> row = RFJsonStatusRow::of(node);
        if (!row)
            return false;
        if (row->status == RFJsonStatusRow::kDeleted)
            return (buffer == RF_JSON_ALL || buffer == RF_DELETED) &&
                   loadStatusRow(*row, number, u"rows", m_table.deleted);
        return buffer != RF_DELETED && loadStatusRow(*row, number, u"rows", living);
    });
}

std::vector<std::pair<int, RFValue>> RFJsonRowLoader::valuesOf(const JsonNode& row, RFBufferKind kind) {
    std::vector<std::pair<int, RFValue>> values;
    for (const RFJsonPlacing::Cell& cell : m_placing.cellsOf(row))
        if (const auto value = ConvertValue(*cell.value, cell, 0, kind); value && !value->isNull())
            values.emplace_back(cell.column, *value);
    return values;
}

bool RFJsonRowLoader::loadPlainRow(const JsonNode& row, int number, RFDataBuffer& buffer) {
    const int index = buffer.rowCount();
    // Nulls wait until the row is finished: on their own they must not create a row, and finishRow
    // would leave them to the database. From a: 1, b: null, the 1 creates the row and b is marked
    // afterwards; b: null alone adds nothing.
    std::vector<int> nulls;
    for (const RFJsonPlacing::Cell& cell : m_placing.cellsOf(row)) {
        const auto value = ConvertValue(*cell.value, cell, number, buffer.GetKind());
        if (value && value->isNull())
            nulls.push_back(cell.column);
        else if (value)
            buffer.PutItem(index, cell.column, *value);
    }
    if (!finishRow(buffer, index, int(RFRowStatus::newModified)))
        return false;
    // These nulls are saved; columns without a value in the row get the database's default.
    for (const int column : nulls)
        buffer.row(index).item(column) = rfNullItem(RFNullKind::given);
    return true;
}

bool RFJsonRowLoader::loadStatusRow(const RFJsonStatusRow& row, int number, std::u16string_view arrayName,
                                    RFDataBuffer& buffer) {
    const int index = buffer.rowCount();
    bool hasBareValue = false;
    for (const RFJsonPlacing::Cell& cell : m_placing.cellsOf(row.columns)) {
        // Items have to be arrays. A bare value gives one error for the row, however many there
        // are, and does not keep the rest of the row from being loaded.
        hasBareValue |= !cell.value->isContainer();
        const RFJsonStatusItem item(*cell.value);
        const std::optional<RFValueView> value = ConvertValue(*item.now, cell, number, buffer.GetKind());
        if (!value)
            continue;
        if (!item.before) {
            if (!value->isNull())
                buffer.PutItem(index, cell.column, *value);
            continue;
        }
        // If the original does not fit, the current value is left out as well. If it fits, even a
        // null current value is stored, so the row may have to be created here first.
        if (const auto original = ConvertValue(*item.before, cell, number, buffer.GetKind(), true)) {
            if (!buffer.isRow(index))
                buffer.NewRow();
            buffer.SetItem(index, cell.column, *value);
            m_table.rows().setOriginal(buffer.row(index), cell.column, *original);
        }
    }
    // Deleted and modified rows refer to rows that the database already has, so they must be known
    // to this report. Other rows skip this check.
    const bool isChange = buffer.GetKind() == RFBufferKind::deleted || row.status == int(RFRowStatus::dataModified);
    const bool isNew = row.status == int(RFRowStatus::isNew) || row.status == int(RFRowStatus::newModified);
    RFKnownRows& known = m_table.instance.states.of<RFKnownRows>();
    if (buffer.isRow(index) && !isNew)
        known.noteClaimed(buffer.row(index));
    const bool isUnknown = isChange && buffer.isRow(index) &&
                           !known.has(m_table, [&](int column) { return buffer.item(index, column, true); });
    if (hasBareValue || isUnknown)
        m_errors.Add(RFMessage::jsonItemNotValid, number, arrayName);
    if (isUnknown) // an update would otherwise change a row that this report has not retrieved
        buffer.DestroyRow(index);
    return !isUnknown && finishRow(buffer, index, row.status);
}

std::optional<RFValueView> RFJsonRowLoader::ConvertValue(const JsonNode& value, const RFJsonPlacing::Cell& cell,
                                                         int number, RFBufferKind kind, bool isOriginal) {
    const RFColumnDef& column = m_table.columns[size_t(cell.column)];
    // No result means that the value does not fit and is an error; a result that is null is a
    // proper null and gives no message.
    std::optional<RFValueView> converted = rfJsonConvertValue(value, column, m_region);
    if (converted && !converted->isNull() && converted->type == RFValueType::decimal)
        converted->decimal = rfRoundedForColumn(m_table.instance, column, converted->decimal);
    // The child's message takes precedence over those of the buffers, since it names the column
    // that the child belongs to.
    if (!converted && m_childName)
        m_errors.Add(RFMessage::jsonChildValue, number, cell.name, cell.column, *m_childName);
    else if (!converted)
        m_errors.Add(mismatchIn(kind, isOriginal), number, cell.name, cell.column);
    return converted;
}
