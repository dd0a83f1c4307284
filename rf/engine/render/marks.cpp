/*
 * Finds out whether an object in a row is marked, and lets watch() hand out references that share
 * one pointer per object, so that forget() can turn them all null at once.
 */
#include "rf/engine/render/marks.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/objects/gob.h"

bool RFObjectInRow::is(const RFGob* other, int otherRow) const {
    if (!other || other != object.get())
        return false;
    const RFBandKind band = other->band->kind;
    return row == otherRow ||
           (band != RFBandKind::detail && band != RFBandKind::groupHeader && band != RFBandKind::groupTrailer);
}

RFObjectRef RFMarks::watch(const RFGob* object) {
    if (!object)
        return {};
    RFObjectRef& ref = m_watched[object];
    if (!ref.m_object)
        ref.m_object = std::make_shared<RFGob*>(const_cast<RFGob*>(object));
    return ref;
}

// Must run before the object's memory is used again. Taking the entry out of the map gives a later
// object at the same address a pointer of its own.
void RFMarks::forget(const RFGob& object) {
    if (const auto watched = m_watched.extract(&object))
        *watched.mapped().m_object = nullptr;
}

bool RFMarks::isSelected(const RFGob& object, int row) const {
    return std::ranges::any_of(cells, [&](const RFCellRange& range) {
        return row >= range.firstRow() && row <= range.lastRow() &&
               std::ranges::find(range.objects, &object, &RFObjectRef::get) != range.objects.end();
    });
}
