// A table to edit in a Qt window:  example-qt-window FOLDER REPORT DATABASE
#include "shop/report_widget.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMainWindow>
#include <QStatusBar>

// Shows one report as the whole content of a window and edits it against a SQLite file. The
// constructor names the database before it retrieves; the report's events come back through heard
// and end in the status bar. Closing the window is what saves.
class Window : public QMainWindow {
public:
    Window(const QString& folder, const QString& report, const QString& database)
        : m_table(*new ReportWidget(folder, report, RF_VERTICAL_BAR)) {
        setCentralWidget(&m_table);
        m_table.heard = [this](int event, const int64_t* arguments) {
            if (event == RF_ITEM_CHANGING)
                statusBar()->showMessage(QStringLiteral("Row %1 becomes %2")
                                             .arg(arguments[0])
                                             .arg(reinterpret_cast<const char16_t*>(arguments[2])));
            // Mouse events carry x and y first, so the row stands at index 2 here, and is 0 when
            // no row was hit.
            if (event == RF_DOUBLE_CLICKED)
                statusBar()->showMessage(QStringLiteral("A double click on row %1").arg(arguments[2]));
            return 0;
        };
        rfSetDBvendor(m_table.window(), u"SQLite");
        rfSetDBdatabase(m_table.window(), asText(database));
        rfRetrieve(m_table.window(), nullptr, 0);
    }

protected:
    // The report tells people what is refused, and has it still.
    void closeEvent(QCloseEvent* event) override {
        // An update may leave refused rows out and still give 0, so the count is asked as well.
        // When either test fails, the window stays open.
        event->setAccepted(rfUpdate(m_table.window()) == 0 &&
                           rfWinProc(m_table.window(), RFM_MODIFIEDCOUNT, 0, 0) == 0);
    }

private:
    ReportWidget& m_table;
};

int main(int count, char** words) {
    const QApplication application(count, words);
    if (count != 4)
        return qWarning("qt_window FOLDER REPORT DATABASE"), 1;
    Window window(words[1], words[2], words[3]);
    window.setWindowTitle("Sales");
    window.resize(700, 400);
    window.show();
    return QApplication::exec();
}
