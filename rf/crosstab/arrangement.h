// The order and widths of a crosstab's columns, so that columns which users have moved or resized stay so when the
// templates change.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct RFInstance;

class RFCrosstabArrangement {
public:
    RFCrosstabArrangement() = default;
    explicit RFCrosstabArrangement(const RFInstance&);

    // Applies the user's changes since `earlier` to the report's new objects, unless the templates have changed the
    // same width or order.
    void repeatChangesTo(const RFCrosstabArrangement& earlier, RFInstance& instance) const;

private:
    int placeOf(const std::u16string& name) const; // -1 when no column, or more than one, has the name

    // Of the shown columns, from left to right
    std::vector<std::u16string> m_names;
    std::vector<int32_t> m_widths;
};
