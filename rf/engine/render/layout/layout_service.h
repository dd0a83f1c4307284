// The layout of one report: what is kept from one pass to the next, and its answers to the model.
#pragma once

#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/paint/items/repeated_values.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"

#include <chrono>

class RFLayoutPass;

// Sheets that lie side by side under a report that is wider than one of them, in pixels.
struct RFAcrossSheets {
    int32_t width = 0; // 0: one sheet of unlimited width
    int32_t left = 0;  // distance of the report from the left edge of the first sheet
};

class RFLayoutService final : public RFLayout {
public:
    explicit RFLayoutService(RFInstance& instance);
    ~RFLayoutService() override;

    void placeRows(bool isFull) override;
    // For a preview, which shows one sheet at a time: begins a layout without placing any row. `measureFurtherRows`
    // then places the rows.
    void beginPlacing();
    int rowsPlaced() const;
    // For a window. Where many rows grow, only those in view are measured. The others get the height that they had
    // before, or the average, and the scroll bar is corrected as they are measured.
    void placeRowsInWindow(RFStaleLayout reason);
    // Call this after the window was scrolled or its rows were placed. The first row in view does not move.
    void measureRowsInView();
    // Works for about `time`. False when all rows are measured and placed.
    bool measureFurtherRows(std::chrono::milliseconds time);
    // For callers that need the exact place of every row.
    void measureAllRows();
    // Forgets all places, as before the first layout.
    void forgetPlaces();
    void setViewSize(int32_t width, int32_t height) override;
    void findContentWidth() override;
    void rowsChanged(const RFRowsEvent&) override;
    bool keepsHeight(int row) const override;
    bool keepsOtherHeights(const RFRowsEvent&) const override;
    bool isExact() const override { return !m_hasGuesses && !m_begun; }
    void objectsChanged() override {
        sliding.forgetNeighbours();
        m_repeated.reset();
        m_measuredFor = 0;
    }
    void forget(const RFGob&) override;
    int lineOf(int row) const override;
    int sheetsAcross() const override;
    std::optional<std::vector<const RFDataGob*>> shownGridColumns() const override;
    std::vector<RFGob*> objectsOfGridColumn(const RFGob& head) const override;

    RFSlidingObjects sliding;
    std::unique_ptr<RFGridColumns> gridColumns; // of the grid styles only
    RFAcrossSheets acrossSheets;                // of a nested report, while it shows a row of its parent
    // Whether a repeated value is hidden and takes no room, on paper only. In a window it keeps its room, because any
    // row may be scrolled to the top and shows the value there.
    bool hidesRepeated(const RFGob&, int row);
    bool isWindowRightToLeft = false;
    bool bandsExceedPage = false; // in the last layout for paper; see RFMessage::bandsExceedPage

    // Set while the layout pass measures a band that may continue on further pages: its place on the strip.
    std::optional<int32_t> measuredBandTop;
    // On the first sheet of a nested report, `top` is where its rows begin in each newspaper column. Any other report
    // has a header there that is higher by so much than on later pages.
    struct FirstSheet {
        int32_t top = 0;
        int columns = 1;
    } firstSheet;

private:
    bool dependsOnRowsAlone() const; // whether the height of a row depends only on that row
    bool keepsHeights() const;
    void prepare();
    void arrangeBands();
    bool goOnUntil(std::chrono::steady_clock::time_point end);
    void place(bool isFull, std::optional<int32_t> guess);
    void placeAgain();
    void forgetHeights(bool isForGood);
    int32_t usualHeight() const;
    int64_t growthAbove(int row) const;
    void scrollInto(int row, int32_t within);
    bool measureFrom(int row, int step, int64_t room);
    bool measureAround(int row);
    bool measureUntil(std::chrono::steady_clock::time_point end);

    RFInstance& m_instance;
    std::optional<RFRepeatedValues> m_repeated;
    std::unique_ptr<RFLayoutPass> m_begun; // the pass that has not placed all rows yet
    bool m_hasGuesses = false;             // some rows have an estimated height
    int32_t m_usualHeight = 0;             // in pixels, for rows that are not measured
    int m_nextToMeasure = 0;               // all rows before it are measured
    uint32_t m_measuredFor = 0;            // RFInstance::metricsGeneration
};

inline RFLayoutService& rfLayoutOf(const RFInstance& instance) {
    return static_cast<RFLayoutService&>(*instance.layout);
}
