// Pages of old archive forms, which know no transparency: what is see-through has the colours that are seen there.
#include "platform/pdf/page_device.h"

#include <QPainter>

namespace cvpdf {

// An area is where its outlines overlap, since clipTo clips to them one after another. The clip
// joins as a second outline just when the path's bounding box reaches beyond it.
Ground::Area PageDevice::areaOf(const QPainterPath& path, CVColor color) const {
    Ground::Area area{{m_places.transform().map(path)}, color};
    if (!m_places.clipOnPage().contains(area.outlines.front().boundingRect())) {
        area.outlines.emplace_back();
        area.outlines.back().addRect(m_places.clipOnPage());
    }
    return area;
}

// The outlines are in page coordinates and have to be mapped back, because clipPath takes those of
// the present transform. The clip gets narrower with each outline, so callers save the state
// first.
void PageDevice::clipTo(const Ground::Area& area) {
    for (const QPainterPath& outline : area.outlines)
        clipPath(m_places.transform().inverted().map(outline));
}

// Fills the path with the colours that are seen there.
void PageDevice::showThrough(const QPainterPath& path, CVColor color, int transparency) {
    // Where paper shows, the whole path is painted as seen on white. That must come first, as
    // showOnGround then paints over the parts that lie on something else.
    const QRectF place = onPage(path.boundingRect());
    if (Ground::showsPaper(m_ground.below(place), place)) {
        setFill(cvSeenOn(kWhite, color, transparency));
        addPath(path);
        graphics() += "f*\n";
    }
    showOnGround(path, color, transparency);
}

void PageDevice::showOnGround(const QPainterPath& path, CVColor color, int transparency) {
    // What lies on it next sees each of these colours, and so has more of them. At some time one must do.
    constexpr std::size_t kMostColors = 128;
    const QRectF place = onPage(path.boundingRect());
    // Looked up before the path's own areas are added, or it would be seen through itself.
    const std::vector<Ground::Area> ground = m_ground.below(place);
    CVColor seen = cvSeenOn(kWhite, color, transparency);
    std::vector<Ground::Area> shown = {areaOf(path, seen)};
    for (const Ground::Area& area : ground) {
        CVSavedState saved(*this);
        clipTo(area);
        if (area.picture) {
            // The path has to clip before the transform changes. Afterwards the coordinates are
            // those in which the lower picture was once placed.
            clipPath(path);
            transform(area.transform * m_places.transform().inverted());
            placePicture(m_resources.pictures.add(area.picture, inches(area.place.size()), {color, transparency, true}),
                         area.place);
            continue;
        }
        seen = cvSeenOn(area.color, color, transparency);
        setFill(seen);
        addPath(path);
        graphics() += "f*\n";
        shown.push_back(areaOf(path, seen));
        // This colour is seen just where the path and the area below overlap, hence the outlines
        // of both.
        shown.back().outlines.insert(shown.back().outlines.end(), area.outlines.begin(), area.outlines.end());
    }
    // The list starts with the area on white, so 128 plain areas below make 129. They are then
    // replaced by one area, in the colour seen on the last plain one.
    if (shown.size() > kMostColors)
        shown = {areaOf(path, seen)};
    for (Ground::Area& area : shown)
        m_ground.addPale(std::move(area));
    m_ground.veil(place);
}

// What both look like, where the upper one is to be seen.
CVPicture PageDevice::seenOnPicture(const Ground::Area& ground, const CVPicture& picture, const QRectF& whole,
                                    int transparency) const {
    constexpr double kDpi = 300;
    // At 300 dots per inch, 2 by 1 inches become 600 by 300 pixels. An image without pixels could
    // not be painted on, so there is at least one.
    QImage both((inches(whole.size()) * kDpi).toSize().expandedTo({1, 1}), QImage::Format_ARGB32_Premultiplied);
    const QImage upper = picture.qt().scaled(both.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    both.fill(Qt::white);
    QPainter painter(&both);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(both.width() / whole.width(), both.height() / whole.height());
    painter.translate(-whole.topLeft());
    // Read from left to right: from the lower picture's coordinates to the page, back to those of
    // the upper one, then to pixels.
    painter.setTransform(ground.transform * m_places.transform().inverted() * painter.transform());
    painter.drawImage(ground.place, ground.picture.qt());
    painter.resetTransform();
    // Transparency is in percent, so 25 gives an opacity of 0.75.
    painter.setOpacity(1 - transparency / 100.0);
    painter.drawImage(0, 0, upper);
    painter.setOpacity(1);
    // Keeps the blend just as far as the outline of the upper picture covers it. Opacity must be
    // back at 1, or the outline would thin it further.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, Pictures::outlineOf(upper));
    painter.end();
    return CVPicture(both);
}

void PageDevice::drawOpaquely(const CVPicture& picture, const QRectF& whole, int transparency) {
    const auto placeOn = [&](CVColor ground) {
        placePicture(m_resources.pictures.add(picture, inches(whole.size()), {ground, transparency}), whole);
    };
    const bool isPale = transparency > 0 || picture.hasTransparency();
    const QRectF place = onPage(whole);
    // An opaque picture hides what is below, so nothing is looked up and the loop has nothing to
    // do.
    const std::vector<Ground::Area> ground = isPale ? m_ground.below(place) : std::vector<Ground::Area>();
    if (Ground::showsPaper(ground, place))
        placeOn(kWhite);
    if (isPale) {
        for (const Ground::Area& area : ground) {
            CVSavedState saved(*this);
            clipTo(area);
            if (area.picture)
                placePicture(
                    m_resources.pictures.add(seenOnPicture(area, picture, whole, transparency), inches(whole.size())),
                    whole);
            else
                placeOn(area.color);
        }
        m_ground.veil(place);
    }
    QPainterPath outline;
    outline.addRect(whole);
    Ground::Area area = areaOf(outline, kWhite);
    // Picture, place and transform are kept so that something pale drawn later can show this
    // picture again through itself. The white is not used then, as a picture is asked for first.
    area.picture = picture, area.place = whole, area.transform = m_places.transform();
    isPale ? m_ground.addPale(std::move(area)) : m_ground.add(std::move(area));
}

} // namespace cvpdf
