// The filter dialog and the expression dialog: a text, with columns, functions and signs to put into it.
#include "platform/dialogs/user.h"
#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/report_dialog.h"
#include "rf/engine/expr/function_templates.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

namespace {

// An unnamed column shows its number and the last part of its database name: column 3 with
// "emp.salary" gives "#3=salary". If there is neither a dot nor a bracket, npos + 1 wraps to 0 and
// the whole name is taken.
std::u16string entryOf(const RFColumnDef& column, int number) {
    if (!column.name.empty())
        return column.name;
    const std::u16string& name = column.databaseName;
    const size_t dot = name.rfind(u'.');
    return rfFormatMessage(u"#%d=%s", {number, name.substr((dot != name.npos ? dot : name.rfind(u')')) + 1)});
}

// Fills the lists, puts picked entries and signs into the text, and closes on OK only if check
// agrees. Derived dialogs supply check and may narrow what is selected after an insertion.
class ExpressionDialog : public RFReportDialog {
public:
    std::u16string text() const {
        const std::u16string typed = m_dialog.text(m_table.text);
        // Blanks alone count as empty. Any other text is returned untrimmed, so that positions
        // found in it also fit the text field.
        return ShrTrim(typed).empty() ? u"" : typed;
    }

protected:
    ExpressionDialog(RFInstance& instance, const RFInstance& source, const CVExpressionTemplate& table,
                     std::u16string RFHelpSettings::*topic, std::u16string_view text)
        : RFReportDialog(instance, table.dialog, table.help, topic), m_table(table) {
        std::vector<CVListEntry> columns, functions;
        for (const int number : rfListedColumns(source)) {
            const std::u16string& entry =
                columns.emplace_back(CVListEntry{entryOf(source.columns->columns[size_t(number)], number)}).text;
            // What is inserted differs from what is listed. A name that starts with a letter goes
            // in as it is, while "#3=salary" goes in as " #3 ". The order must stay that of the
            // list, since heard looks up the reference by the picked entry's index.
            m_references.push_back(u' ' + (ShrIsAlphabetic(entry[0]) ? entry : u'#' + ShrIntegerText(number)) + u' ');
        }
        for (std::u16string& function : rfFunctionTemplates())
            functions.push_back({std::move(function)});
        m_dialog.setEntries(table.columns, columns);
        m_dialog.setEntries(table.functions, functions);
        m_dialog.setText(table.text, text);
        m_dialog.focus(table.text);
    }

    // Tells the user what is wrong, and with `praises` also that nothing is.
    virtual bool check(const std::u16string& text, bool praises) = 0;
    // The part of an inserted text that is selected, so that typing replaces it: the arguments of a function.
    virtual std::u16string_view placeholder(std::u16string_view inserted) const {
        // For "round(x, 2)" this is "x, 2". The result must be a part of the given text, even when
        // it is empty, because insert works out its position from the two pointers.
        const size_t open = inserted.find(u'('), close = inserted.find(u')');
        return open < close && close != inserted.npos ? inserted.substr(open + 1, close - open - 1)
                                                      : inserted.substr(0, 0);
    }

    // The message names an unknown name, which is then selected in the text, so that typing replaces it.
    void complain(const std::u16string& problem, RFInstance& source, std::u16string_view text) {
        // The name is a view into the given text, from which its position is worked out below. The
        // text must therefore be exactly what stands in the field.
        const std::u16string_view name = rfUnknownName(source, text);
        warn(name.empty() ? problem : rfFormatMessage(u"%s\n\nThere is no '%s'.", {problem, name}),
             RFMessage::plainTitle);
        if (!name.empty())
            m_dialog.select(m_table.text, size_t(name.data() - text.data()), name.size());
        m_dialog.focus(m_table.text);
    }

private:
    void heard(int id, CVNotice notice) override {
        // A value below 0 means that nothing is picked. The selection is cleared after use, so
        // that the same entry can be picked again.
        if (notice == CVNotice::picked && m_dialog.value(id) >= 0) {
            insert(id == m_table.columns ? m_references[size_t(m_dialog.value(id))] : m_dialog.text(id));
            m_dialog.setValue(id, -1);
        } else if (notice != CVNotice::clicked) {
            return;
        } else if (id == kOkButton) {
            // check has already told the user what is wrong, so a refusal only beeps and leaves
            // the dialog open.
            check(text(), false) ? end(1) : cvBeep();
        } else if (id == m_table.verify) {
            check(text(), true);
            m_dialog.focus(m_table.text);
        } else {
            // The remaining buttons carry signs as their labels, so "+" puts in " + ".
            insert(u' ' + m_dialog.text(id) + u' ');
        }
    }

    bool commanded(int id, int code) override {
        constexpr int kSelectionChanged = 1;
        // A changed selection in one of the two lists is handled as a pick, by the same path in
        // heard. Other commands and controls give false.
        const bool isPick = code == kSelectionChanged && (id == m_table.columns || id == m_table.functions);
        if (isPick)
            heard(id, CVNotice::picked);
        return isPick;
    }

    void insert(const std::u16string& inserted) {
        const std::u16string_view selected = placeholder(inserted);
        // With "round(x, 2)" the selection starts at 6 and is 4 long, so that typing replaces the
        // arguments.
        m_dialog.insert(m_table.text, inserted, size_t(selected.data() - inserted.data()), selected.size());
        m_dialog.focus(m_table.text);
    }

    const CVExpressionTemplate& m_table;
    std::vector<std::u16string> m_references; // by entry of the columns
};

class FilterDialog final : public ExpressionDialog {
public:
    // The filter, the listed columns and the check all come from the column source, which may be
    // another instance than the one that owns the dialog.
    explicit FilterDialog(RFInstance& instance)
        : ExpressionDialog(instance, rfColumnSource(instance), kFilterDialog, &RFHelpSettings::setFilter,
                           rfColumnSource(instance).report->table->filter) {}

private:
    bool check(const std::u16string& text, bool praises) override {
        // An empty filter is valid and is not checked any further.
        const std::u16string error = text.empty() ? u"" : errorIn(text);
        if (!error.empty())
            complain(error, rfColumnSource(m_instance), text);
        else if (praises)
            warn(rfLoadMessage(RFMessage::filterValid), RFMessage::plainTitle);
        return error.empty();
    }

    std::u16string errorIn(std::u16string_view text) const {
        constexpr std::u16string_view kBinaryMark = u" \\s";
        // Trimmed first, so that blanks at the end do not hide the mark. "name = 'A' \s" is
        // checked as "name = 'A'", but the dialog still returns the text with the mark.
        text = ShrTrim(text);
        text.remove_suffix(text.ends_with(kBinaryMark) ? kBinaryMark.size() : 0);
        return rfFilterProblem(rfColumnSource(m_instance), text);
    }
};

class ModifyExpressionDialog final : public ExpressionDialog {
public:
    ModifyExpressionDialog(RFInstance& instance, const RFExpressionQuestion& question)
        : ExpressionDialog(instance, instance, kExpressionDialog, &RFHelpSettings::setSortExpression, question.text),
          m_question(question) {
        if (!question.title.empty())
            m_dialog.setTitle(question.title);
    }

private:
    bool check(const std::u16string& text, bool praises) override {
        if (text.empty()) {
            // Here an empty text is valid only if the question allows it. It then closes the
            // dialog and is returned as an empty string, which is not the same as cancelling.
            if (!m_question.mayBeEmpty)
                warn(rfLoadMessage(RFMessage::expressionEmpty), RFMessage::plainTitle);
            return m_question.mayBeEmpty;
        }
        std::u16string error;
        // A rule must give a boolean. Other expressions may have any type.
        const RFExprKind kind = m_question.isRule ? RFExprKind::boolean : RFExprKind::any;
        const bool isValid = rfExprCompile(*m_instance.names, text, kind, RFExprForm::whole, error) != nullptr;
        // Leaves the check if the report has ended by now, before the messages below use it again.
        m_instance.stopIfEnded();
        if (!isValid)
            complain(error.empty() ? rfLoadMessage(RFMessage::expressionEmpty) : error, m_instance, text);
        else if (praises)
            warn(rfLoadMessage(RFMessage::expressionValid), RFMessage::plainTitle);
        return isValid;
    }

    // For a total, only the column is selected.
    std::u16string_view placeholder(std::u16string_view inserted) const override {
        // In "sum(#x for all)" only "#x" is selected. The inherited way would select "#x for all",
        // and typing a column would wipe out the range.
        const size_t mark = inserted.find(u"#x");
        return mark == inserted.npos ? ExpressionDialog::placeholder(inserted) : inserted.substr(mark, 2);
    }

    // Only a reference, so the question must outlive the dialog. It does, because the dialog is a
    // temporary within the call that got the question.
    const RFExpressionQuestion& m_question;
};

// Nothing means that the user cancelled. An empty string is an answer.
std::optional<std::u16string> answerOf(ExpressionDialog&& dialog, const CVParent& owner = {}) {
    return dialog.run(owner) ? std::optional(dialog.text()) : std::nullopt;
}

} // namespace

std::optional<std::u16string> rfFilterDialog(RFInstance& instance) {
    return RFReportDialog::mayOpen(instance) ? answerOf(FilterDialog(instance)) : std::nullopt;
}

std::optional<std::u16string> rfExpressionDialog(RFInstance& instance, const RFExpressionQuestion& question) {
    // When another dialog opens this one, the report needs no visible window.
    const bool mayOpen = question.owner ? cvIsUserPresent() : RFReportDialog::mayOpen(instance);
    return mayOpen ? answerOf(ModifyExpressionDialog(instance, question), question.owner) : std::nullopt;
}

int rfSetFilterOrAsk(RFRowframe& report, const char16_t* text) {
    // Only null asks. An empty text is set like any other filter, and cancelling gives RF_FAILED
    // without a call of SetFilter.
    const std::optional<std::u16string> filter = text ? text : rfFilterDialog(report.instance);
    return filter ? report.SetFilter(*filter) : RF_FAILED;
}
