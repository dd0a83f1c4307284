#include "rf/engine/objects/blob_source.h"

#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

// The criteria of query mode are texts in every column.
bool holdsBlobs(const RFColumnTable& table, int column) {
    const std::vector<RFValueType>& types = table.rows().columns();
    return size_t(column) < types.size() && rfIsBlob(types[size_t(column)]);
}

} // namespace

const RFBlobSource* rfBlobSourceOf(const RFGob& object) {
    const bool mayBeOne = object.kind == RFObjectKind::tableBlob || object.kind == RFObjectKind::inkPicture;
    return mayBeOne ? dynamic_cast<const RFBlobSource*>(&object) : nullptr;
}

std::vector<const RFGob*> rfBlobObjects(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    std::vector<const RFGob*> objects;
    const auto columnOf = [](const RFGob* object) { return rfBlobSourceOf(*object)->column; };
    report.forEachObject([&](RFGob& object) {
        const RFBlobSource* source = rfBlobSourceOf(object);
        if (source && table.isColumn(source->column) && table.columns[size_t(source->column)].isBlob() &&
            std::ranges::count(objects, source->column, columnOf) == 0)
            objects.push_back(&object);
    });
    return objects;
}

const RFGob* rfBlobObjectOf(const RFRowframe& report, int column) {
    for (const RFGob* object : rfBlobObjects(report))
        if (rfBlobSourceOf(*object)->column == column)
            return object;
    return nullptr;
}

void rfBlobChanged(RFInstance& instance, int row, int column) {
    for (const RFColumnTable* shown : instance.columns->rows().reports()) {
        shown->instance.isLayoutStale |= shown->instance.report->detail->heightAutosize;
        shown->instance.display->invalidateAll();
    }
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged, row, column});
}

RFBlobCell* rfBlobCellOf(const RFInstance& instance, const RFBlobSource& source, int row) {
    const RFColumnTable& table = *instance.columns;
    const bool isThere = table.primary.isRow(row) && holdsBlobs(table, source.column);
    return isThere ? rfBlobCell(table.primary.row(row).item(source.column)) : nullptr;
}

int rfRowOfBlob(const RFGob& object, int firstRow) {
    return firstRow + (object.labelOriginal ? object.slideGroup - 1 : rfBlobSourceOf(object)->rowInDetail);
}
