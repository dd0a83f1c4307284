/*
 * Gives import and export the same words for buffers, types and columns, and finds the report
 * behind a drop-down column. The tables are indexed by the values of their enums, so they must
 * change together with those.
 */
#include "rf/json/format.h"
#include "platform/rows_by.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

std::u16string_view rfJsonBufferKey(RFBufferKind kind) {
    constexpr CVRowsBy<RFBufferKind, std::u16string_view> kKeys({u"primary-rows", u"delete-rows", u"filter-rows"});
    return kKeys[kind];
}

std::u16string_view rfJsonTypeName(RFValueType type) {
    // Two types share the name "string", so a name does not always lead back to one type.
    constexpr std::u16string_view kNames[] = {u"unknown", u"string",    u"number", u"datetime", u"date",
                                              u"time",    u"timestamp", u"blob",   u"string",   u"bool",
                                              u"decimal", u"real",      u"long",   u"ulong"};
    // A value outside the table, a negative one included, becomes "unknown".
    return kNames[size_t(type) < std::size(kNames) ? size_t(type) : 0];
}

std::u16string_view rfJsonColumnName(const RFColumnDef& column) {
    return column.name.empty() ? column.databaseName : column.name;
}

bool rfJsonServes(const RFInstance& instance) {
    // Relies on the order of the enum: all presentations from crosstab to richText are excluded.
    return instance.presentation < RFPresentation::crosstab || instance.presentation > RFPresentation::richText;
}

RFInstance* rfJsonChild(RFInstance& parent, std::u16string_view name) {
    // An object with this name goes first. The column table is asked only when there is none, and
    // its number 0 means no such column.
    const RFGob* object = parent.report->FindObjectByName(ShrLower(name));
    if (const int column = object ? 0 : parent.columns->numberOf(name))
        object = parent.columns->columns[size_t(column)].object;
    if (!object || object->kind != RFObjectKind::column)
        return nullptr;
    const RFDropDownReport* list = RFDropDownReport::of(parent, static_cast<const RFColumnGob&>(*object));
    // Has to come before the child is used.
    parent.stopIfEnded();
    return list ? &list->child() : nullptr;
}
