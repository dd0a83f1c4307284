/*
 * Writes rows straight from the buffers of a report as plain objects, as rows with status and
 * original values under a header, or as a document of changes with identities and blobs. Columns
 * settles which columns are written and prepares their keys, Rows settles which rows, and Document
 * joins them with the drop-down reports. The functions at the end check what was asked for and
 * hold an RFDataRows while the rows are written. A document of changes needs rfBeginSending before
 * its first row and ends with rfFinishSending once its sender is written.
 */
#include "rf/json/export.h"

#include "rf/engine/definition/generated_names.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/rows/changes/received_rows.h"
#include "rf/engine/rows/changes/sent_rows.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/json/format.h"
#include "rf/storage/report_file.h"
#include "runtime/log.h"
#include "runtime/text/base64.h"

#include <set>

namespace {

// Some columns of a table, ready to be written for any number of rows.
class Columns {
public:
    // The end is one past the last column, and a last column that is not positive or too large
    // means all the rest. With a table count of 6, which is columns 1 to 5, a first of 0 and a
    // last of 3 give 1 to 3, and a last of -1 gives 1 to 5.
    Columns(const RFColumnTable& table, int first = 1, int last = -1)
        : m_table(table), m_first(std::max(first, 1)),
          m_end(last > 0 && last < table.count() ? last + 1 : table.count()) {
        std::set<std::u16string> selectedNames;
        for (int number = m_first; number < m_end; ++number) {
            const std::u16string_view name = rfJsonColumnName(table.columns[size_t(number)]);
            // Such a slot gets no cell, but writeMetaColumns still lists it, so that the positions
            // of the other columns do not shift.
            if (name.empty())
                continue;
            const std::u16string& selected = table.columns[size_t(number)].databaseAlias;
            // Only the first column with a given alias gets it as its plain key. When the columns
            // "id" and "parent_id" both have the alias "id", the second is written as "parent_id".
            const bool isFree = !selected.empty() && selectedNames.insert(selected).second;
            m_cells.push_back({number, keyOf(name), keyOf(isFree ? std::u16string_view(selected) : name),
                               name.starts_with(kUnseenColumn)});
        }
    }

    bool hasCells() const { return !m_cells.empty(); }

    void writeMetaColumns(CJsonSaxGenerator& out) const {
        out.StartArray();
        for (int number = m_first; number < m_end; ++number) {
            const RFColumnDef& column = m_table.columns[size_t(number)];
            out.StartObject();
            out.writeMember(u"name", rfJsonColumnName(column));
            // Counts from 0 in the whole table, not in the range: an export that starts at column
            // 3 begins with the index 2.
            out.writeMember(u"index", number - 1);
            out.writeMember(u"datatype", rfJsonTypeName(column.type));
            // A column without an object has no edit rules to require a value, so it is nullable.
            out.writeMember(u"nullable", !(column.object && rfColumnIsRequired(*column.object, column.values)));
            out.EndObject();
        }
        out.EndArray();
    }

    void writePlainRow(CJsonSaxGenerator& out, const RFDataBuffer& buffer, int index) const {
        out.StartObject();
        for (const Cell& cell : m_cells) {
            if (cell.isUnseen)
                continue;
            // The key was made in the constructor, so that a row only copies it.
            out.WriteRaw(cell.plainKey);
            out.WriteValue(m_table.forOthers(cell.column, buffer.item(index, cell.column)));
        }
        out.EndObject();
    }

    void writeStatusRow(CJsonSaxGenerator& out, const RFDataBuffer& buffer, int index) const {
        const RFRow& row = buffer.row(index);
        out.StartObject();
        out.writeMember(u"row-status", int(row.status()));
        out.WriteKey(u"columns");
        out.StartObject();
        for (const Cell& cell : m_cells) {
            const RFValueView value = buffer.item(index, cell.column);
            const bool hasOriginal = row.hasOriginal(cell.column);
            // In a new row, a null counts as changed only when the user has emptied the cell. Otherwise the database
            // fills in its default.
            const bool isGiven = row.isModified() && !value.isNull();
            // In a row that is not new, an item has changed exactly when the row keeps an original
            // for it.
            const bool isChanged = row.isNew() ? isGiven || rfIsEmptied(row, cell.column) : hasOriginal;
            // A new row may have no original for a changed item. An empty value then takes its
            // place, so that the item keeps its three elements.
            writeItem(out, cell, value, isChanged, hasOriginal ? buffer.item(index, cell.column, true) : RFValueView());
        }
        out.EndObject();
        out.EndObject();
    }

    // A row of a document of changes: its items, changed blobs and identity.
    void writeSentRow(CJsonSaxGenerator& out, const RFRowRecord& record) const {
        const bool isNew = record.isNew(), isModified = record.flags.has(RFRowFlag::modified);
        out.StartObject();
        // 0 is unchanged or saved, 1 modified, 2 new, and 3 new and modified.
        out.writeMember(u"row-status", record.isSaved() ? 0 : 2 * isNew + isModified);
        out.WriteKey(u"columns");
        out.StartObject();
        for (const Cell& cell : m_cells) {
            if (record.items.empty()) // a saved row has only its identity
                break;
            const auto& [value, original, blob] = record.items[size_t(cell.column)];
            // Without an original, a value still counts as changed when the row is both new and
            // modified.
            writeItem(out, cell, value, original || (isNew && isModified && !value.isNull()),
                      original ? original->view() : RFValueView());
        }
        out.EndObject();
        writeBlobs(out, record);
        // Reading takes the row's number and version from these notes, so each row has them, even
        // one without items.
        RF_MI_DATA_BLOB notes;
        rfWriteNotes(notes, record.notes);
        out.writeMember(kJsonNotes, ShrToBase64(notes.takeWithZones()));
        out.EndObject();
    }

private:
    void writeBlobs(CJsonSaxGenerator& out, const RFRowRecord& record) const {
        // A new row, or one whose notes list deletions, may have to be inserted by the receiver.
        // Its blobs are therefore sent even when they have not changed.
        const bool mayBeInserted = record.isNew() || !record.notes.deletions.empty();
        bool isAny = false;
        for (const auto& [column, isChanged] : record.notes.changedBlobs) {
            if (!(isChanged || mayBeInserted) || record.items.empty() || !record.items[size_t(column)].blob)
                continue;
            // Opens the object at the first blob that is really written, so that a row without any
            // lacks the member altogether.
            if (!std::exchange(isAny, true)) {
                out.WriteKey(kJsonBlobs);
                out.StartObject();
            }
            out.writeMember(rfJsonColumnName(m_table.columns[size_t(column)]),
                            ShrToBase64(std::as_bytes(std::span(*record.items[size_t(column)].blob))));
        }
        if (isAny)
            out.EndObject();
    }

    // Both keys are finished JSON text and have to be written raw.
    struct Cell {
        int column;
        std::u16string key;
        std::u16string plainKey; // for documents without a header: the name in the select
        bool isUnseen = false;   // not in those
    };
    // The length of the array tells whether the item has changed, so that even an original of null
    // is seen as a change: [5] is an unchanged 5, and [5,1,null] is a 5 that replaced a null.
    void writeItem(CJsonSaxGenerator& out, const Cell& cell, const RFValueView& value, bool isChanged,
                   const RFValueView& original) const {
        out.WriteRaw(cell.key);
        out.StartArray();
        out.WriteValue(m_table.forOthers(cell.column, value));
        if (isChanged) {
            out.WriteInt(1);
            out.WriteValue(m_table.forOthers(cell.column, original));
        }
        out.EndArray();
    }
    // Lets a generator of its own write the key and keeps the text, so that the name is quoted
    // once for each column and not for each row.
    static std::u16string keyOf(std::u16string_view name) {
        CJsonSaxGenerator key;
        key.WriteKey(name);
        return key.GetText();
    }

    const RFColumnTable& m_table;
    const int m_first, m_end;
    std::vector<Cell> m_cells;
};

// Rows of one buffer, counted from 0.
struct Rows {
    // Has to stay before the end, whose default is read from it.
    const RFDataBuffer& buffer;
    int first = 0, end = buffer.rowCount();
    bool onlyChanged = false;

    // The next exported row from `index` on, or the end.
    int from(int index) const {
        // With five rows of which 1 and 3 are modified, from(0) is 1, from(2) is 3 and from(4) is
        // 5, the end. Deleted rows are not filtered.
        if (onlyChanged && buffer.GetKind() != RFBufferKind::deleted)
            while (index < end && !buffer.row(index).isModified())
                ++index;
        return index;
    }
};

struct Child {
    std::u16string name;
    // Only referred to, so the report has to live until the document is written.
    RFInstance& instance;
};

// Returns the number of rows.
int writePlainRows(CJsonSaxGenerator& out, const Columns& columns, const Rows& rows) {
    // Writes no brackets. The caller opens an array around the rows, or wants a single object as
    // rfJsonRowExportRow does.
    int count = 0;
    for (int row = rows.from(rows.first); row < rows.end && columns.hasCells(); row = rows.from(row + 1), ++count) {
        RFDataWork::stopIfGivenUp();
        columns.writePlainRow(out, rows.buffer, row);
    }
    return count;
}

// Takes all columns but only the primary buffer, whatever buffers the parent's export includes.
int writeChildRows(CJsonSaxGenerator& out, const Child& child) {
    const RFDataRows dataRows(child.instance);
    return writePlainRows(out, Columns(*child.instance.columns), {child.instance.columns->primary});
}

void writeStatusRows(CJsonSaxGenerator& out, const Columns& columns, const Rows& rows) {
    // Looked up before the key is written, so that a buffer without a row to export leaves no
    // empty member behind.
    const int first = rows.from(rows.first);
    if (first >= rows.end || !columns.hasCells())
        return;
    out.WriteKey(rfJsonBufferKey(rows.buffer.GetKind()));
    out.StartArray();
    for (int row = first; row < rows.end; row = rows.from(row + 1)) {
        RFDataWork::stopIfGivenUp();
        columns.writeStatusRow(out, rows.buffer, row);
    }
    out.EndArray();
}

// Warns about changed blobs, which only a document of all changes can have.
void tellLeftOutBlobs(const RFColumnTable& table, const Rows& rows) {
    const std::vector<bool> isShown = rfShownBlobs(table);
    for (int column = 1; column < int(isShown.size()); ++column)
        for (int row = isShown[size_t(column)] ? rows.from(rows.first) : rows.end; row < rows.end;
             row = rows.from(row + 1))
            if (const RFBlobCell* cell = rfBlobCell(rows.buffer.row(row).item(column)); cell && cell->isChanged) {
                ShrLog(ShrLogSeverity::warning, u"The JSON lacks what was changed in \"" +
                                                    std::u16string(rfJsonColumnName(table.columns[size_t(column)])) +
                                                    u"\": only a document of all changes has it.");
                // One warning for each column is enough, however many rows have changed it.
                break;
            }
}

// Returns the number of rows.
int writeSentRows(CJsonSaxGenerator& out, const Columns& columns, RFColumnTable& table, RFBufferKind kind) {
    int count = 0;
    rfForEachSentRow(table, kind, RFOwnSaves::areChanges, [&](const RFRowRecord& record) {
        RFDataWork::stopIfGivenUp();
        // Saved rows go out only when their notes have an origin. These answer the copy that the
        // change came from, with an identity and no items.
        const bool isAnswer = record.isSaved() && record.notes.origin;
        // An update would not save it either.
        if (!isAnswer && !record.isDeleted() && !record.flags.has(RFRowFlag::modified))
            return;
        // How many rows pass the test is not known beforehand, so the first one that does opens
        // the array.
        if (count++ == 0) {
            out.WriteKey(rfJsonBufferKey(kind));
            out.StartArray();
        }
        columns.writeSentRow(out, record);
    });
    if (count > 0)
        out.EndArray();
    return count;
}

// The name of the report's entry in a library, which report files store.
std::u16string_view dataObjectName(const RFInstance& instance) {
    const auto* origin = instance.states.find<RFReportFileRecord>();
    return origin ? std::u16string_view(origin->name) : u"";
}

// Everything that one export writes. The parts are written in the order of the vector, one buffer
// range each.
struct Document {
    RFInstance& instance;
    Columns columns;
    std::vector<Rows> parts;
    std::vector<Child> children;
    bool isOfChanges = false; // all changes, for another copy of the report that saves them or has sent changes itself

    void write(CJsonSaxGenerator& out, RFJsonForm form) const {
        form == RFJsonForm::plain ? writePlain(out) : writeWithHeader(out);
    }

    void writePlain(CJsonSaxGenerator& out) const {
        int64_t count = 0;
        out.StartArray();
        for (const Rows& rows : parts) {
            count += writePlainRows(out, columns, rows);
            tellLeftOutBlobs(*instance.columns, rows);
        }
        // Without a header, the children's rows follow in the same array and count as rows of the
        // document.
        for (const Child& child : children)
            count += writeChildRows(out, child);
        out.EndArray();
        // Takes back the empty array, so that an export without rows gives no text.
        if (count == 0)
            out.Reset();
    }

    void writeWithHeader(CJsonSaxGenerator& out) const {
        out.StartObject();
        out.writeMember(u"identity", kJsonDataObjectIdentity);
        out.writeMember(u"version", 1);
        out.writeMember(u"platform", u"Corvane");
        out.writeMember(u"mapping-method", 0);
        out.WriteKey(u"dataobject");
        out.StartObject();
        out.writeMember(u"name", dataObjectName(instance));
        out.WriteKey(u"meta-columns");
        columns.writeMetaColumns(out);
        // Counts over all buffers, because the sender is written once for the whole document.
        int sent = 0;
        for (const Rows& rows : parts) {
            if (isOfChanges && columns.hasCells()) {
                sent += writeSentRows(out, columns, *instance.columns, rows.buffer.GetKind());
                continue;
            }
            writeStatusRows(out, columns, rows);
            tellLeftOutBlobs(*instance.columns, rows);
        }
        if (!children.empty())
            writeChildren(out);
        out.EndObject();
        // The last sender gets an answer even when no changes are left.
        if (sent > 0 || (isOfChanges && instance.columns->rows().ledger.lastSender != 0)) {
            RF_MI_DATA_BLOB sender;
            rfWriteSender(sender, instance.columns->rows());
            out.writeMember(kJsonSender, ShrToBase64(sender.takeBytes()));
            // Comes after the rows and the sender have been written. When nothing was sent and
            // there is no earlier sender, it is not called and the document has no sender.
            rfFinishSending(*instance.report);
        }
        out.EndObject();
    }

    // Children are written as plain rows even here, each array under the name of the column that
    // has the drop-down report.
    void writeChildren(CJsonSaxGenerator& out) const {
        out.WriteKey(u"rfchilds");
        out.StartObject();
        for (const Child& child : children) {
            out.WriteKey(child.name);
            out.StartArray();
            writeChildRows(out, child);
            out.EndArray();
        }
        out.EndObject();
    }
};

std::vector<Child> findChildren(RFInstance& instance) {
    std::vector<Child> children;
    for (int number = 1; number < instance.columns->count(); ++number) {
        std::u16string name(rfJsonColumnName(instance.columns->columns[size_t(number)]));
        RFInstance* const found = name.empty() ? nullptr : rfJsonChild(instance, name);
        // Columns can share a child. It is written once, under the name of the first of them.
        if (found && std::ranges::none_of(children, [&](const Child& child) { return &child.instance == found; }))
            children.push_back({std::move(name), *found});
    }
    // The host can destroy a report while a drop-down report is loaded, so the ones found earlier
    // are checked when the search is over.
    for (const Child& child : children)
        child.instance.stopIfEnded();
    return children;
}

} // namespace

void rfJsonRowExportRow(CJsonSaxGenerator& out, RFInstance& instance, int row, int bufferNumber) {
    const RFDataRows dataRows(instance);
    // Rows are counted from 0 with an open end, so row 3 is the range from 2 to 3. An unknown
    // buffer or row writes nothing.
    if (const RFDataBuffer* buffer = instance.columns->buffer(bufferNumber); buffer && buffer->isRowNumber(row))
        writePlainRows(out, Columns(*instance.columns), {*buffer, row - 1, row});
}

void rfJsonRowExportRange(CJsonSaxGenerator& out, RFInstance& instance, const RFJsonExportRange& range,
                          RFJsonForm form) {
    const RFDataRows dataRows(instance);
    if (!rfMayWriteRows(instance))
        return;
    const RFColumnTable& table = *instance.columns;
    const RFDataBuffer* buffer = table.buffer(range.buffer);
    // The table count is one more than the last column, hence >= for columns but > for rows. In an
    // empty buffer, a first row of 1 already lies past the end.
    if (!buffer || range.firstRow > buffer->rowCount() || range.firstColumn >= table.count() ||
        !rfJsonIsOrdered(range.firstRow, range.lastRow) || !rfJsonIsOrdered(range.firstColumn, range.lastColumn))
        return;
    // A last row that does not exist means the end of the buffer. Rows 3 to 5 become a first of 2
    // and an end of 5.
    const int end = buffer->isRowNumber(range.lastRow) ? range.lastRow : buffer->rowCount();
    const Rows rows{*buffer, std::max(range.firstRow, 1) - 1, end, range.onlyChanged};
    Document{instance, Columns(table, range.firstColumn, range.lastColumn), {rows}}.write(out, form);
}

void rfJsonRowExportRangeWithChildren(CJsonSaxGenerator& out, RFInstance& instance, const RFJsonExportBuffers& wanted,
                                      RFJsonForm form) {
    // Done before any buffer is read, because looking for children can load reports and throws
    // when one is destroyed meanwhile.
    std::vector<Child> children = wanted.children ? findChildren(instance) : std::vector<Child>();
    const RFDataRows dataRows(instance);
    if (!rfRetrieveRemainingRows(instance))
        return;
    // Indexed by the value of the buffer kind, so its order differs from that of kJsonBuffers, in
    // which the parts are added.
    const bool isWanted[] = {wanted.primary, wanted.deleted, wanted.filtered};
    Document document{instance, Columns(*instance.columns), {}, std::move(children)};
    for (const RFBufferKind kind : kJsonBuffers)
        if (isWanted[size_t(kind)])
            document.parts.push_back({.buffer = instance.columns->buffer(kind), .onlyChanged = wanted.onlyChanged});
    // Changes can be merged elsewhere only as a whole, so leaving out one buffer makes this an
    // ordinary export of changed rows.
    document.isOfChanges = wanted.onlyChanged && document.parts.size() == std::size(kJsonBuffers);
    // Has to come before the first row is written.
    if (document.isOfChanges)
        rfBeginSending(*instance.report);
    document.write(out, form);
}
