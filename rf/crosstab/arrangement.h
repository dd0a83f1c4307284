// The order and the widths of a crosstab's columns. What users have dragged outlives a change of the templates.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct RFInstance;

class RFCrosstabArrangement {
public:
    RFCrosstabArrangement() = default;
    explicit RFCrosstabArrangement(const RFInstance&);

    // Where this differs from an earlier one and the report's new objects do not, they become as they are here.
    void repeatChangesTo(const RFCrosstabArrangement& earlier, RFInstance& instance) const;

private:
    int placeOf(const std::u16string& name) const; // -1 when no column, or more than one, has the name

    // Of the shown columns, from left to right
    std::vector<std::u16string> m_names;
    std::vector<int32_t> m_widths;
};
