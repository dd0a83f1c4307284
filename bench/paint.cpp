// A screen of 50 rows by 10 columns, beside the bare drawing of the same texts; and how long a long report takes to lay
// out, beside its pages in a PDF document.
#include "bench/ratio.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/text/text.h"
#include "platform/pdf/pdf_file.h"
#include "rf/api/assembly.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/print/print_job.h"
#include "runtime/text/text.h"

#include <string>
#include <vector>

namespace {
// Measures painting one screen of a report against drawing the same texts directly, and laying out
// a long report against writing its pages to PDF. makeReport() compiles a definition and fills the
// rows in memory, so no database takes part. Both benchmarks prepare their report first and time
// only the closures given to compareWithYardstick. The constants set the report's columns as well
// as the cells of the direct drawing, which keeps the two alike.
constexpr int kRows = 50, kColumns = 10, kWidth = 90, kHeight = 16;

// One loop builds two texts, as the columns of table(...) must be closed before the bands and
// objects follow. Odd columns are text and even ones numbers. Column 2 starts at x 90 and is 86
// wide, which leaves a gap of 4. Rows count from 0 and columns from 1.
std::unique_ptr<RFInstance> makeReport(int rows, const std::string& detail = "height=16") {
    std::string table = "release 25; rowframe(units=1) table(", objects;
    for (int i = 1; i <= kColumns; ++i) {
        const std::string number = std::to_string(i);
        const bool isText = i % 2 == 1;
        table += "column=(type=" + std::string(isText ? "char(30)" : "number") + " name=c" + number + " dbname=\"c" +
                 number + "\") ";
        objects += "column(band=detail id=" + number + " x=\"" + std::to_string((i - 1) * kWidth) +
                   "\" y=\"0\" width=\"" + std::to_string(kWidth - 4) + "\" height=\"16\" tabsequence=" + number +
                   (isText ? "" : " format=\"#,##0.00\"") + " alignment=\"" + (isText ? "0" : "1") +
                   "\" border=\"0\" color=\"0\" font.face=\"DejaVu Sans\" font.height=\"-9\" background.mode=\"1\" " +
                   "background.color=\"536870912\") ";
    }
    std::u16string message;
    auto instance = rfCompile(
        ShrFromUtf8(table + ") header(height=0) detail(" + detail + ") footer(height=0) summary(height=0) " + objects),
        message);
    for (int row = 0; row < rows; ++row) {
        instance->columns->primary.NewRow();
        for (int i = 1; i <= kColumns; ++i) {
            const std::u16string text = u"Customer " + ShrIntegerText(row);
            instance->columns->primary.PutItem(
                row, i, i % 2 == 1 ? RFValueView::ofText(text) : RFValueView::ofNumber(row * 12.5 + i));
        }
    }
    return instance;
}

void paintScreen(benchmark::State& state) {
    const auto instance = makeReport(int(state.range(0)));
    instance->report->SetViewSize(kColumns * kWidth, kRows * kHeight);
    instance->report->Relayout(true);
    // Scrolls to the middle, rounded down to a whole row by integer division: a total of 816 gives
    // 408, then 25 rows, then 400. totalHeight is read after Relayout, and the visible rows are
    // computed after the scroll position is set.
    instance->view.scrollY = instance->pages.totalHeight / 2 / kHeight * kHeight;
    rfInstanceComputeVisibleRows(*instance);

    // The texts are fetched before the timing, so the bare side pays for drawing alone. Entry 23
    // is column 4 of the third visible row. The vector owns copies, as shown is gone after each
    // pass.
    std::vector<std::u16string> texts;
    for (int i = 0; i < kRows * kColumns; ++i) {
        const int row = instance->view.firstRow + i / kColumns;
        RFShownText shown;
        texts.emplace_back(instance->columns->columns[size_t(i % kColumns + 1)].object->GetText(*instance, row, shown));
    }
    const CVFont font = instance->columns->columns[1].object->fontAt(*instance, 0);
    const CVRect screen{0, 0, kColumns * kWidth, kRows * kHeight};
    CVPictureDevice ours({screen.right, screen.bottom}), bare({screen.right, screen.bottom});
    compareWithYardstick(
        state,
        [&] {
            ours.fillRect(screen, kWhite);
            rfPaintReport(*instance, ours, screen);
        },
        [&] {
            bare.fillRect(screen, kWhite);
            for (int i = 0; i < kRows * kColumns; ++i) {
                const CVRect cell = CVRect::at(i % kColumns * kWidth, i / kColumns * kHeight, kWidth - 4, kHeight);
                // Even i means a text column and odd i a number, aligned right. This holds because
                // kColumns is even; with an odd count the sides would swap from row to row.
                const CVTextFlags side = i % 2 == 0 ? CVTextFlags() : CVTextBit::right;
                ShrDrawText(bare, texts[size_t(i)], cell, font, side | CVTextBit::singleLine | CVTextBit::noPrefix,
                            kBlack);
            }
        });
}
BENCHMARK(paintScreen)->Arg(50)->Arg(50000);

void layOutLongReport(benchmark::State& state) {
    const auto instance = makeReport(50000, state.range(0) ? "height=16 height.autosize=yes" : "height=16");
    compareWithYardstick(
        state, [&] { instance->report->Relayout(true); },
        [&] {
            // A new file for each run keeps the pages of earlier runs out of it.
            CVPdfFile file(CVPdfOptions{});
            RFPrintJob(*instance, file, {}).run();
        });
}
BENCHMARK(layOutLongReport)->Arg(0)->Arg(1)->Iterations(2);
} // namespace

BENCHMARK_MAIN();
