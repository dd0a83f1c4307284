/*
 * Spares the measuring of rows whose height follows from which of their texts are empty. The
 * constructor decides once whether the detail band qualifies and collects its growing texts. For a
 * row, heightOf then writes one character per text into m_extents and looks that key up among the
 * known heights. When it finds nothing, the caller measures the row and hands the result to
 * noteHeight, which files it under the key still held in m_extents, so no other row may be asked
 * for in between.
 */
#include "rf/engine/render/layout/alike_rows.h"

#include "platform/draw/text/lines.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_text.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/object_font.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/characters.h"

#include <algorithm>

namespace {

bool dependsOnDetailAlone(const RFInstance& instance) {
    const RFRowframe& report = *instance.report;
    // hasRowProperties has to be false because addIfItGrows reads visibility, font and width for
    // kFirstRow alone, and they then serve for each row.
    return instance.units.isOnPaper() && report.detail->heightAutosize && !rfIsLetterBand(*report.detail) &&
           instance.rowsPerDetail == 1 && !instance.isNestedChild && report.nestedReports.empty() &&
           !instance.isQueryMode && !instance.hasRowProperties && !report.settings.replacesTabWithSpace &&
           report.settings.sparse.empty();
}

// Numbers are never wrapped, and neither are dates that have no blanks and no letters.
bool showsDigitsAlone(RFInstance& instance, const RFColumnGob& column) {
    if (rfIsNumberAlone(instance, column, kFirstRow))
        return true;
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    if (!rfIsDateTime(type) || column.edit.control().form != RFEditForm::field ||
        column.edit.has(RFEditOption::codeTable) || RFDropDownReport::of(instance, column))
        return false;
    // Day, month, hour, minute and second all have two digits in this sample. Shown as 30.11.1999
    // it passes the test below; 30 Nov 1999 fails by its blanks and letters, and such a column
    // goes through the line breaker.
    const RFDateTime anyMoment = RFDateTime::dateTime(1999, 11, 30, 23, 59, 59);
    RFValueView value(type);
    value.null = false;
    value.dateTime = type == RFValueType::date ? anyMoment.dateOnly() : anyMoment;
    RFShownText buffer;
    const std::u16string_view shown = rfShownValue(instance, column, kFirstRow, value, buffer);
    return !shown.empty() &&
           std::ranges::all_of(shown, [](char16_t c) { return c > u' ' && c <= u'~' && !ShrIsLetter(c); });
}

} // namespace

// m_areTextsAll gets its value while m_texts is being filled, so m_texts must stay declared before
// it. The search stops at the first object that does not fit; the list is then incomplete, but
// heightOf returns before reading it.
RFAlikeRows::RFAlikeRows(RFInstance& instance)
    : m_instance(instance),
      m_areTextsAll(dependsOnDetailAlone(instance) &&
                    std::ranges::all_of(instance.report->detail->objects,
                                        [this](const auto& object) { return addIfItGrows(*object); })) {}

// False when the height of a row depends on the object in another way than by its text.
bool RFAlikeRows::addIfItGrows(const RFGob& object) {
    using enum RFObjectFlag;
    if (object.flags.hasAny({slideUpAllAbove, slideUpDirectlyAbove}))
        return false;
    // Accepted without an entry in m_texts: its text cannot change the height.
    if (!object.flags.has(heightAutosize) || !rfIsVisible(m_instance, object, kFirstRow))
        return true;
    if (object.kind != RFObjectKind::column || rfShowsRichText(m_instance, object))
        return false;
    const auto& column = static_cast<const RFColumnGob&>(object);
    const CVFont& font = column.fontAt(m_instance, kFirstRow);
    const int32_t width = column.GetWidth(m_instance, kFirstRow);
    if (font.spec().escapement != 0 || width < font.metrics().averageCharWidth ||
        rfLineBreaksOfWindow(m_instance, kFirstRow, column.font))
        return false;
    m_texts.push_back({&column, RFShownItems(m_instance, column), font, width, showsDigitsAlone(m_instance, column)});
    return true;
}

std::optional<int32_t> RFAlikeRows::heightOf(int row) {
    m_extents.clear();
    if (!m_areTextsAll)
        return std::nullopt;
    for (const Text& text : m_texts) {
        const Extent extent = extentOf(text, row);
        if (extent == Extent::unknown) {
            m_extents.clear();
            return std::nullopt;
        }
        // Of three texts with the second one empty, the key is the characters 1, 0, 1.
        m_extents += char(extent);
    }
    const auto known = m_heights.find(m_extents);
    return known == m_heights.end() ? std::nullopt : std::optional(known->second);
}

void RFAlikeRows::noteHeight(int32_t height) {
    // The key is empty after heightOf gave up on a row, whose height then must not stand for
    // others.
    if (!m_extents.empty())
        m_heights.emplace(m_extents, height);
}

RFAlikeRows::Extent RFAlikeRows::extentOf(const Text& text, int row) const {
    const RFValueView item = m_instance.columns->primary.item(row, text.column->column);
    if (text.isOfDigits)
        return item.isNull() ? Extent::none : Extent::oneLine;
    thread_local RFShownText buffer;
    const std::u16string_view shown = text.items.text(row, buffer);
    // A value that is neither null nor text but shows as blanks is left to measuring.
    if (shown.find_first_not_of(u' ') == shown.npos)
        return item.isNull() || rfIsText(item.type) ? Extent::none : Extent::unknown;
    const CVLineBreaker lines(text.font, {CVTextBit::wordBreak, CVTextBit::noPrefix}, nullptr);
    return lines.staysOnOneLine(shown, text.width) ? Extent::oneLine : Extent::unknown;
}
