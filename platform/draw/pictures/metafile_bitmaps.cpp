/*
 * Walks the records of a metafile from first to last and paints the bitmaps among them onto one
 * image. The window records give the area and units that bitmaps are placed in, so a bitmap that
 * comes before the extent is left out. The first bitmap that can be drawn decides how many pixels
 * a unit takes, and later ones are fitted to that. A number beyond the end of the bytes reads as
 * zero, which ends the walk or makes a bitmap invalid.
 */
#include "platform/draw/pictures/metafile_bitmaps.h"

#include <QImage>
#include <QPainter>
#include <QtEndian>

#include <cmath>

namespace {

constexpr size_t kHeaderSize = 18, kPlaceableHeaderSize = 22, kFileHeaderSize = 14, kInfoSize = 40;
constexpr quint32 kPlaceableKey = 0x9AC6CDD7;
constexpr int kMostPixels = 4000; // in one direction

template <typename Number>
Number numberAt(std::string_view bytes, size_t at) {
    return at + sizeof(Number) <= bytes.size() ? qFromLittleEndian<Number>(bytes.data() + at) : Number(0);
}

// Metafiles have the bitmap without the header that files begin with.
QImage bitmapOf(std::string_view bitmap) {
    const auto infoSize = numberAt<quint32>(bitmap, 0), used = numberAt<quint32>(bitmap, 32);
    const int depth = numberAt<quint16>(bitmap, 14);
    if (infoSize < kInfoSize || infoSize > bitmap.size() || used > 256 || depth > 32)
        return {};
    constexpr quint32 kHasMasks = 3;
    constexpr int kPixelsOfByte = 1024; // at most, of one that is packed
    // The height is negative when the rows run from the top, hence the absolute value. A bitmap of
    // 10,000 bytes may claim 10,240,000 pixels at most, so a short record cannot ask for a huge
    // image.
    const double claimed = std::abs(double(numberAt<qint32>(bitmap, 4)) * numberAt<qint32>(bitmap, 8));
    if (claimed > double(bitmap.size()) * kPixelsOfByte)
        return {};
    const quint32 colors = used ? used : depth <= 8 ? 1u << depth : 0;
    const bool hasMasks = numberAt<quint32>(bitmap, 16) == kHasMasks && infoSize == kInfoSize;
    // Where the pixels begin in the file. With 8 bits, no count of colours and the plain header it
    // is 14 + 40 + 256 * 4 = 1078.
    const quint32 pixels = quint32(kFileHeaderSize) + infoSize + colors * 4 + (hasMasks ? 12 : 0);
    QByteArray file(kFileHeaderSize, '\0');
    file[0] = 'B', file[1] = 'M';
    qToLittleEndian(quint32(kFileHeaderSize + bitmap.size()), file.data() + 2);
    qToLittleEndian(pixels, file.data() + 10);
    return QImage::fromData(file.append(bitmap.data(), qsizetype(bitmap.size())), "BMP");
}

class Player {
public:
    // The record's parameters, from its raster operation on; the last of them say where the bitmap goes.
    void draw(std::string_view parameters, size_t bitmapAt) {
        // substr throws when it starts beyond the end, so a record that is too short gives an
        // empty bitmap instead.
        const QImage bitmap = bitmapOf(parameters.substr(std::min(bitmapAt, parameters.size())));
        // Counted back from the bitmap: x, y, width, height. With the bitmap at 20 they are at 18,
        // 16, 14 and 12.
        const auto place = [&](size_t fromEnd) { return numberAt<qint16>(parameters, bitmapAt - fromEnd * 2); };
        const QRect target(place(1), place(2), place(3), place(4));
        if (bitmap.isNull() || target.width() < 1 || target.height() < 1 || m_window.isEmpty())
            return;
        if (m_image.isNull())
            begin(double(bitmap.width()) / target.width());
        // A picture with a cut-out shape comes as two bitmaps in one place: the first is combined
        // by "and", the second by "or".
        constexpr quint32 kAnd = 0x8800C6, kOr = 0xEE0086;
        const auto operation = numberAt<quint32>(parameters, 0);
        QPainter painter(&m_image);
        painter.setCompositionMode(operation == kAnd  ? QPainter::RasterOp_SourceAndDestination
                                   : operation == kOr ? QPainter::RasterOp_SourceOrDestination
                                                      : QPainter::CompositionMode_SourceOver);
        // Points are moved first and scaled afterwards: with the origin at 100 and two pixels to a
        // unit, 150 lands on pixel 100.
        painter.scale(double(m_image.width()) / m_window.width(), double(m_image.height()) / m_window.height());
        painter.translate(-m_window.topLeft());
        painter.drawImage(target, bitmap.convertToFormat(QImage::Format_RGB32));
    }
    void setOrigin(std::string_view parameters) {
        // The vertical number comes first in the record. Moving keeps the size, and setExtent
        // keeps the corner, so the two may come in either order.
        m_window.moveTo(numberAt<qint16>(parameters, 2), numberAt<qint16>(parameters, 0));
    }
    void setExtent(std::string_view parameters) {
        m_window.setSize({numberAt<qint16>(parameters, 2), numberAt<qint16>(parameters, 0)});
    }
    const QImage& image() const { return m_image; }

private:
    void begin(double pixelsPerUnit) {
        const auto side = [&](int units) {
            return std::clamp(int(std::lround(units * pixelsPerUnit)), 1, kMostPixels);
        };
        // The limit holds for each side on its own, so the image takes 64 MB at most, and draw
        // scales the two directions separately.
        m_image = QImage(side(m_window.width()), side(m_window.height()), QImage::Format_RGB32);
        m_image.fill(Qt::white);
    }

    QRect m_window;
    QImage m_image;
};

} // namespace

CVPicture cvBitmapsOfMetafile(std::string_view file) {
    constexpr int kSetWindowOrigin = 0x020B, kSetWindowExtent = 0x020C, kStretchBitmap = 0x0F43, kStretchBits = 0x0B41;
    constexpr size_t kMostBitmaps = 64;
    Player player;
    size_t bitmaps = 0;
    size_t at = kHeaderSize + (numberAt<quint32>(file, 0) == kPlaceableKey ? kPlaceableHeaderSize : 0);
    while (at + 6 <= file.size() && bitmaps < kMostBitmaps) {
        // Records count their size in words of two bytes, their own six bytes of size and kind
        // included.
        const size_t size = size_t(numberAt<quint32>(file, at)) * 2;
        const std::string_view parameters = file.substr(at + 6, std::max<size_t>(size, 6) - 6);
        const int kind = numberAt<quint16>(file, at + 4);
        if (kind == kSetWindowOrigin)
            player.setOrigin(parameters);
        else if (kind == kSetWindowExtent)
            player.setExtent(parameters);
        else if (kind == kStretchBitmap || kind == kStretchBits)
            player.draw(parameters, kind == kStretchBitmap ? 22 : 20), ++bitmaps;
        // A smaller size would not get past the record's own head, and kind 0 ends the file.
        if (size < 6 || kind == 0)
            break;
        at += size;
    }
    return CVPicture(player.image());
}
