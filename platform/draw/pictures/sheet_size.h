// A file of a few bytes can claim to be as large as a wall, and telephones take photographs of 200 megapixels.
#pragma once

#include <QtCore/QSize>

#include <cmath>

// The size in which it is read: what is larger than any telephone's comes as A3 shows it at 300 dots an inch.
inline QSize cvSizeOnSheet(QSize picture) {
    constexpr double kMostPixels = 50'000'000, kSheetPixels = 18'000'000;
    const double pixels = double(picture.width()) * picture.height();
    return pixels <= kMostPixels ? picture
                                 : (QSizeF(picture) * std::sqrt(kSheetPixels / pixels)).toSize().expandedTo({1, 1});
}
