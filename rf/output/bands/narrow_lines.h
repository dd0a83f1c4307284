// How the objects of a band stand where there is a third of the width, as on a telephone: side by side as on paper, as
// long as a line has few of them, and else one below the other.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>

class RFGob;
struct RFInstance;

struct RFNarrowPlace {
    static constexpr int kColumns = 24; // of equal width, across the report

    int16_t line = 0, first = 0, end = 0; // from 1; 0 for an object that stands where the flow of the page puts it
    bool isRule = false;                  // a line
    auto operator<=>(const RFNarrowPlace&) const = default;
};

class RFNarrowLines {
public:
    explicit RFNarrowLines(RFInstance&);
    // Buttons have no places: they follow each other.
    std::unordered_map<const RFGob*, RFNarrowPlace> placesOf(std::span<const RFGob* const> objectsOfBand) const;

private:
    int columnAt(int64_t x) const; // from 0

    RFInstance& m_instance;
    int64_t m_left = INT64_MAX, m_right = INT64_MIN; // of what the report shows
};
