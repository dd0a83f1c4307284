/*
 * Counts the pixels whose red, green or blue is off by more than the tolerance, and divides by the
 * number of pixels.
 */
#include "tests/support/picture_difference.h"

#include <algorithm>
#include <cstdlib>

double cvPictureDifference(const CVPicture& a, const CVPicture& b, int tolerance) {
    if (a.size() != b.size())
        return 1;
    const CVSize size = a.size();
    std::size_t different = 0;
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            const CVColor one = a.pixel({x, y}), other = b.pixel({x, y});
            different += std::abs(cvRed(one) - cvRed(other)) > tolerance ||
                         std::abs(cvGreen(one) - cvGreen(other)) > tolerance ||
                         std::abs(cvBlue(one) - cvBlue(other)) > tolerance;
        }
    }
    // Two empty pictures give 0 / 1 = 0; 5 different pixels in 10 by 10 give 0.05.
    return double(different) / std::max(1, size.width * size.height);
}
