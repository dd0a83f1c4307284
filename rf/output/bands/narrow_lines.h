// How the objects of a band stand where there is a third of the width, as on a telephone: side by side as on paper, as
// long as a line has few of them, and else one below the other.
#pragma once

#include "rf/engine/objects/gob.h"

#include <climits>
#include <span>
#include <unordered_map>
#include <vector>

struct RFNarrowPlace {
    static constexpr int kColumns = 48; // of equal width, across the report

    int16_t line = 0, first = 0, end = 0; // from 1; 0 for an object that stands where the flow of the page puts it
    bool isRule = false;                  // a line
    bool beginsLabel = false;             // it stands in the first line of one
    auto operator<=>(const RFNarrowPlace&) const = default;
};

class RFNarrowLines {
public:
    explicit RFNarrowLines(RFInstance&);
    // Buttons have no places: they follow each other.
    using Places = std::unordered_map<const RFGob*, RFNarrowPlace>;
    Places placesOf(std::span<const RFGob* const> objectsOfBand) const;

private:
    struct Width {
        int64_t left = INT64_MAX, right = INT64_MIN;

        void take(const RFRect& box) {
            left = std::min<int64_t>(left, box.left);
            right = std::max<int64_t>(right, box.right);
        }
        int columnAt(int64_t x) const { // from 0
            const int64_t width = std::max<int64_t>(right - left, 1);
            return int(((x - left) * RFNarrowPlace::kColumns + width / 2) / width);
        }
    };
    using Objects = std::vector<std::pair<const RFGob*, RFRect>>;
    int placeRow(Objects&, const Width&, int number, Places&) const;

    RFInstance& m_instance;
    Width m_width; // of what the report shows
};
