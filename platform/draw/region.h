// A set of pixels, for clipping and for asking what needs painting. Cheap to copy.
#pragma once

#include "platform/draw/geometry.h"

#include <memory>

class QRegion;

class CVRegion {
public:
    CVRegion() = default; // empty
    CVRegion(const CVRect& rect);
    explicit CVRegion(const QRegion& region);

    bool isEmpty() const { return !m_region; }
    bool isRectangle() const;
    CVRect bounds() const;
    bool intersects(const CVRect& rect) const;
    CVRegion intersected(const CVRegion& other) const;

    const QRegion& qt() const; // for the platform itself

private:
    std::shared_ptr<const QRegion> m_region; // none: empty
};
