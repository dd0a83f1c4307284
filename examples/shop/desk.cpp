// Orders: a list, the one that is chosen as a form, and one Save.
//
//     example-desk examples/shop out/sales.db
#include "report_widget.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMainWindow>
#include <QMessageBox>
#include <QSplitter>
#include <QToolBar>

// Edits orders in two reports side by side that show the same rows. The list owns the rows and has
// the login, so retrieving, saving and counting changes go through it, and the form only shares.
// Each report moves the other when its row changes. Reloading and closing ask mayLeave first,
// because both would drop unsaved changes.
class Desk : public QMainWindow {
public:
    Desk(const QString& folder, const QString& database)
        : m_list(*new ReportWidget(folder, "order_list", RF_VERTICAL_BAR | RF_SELECTS_CURRENT_ROW)),
          m_form(*new ReportWidget(folder, "order_form")) {
        auto* const parts = new QSplitter;
        parts->addWidget(&m_list);
        parts->addWidget(&m_form);
        setCentralWidget(parts);

        QToolBar& tools = *addToolBar("Orders");
        tools.addAction("&New", [this] { add(); });
        tools.addAction("&Delete", [this] { remove(); });
        tools.addAction("&Save", [this] { save(); })->setShortcut(QKeySequence::Save);
        tools.addAction("&Reload", [this] { mayLeave() && rfRetrieve(m_list.window(), nullptr, 0); });

        rfSetDBvendor(m_list.window(), u"SQLite");
        rfSetDBdatabase(m_list.window(), asText(database));
        rfShareData(m_form.window(), m_list.window());
        m_list.heard = follower(m_list, m_form);
        m_form.heard = follower(m_form, m_list);
        rfRetrieve(m_list.window(), nullptr, 0);
    }

protected:
    void closeEvent(QCloseEvent* event) override { event->setAccepted(mayLeave()); }

private:
    // Wherever people go in one report, the other goes as well, unless a text that was typed there is refused.
    static std::function<int(int, const int64_t*)> follower(const ReportWidget& report, ReportWidget& other) {
        // The two handlers call each other, but it ends soon: when the list goes to row 3 the form
        // follows, and the list's goTo(3) then finds row 3 current and does nothing.
        return [&](int event, const int64_t*) {
            if (event == RF_ROW_FOCUS_CHANGED)
                other.goTo(report.row());
            return event == RF_ROW_FOCUS_CHANGING && !other.acceptText();
        };
    }
    void add() {
        // Inserting does not fail on a refused text, so this has to be asked first.
        if (!m_form.acceptText())
            return;
        m_form.goTo(rfInsertRow(m_list.window(), 0));
        rfWinProc(m_form.window(), RFM_NAVIGATE2, 0, 0); // to its first field
        m_form.setFocus();
    }
    void remove() { // nothing brings a row back that its host deletes
        // The 0 below means the list's current row. A row that the database knows leaves it only
        // with the next save.
        if (QMessageBox::question(this, "Delete", "Delete this order?") == QMessageBox::Yes)
            rfDeleteRow(m_list.window(), 0);
    }
    // Deleted rows are not in the modified count, so an order that was only deleted needs the
    // second question.
    bool hasChanges() const {
        return rfWinProc(m_list.window(), RFM_MODIFIEDCOUNT, 0, 0) > 0 ||
               rfWinProc(m_list.window(), RFM_DELETEDCOUNT, 0, 0) > 0;
    }
    // When something is wrong, the report tells the user.
    bool save() { return rfUpdate(m_list.window()) == 0 && !hasChanges(); }
    bool mayLeave() {
        if (!hasChanges())
            return true;
        const auto answer = QMessageBox::question(this, "Orders", "Save the changes?",
                                                  QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel);
        // Save counts only when nothing is left unsaved: with one row refused, save gives false
        // and the window stays, or the reload is left out.
        return answer == QMessageBox::Discard || (answer == QMessageBox::Save && save());
    }

    ReportWidget &m_list, &m_form;
};

int main(int count, char** words) {
    const QApplication application(count, words);
    if (count != 3)
        return qWarning("desk FOLDER DATABASE"), 1;
    Desk desk(words[1], words[2]);
    desk.setWindowTitle("Orders");
    desk.resize(640, 360);
    desk.show();
    return QApplication::exec();
}
