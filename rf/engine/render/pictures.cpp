/*
 * Keeps loaded pictures in a list and works out where a picture goes and which frame of an
 * animation is due. A lookup compares file, colour, page and graying, then the time the file was
 * written; a miss loads the file, puts the result in front and drops entries from the back. A file
 * that could not be loaded is kept as an empty picture, so it is not read again at each paint.
 * Frames depend on the clock alone, so asking for one changes nothing.
 */
#include "rf/engine/render/pictures.h"

#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int64_t kMostPixels = 16'000'000; // size of the cache

int64_t pixelsOf(const CVPicture& picture) {
    // Small pictures count as this many pixels, so that the list stays short.
    constexpr int64_t kLeast = kMostPixels / 256;
    // With at least 16,000,000 / 256 = 62,500 for each entry, the list holds no more than 256.
    return std::max(kLeast, int64_t(picture.size().width) * picture.size().height * picture.frameCount());
}

} // namespace

CVRect rfPicturePlace(CVSize size, const CVRect& rect, CVPictureMode mode) {
    const auto scaled = [&](double factor) {
        return CVRect::at(rect.left, rect.top, std::max(1, int(size.width * factor)),
                          std::max(1, int(size.height * factor)));
    };
    const double byWidth = double(rect.width()) / size.width, byHeight = double(rect.height()) / size.height;
    switch (mode) {
    case CVPictureMode::fitWidth:
        return scaled(byWidth);
    case CVPictureMode::fitHeight:
        return scaled(byHeight);
    case CVPictureMode::fitBoth:
        return scaled(std::min(byWidth, byHeight));
    default:
        return rect;
    }
}

CVPicture RFPictures::find(const Request& request) {
    if (request.file.empty())
        return {};
    std::error_code error;
    const auto written = std::filesystem::last_write_time(ShrToUtf8(request.file), error);
    if (error)
        return {};
    const auto isAskedFor = [&](const Entry& entry) {
        return entry.file == request.file && entry.transparentColor == request.transparentColor &&
               entry.page == request.page && entry.isGrayed == request.isGrayed;
    };
    const auto known = std::ranges::find_if(m_entries, isAskedFor);
    if (known != m_entries.end() && known->written == written) {
        m_entries.splice(m_entries.begin(), m_entries, known);
        return known->picture;
    }
    // The file has changed since; without this the same request would be in the list twice.
    if (known != m_entries.end())
        m_entries.erase(known);

    CVPicture picture = CVPicture::load(request.file);
    // Page 9 of 3 gives the last one, frame 2 counted from 0. Pages 0 and 1 keep all frames, so an
    // animation still runs.
    if (picture && request.page > 1)
        picture = picture.frame(std::min(request.page, picture.frameCount()) - 1);
    if (picture && request.transparentColor)
        picture = picture.withTransparentColor(*request.transparentColor);
    if (request.isGrayed)
        picture = picture.grayed();
    m_entries.push_front(
        {std::u16string(request.file), request.transparentColor, request.page, request.isGrayed, written, picture});
    forgetOldest();
    return picture;
}

void RFPictures::forgetOldest() {
    int64_t pixels = 0;
    for (auto entry = m_entries.begin(); entry != m_entries.end(); ++entry) {
        pixels += pixelsOf(entry->picture);
        // The newest entry stays even if it alone is over the limit.
        if (pixels > kMostPixels && entry != m_entries.begin()) {
            m_entries.erase(entry, m_entries.end());
            return;
        }
    }
}

RFPictures::Frame RFPictures::frameNow(const CVPicture& picture) const {
    constexpr std::chrono::milliseconds kShortest(20);
    if (!picture || picture.frameCount() < 2)
        return {picture};
    // The least delay also keeps the length of a round above zero, by which the running time is
    // divided below.
    const auto delay = [&](int frame) {
        return std::max(kShortest, std::chrono::milliseconds(picture.frameDelay(frame)));
    };
    std::chrono::milliseconds round(0);
    for (int frame = 0; frame < picture.frameCount(); ++frame)
        round += delay(frame);
    const auto running = std::chrono::steady_clock::now() - m_start;
    auto rest = std::chrono::duration_cast<std::chrono::milliseconds>(running) % round;
    int frame = 0;
    // With delays of 100 and 50 ms and a rest of 120, this stops at frame 1 with 20, and 30 ms
    // remain.
    for (; rest >= delay(frame); ++frame)
        rest -= delay(frame);
    return {picture.frame(frame), delay(frame) - rest};
}
