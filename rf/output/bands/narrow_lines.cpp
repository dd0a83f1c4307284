/*
 * Turns the defined rectangles of the objects of a band into numbered lines and a grid of 48
 * columns. The constructor measures once how wide the report is. placesOf then divides a band into
 * rows of objects, and placeRow collects each row into lines and gives each object its line and
 * columns. The line number is handed on from row to row, so lines count through the whole band.
 */
#include "rf/output/bands/narrow_lines.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/render_driver.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

constexpr size_t kMostBesideEachOther = 4;
constexpr int kMostFreeLines = 3; // each is as high as the gap between two

struct Line {
    std::vector<std::pair<const RFGob*, RFRect>> objects;
    int64_t top = 0, bottom = 0;

    // At least half of the lower one, and beside all others. One that slides finds its place there.
    bool takes(const RFGob& object, const RFRect& box) const {
        // Negative if the two do not overlap, which never reaches half a height. From 0 to 20 and
        // from 8 to 28 they share 12, and 24 >= 20 puts both into one line.
        const int64_t shared = std::min<int64_t>(bottom, box.bottom) - std::max<int64_t>(top, box.top);
        return 2 * shared >= std::min<int64_t>(bottom - top, box.bottom - box.top) &&
               (object.flags.has(RFObjectFlag::slideLeft) || std::ranges::none_of(objects, [&](const auto& other) {
                    return other.second.left < box.right && box.left < other.second.right;
                }));
    }
};

bool isRule(const Line& line) {
    return line.objects.front().first->kind == RFObjectKind::line;
}

} // namespace

RFNarrowLines::RFNarrowLines(RFInstance& instance) : m_instance(instance) {
    instance.report->forEachObject([&](const RFGob& object) {
        // Objects that get no place in the flow of a band must not widen the report, or all
        // columns would shift.
        if (!object.isLeftOut && object.kind != RFObjectKind::button && !rfIsLayerBand(*object.band))
            m_width.take(rfDefinedRect(instance, object, 0));
    });
}

RFNarrowLines::Places RFNarrowLines::placesOf(std::span<const RFGob* const> objectsOfBand) const {
    std::map<int, Objects> rows; // side by side, as labels are
    for (const RFGob* object : objectsOfBand) {
        // A single button leaves the whole band without places.
        if (object->kind == RFObjectKind::button)
            return {};
        const RFRect box = rfDefinedRect(m_instance, *object, 0);
        // Only lines that are wider than high are kept; upright ones get no place.
        if (object->kind != RFObjectKind::line || box.right - box.left > box.bottom - box.top)
            rows[rfPlaceInLine(*object)].emplace_back(object, box);
    }
    Places places;
    int number = 0;
    for (auto& [place, objects] : rows) {
        // A single row is measured against the whole report, so that bands align with each other.
        // Several rows are each spread over the full width by their own objects.
        Width width = rows.size() == 1 ? m_width : Width();
        for (const auto& [object, box] : objects)
            width.take(box);
        number = placeRow(objects, width, number, places);
    }
    return places;
}

// Gives the number of the last line.
int RFNarrowLines::placeRow(Objects& objects, const Width& width, int number, Places& places) const {
    // Sorted from top to bottom, an object can only belong to the last line or begin a new one.
    std::ranges::stable_sort(objects, {},
                             [](const auto& each) { return std::pair(each.second.top, each.second.left); });
    std::vector<Line> lines;
    for (const auto& each : objects) {
        if (lines.empty() || !lines.back().takes(*each.first, each.second))
            lines.push_back({{}, each.second.top, each.second.bottom});
        lines.back().objects.push_back(each);
    }
    for (size_t i = 0; i < lines.size(); ++i) {
        Line& line = lines[i];
        // Twice the gap in heights of this line: 30 above a line of 20 gives 3 free lines. An
        // overlap gives none.
        const int64_t height = std::max<int64_t>(line.bottom - line.top, 1),
                      above = i == 0 || isRule(line) ? 0 : 2 * (line.top - lines[i - 1].bottom) / height;
        number += 1 + int(std::clamp<int64_t>(above, 0, kMostFreeLines));
        std::ranges::sort(line.objects, {}, [](const auto& each) { return each.second.left; });
        const bool isAlone = line.objects.size() == 1 && !isRule(line);
        const bool needsWidth =
            std::ranges::any_of(line.objects, [](const auto& each) { return each.first->kind == RFObjectKind::graph; });
        for (size_t at = 0; at < line.objects.size(); ++at) {
            const auto& [object, box] = line.objects[at];
            RFNarrowPlace& place =
                places[object] = {int16_t(number), 1, RFNarrowPlace::kColumns + 1, object->kind == RFObjectKind::line};
            place.beginsLabel = i == 0 && m_instance.presentation == RFPresentation::label;
            // With a graph or too many objects, each object gets a line of its own and keeps the
            // full width.
            if (needsWidth || line.objects.size() > kMostBesideEachOther) {
                number += at + 1 < line.objects.size();
            } else if (!isAlone) { // what is left free goes to the one before it
                const bool isLast = at + 1 == line.objects.size();
                // In a report from 0 to 960, a left edge of 100 is rounded to column 5 and so
                // becomes 6, counted from 1.
                place.first = int16_t(1 + width.columnAt(box.left));
                const auto* text = dynamic_cast<const RFTextualGob*>(object);
                const bool endsThere = isLast || (text && rfInstanceEvalInteger(m_instance, 0, text->alignment) == 1);
                place.end = int16_t(1 + width.columnAt(endsThere ? box.right : line.objects[at + 1].second.left));
                // Rounding must not leave an object without a column.
                place.end = std::max<int16_t>(place.end, place.first + 1);
            }
        }
    }
    return number;
}
