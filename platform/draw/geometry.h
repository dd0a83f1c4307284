// Whole-pixel geometry. Pixel (x, y) covers the area from x to x + 1 and from y to y + 1; the right and bottom edges of
// a rectangle are the first pixels that no longer belong to it.
#pragma once

#include <algorithm>

struct CVPoint {
    int x = 0, y = 0;
    bool operator==(const CVPoint&) const = default;
};

struct CVSize {
    int width = 0, height = 0;
    bool operator==(const CVSize&) const = default;
};

struct CVRect {
    int left = 0, top = 0, right = 0, bottom = 0;

    static constexpr CVRect at(int x, int y, int width, int height) { return {x, y, x + width, y + height}; }

    constexpr int width() const { return right - left; }
    constexpr int height() const { return bottom - top; }
    constexpr bool isEmpty() const { return left >= right || top >= bottom; }
    constexpr bool contains(CVPoint p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    constexpr bool intersects(const CVRect& other) const { return !intersected(other).isEmpty(); }
    constexpr CVRect intersected(const CVRect& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    constexpr CVRect united(const CVRect& other) const {
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
    // Moves every edge outwards; negative values shrink.
    constexpr CVRect grown(int dx, int dy) const { return {left - dx, top - dy, right + dx, bottom + dy}; }
    constexpr CVRect moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    bool operator==(const CVRect&) const = default;
};
