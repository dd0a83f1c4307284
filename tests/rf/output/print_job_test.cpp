/*
 * Runs print jobs against a target that writes down, as a short text, which page, rows and offsets
 * each sheet received. The fixture builds a report with rows of known height, and print runs a job
 * over it and returns that text, so a whole job is compared as one string. Event handlers step
 * into running jobs to skip pages, cancel, delete rows, start a second job or destroy the report.
 * The last tests measure paper and margins and write real PDF files with a painter of their own.
 */
#include "rf/output/print/print_job.h"

#include "platform/draw/recording.h"
#include "platform/draw/text/text.h"
#include "platform/process/library_call.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/print/page_ranges.h"
#include "rf/output/print/paper.h"
#include "tests/rf/definition/compiled_report.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace {
// A sheet of 400 by 300 pixels at the resolution of the screen.
constexpr CVDeviceMetrics kSheet{CVDeviceKind::printer, 96, 96, {400, 300}};

// Tells what was painted: "2:3-5" for page 2 with the rows 3 to 5.
class RecordingTarget : public CVSheetTarget {
public:
    // One entry for each sheet, separated by spaces; the painter appends to the last entry.
    std::string sheets;
    bool isFinished = false;
    int sheetsLeft = 1000; // until the paper is used up

    const CVDeviceMetrics& metrics() const override { return m_recorder.metrics(); }
    CVDevice* beginSheet() override {
        sheets += sheets.empty() ? "" : " ";
        return sheetsLeft-- > 0 ? &m_recorder : nullptr;
    }
    bool endSheet() override {
        // A text that is empty or ends in the separator from beginSheet means that the painter
        // added nothing, so the sheet is blank.
        if (sheets.empty() || sheets.back() == ' ')
            sheets += "-"; // an empty one
        return true;
    }
    bool finish() override { return isFinished = true; }

    // The painter writes into this object, which therefore has to outlive the job.
    RFPrintJob::Painter painter() {
        return [this](RFInstance& instance, CVDevice&) {
            const RFView& view = instance.view;
            // A further newspaper column stays in the entry of its sheet: "1:0-4+5-9" is one sheet
            // with two columns.
            if (view.printColumn > 1)
                sheets += "+";
            else
                sheets += std::to_string(view.pageNumber) + ":";
            sheets += std::to_string(view.firstRow) + "-" + std::to_string(view.lastRow);
            // For a sheet further to the right, the offset into the report's width: ">300".
            if (view.scrollX > 0)
                sheets += ">" + std::to_string(view.scrollX);
            // When the view begins below the top of its first row, the sheet continues a tall row;
            // "v280" means that 280 pixels of it went before. A negative position is left out of
            // this.
            if (const int32_t top = rfInstanceRowPosition(instance, view.firstRow); top >= 0 && view.scrollY > top)
                sheets += "v" + std::to_string(view.scrollY - top);
        };
    }

private:
    CVRecorder m_recorder{kSheet};
};

class PrintJob : public testing::Test {
protected:
    // Rows of 50 pixels under a header of 20: five fill a sheet, and 30 pixels stay free.
    explicit PrintJob(const std::string& settings = {}, int rows = 12) { make(settings, rows); }

    // Replaces the whole report, so a reference from instance() is valid only until the next call.
    void make(const std::string& settings, int rows, int rowHeight = 50) {
        m_report = std::make_unique<CompiledReport>("rowframe(units=1 " + settings +
                                                    ") header(height=20) detail(height=" + std::to_string(rowHeight) +
                                                    ") footer(height=0) summary(height=0)");
        ASSERT_TRUE(*m_report) << m_report->error;
        for (int row = 0; row < rows; ++row)
            instance().columns->primary.NewRow();
    }

    RFInstance& instance() { return *m_report->instance; }

    // Each run gets a fresh target, kept in the fixture so that a test can look at it after the
    // job has gone. A failed run keeps the sheets that were printed before the failure.
    std::string print(RFPrintJob::Options options = {}) {
        m_target = std::make_unique<RecordingTarget>();
        RFPrintJob job(instance(), *m_target, std::move(options), m_target->painter());
        return std::string(job.run() ? "" : "failed ") + m_target->sheets;
    }

    std::unique_ptr<CompiledReport> m_report;
    std::unique_ptr<RecordingTarget> m_target;
};

TEST_F(PrintJob, FillsSheetAfterSheet) {
    EXPECT_EQ(print(), "1:0-4 2:5-9 3:10-11");
    EXPECT_TRUE(m_target->isFinished);
    // Without rows the first row is 0 and the last -1, which the painter writes as "0--1".
    make({}, 0);
    EXPECT_EQ(print(), "1:0--1") << "a report without rows is one page";
}

TEST_F(PrintJob, PrintsTheChosenPages) {
    struct Case {
        const char* settings;
        const char* sheets;
    };
    // Pages come out in ascending order, even for "3,1". A backward range such as "3-1" selects
    // nothing but still succeeds, while a malformed one fails before the first sheet. Of the
    // rangeinclude values, 1 keeps the even pages and 2 the odd ones.
    const Case cases[] = {
        {"print.page.range=\"2-3\"", "2:5-9 3:10-11"},
        {"print.page.range=\"3,1\"", "1:0-4 3:10-11"},
        {"print.page.range=\"3-1\"", ""},
        {"print.page.range=\"2,,3\"", "failed "},
        {"print.page.range=\"first\"", "failed "},
        {"print.page.range=\"1;3\"", "failed "},
        {"print.page.rangeinclude=1", "2:5-9"},
        {"print.page.rangeinclude=2", "1:0-4 3:10-11"},
    };
    for (const Case& test : cases) {
        make(test.settings, 12);
        EXPECT_EQ(print(), test.sheets) << test.settings;
    }
}

// Odd pages, then even ones behind them: each sheet passes twice, so the n-th of both jobs is the same paper.
TEST_F(PrintJob, PutsBacksBehindTheirFrontsInEveryCopy) {
    struct Case {
        const char* settings;
        RFPrintJob::Options options;
        int width;
        const char *odd, *even;
    };
    // Three pages in two copies give the fronts 1 3 1 3 and the backs 2 - 2. The blank stands
    // behind page 3; without it the second copy's page 2 would land there. After the last back no
    // blank is needed. In the range 2-3 it is the front of page 2 that stays blank. A report 500
    // wide takes two sheets for each page on paper 400 wide, so two blanks are needed.
    const Case cases[] = {
        {"", {.copies = 2}, 300, "1:0-4 3:10-11 1:0-4 3:10-11", "2:5-9 - 2:5-9"},
        {"", {.copies = 2, .isCollated = false}, 300, "1:0-4 1:0-4 3:10-11 3:10-11", "2:5-9 2:5-9"},
        {"print.page.range=\"1,2\"", {.copies = 2}, 300, "1:0-4 1:0-4", "2:5-9 2:5-9"},
        {"print.page.range=\"2-3\"", {}, 300, "- 3:10-11", "2:5-9"},
        {"",
         {.copies = 2},
         500,
         "1:0-4 1:0-4>400 3:10-11 3:10-11>400 1:0-4 1:0-4>400 3:10-11 3:10-11>400",
         "2:5-9 2:5-9>400 - - 2:5-9 2:5-9>400"},
    };
    for (const Case& test : cases)
        for (const auto& [side, sheets] :
             {std::pair("print.page.rangeinclude=2 ", test.odd), {"print.page.rangeinclude=1 ", test.even}}) {
            make(side + std::string(test.settings), 12);
            // The line reaches to the wanted x2 and so makes the report that wide, without
            // touching the rows.
            const std::string rule =
                "create line(band=background x1='0' y1='0' y2='0' x2='" + std::to_string(test.width) + "')";
            ASSERT_FALSE(rfInstanceModify(instance(), ShrFromUtf8(rule)));
            EXPECT_EQ(print(test.options), sheets) << side << test.settings;
        }
}

TEST_F(PrintJob, SetsTheReportOutOnPaper) {
    struct Case {
        const char* what;
        const char* settings;
        int rows, rowHeight, width;
        const char* sheets;
    };
    // Margins of 40 leave 300 - 80 - 20 = 200 pixels, or four rows. A left margin of 100 leaves
    // 300 across, so a width of 700 takes sheets at 0, 300 and 600. Rows of 600 are cut every 280
    // pixels, at 0, 280 and 560, and the next row begins a new page; with two newspaper columns
    // the rest of a row of 400 goes into the second column. Margins that add up to more than the
    // sheet's height are ignored, so five rows fit again.
    const Case cases[] = {
        {"margins", "print.margin.top=40 print.margin.bottom=40", 6, 50, 300, "1:0-3 2:4-5"},
        {"wider than a sheet", "print.margin.left=100", 5, 50, 700, "1:0-4 1:0-4>300 1:0-4>600"},
        {"two newspaper columns", "print.columns=2", 12, 50, 300, "1:0-4+5-9 2:10-11"},
        {"rows taller than a sheet", "", 2, 600, 300, "1:0-0 1:0-0v280 1:0-0v560 2:1-1 2:1-1v280 2:1-1v560"},
        {"tall rows in newspaper columns", "print.columns=2", 2, 400, 300, "1:0-0+0-0v280 2:1-1+1-1v280"},
        {"a range of tall rows", "print.page.range=\"2\"", 3, 300, 300, "2:1-1 2:1-1v280"},
        {"margins that leave nothing", "print.margin.top=200 print.margin.bottom=200", 5, 50, 300, "1:0-4"},
    };
    for (const Case& test : cases) {
        make(test.settings, test.rows, test.rowHeight);
        const std::string rule =
            "create line(band=background x1='0' y1='0' y2='0' x2='" + std::to_string(test.width) + "')";
        ASSERT_FALSE(rfInstanceModify(instance(), ShrFromUtf8(rule)));
        EXPECT_EQ(print(), test.sheets) << test.what;
    }
}

TEST_F(PrintJob, SkipsAPageThatTheHostLeavesOut) {
    std::string events;
    instance().events.mask1 = ~0u;
    instance().events.handler = [&](RFInstance& instance, RFEventCode code) {
        events += std::to_string(int(code)) + "(" + std::to_string(instance.events.arguments[0].number) + "," +
                  std::to_string(instance.events.arguments[1].number) + ") ";
        // Set on every event, so that the yes for page 2 does not stay behind as the answer to the
        // next one.
        instance.events.answer = code == RFEventCode::printPage && instance.events.arguments[0].number == 2;
    };
    EXPECT_EQ(print({.copies = 2}), "1:0-4 3:10-11 1:0-4 3:10-11");
    // The start event carries the 3 pages, each page event its page and copy, and the end event
    // the sheets that were really printed: 6 page events less 2 skipped ones make 4.
    EXPECT_EQ(events, "2323(3,0) 2324(1,1) 2324(2,1) 2324(3,1) 2324(1,2) 2324(2,2) 2324(3,2) 2325(4,0) ");
}

TEST_F(PrintJob, StopsWhenItIsCancelled) {
    instance().events.mask1 = ~0u;
    int64_t sheetsAtTheEnd = -1;
    instance().events.handler = [&](RFInstance& instance, RFEventCode code) {
        if (code == RFEventCode::printPage && instance.events.arguments[0].number == 2)
            instance.printJob->cancel();
        if (code == RFEventCode::printEnd)
            sheetsAtTheEnd = instance.events.arguments[0].number;
    };
    EXPECT_EQ(print(), "failed 1:0-4");
    // The end is reported for a cancelled job too, with the one sheet that came out, whereas the
    // target is never told to finish.
    EXPECT_EQ(sheetsAtTheEnd, 1);
    EXPECT_FALSE(m_target->isFinished);
    EXPECT_EQ(instance().printJob, nullptr);
}

TEST_F(PrintJob, FollowsRowsThatTheHostDeletesMeanwhile) {
    instance().events.mask1 = ~0u;
    instance().events.handler = [&](RFInstance& instance, RFEventCode code) {
        if (code == RFEventCode::printPage && instance.events.arguments[0].number == 2)
            instance.report->DiscardRows(1, 5);
    };
    // Deleting the first five of twelve rows leaves seven. Page 2 is then made up of rows 5 and 6
    // in the new count, which were rows 10 and 11 before.
    EXPECT_EQ(print(), "1:0-4 2:5-6");
}

TEST_F(PrintJob, BeginsASlowSheetAgainWhenItsRowsChange) {
    make({}, 3);
    RecordingTarget target;
    const auto slowly = [&](RFInstance& instance, CVDevice& device) {
        // True only before the deletion, so the repeated sheet is painted without another change.
        if (instance.report->RowCount() == 3) {
            std::this_thread::sleep_for(std::chrono::milliseconds(60));
            instance.report->DiscardRows(1, 1); // as a handler of some message would
            instance.printJob->PumpPrintMessages();
        }
        target.painter()(instance, device);
    };
    EXPECT_TRUE(RFPrintJob(instance(), target, {}, slowly).run());
    // One entry with the two remaining rows: the attempt that was broken off must leave no trace
    // in the target.
    EXPECT_EQ(target.sheets, "1:0-1");
}

TEST_F(PrintJob, SurvivesTheEndOfItsReport) {
    const CVLibraryCall call; // as every host comes in
    instance().events.mask1 = ~0u;
    instance().events.handler = [&](RFInstance& instance, RFEventCode code) {
        if (code == RFEventCode::printPage && instance.events.arguments[0].number == 2)
            m_report.reset();
    };
    // After the reset only the target may be looked at, because the fixture owns it apart from the
    // report.
    EXPECT_EQ(print(), "failed 1:0-4");
    EXPECT_FALSE(m_target->isFinished);
}

TEST_F(PrintJob, RefusesASecondJobOnTheSameReport) {
    instance().events.mask1 = ~0u;
    std::string inner = "none";
    instance().events.handler = [&](RFInstance& instance, RFEventCode code) {
        if (code != RFEventCode::printStart)
            return;
        // The inner job has its own target, so anything it printed could not mix with the outer
        // job's sheets, which must come out complete.
        RecordingTarget target;
        inner = RFPrintJob(instance, target, {}, target.painter()).run() ? "printed" : "refused";
    };
    EXPECT_EQ(print(), "1:0-4 2:5-9 3:10-11");
    EXPECT_EQ(inner, "refused");
}

TEST_F(PrintJob, ShowsTheReportAsBeforeAfterwards) {
    RFInstance& instance = this->instance();
    instance.report->SetViewSize(500, 170);
    // The window height of 170 and a scroll position inside the second row differ from anything
    // the 300 pixel sheets use, so a value left over from printing would show.
    instance.view.scrollY = 77;
    instance.report->Relayout(true);
    const int32_t height = instance.pages.totalHeight, pageHeight = instance.pages.pageHeight;
    print();
    EXPECT_EQ(instance.view.scrollY, 77);
    EXPECT_EQ(instance.view.width, 500);
    EXPECT_FALSE(instance.units.isPrinting);
    EXPECT_EQ(instance.pages.pageHeight, pageHeight);
    EXPECT_EQ(instance.pages.totalHeight, height);
    EXPECT_TRUE(instance.printStart.isNull());
}

TEST(PaperSize, FollowsCodeAndOrientation) {
    using enum RFPaperOrientation;
    // Fractions of a pixel are cut off: 210 mm at 96 dots per inch are 793.7 pixels and give 793.
    EXPECT_EQ(rfPaperPixelSize(9, portrait, 96, 96), (CVSize{793, 1122}));
    EXPECT_EQ(rfPaperPixelSize(9, landscape, 96, 96), (CVSize{1122, 793}));
    EXPECT_EQ(rfPaperPixelSize(2, printer, 100, 100), (CVSize{850, 1100}));
    // A code that is not known gives the same size as code 2.
    EXPECT_EQ(rfPaperPixelSize(99, printer, 100, 100), (CVSize{850, 1100}));
    // Here the unit is a hundredth of a point: 297 mm are 841.89 points.
    EXPECT_EQ(rfTruePdfPaperSize(3), (CVSize{84189, 119055})); // A3
}

TEST_F(PrintJob, MeasuresMarginsFromTheSheet) {
    CVDeviceMetrics device{CVDeviceKind::printer, 96, 96, {380, 280}};
    make("print.margin.left=20 print.margin.right=30 print.margin.top=5 print.margin.bottom=40", 1);
    EXPECT_EQ(rfDeviceMargins(instance(), device), (RFMargins{20, 5, 30, 40}));
    make("print.margin.left=20 print.margin.right=-300", 1);
    // A negative right margin gives the width of the printed area, counted from the left margin:
    // 380 - 20 - 300 leaves 60 on the right.
    EXPECT_EQ(rfDeviceMargins(instance(), device), (RFMargins{20, 0, 60, 0})) << "the edge lies at 300";
    make("print.margin.left=200 print.margin.right=180 print.margin.top=5", 1);
    // Left and right margins together use up the width of 380, so both are dropped; the top margin
    // is kept.
    EXPECT_EQ(rfDeviceMargins(instance(), device), (RFMargins{0, 5, 0, 0})) << "no room is left between them";
}

TEST_F(PrintJob, WritesAPdfDocument) {
    // The name has no extension; the job appends ".pdf", which is why the checks below add it.
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "rowframe_job";
    std::filesystem::remove(file.string() + ".pdf");
    RFNativePdfRequest request;
    request.fileName = file.u16string();
    request.orientation = 1;
    const auto painter = [](RFInstance& instance, CVDevice& device) {
        for (int row = instance.view.firstRow; row <= instance.view.lastRow; ++row) {
            // Turns a row's place in the report into one on the sheet: with scrollY at 250, row 5
            // at 250 lands right at the top of the row area.
            const int top =
                rfBandPlaces(instance).rows.top + instance.columns->primary.layout(row).top - instance.view.scrollY;
            ShrDrawText(device, u"Row " + ShrIntegerText(row), CVRect::at(10, top, 200, 50), CVFont(), {}, kBlack);
        }
    };
    make({}, 40);
    ASSERT_TRUE(rfRunNativePdfJob(instance(), request, painter));
    const std::string content = [&] {
        std::ifstream stream(file.string() + ".pdf", std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    }();
    EXPECT_TRUE(content.starts_with("%PDF"));
    // The first file has to go before the second run, or the last check could not tell whether the
    // job in memory wrote one.
    std::filesystem::remove(file.string() + ".pdf");

    request.keepsInMemory = true;
    ASSERT_TRUE(rfRunNativePdfJob(instance(), request, painter));
    EXPECT_GT(request.bytes.size(), 1000u);
    EXPECT_FALSE(std::filesystem::exists(file.string() + ".pdf"));
}
} // namespace
