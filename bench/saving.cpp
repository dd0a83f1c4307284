// Rows that were pasted into a window and are saved from there, beside an import of the same lines; and an edit among
// millions of rows that are sorted, with its save, beside one among fifty.
#include "bench/processes.h"
#include "bench/ratio.h"
#include "include/rowframe/editing.h"
#include "platform/files.h"
#include "rf/control/control_window.h"
#include "rf/data/window_saves.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/text/text.h"
#include "tests/support/test_database.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QWidget>

#include <ctime>
#include <fstream>

namespace {

// Both benchmarks use this table. The primary key means that the same ids cannot be put into one
// database twice.
constexpr std::u16string_view kTable = u"create table sales (id integer primary key, customer integer, name "
                                       u"varchar(40), amount double precision, day date)";

// A window over the sales table of one database, with its rows already retrieved. The destructor
// frees the instance it was made from.
struct Window {
    explicit Window(const ShrDbLogin& login) {
        std::u16string objects;
        // The columns start at x = 100, 200 and so on to 500 with a width of 96. The number is
        // both the id and the place in the Tab order.
        for (int id = 1; id <= 5; ++id)
            objects += u"column(band=detail id=" + ShrIntegerText(id) + u" tabsequence=" + ShrIntegerText(id) +
                       u" x=\"" + ShrIntegerText(100 * id) +
                       u"\" y=\"0\" width=\"96\" height=\"18\" height.autosize=yes font.height=\"-9\") ";
        const std::u16string definition =
            u"release 25; rowframe(units=1) header(height=20) detail(height=20 height.autosize=yes) "
            u"table(column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=long name=customer "
            u"dbname=\"customer\" update=yes) column=(type=char(40) name=name dbname=\"name\" update=yes) "
            u"column=(type=number name=amount dbname=\"amount\" update=yes) column=(type=date name=day dbname=\"day\" "
            u"update=yes) update=\"sales\" updatewhere=1 retrieve=\"select id, customer, name, amount, day from "
            u"sales\") button(band=header text=\"New\" action=\"11\" x=\"0\" y=\"0\" width=\"80\" height=\"18\") " +
            objects;
        instance = rfCompile(definition.c_str(), nullptr, nullptr);
        if (!instance)
            throw std::runtime_error("the definition is wrong");
        window = rfCreateWindowEx(RF_EX_FORM_HABITS, nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR, 0, 0, 820, 600, 0,
                                  nullptr, nullptr, instance);
        // The login has to be in place before Retrieve, which reads from that database.
        instance->report->table->connection.login = login;
        instance->report->Retrieve();
        QApplication::processEvents();
    }
    ~Window() { rfFree(instance); }
    // Must come before press(), which sends its key to whichever widget has the focus. It also
    // makes the first cell the current one, where the paste begins.
    void takeKeys() const {
        rfSetCurrentRowCol(window, 1, 1);
        rfSendMessage(window, RF_WM_SETFOCUS, 0, 0);
        QApplication::processEvents();
        QApplication::activeWindow()->activateWindow();
        QApplication::processEvents();
    }

    RFInstance* instance;
    RFWindow window;
};

double processorSecondsOf(auto work) {
    // Counts work done on other threads too, such as a save behind the window. Time spent only
    // waiting does not count.
    const std::clock_t start = std::clock(); // of all threads
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

void press(Qt::Key key, Qt::KeyboardModifiers held) {
    QKeyEvent event(QEvent::KeyPress, key, held);
    QApplication::sendEvent(QApplication::focusWidget(), &event);
    QApplication::processEvents();
}

void savePaste(benchmark::State& state) {
    const auto lines = int(state.range(0));
    std::string cells;
    for (int line = 1; line <= lines; ++line)
        cells += std::to_string(line) + '\t' + std::to_string(line % 5000) + "\tCustomer number " +
                 std::to_string(line % 5000) + '\t' + std::to_string(line / 8.0) + "\t2024-0" +
                 std::to_string(1 + line % 9) + "-17\n";
    const CVTempFile file(u".csv");
    std::string text = "id\tcustomer\tname\tamount\tday\n" + cells;
    // No field has a tab or a comma in it, so swapping the one for the other gives a CSV file that
    // needs no quotes.
    std::ranges::replace(text, '\t', ',');
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before the import opens it.
    std::ofstream(file.path()) << text;
    // The best round counts. Starting this high lets the first measurement replace it.
    double pasting = 1e9, saving = 1e9, import = 1e9;
    for (auto _ : state) {
        // New databases in each round: the same ids come again, and the check at the end expects
        // exactly `lines` rows.
        TestDatabase pasted(TestDatabaseKind::sqlite), imported(TestDatabaseKind::sqlite);
        pasted.run(kTable);
        imported.run(kTable);
        const Window form(pasted.login());
        // The table is empty, so the paste needs a first row to begin in.
        form.instance->report->InsertRow(0);
        form.takeKeys();
        QGuiApplication::clipboard()->setText(QString::fromStdString(cells));
        pasting = std::min(pasting, processorSecondsOf([] { press(Qt::Key_V, Qt::ControlModifier); }));
        saving = std::min(saving, processorSecondsOf([&] {
                              rfSaveBehind(*form.instance->report, [](const RFWindowSaved& told) {
                                  if (!told.failure.empty() || !told.refused.empty())
                                      throw std::runtime_error(ShrToUtf8(told.failure));
                              });
                              // Waits for the save to end while the clock still runs. Without it
                              // only the start of the save would be measured.
                              rfFinishSaving(*form.instance->report);
                              QApplication::processEvents();
                          }));
        const std::string login = ShrToUtf8(imported.login().database.value_or(u""));
        import = std::min(import, usedBy(program({"--db", login, "--select", "select * from sales", "--import",
                                                  file.path(), "--update"}))
                                      .seconds);
        for (TestDatabase* const database : {&pasted, &imported})
            if (database->query(u"select count(*) from sales") != std::to_string(lines) + "\n")
                throw std::runtime_error("some rows are missing");
    }
    state.counters["paste_ms"] = pasting * 1e3;
    state.counters["save_ms"] = saving * 1e3;
    state.counters["import_ms"] = import * 1e3;
    // Above 1 the save from the window costs more than the import.
    state.counters["save_to_import"] = saving / import;
}
BENCHMARK(savePaste)->Arg(10'000)->Arg(100'000)->Iterations(2);

void editAmongSorted(benchmark::State& state) {
    TestDatabase millions(TestDatabaseKind::sqlite), few(TestDatabaseKind::sqlite);
    // The recursive query counts from 1 up to the wanted number of rows. With i % 5000 three
    // million rows make 600 for each customer, while fifty rows all have different ones.
    for (const auto& [database, rows] : {std::pair{&millions, u"3000000"}, {&few, u"50"}})
        database->run(std::u16string(kTable) +
                      u"; insert into sales with recursive c(i) as (select 1 union all select i + 1 from c where i < " +
                      rows + u") select i, i % 5000, 'Customer', i * 0.5, '2026-01-31' from c");
    const Window among(millions.login()), alone(few.login());
    // Counted across both windows, so that each edit types a text the cell did not have before.
    int edits = 0;
    const auto edit = [&](const Window& form) {
        RFRowframe& report = *form.instance->report;
        // Column 3 is the name, which is not among the sort keys, so an edit does not change where
        // its row belongs.
        rfSetCurrentRowCol(form.window, 1, 3);
        rfTypeText(report, {}, u"Edited " + ShrIntegerText(++edits));
        rfAcceptText(report);
        rfSaveBehind(report, [](const RFWindowSaved&) {});
        rfFinishSaving(report);
        QApplication::processEvents();
        rfLayoutOf(*form.instance).measureAllRows(); // as it does while nobody types
    };
    // Sorts each window and makes one edit in it before the timing, which keeps the work of a
    // first time out of the comparison.
    for (const Window* const form : {&among, &alone}) {
        form->instance->report->SetSort(u"customer A, id A");
        form->instance->report->Sort();
        edit(*form);
    }
    compareWithYardstick(
        state, [&] { edit(among); }, [&] { edit(alone); });
}
BENCHMARK(editAmongSorted)->Iterations(5);

} // namespace

int main(int argc, char** argv) {
    // Qt reads this when its application object is made, so it has to be set before any benchmark
    // runs. With it no display is needed.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
