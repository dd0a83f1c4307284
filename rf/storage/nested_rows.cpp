#include "rf/storage/nested_rows.h"
#include "platform/rows_by.h"

#include "rf/data/nested_retrieve.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"

namespace {

int bandNumber(const RFGob& object) {
    // background, detail, footer, foreground, group header, group trailer, header, summary
    constexpr CVRowsBy<RFBandKind, int> kNumbers({7, 1, 3, 8, 5, 6, 2, 4});
    return kNumbers[object.band->kind];
}

class StreamNames {
public:
    StreamNames(const RFStoredRows& rows, const RFReportGob& object)
        : m_rows(rows), m_ending(u"_" + ShrIntegerText(bandNumber(object)) + u"_" +
                                 ShrIntegerText(object.numberInBand()) + rfNestedQualifyName(rows.instance) +
                                 rfNestedQualifyNameByRow(rows.instance) + rfNestedQualifyNameByBand(rows.instance)) {}

    std::u16string of(int row) const {
        const bool goesById = m_rows.hasStatus && m_rows.instance.presentation != RFPresentation::composite;
        return u"datanest_" + ShrIntegerText(int64_t(goesById ? m_rows.buffer.row(row).id : row) + 1) + m_ending;
    }

private:
    const RFStoredRows& m_rows;
    const std::u16string m_ending;
};

// Older files have no underscores behind the first word.
std::shared_ptr<ShrStream> findStream(const ShrStorage& storage, std::u16string name) {
    if (auto stream = storage.findStream(name))
        return stream;
    std::erase(name, u'_');
    return storage.findStream(name);
}

// Nested rows are stored with all buffers and their status, so that changes can still be saved to the database after a
// restore.
struct ChildBuffer {
    RFBufferKind kind;
    std::u16string_view rows, originals; // behind the name of the stream
};
constexpr ChildBuffer kChildBuffers[] = {
    {RFBufferKind::primary, u"", u"o"}, {RFBufferKind::deleted, u"d", u"do"}, {RFBufferKind::filtered, u"f", u"fo"}};
constexpr std::u16string_view kNotes = u"n"; // of all of them

bool writeRow(const RFStoredRows& rows, RFReportGob& object, int row, const StreamNames& names) {
    const RFNestedRowEntry* entry = rfNestedFindRowEntry(object, row, rows.buffer.GetKind());
    if (!entry || !entry->isFilled)
        return true;
    const RFNestedReport nested(object, row, RFNestedReport::Rows::asTheyAre, rows.buffer.GetKind());
    if (!nested)
        return false;
    if (!entry->failure.empty()) {
        if (rfHasDatabase(*nested.child().report))
            return ShrNoteReason(entry->failure), false;
        // Without a database the retrieve has failed. No rows are stored then, so that they are retrieved when the file
        // is opened with a database. Only rows that were added are stored.
        if (nested.child().columns->rows().isEmpty())
            return true;
    }
    if (rows.hasStatus)
        rfKVRWriteNotes(*rows.nested, names.of(row) + std::u16string(kNotes), nested.child());
    for (const ChildBuffer& each : kChildBuffers) {
        const RFDataBuffer& buffer = rfKVRSavedTable(nested.child()).buffer(each.kind);
        if (each.kind != RFBufferKind::primary && (!rows.hasStatus || buffer.rowCount() == 0))
            continue;
        auto stream = rfKVRWriteDataStream(nested.child(), {each.kind, rows.nested, rows.hasStatus});
        if (!stream || !nested)
            return false;
        const std::u16string name = names.of(row);
        rows.nested->createStream(name + std::u16string(each.rows), std::move(*stream));
        if (rows.hasStatus && buffer.CountFlaggedRows() > 0)
            rfKVRWriteOriginalValues(*rows.nested, name + std::u16string(each.originals), nested.child(), each.kind);
    }
    return true;
}

// Skips a nested report that is missing, which has been reported, and one that shares the rows of another report.
bool readRow(const RFStoredRows& rows, RFReportGob& object, int row, const StreamNames& names) {
    const auto stream = findStream(*rows.nested, names.of(row));
    if (!stream)
        return true;
    const RFNestedReport nested(object, row, RFNestedReport::Rows::asTheyAre, rows.buffer.GetKind());
    if (!nested || !nested.child().columns->ownsRows())
        return true;
    nested.entry().isFilled = true;
    RFInstance& child = nested.child();
    return rfKVRReplaceRows(child, true, [&] {
        for (const ChildBuffer& each : kChildBuffers) {
            const auto marked = [&](std::u16string_view mark) {
                return rows.nested->findStream(names.of(row) + std::u16string(mark));
            };
            const auto saved = each.kind == RFBufferKind::primary ? stream : marked(each.rows);
            const auto originals = marked(each.originals);
            if ((saved && !rfKVRReadRows(child, *saved, {each.kind, rows.nested, rows.hasStatus})) ||
                (originals && !rfKVRReadOriginalValues(child, *originals, each.kind)))
                return false;
        }
        if (rows.hasStatus)
            rfKVRTakeNotes(*rows.nested, names.of(row) + std::u16string(kNotes), child);
        return true;
    });
}

bool forEachStream(const RFStoredRows& rows, bool (*step)(const RFStoredRows&, RFReportGob&, int, const StreamNames&)) {
    if (!rows.nested)
        return true;
    const RFRowPass pass(*rows.instance.columns);
    bool isSound = true;
    for (RFReportGob* object : rows.instance.report->nestedReports) {
        const StreamNames names(rows, *object);
        for (int row = 0; row < rows.buffer.rowCount(); ++row)
            isSound &= step(rows, *object, row, names);
    }
    return isSound;
}

} // namespace

void rfForEachNestedDefinition(RFInstance& parent, const RFStoredPart::ChildVisitor& visit) {
    const RFRowPass pass(*parent.columns);
    for (RFReportGob* object : parent.report->nestedReports)
        if (RFInstance* child = object->child())
            visit(object->dataObject, *child);
}

bool rfKVRWriteNestedData(const RFStoredRows& rows) {
    if (rows.buffer.GetKind() == RFBufferKind::primary)
        rfRetrieveNestedReportsToKeep(rows.instance);
    return forEachStream(rows, writeRow);
}

bool rfKVRReadNestedData(const RFStoredRows& rows) {
    return forEachStream(rows, readRow);
}

bool rfKVRHasUnsavedNestedRows(RFInstance& parent) {
    const RFRowPass pass(*parent.columns);
    for (RFReportGob* object : parent.report->nestedReports)
        for (const RFDataBuffer* buffer : parent.columns->buffers())
            for (int row = 0; row < buffer->rowCount(); ++row) {
                const RFNestedRowEntry* entry = rfNestedFindRowEntry(*object, row, buffer->GetKind());
                if (!entry || !entry->isFilled)
                    continue;
                const RFNestedReport nested(*object, row, RFNestedReport::Rows::asTheyAre, buffer->GetKind());
                if (nested && rfKVRHasUnsavedRows(nested.child()))
                    return true;
            }
    return false;
}

std::u16string rfNestedQualifyNameByRow(const RFInstance& instance) {
    const auto* info = instance.states.find<RFNestedInfo>();
    return info ? u"_" + ShrIntegerText(info->parentRow + 1) + rfNestedQualifyNameByRow(*rfNestedParent(instance))
                : u"";
}

std::u16string rfNestedQualifyName(const RFInstance& instance) {
    const auto* info = instance.states.find<RFNestedInfo>();
    return info ? u"_" + ShrIntegerText(info->object->numberInBand()) + rfNestedQualifyName(*rfNestedParent(instance))
                : u"";
}

std::u16string rfNestedQualifyNameByBand(const RFInstance& instance) {
    const auto* info = instance.states.find<RFNestedInfo>();
    if (!info)
        return {};
    const bool isUsual = info->object->band->kind == RFBandKind::detail;
    return (isUsual ? u"" : u"b" + ShrIntegerText(bandNumber(*info->object))) +
           rfNestedQualifyNameByBand(*rfNestedParent(instance));
}
