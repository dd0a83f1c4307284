// What an element tells about itself: role, names, value, states, shortcut and action.
#include "include/rowframe/editing.h"
#include "platform/richtext/rich_text.h"
#include "rf/control/accessible/element_order.h"
#include "rf/control/accessible/element_report.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/heading_sort.h"
#include "rf/crosstab/crosstab_object.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/graph/report/graph_object.h"
#include "rf/hosted/objects/hosted_gob.h"
#include "rf/output/bands/reading.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

namespace {

// In UTF-16 units, counted after the ampersand has been removed.
constexpr size_t kLongestName = 255;
constexpr std::u16string_view kWaitingLetters = u"Letters wait: F2 adds them to this text, Esc selects it";

// Roles to begin with. Later steps of Describer replace them for check boxes, lists and branches,
// and a role set for the object itself comes last. Kinds that are not listed get the role
// `client`.
constexpr std::pair<RFObjectKind, CVRole> kRoles[] = {
    {RFObjectKind::bitmap, CVRole::graphic},   {RFObjectKind::graph, CVRole::graphic},
    {RFObjectKind::text, CVRole::staticText},  {RFObjectKind::compute, CVRole::staticText},
    {RFObjectKind::column, CVRole::text},      {RFObjectKind::button, CVRole::pushButton},
    {RFObjectKind::tableBlob, CVRole::window}, {RFObjectKind::report, CVRole::window},
    {RFObjectKind::ole, CVRole::window},       {RFObjectKind::groupBox, CVRole::grouping},
};

// Tries the kinds in the order given. A later match replaces an earlier one, and null means that
// the object is none of them.
template <typename... Kinds>
const RFAccessibility* accessibilityAmong(const RFGob& object) {
    const RFAccessibility* found = nullptr;
    const auto take = [&](const auto* kind) { found = kind ? &kind->accessibility : found; };
    (take(dynamic_cast<const Kinds*>(&object)), ...);
    return found;
}

// The position of the ampersand that marks the mnemonic letter; npos for none.
size_t markerOf(std::u16string_view label) {
    // "&Save" gives 0 and "Save &as" gives 5. "R & D", "Save&" and "A&&B" give npos: a space
    // follows, nothing follows, or there is more than one ampersand.
    const size_t marker = label.find(u'&');
    const bool marksLetter = marker != label.npos && marker + 1 < label.size() && label[marker + 1] != u' ';
    return marksLetter && label.rfind(u'&') == marker ? marker : label.npos;
}

bool isPassword(const RFColumnGob& column) {
    return column.edit.has(RFEditOption::password);
}

bool isDisplayOnly(const RFColumnGob& column) {
    return column.edit.has(RFEditOption::displayOnly);
}

// Counting entries, reading one and finding one by its code all go through here, so that an index
// means the same entry in each of them, also in the sort row of a query.
const RFCodeTable& codesOf(const RFInstance& instance, const RFElement& element) {
    return rfIsQuerySortRow(instance, element.row) ? rfQuerySortChoices() : element.column()->codeTable(instance);
}

// Puts together what is told about one element. describe() fills m_facts in steps that build on
// each other, so it is meant to be called once per object; value() and headingOfFigure() leave
// m_facts alone. For the rest of a line, a further Describer is made for each other cell. The
// report is held by reference and must outlive this.
class Describer {
public:
    // An entry of a list has no place of its own here: it is asked for its cell, and gets the
    // rectangle and the row of that item.
    Describer(const RFElementReport& report, const RFElement& element)
        : m_report(report), m_control(report.control()), m_instance(report.instance()), m_isNested(report.isNested()),
          m_element(element), m_object(*element.object), m_place(report.place(element.cell())), m_row(m_place.row),
          m_pass(*m_instance.columns) {}

    // Elements of nested reports can be read but not changed.
    CVAccessibleFacts describe() {
        RFElementKind kind = rfElementKind(m_instance, m_element);
        // A nested list cannot be opened, so it is told like a plain field, without a list's role
        // or states.
        if (m_isNested && (kind == RFElementKind::list || kind == RFElementKind::reportList))
            kind = RFElementKind::edit;
        const CVPoint corner = m_control.window()->toScreen({});
        // An empty rectangle stays at zero. Moved, it would look like a place at the window's
        // corner.
        m_facts.rect = m_place.rect.isEmpty() ? CVRect() : m_place.rect.moved(corner.x, corner.y);
        if (kind == RFElementKind::entry)
            return entry(), m_facts;
        // The steps from here on depend on their order. object() gives the first name, role and
        // states; column() fills in a name that is still empty; the step for the kind may replace
        // the name or turn it into a description.
        object();
        if (m_element.column())
            column();
        if (kind == RFElementKind::text)
            text();
        else if (kind == RFElementKind::button)
            button();
        else if (kind == RFElementKind::checkBox)
            checkBox();
        else if (kind == RFElementKind::radioButton)
            radioButton();
        else if (kind != RFElementKind::other)
            item(kind);
        // After the step for the kind, so that a header's first element is told as a branch and
        // not as the text or field that it also is.
        if (const std::optional<RFTreeNode> node = rfElementBranch(m_instance, m_element))
            branch(*node);
        // The first case that fits gives the description. The last one relies on the focused state
        // that object() has set: only the focused element speaks for its whole line, or just for
        // itself if it is read alone.
        if (auto* const graph = dynamic_cast<RFGraphGob*>(m_element.object))
            m_facts.description = graph->valuesInWords(m_instance, std::max(0, m_row));
        else if (m_isNested && m_object.kind != RFObjectKind::report)
            m_facts.description = blankWord();
        else if (m_facts.states.has(CVState::focused) && rfIsWholeLineCurrent(m_control))
            m_facts.description = rfIsReadAlone(m_control, m_element) ? blankWord() : restOfLine();
        if (m_object.kind == RFObjectKind::report) // a composite begins with one
            m_facts.description = rowsOfNested() + (m_facts.description.empty() ? u"" : u", ") + m_facts.description;
        // The object's own words replace the description composed so far. The hint about waiting
        // letters is added after them, so that it is heard in either case.
        ownWords();
        if (isEdited() && m_control.editor().lettersWait())
            m_facts.description += (m_facts.description.empty() ? u"" : u", ") + std::u16string(kWaitingLetters);
        // Cleared at the end, since buttons, check boxes, radio buttons and branches have set an
        // action by now.
        if (m_isNested)
            m_facts.action.clear();
        return m_facts;
    }

    std::u16string headingOfFigure(const RFReadTable& table) const { // see rfFigureHeading
        return isFigureOutsideRows() ? table.nameOver(m_instance, m_object, m_row) : std::u16string();
    }

    // Nothing and an empty text differ: an empty text is an item without content, which is read as
    // "blank", while nothing means that there is no text to tell, as for passwords, buttons and
    // pictures.
    std::optional<std::u16string> value() const { // see rfElementValue
        using enum RFElementKind;
        const RFElementKind kind = rfElementKind(m_instance, m_element);
        const bool hasText = kind == text || kind == edit || kind == list || kind == reportList;
        if (!hasText || (m_element.column() && isPassword(*m_element.column())))
            return std::nullopt;
        return m_object.kind == RFObjectKind::text ? rfAccessibleNameFromText(shownText()) : shownText();
    }

private:
    void set(CVState state, bool isOn = true) { m_facts.states.set(state, isOn); }

    std::u16string shownText() const {
        // Objects of a line of several rows are asked with its first one.
        const int line = m_element.column() ? std::max(0, m_row - rfPlaceInLine(m_object))
                         : m_element.row >= 0 && m_object.band->kind == RFBandKind::detail
                             ? m_instance.layout->lineOf(m_row)
                             : m_row;
        if (rfShowsRichText(m_instance, m_object))
            return rfRichTextOf(m_instance, m_object, line).plainText();
        RFShownText buffer;
        // The cast holds for texts, computed fields and columns, and the callers ask for no other
        // kinds. The result is copied to a string while the buffer still exists.
        return std::u16string(static_cast<const RFTextualGob&>(m_object).GetText(m_instance, line, buffer));
    }

    // An empty label keeps the name that is there, but the shortcut is replaced in any case, even
    // one that column() has taken from the accelerator.
    void label(std::u16string_view text) {
        if (!text.empty())
            m_facts.name = rfAccessibleNameFromText(text);
        m_facts.shortcut = rfAccessibleShortcutFromText(text);
    }

    // Users do not know the names of objects. Fields have the same names as on web pages and in files, and texts are
    // named by their text.
    std::u16string name() const {
        // Passes a function, not a table, so that the table is built only if the name turns out to
        // need it. wordInLine() passes one that hands out a table it already has.
        return name([this] { return RFReadTable(m_instance); });
    }
    // Only figures outside the rows need the table, which takes long for many columns.
    std::u16string name(const auto& table) const {
        // The habits are asked of the control's own report, also for elements of a nested one.
        if (!rfFormHabits(m_control.instance()).readersHearLabels())
            return (m_object.labelOriginal ? *m_object.labelOriginal : m_object).name;
        // A figure outside the rows is named by the heading above it, and by its name in the table
        // where there is no heading.
        if (const auto* field = dynamic_cast<const RFDataGob*>(&m_object)) {
            const std::u16string heading = isFigureOutsideRows() ? headingOfFigure(table()) : u"";
            if (heading.empty())
                return rfNameInTable(m_instance, *field, m_row);
            // In a nested report keys lead to a total alone, and it must not sound like one more row.
            const RFTextGob* const label = m_isNested ? rfLabelOf(*field) : nullptr;
            if (!label)
                return heading;
            // A total labelled "&Total:" under the heading "Amount" is named "Total: Amount".
            const std::u16string_view words = rfInstanceEvalStringProperty(m_instance, m_row, label->text);
            return rfAccessibleNameFromText(words) + u' ' + heading;
        }
        if (m_object.kind == RFObjectKind::graph)
            return rfPictureWords(m_instance, m_object, m_row);
        if (m_object.kind == RFObjectKind::groupBox)
            return rfAccessibleNameFromText(
                rfInstanceEvalStringProperty(m_instance, m_row, static_cast<const RFGroupBoxGob&>(m_object).text));
        // Texts get an empty name here, which text() then fills with the text that is shown.
        return m_object.kind == RFObjectKind::text ? std::u16string() : ShrNameNormalize(m_object.name);
    }

    void object() {
        const auto known = std::ranges::find(kRoles, m_object.kind, &std::pair<RFObjectKind, CVRole>::first);
        // The role of a kind that the table does not have.
        m_facts.role = known == std::end(kRoles) ? CVRole::client : known->second;
        if (rfFormHabits(m_control.instance()).readersHearLabels())
            roleBehindHeading();
        // For the states below: an element that is scrolled away is both invisible and offscreen,
        // a hidden one is invisible alone. The focus is compared with row, choice and entry, so a
        // field does not count as focused while an entry of its list does.
        m_facts.name = name();
        set(CVState::invisible, !m_place.isVisible || !m_place.isInView || !m_control.window()->isShown());
        set(CVState::offscreen, m_place.isVisible && !m_place.isInView);
        set(CVState::sizeable, m_object.flags.has(RFObjectFlag::resizeable));
        set(CVState::disabled, !m_element.column() && rfObjectRefusesFocus(m_instance, m_object, m_row));
        set(CVState::focusable, rfElementTakesFocus(m_control, m_element));
        set(CVState::focused, rfFocusedElement(m_control) == m_element);
    }

    // Of a label, readers say the name alone: a figure would be silent behind its heading.
    void roleBehindHeading() {
        if (m_object.kind == RFObjectKind::report)
            m_facts.role = CVRole::table;
        if (m_object.kind != RFObjectKind::compute)
            return;
        m_facts.role = CVRole::text;
        set(CVState::readOnly);
    }

    void column() {
        const RFColumnGob& column = *m_element.column();
        // A last resort, for a column that name() found no words for.
        if (m_facts.name.empty())
            m_facts.name = m_instance.columns->columns[size_t(column.column)].name;
        // For check boxes and radio buttons, label() replaces this later. The read-only state
        // below covers items that refuse the focus, are outside the tab order or only display, and
        // passwords too.
        if (column.accelerator)
            m_facts.shortcut = rfLoadMessage(RFMessage::altKey) + column.accelerator;
        set(CVState::readOnly, m_isNested || rfObjectRefusesFocus(m_instance, column, m_row) ||
                                   column.tabSequence == kNotInTabOrder || isDisplayOnly(column) || isPassword(column));
        set(CVState::password, isPassword(column));
    }

    void text() {
        m_facts.text = shownText();
        // Only in text objects does the ampersand mark a letter. "&Name" becomes "Name" there,
        // while a computed "R&D" is told as it is.
        if (const size_t marker = markerOf(*m_facts.text);
            m_object.kind == RFObjectKind::text && marker != std::u16string::npos)
            m_facts.text->erase(marker, 1);
        if (m_facts.name.empty())
            m_facts.name = *m_facts.text;
        // If rows are sorted by this heading, the direction is told with it.
        for (const auto& [heading, isDescending] : rfSortedHeadings(m_instance))
            if (heading == &m_object)
                m_facts.description = rfLoadMessage(isDescending ? RFMessage::descending : RFMessage::ascending);
    }

    void button() {
        label(rfInstanceEvalStringProperty(m_instance, m_row, static_cast<const RFButtonGob&>(m_object).text));
        m_facts.action = rfLoadMessage(RFMessage::pressAction);
    }

    void checkBox() {
        // The settings exist, since the kind `checkBox` was taken from the same edit style.
        const RFCheckBoxSettings& box = *m_element.column()->editAs<RFCheckBoxSettings>();
        const bool isOn = rfItemHolds(m_instance, *m_element.column(), m_row, box.on);
        const RFChoiceState state = rfCheckBoxState(m_instance, *m_element.column(), m_row);
        // Mixed means a value that is neither the one for on nor a plain off. If the value equals
        // the one for on, the box is checked, whatever the state says.
        const bool isMixed = !isOn && (state == RFChoiceState::other || state == RFChoiceState::undecided);
        m_facts.role = CVRole::checkButton;
        label(box.text);
        set(CVState::checkable);
        set(CVState::mixed, isMixed);
        set(CVState::checked, isOn);
        // The action says what a press would do, so a mixed box offers to be checked.
        m_facts.action = rfLoadMessage(isOn ? RFMessage::uncheckAction : RFMessage::checkAction);
    }

    void radioButton() {
        // The choice is an index into the code table. It is not negative here, as rfElementKind
        // would otherwise have said `edit`.
        const RFCodeTableEntry& entry = m_element.column()->codeTable(m_instance).entries[size_t(m_element.choice)];
        m_facts.role = CVRole::radioButton;
        // Must come before label(), which replaces the name with the text of this button.
        m_facts.description = m_facts.name; // the name of the item that the radio button belongs to
        label(entry.display);
        set(CVState::checkable);
        set(CVState::checked, rfItemHolds(m_instance, *m_element.column(), m_row, entry.value));
        m_facts.action = rfLoadMessage(RFMessage::checkAction);
    }

    // The editor serves the whole control, so its having an item is not enough: this element must
    // be the current one.
    bool isEdited() const { return m_control.editor().hasItem() && rfElementIsCurrent(m_control, m_element); }
    bool isListOpen() const { return isEdited() && m_control.editor().isListOpen(); }

    // The text of a password is empty, so that not even its length is known.
    void item(RFElementKind kind) {
        const RFColumnGob& column = *m_element.column();
        const CVEditor& field = m_control.editor().field();
        if (isPassword(column)) {
            // Set to an empty text, not left out, and decided before the editor is asked, so that
            // letters being typed are not told either.
            m_facts.text = u"";
        } else if (isEdited() && (field.look().kind != CVEditorLook::Kind::choice || m_instance.columns->typed)) {
            // While the item is edited, the field has the latest text, which the row may not have
            // yet. A choice field counts only after typing; until then the shown text is right.
            m_facts.text = field.plainText();
            m_facts.selection = field.selection();
            set(CVState::multiLine,
                field.look().kind == CVEditorLook::Kind::lines || field.look().kind == CVEditorLook::Kind::rich);
        } else {
            m_facts.text = shownText();
        }
        set(CVState::editable, rfElementMayBeChanged(m_control, m_element) && !isDisplayOnly(column));
        // A plain field keeps the role from the table and gets a number if it can be spun. What
        // follows is for lists alone.
        if (kind == RFElementKind::edit) {
            // rfElementNumber works on the control's own report, not on a nested one.
            if (!m_isNested)
                m_facts.number = rfElementNumber(m_control, m_element);
            return;
        }
        m_facts.role = kind == RFElementKind::list ? CVRole::comboBox : CVRole::dropList;
        m_facts.action = rfLoadMessage(isListOpen() ? RFMessage::closeAction : RFMessage::openAction);
        set(CVState::expandable);
        set(CVState::expanded, isListOpen());
    }

    // Clients hear of a changed number, but not of a changed expanded state. So a branch also has a number: 1 for open.
    void branch(const RFTreeNode& node) {
        m_facts.role = CVRole::outlineItem;
        m_facts.action = rfLoadMessage(node.isCollapsed ? RFMessage::openAction : RFMessage::closeAction);
        // 1 for open and 0 for closed, the same numbers that rfSpinElementTo takes.
        m_facts.number = !node.isCollapsed;
        // The same habit makes rfGoToElement select the node, so the state and the action have to
        // change together.
        if (rfFormHabits(m_instance).branchesKeepKeys())
            set(CVState::focusable);
        set(CVState::expandable);
        set(CVState::expanded, !node.isCollapsed);
    }

    // True for a column or computed field with a number, date or other type than text, in any band
    // but the detail band: a sum below the rows is one, a computed title is not.
    bool isFigureOutsideRows() const {
        const RFColumnGob* const column = m_element.column();
        const auto* const compute = dynamic_cast<const RFComputeGob*>(&m_object);
        return m_object.band->kind != RFBandKind::detail && (column || compute) &&
               (column ? m_instance.columns->columns[size_t(column->column)].type : compute->valueType()) !=
                   RFValueType::string;
    }

    // Of boxes and buttons those that are ticked. An empty item has a word, or the next one would be taken for it.
    std::u16string wordInLine(const RFReadTable& table) const {
        const RFElementKind kind = rfElementKind(m_instance, m_element);
        if (kind == RFElementKind::checkBox || kind == RFElementKind::radioButton) {
            // A second Describer is needed, because the state is found by describe() and this
            // method cannot fill m_facts. An unticked box gives nothing and is left out of the
            // line.
            const CVAccessibleFacts facts = Describer(m_report, m_element).describe();
            return facts.states.has(CVState::checked) ? facts.name : u"";
        }
        // `word` points into `shown`, which therefore has to stay until the end.
        const std::optional<std::u16string> shown = value();
        const std::u16string_view word = shown ? ShrTrim(*shown) : std::u16string_view();
        // Three cases: a nested report tells its number of rows, an item with an empty text says
        // "blank", and all others give their trimmed text. That is empty for elements without a
        // value, such as passwords, and they are passed over.
        const std::u16string told = !shown && m_object.kind == RFObjectKind::report ? rowsOfNested()
                                    : shown && word.empty()                         ? u"blank"
                                                                                    : std::u16string(word);
        const bool isNamed = !told.empty() && rfFormHabits(m_control.instance()).readersHearLabels();
        const auto known = [&]() -> const RFReadTable& { return table; };
        // A field named City with the value Oslo gives "City Oslo". Trimming removes the space in
        // front if there is no name.
        return isNamed ? std::u16string(ShrTrim(name(known) + u' ' + told)) : told;
    }

    // The element itself is read with its name and value, of which an empty one would be silent.
    std::u16string restOfLine() const {
        // Built once for the line and shared by all its cells, as it takes long.
        const RFReadTable table(m_instance);
        std::u16string words = blankWord();
        // The element itself adds just "blank" if it is empty, as the first word. An empty first
        // cell with two neighbours gives "blank, City Oslo, Phone blank".
        for (const RFElement& other : rfCellsOfLine(m_report, m_element))
            if (const std::u16string word = other == m_element ? u"" : Describer(m_report, other).wordInLine(table);
                !word.empty())
                words += (words.empty() ? u"" : u", ") + word;
        return words;
    }

    std::u16string blankWord() const {
        const std::optional<std::u16string> shown = value();
        // An element without a value is not blank, so nothing is said for it.
        return shown && ShrTrim(*shown).empty() ? u"blank" : u"";
    }

    std::u16string rowsOfNested() const {
        // No count, no words. One row has its own wording for the singular.
        const std::optional<int> rows = rfNestedRowCount(m_report, m_element);
        return !rows ? u"" : *rows == 1 ? u"table with 1 row" : rfFormatMessage(u"table with %ld rows", {*rows});
    }

    void entry() {
        // An index outside the list gives an empty name here instead of failing.
        const RFCodeTableEntry entry = rfElementEntry(m_instance, m_element).value_or(RFCodeTableEntry());
        m_facts.role = CVRole::listItem;
        m_facts.name = entry.display;
        m_facts.action = rfLoadMessage(RFMessage::selectAction);
        set(CVState::selectable);
        const bool isFocused = rfFocusedElement(m_control) == m_element;
        set(CVState::focusable, isFocused);
        set(CVState::focused, isFocused);
        if (isFocused && isListOpen() && !m_control.editor().hasPicked()) // as it has just been opened
            m_facts.description = rfLoadMessage(RFMessage::openAction);
        // Once the list is closed, the chosen entry is no longer selected but stays visible, since
        // it can still have the focus after it was picked. All others are invisible then.
        const bool isChosen = isEdited() && m_control.editor().chosenCode() == entry.value;
        set(CVState::selected, isChosen && isListOpen());
        set(CVState::invisible, !isChosen && !isListOpen());
    }

    // Words and a role that were set for the object itself win over those found so far. Empty ones
    // change nothing. The texts are evaluated for the row, so they can differ from row to row.
    void ownWords() {
        const RFAccessibility* own =
            accessibilityAmong<RFLetteredGob, RFBitmapGob, RFReportGob, RFGraphGob, RFCrosstabGob, RFHostedGob>(
                m_object);
        if (!own)
            return;
        if (const std::u16string_view name = rfInstanceEvalStringProperty(m_instance, m_row, own->name);
            !name.empty()) {
            // The own name is that of all radio buttons, so the label of this one becomes its description.
            if (m_element.choice >= 0)
                m_facts.description = m_facts.name;
            m_facts.name = name;
        }
        // After the name, so that an own description also wins over the label of a radio button
        // that was put there.
        if (const std::u16string_view words = rfInstanceEvalStringProperty(m_instance, m_row, own->description);
            !words.empty())
            m_facts.description = words;
        // Zero and numbers beyond the last known role leave the role as it is.
        if (own->role > 0 && own->role <= int32_t(CVRole::last))
            m_facts.role = CVRole(own->role);
    }

    const RFElementReport& m_report;
    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    const bool m_isNested;
    const RFElement m_element;
    const RFGob& m_object;
    const RFElementPlace m_place; // before the pass: the pages of a 3D view are laid out for it
    // Members are initialized in the order of their declaration, so this has to stay below
    // m_place, which it is taken from.
    const int m_row;
    const RFRowPass m_pass;
    CVAccessibleFacts m_facts;
};

} // namespace

const RFColumnGob* RFElement::column() const {
    return object->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(object) : nullptr;
}

// The tests go from the special to the general. An entry is recognised before its list, and the
// query modes come before the edit style, since in them a column can be edited in another way than
// in its rows. So to ask about the list of an entry, pass element.cell().
RFElementKind rfElementKind(const RFInstance& instance, const RFElement& element) {
    using enum RFElementKind;
    const RFColumnGob* column = element.column();
    const RFObjectKind kind = element.object->kind;
    if (!column)
        return kind == RFObjectKind::button                                  ? button
               : kind == RFObjectKind::text || kind == RFObjectKind::compute ? text
                                                                             : other;
    if (element.entry >= 0)
        return entry;
    if (rfIsQuerySortRow(instance, element.row))
        return list;
    if (rfInstanceUsesQueryPlainEdit(instance, *column, element.row))
        return edit;
    switch (column->edit.control().form) {
    case RFEditForm::checkBox:
        return checkBox;
    case RFEditForm::radioButtons:
        // Without a choice, the element is the item as a whole and not one of its buttons.
        return element.choice >= 0 ? radioButton : edit;
    case RFEditForm::reportList:
        return reportList;
    case RFEditForm::list:
        return list;
    case RFEditForm::field:
    case RFEditForm::mask:
    case RFEditForm::richText:
        break;
    }
    // Fields, masks and rich text may also offer a list although their edit style does not say so.
    return rfHasImpliedList(instance, *column) ? list : edit;
}

CVAccessibleFacts rfElementFacts(const RFElementReport& report, const RFElement& element) {
    return Describer(report, element).describe();
}

// Reads the text without composing the other facts, so it does not look for the focus or the rest
// of the line.
std::optional<std::u16string> rfElementValue(const RFElementReport& report, const RFElement& element) {
    return Describer(report, element).value();
}

std::u16string rfFigureHeading(const RFElementReport& report, const RFElement& element, const RFReadTable& table) {
    return Describer(report, element).headingOfFigure(table);
}

// Empty for a row that is announced as a whole, or has no values. A number alone does not name the row: it would sound
// like the value of an empty item.
std::u16string rfElementRowTitle(const RFElementReport& report, const RFElement& element) {
    constexpr int kMostValues = 3;
    constexpr size_t kLongest = 40;
    std::u16string title;
    // Elements of nested reports and a cell that is read alone are not announced with the whole
    // line, so they keep their title.
    const bool isOfLine = !report.isNested() && !rfIsReadAlone(report.control(), element);
    if (element.row < 0 || (isOfLine && rfIsWholeLineCurrent(report.control())))
        return title;
    const RFInstance& instance = report.instance();
    // In query mode the rows hold conditions, and their status is not asked for.
    if (!instance.isQueryMode && instance.columns->primary.row(element.row).status() == RFRowStatus::isNew)
        return u"New row";
    int values = 0;
    for (RFElement other : rfElementsOfBand(instance, element.object->band)) {
        // Set on the copy before its place and value are asked for, as both depend on the row.
        other.row = element.row;
        if (other.object->kind == RFObjectKind::text || !report.place(other).isVisible)
            continue;
        const std::u16string whole = rfElementValue(report, other).value_or(u"");
        // Without a line break, find_first_of gives npos, the largest number, so the limit of 40
        // applies. A text that begins with a line break counts as empty.
        const std::u16string_view value =
            std::u16string_view(whole).substr(0, std::min(kLongest, whole.find_first_of(u"\r\n")));
        // The element's own value is not repeated in the title, but it still counts below.
        if (!value.empty() && other.object != element.object)
            title.append(title.empty() ? u"" : u" ").append(value);
        // Ends at the first value with a letter, or after three values. 1042, 7, Oslo gives "1042
        // 7 Oslo", and 1, 2, 3, 4 gives "1 2 3". If the element itself comes first and has
        // letters, the title stays empty.
        if (std::ranges::any_of(value, ShrIsAlphabetic) || (!value.empty() && ++values == kMostValues))
            break;
    }
    return title;
}

std::u16string rfAccessibleNameFromText(std::u16string_view label) {
    std::u16string name(label);
    // "Save &as" becomes "Save as". The marker goes first, so that it does not use up one of the
    // allowed units.
    if (const size_t marker = markerOf(label); marker != label.npos)
        name.erase(marker, 1);
    return name.substr(0, kLongestName);
}

std::u16string rfAccessibleShortcutFromText(std::u16string_view label) {
    const size_t marker = markerOf(label);
    // "Save &as" gives the text for the Alt key followed by "a", with the letter in the case that
    // the label has.
    return marker == label.npos ? std::u16string() : rfLoadMessage(RFMessage::altKey) + label[marker + 1];
}

int rfElementEntryCount(RFInstance& instance, const RFElement& cell) {
    const RFElementKind kind = rfElementKind(instance, cell);
    if (rfElementBranch(instance, cell)) // readers would tell all of them as its name
        return 0;
    if (kind == RFElementKind::list)
        return int(codesOf(instance, cell).entries.size());
    RFDropDownReport* rows =
        kind == RFElementKind::reportList ? RFDropDownReport::of(instance, *cell.column()) : nullptr;
    // The smaller of the two numbers, so that an index below the count is valid both as a row of
    // the report and as an entry.
    return rows ? std::min(rows->child().report->RowCount(), int(rows->entries().size())) : 0;
}

RFToldEntries rfElementToldEntries(RFRowframeCtrl& control, const RFElement& cell) {
    constexpr int kMost = 50;
    RFInstance& instance = control.instance();
    const int all = rfElementEntryCount(instance, cell);
    if (all <= kMost)
        return {0, all};
    const bool isEdited = control.editor().hasItem() && rfElementIsCurrent(control, cell);
    // The editor's choice may not be in the row yet, so an item that is being edited is asked
    // there.
    const std::u16string code = isEdited ? control.editor().chosenCode().value_or(u"")
                                         : rfChoiceItemText(instance, *cell.column(), rfElementRow(instance, cell));
    // A code that is not in the list gives -1, and the entries are told from the start.
    const int chosen = std::max(0, rfElementEntryWith(instance, cell, code));
    // With 120 entries and 73 chosen, 73 - 23 = 50 is the first, and entries 50 to 99 are told.
    // With 110 chosen, it is 100, and the 20 that remain are told.
    const int first = chosen - chosen % kMost; // a reader that steps through them finds the same ones for a while
    return {first, std::min(kMost, all - first)};
}

std::optional<RFCodeTableEntry> rfElementEntry(RFInstance& instance, const RFElement& element) {
    // This test protects both accesses below. An index below the count also proves that the
    // drop-down report exists, which is why its pointer is not tested again.
    if (element.entry < 0 || element.entry >= rfElementEntryCount(instance, element.cell()))
        return std::nullopt;
    // Asked for the cell, as the element itself would be of the kind `entry`.
    if (rfElementKind(instance, element.cell()) == RFElementKind::list)
        return codesOf(instance, element).entries[size_t(element.entry)];
    const auto& row = RFDropDownReport::of(instance, *element.column())->entries()[size_t(element.entry)];
    return RFCodeTableEntry{row.display, row.code()};
}

int rfElementEntryWith(RFInstance& instance, const RFElement& cell, std::u16string_view code) {
    if (rfElementKind(instance, cell) == RFElementKind::list)
        return codesOf(instance, cell).findValue(code);
    RFDropDownReport* rows = RFDropDownReport::of(instance, *cell.column());
    const int entry = rows ? rows->findData(code) : -1;
    // A row that has the code but is no choice counts as not found.
    return rows && rows->isChoice(entry) ? entry : -1;
}
