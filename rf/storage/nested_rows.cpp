#include "rf/storage/nested_rows.h"

#include "rf/data/nested_retrieve.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"

namespace {

int bandNumber(const RFGob& object) {
    // background, detail, footer, foreground, group header, group trailer, header, summary
    constexpr int kNumbers[] = {7, 1, 3, 8, 5, 6, 2, 4};
    return kNumbers[size_t(object.band->kind)];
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

// With their status, changed rows of a child can still be written back after a restore.
std::u16string originalsOf(const std::u16string& stream) {
    return stream + u"o";
}

bool writeRow(const RFStoredRows& rows, RFReportGob& object, int row, const StreamNames& names) {
    const RFNestedRowEntry* entry = rfNestedFindRowEntry(object, row, rows.buffer.GetKind());
    if (!entry || !entry->isFilled)
        return true;
    const RFNestedReport nested(object, row, RFNestedReport::Rows::asTheyAre, rows.buffer.GetKind());
    if (!nested || !entry->failure.empty())
        return false;
    auto stream = rfKVRWriteDataStream(nested.child(), {.nested = rows.nested, .hasStatus = rows.hasStatus});
    if (!stream || !nested)
        return false;
    rows.nested->createStream(names.of(row), std::move(*stream));
    if (rows.hasStatus && nested.child().columns->primary.CountFlaggedRows() > 0)
        rfKVRWriteOriginalValues(*rows.nested, originalsOf(names.of(row)), nested.child(), RFBufferKind::primary);
    return true;
}

// A child that is missing has said so, and one that shows the rows of another report keeps them.
bool readRow(const RFStoredRows& rows, RFReportGob& object, int row, const StreamNames& names) {
    const auto stream = findStream(*rows.nested, names.of(row));
    if (!stream)
        return true;
    const RFNestedReport nested(object, row, RFNestedReport::Rows::asTheyAre, rows.buffer.GetKind());
    if (!nested || !nested.child().columns->ownsRows())
        return true;
    nested.entry().isFilled = true;
    RFInstance& child = nested.child();
    const auto originals = rows.nested->findStream(originalsOf(names.of(row)));
    return rfKVRReplaceRows(child, true, [&] {
        return rfKVRReadRows(child, *stream, {.nested = rows.nested, .hasStatus = rows.hasStatus}) &&
               (!originals || rfKVRReadOriginalValues(child, *originals, RFBufferKind::primary));
    });
}

bool forEachStream(const RFStoredRows& rows, bool (*step)(const RFStoredRows&, RFReportGob&, int, const StreamNames&)) {
    if (!rows.nested)
        return true;
    const RFRowPass pass(*rows.instance.columns);
    bool isSound = true;
    for (RFReportGob* object : rows.instance.rowframe->nestedReports) {
        const StreamNames names(rows, *object);
        for (int row = 0; row < rows.buffer.rowCount(); ++row)
            isSound &= step(rows, *object, row, names);
    }
    return isSound;
}

} // namespace

void rfForEachNestedDefinition(RFInstance& parent, const RFStoredPart::ChildVisitor& visit) {
    const RFRowPass pass(*parent.columns);
    for (RFReportGob* object : parent.rowframe->nestedReports)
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
