// Where a nested report stands in its parent. The child has a strip and pages of its own, made by the same layout pass:
// its pages are as high as those of the parent, and its first one begins where the object does.
#pragma once

#include "rf/engine/objects/nested/nested_report.h"

// The child takes over resolution and zoom of its parent. It keeps its own unit of measure.
void rfNestedInheritSettings(RFInstance& child, const RFInstance& parent);
// Whether a nested report may continue on further pages. Only on paper, if the object and its band can grow and the
// band belongs to the rows.
bool rfGrowsOverPages(const RFInstance& parent, const RFGob&);
// Whether a part of a composite begins a new page. The first part never does.
bool rfStartsPage(const RFGob&, int row);
// For a row counted from 0, in pixels. A child without rows takes no room.
int32_t rfNestedHeight(RFReportGob&, int row);

// What the nested reports of a band mean for page breaks. The band has just been measured, at `top` on the strip.
struct RFNestedBreaks {
    int32_t height = 0;       // of its growing children together
    bool mayBeBroken = false; // one of them begins on this page, whose end cuts no other object
};
RFNestedBreaks rfNestedBreaksOf(RFInstance& parent, const RFBand&, int row, int32_t top);

// While this object exists, the view of the nested report is the part that the parent's view shows.
class RFNestedView {
public:
    // The place is the whole object's, on the parent's surface.
    RFNestedView(RFReportGob&, int row, const CVRect& place);

    explicit operator bool() const { return m_nested && !m_area.isEmpty(); }
    bool hasChild() const { return bool(m_nested); }
    RFInstance& child() const { return m_nested.child(); }
    const std::u16string& failure() const { return m_nested.entry().failure; }
    const CVRect& area() const { return m_area; }
    // An object that does not grow shows only the first page of its report: the number of rows on it. Nothing when all
    // rows are shown.
    std::optional<int> rowsWithRoom() const;
    // Newspaper columns count from 0. False when there are no rows for it.
    bool turnToColumn(int column) const;

private:
    const RFNestedReport m_nested;
    CVRect m_area;
    int m_sheet = 0;      // of the child, from 0
    int32_t m_startY = 0; // of its rows on that sheet
};
