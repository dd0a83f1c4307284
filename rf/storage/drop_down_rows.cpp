/*
 * Saves and loads the rows of a report's drop-down lists as streams beside the report's own rows.
 * Writing and reading both start from dropDownsOf, which walks the column objects and derives a
 * stream name for each list. Nothing else ties a stream to its list, so a change to that
 * derivation leaves rows that were saved before unfound, and the load fails.
 */
#include "rf/storage/drop_down_rows.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/nested_rows.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"

namespace {

// Refers to the child report without owning it, so an entry must not outlive that report.
struct DropDown {
    std::u16string name, stream;
    RFInstance& child;

    // A list may have lists of its own, whose streams would get the names of its parent's.
    std::u16string ownStorage() const { return stream + u"_stg"; }
};

std::vector<DropDown> dropDownsOf(RFInstance& instance) {
    const std::vector<int> columns = rfKVRStoredColumns(*instance.columns);
    // The lists of nested reports lie beside their owner's, one for each row of the parents.
    const std::u16string rows = rfNestedQualifyNameByRow(instance), objects = rfNestedQualifyName(instance);
    // With an empty row text, the third stored column in row 1 of the detail gets "dataddrf_0_3_1"
    // followed by the ending. A row text with two underscores turns the 0 into 2.
    const std::u16string beginning = u"dataddrf_" + ShrIntegerText(std::ranges::count(rows, u'_')) + u"_";
    const bool isFirstObject = objects.find_first_not_of(u"_1") == objects.npos;
    const std::u16string ending = rows + (isFirstObject ? u"" : objects) + rfNestedQualifyNameByBand(instance);
    std::vector<DropDown> found;
    instance.report->forEachObject([&](RFGob& object) {
        // The kind is tested first because the cast below is valid for column objects only.
        if (object.kind != RFObjectKind::column || object.flags.has(RFObjectFlag::labelCopy))
            return;
        const auto& column = static_cast<const RFColumnGob&>(object);
        const RFDropDownReport* report = RFDropDownReport::of(instance, column);
        if (!report)
            return;
        // The column's number in the written definition.
        const auto number = std::ranges::find(columns, column.column) - columns.begin() + 1;
        found.push_back({column.editAs<RFDropDownSettings>()->name,
                         beginning + ShrIntegerText(number) + u"_" + ShrIntegerText(column.rowInDetail) + ending,
                         report->child()});
    });
    return found;
}

} // namespace

// The lists are collected before the first visit, so a visitor never runs inside the walk over the
// objects.
void rfForEachDropDownChild(RFInstance& instance, const RFStoredPart::ChildVisitor& visit) {
    for (const DropDown& list : dropDownsOf(instance))
        if (!list.child.hasEnded())
            visit(list.name, list.child);
}

bool rfKVRWriteDropDownData(const RFStoredRows& rows) {
    // The lists hang on the report and not on a buffer, so they go with the primary one and other
    // buffers succeed without writing.
    if (rows.buffer.GetKind() != RFBufferKind::primary)
        return true;
    for (const DropDown& list : dropDownsOf(rows.instance)) {
        if (list.child.hasEnded())
            continue;
        const auto own = std::make_shared<ShrStorage>();
        auto stream = rfKVRWriteDataStream(list.child, {.nested = own});
        if (!stream)
            return false;
        rows.nested->createStream(list.stream, std::move(*stream));
        // Without this storage the reader passes on no nested storage, which rfKVRReadDropDownData
        // accepts as nothing to load.
        if (own->streams().size() > 0)
            own->copyTo(rows.nested->createStorage(list.ownStorage()));
    }
    return true;
}

// A list that shows the rows of another report keeps them.
bool rfKVRReadDropDownData(const RFStoredRows& rows) {
    if (rows.buffer.GetKind() != RFBufferKind::primary || !rows.nested)
        return true;
    for (const DropDown& list : dropDownsOf(rows.instance)) {
        if (list.child.hasEnded() || !list.child.columns->ownsRows())
            continue;
        // A missing stream fails the load, while an empty one is passed over. The full state
        // relies on this when dropLists clears the bytes but keeps the streams.
        const auto stream = rows.nested->findStream(list.stream);
        if (stream && stream->bytes.empty()) // an empty stream means that the list retrieves its rows itself
            continue;
        const auto read = [&] {
            return rfKVRReadRows(list.child, stream->bytes, {.nested = rows.nested->findStorage(list.ownStorage())});
        };
        // The stream is tested first because read dereferences it. On failure, lists handled
        // earlier keep their new rows.
        if (!stream || !rfKVRReplaceRows(list.child, true, read))
            return false;
        rows.instance.stopIfEnded();
    }
    return true;
}
