#include "rf/engine/render/view.h"
#include "tests/rf/definition/compiled_report.h"

#include <gtest/gtest.h>

namespace {
class PreviewMetrics : public testing::Test {
protected:
    // No printer of that name is installed: the paper is a letter sheet of 816 by 1056 pixels.
    const RFView& show(const std::string& settings, int zoom, CVSize window = {2000, 2000}) {
        m_report = std::make_unique<CompiledReport>("rowframe(units=1 print.printername=\"none\" " + settings +
                                                    ") header(height=20) detail(height=50) footer(height=30)");
        RFInstance& instance = *m_report->instance;
        instance.units.isPreview = true;
        instance.view.width = window.width;
        instance.view.height = window.height;
        m_report->modify("print.preview.zoom = " + std::to_string(zoom));
        m_report->report().UpdatePrintMetrics();
        return instance.view;
    }

    std::unique_ptr<CompiledReport> m_report;
};

TEST_F(PreviewMetrics, PlacePaperAndMarginsOnTheCanvas) {
    const RFView& view = show("print.margin.left=100 print.margin.top=40 print.margin.bottom=60", 50);
    EXPECT_EQ(view.paperWidth, 816);
    EXPECT_EQ(view.paperHeight, 1056);
    EXPECT_EQ(view.canvasWidth, 408);
    EXPECT_EQ(view.marginLeft, 50);
    EXPECT_EQ(view.marginTop, 20);
    EXPECT_EQ(view.marginBottom, 30);
    // What header and footer leave, at half size; a pixel goes to the gap below the header.
    EXPECT_EQ(m_report->instance->pages.pageHeight, 528 - 20 - 30 - 10 - 1 - 15);
}

TEST_F(PreviewMetrics, LeaveRoomForRulers) {
    const RFView& view = show("print.margin.left=100", 100);
    m_report->modify("print.preview.rulers = yes");
    m_report->report().UpdatePrintMetrics();
    EXPECT_EQ(view.canvasWidth, 816 + 2 * 18);
    EXPECT_EQ(view.marginLeft, 118);
}

TEST_F(PreviewMetrics, FitThePaperIntoTheWindow) {
    show("", -1, {408, 264});
    EXPECT_EQ(m_report->instance->units.previewZoom, 25);
    show("", -1, {900, 264}); // no zoom as soon as one direction fits
    EXPECT_EQ(m_report->instance->units.previewZoom, 100);
    m_report->modify("print.preview.zoom = 70");
    m_report->report().UpdatePrintMetrics();
    EXPECT_EQ(m_report->instance->units.previewZoom, 70);
}
} // namespace
