// The sort dialog. Users drag columns into the list of sort keys, within that list, and out of it.
#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/drag_lists.h"
#include "rf/control/dialogs/report_dialog.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/output/bands/people_order.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using namespace sortDialog;
using Spot = RFDragLists::Spot;

// The column of the key list that holds "a" or "d". The entry itself is in the column that the
// list functions use by default.
constexpr int kDirection = 2;

// The constructor fills one list with what can be sorted by and another with the present sort
// keys. drop() and edit() change the lists, heard() checks the keys on OK, and order() turns them
// back into sort text. The report's own order is not touched here: rfSetSortOrAsk sets it from the
// result.
class SortDialog final : public RFReportDialog {
public:
    explicit SortDialog(RFInstance& instance)
        : RFReportDialog(instance, kTable, help, &RFHelpSettings::setSort),
          m_lists(instance.extensions, m_dialog,
                  {std::bind_front(&SortDialog::drop, this), std::bind_front(&SortDialog::edit, this)}) {
        m_lists.add(sources, u"crosstab");
        m_lists.add(keys, u"sort_expr", CVKey::space);
        // The rows can belong to another report than the one that asks. Columns, computes and keys
        // are then taken from that one.
        const RFInstance& source = rfColumnSource(instance);
        for (const int number : rfListedColumns(source))
            m_lists.insert({sources}, entryOf(source.columns->columns[size_t(number)], number));
        // As in rfListedColumns, a crosstab is read from its design. Only computes of the detail
        // band are offered, and only named ones, since the name becomes the entry.
        const RFInstance* const design = rfDesignCopyOf(source);
        for (const auto& object : (design ? *design : source).report->detail->objects)
            if (object->kind == RFObjectKind::compute && !object->name.empty())
                m_lists.insert({sources}, object->name);
        std::u16string before;
        // Only neighbours are compared. Two keys in a row that both lead to "state" make one
        // entry, but state, city, state stays three.
        for (const RFSortKey& key : source.columns->sortKeys)
            // A column with a code table has two keys, for texts and for codes: they are one entry here.
            if (std::u16string name = nameFor(ShrTrim(key.key->source)); name != before) {
                // insert() gives the row of the new entry, and the direction goes beside it. Of
                // two merged keys the first decides the direction.
                m_lists.setText({keys, m_lists.insert({keys}, name)}, key.isDescending ? u"d" : u"a", kDirection);
                before = std::move(name);
            }
        // Must follow the filling, as it builds its words from the entries in the list of sources.
        if (m_isForPeople)
            speakToPeople();
        m_lists[sources].control().takeFocus();
    }

    // Rows "name" with a and "id" with d give "name a id d " with a blank at the end. An emptied
    // list gives a single blank, so callers never get an empty text.
    std::u16string order() const {
        std::u16string text;
        for (int row = 1; row <= m_lists.count(keys); ++row)
            text += m_lists.text({keys, row}) + u' ' + m_lists.text({keys, row}, kDirection) + u' ';
        return text.empty() ? u" " : text;
    }

private:
    static std::u16string entryOf(const RFColumnDef& column, int number) {
        const bool isExplained =
            !column.databaseName.empty() && column.databaseName.find(u"*/") == column.databaseName.npos;
        return !column.name.empty()
                   ? column.name
                   : rfFormatMessage(isExplained ? u"#%d /* %s */" : u"#%d", {number, column.databaseName});
    }

    // Undoes rfSortKeyOf by trying the columns until one gives the same expression. An expression
    // that belongs to no column stays as it is.
    std::u16string nameFor(std::u16string_view expression) const {
        const RFInstance& source = rfColumnSource(m_instance);
        for (const RFColumnDef& column : source.columns->columns)
            if (expression == rfSortKeyOf(source, column.name))
                return column.name;
        return std::u16string(expression);
    }

    // People know columns by their headings. The entries stay names, and the lists show words for them.
    void speakToPeople() {
        // Builds a code table of pairs, heading, tab, name, with a slash after each. The column
        // qty with the heading "Amount:" adds "Amount", a tab and "qty/".
        const RFRowframe& report = *rfColumnSource(m_instance).report;
        std::u16string words;
        for (int row = 1; row <= m_lists.count(sources); ++row) {
            const std::u16string name = m_lists.text({sources, row});
            std::u16string heading = rfPrintedHeading(report, name, report.FindObjectByName(name));
            // A tab or line break inside a heading would be mistaken for part of the table's own
            // syntax.
            std::ranges::replace_if(
                heading, [](char16_t c) { return c < u' '; }, u' ');
            if (heading.ends_with(u':')) // of a form
                heading.pop_back();
            // Slashes inside the words are doubled, because a single one ends the pair. A column
            // without a heading gets no pair.
            if (!heading.empty())
                words += ShrDoubled(heading, u"/") + u'\t' + ShrDoubled(name, u"/") + u'/';
        }
        // Both lists need the same table, since entries are copied from one to the other as names.
        // The words are escaped because they stand between quotes in the request.
        for (const int list : {sources, keys})
            m_lists[list].modify(u"entry.edit.codetable=yes entry.values=\"" + rfSyntaxEscapeText(words) + u'"');
        m_dialog.setText(howTo, u"Double-click a column, or press Space, to sort by it. Delete takes it out again.");
        m_dialog.setText(sourcesTitle, u"Columns");
        m_dialog.setText(keysTitle, u"Sorted by");
        m_dialog.setShown(toEdit, false);
        m_dialog.setShown(byKeys, false);
    }

    // A key dropped within its list moves, and one dropped elsewhere is removed. A source dropped
    // on the keys is copied and stays among the sources. A source dropped outside the keys changes
    // nothing.
    void drop(Spot from, Spot before) {
        if (from.list == keys)
            before.list == keys ? m_lists.move(from, before.row) : m_lists.remove(from);
        else if (before.list == keys)
            m_lists.insert(before, m_lists.text(from));
    }

    void edit(Spot spot) {
        // With headings shown, editing a source means sorting by it: it is treated as dropped on
        // the key list without a particular row, as in the constructor.
        if (m_isForPeople && spot.list == sources)
            return drop(spot, {keys});
        // Only keys can be edited as expressions, and their columns can be looked up only while
        // the report is there.
        if (spot.list != keys || !hasReport())
            return;
        // When the expression dialog is cancelled, the key keeps its text.
        if (const auto text = rfExpressionDialog(rfColumnSource(m_instance),
                                                 {.text = m_lists.text(spot), .owner = m_dialog.asParent()}))
            m_lists.setText(spot, *text);
    }

    void heard(int id, CVNotice notice) override {
        // Text still being typed in the key list is accepted first, so that the check below sees
        // it. If it is refused, the dialog stays open.
        if (id != kOkButton || notice != CVNotice::clicked || !rfAcceptText(m_lists[keys].report()))
            return;
        for (int row = 1; row <= m_lists.count(keys); ++row) {
            if (rfInstanceCompileExpr(rfColumnSource(m_instance), m_lists.text({keys, row}), RFExprKind::any))
                continue;
            // Checked before the warning, which needs the report for its title.
            m_instance.stopIfEnded();
            warn(rfLoadMessage(RFMessage::sortNotValid));
            // The first key that does not compile is made current, selected and given the focus.
            // The dialog stays open, and later keys are checked at the next OK.
            rfSetCurrentItem(m_lists[keys].report(), row, 0);
            m_lists.select({keys, row});
            return m_lists[keys].control().takeFocus();
        }
        // Reached only when every key compiles, which includes an empty list. The 1 tells
        // rfSortDialog that this was not a Cancel.
        end(1);
    }

    // Read once, so the dialog keeps one manner of speaking while it is open.
    const bool m_isForPeople = rfFormHabits(m_instance).dialogsShowHeadings();
    RFDragLists m_lists;
};

} // namespace

std::optional<std::u16string> rfSortDialog(RFInstance& instance) {
    if (!RFReportDialog::mayOpen(instance))
        return {};
    SortDialog dialog(instance);
    // The order is read from the lists, so the dialog object must still exist after run() returns.
    return dialog.run() ? std::optional(dialog.order()) : std::nullopt;
}

int rfSetSortOrAsk(RFRowframe& report, const char16_t* text) {
    if (text)
        return report.SetSort(text); // the host's own order is not changed
    const std::optional<std::u16string> order = rfSortDialog(report.instance);
    const bool isOfPeople = rfFormHabits(report.instance).groupsStayWhole();
    // Only an order chosen in the dialog is rearranged for whole groups. No answer counts as
    // failure and leaves the sort as it was.
    return order ? report.SetSort(isOfPeople ? rfOrderForPeople(report, *order) : *order) : RF_FAILED;
}
