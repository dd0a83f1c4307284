/*
 * Finds, row by row, which objects named in the sparse setting repeat what the row above shows, so
 * that they can be hidden. The constructor resolves the names once and keeps their order. For a
 * row, moveTo counts the repeating objects at the head of that list, and hides answers from this
 * count, so moveTo has to come first.
 */
#include "rf/engine/render/paint/items/repeated_values.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/characters.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// A number names a column, any other word an object.
const RFGob* findObject(const RFInstance& instance, std::u16string_view word) {
    if (word.empty() || !ShrIsDigit(word[0]))
        return instance.report->FindObjectByName(ShrLower(word));
    int number = 0;
    // At most six characters are read, so the number cannot overflow. Others than digits are
    // passed over: 12a3 gives 123.
    for (char16_t digit : word.substr(0, 6))
        number = ShrIsDigit(digit) ? number * 10 + (digit - u'0') : number;
    return instance.columns->isColumn(number) ? instance.columns->columns[size_t(number)].object : nullptr;
}

} // namespace

RFRepeatedValues::RFRepeatedValues(RFInstance& instance) : m_instance(instance) {
    std::u16string_view names = instance.report->settings.sparse;
    while (!names.empty())
        if (const RFGob* object = findObject(instance, ShrTakePiece(names, u'\t')))
            m_objects.push_back(object);
}

void RFRepeatedValues::moveTo(int row) {
    m_hidden = 0;
    if (m_objects.empty() || beginsAnew(row))
        return;
    // With A, B and C named and only B changed, the count stops at 1, and C is shown although it
    // repeats.
    while (m_hidden < m_objects.size() && repeats(*m_objects[m_hidden], row))
        ++m_hidden;
}

bool RFRepeatedValues::hides(const RFGob& object) const {
    const auto end = m_objects.begin() + std::ptrdiff_t(m_hidden);
    return std::find(m_objects.begin(), end, &object) != end;
}

// On paper, where a hidden value takes no room, the layout has decided which row is the first one on its page.
bool RFRepeatedValues::beginsAnew(int row) const {
    const bool isOnPaper = m_instance.units.isOnPaper();
    // Row 0 has no row above it. Leaving here also keeps row - 1 valid for the comparisons that
    // follow.
    if (row <= 0 || (!isOnPaper && row == m_instance.view.firstRow))
        return true;
    const RFDataBuffer& rows = m_instance.columns->primary;
    const RFRowLayout& layout = rows.layout(row);
    if (layout.groupBreak && layout.groupBreak->firstBeginning >= 0 &&
        m_instance.presentation != RFPresentation::crosstab)
        return true;
    return (isOnPaper || !m_instance.report->groups.empty()) && layout.page != rows.layout(row - 1).page;
}

bool RFRepeatedValues::repeats(const RFGob& object, int row) const {
    if (object.kind == RFObjectKind::column) {
        const int column = static_cast<const RFColumnGob&>(object).column;
        const RFValueView here = m_instance.columns->primary.item(row, column);
        const RFValueView above = m_instance.columns->primary.item(row - 1, column);
        // Two nulls count as a repeat, a null and a value do not. Only two real values are
        // compared.
        return here.isNull() == above.isNull() && (here.isNull() || rfCompareValues(here, above) == 0);
    }
    // Objects of other kinds count as repeating, so they do not end the run.
    if (object.kind != RFObjectKind::compute)
        return true;
    const auto& field = static_cast<const RFComputeGob&>(object);
    RFShownText here, above;
    return field.GetText(m_instance, row, here) == field.GetText(m_instance, row - 1, above);
}
