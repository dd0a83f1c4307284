/*
 * Asks for a file with Qt's file dialog, set up from a CVFileQuestion, and turns the outcome into
 * a CVFileAnswer. FileBox applies the question in its constructor and adds the further controls to
 * the dialog's grid. From then on each change of the chosen type updates the default ending and
 * whether the further list is enabled. cvAskForFile runs the box and reads the answer only when it
 * was accepted. The box keeps a reference to the question, which must outlive it.
 */
#include "platform/dialogs/file_box.h"

#include "platform/dialogs/modal.h"
#include "platform/dialogs/spoken_fields.h"
#include "platform/dialogs/user.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

class FileBox : public QFileDialog {
public:
    explicit FileBox(const CVFileQuestion& question) : m_question(question) {
        // The desktop's own box has no room for further controls.
        setOption(DontUseNativeDialog, !question.choices.empty() || !question.checkBoxLabel.empty() || question.help ||
                                           question.isOneOfTypes);
        setAcceptMode(question.isSaving ? AcceptSave : AcceptOpen);
        setFileMode(question.isSaving ? AnyFile : ExistingFile);
        if (!question.title.empty())
            setWindowTitle(cvQtText(question.title));
        for (const CVFileType& type : question.types) {
            // Qt reads the pattern from the parentheses. "CSV" with "*.csv" becomes "CSV (*.csv)",
            // and a name that already ends so is kept.
            const bool namesPattern = type.name.ends_with(u'(' + type.pattern + u')');
            m_filters << cvQtText(namesPattern ? type.name : type.name + u" (" + type.pattern + u')');
        }
        setNameFilters(m_filters);
        selectNameFilter(m_filters.value(question.start.type));
        if (!question.start.file.empty()) {
            const QFileInfo file(cvQtText(question.start.file));
            setDirectory(file.absolutePath());
            selectFile(file.fileName());
        }
        // The option above has to be set first: it makes Qt build its own box, whose grid is
        // extended here.
        if (auto* grid = qobject_cast<QGridLayout*>(layout()))
            addControls(*grid);
        connect(this, &QFileDialog::filterSelected, this, &FileBox::followType);
        // The starting type was selected before the signal was connected, so it is applied by
        // hand.
        followType();
    }

    CVFileAnswer answer() const {
        // The choice is -1 when there is no further list or the type disables it. Without a check
        // box the starting tick is handed back unchanged.
        return {selectedFiles().value(0).toStdU16String(), type(),
                m_choices && m_choices->isEnabled() ? m_choices->currentIndex() : -1,
                m_checkBox ? m_checkBox->isChecked() : m_question.start.isTicked};
    }

private:
    // Runs before the box looks whether there is such a file.
    void accept() override {
        auto* name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        // Qt adds its default suffix only to names without a dot. With "*.csv" chosen, "report.v2"
        // becomes "report.v2.csv" here, while "Data.TXT" stays if "*.txt" is among the types.
        // isOneOfTypes needs at least one type.
        if (m_question.isOneOfTypes && name && !name->text().isEmpty() && !isOfSomeType(name->text()))
            name->setText(name->text() + endingOf(m_question.types[size_t(type())]));
        QFileDialog::accept();
    }
    // Drops the star: "*.csv" gives ".csv".
    static QString endingOf(const CVFileType& type) { return cvQtText(type.pattern).mid(1); }
    bool isOfSomeType(const QString& name) const {
        // A folder counts as fitting, so that a typed folder name gets no ending.
        return QFileInfo(name).isDir() || std::ranges::any_of(m_question.types, [&](const CVFileType& type) {
                   return name.endsWith(endingOf(type), Qt::CaseInsensitive);
               });
    }

    // Falls back to the first type when the selected filter is not in the list.
    int type() const { return std::max(int(m_filters.indexOf(selectedNameFilter())), 0); }

    template <typename Widget>
    Widget* add(QGridLayout& grid, Widget* widget, int id, int row, int column) {
        // The control's number becomes its object name. Adding it to the grid makes the dialog its
        // parent, which deletes it.
        widget->setObjectName(QString::number(id));
        grid.addWidget(widget, row, column);
        return widget;
    }

    void addControls(QGridLayout& grid) {
        // Taken once, before anything is added: the further list, its label and Help share this
        // row, and the check box goes below.
        const int row = grid.rowCount();
        if (auto* name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit")))
            cvSpeakWholeText(*name);
        if (auto* types = findChild<QComboBox*>(QStringLiteral("fileTypeCombo")))
            types->setObjectName(QString::number(kFileTypeList));
        if (!m_question.choices.empty()) {
            m_choices = add(grid, new QComboBox, kFileChoiceList, row, 1);
            for (const std::u16string& choice : m_question.choices)
                m_choices->addItem(cvQtText(choice));
            m_choices->setCurrentIndex(m_question.start.choice);
            cvSpeakChoice(*m_choices);
            add(grid, new QLabel(cvQtText(m_question.choiceLabel)), -1, row, 0)->setBuddy(m_choices);
        }
        if (!m_question.checkBoxLabel.empty()) {
            m_checkBox = add(grid, new QCheckBox(cvQtText(m_question.checkBoxLabel)), kFileCheckBox, row + 1, 1);
            m_checkBox->setChecked(m_question.start.isTicked);
        }
        if (m_question.help) {
            auto* help = add(grid, new QPushButton(QStringLiteral("&Help")), kFileHelpButton, row, 2);
            // Push buttons in a dialog are auto-default, and Enter could press Help instead of
            // accepting the file.
            help->setAutoDefault(false);
            connect(help, &QPushButton::clicked, this, m_question.help);
        }
    }

    void followType() {
        if (m_question.types.empty())
            return;
        const CVFileType& chosen = m_question.types[size_t(type())];
        // The part after the last dot: "*.csv" gives "csv". "*.*" gives a star, which is no
        // ending, so the suffix is cleared.
        const QString ending = cvQtText(chosen.pattern).section(QLatin1Char('.'), -1);
        setDefaultSuffix(ending.contains(QLatin1Char('*')) ? QString() : ending);
        if (m_choices)
            m_choices->setEnabled(chosen.hasChoice);
    }

    const CVFileQuestion& m_question;
    QStringList m_filters;
    QComboBox* m_choices = nullptr;
    QCheckBox* m_checkBox = nullptr;
};

} // namespace

std::vector<CVFileType> cvFileTypes(std::u16string_view list, char16_t separator) {
    // Skipping empty parts drops the one after a closing separator, so "CSV|*.csv|Text|*.txt|"
    // gives four words and two types. No name or pattern may be empty, or the pairs would shift; a
    // last word without a partner is left out.
    const QStringList words = cvQtText(list).split(QChar(separator), Qt::SkipEmptyParts);
    std::vector<CVFileType> types;
    for (qsizetype i = 0; i + 1 < words.size(); i += 2)
        types.push_back({words[i].toStdU16String(), words[i + 1].toStdU16String()});
    return types;
}

std::optional<CVFileAnswer> cvAskForFile(const CVFileQuestion& question, const CVParent& owner) {
    if (!cvIsUserPresent())
        return {};
    FileBox box(question);
    return cvRunModal(box, owner) == QDialog::Accepted ? std::optional(box.answer()) : std::nullopt;
}
