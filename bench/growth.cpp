// What must grow in step with the work, never faster: each piece at three sizes, ten times apart. Its ratio to the
// yardstick stays about the same from one size to the next.
#include "bench/ratio.h"
#include "include/rowframe/editing.h"
#include "platform/files.h"
#include "platform/pdf/pdf_file.h"
#include "rf/api/assembly.h"
#include "rf/control/control_window.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/print/print_job.h"
#include "rf/output/saveas/facade.h"
#include "runtime/text/text.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

#include <filesystem>
#include <random>
#include <spawn.h>
#include <sqlite3.h>
#include <stdexcept>
#include <sys/resource.h>
#include <sys/wait.h>

namespace {

// Runs printing, typing, window changes, totals, row edits and file output at growing sizes. The
// benchmarks mostly build their data before timing, from generators with a fixed seed, and then
// hand the work and its yardstick to compareWithYardstick. NotesInAWindow and Orders hold the data
// that several of them share. memoryOfFiles works differently: it starts the program as separate
// processes and reports their peak memory as counters. A definition that does not compile throws
// here with its message, before anything is measured.
std::unique_ptr<RFInstance> compile(const std::string& definition) {
    std::u16string message;
    auto instance = rfCompile(ShrFromUtf8("release 25; rowframe(units=1) " + definition), message);
    if (!instance)
        throw std::runtime_error(ShrToUtf8(message));
    instance->isQuiet = true;
    return instance;
}

// Makes a new PDF file on each call, so no round adds to the pages of an earlier one.
void print(RFInstance& instance) {
    CVPdfFile file(CVPdfOptions{});
    RFPrintJob(instance, file, {}).run();
}

// Strings together words of one repeated letter, 2 to 9 long, until there are at least 500
// characters; the last word can bring it to 509. The generator is passed by reference, so the next
// call gives another paragraph.
std::u16string paragraph(std::mt19937& random) {
    std::u16string text;
    while (text.size() < 500)
        text += std::u16string(2 + random() % 8, char16_t(u'a' + random() % 26)) + u' ';
    return text;
}

// One text over many pages, beside its paragraphs as rows.
void longText(benchmark::State& state) {
    const auto report = [] {
        return compile("detail(height=20 height.autosize=yes) table(column=(type=char(100000000) name=t dbname=\"t\")) "
                       "column(band=detail id=1 x=\"0\" y=\"0\" width=\"600\" height=\"18\" height.autosize=yes "
                       "font.face=\"DejaVu Sans\" font.height=\"-9\")");
    };
    // The same definition twice, so only the way the text is spread over rows differs.
    const auto whole = report(), rows = report();
    std::mt19937 random(1);
    std::u16string text;
    // The loop stops at the first paragraph that reaches the size. With 501 to 510 characters
    // each, line break included, 100,000 characters make 197 to 200 rows.
    for (int row = 0; text.size() < size_t(state.range(0)); ++row) {
        const std::u16string next = paragraph(random);
        // Puts the paragraph into a row of its own and also onto the end of the one long text, so
        // both reports print the same words.
        rows->columns->primary.PutItem(row, 1, RFValueView::ofText(next));
        text += next + u'\n';
    }
    whole->columns->primary.PutItem(0, 1, RFValueView::ofText(text));
    compareWithYardstick(
        state, [&] { print(*whole); }, [&] { print(*rows); });
}
BENCHMARK(longText)->Arg(100'000)->Arg(1'000'000)->Arg(10'000'000)->Iterations(2)->Unit(benchmark::kMillisecond);

// A letter typed into a long text, and one into a field beside it.
void letterInALongText(benchmark::State& state) {
    // Builds a window around one row whose first column holds a text of at least the given length.
    // That column has the lower tabsequence. The caller gets the instance to free and the top
    // widget to type into.
    const auto window = [](size_t length) {
        RFInstance* const instance = rfCompile(
            u"release 25; rowframe(units=1) detail(height=20 height.autosize=yes) "
            u"table(column=(type=char(100000000) name=t dbname=\"t\") column=(type=char(10) name=u dbname=\"u\")) "
            u"column(band=detail id=1 tabsequence=10 x=\"100\" y=\"0\" width=\"600\" height=\"18\" height.autosize=yes "
            u"edit.autohscroll=no edit.autovscroll=yes) "
            u"column(band=detail id=2 tabsequence=20 x=\"0\" y=\"0\" width=\"90\" height=\"18\")",
            nullptr, nullptr);
        std::mt19937 random(1);
        std::u16string text;
        while (text.size() < length)
            text += paragraph(random) + u'\n';
        instance->columns->primary.PutItem(0, 1, RFValueView::ofText(text));
        // The item was put straight into the store, so the instance is told about its rows before
        // one is made current.
        rfInstanceRowsChanged(*instance, {RFRowsChange::replaced});
        rfGoToTop(*instance);
        const RFWindow made = rfCreateWindow(nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR, 0, 0, 820, 600, 0, nullptr,
                                             nullptr, instance);
        rfSendMessage(made, RF_WM_SETFOCUS, 0, 0);
        QApplication::processEvents();
        // Read while this window is still the newest, as the next one to be made becomes active in
        // its place.
        return std::pair(instance, QApplication::activeWindow());
    };
    const auto type = [&](QWidget* top) {
        // Two windows are open and the keys go to whichever widget has the focus, so the right
        // window must be active first.
        top->activateWindow();
        QApplication::processEvents();
        for (int i = 0; i < 10; ++i) {
            QKeyEvent event(QEvent::KeyPress, Qt::Key_A, {}, QStringLiteral("a"));
            QApplication::sendEvent(QApplication::focusWidget(), &event);
            QApplication::processEvents(); // paints
        }
    };
    const auto [report, top] = window(size_t(state.range(0)));
    // The yardstick is the same window with a text of about 1000 characters, so the two sides
    // differ only in length.
    const auto [shortReport, shortTop] = window(1000);
    compareWithYardstick(
        state, [&, top = top] { type(top); }, [&, top = shortTop] { type(top); });
    rfFree(report);
    rfFree(shortReport);
}
BENCHMARK(letterInALongText)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Iterations(3)->Unit(benchmark::kMillisecond);

// A window whose rows grow with their notes, and one with a thousand of them beside it.
class NotesInAWindow {
public:
    // The others are added behind the fixed definition and can bring groups, a tree or further
    // rowframe settings. The window is scrolled to its middle row, so that there are rows both
    // above and below what is shown.
    explicit NotesInAWindow(int rows, std::u16string_view others = {})
        : m_instance(rfCompile(
              (u"release 25; rowframe(units=1) detail(height=20 height.autosize=yes) "
               u"table(column=(type=long name=id dbname=\"id\") column=(type=char(500) name=t dbname=\"t\")) "
               u"column(name=id band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\") "
               u"column(name=t band=detail id=2 x=\"100\" y=\"0\" width=\"300\" height=\"18\" height.autosize=yes) " +
               std::u16string(others))
                  .c_str(),
              nullptr, nullptr)) {
        std::mt19937 random(1);
        // One paragraph serves all rows.
        const std::u16string note = paragraph(random);
        for (int row = 0; row < rows; ++row) {
            m_instance->columns->primary.PutItem(row, 1, RFValueView::ofLong(row));
            // Each note is the first 0 to 119 characters of the paragraph, so rows take different
            // heights and some notes are empty.
            m_instance->columns->primary.PutItem(
                row, 2, RFValueView::ofText(std::u16string_view(note).substr(0, random() % 120)));
        }
        rfInstanceRowsChanged(*m_instance, {RFRowsChange::replaced});
        rfGoToTop(*m_instance);
        m_window = rfCreateWindow(nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR, 0, 0, 620, 400, 0, nullptr, nullptr,
                                  m_instance);
        // With 10,000 rows this scrolls to row 5000.
        rfSendMessage(m_window, RFM_SCROLLTOROW, 0, rows / 2);
        // Handles what creating and scrolling the window left waiting, so that it does not fall
        // into the first timed round.
        QApplication::processEvents();
    }
    // The object owns the instance, so it must not be copied, or the instance would be freed
    // twice; the benchmarks pass it by reference.
    ~NotesInAWindow() { rfFree(m_instance); }

    void resize(int width, int height) { rfSendMessage(m_window, RF_WM_SIZE, 0, RF_PAIR(width, height)); }
    void modify(const char16_t* request) { rfModify(m_window, request); }
    // Asks for the window's picture, so that a change which only marks things as outdated still
    // has to be worked out within the round.
    void look() { benchmark::DoNotOptimize(rfWindowGetRowframeCtrl(m_window)->window()->picture()); }
    // The view counts rows from 0 and the tree calls from 1, hence the + 1. It folds the level 1
    // node of the topmost visible row.
    void fold(bool isFolded) {
        const int row = m_instance->view.firstRow + 1;
        isFolded ? m_instance->report->TreeCollapse(row, 1) : m_instance->report->TreeExpand(row, 1);
    }
    void foldAll(bool isFolded) {
        isFolded ? m_instance->report->TreeCollapseAll() : m_instance->report->TreeExpandAll();
    }
    // Inserts at the topmost visible row, so about half of all rows lie behind the new one. Rows
    // added in one round stay for the next.
    void insertRow() { m_instance->report->InsertRow(m_instance->view.firstRow + 1, 0); }

private:
    RFInstance* const m_instance;
    RFWindow m_window = 0;
};

enum class Answer { resized, zoomed, columnWidened, rowAdded, backFromPreview, folded, allFolded };

// int(id / 10) puts ten rows into each group: ids 0 to 9 go into the first, and 10,000 rows make
// 1000 groups, each with a count in its trailer.
constexpr std::u16string_view kGroups =
    u"group(level=1 header.height=20 trailer.height=20 by=(\"int(id / 10)\")) "
    u"compute(band=trailer.1 expression=\"count(id for group 1)\" x=\"0\" y=\"0\" width=\"90\" height=\"18\")";

// The same groups of ten as nodes of a tree. The count stands in the header here and the trailer
// has no height.
constexpr std::u16string_view kTree =
    u"group(level=1 header.height=20 trailer.height=0 by=(\"int(id / 10)\")) tree(type=1 indent=20 "
    u"defaultexpandtolevel=2) "
    u"compute(band=header.1 expression=\"count(id for group 1)\" x=\"40\" y=\"0\" width=\"90\" height=\"18\")";

// Puts two rows into one detail band. The objects of the second row repeat those of the first 410
// further to the right: 0 becomes 410 and 100 becomes 510.
constexpr std::u16string_view kSideBySide =
    u"rowframe(units=1 rows_per_detail=2) "
    u"column(band=detail id=1 row_in_detail=2 x=\"410\" y=\"0\" width=\"90\" height=\"18\") "
    u"column(band=detail id=2 row_in_detail=2 x=\"510\" y=\"0\" width=\"300\" height=\"18\" height.autosize=yes)";

// Labels of 300 by 100, eight down and two across.
constexpr std::u16string_view kLabels =
    u"rowframe(units=1 processing=2 label.width=300 label.height=100 label.rows=8 label.columns=2)";

void answerOfAWindow(benchmark::State& state, Answer answer, std::u16string_view others = {}) {
    // The yardstick is a window with the same definition and 1000 rows, whatever the size
    // measured.
    NotesInAWindow window(int(state.range(0)), others), few(1000, others);
    int turn = 0;
    const auto work = [&](NotesInAWindow& notes) {
        // Turns 0 and 1 are even, 2 and 3 odd, 4 and 5 even again. Where the two windows take
        // turns, both get the same change in one round and its opposite in the next, so each round
        // has something to do. Even turns come first and differ from the starting state: a height
        // of 440 against 400, a zoom of 110, a width of 350, a folded node.
        const bool isOdd = turn++ / 2 % 2 != 0;
        switch (answer) {
        case Answer::resized:
            notes.resize(620, isOdd ? 400 : 440);
            break;
        case Answer::zoomed:
            notes.modify(isOdd ? u"rowframe.zoom=100" : u"rowframe.zoom=110");
            break;
        case Answer::columnWidened:
            notes.modify(isOdd ? u"t.width=300" : u"t.width=350");
            break;
        case Answer::rowAdded:
            notes.insertRow();
            break;
        case Answer::backFromPreview:
            // The preview is looked at once, so it is really built before the window leaves it.
            // The look at the end of the round then pays for the way back to the rows.
            notes.modify(u"rowframe.print.preview=yes");
            notes.look();
            notes.modify(u"rowframe.print.preview=no");
            break;
        case Answer::folded:
            // Folds in even turns and unfolds in odd ones, since folding a node that is already
            // folded would measure nothing.
            notes.fold(!isOdd);
            break;
        case Answer::allFolded:
            notes.foldAll(!isOdd);
            break;
        }
        notes.look();
    };
    compareWithYardstick(
        state, [&] { work(window); }, [&] { work(few); });
}
BENCHMARK_CAPTURE(answerOfAWindow, resized, Answer::resized)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, zoomed, Answer::zoomed)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, columnWidened, Answer::columnWidened)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, rowAdded, Answer::rowAdded)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, backFromPreview, Answer::backFromPreview)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(2)
    ->Unit(benchmark::kMillisecond);

// From here on the same answers are measured with other layouts, given as the last argument.
BENCHMARK_CAPTURE(answerOfAWindow, groupsResized, Answer::resized, kGroups)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, groupsZoomed, Answer::zoomed, kGroups)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, groupsBackFromPreview, Answer::backFromPreview, kGroups)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(2)
    ->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(answerOfAWindow, treeResized, Answer::resized, kTree)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, treeZoomed, Answer::zoomed, kTree)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, treeRowAdded, Answer::rowAdded, kTree)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
// Folding needs the nodes of kTree, so this answer and the next are measured with that layout
// only.
BENCHMARK_CAPTURE(answerOfAWindow, treeFolded, Answer::folded, kTree)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, treeAllFolded, Answer::allFolded, kTree)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, treeBackFromPreview, Answer::backFromPreview, kTree)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(2)
    ->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(answerOfAWindow, sideBySideResized, Answer::resized, kSideBySide)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, sideBySideZoomed, Answer::zoomed, kSideBySide)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, sideBySideRowAdded, Answer::rowAdded, kSideBySide)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answerOfAWindow, sideBySideBackFromPreview, Answer::backFromPreview, kSideBySide)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(2)
    ->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(answerOfAWindow, labelsRowAdded, Answer::rowAdded, kLabels)
    ->Arg(10'000)
    ->Arg(1'000'000)
    ->Iterations(4)
    ->Unit(benchmark::kMillisecond);

// Rows in groups, and the same in a table of SQLite in memory.
struct Orders {
    // Fills the instance and the SQLite table with equal values, 500 rows to a region. Row 1234
    // gets id 1234, region 2 and n 154.25. An eighth has an exact double, so sums come out the
    // same in whatever order they are added.
    explicit Orders(int rows)
        : instance(compile("detail(height=20) table(column=(type=long name=id dbname=\"id\") "
                           "column=(type=long name=region dbname=\"region\") "
                           "column=(type=number name=n dbname=\"n\")) group(level=1 by=(\"region\")) "
                           "column(band=detail id=3 x=\"0\" y=\"0\" width=\"90\" height=\"18\")")) {
        sqlite3_open(":memory:", &database);
        execute("create table orders(id integer primary key, region integer, n real); begin");
        sqlite3_stmt* const insert = prepare("insert into orders values(?, ?, ?)");
        for (int row = 0; row < rows; ++row) {
            for (int column = 1; column <= 3; ++column) {
                const int value = column == 2 ? row / 500 : row;
                instance->columns->primary.PutItem(
                    row, column, column == 3 ? RFValueView::ofNumber(value / 8.0) : RFValueView::ofLong(value));
                // Binds every column as a double. The integer columns turn a whole number such as
                // 3.0 back into an integer when it is stored.
                sqlite3_bind_double(insert, column, column == 3 ? value / 8.0 : value);
            }
            sqlite3_step(insert);
            sqlite3_reset(insert);
        }
        sqlite3_finalize(insert);
        // The index is built after the rows are in, which takes less than keeping it up to date at
        // each insert. With it, the total of a region reads only that region's rows.
        execute("commit; create index regions on orders(region)");
        rfInstanceRowsChanged(*instance, {RFRowsChange::replaced});
        rfGoToTop(*instance);
    }
    // sqlite3_close refuses while a prepared statement is left, so users of prepare finalize
    // theirs before the Orders object ends.
    ~Orders() { sqlite3_close(database); }

    void execute(const char* sql) { sqlite3_exec(database, sql, nullptr, nullptr, nullptr); }
    // The caller owns the statement and must finalize it.
    sqlite3_stmt* prepare(const char* sql) {
        sqlite3_stmt* made = nullptr;
        sqlite3_prepare_v2(database, sql, -1, &made, nullptr);
        return made;
    }

    std::unique_ptr<RFInstance> instance;
    sqlite3* database = nullptr;
};

// The number of edits in a round is the same at every size, so time that grows with the table
// comes from the cost of a single edit.
constexpr int kEdits = 1000;

// An item changes and the totals are read that hold its row; beside an UPDATE and the total of one group.
void editsWithTotals(benchmark::State& state) {
    const int rows = int(state.range(0));
    Orders orders(rows);
    RFInstance& instance = *orders.instance;
    std::u16string message;
    // The totals depend on the rows in different ways: on one group, on all rows, on the highest
    // value, and on all rows up to the current one. They are compiled once, so the rounds only
    // evaluate them.
    std::vector<RFProperty> totals;
    for (const std::u16string_view total :
         {u"sum(n for group 1)", u"sum(n for all)", u"max(n for all)", u"cumulativesum(n for all)"})
        totals.push_back(rfExprCompile(*instance.names, total, RFExprKind::any, RFExprForm::whole, message));
    sqlite3_stmt* const update = orders.prepare("update orders set n = ? where id = ?");
    sqlite3_stmt* const sum = orders.prepare("select sum(n) from orders where region = ?");
    // Both sides draw from one generator, so they edit different rows, but with equal chances over
    // the same range.
    std::mt19937 random(1);
    compareWithYardstick(
        state,
        [&] {
            for (int edit = 0; edit < kEdits; ++edit) {
                const int row = int(random() % unsigned(rows));
                // This call counts rows from 1 and the evaluation below from 0, so both mean the
                // same row.
                rfTableSetItemTyped(*instance.columns, {0, row + 1, 3}, RFValueView::ofNumber(edit));
                for (const RFProperty& total : totals)
                    benchmark::DoNotOptimize(rfExprEvaluate(*total, {instance, *instance.columns, row}));
            }
        },
        [&] {
            for (int edit = 0; edit < kEdits; ++edit) {
                const int row = int(random() % unsigned(rows));
                sqlite3_bind_int(update, 1, edit);
                sqlite3_bind_int(update, 2, row);
                // The region follows from the row as it did when the table was filled, so the
                // total read includes the row just changed.
                sqlite3_bind_int(sum, 1, row / 500);
                // The update has to run first, or the sum would be read without the change.
                for (sqlite3_stmt* const statement : {update, sum}) {
                    sqlite3_step(statement);
                    sqlite3_reset(statement);
                }
            }
        });
    sqlite3_finalize(update);
    sqlite3_finalize(sum);
}
BENCHMARK(editsWithTotals)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Iterations(5)->Unit(benchmark::kMillisecond);

// Anywhere among the rows; beside a DELETE and an INSERT by key.
void insertionsAndDeletions(benchmark::State& state) {
    const int rows = int(state.range(0));
    Orders orders(rows);
    sqlite3_stmt* const remove = orders.prepare("delete from orders where id = ?");
    sqlite3_stmt* const insert = orders.prepare("insert into orders(id) values(?)");
    std::mt19937 random(1);
    compareWithYardstick(
        state,
        [&] {
            for (int edit = 0; edit < kEdits; ++edit) {
                // One row in and one row out leaves the count as it was, so any number from 1 to
                // rows stays valid through all rounds.
                orders.instance->report->InsertRow(1 + int(random() % unsigned(rows)), 0);
                orders.instance->report->DeleteRow(1 + int(random() % unsigned(rows)), 0);
            }
        },
        [&] {
            for (int edit = 0; edit < kEdits; ++edit) {
                const int row = int(random() % unsigned(rows));
                // The row is deleted and the same id inserted again. That keeps the table's size
                // and the key free for the insert.
                for (sqlite3_stmt* const statement : {remove, insert}) {
                    sqlite3_bind_int(statement, 1, row);
                    sqlite3_step(statement);
                    sqlite3_reset(statement);
                }
            }
        });
    sqlite3_finalize(remove);
    sqlite3_finalize(insert);
}
BENCHMARK(insertionsAndDeletions)
    ->Arg(10'000)
    ->Arg(100'000)
    ->Arg(1'000'000)
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

// The most memory that the program takes for a file of a million rows, beside the rows alone. A process counts only its
// own peak, so each is one.
struct Sales {
    // Fills a database file that the started programs open by its path. The table copy has the
    // same columns and no rows, and is what files are imported into.
    Sales() {
        sqlite3* made = nullptr;
        sqlite3_open(database.path().c_str(), &made);
        sqlite3_exec(
            made,
            "create table sales as with recursive n(i) as (select 1 union all select i + 1 from n where i < "
            "1000000) select i id, 'Customer number ' || i name, date('2000-01-01', (i % 9000) || ' days') day, "
            "i * 0.37 amount from n; create table copy as select * from sales limit 0",
            nullptr, nullptr, nullptr);
        sqlite3_close(made);
    }

    // Runs the program once and returns its peak resident memory, in kilobytes on Linux. The
    // program is expected in the same directory as this benchmark.
    double peakOf(std::vector<std::string> arguments) const {
        // This link leads to the running executable itself, so the result does not depend on the
        // working directory.
        const std::string program = std::filesystem::canonical("/proc/self/exe").parent_path() / "rowframe";
        arguments.insert(arguments.begin(), {program, "--db", database.path()});
        std::vector<char*> pointers;
        // The pointers lead into the strings, so they are taken only after the insertion above,
        // which moves them. The list must end with a null pointer.
        for (std::string& argument : arguments)
            pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        pid_t process = 0;
        int status = 0;
        rusage used = {};
        posix_spawn(&process, program.c_str(), nullptr, nullptr, pointers.data(), environ);
        // wait4 reports the use of this one child, while RUSAGE_CHILDREN would give the highest of
        // all children so far. A status other than 0 covers both an error code and an end by
        // signal.
        if (wait4(process, &status, 0, &used) != process || status != 0)
            throw std::runtime_error("the program failed");
        return double(used.ru_maxrss);
    }

    const CVTempFile database;
};

void memoryOfFiles(benchmark::State& state, const std::string& ending, bool canBeRead) {
    // Shared by all file kinds, so the database is filled once.
    static const Sales sales;
    // The program is given no option for the kind of file, only a name with the right ending.
    const CVTempFile file(ShrFromUtf8("." + ending)), empty(u".csv");
    // The filter 1=2 lets no row through, so none stands for a run that still retrieves everything
    // but writes a file without rows.
    const std::vector<std::string> all = {"--select", "select * from sales"},
                                   none = {"--filter", "1=2", "-o", empty.path()};
    const auto peakOf = [&](std::vector<std::string> arguments, const std::vector<std::string>& others) {
        arguments.insert(arguments.end(), others.begin(), others.end());
        return sales.peakOf(arguments);
    };
    for (auto _ : state) {
        // The base of both ratios: the peak of a run that holds all rows and writes none of them.
        const double rows = peakOf(all, none);
        // A ratio of 1 means that writing the file needed no memory beyond that of the rows.
        state.counters["written"] = peakOf(all, {"-o", file.path()}) / rows;
        // Reads the file that the line above has just written, so the order matters.
        if (canBeRead)
            state.counters["read"] = peakOf({"--select", "select * from copy", "--import", file.path()}, none) / rows;
        // Kilobytes to megabytes: 204,800 become 200.
        state.counters["rows_MB"] = rows / 1024;
    }
}
BENCHMARK_CAPTURE(memoryOfFiles, csv, "csv", true)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(memoryOfFiles, json, "json", true)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(memoryOfFiles, xml, "xml", true)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(memoryOfFiles, xlsx, "xlsx", false)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(memoryOfFiles, xlsb, "xlsb", false)->Iterations(1)->Unit(benchmark::kMillisecond);

// Computed fields that use each other in a chain, beside as many that use the column.
void fieldsInAChain(benchmark::State& state) {
    const auto report = [&](bool isChain) {
        std::string fields;
        for (int i = 1; i <= state.range(0); ++i) {
            // In the chain f1 is n + 1, f2 is f1 + 1 and so on, so f1000 rests on 999 other
            // fields. In the yardstick each field is n + 1.
            const std::string before = i == 1 || !isChain ? "n" : "f" + std::to_string(i - 1);
            // The fields share ten places from 0 to 540 and overlap from the tenth on, so the page
            // grows no wider with their number.
            fields += "compute(band=detail name=f" + std::to_string(i) + " expression=\"" + before + " + 1\" x=\"" +
                      std::to_string(i % 10 * 60) + "\" y=\"0\" width=\"58\" height=\"16\") ";
        }
        auto made = compile("detail(height=20) table(column=(type=number name=n dbname=\"n\")) " + fields);
        for (int row = 0; row < 100; ++row)
            made->columns->primary.PutItem(row, 1, RFValueView::ofNumber(row));
        return made;
    };
    const auto chain = report(true), others = report(false);
    compareWithYardstick(
        state, [&] { print(*chain); }, [&] { print(*others); });
}
BENCHMARK(fieldsInAChain)->Arg(10)->Arg(100)->Arg(1000)->Iterations(3)->Unit(benchmark::kMillisecond);

// A wide report on many sheets across, beside as many items in ten columns.
void columnsAcross(benchmark::State& state) {
    constexpr int kRows = 100, kFew = 10;
    // Columns stand 60 apart, so a thousand of them reach to 59,998 and need many sheets side by
    // side.
    const auto report = [](int columns, int rows) {
        std::string table, objects;
        for (int i = 1; i <= columns; ++i) {
            const std::string number = std::to_string(i);
            table += "column=(type=long name=c" + number + " dbname=\"c" + number + "\") ";
            objects += "column(band=detail id=" + number + " x=\"" + std::to_string((i - 1) * 60) +
                       "\" y=\"0\" width=\"58\" height=\"16\") ";
        }
        auto made = compile("detail(height=20) table(" + table + ") " + objects);
        for (int row = 0; row < rows; ++row)
            for (int i = 1; i <= columns; ++i)
                made->columns->primary.PutItem(row, i, RFValueView::ofLong(row));
        return made;
    };
    const int columns = int(state.range(0));
    // Both reports print the same number of items: 1000 columns by 100 rows are 100,000, as are 10
    // columns by 10,000 rows. At 10 columns the two are equal.
    const auto wide = report(columns, kRows), narrow = report(kFew, kRows * columns / kFew);
    compareWithYardstick(
        state, [&] { print(*wide); }, [&] { print(*narrow); });
}
BENCHMARK(columnsAcross)->Arg(10)->Arg(100)->Arg(1000)->Iterations(3)->Unit(benchmark::kMillisecond);

// Every row as a band of a web page, beside CSV.
void rowsToHtml(benchmark::State& state) {
    Orders orders(int(state.range(0)));
    // Both formats go to this one file in turn.
    const CVTempFile file;
    const auto save = [&](int format) {
        // The call returns less than 1 when nothing was written. SkipWithError only marks the
        // benchmark as failed and does not leave the function.
        if (rfSaveReportAs(*orders.instance->report,
                           {.file = file.name(), .format = format, .encoding = ShrEncoding::utf8}) < 1)
            state.SkipWithError("the file was not written");
    };
    compareWithYardstick(
        state, [&] { save(RF_SAVE_HTML_PAGE); }, [&] { save(RF_SAVE_CSV); });
}
BENCHMARK(rowsToHtml)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Iterations(2)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
