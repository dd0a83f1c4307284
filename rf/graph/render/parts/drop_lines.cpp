/*
 * Draws the lines that lead from a point of a series to the axes, one function for flat graphs and
 * one for graphs in depth. Both draw the line to the category axis only if the caller gives a
 * foot, and pass on the line to the value axis with whatever style that axis has. The caller
 * chooses the layers, so it decides what the lines cover.
 */
#include "rf/graph/render/parts/drop_lines.h"

void zivAddDropLines(const BGRDrawing& drawing, const BGRDropLines& lines, int categoryLayer, int valueLayer) {
    const BGRGRAPH& graph = drawing.graph;
    const BGRMeaning meaning = zivPointMeaning(lines.series, lines.position);
    const auto [x, y] = lines.at;
    if (lines.foot)
        drawing.scene.addLine({meaning, graph.colors, categoryLayer}, {x, y}, {x, *lines.foot},
                              int(graph.categoryAxis.dropLines));
    drawing.scene.addLine({meaning, graph.colors, valueLayer}, {drawing.layout.frame().left, y}, {x + 1, y},
                          int(graph.valueAxis.dropLines));
}

void zivAddDropLines3D(const BGRDrawing& drawing, const BGRDropLines& lines, int z, int layer) {
    const BGRGRAPH& graph = drawing.graph;
    const BGRSERIES& series = *graph.GetSeries(lines.series);
    const BGRDRAWOBJECT line = {zivPointMeaning(lines.series, lines.position),
                                series.colorsOf(*series.GetItem(lines.position)), layer};
    const BGRDirection direction = BGRDirection::ofCategories(drawing);
    // The point arrives as a pixel; the same exchange of x and y that makes pixels also turns it
    // back into places along and across.
    const auto [along, across] = direction.point(lines.at.x, lines.at.y);
    auto add = [&](QMCPPPOINT end, BGRLineStyle style) {
        drawing.scene.addPolyline3D(line, std::array{direction.point(along, across, z), end}, int(style),
                                    BGRColorChoice::background);
    };
    if (lines.foot)
        add(direction.point(along, *lines.foot, z), graph.categoryAxis.dropLines);
    add(direction.point(direction.along().start, across, z), graph.valueAxis.dropLines);
}
