/*
 * Checks the print preview by its geometry and by the pixels it paints. The fixture compiles a
 * report, inserts rows, sets the window size and only then switches the preview on; later changes
 * go through modify, which also lays the report out again. Painted windows are compared with fixed
 * colors, with a denser screen, or with the sheets that a real print job delivers as pictures. The
 * remaining tests cover zoom, page breaks and the return to the normal view.
 */
#include "rf/output/preview/preview.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/pictures/sheet_picture.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/print/print_job.h"
#include "rf/output/print/printer_choice.h"
#include "tests/rf/definition/compiled_report.h"
#include "tests/support/picture_difference.h"

#include <gtest/gtest.h>

namespace {
constexpr CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255), kDesk = cvRgb(200, 200, 200);

std::string textIn(const std::string& band, const std::string& expression, int x = 0) {
    return "compute(band=" + band + " x=\"" + std::to_string(x) + "\" y=\"2\" width=\"200\" height=\"20\" " +
           "font.height=\"-12\" expression=\"" + expression + "\") ";
}

// Keeps every sheet as a picture of a letter page, as a screen shows it.
class Pictures : public CVSheetTarget {
public:
    explicit Pictures(const CVDeviceMetrics& sheet) : m_sheet(sheet) {}
    std::vector<CVPicture> sheets;

    const CVDeviceMetrics& metrics() const override { return m_sheet; }
    // Replaces the device of the sheet before, so each sheet starts empty. The scale brings the
    // sheet's resolution to 96 dots per inch: a 600 dpi sheet would be drawn at 0.16.
    CVDevice* beginSheet() override {
        const double scale = 96. / m_sheet.dpiX;
        return &m_device.emplace(m_sheet, CVRect{0, 0, 816, 1056}, scale, scale);
    }
    bool endSheet() override { return sheets.push_back(m_device->take()), true; }
    bool finish() override { return true; }

private:
    CVDeviceMetrics m_sheet;
    std::optional<CVSheetPicture> m_device;
};

class Preview : public testing::Test {
protected:
    // No printer of that name is installed: the paper is a letter sheet of 816 by 1056 pixels, and takes 20 rows.
    RFPreview& show(const std::string& settings, CVSize window = {2000, 2000}, const std::string& objects = {},
                    int rows = 50) {
        // A page has 1056 - 24 - 30 = 1002 pixels for rows of 50, hence 20 rows; the default 50
        // rows make pages of 20, 20 and 10. Each call replaces the report, so references into the
        // previous one must not be used any more.
        m_report = std::make_unique<CompiledReport>("rowframe(units=1 print.printername=\"none\" " + settings +
                                                        ") header(height=24) detail(height=50) footer(height=30)",
                                                    objects);
        EXPECT_TRUE(*m_report) << m_report->error;
        for (int row = 0; row < rows; ++row)
            m_report->report().InsertRow(0);
        m_report->report().SetViewSize(window.width, window.height);
        modify("print.preview = yes");
        return *rfPreviewOf(*m_report->instance);
    }

    // The new layout is needed before anything is measured or painted after the statement.
    void modify(const std::string& statement) {
        EXPECT_TRUE(m_report->modify(statement)) << statement;
        m_report->report().Relayout(true);
    }

    // The background is filled with kDesk first, so pixels that the preview leaves alone can be
    // told from paper.
    CVPicture picture() {
        RFPreview& preview = *rfPreviewOf(*m_report->instance);
        CVPictureDevice device(preview.windowSize(), 96, kDesk);
        preview.PaintPreviewPage(device, device.clipBounds());
        return device.picture();
    }

    std::unique_ptr<CompiledReport> m_report;
};

TEST_F(Preview, IsAsSharpAsTheScreen) {
    RFPreview& preview = show("print.preview.outline=no print.margin.left=20 print.margin.top=20", {200, 100},
                              textIn("header", "fill('Sharp ', 60)"));
    // A window of 200 by 100 at density 2 has as many pixels as one of 400 by 200 at zoom 200.
    // Both pictures must nearly agree, which they could not if the dense one were merely enlarged.
    CVPictureDevice device = CVPictureDevice::dense(preview.windowSize(), 2);
    preview.PaintPreviewPage(device, device.clipBounds());
    const CVPicture onDenseScreen = device.picture();
    modify("print.preview.zoom = 200");
    m_report->report().SetViewSize(400, 200);
    EXPECT_LT(cvPictureDifference(onDenseScreen, picture()), 0.01);
}

TEST_F(Preview, PlacesPaperMarginsAndRulersOnTheCanvas) {
    const RFPreviewCanvas& canvas = show("print.margin.left=100 print.margin.top=40 print.margin.bottom=60").canvas();
    modify("print.preview.zoom = 50");
    EXPECT_EQ(canvas.size, (CVSize{408, 528}));
    // At half size the left margin of 100 lies at 50 and the top one of 40 at 20. The right and
    // bottom values are positions on the canvas: 408 without a right margin, and 528 - 30 = 498.
    EXPECT_EQ(canvas.margins, (CVRect{50, 20, 408, 498}));
    // Three samples in one line of pixels: the margin's outline at 50, bare paper at 20, and the
    // desk at 420, beyond the paper's width of 408.
    EXPECT_EQ(picture().pixel({50, 200}), GetSysColor(CVSystemColor::scrollBar));
    EXPECT_EQ(picture().pixel({20, 200}), kWhite);
    EXPECT_EQ(picture().pixel({420, 200}), kDesk);

    modify("print.preview.rulers = yes");
    modify("print.preview.outline = no");
    EXPECT_EQ(canvas.size, (CVSize{408 + 2 * 18, 528 + 2 * 18}));
    // The ruler's 18 pixels are not zoomed: 50 + 18 = 68.
    EXPECT_EQ(canvas.margins.left, 68);
    EXPECT_EQ(picture().pixel({68, 200}), kWhite);
    EXPECT_EQ(picture().pixel({68, 9}), cvRgb(128, 128, 128)) << "the marker of the left margin";

    show("print.orientation=1 print.paper.size=9");
    // The preview is fetched anew, because show has replaced the report that the canvas above
    // belonged to.
    EXPECT_EQ(rfPreviewOf(*m_report->instance)->canvas().size, (CVSize{1122, 793}));
}

TEST_F(Preview, FitsThePaperIntoTheWindow) {
    // The window holds half the paper's width (408 of 816) but a quarter of its height (264 of
    // 1056); the smaller share wins and gives 25.
    show("", {408, 264});
    modify("print.preview.zoom = -1");
    EXPECT_EQ(m_report->describe("print.preview.zoom"), "25");
    m_report->report().SetViewSize(900, 264); // no zoom as soon as one direction fits
    EXPECT_EQ(m_report->describe("print.preview.zoom"), "100");
    modify("print.preview.zoom = 70");
    // A zoom that was set outright stays as it is when the window shrinks.
    m_report->report().SetViewSize(408, 264);
    EXPECT_EQ(m_report->describe("print.preview.zoom"), "70");
}

TEST_F(Preview, ShowsEverySheetAsItPrints) {
    const std::string numbers = textIn("footer", "'Page ' + page() + ' of ' + pagecount() + ' / ' + pageacross()") +
                                textIn("header", "sum(getrow() for page)") + textIn("detail", "'Row ' + getrow()");
    const auto column = [](const char* id, int x) {
        return "column(band=detail id=" + std::string(id) + " x=\"" + std::to_string(x) +
               "\" y=\"0\" width=\"500\" height=\"20\") ";
    };
    struct Case {
        const char* settings;
        std::string objects;
        int sheets;
    };
    // Fifty rows need three pages, or two with two newspaper columns. Text at x=900, or two grid
    // columns that end at 1004, reach beyond the 816 pixels of the paper, so each of the three
    // pages takes two sheets side by side.
    const Case cases[] = {
        {"", numbers, 3},
        {"print.columns=2", numbers, 2},
        {"", numbers + textIn("detail", "'Far ' + getrow()", 900), 6},
        {"processing=1", column("1", 2) + column("2", 504), 6},
    };
    for (const Case& test : cases) {
        RFPreview& preview = show("print.margin.left=10 print.margin.right=10 print.margin.top=1 print.margin.bottom=1 "
                                  "print.preview.outline=no " +
                                      std::string(test.settings),
                                  {816, 1056}, test.objects);
        preview.turnTo(1);
        // The job gets the preview's own sheet metrics, so both lay the report out for the same
        // paper. It runs while the preview shows sheet 1, which must still be showing afterwards.
        Pictures printed(rfPreviewSheet(*m_report->instance));
        ASSERT_TRUE(RFPrintJob(*m_report->instance, printed, {}).run());
        EXPECT_EQ(preview.sheet(), 1) << "printing leaves the preview where it was";
        ASSERT_EQ(preview.sheetCount(), test.sheets) << test.settings;
        ASSERT_EQ(int(printed.sheets.size()), test.sheets);
        // Sheet 0 comes twice, so that turning to the sheet already shown is covered too.
        for (const int sheet : {0, 0, 1, test.sheets - 1}) {
            preview.turnTo(sheet);
            CVPictureDevice framed({816, 1056});
            framed.drawPicture(printed.sheets[std::size_t(sheet)], CVPoint());
            // The preview draws a black edge around the paper that the print lacks. The rectangle
            // is one pixel larger than the picture, so its right and bottom sides fall outside and
            // only the top and left lines are added.
            framed.drawShape(CVShape::rectangle({0, 0, 817, 1057}), CVPen::solid(kBlack), CVBrush::none());
            EXPECT_EQ(cvPictureDifference(picture(), framed.picture()), 0) << test.settings << " sheet " << sheet;
        }
    }
}

TEST_F(Preview, KeepsItsPagesAndThinLinesAtAnyZoom) {
    RFPreview& preview = show("", {400, 400},
                              "line(band=detail x1=\"0\" y1=\"21\" x2=\"800\" y2=\"21\" pen.width=\"1\" "
                              "pen.color=\"255\") "
                              "line(band=detail x1=\"0\" y1=\"0\" x2=\"800\" y2=\"0\" pen.width=\"2\" "
                              "pen.color=\"16711680\")");
    preview.turnTo(1);
    for (const int zoom : {13, 33}) {
        modify("print.preview.zoom = " + std::to_string(zoom));
        // The second page keeps rows 21 to 40, counted from 1, because the zoom must not move the
        // page breaks.
        EXPECT_EQ(m_report->describe("firstrowonpage") + "-" + m_report->describe("lastrowonpage"), "21-40");
        const CVPicture seen = picture();
        for (const CVColor color : {kRed, kBlue}) {
            int lines = 0;
            // Walks down one column of pixels and counts exact color matches. At zoom 13 a row is
            // 6.5 pixels high and the thin line would be 0.13 pixels wide, yet each of the 20 rows
            // must show exactly one pixel of each color.
            for (int y = 0; y < 400; ++y)
                lines += seen.pixel({50, y}) == color;
            EXPECT_EQ(lines, 20) << zoom << (color == kBlue ? " at the edge of its row" : "");
        }
    }
}

TEST_F(Preview, GivesTheViewBack) {
    show("print.margin.left=100 print.margin.top=40", {500, 304}).turnTo(2);
    modify("print.preview = no");
    const RFView& view = m_report->instance->view;
    EXPECT_EQ(rfPreviewOf(*m_report->instance), nullptr);
    // The rows again lie between header and footer of the window: from 24 to 304 - 30 = 274.
    // Neither the margins nor the third sheet's scroll position may remain.
    EXPECT_EQ(rfBandPlaces(*m_report->instance).rows, (CVRect{0, 24, 500, 274}));
    EXPECT_EQ(view.scrollY, 0);
}
} // namespace
