/*
 * Gives the series of a graph, or the slices of a pie, ten colours in turn with a darker shade for
 * each, but only while the first series still has the one colour that counts as untouched.
 */
#include "chart_colors.h"

#include <rowframe/graph.h>

#include <array>
#include <cstdint>

void colorChart(RFWindow window, const char16_t* name) {
    constexpr uint32_t kUsualFirst = 0x7AD900; // others are of the user's theme, or of the classic look
    constexpr std::array<uint32_t, 10> kColors = {0xB06F3B, 0x3C8AE0, 0x7A9E5B, 0x5B57C2, 0xA86881,
                                                  0x4AB4D9, 0xD9B27F, 0x57739A, 0xB08BD2, 0x90877F};
    const auto graph = RFGraph(rfSendMessage(window, RFM_GETGRAPH, 0, int64_t(name)));
    uint32_t first = 0;
    // A first that the call doesn't fill in stays 0, which differs too, so nothing is coloured
    // then either.
    if (ZIV_GetSeriesColor(graph, 1, &first); first != kUsualFirst)
        return;
    // Series and slices count from 1: number 1 takes the first colour, 10 the last, and 11 the
    // first again.
    const auto colorOf = [&](int number) { return kColors[size_t(number - 1) % kColors.size()]; };
    // Halves the three colour bytes at once. The mask drops the bit that the shift carries into a
    // byte from the one above it: 0xB06F3B becomes 0x58371D.
    const auto shadeOf = [](uint32_t color) { return color >> 1 & 0x7F7F7F; };
    const int type = ZIV_GetGraphType(graph);
    if (type == ZIV_PIE || type == ZIV_PIE_3D) { // the slices of a pie
        for (int slice = 1; slice <= ZIV_GetItemCount(graph, 1); ++slice) {
            ZIV_SetItemColor(graph, 1, slice, colorOf(slice));
            ZIV_SetItemShadeColor(graph, 1, slice, shadeOf(colorOf(slice)));
        }
        return;
    }
    for (int series = 1; series <= ZIV_GetSeriesCount(graph); ++series) {
        ZIV_SetSeriesColor(graph, series, colorOf(series));
        ZIV_SetSeriesShadeColor(graph, series, shadeOf(colorOf(series)));
    }
}
