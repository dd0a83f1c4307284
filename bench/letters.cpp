// Form letters into a PDF file, next to Qt's text document printing the same; and blobs from SQLite, next to bare
// selects whose results are written to files.
#include "bench/ratio.h"
#include "include/rowframe.h"
#include "platform/desktop/application.h"
#include "rf/control/control_window.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <QPainter>
#include <QPdfWriter>
#include <QTextDocument>

#include <filesystem>
#include <fstream>
#include <sqlite3.h>

namespace {

// The number of letters and of blobs. The SQL in retrieveBlobs spells out 1000 again, so both must
// change together.
constexpr int kCount = 1000;

void expect(bool isSo) {
    if (!isSo)
        throw std::runtime_error("the work was not done");
}

// The same name gives the same path on each call, which lets the loops below find and remove the
// files they wrote.
std::filesystem::path scratch(const std::string& name) {
    return std::filesystem::temp_directory_path() / ("rowframe-bench-" + name);
}

// Takes the definition as UTF-8 and stops with an exception if it does not compile. The caller
// must destroy the window.
RFWindow open(const std::string& definition) {
    RFInstance* instance = rfCompile(ShrFromUtf8(definition).c_str(), nullptr, nullptr);
    expect(instance);
    return rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
}

void lettersToPdf(benchmark::State& state) {
    // Needed before any Qt fonts or text are used, so it comes before both sides.
    cvEnsureApplication();
    const std::string words =
        "We hope that the books have reached you well, and that they have found a good place on your "
        "shelves. Our accounts show that one invoice is still open; perhaps it has only slipped "
        "between their pages. If you have paid in the meantime, please forgive this letter.";
    // \fs22 counts half points, so this is the 11 point font that the yardstick sets. The
    // outermost brace stays open here and is closed where the definition is put together. The
    // merge fields name the columns of the table.
    std::string rtf =
        R"({\rtf1{\fonttbl{\f0 Liberation Serif;}}\fs22\sa160 Dear {\b{\field{\*\fldinst MERGEFIELD name}}},\par )";
    std::string html = "<p>Dear <b>%1</b>,</p>", rows;
    // Both markups grow by the same five paragraphs, so the two sides lay out equal text.
    for (int paragraph = 0; paragraph < 5; ++paragraph) {
        rtf += R"(\qj )" + words + R"( {\i Order} {\field{\*\fldinst MERGEFIELD id}}.\par )";
        html += "<p align=justify>" + words + " <i>Order</i> %2.</p>";
    }
    // Values for the two columns in turn: row 7 adds 7, "Customer 7".
    for (int row = 0; row < kCount; ++row)
        rows += std::to_string(row) + ", \"Customer " + std::to_string(row) + "\", ";
    // The RTF stands between double quotes in the definition, so it must not contain any itself,
    // or they would need escaping.
    const std::string definition =
        "release 25; rowframe(processing=7 print.paper.size=9) detail(text=\"" + rtf +
        "}\") table(column=(type=long name=id dbname=\"id\") column=(type=char(40) name=name "
        "dbname=\"name\")) data(" +
        rows + ")";
    const std::filesystem::path file = scratch("letters.pdf");
    const auto ours = [&] {
        const RFWindow window = open(definition);
        expect(rfSavePdf(window, file.u16string().c_str()) >= 0);
        rfDestroyWindow(window);
    };
    // The painter is declared after the writer and so is destroyed first, which ends the painting
    // while the writer still exists.
    const auto yardstick = [&] {
        QPdfWriter writer(QString::fromStdString(file));
        QPainter painter(&writer);
        QTextDocument document;
        document.setDefaultFont(QFont(QStringLiteral("Liberation Serif"), 11));
        document.setTextWidth(790);
        for (int row = 0; row < kCount; ++row) {
            // The writer begins with a page of its own, so a new one is needed only between
            // letters.
            if (row > 0)
                writer.newPage();
            // Each arg() replaces the lowest marker left: the first puts the customer in %1, the
            // second puts the row number in all five places of %2.
            document.setHtml(QString::fromStdString(html).arg(QStringLiteral("Customer %1").arg(row)).arg(row));
            // Treats the document's units as 1/96 inch and scales them to the writer's dots; at
            // 1200 dots per inch the factor is 12.5.
            painter.setTransform(QTransform::fromScale(writer.resolution() / 96., writer.resolution() / 96.));
            document.drawContents(&painter);
        }
    };
    compareWithYardstick(state, ours, yardstick);
    std::filesystem::remove(file);
}
BENCHMARK(lettersToPdf)->Iterations(3);

void retrieveBlobs(benchmark::State& state) {
    const std::string file = scratch("blobs.db");
    // A database left by a broken run would make "create table" fail, as docs would already exist.
    std::filesystem::remove(file);
    sqlite3* database = nullptr;
    sqlite3_open(file.c_str(), &database);
    // The recursive select counts from 1 to 1000, and each row gets 102400 random bytes, about 100
    // MB in all.
    expect(
        sqlite3_exec(database,
                     "create table docs (id integer primary key, body blob); insert into docs with recursive n(i) as "
                     "(select 1 union all select i + 1 from n where i < 1000) select i, randomblob(102400) from n",
                     nullptr, nullptr, nullptr) == SQLITE_OK);
    // The retrieve statement selects only the ids; the bodies are described by the tableblob and
    // its key clause. The yardstick mirrors this with one select for the ids and one per blob.
    const std::string definition = "release 25; rowframe() detail(height=100) table(column=(type=long name=id "
                                   "dbname=\"id\") column=(type=blob name=body "
                                   "dbname=\"body\") retrieve=\"select id from docs\")"
                                   " tableblob(band=detail id=2 table=\"docs\" keyclause=\"id = :id\" filetype=\"img\" "
                                   "x=\"0\" y=\"0\" width=\"9\" height=\"9\")";
    const auto ours = [&] {
        const RFWindow window = open(definition);
        // Set after opening and before rfRetrieve, in every pass, because each pass compiles a new
        // report.
        rfControlReport(window)->report->table->connection.login = {u"SQLite",         u"", u"", u"",
                                                                    ShrFromUtf8(file), u"", u"", u""};
        expect(rfRetrieve(window, nullptr, 0) == kCount);
        rfDestroyWindow(window);
    };
    const auto yardstick = [&] {
        sqlite3_stmt *ids = nullptr, *blob = nullptr;
        sqlite3_prepare_v2(database, "select id from docs", -1, &ids, nullptr);
        sqlite3_prepare_v2(database, "select body from docs where id = ?", -1, &blob, nullptr);
        // The reset belongs to the loop step: SQLite refuses to bind a statement that has been
        // stepped and not reset. It also ends the life of the blob's bytes, so the file is written
        // before it.
        for (int row = 0; sqlite3_step(ids) == SQLITE_ROW; ++row, sqlite3_reset(blob)) {
            sqlite3_bind_int(blob, 1, sqlite3_column_int(ids, 0));
            expect(sqlite3_step(blob) == SQLITE_ROW);
            const auto* bytes = static_cast<const char*>(sqlite3_column_blob(blob, 0));
            std::ofstream(scratch(std::to_string(row)), std::ios::binary).write(bytes, sqlite3_column_bytes(blob, 0));
        }
        // Both statements must be finalized before sqlite3_close below, which otherwise refuses
        // with SQLITE_BUSY.
        sqlite3_finalize(ids);
        sqlite3_finalize(blob);
        // The files are named after the row counter, 0 to 999, not after the ids, which start at
        // 1.
        for (int row = 0; row < kCount; ++row)
            std::filesystem::remove(scratch(std::to_string(row)));
    };
    compareWithYardstick(state, ours, yardstick);
    // Closed before the file is removed, since Windows does not delete a file that is still open
    // this way.
    sqlite3_close(database);
    std::filesystem::remove(file);
}
BENCHMARK(retrieveBlobs)->Iterations(5);

} // namespace

BENCHMARK_MAIN();
