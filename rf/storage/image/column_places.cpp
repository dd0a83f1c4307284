// A column object and its edit style in an image. Images have no place for the input method of a column, nor for the
// ink of one that is no ink edit.
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_attributes.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/storage/image/places.h"

#include <bit>

namespace {

constexpr size_t kSettings = 168;
constexpr uint32_t kStyleBits = 0xFF;

void settings(RFImageRecord, RFDropDownListSettings&) {}
void settings(RFImageRecord, RFRadioButtonsSettings&) {}

void settings(RFImageRecord column, RFEditSettings& edit) {
    column.sharedPart(kSettings, 8, [&](RFImageRecord record) {
        record.expression(0, u"edit.format");
        record.int16(4, edit.focusRectangle);
    });
}

void settings(RFImageRecord column, RFRichEditSettings& edit) {
    column.sharedPart(kSettings, 2, [&](RFImageRecord record) { record.int16(0, edit.focusRectangle); });
}

void settings(RFImageRecord column, RFCheckBoxSettings& box) {
    column.sharedPart(kSettings, 16,
                      [&](RFImageRecord record) { record.texts(0, box.text, box.on, box.off, box.other); });
}

void settings(RFImageRecord column, RFDropDownSettings& list) {
    column.sharedPart(kSettings, 20, [&](RFImageRecord record) {
        record.texts(0, list.name, list.displayColumn, list.dataColumn);
        record.int16s(12, list.percentWidth, list.lines);
        record.require(list.lines >= 0);
    });
}

void settings(RFImageRecord column, RFEditMaskSettings& mask) {
    column.sharedPart(kSettings, 36, [&](RFImageRecord record) {
        RFCalendarColors& colors = mask.calendar;
        record.expression(0, u"editmask.mask");
        record.text(4, mask.spinRange);
        record.int16s(8, mask.focusRectangle, mask.spinIncrement);
        record.int32s(12, colors.text, colors.titleText, colors.trailingText, colors.background,
                      colors.titleBackground);
        record.bits16(32, {{0x1, &mask.isCalendarRight}});
    });
    if (column.isLoading() && mask.options.has(RFEditMaskOption::spin))
        mask.options.set(RFEditMaskOption::calendar, false);
}

void settings(RFImageRecord column, RFInkEditSettings& edit) {
    column.sharedPart(kSettings, 16, [&](RFImageRecord record) {
        record.text(0, edit.factoid);
        record.int32(4, edit.recognitionTimer);
        record.int16(8, edit.inkMode);
        record.int16s(12, edit.zoomFactor, edit.flags);
    });
}

void ink(RFImageRecord column, std::optional<RFInkSettings>& kept) {
    column.sharedPart(204, kept ? 20 : 0, [&](RFImageRecord record) {
        RFInkSettings& ink = kept ? *kept : kept.emplace();
        record.int32s(0, ink.color, ink.height, ink.width);
        record.int16s(12, ink.penTip, ink.transparency, ink.rasterOperation);
        record.bits16(18, {{0x1, &ink.isAntialiased}, {0x2, &ink.fitToCurve}, {0x4, &ink.ignorePressure}});
    });
}

// The style is one bit of the lowest byte; its options stand above.
void editStyle(RFImageRecord record, RFColumnGob& column) {
    uint32_t word = std::visit([](auto& edit) { return edit.options.word(); }, column.edit);
    word |= uint32_t(column.editStyle());
    record.int32(144, word);
    if (!record.require(std::has_single_bit(word & kStyleBits)))
        return;
    if (record.isLoading())
        column.edit = rfClearedEditSettings(RFEditStyle(word & kStyleBits));
    std::visit(
        [&](auto& edit) {
            edit.options = decltype(edit.options)::fromWord(word & ~kStyleBits);
            settings(record, edit);
        },
        column.edit);
    if (column.editStyle() == RFEditStyle::inkEdit)
        ink(record, column.ink);
}

} // namespace

void rfImageColumn(RFImageRecord record, RFColumnGob& column) {
    rfImageLettering(record, column);
    rfImageBox(record.at(104));
    record.expressions(120, {u"alignment", u"border", u"format", u"protect"});
    record.expressions(152, {u"html.valueishtml", u"html.appendedhtml"});
    rfImageAccessibility(record.at(192), column.accessibility);
    record.text(164, column.editName);
    rfImageHtmlLink(record.at(148), column.htmlLink);
    editStyle(record, column);
    record.int32(136, column.rowInDetail);
    record.int16s(140, column.column, column.tabSequence);
    record.int16(172, column.limit);
    record.int16(184, column.accelerator);
    record.int16s(188, column.options, column.widthAutosizeMode);

    const RFInstance& instance = record.instance();
    record.require(instance.columns->isColumn(column.column) && column.rowInDetail >= 0 &&
                   column.rowInDetail <= instance.rowsPerDetail && column.widthAutosizeMode >= 0 &&
                   column.widthAutosizeMode <= 3);
}
