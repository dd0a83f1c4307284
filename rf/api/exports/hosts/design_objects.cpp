// Exported functions: the design record of each kind of object.
#include "rf/api/design/info_context.h"
#include "rf/api/design/records.h"
#include "rf/crosstab/crosstab_object.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/hosted/objects/custom.h"
#include "rf/hosted/objects/ole.h"

#include <cstring>

namespace {

// Fields that do not correspond to an attribute.
template <typename Record>
void complete(RFInfoState& state, RFGob& object, Record& record) {
    if constexpr (requires { record.database_name; }) {
        const RFColumnTable& table = *state.instance.columns;
        if (const int column = rfAttributeNumber(state.instance, object, u"id"); table.isColumn(column))
            record.database_name = state.keep(table.columns[size_t(column)].databaseName);
    }
    if constexpr (std::is_same_v<Record, RFInkPicInfo>)
        ++record.row_in_detail; // requests count from 0
}

void completeEditStyle(RFInfoState& state, RFColumnGob& column, RFColumnObjectInfo& record) {
    record.edit_flags = column.edit.number();
    record.focusrectangle = column.edit.has(RFEditOption::focusRectangle);
    if (const auto* edit = column.editAs<RFEditSettings>())
        record.edit_format_or_mask = state.keep(edit->format);
    if (const auto* list = column.editAs<RFDropDownSettings>())
        record.display_column_or_spin_range = state.keep(list->displayColumn);
    if (const auto* mask = column.editAs<RFEditMaskSettings>()) {
        record.display_column_or_spin_range = state.keep(mask->spinRange);
        record.edit_format_or_mask = state.keep(mask->mask);
    }
    record.inkedit_factoid = nullptr; // Describe returns "DEFAULT" instead
    if (const auto* ink = column.editAs<RFInkEditSettings>()) {
        record.inkedit_factoid = state.keep(ink->factoid);
        record.inkedit_flags = ink->flags.word();
        record.focusrectangle = ink->flags.has(RFInkEditFlag::focusRectangle);
    }
}

void complete(RFInfoState& state, RFGob& object, RFColumnObjectInfo& record) {
    auto& column = static_cast<RFColumnGob&>(object);
    completeEditStyle(state, column, record);
    record.edit_name = state.keep(column.editName);
    record.row_in_detail = column.rowInDetail + 1;
    record.limit = column.limit;
    record.id = column.column;
    record.tabsequence = column.tabSequence ? column.tabSequence : int16_t(10 * column.column);
    record.bitmapname = column.options.has(RFDataOption::isPicture);
    record.accelerator = column.accelerator;
    record.options = uint8_t(column.options.has(RFDataOption::criteriaRequired) << 7 |
                             column.options.has(RFDataOption::criteriaOverridesEdit) << 6 |
                             column.options.has(RFDataOption::crosstabRepeat) << 5 |
                             column.flags.has(RFObjectFlag::rightToLeft) << 4);
    if (const auto& ink = column.ink)
        record.ink_flags = uint16_t(ink->isAntialiased | ink->fitToCurve << 1 | ink->ignorePressure << 2);
    record.width_autosize = uint16_t(column.widthAutosizeMode);
}

void complete(RFInfoState&, RFGob& object, RFComputeInfo& record) {
    record.width_autosize = uint16_t(static_cast<RFDataGob&>(object).widthAutosizeMode);
}

void complete(RFInfoState&, RFGob& object, RFButtonInfo& record) {
    // The attribute may have an expression, too.
    record.is_enabled = static_cast<const RFButtonGob&>(object).isEnabledByDefault;
}

void complete(RFInfoState& state, RFGob& object, RFNestedReportInfo& record) {
    std::vector<const char16_t*> texts;
    for (const RFProperty& argument : rfAttributeProperties(object, u"nest_arguments"))
        texts.push_back(state.keep(argument));
    record.arguments = state.keepCounted(texts);
}

void complete(RFInfoState& state, RFGob& object, RFCrosstabInfo& record) {
    const auto& crosstab = static_cast<const RFCrosstabGob&>(object);
    if (!crosstab.sourceNames.empty()) {
        const std::vector<std::u16string> names = rfInstanceGetCrosstabDef(state.instance);
        record.source_names = names.empty() ? nullptr : rfNewHostList(names);
    }
    record.options =
        uint8_t((record.options & 0x3F) | crosstab.isOnly << 7 | state.report.settings.hasDynamicCrosstab << 6);
}

void complete(RFInfoState& state, RFGob& object, RFTableBlobInfo& record) {
    complete<RFTableBlobInfo>(state, object, record);
    record.filetype = int32_t(rfBlobSourceOf(object)->fileType);
}

void complete(RFInfoState& state, RFGob& object, RFOleInfo& record) {
    auto& ole = static_cast<RFOleGob&>(object);
    ole.takeDataOfLibrary(state.instance);
    record.data = ole.dataBlock.empty() ? nullptr : ole.dataBlock.data();
    record.ole_type = ole.typeCode;
    record.has_binary_index = ole.binaryIndex != 0;
}

void complete(RFInfoState& state, RFGob& object, RFWpfInfo& record) {
    const auto& control = static_cast<const RFWpfGob&>(object);
    const auto kept = [&](const std::u16string& text) { return text.empty() ? nullptr : state.keep(text); };
    complete<RFWpfInfo>(state, object, record);
    record.first_reserved_text = kept(control.reservedTexts[0]);
    record.second_reserved_text = kept(control.reservedTexts[1]);
}

template <typename Record>
void fill(RFInfoContext* context, const void* handle, RFObjectKind kind, Record* record) {
    if (!record)
        return ShrFail(kNoPlace);
    if (kind != RFObjectKind::crosstab)
        *record = {};
    rfWithInfo(context, [&](RFInfoState& state) {
        RFGob* object = state.findObject(handle);
        if (!object || object->kind != kind)
            return ShrFail(u"The report has no such object, or it is of another kind.");
        rfFillRecord(state, *object, *record);
        complete(state, *object, *record);
    });
}

} // namespace

void rfInfoBitmap(RFInfoContext* context, const void* object, RFBitmapInfo* info) {
    fill(context, object, RFObjectKind::bitmap, info);
}

void rfInfoColumn(RFInfoContext* context, const void* object, RFColumnObjectInfo* info) {
    fill(context, object, RFObjectKind::column, info);
}

void rfInfoCompute(RFInfoContext* context, const void* object, RFComputeInfo* info) {
    fill(context, object, RFObjectKind::compute, info);
}

void rfInfoOval(RFInfoContext* context, const void* object, RFShapeInfo* info) {
    fill(context, object, RFObjectKind::ellipse, info);
}

void rfInfoLine(RFInfoContext* context, const void* object, RFLineInfo* info) {
    fill(context, object, RFObjectKind::line, info);
}

void rfInfoRect(RFInfoContext* context, const void* object, RFShapeInfo* info) {
    fill(context, object, RFObjectKind::rectangle, info);
}

void rfInfoRoundRect(RFInfoContext* context, const void* object, RFRoundRectInfo* info) {
    fill(context, object, RFObjectKind::roundRectangle, info);
}

void rfInfoText(RFInfoContext* context, const void* object, RFTextInfo* info) {
    fill(context, object, RFObjectKind::text, info);
}

void rfInfoBlob(RFInfoContext* context, const void* object, RFTableBlobInfo* info) {
    fill(context, object, RFObjectKind::tableBlob, info);
}

void rfInfoGraph(RFInfoContext* context, const void* object, RFGraphInfo* info) {
    fill(context, object, RFObjectKind::graph, info);
}

void rfInfoCrosstab(RFInfoContext* context, const void* object, RFCrosstabInfo* info) {
    fill(context, object, RFObjectKind::crosstab, info);
}

void rfInfoReport(RFInfoContext* context, const void* object, RFNestedReportInfo* info) {
    fill(context, object, RFObjectKind::report, info);
}

void rfInfoOle(RFInfoContext* context, const void* object, RFOleInfo* info) {
    fill(context, object, RFObjectKind::ole, info);
}

void rfInfoButton(RFInfoContext* context, const void* object, RFButtonInfo* info) {
    fill(context, object, RFObjectKind::button, info);
}

void rfInfoGroupBox(RFInfoContext* context, const void* object, RFGroupBoxInfo* info) {
    fill(context, object, RFObjectKind::groupBox, info);
}

void rfInfoInkpic(RFInfoContext* context, const void* object, RFInkPicInfo* info) {
    fill(context, object, RFObjectKind::inkPicture, info);
}

void rfInfoWpf(RFInfoContext* context, const void* object, RFWpfInfo* info) {
    fill(context, object, RFObjectKind::custom, info);
}
