// The crosstab dialog. Users drag source columns into the lists of columns, rows and values, between these lists, and
// out of them.
#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/drag_lists.h"
#include "rf/control/dialogs/report_dialog.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"

namespace {

using namespace crosstabDialog;
using Spot = RFDragLists::Spot;

// A click on OK, a drag or a key ends in drop, edit or heard. m_lists calls the first two through
// the functions bound in the constructor, so they can run as soon as the lists exist. The user's
// choice lives only in the three target lists, from which texts reads it before and after the
// dialog runs.
class CrosstabDialog final : public RFReportDialog {
public:
    CrosstabDialog(RFInstance& instance, RFInstance& source, const RFCrosstabLists& lists)
        : RFReportDialog(instance, kTable, help, &RFHelpSettings::setCrosstab), m_source(source),
          m_lists(instance.extensions, m_dialog,
                  {std::bind_front(&CrosstabDialog::drop, this), std::bind_front(&CrosstabDialog::edit, this)}) {
        // The letter sends an entry from another list to the end of this one. The sources have no
        // key, so they take no entries and drop never gets them as its target.
        for (const auto& [list, key] :
             {std::pair(sources, CVKey::none), {columns, CVKey('C')}, {rows, CVKey('R')}, {values, CVKey('V')}})
            m_lists.add(list, u"crosstab", key);
        for (const std::u16string& name : rfCrosstabSourceEntries(source))
            m_lists.insert({sources}, name);
        fill(columns, lists.columns);
        fill(rows, lists.rows);
        fill(values, lists.values);
        // The box is shown as ticked but cannot be changed, as the result is dynamic in any case.
        m_dialog.setValue(isDynamic, 1);
        m_dialog.setEnabled(isDynamic, false);
        m_lists[sources].control().takeFocus();
    }

    RFCrosstabTexts texts() const { return {joined(columns), joined(rows), joined(values)}; }

private:
    void fill(int list, const std::vector<RFProperty>& expressions) {
        for (const RFProperty& expression : expressions)
            m_lists.insert({list}, expression->source);
    }

    // Rows count from 1. The entries "city" and "year" give "city, year", and an empty list gives
    // an empty text.
    std::u16string joined(int list) const {
        std::u16string text;
        for (int row = 1; row <= m_lists.count(list); ++row)
            text += (row > 1 ? u", " : u"") + m_lists.text({list, row});
        return text;
    }

    bool isComplete() const { return m_lists.count(columns) && m_lists.count(rows) && m_lists.count(values); }

    // Numbers are added up, everything else is counted.
    std::u16string asValue(const std::u16string& entry) {
        std::u16string message;
        const auto compiled = rfExprCompile(*m_source.names, entry, RFExprKind::any, RFExprForm::whole, message);
        if (!message.empty())
            warn(message);
        // A numeric column "salary" becomes "sum(salary for crosstab)", a text column "name"
        // becomes "count(name for crosstab)". An entry that does not compile is counted too, after
        // the warning.
        return (compiled && rfIsNumeric(compiled->tree->type) ? u"sum(" : u"count(") + entry + u" for crosstab)";
    }

    // A target list of 0 means outside all lists. Nothing is inserted then, and the entry is only
    // removed from its own list, unless that is the sources.
    void drop(Spot from, Spot before) {
        if (from.list == before.list)
            return m_lists.move(from, before.row);
        if (!hasReport())
            return;
        const std::u16string entry = m_lists.text(from);
        // Values hold aggregates while columns and rows hold plain expressions, so an entry is
        // wrapped on its way into the values and reduced to the argument of its aggregate on its
        // way out.
        if (before.list == values)
            m_lists.insert(before, asValue(entry));
        else if (const auto key = from.list == values ? rfCrosstabArgumentOf(entry) : entry; key && before.list != 0)
            m_lists.insert(before, *key);
        // Sources are copied, so that one column can be used several times. The insertion above
        // went to another list, so from.row still names the same entry.
        if (from.list != sources)
            m_lists.remove(from);
        m_dialog.setEnabled(kOkButton, isComplete());
    }

    // The sources stay as they are. Since mayBeEmpty is left false, the expression dialog does not
    // accept an empty text, and cancelling keeps the old one.
    void edit(Spot spot) {
        if (spot.list == sources || !hasReport())
            return;
        if (const auto text = rfExpressionDialog(m_source, {.text = m_lists.text(spot), .owner = m_dialog.asParent()}))
            m_lists.setText(spot, *text);
    }

    // The test is repeated here because a click can also come from Enter in a list, and drop is
    // what updates the state of the button.
    void heard(int id, CVNotice notice) override {
        if (id == kOkButton && notice == CVNotice::clicked && isComplete())
            end(1);
    }

    RFInstance& m_source;
    RFDragLists m_lists;
};

struct Answer {
    RFCrosstabTexts texts;
    bool isChanged;
};

std::optional<Answer> ask(RFInstance& instance, RFInstance& source) {
    // The saved lists must compile against the source's columns. If they do not, the user gets a
    // message and no dialog opens.
    const auto lists = RFCrosstabLists::compile(source, rfFindCrosstabObject(instance)->lists);
    if (!lists) {
        rfShowMessage(instance, rfLoadMessage(RFMessage::crosstabOfOtherSource));
        return std::nullopt;
    }
    CrosstabDialog dialog(instance, source, *lists);
    // Taken from the filled dialog rather than from the saved lists, so that both sides of the
    // comparison were joined in the same way.
    const RFCrosstabTexts before = dialog.texts();
    if (!dialog.run())
        return std::nullopt;
    const RFCrosstabTexts texts = dialog.texts();
    return Answer{texts, texts != before};
}

} // namespace

bool rfCrosstabDialog(RFInstance& instance) {
    RFCrosstabRF* const crosstab = RFCrosstabRF::of(instance);
    const auto source = crosstab && RFReportDialog::mayOpen(instance) ? crosstab->GetDerivedSource() : nullptr;
    const std::optional<Answer> answer = source ? ask(instance, *source) : std::nullopt;
    // Unchanged lists need no new definition, but only if the crosstab is already dynamic.
    // Otherwise redefine runs even with the same texts.
    if (answer && !answer->isChanged && instance.report->settings.hasDynamicCrosstab)
        return true;
    // Without an answer redefine is not called, and the report is not marked as modified.
    if (!answer || !crosstab->redefine(answer->texts))
        return false;
    instance.report->settings.isModified = true;
    RFModifyContext context(instance, u"");
    context.effects = {RFModifyEffect::relayout, RFModifyEffect::scroll};
    rfModifyRefresh(context);
    return true;
}
