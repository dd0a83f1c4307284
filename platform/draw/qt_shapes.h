// Our geometry and colours in the painter's terms.
#pragma once

#include "platform/draw/device.h"

#include <QColor>
#include <QPainterPath>

inline QRect cvToQt(const CVRect& rect) {
    return {rect.left, rect.top, rect.width(), rect.height()};
}

inline QColor cvToQt(CVColor color, int transparency = 0) {
    return {cvRed(color), cvGreen(color), cvBlue(color), (100 - std::clamp(transparency, 0, 100)) * 255 / 100};
}

// The outline of a shape that fills the area.
QPainterPath cvShapePath(const CVShape& shape, const QRectF& area);
