// What people wait for while they edit: Tab among a million rows beside Tab among fifty, a typed letter beside that in
// a bare line edit, a screen over a long drop-down report beside one over a short one, and a million pasted cells
// beside a spreadsheet's.
#include "include/rowframe/editing.h"
#include "bench/processes.h"
#include "bench/ratio.h"
#include "platform/files.h"
#include "rf/control/control_window.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/text/text.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QLineEdit>

#include <ctime>
#include <filesystem>
#include <fstream>

namespace {

constexpr int kColumns = 8;

// Table and objects are gathered in one loop but joined at the end, since all table columns must
// stand before the first object. Column 3 sits at x = 200, and the tab order follows the columns
// from left to right.
std::string definitionWith(const std::string& style) {
    std::string table, objects;
    for (int i = 1; i <= kColumns; ++i) {
        const std::string number = std::to_string(i);
        table += "column=(type=char(300) name=c" + number + " dbname=\"c" + number + "\") ";
        objects += "column(band=detail id=" + number + " tabsequence=" + number + " x=\"" +
                   std::to_string(100 * (i - 1)) + "\" y=\"0\" width=\"96\" height=\"18\" font.height=\"-9\" " + style +
                   ") ";
    }
    return "release 25; rowframe(units=1) detail(height=20) table(" + table + ") " + objects;
}

// The last row has the value 0.
void fill(RFInstance& instance, int rows, int kinds) {
    // Counts down and repeats: with 50 rows and 10 kinds, row 0 holds 9 and row 49 holds 0. When
    // kinds equals rows every row has a value of its own. kinds must not be 0.
    for (int row = 0; row < rows; ++row) {
        const std::u16string text = ShrIntegerText((rows - 1 - row) % kinds);
        for (int column = 1; column <= kColumns; ++column)
            instance.columns->primary.PutItem(row, column, RFValueView::ofText(text));
    }
    // The window learns of the new rows once, after all of them are in the buffer.
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    rfGoToTop(instance);
}

struct Form {
    // The instance is declared before the window and therefore built first, as the window's
    // initializer needs it.
    explicit Form(int rows, const std::string& style = {}, uint32_t habits = 0)
        : instance(rfCompile(ShrFromUtf8(definitionWith(style)).c_str(), nullptr, nullptr)),
          window(rfCreateWindowEx(habits, nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR, 0, 0, 820, 600, 0, nullptr,
                                  nullptr, instance)) {
        fill(*instance, rows, 10);
        QApplication::processEvents();
        // Starts in the middle of the rows, which leaves room to move both ways in a form of fifty
        // as in one of a million.
        rfSendMessage(window, RFM_SCROLLTOROW, 0, rows / 2);
        rfSendMessage(window, RF_WM_SETFOCUS, 0, 0);
        QApplication::processEvents();
        // Read while this form is still the active one: a second Form made right after it takes
        // the activation over.
        top = QApplication::activeWindow();
    }
    ~Form() { rfFree(instance); }

    RFInstance* instance;
    RFWindow window;
    QWidget* top = nullptr;
};

// Two windows take turns within a benchmark, and keys go to whatever has the focus, so each burst
// of keys begins by bringing its own window forward.
void activate(QWidget& top) {
    top.activateWindow();
    QApplication::processEvents();
}

void press(Qt::Key key, const QString& text = {}, Qt::KeyboardModifiers held = {}) {
    // Only the press is sent, not the release. The focus widget is asked for anew on each key
    // because the key before may have moved the focus.
    QKeyEvent event(QEvent::KeyPress, key, held, text);
    QApplication::sendEvent(QApplication::focusWidget(), &event);
    QApplication::processEvents(); // paints
}

// A hundred steps forward and a hundred back, so each round can begin where the last one did. Over
// 8 columns that is 12 rows and a half, fewer than lie below the middle of fifty.
void tabAbout(QWidget& top) {
    activate(top);
    for (const Qt::KeyboardModifier held : {Qt::NoModifier, Qt::ShiftModifier})
        for (int i = 0; i < 100; ++i)
            press(Qt::Key_Tab, {}, held);
}

// Ten letters and ten Backspaces, twenty times over: 400 keys a round, with no text left to pile
// up from one round to the next.
void typeAndErase(QWidget& top) {
    activate(top);
    for (int word = 0; word < 20; ++word) {
        for (int i = 0; i < 10; ++i)
            press(Qt::Key_A, QStringLiteral("a"));
        for (int i = 0; i < 10; ++i)
            press(Qt::Key_Backspace);
    }
}

void tabAmongAMillionRows(benchmark::State& state) {
    const Form many(1000000), few(50);
    compareWithYardstick(
        state, [&] { tabAbout(*many.top); }, [&] { tabAbout(*few.top); });
}

void typedLetter(benchmark::State& state) {
    const Form form(50);
    // The line edit belongs to this widget and is deleted with it. Its size of 96 by 18 is that of
    // a column in the form.
    QWidget bare;
    (new QLineEdit(&bare))->resize(96, 18);
    bare.show();
    compareWithYardstick(
        state, [&] { typeAndErase(*form.top); }, [&] { typeAndErase(bare); });
}

void screenOverALongDropDown(benchmark::State& state) {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "bench-drop-downs";
    std::filesystem::create_directories(folder);
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // the forms that name it are made.
    std::ofstream(folder / "words.srf") << definitionWith("");
    const std::string style = "ddrf.name=words ddrf.displaycolumn=c2 ddrf.datacolumn=c1";
    // The two forms are alike in rows and style; only the length of the lists filled below
    // differs.
    const Form overLong(50, style), overShort(50, style);
    const std::u16string library = folder.u16string();
    const char16_t* libraries[] = {library.c_str()};
    // The forms hold the values 0 to 9, and fill counts down, so in the long list these stand in
    // the last ten of 10,000 rows: 9 is in row 9990. In the short list they are all there is.
    for (const auto& [form, rows] : {std::pair{&overLong, 10000}, {&overShort, 10}}) {
        rfSetLibrary(form->instance, libraries, 1);
        for (int column = 1; column <= kColumns; ++column) {
            const std::u16string name = u"c" + ShrIntegerText(column);
            // The column's name travels as a number holding its address, so the string must live
            // until the message returns. The reply is the child window's handle, turned back from
            // a number.
            fill(*rfGetProgram(RFWindow(rfSendMessage(form->window, RFM_GETCHILDHWND, 0, int64_t(name.c_str())))), rows,
                 rows);
        }
    }
    // The folder can go before the timing, as the lists have been filled by then.
    std::filesystem::remove_all(folder);
    const auto paint = [](const Form& form) {
        CVWindow& window = *rfWindowGetRowframeCtrl(form.window)->window();
        // Marks the whole window first, so that the update has every row to paint and not just
        // what happens to be stale.
        window.invalidateAll();
        window.update();
    };
    compareWithYardstick(
        state, [&] { paint(overLong); }, [&] { paint(overShort); });
}

double spreadsheetSeconds(int lines) {
    const CVTempFile answer(u".txt");
    // The script runs as a process of its own and leaves its figure in the file. What is returned
    // is that figure, not how long the process took from start to end.
    usedBy({"/usr/bin/python3", ROWFRAME_BENCH_SOURCES "/spreadsheet.py", std::to_string(lines)}, answer.path());
    double seconds = 0;
    std::ifstream(answer.path()) >> seconds;
    return seconds;
}

// All rows get new texts, and Ctrl+Z gives them the old ones again.
void pastedCells(benchmark::State& state) {
    // 125,000 lines of 8 cells make the million.
    constexpr int kLines = 125'000;
    const Form form(kLines, {}, RF_EX_FORM_HABITS);
    // Pasting has to start in the first cell; from further down or right the block would not cover
    // exactly the form's rows and columns.
    rfSetCurrentRowCol(form.window, 1, 1);
    QString lines;
    for (int line = 0; line < kLines; ++line)
        for (int column = 1; column <= kColumns; ++column)
            lines += QStringLiteral("cell %1").arg(line * column) + (column < kColumns ? u'\t' : u'\n');
    QGuiApplication::clipboard()->setText(lines);
    activate(*form.top);
    const auto secondsOfKey = [](Qt::Key key) {
        // std::clock counts the processor time of this process, so time spent waiting does not
        // show. Since press also handles the pending events, painting is included.
        const std::clock_t start = std::clock();
        press(key, {}, Qt::ControlModifier);
        return double(std::clock() - start) / CLOCKS_PER_SEC;
    };
    const auto lastItem = [&] { return form.instance->columns->primary.item(kLines - 1, kColumns).text; };
    for (auto _ : state) {
        state.counters["paste_ms"] = secondsOfKey(Qt::Key_V) * 1e3;
        // The very last cell is looked at, because a paste that stopped early would still have
        // changed the first ones.
        if (!lastItem().starts_with(u"cell"))
            state.SkipWithError("nothing was pasted");
        state.counters["undo_ms"] = secondsOfKey(Qt::Key_Z) * 1e3;
        // fill gave the last row the value 0, so that is the text which has to be back.
        if (lastItem() != u"0")
            state.SkipWithError("it was not taken back");
        state.counters["spreadsheet_ms"] = spreadsheetSeconds(kLines) * 1e3;
    }
}

// One round is enough for the figures shown: the counters are assigned and not summed, so further
// rounds would only overwrite them.
BENCHMARK(pastedCells)->Iterations(1);
BENCHMARK(tabAmongAMillionRows)->Iterations(8);
BENCHMARK(typedLetter)->Iterations(15);
BENCHMARK(screenOverALongDropDown)->Iterations(40);

} // namespace

BENCHMARK_MAIN();
