/*
 * Keeps what has been painted on a page in the order of drawing, so that a see-through thing can
 * be mixed with what it lies on. An opaque area drops the texts that it covers, and veil() marks
 * those of the rest that it touches. Each answer rests on the calls before it, so they must come
 * as the page is drawn.
 */
#include "platform/pdf/ground.h"

#include <algorithm>

namespace cvpdf {
namespace {
QRectF boundsOf(const Ground::Area& area) {
    QRectF bounds = area.outlines.front().boundingRect();
    for (const QPainterPath& outline : area.outlines)
        bounds &= outline.boundingRect();
    return bounds;
}

bool covers(const Ground::Area& area, const QRectF& place) {
    return std::ranges::all_of(area.outlines, [&](const QPainterPath& outline) {
        return outline.boundingRect().contains(place) && outline.contains(place);
    });
}
} // namespace

void Ground::add(Area area) {
    std::erase_if(m_texts, [&](const Text& text) {
        const bool isCovered = covers(area, text.letters);
        if (isCovered)
            m_veiled.erase(text.line);
        return isCovered;
    });
    m_areas.push_back(std::move(area));
}

void Ground::addPale(Area area) {
    m_areas.push_back(std::move(area));
}

void Ground::addText(int line, const QRectF& letters) {
    m_texts.push_back({line, letters});
}

std::vector<Ground::Area> Ground::below(const QRectF& place) const {
    std::vector<Area> areas;
    for (const Area& area : m_areas) {
        if (!boundsOf(area).intersects(place))
            continue;
        // What covers the whole place hides the areas gathered so far.
        if (covers(area, place))
            areas.clear();
        // White is paper only while nothing lies under it; over a red area it must stay.
        const bool isPaper = areas.empty() && !area.picture && area.color == kWhite;
        if (!isPaper)
            areas.push_back(area);
    }
    return areas;
}

bool Ground::showsPaper(const std::vector<Area>& below, const QRectF& place) {
    // below() starts anew at a covering area, so no later one than the first can cover the place.
    return below.empty() || !covers(below.front(), place);
}

void Ground::veil(const QRectF& place) {
    for (const Text& text : m_texts)
        if (text.letters.intersects(place))
            m_veiled.insert(text.line);
}

} // namespace cvpdf
