// Query mode over many rows next to few, and the filter dialog next to the toolkit's own with the same controls.
#include "include/rowframe/dialogs.h"

#include "bench/ratio.h"
#include "platform/desktop/application.h"
#include "platform/dialogs/user.h"
#include "rf/engine/expr/function_templates.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <QtWidgets>

namespace {

RFWindow windowWith(int rows) {
    // Comes first because Qt needs its application object before any widget is made.
    cvEnsureApplication(true);
    char16_t error[256];
    RFInstance* instance = rfCompile(uR"x(release 25; rowframe(units=1) detail(height=20) summary(height=20)
        table(column=(type=long name=id dbname="id") retrieve="select id from t")
        column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
        compute(band=footer expression="sum(id for all)" x="0" y="0" width="90" height="18") footer(height=20))x",
                                     error, nullptr);
    const RFWindow window =
        rfCreateWindow(nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR, 0, 0, 600, 400, 0, nullptr, nullptr, instance);
    // The rows go straight into the buffer, with no database behind them. Rows count from 0 and
    // columns from 1, so row 3 holds the id 3.
    for (int row = 0; row < rows; ++row)
        instance->columns->primary.PutItem(row, 1, RFValueView::ofLong(row));
    // Told once after the loop: the buffer was filled directly, and a call per row would be made a
    // million times for the large window.
    rfInstanceRowsChanged(*instance, {});
    cvProcessMessages();
    return window;
}

void queryModeOnAndOff(benchmark::State& state) {
    // Makes the timed work for one window, which is captured by value because the parameter is
    // gone when the closure runs. One run switches on and then off, so each round starts from the
    // same state.
    const auto switches = [](RFWindow window) {
        return [window] {
            for (const char16_t* request : {u"rowframe.querymode=yes", u"rowframe.querymode=no"}) {
                if (rfModify(window, request))
                    std::abort();
                cvProcessMessages(); // paints
            }
        };
    };
    const RFWindow many = windowWith(1'000'000), few = windowWith(50);
    compareWithYardstick(state, switches(many), switches(few));
    rfDestroyWindow(many);
    rfDestroyWindow(few);
}
BENCHMARK(queryModeOnAndOff)->Iterations(40);

void closeOnceShown() {
    // Must be called before the dialog opens, since a modal dialog blocks its caller. The timer of
    // 0 ms fires in the dialog's own event loop.
    QTimer::singleShot(0, [] {
        // Pending events are handled before closing, so the dialog's first showing is part of the
        // measured time.
        QCoreApplication::processEvents();
        QApplication::activeModalWidget()->close();
    });
}

void bareDialog(const QStringList& functions) {
    // Widgets put into the layout become children of the dialog and are deleted with it at the end
    // of the function.
    QDialog dialog;
    auto* grid = new QGridLayout(&dialog);
    grid->addWidget(new QPlainTextEdit, 0, 0, 1, 9);
    // The nine buttons take columns 0 to 8, exactly the width of the editor above them.
    for (int column = 0; const char* text : {"<", ">", "<=", ">=", "(", ")", "Verify", "OK", "Cancel"})
        grid->addWidget(new QPushButton(QLatin1String(text)), 1, column++);
    for (int column = 0; const QStringList& entries : {functions, QStringList(QStringLiteral("id"))}) {
        auto* list = new QListWidget;
        list->addItems(entries);
        grid->addWidget(new QLabel(QStringLiteral("Functions:")), 2, column, 1, 4);
        // std::exchange places this list at the current column and moves on to 4 for the next one.
        // The label has to be added before it, while column still has its old value.
        grid->addWidget(list, 3, std::exchange(column, 4), 1, 4);
    }
    closeOnceShown();
    dialog.exec();
}

void openFilterDialog(benchmark::State& state) {
    const RFWindow window = windowWith(50);
    cvSetUserPresent(true);
    QStringList functions;
    for (const std::u16string& function : rfFunctionTemplates())
        functions << QString::fromStdU16String(function);
    // The comma operator sets the timer first; only then does the call open the dialog that the
    // timer closes.
    compareWithYardstick(
        state, [&] { closeOnceShown(), rfSetFilter(window, nullptr); }, [&] { bareDialog(functions); });
    rfDestroyWindow(window);
}
BENCHMARK(openFilterDialog)->Iterations(40);

} // namespace

BENCHMARK_MAIN();
