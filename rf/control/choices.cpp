// Check boxes, radio buttons, and the underlined letters (mnemonics) of labels.
#include "platform/dialogs/user.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/accessible/element.h"
#include "rf/control/edit/editor_plan.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

// The letter behind the last single ampersand.
bool rfTextHasMnemonic(std::u16string_view text, char16_t upperKey) {
    // Stays 0 while no mnemonic is found. A later one replaces an earlier one, so "&Save &As"
    // answers to A.
    char16_t mnemonic = 0;
    // The index steps over both characters of a pair, so a doubled ampersand is plain text: in
    // "Save && &Exit" the pair is skipped and E is found. An ampersand at the very end has no
    // letter behind it, and the loop bound keeps it from being read.
    for (size_t i = 0; i + 1 < text.size(); ++i)
        if (text[i] == u'&' && text[++i] != u'&')
            mnemonic = text[i];
    return mnemonic != 0 && ShrUpper(mnemonic) == upperKey;
}

// -1 for none.
int radioButtonWithMnemonic(const RFInstance& instance, const RFColumnGob& column, char16_t upperKey) {
    if (!column.edit.control().hasButtons)
        return -1;
    const std::vector<RFCodeTableEntry>& entries = column.codeTable(instance).entries;
    const auto found = std::ranges::find_if(
        entries, [&](const RFCodeTableEntry& entry) { return rfTextHasMnemonic(entry.display, upperKey); });
    // The position in the code table, counted from 0, which is what choose() takes for a radio
    // button.
    return found == entries.end() ? -1 : int(found - entries.begin());
}

// The object must be a button or a column, because whatever is no button is cast to a column.
// findMnemonic compares the kind first for that reason. A column answers to its accelerator, to
// the text of its check box, or to the label of one of its radio buttons.
bool rfObjectMatchesMnemonic(RFInstance& instance, const RFGob& object, int row, char16_t upperKey) {
    if (object.kind == RFObjectKind::button)
        return rfTextHasMnemonic(
            rfInstanceEvalStringProperty(instance, row, static_cast<const RFButtonGob&>(object).text), upperKey);
    const auto& column = static_cast<const RFColumnGob&>(object);
    const auto* box = column.editAs<RFCheckBoxSettings>();
    return ShrUpper(column.accelerator) == upperKey || (box && rfTextHasMnemonic(box->text, upperKey)) ||
           radioButtonWithMnemonic(instance, column, upperKey) >= 0;
}

// The result keeps the order in which the report visits its objects. Callers take the front one
// when several share a letter. Hidden objects are included, and the caller sorts them out with
// isShown.
std::vector<const RFGob*> findMnemonic(RFInstance& instance, RFObjectKind kind, char16_t upperKey) {
    const RFRowPass pass(*instance.columns);
    const int row = std::max(0, instance.columns->currentRow); // buttons need no rows
    std::vector<const RFGob*> found;
    instance.report->forEachObject([&](RFGob& object) {
        if (object.kind == kind && rfObjectMatchesMnemonic(instance, object, row, upperKey))
            found.push_back(&object);
    });
    return found;
}

bool isShown(RFInstance& instance, const RFGob& object) {
    const RFRowPass pass(*instance.columns);
    return rfIsVisible(instance, object, std::max(0, instance.columns->currentRow));
}

// For a value that a box or button chooses.
std::u16string wordOf(RFInstance& instance, const RFColumnGob& column, const std::u16string& code) {
    // A check box has one text for all its values, so the word is the same whether it gets checked
    // or unchecked. Without a text, the code itself has to do.
    if (const auto* box = column.editAs<RFCheckBoxSettings>())
        return box->text.empty() ? code : rfAccessibleNameFromText(box->text);
    const int entry = rfFindCode(instance, column, code);
    return entry < 0 ? code : rfAccessibleNameFromText(column.codeTable(instance).entries[size_t(entry)].display);
}

std::u16string labelOf(RFInstance& instance, const RFButtonGob& button) {
    const RFRowPass pass(*instance.columns);
    return rfAccessibleNameFromText(
        rfInstanceEvalStringProperty(instance, std::max(0, instance.columns->currentRow), button.text));
}

} // namespace

// True means that the current item took the choice as its own business, not that the value was
// accepted: takeChoice may still drop it. The range of the choice is not checked here;
// rfValueAfterChoice gives no value when there is nothing to choose.
bool RFRowframeCtrl::choose(int choice) {
    const RFColumnGob* column = rfEditableObject(m_instance);
    if (!column || !rfIsChoiceItem(m_instance, *column, m_instance.columns->currentRow))
        return false;
    const std::optional<std::u16string> value =
        rfValueAfterChoice(m_instance, *column, m_instance.columns->currentRow, choice);
    if (!value)
        return false;
    takeChoice(wordOf(m_instance, *column, *value), *value);
    return true;
}

void RFRowframeCtrl::takeChoice(std::u16string_view word, const std::u16string& value) {
    RFRowframe& report = *m_instance.report;
    changes().beginChoice();
    rfTypeText(report, word, value);
    // A refused choice is dropped at once, because there is no text to correct.
    if (!rfAcceptText(report))
        rfForgetTypedText(report);
}

bool RFRowframeCtrl::eraseChoice() {
    const RFColumnGob* column = rfEditableObject(m_instance);
    // The test for a column has to stay first, because the later ones dereference it.
    if (!column || m_instance.isQueryMode || !rfFormHabits(m_instance).choicesAreErased() ||
        !rfIsChoiceItem(m_instance, *column, m_instance.columns->currentRow) ||
        rfRefusesNull(*column, m_instance.columns->columns[size_t(column->column)].values))
        return false;
    // Null goes the same way as a choice, with an empty word to show, so a refused null is dropped
    // as well.
    takeChoice({}, std::u16string(kNullCode));
    return true;
}

// The caller makes sure that there is a current column and row, since both are used unchecked. The
// result is negative when no entry of the code table has the item's value.
int RFRowframeCtrl::chosenRadioButton() const {
    const RFColumnGob& column = *rfCurrentObject(*m_instance.report);
    const RFValueView item = m_instance.columns->primary.item(m_instance.columns->currentRow, column.column);
    // A null item is looked up by the null code, so a button that stands for null counts as
    // chosen.
    return rfFindCode(m_instance, column,
                      item.isNull() ? std::u16string(kNullCode) : rfInstanceValueDataText(m_instance, item));
}

// Before a choice is made, the first radio button has the accessible focus. Choosing it moves no focus, so the screen
// reader is told.
bool RFRowframeCtrl::stepRadioButtons(int direction) {
    const int chosen = chosenRadioButton();
    if (chosen < 0)
        m_accessible->say(u"Chosen");
    // With button 2 chosen, a direction of -1 asks for button 1. With none chosen, both directions
    // ask for button 0.
    return choose(chosen < 0 ? 0 : chosen + direction);
}

// Typed letters search the labels as in a list: quick ones make a word, and the same letter again finds the next label.
// If the word fits none, it was meant for another item, and the former choice is restored.
bool RFRowframeCtrl::chooseByLetters(std::u16string_view typed) {
    // False leaves the letters to others, when the item has no buttons or can't be edited.
    // Otherwise they are used up here, even if no label fits.
    const RFColumnGob* column = rfEditableObject(m_instance);
    if (!column || !column->edit.control().hasButtons)
        return false;
    // The start of the word is noted before anything is chosen, because takeBackWord below returns
    // to it.
    if (m_letterPace.beginsWord()) {
        m_letters.clear();
        changes().beginWord();
    }
    m_letters += typed;
    const std::vector<RFCodeTableEntry>& entries = column->codeTable(m_instance).entries;
    const int chosen = chosenRadioButton(), count = int(entries.size());
    // Looks at each label once, starting at the given index and wrapping around: with 4 labels and
    // a start of 3, the order is 3, 0, 1, 2. The start must not be negative, or the remainder
    // would be no index.
    const auto find = [&](std::u16string_view word, int from) {
        for (int index = from; index < from + count; ++index)
            if (const std::u16string label = rfAccessibleNameFromText(entries[size_t(index % count)].display);
                shrBeginsWith(label, word))
                return index % count;
        return -1;
    };
    // Spaces stay in m_letters and are trimmed just for the comparison, so that a label of several
    // words can be typed through.
    const std::u16string_view word = ShrTrim(m_letters), letter = word.substr(0, 1);
    // A longer word starts at the chosen button itself, so that the choice stays while it still
    // fits. With "March" chosen before "May", "Ma" keeps "March" and "May" moves on.
    int found = word.size() > 1 ? find(word, std::max(chosen, 0)) : -1;
    // One letter, or the same one repeated, starts behind the chosen button: with "March" chosen,
    // "M" finds "May", and a further "M" wraps around to "March". An empty word is kept out,
    // because it would begin any label.
    if (found < 0 && !word.empty() && word.find_first_not_of(letter) == word.npos)
        found = find(letter, chosen + 1);
    if (found >= 0)
        return choose(found), true;
    // The letters are kept, so further quick ones still belong to the word that failed.
    cvBeep();
    changes().takeBackWord(m_instance);
    return true;
}

// Columns come first, then the letter tools, then buttons. True means that the letter is used up,
// even where nothing happens, as for a column in preview or a disabled button.
bool RFRowframeCtrl::ActivateMnemonic(char16_t character) {
    RFRowframe& report = *m_instance.report;
    const char16_t key = ShrUpper(character);
    // A zero key would match a column whose accelerator is zero.
    if (key == 0)
        return false;
    const bool hasRows = report.RowCount() > 0;
    if (const auto columns = findMnemonic(m_instance, RFObjectKind::column, key); hasRows && !columns.empty()) {
        const int number = static_cast<const RFColumnGob*>(columns.front())->column;
        if (m_instance.units.isPreview)
            return true;
        m_scrolling.bringPlaceBack();
        m_scrolling.Navigate(RFNavigation::column, number);
        // The move may have ended at another item, so the choice is made only if the wanted column
        // is current now. In a column without choices, choose() does nothing, and the letter just
        // leads there.
        if (const RFColumnGob* column = rfCurrentObject(report); column && column->column == number)
            choose(radioButtonWithMnemonic(m_instance, *column, key));
        return true;
    }
    for (const RFLetterToolPlace& tool : rfLetterTools(m_instance))
        if (m_window && rfTextHasMnemonic(tool.label, key))
            return m_hosted->useLetterTool(tool.tool), true;
    std::vector<const RFGob*> buttons = findMnemonic(m_instance, RFObjectKind::button, key);
    if (!hasRows) // without rows, buttons of the detail band are not shown
        std::erase_if(buttons, [](const RFGob* button) { return button->band->kind == RFBandKind::detail; });
    // Done before the buttons are counted, so that a hidden one doesn't make a letter count as
    // shared.
    std::erase_if(buttons, [&](const RFGob* button) { return !isShown(m_instance, *button); });
    if (buttons.empty())
        return false;
    if (buttons.size() == 1 || !rfFormHabits(m_instance).sharedLettersPressNothing())
        PerformButtonAction(static_cast<const RFButtonGob&>(*buttons.front()), m_instance.columns->currentRow);
    else
        tellButtons(key, buttons);
    return true;
}

void RFRowframeCtrl::tellButtons(char16_t key, std::span<const RFGob* const> buttons) {
    std::u16string labels;
    for (const RFGob* button : buttons)
        labels += (labels.empty() ? u"" : u", ") + labelOf(m_instance, static_cast<const RFButtonGob&>(*button));
    rfShowMessage(m_instance, rfFormatMessage(u"Alt+%s belongs to several buttons: %s. Click on the one that you mean.",
                                              {std::u16string(1, key), labels}));
}
