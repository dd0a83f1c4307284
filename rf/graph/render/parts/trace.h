// A line on the screen that grows point by point, and is drawn in one stroke.
#pragma once

#include "platform/draw/geometry.h"

#include <tuple>
#include <vector>

class BGRTrace {
public:
    bool endsAt(CVPoint at) const { return !m_points.empty() && m_points.back() == at; }
    bool isEmpty() const { return m_points.empty(); }

    // Many points may fall into one column of pixels. The picture needs only four of them: the first, the two extremes
    // and the last. Dashes depend on the whole way of the line, so a dashed line keeps all its points.
    void append(CVPoint at, bool keepsAll = false) {
        constexpr size_t kNeeded = 4;
        if (m_points.empty() || m_points.back().x != at.x || keepsAll)
            m_column = m_points.size();
        if (m_points.size() - m_column < kNeeded)
            return m_points.push_back(at);
        CVPoint* const column = &m_points[m_column];
        const auto isAbove = [](CVPoint a, CVPoint b) { return a.y < b.y; };
        std::tie(column[1], column[2]) = std::minmax({column[1], column[2], column[3], at}, isAbove);
        column[3] = at;
    }

    const std::vector<CVPoint>& points() const { return m_points; }
    void clear() { m_points.clear(); }

private:
    std::vector<CVPoint> m_points;
    size_t m_column = 0; // where the present column of pixels begins
};
