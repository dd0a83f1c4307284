// Where drawing goes at present: how positions turn into those of the page, and what the clip leaves of it. For devices
// that only write down what is drawn.
#pragma once

#include "platform/draw/qt_shapes.h"

#include <QTransform>

#include <cmath>
#include <vector>

class CVPlaces {
public:
    explicit CVPlaces(CVSize page) : m_places{{{}, QRectF(0, 0, page.width, page.height)}} {}

    void save() { m_places.push_back(m_places.back()); }
    // False when there is nothing to go back to.
    bool restore() {
        if (m_places.size() == 1)
            return false;
        m_places.pop_back();
        return true;
    }
    QTransform& transform() { return m_places.back().transform; }
    void rotate(double degrees, CVPoint about) {
        transform().translate(about.x, about.y).rotate(degrees).translate(-about.x, -about.y);
    }
    void clip(const QRectF& area) { m_places.back().clip &= transform().mapRect(area); }
    const QTransform& transform() const { return m_places.back().transform; }
    QSizeF sizeOnPage(QSizeF size) const {
        return {size.width() * std::hypot(transform().m11(), transform().m12()),
                size.height() * std::hypot(transform().m21(), transform().m22())};
    }
    const QRectF& clipOnPage() const { return m_places.back().clip; }
    CVRect clipBounds() const {
        const QRect bounds = m_places.back().transform.inverted().mapRect(m_places.back().clip).toAlignedRect();
        return CVRect::at(bounds.x(), bounds.y(), bounds.width(), bounds.height());
    }

private:
    struct Place {
        QTransform transform;
        QRectF clip; // on the page
    };
    std::vector<Place> m_places; // the innermost last
};
