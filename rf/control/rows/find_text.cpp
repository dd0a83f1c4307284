/*
 * Finds the next place that shows a text and goes there. rfGoToText is the common way in: it has
 * typed input accepted, remembers the text and then searches either letters or the items of rows.
 * For items, nextShowing walks once around the rows from the current place and asks Sought about
 * each visible group heading and field, and goToItemWith then moves to the hit. Letters are
 * searched whole, and the marks remember which row has its words highlighted, so that a repeated
 * search moves on. Rows count from 0 here, but from 1 in calls to Navigate.
 */
#include "rf/control/rows/find_text.h"

#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/report_dialog.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/tree_input.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/letter_words.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/engine/rows/tree/branch_keys.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"

#include <algorithm>
#include <map>

namespace {

constexpr std::u16string_view kWork = u"Finding";
enum class Outcome { found, nowhere, givenUp };

// Kept with the instance, so that the dialog can offer the text again and rfGoToTextAgain can
// repeat it.
struct LastSearch {
    std::u16string text;
};

class FindDialog final : public RFReportDialog {
public:
    explicit FindDialog(RFInstance& instance)
        : RFReportDialog(instance, findDialog::kTable, kNoId, &RFHelpSettings::setFilter) {
        m_dialog.setText(findDialog::text, instance.states.of<LastSearch>().text);
        m_dialog.focus(findDialog::text);
    }

    std::u16string text() const { return m_dialog.text(findDialog::text); }

private:
    // Ending with 1 is how rfAskForText learns from run() that the text was confirmed.
    void heard(int id, CVNotice notice) override {
        if (id == kOkButton && notice == CVNotice::clicked)
            end(1);
    }
};

// What people look for, in any case of letters. A number or a day may be typed in another way than it is shown:
// "1234,5" for "1 234,50", whose blank no keyboard has.
class Sought {
public:
    // The text is kept as a view and must outlive this object. Without a digit in it, the
    // comparison by value is left out altogether.
    Sought(RFInstance& instance, std::u16string_view text)
        : m_instance(instance), m_text(text), m_folded(shrFolded(text)),
          m_mayBeValue(std::ranges::any_of(shrWithPlainSigns(text), ShrIsDigit)) {}

    // The field must be a textual object unless it shows rich text, since the cast is not checked.
    // The buffer has to live as long as the shown text, which may point into it.
    bool isShown(int row, const RFGob& field) {
        RFShownText buffer;
        if (rfShowsRichText(m_instance, field))
            return isIn(rfRichTextOf(m_instance, field, row).plainText());
        const std::u16string_view shown = static_cast<const RFTextualGob&>(field).GetText(m_instance, row, buffer);
        return isIn(shown) || (m_mayBeValue && field.kind == RFObjectKind::column &&
                               isMeant(row, static_cast<const RFColumnGob&>(field).column, shown));
    }

private:
    bool isIn(std::u16string_view shown) const { return shrFolded(shown).find(m_folded) != std::u16string::npos; }

    // A code that is shown as a word is not found.
    bool isMeant(int row, int column, std::u16string_view shown) {
        const RFColumnTable& table = *m_instance.columns;
        const RFColumnDef& definition = table.columns[size_t(column)];
        if (rfIsText(definition.type) || definition.isBlob())
            return false;
        const auto read = [&](std::u16string_view text) {
            return rfParseForColumn(definition, text, m_instance.formats.region());
        };
        // The typed text is parsed once per column, because the definition of the column decides
        // how it reads. A text that does not parse is remembered too.
        const auto [known, isNew] = m_values.try_emplace(column);
        if (isNew)
            known->second = read(m_text);
        const RFValue item = table.primary.item(row, column);
        const auto isItem = [&](const std::optional<RFValue>& value) {
            return value && !value->isNull() && rfCompareValues(value->view(), item.view()) == 0;
        };
        // Both readings must equal the stored item. For 1234.5 shown as "1 234,50", the typed
        // "1234,5" and the shown text both give 1234.5. For a code 1 shown as "Open", typing 1 is
        // no hit, because "Open" does not read as 1.
        return isItem(known->second) && isItem(read(shown));
    }

    RFInstance& m_instance;
    const std::u16string_view m_text;
    const std::u16string m_folded;
    const bool m_mayBeValue;
    std::map<int, std::optional<RFValue>> m_values; // of the text, by column
};

struct Found {
    RFObjectInRow item = {};                // if a group heading shows the text, the first item below it
    std::optional<RFTreeNode> heading = {}; // a heading of a tree, which can be selected
    bool isGivenUp = false;
};

// The level of a group that begins with the row.
std::optional<int> headingWith(RFInstance& instance, int row, Sought& sought, int firstLevel) {
    RFTotals& totals = *instance.totals;
    totals.refreshGroups(RFTotals::GroupOrder::keep);
    const auto& groups = instance.report->groups;
    for (int level = firstLevel; level < int(groups.size()); ++level) {
        // A row has a heading of this level above it only if it is the first of its group. The
        // levels go from the outermost inward, so the outermost heading with the text wins.
        const bool isFirst = totals.group(level, totals.groupOfRow(level, row)).first == row;
        if (isFirst && std::ranges::any_of(groups[size_t(level)]->header.objects, [&](const auto& object) {
                return object->isField() && rfIsVisible(instance, *object, row) && sought.isShown(row, *object);
            }))
            return level;
    }
    return std::nullopt;
}

// Without a result, goToItemWith goes to the first item below the heading instead.
std::optional<RFTreeNode> branchOf(RFInstance& instance, int row, int level) {
    const RFTreeNodes* nodes = rfFormHabits(instance).branchesKeepKeys() ? RFTreeNodes::of(instance) : nullptr;
    return nodes && nodes->hasBranches() ? nodes->nodeOf(row, level) : std::nullopt;
}

// The marked cell, which may be the last hit if that cannot be edited. Otherwise the current item.
RFObjectInRow placeToSearchFrom(RFRowframeCtrl& control) {
    const std::vector<RFCellRange>& marked = control.marks().cells;
    if (!marked.empty() && !marked.back().objects.empty())
        return {marked.back().objects.back(), marked.back().lastRow()};
    return {control.marks().watch(control.scrolling().currentObject()), control.instance().columns->currentRow};
}

// The first row is searched twice: at first behind the current item, and in the end before it.
Found nextShowing(RFRowframeCtrl& control, std::u16string_view text) {
    RFInstance& instance = control.instance();
    const RFRowPass pass(*instance.columns);
    Sought sought(instance, text);
    const RFObjectInRow start = placeToSearchFrom(control);
    const int count = instance.report->RowCount(), current = std::max(start.row, 0);
    // In the first round only headings below the selected one still lie ahead: if level 0 is
    // selected, the search begins at level 1. Without a selected heading, the current item already
    // lies behind the headings of its row, so none of them is looked at.
    const int levelsPassed = rfBranchHasKeys(instance) ? RFTreeNodes::of(instance)->selected()->level + 1
                                                       : int(instance.report->groups.size());
    const RFPatience patience(instance, kWork);
    // One round more than there are rows: with 3 rows and current row 1, the order is 1, 2, 0 and
    // 1 again.
    for (int step = 0; step <= count && count > 0; ++step) {
        if (!RFPatience::goesOn(step))
            return {.isGivenUp = true};
        const int row = (current + step) % count;
        const std::vector<RFObjectRef> fields = rfFieldsInOrder(instance, row);
        // Headings stand above the items of their row and so come first. When the start row comes
        // round again, its headings are searched from level 0.
        const std::optional<int> level = headingWith(instance, row, sought, step > 0 ? 0 : levelsPassed);
        if (level && !fields.empty())
            return {{fields.front(), row}, branchOf(instance, row, *level)};
        const auto place = std::ranges::find(fields, start.object.get(), &RFObjectRef::get);
        // If the start item is not among the fields, the first round covers the whole row and the
        // last round none of its fields. Otherwise the last round ends with the start item itself,
        // so a text that no other item shows is found there again.
        const auto behind = place == fields.end() ? fields.begin() : place + 1;
        const auto from = step == 0 ? behind : fields.begin(), to = step == count ? behind : fields.end();
        const auto found =
            std::find_if(from, to, [&](const RFObjectRef& field) { return sought.isShown(row, *field.get()); });
        // The last round may stop before the end of the fields, so a miss has to be told by this
        // bound and not by fields.end().
        if (found != to)
            return {{*found, row}};
    }
    return {};
}

void markAlone(RFRowframeCtrl& control, const RFObjectInRow& place) {
    if (rfFormHabits(control.instance()).closedItemsTakeClicks())
        control.scrolling().goToObject(*place.object.get(), place.row);
    // The marked cell is also where placeToSearchFrom lets the next search begin, so repeating the
    // search gets past an item that cannot become current.
    if (place.object)
        rfSetCellSelection(control.instance(), {{place.row, place.row, {place.object}}});
}

// Goes to the found item. An item that cannot be edited is marked as a cell, and typed letters must not change another
// item.
void goTo(RFRowframeCtrl& control, const RFObjectInRow& place) {
    RFInstance& instance = control.instance();
    // An old mark would otherwise remain the place from which the next search starts.
    rfClearCellSelection(instance);
    rfOpenBranchesAround(instance, place.row);
    control.scrolling().Navigate(RFNavigation::row, place.row + 1);
    const std::vector<const RFColumnGob*> open = rfOpenColumns(*instance.report, place.row + 1);
    // Navigation may have ended on another row, and the field may not be open in this one. Only if
    // both hold does the item become the current one.
    const bool isReached = rfCurrentRow(*instance.report) == place.row + 1 &&
                           std::ranges::any_of(open, [&](const RFGob* field) { return field == place.object.get(); });
    if (isReached && control.scrolling().goToObject(*place.object.get(), place.row))
        control.scrolling().showCurrentItem(RFNavigation::row);
    else if (place.object)
        markAlone(control, place);
    rfFollowCurrentRowInTree(instance);
}

Outcome goToItemWith(RFRowframeCtrl& control, std::u16string_view text) {
    const Found found = nextShowing(control, text);
    // A heading comes together with the first item below it, so it has to be tested before the
    // item.
    if (found.heading) {
        rfClearCellSelection(control.instance());
        rfOpenBranchesAround(control.instance(), found.item.row);
        rfGoToBranch(control.instance(), control.scrolling(), *found.heading);
    } else if (found.item.object) {
        goTo(control, found.item);
    }
    // A hit counts as found even if its item could only be marked.
    return found.item.object ? Outcome::found : found.isGivenUp ? Outcome::givenUp : Outcome::nowhere;
}

// Scrolls to the first of the found words in a letter that is longer than the window.
void showWords(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    control.bringUpToDate();
    const int row = instance.columns->currentRow;
    const RFLetter letter = rfLayOutLetter(instance, *instance.report->detail, row);
    const std::optional<CVRect> words = letter.text->firstOnGround(kFoundWords),
                                all = rfInstanceGetRowRect(instance, row);
    const CVRect seen = rfBandPlaces(instance).rows;
    if (!words || !all)
        return;
    // Words outside the visible rows are brought to the middle: with rows seen from 0 to 600 and
    // words at 900, the view scrolls by 600 and the words stand at 300.
    const int32_t top = all->top + letter.corner.y + words->top;
    if (top < seen.top || top + words->height() > seen.bottom)
        control.scrolling().scrollBy(top - (seen.top + seen.bottom) / 2);
}

// Every letter has the same text, so the search goes on with the next letter, not within this one.
Outcome goToLetterWith(RFRowframeCtrl& control, std::u16string_view text) {
    RFInstance& instance = control.instance();
    RFMarks& marks = control.marks();
    const std::u16string folded = shrFolded(text);
    const int count = instance.report->RowCount(), current = std::max(instance.columns->currentRow, 0);
    // If the current letter already has these words marked, it comes last instead of first. With 3
    // letters and current row 1, the order is 2, 0, 1 instead of 1, 2, 0. Either way each letter
    // is looked at once at most.
    const int first = marks.rowOfWords == current && marks.words == folded ? 1 : 0;
    const RFPatience patience(instance, kWork);
    for (int step = first; step < count + first; ++step) {
        if (!RFPatience::goesOn(step))
            return Outcome::givenUp;
        const int row = (current + step) % count;
        if (!rfLetterHasWords(instance, row, folded))
            continue;
        rfClearCellSelection(instance);
        control.scrolling().Navigate(RFNavigation::row, row + 1);
        // The marks are set before showWords, which looks for text on the ground of found words.
        // The row is read back from the table, because navigation may have ended elsewhere.
        marks.words = folded;
        marks.rowOfWords = instance.columns->currentRow;
        instance.display->invalidateAll();
        showWords(control);
        return Outcome::found;
    }
    return Outcome::nowhere;
}

} // namespace

bool rfGoToText(RFRowframeCtrl& control, std::u16string_view text) {
    RFInstance& instance = control.instance();
    // Typed input is accepted before the search, so that the rows are searched with it. Leaving
    // here shows no message of its own.
    if (instance.units.isPreview || text.empty() || !rfAcceptTypedTexts(instance))
        return false;
    // Stored before the search, so that a text without a hit can be repeated as well.
    instance.states.of<LastSearch>().text = text;
    const bool isLetter = instance.presentation == RFPresentation::richText;
    const Outcome outcome = isLetter ? goToLetterWith(control, text) : goToItemWith(control, text);
    // A search that was given up gets no message, because the rows it did not reach may still show
    // the text.
    if (outcome == Outcome::nowhere)
        rfShowMessage(instance,
                      rfFormatMessage(isLetter ? u"No letter shows \"%s\"." : u"No row shows \"%s\".", {text}),
                      rfLoadMessage(RFMessage::plainTitle));
    return outcome == Outcome::found;
}

bool rfAskForText(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    if (!RFReportDialog::mayOpen(instance) || !rfAcceptTypedTexts(instance))
        return false;
    FindDialog dialog(instance);
    return dialog.run() != 0 && rfGoToText(control, dialog.text());
}

bool rfGoToTextAgain(RFRowframeCtrl& control) {
    // A copy, because rfGoToText writes to the stored string while its own argument is still in
    // use.
    const std::u16string text = control.instance().states.of<LastSearch>().text;
    return text.empty() ? rfAskForText(control) : rfGoToText(control, text);
}
