#include "rf/engine/objects/columns/column_text.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/long_text.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <cstring>

namespace {

bool isGeneral(std::u16string_view format) {
    return format.empty() || ShrEqualsIgnoringCase(format, u"[general]");
}

// Fills the places of a mask with the characters of a text: # takes a digit, a a letter or digit, x anything, ! and ^
// anything in upper and in lower case. Everything else stands as it is, and so does a text that has more characters.
void rfApplyTextMask(std::u16string_view mask, std::u16string& text) {
    std::u16string shown;
    size_t next = 0;
    for (char16_t place : mask) {
        const bool isPlace = std::u16string_view(u"#ax!^").find(place) != std::u16string_view::npos;
        if (!isPlace) {
            shown += place;
        } else if (next < text.size()) {
            const char16_t character = text[next++];
            shown += place == u'!' ? ShrUpperLocale(character) : place == u'^' ? ShrLowerLocale(character) : character;
        } else {
            shown += u' ';
        }
    }
    if (text.find_first_not_of(u' ', next) == text.npos)
        text = std::move(shown);
}

// A mask shows numbers and dates as a display format of the same text does.
uint32_t formatWithMask(RFInstance& instance, int row, const RFColumnEdit& edit, std::u16string_view format,
                        const RFValueView& item, std::u16string& text) {
    const RFProperty& ownMask = edit.as<RFEditMaskSettings>()->mask;
    if (!ownMask || (edit.has(RFEditOption::useFormat) && !isGeneral(format)))
        return instance.formats.format(format, item, text);
    const std::u16string mask(rfInstanceEvalStringProperty(instance, row, ownMask));
    if (!rfIsText(item.type))
        return instance.formats.format(mask, item, text);
    instance.formats.format(u"", item, text);
    if (!text.empty())
        rfApplyTextMask(mask, text);
    return 0;
}

// The entry of the code table for an item: by its text in the display format, or by its plain value.
int findEntry(RFInstance& instance, const RFColumnGob& column, const RFValueView& item, std::u16string_view shown) {
    const RFCodeTable& table = column.codeTable(instance);
    if (item.isNull())
        return table.findValue(kNullCode);
    const int found = table.findValue(shown);
    return found >= 0 ? found : rfFindCode(instance, column, rfInstanceValueDataText(instance, item));
}

// A criterion as it was typed, or the word that was picked for it. In the row that sorts, a column that does not sort
// looks empty.
std::u16string criterionText(RFInstance& instance, const RFColumnGob& column, int row, const RFValueView& cell) {
    if (cell.isNull() || !rfIsText(cell.type) || (rfIsQuerySortRow(instance, row) && cell.text.starts_with(u'(')))
        return {};
    return rfWordForCode(instance, column, row, cell.text).value_or(std::u16string(cell.text));
}

} // namespace

const RFCodeTable& RFColumnGob::codeTable(const RFInstance& instance) const {
    const std::u16string& values = instance.columns->columns[size_t(column)].values;
    // Asked for each row and entry, of thousands: all of the text is compared, but at once.
    if (!m_codeTable || m_codeTable->text.size() != values.size() ||
        std::memcmp(m_codeTable->text.data(), values.data(), values.size() * sizeof(char16_t)) != 0)
        m_codeTable = std::make_shared<RFCodeTable>(values);
    return *m_codeTable;
}

std::u16string_view RFColumnGob::GetText(RFInstance& instance, int row, RFShownText& buffer) const {
    const int itemRow = row + rowInDetail;
    const RFValueView item = instance.columns->primary.item(itemRow, column);
    if (!instance.isQueryMode)
        return rfShownValue(instance, *this, itemRow, item, buffer);
    buffer.formatColor = 0;
    return buffer.text = criterionText(instance, *this, itemRow, item);
}

std::u16string_view rfShownValue(RFInstance& instance, const RFColumnGob& column, int row, const RFValueView& item,
                                 RFShownText& buffer) {
    const RFColumnEdit& edit = column.edit;
    const std::u16string_view pattern = rfInstanceEvalStringProperty(instance, row, column.format);
    if (rfShowsLongTextAsItIs(column, pattern, item)) {
        buffer.formatColor = 0;
        return item.text;
    }
    if (edit.control().hasMask)
        buffer.formatColor = formatWithMask(instance, row, edit, pattern, item, buffer.text);
    else
        buffer.formatColor = instance.formats.format(pattern, item, buffer.text);

    RFDropDownReport* const words = RFDropDownReport::of(instance, column);
    if (const int entry = words ? words->findData(item) : -1; entry >= 0) {
        const RFDropDownReport::Entry& found = words->entries()[size_t(entry)];
        // The format is one for the column's own type.
        if (found.displayValue.type() == item.type && !found.displayValue.isNull())
            buffer.formatColor = instance.formats.format(pattern, found.displayValue, buffer.text);
        else
            buffer = {found.display};
    } else if (edit.control().isList || edit.has(RFEditOption::codeTable)) {
        if (const int entry = findEntry(instance, column, item, buffer.text); entry >= 0)
            buffer.text = column.codeTable(instance).entries[size_t(entry)].display;
    }
    if (edit.has(RFEditOption::password))
        buffer.text.assign(buffer.text.size(), u'*');
    return buffer.text;
}

RFShownItems::RFShownItems(RFInstance& instance, const RFColumnGob& column) : m_instance(instance), m_column(column) {
    const RFColumnEdit& edit = column.edit;
    const RFEditControl& control = edit.control();
    const bool isConstant = !column.format || column.format->isConstant();
    if (isConstant && !instance.isQueryMode && !control.hasMask && !control.isList && !control.listsReport &&
        !edit.options.hasAny({RFEditOption::codeTable, RFEditOption::password}))
        m_format = instance.formats.find(rfInstanceEvalStringProperty(instance, kFirstRow, column.format),
                                         instance.columns->columns[size_t(column.column)].type);
}

std::u16string_view RFShownItems::text(int row, RFShownText& buffer) const {
    const RFValueView item = m_instance.columns->primary.item(row + m_column.rowInDetail, m_column.column);
    if (!m_format || rfShowsLongTextAsItIs(m_column, {}, item))
        return m_column.GetText(m_instance, row, buffer);
    buffer.formatColor = m_format->format(item, buffer.text);
    return buffer.text;
}

bool rfIsNumberAlone(RFInstance& instance, const RFColumnGob& column, int row) {
    const RFColumnEdit& edit = column.edit;
    if (instance.isQueryMode || !rfIsNumeric(instance.columns->columns[size_t(column.column)].type) ||
        edit.control().form != RFEditForm::field || edit.has(RFEditOption::codeTable) ||
        instance.formats.region().thousandsSeparator == u' ' || RFDropDownReport::of(instance, column))
        return false;
    const std::u16string_view format = rfInstanceEvalStringProperty(instance, row, column.format);
    // "#" shows nothing of a zero.
    return isGeneral(format) || (format.find_first_not_of(u"#0,.") == format.npos && format.find(u'0') != format.npos);
}

std::u16string rfWithBlanksForTabs(std::u16string_view text) {
    std::u16string result;
    for (char16_t c : text)
        result.append(c == u'\t' ? 4 : 1, c == u'\t' ? u' ' : c);
    return result;
}
