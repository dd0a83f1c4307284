/*
 * Turns a JSON document of changes into a change message and merges that into the report. Each row
 * becomes a record made of its status, notes, items and blobs, and errors go to a shared list, so
 * that reading goes on after a bad row. The merge is all or nothing as far as identities go: one
 * unreadable row or sender stops it, while a bad value or blob is only reported. Whether the
 * columns match is a separate question, which rfJsonTakeChanges does not ask itself.
 */
#include "rf/json/changes.h"

#include "include/rowframe/engine.h"
#include "rf/engine/rows/changes/received_rows.h"
#include "rf/json/format.h"
#include "rf/json/row_loader.h"
#include "runtime/reason.h"
#include "runtime/text/base64.h"

namespace {

// Visits the buffers in the order of kJsonBuffers. Numbers start again at 1 in each buffer, so an
// error message needs the buffer's key to point at one row.
void forEachRow(const JsonNode& root, const std::function<void(RFBufferKind, const JsonNode& row, int number)>& visit) {
    const JsonNode* const body = root.FindMember(u"dataobject");
    for (const RFBufferKind kind : kJsonBuffers) {
        int number = 0;
        if (const JsonNode* rows = body ? body->FindMember(rfJsonBufferKey(kind)) : nullptr)
            for (const JsonNode& row : *rows)
                visit(kind, row, ++number);
    }
}

// Reads one document. It keeps references to the column table and the error list, which have to
// outlive it.
class Changes {
public:
    Changes(RFInstance& instance, RFJsonPlacing placing, RFJsonErrorList& errors)
        : m_table(*instance.columns), m_errors(errors), m_loader(instance, std::move(placing), errors) {}

    RFChangeMessage read(const JsonNode& root) {
        RFChangeMessage message;
        // Text that is not base64 is read as an empty blob instead of ending here, so that the
        // errors of the rows are still collected.
        const auto sender = ShrFromBase64(root.GetMemberString(kJsonSender).value_or(u""));
        RF_MI_DATA_BLOB_ITER stream(sender ? std::span<const std::byte>(*sender) : std::span<const std::byte>());
        message.sender = rfReadSender(stream);
        message.isSound = stream.isGood() && message.sender.name != 0;
        forEachRow(root, [&](RFBufferKind kind, const JsonNode& row, int number) {
            if (std::optional<RFRowRecord> record = recordOf(row, number, kind))
                return message.changes.push_back({kind, std::move(*record)});
            m_errors.Add(RFMessage::jsonItemNotValid, number, rfJsonBufferKey(kind));
            message.isSound = false;
        });
        return message;
    }

private:
    // Nothing when the row's status, columns or identity are missing or damaged.
    std::optional<RFRowRecord> recordOf(const JsonNode& row, int number, RFBufferKind kind) {
        const std::optional<int32_t> status = row.GetMemberInt(u"row-status");
        const JsonNode* const columns = row.FindMember(u"columns");
        const auto notes = ShrFromBase64(row.GetMemberString(kJsonNotes).value_or(u""));
        if (!status || !columns || !notes)
            return std::nullopt;
        RFRowRecord record;
        // The notes identify the row: their number and version become the id and the change count
        // of the record.
        RF_MI_DATA_BLOB_ITER stream(*notes);
        record.notes = rfReadNotes(stream, m_table.rows().columns());
        if (!stream.isGood())
            return std::nullopt;
        record.id = record.notes.number;
        record.changes = record.notes.version;
        rfJsonApplyStatus(record.flags, kind, *status);
        // A row without items is one that its sender has saved. Its identity is all there is to
        // read.
        record.flags.set(RFRowFlag::written, columns->GetCount() == 0);
        if (record.flags.has(RFRowFlag::written))
            return record;
        // Items are indexed by column number. A column that the row does not name keeps an empty
        // record.
        record.items.resize(m_table.rows().columns().size());
        for (const RFJsonPlacing::Cell& cell : m_loader.cellsOf(*columns))
            record.items[size_t(cell.column)] = itemOf(cell, number, kind);
        if (const JsonNode* blobs = row.FindMember(kJsonBlobs))
            takeBlobs(*blobs, number, record);
        return record;
    }

    // A bad item becomes a value without a type, which means that it has not changed.
    RFItemRecord itemOf(const RFJsonPlacing::Cell& cell, int number, RFBufferKind kind) {
        if (cell.value->GetCount() == 0) {
            m_errors.Add(RFMessage::jsonItemNotValid, number, cell.name);
            return {};
        }
        // One element is an unchanged value. Three are the value, a 1 and the original, so [7,1,4]
        // is a 4 that became 7.
        const RFJsonStatusItem item(*cell.value);
        const auto value = m_loader.ConvertValue(*item.now, cell, number, kind);
        if (!value || !item.before)
            return {value ? RFValue(*value) : RFValue(), std::nullopt};
        // If the original cannot be converted, the new value is dropped with it.
        const auto original = m_loader.ConvertValue(*item.before, cell, number, kind, true);
        return original ? RFItemRecord{*value, RFValue(*original)} : RFItemRecord();
    }

    // The items must have their full size already, because each blob is put into the item of its
    // column. A blob that cannot be taken leaves the row and its other changes valid.
    void takeBlobs(const JsonNode& blobs, int number, RFRowRecord& record) {
        const std::vector<bool> isShown = rfShownBlobs(m_table);
        for (const JsonNode& blob : blobs) {
            const int column = m_table.numberOf(blob.GetMemberName());
            const auto bytes = blob.kind == JsonKind::string ? ShrFromBase64(blob.text()) : std::nullopt;
            if (!isShown[size_t(column)])
                m_errors.add(rfFormatMessage(u"Row %ld brings a new \"%s\", and no object of this report shows that.",
                                             {number, blob.GetMemberName()}));
            else if (!bytes)
                m_errors.Add(RFMessage::jsonPrimaryValue, number, blob.GetMemberName(), column);
            else
                record.items[size_t(column)].blob.emplace(reinterpret_cast<const char*>(bytes->data()), bytes->size());
        }
    }

    RFColumnTable& m_table;
    RFJsonErrorList& m_errors;
    RFJsonRowLoader m_loader;
};

} // namespace

bool rfJsonHasColumnsOf(const RFInstance& instance, const JsonNode& root, bool byPosition) {
    const JsonNode* const body = root.FindMember(u"dataobject");
    const JsonNode* const theirs = body ? body->FindMember(u"meta-columns") : nullptr;
    const std::vector<RFColumnDef>& ours = instance.columns->columns;
    // The count includes slot 0, which is no column: a report with three columns has a count of 4,
    // and the document must list 3. For the same reason the number is raised before its first use
    // below.
    if (!theirs || theirs->GetCount() + 1 != instance.columns->count())
        return false;
    size_t number = 0;
    for (const JsonNode& column : *theirs) {
        const RFColumnDef& own = ours[++number];
        // Types are compared by their JSON names, so two types that share a name count as equal.
        if (column.GetMemberString(u"datatype") != rfJsonTypeName(own.type) ||
            (!byPosition && column.GetMemberString(u"name") != rfJsonColumnName(own)))
            return false;
    }
    return true;
}

int rfJsonTakeChanges(RFInstance& instance, const JsonNode& root, RFJsonPlacing placing, RFJsonErrorList& errors) {
    instance.columns->columnsChanged();
    RFChangeMessage message = Changes(instance, std::move(placing), errors).read(root);
    if (!message.isSound) {
        errors.add(u"Not all rows tell who they are, and none was taken.");
        return RF_FAILED;
    }
    // Has to be open while the changes are taken, because the message below asks it for the
    // reason.
    const ShrReasonScope reasons;
    // Counted first, since the message is moved away by the call.
    const int count = int(message.changes.size());
    if (rfTakeChanges(*instance.report, std::move(message)))
        return count;
    errors.add(reasons.reason(u"The changes could not be taken."));
    return RF_FAILED;
}

void rfJsonTellLeftOut(const JsonNode& root, RFJsonErrorList& errors) {
    forEachRow(root, [&](RFBufferKind, const JsonNode& row, int number) {
        if (const JsonNode* blobs = row.FindMember(kJsonBlobs))
            for (const JsonNode& blob : *blobs)
                errors.add(
                    rfFormatMessage(u"Row %ld brings a new \"%s\". It is taken only with all other changes, by a "
                                    u"report with the same columns.",
                                    {number, blob.GetMemberName()}));
    });
}
