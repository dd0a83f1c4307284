/*
 * Turns the value of a check box or radio button column into choices that can be drawn and
 * clicked, and a click back into a value. rfLayOutChoices computes places and states, rfChoiceAt
 * finds the index under a point, and rfValueAfterChoice takes that index. For radio buttons the
 * index is also the position in the code table, so the layout must keep the table's order. For a
 * check box the index is ignored, and the current item alone decides what comes next.
 */
#include "rf/engine/render/paint/items/choice_item.h"

#include "platform/draw/text/text.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

constexpr int kBoxSize = 13; // size of the system's boxes

struct Style {
    bool isScaled, isThreeD, hasTextLeft;
};

// Text stands left of the box if the edit style asks for it, or if the column starts at the right.
Style styleOf(const RFInstance& instance, const RFColumnGob& column) {
    return {column.edit.has(RFEditOption::scale), column.edit.has(RFEditOption::threeD),
            column.edit.has(RFEditOption::leftText) || rfStartsAtRight(instance, column)};
}

int lineHeight(const CVFont& font) {
    return font.metrics().height + font.metrics().externalLeading;
}

// On paper, radio buttons are plain whatever their style, while check boxes keep their look. The
// 3D option wins over scaling.
RFChoiceLook lookOf(const RFInstance& instance, const RFColumnGob& column) {
    const Style style = styleOf(instance, column);
    if (instance.units.isOnPaper() && column.edit.control().hasButtons)
        return RFChoiceLook::plain;
    if (style.isThreeD)
        return RFChoiceLook::threeD;
    return style.isScaled ? RFChoiceLook::plain : RFChoiceLook::flat;
}

// A plain box grows with the font's line, while the others follow only the zoom.
int boxSize(RFInstance& instance, const RFColumnGob& column, int row) {
    if (lookOf(instance, column) == RFChoiceLook::plain)
        return lineHeight(column.fontAt(instance, row));
    return rfZoomedMetric(instance, {kBoxSize, kBoxSize}).width;
}

// In a search, a null and an empty text both mean that nothing is asked for.
bool isEmptyCriterion(const RFInstance& instance, const RFColumnGob& column, int row) {
    const RFValueView item = instance.columns->primary.item(row, column.column);
    return instance.isQueryMode && (item.isNull() || item.text.empty());
}

// A null item is neither yes nor no: a search for either does not find it, and in a new row the database may fill in a
// default.
bool isUndecided(const RFInstance& instance, const RFColumnGob& column, int row) {
    // The row is checked before its item is read.
    const RFDataBuffer& rows = instance.columns->primary;
    return rfFormHabits(instance).emptyBoxesAreUndecided() && !instance.units.isOnPaper() && rows.isRow(row) &&
           rows.item(row, column.column).isNull();
}

// The maximum keeps a box that is higher than its cell at the top edge, so that it sticks out only
// below.
int middleOf(const CVRect& rect, int height) {
    return std::max(rect.top, rect.top + (rect.height() - height) / 2);
}

// The column's edit style must be a check box, since its settings are used without a test. The box
// and its label are aligned as one block.
RFChoice layOutCheckBox(RFInstance& instance, const RFColumnGob& column, int row, const CVRect& rect) {
    const RFCheckBoxSettings& settings = *column.editAs<RFCheckBoxSettings>();
    const int size = boxSize(instance, column, row);
    const int gap = size / 2;
    RFChoice choice{.label = settings.text, .cell = rect, .look = lookOf(instance, column)};
    const int width = cvMeasureText(choice.label, 0, column.fontAt(instance, row), CVTextBit::singleLine).width;
    // A box of 13 with a gap of 6 and a label 40 wide makes 59. Centred in 0 to 100, the block
    // starts at 20.
    const int whole = choice.label.empty() ? size : size + gap + width;
    const bool isCentered = rfInstanceEvalInteger(instance, row, column.alignment) == RFAlignment::center;
    const bool hasTextLeft = styleOf(instance, column).hasTextLeft;

    int left = rect.left;
    if (isCentered)
        left = std::max(rect.left, (rect.left + rect.right - whole) / 2);
    else if (hasTextLeft)
        // Leaves a pixel for the grid line.
        left = std::max(rect.left, rect.right - whole - rfIsGrid(instance.presentation));
    // With the text on the left, the box ends the block: in the example it starts at 20 + 59 - 13
    // = 66, and the label gets 20 to 60.
    const int boxLeft = hasTextLeft ? std::max(rect.left, left + whole - size) : left;
    choice.box = CVRect::at(boxLeft, middleOf(rect, size), size, size);
    choice.labelRect = hasTextLeft ? CVRect{isCentered ? left : rect.left, rect.top, boxLeft - gap, rect.bottom}
                                   : CVRect{boxLeft + size + gap, rect.top, rect.right, rect.bottom};
    return choice;
}

// Fills the cells column by column. Fewer than two entries, a limit below 1, or a cell without
// width or height gives no buttons at all.
std::vector<RFChoice> layOutRadioButtons(RFInstance& instance, const RFColumnGob& column, int row, const CVRect& rect) {
    const std::vector<RFCodeTableEntry>& entries = column.codeTable(instance).entries;
    if (entries.size() < 2 || column.limit < 1)
        return {};
    const int count = int(entries.size());
    const int across = column.limit;
    // Rounds up: 5 entries in 2 columns need 3 rows. Entry 3 then tops the second column, and the
    // sixth cell stays empty and hits nothing.
    const int down = (count + across - 1) / across;
    // The division drops a remainder: a width of 101 in 2 columns gives 50 each. The last column's
    // cell is widened below to cover the missing pixel.
    const int width = rect.width() / across, height = rect.height() / down;
    if (width <= 0 || height <= 0)
        return {};

    const int size = boxSize(instance, column, row), line = lineHeight(column.fontAt(instance, row));
    const int inset = rfZoomedMetric(instance, {3, 3}).width;
    const bool hasTextLeft = styleOf(instance, column).hasTextLeft;
    std::vector<RFChoice> choices;
    for (int i = 0; i < count; ++i) {
        RFChoice choice{.label = entries[size_t(i)].display, .look = lookOf(instance, column)};
        choice.cell = CVRect::at(rect.left + i / down * width, rect.top + i % down * height, width, height);
        const int top = std::max(rect.top, choice.cell.top + (height - line) / 2);
        // The line is centred in its cell, but must not reach out of the whole item.
        const CVRect lineRect{choice.cell.left, top, choice.cell.right, std::min(rect.bottom, top + line)};
        // The box and half its size as a gap are reserved at the side away from the text. The
        // label gets the rest of the line.
        const int left = hasTextLeft ? std::max(lineRect.left, lineRect.right - size - size / 2) : lineRect.left;
        choice.box = CVRect::at(left + inset, top + (lineRect.height() - size) / 2, size, size);
        choice.labelRect = lineRect;
        if (hasTextLeft)
            choice.labelRect.right = left;
        else
            choice.labelRect.left += size + size / 2;
        // The last button in a row or column gets the remaining pixels.
        if (i / down == across - 1)
            choice.cell.right = rect.right;
        if (i % down == down - 1)
            choice.cell.bottom = rect.bottom;
        choices.push_back(std::move(choice));
    }
    return choices;
}

} // namespace

// The order decides. An empty criterion comes first, so that no code can claim it. Then the codes
// are compared, and only an item that none of them matches can be undecided because it is null.
RFChoiceState rfCheckBoxState(const RFInstance& instance, const RFColumnGob& column, int row) {
    const RFCheckBoxSettings& box = *column.editAs<RFCheckBoxSettings>();
    const auto holds = [&](const std::u16string& code) { return rfItemHolds(instance, column, row, code); };
    if (isEmptyCriterion(instance, column, row))
        return RFChoiceState::undecided;
    if (holds(box.on))
        return RFChoiceState::chosen;
    if (holds(box.off))
        return RFChoiceState::open;
    if (!box.other.empty() && holds(box.other))
        return RFChoiceState::other;
    if (isUndecided(instance, column, row))
        return RFChoiceState::undecided;
    // What matches no code counts as chosen if the box has no code for off, and as open otherwise.
    return box.off.empty() ? RFChoiceState::chosen : RFChoiceState::open;
}

// Outside of a search, a null becomes the null code, so that it can be compared with an edit
// style's codes like any other text.
std::u16string rfChoiceItemText(RFInstance& instance, const RFColumnGob& column, int row) {
    const RFValueView item = instance.columns->primary.item(row, column.column);
    if (item.isNull())
        return instance.isQueryMode ? std::u16string() : std::u16string(kNullCode);
    std::u16string text;
    instance.formats.format(u"", item, text);
    return text;
}

// In a search, a column may be shown as a plain edit instead, and then it has no choices.
bool rfIsChoiceItem(const RFInstance& instance, const RFColumnGob& column, int row) {
    return column.edit.control().isChoice && !rfInstanceUsesQueryPlainEdit(instance, column, row);
}

std::vector<RFChoice> rfLayOutChoices(RFInstance& instance, const RFColumnGob& column, int row, const CVRect& rect) {
    if (!column.edit.control().hasButtons) {
        RFChoice choice = layOutCheckBox(instance, column, row, rect);
        choice.state = rfCheckBoxState(instance, column, row);
        return {choice};
    }
    std::vector<RFChoice> choices = layOutRadioButtons(instance, column, row, rect);
    // Looked up by the item's text. The index is checked against the buttons, because the layout
    // may be empty although the table has the code.
    const int chosen = rfFindCode(instance, column, rfChoiceItemText(instance, column, row));
    if (chosen >= 0 && chosen < int(choices.size()))
        choices[size_t(chosen)].state = RFChoiceState::chosen;
    return choices;
}

// Tests the whole cell, so a click on the label counts as well as one on the box.
int rfChoiceAt(const std::vector<RFChoice>& choices, CVPoint point) {
    const auto found =
        std::ranges::find_if(choices, [&](const RFChoice& choice) { return choice.cell.contains(point); });
    return found == choices.end() ? -1 : int(found - choices.begin());
}

// A check box steps from on to off, then to the third state if it has one, and back to on. In a
// search, an empty criterion comes before on again.
std::optional<std::u16string> rfValueAfterChoice(RFInstance& instance, const RFColumnGob& column, int row, int choice) {
    const std::u16string item = rfChoiceItemText(instance, column, row);
    if (const auto* check = column.editAs<RFCheckBoxSettings>()) {
        // The formatted text is compared as well as the item itself, so either match is enough.
        const auto holds = [&](const std::u16string& code) {
            return ShrEqualsIgnoringCase(item, code) || rfItemHolds(instance, column, row, code);
        };
        if (holds(check->on))
            return check->off;
        // If the third state is null and the form's habits count choices as erased, clicking skips
        // it and goes from off straight on.
        const bool isErased = check->other == kNullCode && rfFormHabits(instance).choicesAreErased();
        if (holds(check->off) && !check->other.empty() && !isErased)
            return check->other;
        // Reached from off without a third state, from the third state, or from a value that no
        // code matches. In a search, the first such click clears the criterion and the next one
        // sets on.
        return instance.isQueryMode && !isEmptyCriterion(instance, column, row) ? std::u16string() : check->on;
    }
    const RFCodeTable& table = column.codeTable(instance);
    // Also catches the -1 that rfChoiceAt returns for a point outside of all cells.
    if (choice < 0 || choice >= int(table.entries.size()))
        return std::nullopt;
    // Clicking the chosen button again takes the criterion back in a search, and changes nothing
    // elsewhere.
    if (choice == rfFindCode(instance, column, item))
        return instance.isQueryMode ? std::optional(std::u16string()) : std::nullopt;
    return table.entries[size_t(choice)].value;
}
