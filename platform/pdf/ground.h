// What lies below what is drawn next on a page, for documents that know no transparency. There, a see-through thing is
// painted in the colours that it has on its ground, and the texts that it would hide are written after it.
#pragma once

#include "platform/draw/color.h"
#include "platform/draw/pictures/picture.h"

#include <QPainterPath>
#include <QTransform>

#include <set>
#include <vector>

namespace cvpdf {

class Ground {
public:
    // Outlines and places are those of the page.
    struct Area {
        std::vector<QPainterPath> outlines; // it lies within all of them
        CVColor color = kWhite;
        CVPicture picture = {}; // instead of the colour, stretched over this place
        QRectF place = {};
        QTransform transform = {};
    };

    void add(Area area);     // it covers what lies below
    void addPale(Area area); // with the colour that it has there
    void addText(int line, const QRectF& letters);
    // What is seen below something see-through, from the bottom up; bare paper is left out.
    std::vector<Area> below(const QRectF& place) const;
    static bool showsPaper(const std::vector<Area>& below, const QRectF& place); // beside them
    // Something see-through lies on these texts.
    void veil(const QRectF& place);
    const std::set<int>& veiledTexts() const { return m_veiled; }

private:
    struct Text {
        int line;
        QRectF letters;
    };
    std::vector<Area> m_areas;
    std::vector<Text> m_texts; // that nothing covers
    std::set<int> m_veiled;
};

} // namespace cvpdf
