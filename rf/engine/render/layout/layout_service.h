// The layout of one report: what is kept from one pass to the next, and its answers to the model.
#pragma once

#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"

#include <unordered_map>

inline constexpr int kMessageBandsExceedPage = 40;

class RFLayoutService final : public RFLayout {
public:
    explicit RFLayoutService(RFInstance& instance) : sliding(instance), m_instance(instance) {}

    void placeRows(bool isFull) override;
    void setViewSize(int32_t width, int32_t height) override;
    void findContentWidth() override;
    void rowsChanged(const RFRowsEvent&) override;
    bool keepsHeight(int row) const override;
    void objectsChanged() override { sliding.forgetNeighbours(); }
    void forget(const RFGob&) override;
    int lineOf(int row) const override;
    int sheetsAcross() const override;
    std::optional<std::vector<const RFDataGob*>> shownGridColumns() const override;
    std::vector<RFGob*> objectsOfGridColumn(const RFGob& head) const override;

    RFSlidingObjects sliding;
    std::unique_ptr<RFGridColumns> gridColumns; // of the grid styles only
    // Nested grids that begin on the next sheet across, and how many pixels that is from where they were defined.
    std::unordered_map<const RFGob*, int32_t> shiftsOfReports;
    bool isWindowRightToLeft = false;
    bool bandsExceedPage = false; // when it was last laid out for paper: kMessageBandsExceedPage

    // While the layout pass measures a band whose nested reports may go on over pages: where it stands on the strip.
    std::optional<int32_t> measuredBandTop;
    // The rows of a nested report begin so far down in each newspaper column of its first sheet.
    struct FirstSheet {
        int32_t top = 0;
        int columns = 1;
    } firstSheet;

private:
    RFInstance& m_instance;
};

inline RFLayoutService& rfLayoutOf(const RFInstance& instance) {
    return static_cast<RFLayoutService&>(*instance.layout);
}
