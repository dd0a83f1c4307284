// The pictures of a PDF document. The same picture is stored once, however often it is drawn.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "platform/pdf/objects.h"

#include <QHash>
#include <QImage>
#include <QRawFont>

#include <map>
#include <tuple>
#include <vector>

namespace cvpdf {

// What a document without transparency mixes: this colour shows through a picture, or lies on it.
struct MixedColor {
    CVColor color = kWhite;
    int transparency = 0; // of what lies above
    bool isAbove = false;
    auto operator<=>(const MixedColor&) const = default;
};

class Pictures {
public:
    // A photograph may lose what nobody sees; pictures without transparency are what old archive forms want.
    Pictures(Objects& objects, bool keepsExact, bool isOpaque, bool isColor)
        : m_objects(objects), m_keepsExact(keepsExact), m_isOpaque(isOpaque), m_isColor(isColor) {}

    // All give the name within the pages.
    // One with far more pixels than paper shows in this many inches loses some.
    std::string add(const CVPicture& picture, QSizeF inches, const MixedColor& mixed = {});
    std::string add(const CVGradient& gradient, CVSize size);
    // A glyph in colours. The picture covers kGlyphBox, in ems from the start of the base line.
    std::string add(const QRawFont& font, quint32 glyph);
    static constexpr QRectF kGlyphBox{-0.125, -1.125, 1.5, 1.5};

    // Without transparency a point is there or not: a picture of the former ones.
    static QImage outlineOf(const QImage& image);

    std::string resources() const; // entries of the pages' resources

private:
    struct Gradient {
        CVGradient gradient;
        CVSize size;
        std::string name;
    };

    std::string add(const QImage& image);
    std::string storeDrawing(const QImage& image, const MixedColor& mixed = {});
    std::string store(int object);
    int write(const QImage& image, std::string entries);
    int writeMask(const QImage& image);
    int writePhotograph(const std::string& entries, bool isGray, std::string_view file);

    Objects& m_objects;
    bool m_keepsExact, m_isOpaque, m_isColor;
    std::map<std::tuple<qint64, int, MixedColor>, std::string> m_byKey; // of the picture, and its width
    std::vector<Gradient> m_gradients;
    QHash<std::pair<QRawFont, quint32>, std::string> m_glyphs;
    std::vector<int> m_pictures;
};

} // namespace cvpdf
