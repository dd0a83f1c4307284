// A definition with stored rows, laid out and painted on a picture.
#pragma once

#include "platform/draw/painter_device.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

// name, city, amount, day
inline constexpr const char* kSalesTable = R"(
table(column=(type=char(40) name=name dbname="name") column=(type=char(40) name=city dbname="city")
      column=(type=number name=amount dbname="amount") column=(type=date name=day dbname="day")) )";

// The members stand in the order of the table's first three columns. The day has no member, so
// add() leaves that column as the new row has it.
struct Sale {
    std::string name, city;
    double amount = 0;
};

// Stands for a window, and notes what it is asked for.
struct NotingView : RFReportView {
    // Requests for a part of the window are dropped, so repaints counts only those for the whole
    // of it.
    void Invalidate(const CVRect&, bool) override {}
    void invalidateAll(bool) override { ++repaints; }
    void Update() override {}
    // Only the last delay is kept, and it stays at zero until something asks for a later repaint.
    void invalidateLater(const CVRect&, std::chrono::milliseconds after) override { delay = after; }

    int repaints = 0;
    std::chrono::milliseconds delay{0};
};

// Compiles statements to a report, stores rows in it directly instead of retrieving them, and
// paints it on a picture. The instance lives as long as this object, so references from report()
// and row() must not outlive it.
class PaintedReport {
public:
    explicit PaintedReport(const std::string& statements, const std::vector<Sale>& sales = {},
                           const std::string& settings = "units=1", const std::string& table = kSalesTable,
                           VmContext* host = nullptr) {
        std::u16string message;
        instance =
            rfCompile(ShrFromUtf8("release 25; rowframe(" + settings + ") " + table + statements), message, host);
        EXPECT_TRUE(instance) << ShrToUtf8(message);
        // The expectation above does not end the constructor, so after a failed compile the
        // instance stays null. paint(), report() and row() need one.
        if (!instance)
            return;
        for (const Sale& sale : sales)
            add(sale);
    }

    void add(const Sale& sale) {
        RFDataBuffer& rows = instance->columns->primary;
        // The count before NewRow is the index of the new row: rows count from 0 here, columns
        // from 1.
        const int row = rows.rowCount();
        rows.NewRow();
        const std::u16string name = ShrFromUtf8(sale.name), city = ShrFromUtf8(sale.city);
        rows.PutItem(row, 1, RFValueView::ofText(name));
        rows.PutItem(row, 2, RFValueView::ofText(city));
        // A test may bring a table of its own with only two columns.
        if (instance->columns->isColumn(3))
            rows.PutItem(row, 3, RFValueView::ofNumber(sale.amount));
        rfInstanceRowsChanged(*instance, {RFRowsChange::inserted, row});
    }

    // As a window of this size shows it.
    void layOut(int width, int height) {
        instance->report->SetViewSize(width, height);
        instance->report->Relayout(true);
    }
    // Paper has as many pixels as the screen here.
    void beginPrinting() {
        instance->units.isPrinting = true;
        instance->units.printerX = instance->units.printerY = 96;
        ++instance->metricsGeneration;
    }
    CVPicture paint(int width, int height, int scrollY = 0) {
        layOut(width, height);
        // Scrolling comes before the visible rows are worked out, since it decides which rows
        // those are.
        instance->view.scrollY = scrollY;
        rfInstanceComputeVisibleRows(*instance);
        CVPictureDevice device({width, height});
        rfPaintReport(*instance, device, CVRect{0, 0, width, height});
        return device.picture();
    }

    RFRowframe& report() { return *instance->report; }
    const RFRowLayout& row(int index) { return instance->columns->primary.layout(index); }

    std::unique_ptr<RFInstance> instance;
};

// Pixels whose colours the rules fix.
using Pixels = std::vector<std::pair<CVPoint, CVColor>>;

inline void expectPixels(const CVPicture& picture, const Pixels& pixels, const std::string& what = {}) {
    for (const auto& [at, color] : pixels)
        EXPECT_EQ(picture.pixel(at), color) << what << " at " << at.x << "," << at.y;
}

// The right and bottom edges are left out: {30, 12, 120, 13} is one line of 90 pixels.
inline int countPixels(const CVPicture& picture, const CVRect& area, CVColor color) {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            count += picture.pixel({x, y}) == color;
    return count;
}
