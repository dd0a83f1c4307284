// A plain list of 50,000 rows by 6 columns from rows in memory to a PDF file, the way a host asks for it, beside bare
// glyph runs that draw the same texts at the same places. And what memory the pages take on the way.
#include "bench/ratio.h"
#include "platform/desktop/application.h"

#include <rowframe.h>

#include <QGlyphRun>
#include <QPainter>
#include <QPdfWriter>
#include <QRawFont>
#include <QSaveFile>

#include <filesystem>
#include <malloc.h>
#include <string>
#include <vector>

namespace {

// 56 rows of 20 take 1120 pixels, just under the 1122 that an A4 page has at 96 dots per inch. Six
// columns of 120 take 720 of its 793. The 50,000 rows fill 893 pages.
constexpr int kRows = 50000, kColumns = 6, kWidth = 120, kHeight = 20, kRowsOnPage = 56;

// The two outputs have names of their own, and memoryOfPages reads the size of this one after
// saving.
const std::filesystem::path kOurs = std::filesystem::temp_directory_path() / "rowframe-bench-ours.pdf";
const std::filesystem::path kBare = std::filesystem::temp_directory_path() / "rowframe-bench-bare.pdf";

// The one source of texts for both sides, so that they draw the same. Row 3 and column 2 give
// "2024-5".
QString textOf(int row, int column) {
    const char* words[kColumns] = {"Order ", "Customer ", "2024-", "Amount ", "Region ", "Note "};
    return QString::fromLatin1(words[column]) + QString::number(row + column);
}

// The margins and the other bands are zero, so the first row starts at the top edge of the page,
// where drawBare puts it too.
RFWindow makeList(int rows) {
    QString table = "release 25; rowframe(units=1 print.paper.size=9 print.margin.left=0 print.margin.right=0 "
                    "print.margin.top=0 print.margin.bottom=0) header(height=0) footer(height=0) summary(height=0) " +
                    QString("detail(height=%1) table(").arg(kHeight);
    QString objects;
    for (int i = 0; i < kColumns; ++i) {
        table += QString("column=(type=char(30) name=c%1 dbname=\"c%1\") ").arg(i + 1);
        objects +=
            QString("column(band=detail id=%1 x=\"%2\" y=\"0\" width=\"%3\" height=\"%4\" alignment=\"0\" border=\"0\" "
                    "color=\"0\" font.face=\"DejaVu Sans\" font.height=\"-9\" background.mode=\"1\") ")
                .arg(i + 1)
                .arg(i * kWidth)
                .arg(kWidth)
                .arg(kHeight);
    }
    RFInstance* instance = rfCompile((table + ") " + objects).toStdU16String().c_str(), nullptr, nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
    for (int row = 0; row < rows; ++row) {
        // The new row is filled at once as row + 1, so this relies on 0 adding it at the end. Rows
        // and columns count from 1 in these calls.
        rfInsertRow(window, 0);
        for (int16_t column = 0; column < kColumns; ++column)
            rfSetItemString(window, row + 1, int16_t(column + 1), textOf(row, column).toStdU16String().c_str());
    }
    return window;
}

// Made beforehand: the yardstick only draws.
std::vector<QGlyphRun> glyphRuns() {
    // Fonts need a running application object, so this comes before the first QFont.
    cvEnsureApplication();
    QFont font("DejaVu Sans");
    // 12 pixels at 96 dots per inch are 9 points, the figure in makeList's font.height.
    font.setPixelSize(12);
    const QRawFont glyphs = QRawFont::fromFont(font);
    std::vector<QGlyphRun> runs(kRows * kColumns);
    // One flat index stands for row and column: 13 is row 2, column 1.
    for (int i = 0; i < kRows * kColumns; ++i) {
        const QList<quint32> indexes = glyphs.glyphIndexesForString(textOf(i / kColumns, i % kColumns));
        QList<QPointF> places;
        // Glyphs are placed by their baseline. Starting at the ascent lets drawBare pass the top
        // left corner of a cell.
        QPointF next(0, glyphs.ascent());
        // Stores the place reached so far and then moves on: advances of 7, 6 and 8 give the
        // places 0, 7 and 13.
        for (const QPointF& advance : glyphs.advancesForGlyphIndexes(indexes))
            places.append(std::exchange(next, next + advance));
        runs[size_t(i)].setRawFont(glyphs);
        runs[size_t(i)].setGlyphIndexes(indexes);
        runs[size_t(i)].setPositions(places);
    }
    return runs;
}

void drawBare(const std::vector<QGlyphRun>& runs) {
    QSaveFile file(QString::fromStdString(kBare));
    file.open(QIODevice::WriteOnly);
    QPdfWriter writer(&file);
    // With this resolution and no margins one unit is one pixel from the corner of the page, as in
    // the list.
    writer.setResolution(96);
    writer.setPageMargins({});
    QPainter painter(&writer);
    for (int i = 0; i < kRows * kColumns; ++i) {
        // The writer already starts on a page, so the first break comes at run 336, which is 56
        // rows of 6.
        if (i > 0 && i % (kRowsOnPage * kColumns) == 0)
            writer.newPage();
        painter.drawGlyphRun(QPointF(i % kColumns * kWidth, i / kColumns % kRowsOnPage * kHeight), runs[size_t(i)]);
    }
    // Ending the painter writes the rest of the PDF. It has to happen before commit, which puts
    // the finished file in place of the old one.
    painter.end();
    file.commit();
}

void savePdf(benchmark::State& state, RFWindow window) {
    if (rfSavePdf(window, kOurs.u16string().c_str()) != 1)
        state.SkipWithError("the PDF was not written");
}

void listToPdf(benchmark::State& state) {
    // The list and the glyph runs are both made outside the timed work.
    const RFWindow window = makeList(kRows);
    const std::vector<QGlyphRun> runs = glyphRuns();
    compareWithYardstick(
        state, [&] { savePdf(state, window); }, [&] { drawBare(runs); });
    rfFree(rfGetProgram(window));
}
BENCHMARK(listToPdf)->Iterations(3)->Unit(benchmark::kMillisecond);

// The memory in use as each page begins, beside the size of the file so far.
void memoryOfPages(benchmark::State& state) {
    // Static because the notification is a lambda without captures. The room is reserved ahead, so
    // that growing this vector does not show up in the heap it measures.
    static std::vector<double> inUse;
    inUse.reserve(kRows);
    const RFWindow window = makeList(kRows);
    DS_SetNotifyFunc(rfGetProgram(window), [](RFWindow, uint32_t, uint32_t event, RFWindow, void*, RFInstance*) {
        // The event's code is in the upper 16 bits. Large blocks are mapped outside the arena and
        // counted in hblkhd, so both figures are added.
        if (const auto heap = mallinfo2(); event >> 16 == RF_PRINT_PAGE)
            inUse.push_back(double(heap.uordblks + heap.hblkhd));
        return int64_t(0);
    });
    rfSetEventFlags(window, ~0u, ~0u, nullptr);
    for (auto _ : state)
        savePdf(state, window);

    // Caches of measured texts fill during the first half and are emptied now and then: the peaks count.
    const auto half = inUse.begin() + std::ssize(inUse) / 2;
    // Compares the highest use in each half, which takes at least two samples. With 893 of them
    // the halves have 446 and 447, and the growth is divided by 447.
    const double growth = *std::max_element(half, inUse.end()) - *std::max_element(inUse.begin(), half);
    state.counters["pages"] = double(inUse.size());
    state.counters["growth_per_page"] = growth / double(inUse.end() - half);
    state.counters["file_per_page"] = double(std::filesystem::file_size(kOurs)) / double(inUse.size());
    rfFree(rfGetProgram(window));
}
BENCHMARK(memoryOfPages)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
