// Pictures: loaded from PNG, JPEG, BMP and GIF files or from memory, drawn with CVDevice::drawPicture, and made by
// drawing on a CVPictureDevice. Cheap to copy; a copy does not change with the original.
#pragma once

#include "platform/draw/device.h"

#include <cstddef>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

class QImage;
class QSize;
class QSizeF;

class CVPicture {
public:
    CVPicture() = default; // no picture
    explicit CVPicture(const QImage& image);
    // No picture when the file is missing, is none, or is too large to be sensible.
    static CVPicture load(std::u16string_view file);
    static CVPicture load(std::span<const std::byte> bytes);

    explicit operator bool() const { return m_data != nullptr; }
    CVSize size() const;
    CVColor pixel(CVPoint at) const;

    // Pixels of this colour let the ground through.
    CVPicture withTransparentColor(CVColor color) const;
    CVPicture scaled(CVSize size) const;
    CVPicture part(const CVRect& area) const;
    CVPicture repeated(CVSize copies) const; // side by side
    CVPicture grayed() const;                // as a disabled button shows it

    // An animated file has several frames; every one of them is a picture of its own.
    int frameCount() const;
    CVPicture frame(int index) const;
    int frameDelay(int index) const; // milliseconds

    bool save(std::u16string_view file) const;          // the name's ending tells the format
    static bool wasSavedHere(std::u16string_view file); // and not by somebody else
    std::vector<std::byte> png() const;

    // For the platform itself. A copy in another size costs the time and memory of that size, if it is a photograph.
    QImage qt() const;
    QImage qt(QSize size) const;
    // With no more points than are seen on paper in this many inches.
    QSize sizeOnPaper(QSizeF inches) const;
    // Keeps them at hand, unless it is a photograph, which is quick to read. Gives the bytes that this costs.
    std::int64_t hold(QSizeF inches) const;
    std::int64_t key() const;     // two pictures with the same one are the same; one that is read again keeps it
    bool hasTransparency() const; // the ground may show through
    bool isPhotograph() const;    // packed so that it has lost something already
    // The file as it was, when it is a photograph that PDF files can hold as it stands; else empty.
    std::string_view photograph() const;
    bool isGrayPhotograph() const;
    struct Data;

private:
    CVPicture withPixels(std::function<unsigned(unsigned)> change, std::int64_t key) const; // of all frames
    std::vector<std::byte> inFormat(const char* format) const;

    std::shared_ptr<const Data> m_data;
};
