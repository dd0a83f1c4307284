// Where bands and panes lie on the surface that shows a report, in its pixels.
#pragma once

#include "platform/draw/geometry.h"

#include <cstdint>
#include <vector>

class RFBand;
struct RFInstance;

// Where the bands stand on the surface. Every row, group band and summary is seen through one window.
struct RFBandPlaces {
    std::vector<CVRect> headers; // by rfHeaderPlace
    CVRect rows;
    CVRect footer;
    CVRect whole; // background and foreground
};
RFBandPlaces rfBandPlaces(const RFInstance&);
// The index of a header in `headers`. It may differ from `band.index`, because definitions may leave numbers out.
size_t rfHeaderPlace(const RFBand& header);
// Whether headers and footer leave hardly any room for rows on a sheet of paper.
bool rfBandsExceedPage(const RFInstance&);

// Report positions to positions on the surface. The second pane is the one behind the split bar.
int32_t rfInstanceReportToClientX(const RFInstance&, int32_t x, bool isSecondPane = false);
int32_t rfStripToClientY(const RFInstance&, const RFBandPlaces&, int32_t y);
int32_t rfClientToStripY(const RFInstance&, const RFBandPlaces&, int32_t y);
int32_t rfSplitBarWidth();
// What is seen of a pane, as an area of the surface.
CVRect rfPaneRect(const RFInstance&, bool isSecondPane);
// The area of an object with "sizetodisplay": the pane, or the sheet within its margins.
CVRect rfViewFillingRect(const RFInstance&, bool isSecondPane);
