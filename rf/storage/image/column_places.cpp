// A column object and its edit style in an image. Images have no place for the input method of a column, nor for the
// ink of one that is no ink edit.
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_attributes.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/storage/image/places.h"

namespace {

// The edit styles share this offset in the column's record and differ in the layout found there,
// so the style must be known before the settings are read.
constexpr size_t kSettings = 168;

// The option is a flag within a set and goes through a local variable: saving writes the flag out,
// loading sets it from the record. Setting it again while saving changes nothing.
void focusRectangle(RFImageRecord record, size_t offset, RFColumnEdit& edit) {
    bool isOn = edit.has(RFEditOption::focusRectangle);
    record.int16(offset, isOn);
    edit.options.set(RFEditOption::focusRectangle, isOn);
}

// Edit styles without settings of their own are stored as options only.
template <typename Settings>
requires std::is_empty_v<Settings>
void settings(RFImageRecord, RFColumnEdit&, Settings&) {}

// The format is addressed by its attribute name, so the settings object itself is not needed here.
void settings(RFImageRecord column, RFColumnEdit& edit, RFEditSettings&) {
    column.sharedPart(kSettings, 8, [&](RFImageRecord record) {
        record.expression(0, u"edit.format");
        focusRectangle(record, 4, edit);
    });
}

void settings(RFImageRecord column, RFColumnEdit& edit, RFRichEditSettings&) {
    column.sharedPart(kSettings, 2, [&](RFImageRecord record) { focusRectangle(record, 0, edit); });
}

void settings(RFImageRecord column, RFColumnEdit&, RFCheckBoxSettings& box) {
    column.sharedPart(kSettings, 16,
                      [&](RFImageRecord record) { record.texts(0, box.text, box.on, box.off, box.other); });
}

void settings(RFImageRecord column, RFColumnEdit&, RFDropDownSettings& list) {
    column.sharedPart(kSettings, 20, [&](RFImageRecord record) {
        record.texts(0, list.name, list.displayColumn, list.dataColumn);
        record.int16s(12, list.percentWidth, list.lines);
        // A negative line count makes the record invalid, while the width is taken as it is.
        record.require(list.lines >= 0);
    });
}

// The five colors take four bytes each from offset 12, so they end at 32, where the flag word
// begins.
void settings(RFImageRecord column, RFColumnEdit& edit, RFEditMaskSettings& mask) {
    column.sharedPart(kSettings, 36, [&](RFImageRecord record) {
        RFCalendarColors& colors = mask.calendar;
        record.expression(0, u"editmask.mask");
        record.text(4, mask.spinRange);
        focusRectangle(record, 8, edit);
        record.int16(10, mask.spinIncrement);
        record.int32s(12, colors.text, colors.titleText, colors.trailingText, colors.background,
                      colors.titleBackground);
        record.bits16(32, {{0x1, &mask.isCalendarRight}});
    });
    // Spin wins when an image sets both options. They came with the style number, which editStyle
    // has applied by now.
    if (column.isLoading() && edit.has(RFEditOption::spin))
        edit.options.set(RFEditOption::calendar, false);
}

void settings(RFImageRecord column, RFColumnEdit&, RFInkEditSettings& edit) {
    column.sharedPart(kSettings, 16, [&](RFImageRecord record) {
        record.text(0, edit.factoid);
        record.int32(4, edit.recognitionTimer);
        record.int16(8, edit.inkMode);
        // These two values start at 12 and not at 10: the two bytes after the ink mode stay
        // unused.
        record.int16s(12, edit.zoomFactor, edit.flags);
    });
}

// Without kept settings the size passed is 0, so a column that has no ink has none to save. On
// loading, the settings come into being only when the callback runs.
void ink(RFImageRecord column, std::optional<RFInkSettings>& kept) {
    column.sharedPart(204, kept ? 20 : 0, [&](RFImageRecord record) {
        RFInkSettings& ink = kept ? *kept : kept.emplace();
        record.int32s(0, ink.color, ink.height, ink.width);
        record.int16s(12, ink.penTip, ink.transparency, ink.rasterOperation);
        record.bits16(18, {{0x1, &ink.isAntialiased}, {0x2, &ink.fitToCurve}, {0x4, &ink.ignorePressure}});
    });
}

// The style number has to be handled first, since it decides which settings overload reads the
// shared part.
void editStyle(RFImageRecord record, RFColumnGob& column) {
    uint32_t number = column.edit.number();
    record.int32(144, number);
    std::optional<RFColumnEdit> edit = RFColumnEdit::ofNumber(number);
    if (!record.require(edit.has_value()))
        return;
    // Only loading replaces the edit. The number cannot carry texts such as a list's name, so
    // doing this while saving would lose the settings that are about to be written.
    if (record.isLoading())
        column.edit = std::move(*edit);
    // The overload follows from the type held in the variant. The template accepts empty types
    // only, so a new style with settings does not compile until it has an overload of its own.
    std::visit([&](auto& own) { settings(record, column.edit, own); }, column.edit.settings);
    if (column.edit.style() == RFEditStyle::inkEdit)
        ink(record, column.ink);
}

} // namespace

// One function serves both directions, so an offset changed here changes for reading and writing
// alike.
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
    // The checks come last because they need the loaded values. The row may equal rowsPerDetail:
    // with 2 rows per detail, 0 to 2 pass and 3 fails.
    record.require(instance.columns->isColumn(column.column) && column.rowInDetail >= 0 &&
                   column.rowInDetail <= instance.rowsPerDetail && column.widthAutosizeMode >= 0 &&
                   column.widthAutosizeMode <= 3);
}
