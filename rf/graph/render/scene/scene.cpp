/*
 * Collects the shapes of a chart, flat or projected from space, which refer by index to shared
 * stores of points and texts. order() then builds the painting sequence out of pointers into the
 * lists of shapes, and hit testing walks that sequence backwards. No shape may be added between
 * order() and the next reset(), since a growing list would leave those pointers dangling. Before
 * order(), no shape or text can be found.
 */
#include "rf/graph/render/scene/scene.h"

#include "rf/graph/model/plot_planes.h"

#include <algorithm>
#include <cmath>

namespace {

using Primitive = QMCPPDRAWPRIMITIVE;
using Order = std::vector<const Primitive*>;

// One step for about five pixels of arc, rounded: at a radius of 100, an angle of 0.03 gives 3 / 5
// + 0.5, so 1, while 0.02 gives 0.
int arcSteps(int radius, double angle) {
    return int(std::abs(angle) * radius / 5 + 0.5);
}

bool touches(const CVRect& bounds, CVPoint point) {
    return point.x >= bounds.left && point.x <= bounds.right && point.y >= bounds.top && point.y <= bounds.bottom;
}

bool isLine(int pen) {
    return BGRLineStyle(pen & 0xFF) != BGRLineStyle::none;
}

} // namespace

CVRect zivBoundsOf(std::span<const CVPoint> points) {
    CVRect bounds = points.empty() ? CVRect() : CVRect::at(points[0].x, points[0].y, 0, 0);
    for (const CVPoint point : points)
        bounds = bounds.united(CVRect::at(point.x, point.y, 0, 0));
    return bounds;
}

// Both parts are subtracted, and y grows downwards: 0 lies to the left, a quarter of a turn above,
// half a turn to the right.
CVPoint zivPointAtAngle(CVPoint centre, double radius, double angle) {
    return {centre.x + int(0.5 - std::cos(angle) * radius), centre.y + int(0.5 - std::sin(angle) * radius)};
}

std::vector<CVPoint> zivArcPoints(CVPoint centre, int radius, double start, double end, int grain) {
    // Counted before the radius is scaled, so a finer grain makes the points more exact but not
    // more numerous.
    const int steps = arcSteps(radius, end - start);
    centre = {centre.x * grain, centre.y * grain};
    radius *= grain;
    std::vector<CVPoint> points = {zivPointAtAngle(centre, radius, start)};
    // With fewer than three steps this adds nothing, so the division never meets 0.
    for (int i = 1; i <= steps - 2; i++)
        points.push_back(zivPointAtAngle(centre, radius, start + i * (end - start) / steps));
    points.push_back(zivPointAtAngle(centre, radius, end));
    return points;
}

// Sums a term for each edge, the last leading back to the first corner. The square (0,0), (10,0),
// (10,10), (0,10) gets -200 from its bottom edge and 0 from the others. The casts come first, so
// that large coordinates do not overflow an int.
int64_t zivSignedArea(std::span<const CVPoint> corners) {
    int64_t area = 0;
    for (size_t i = 0; i < corners.size(); i++) {
        const CVPoint a = corners[i], b = corners[(i + 1) % corners.size()];
        area += (int64_t(a.y) + b.y) * (int64_t(b.x) - a.x);
    }
    return area;
}

void BGRScene::reset(const QMCPPVIEW& view, bool ordersByFarthest) {
    m_view = view;
    m_ordersByFarthest = ordersByFarthest;
    // These go together: the order points to the shapes, the shapes index points and texts, and
    // the texts point to letterings.
    [](auto&... lists) { (lists.clear(), ...); }(m_order, m_flat, m_inSpace, m_points, m_texts, m_letterings);
}

Primitive& BGRScene::add(Primitives& list, const BGRDRAWOBJECT& object, BGRShape shape, std::span<const CVPoint> points,
                         int detail) {
    // The first point is kept as an index because the store moves as it grows. The returned
    // reference holds only until the next shape joins the same list.
    list.push_back({object, shape, BGRColorChoice::color, detail, m_points.size(), points.size()});
    m_points.insert(m_points.end(), points.begin(), points.end());
    return list.back();
}

void BGRScene::addLine(const BGRDRAWOBJECT& object, CVPoint from, CVPoint to, int pen) {
    addPolyline(object, std::array{from, to}, pen);
}

void BGRScene::addPolyline(const BGRDRAWOBJECT& object, std::span<const CVPoint> points, int pen) {
    if (points.size() > 1 && isLine(pen))
        add(m_flat, object, BGRShape::polyline, points, pen);
}

void BGRScene::addPolygon(const BGRDRAWOBJECT& object, std::span<const CVPoint> corners, BGRColorChoice choice) {
    add(m_flat, object, BGRShape::polygon, corners, 0).choice = choice;
}

void BGRScene::addRectangle(const BGRDRAWOBJECT& object, const CVRect& rect) {
    const auto [left, top, right, bottom] = rect;
    // Clockwise from the top left, the order by which the painter knows a rectangle.
    addPolygon(object, std::array<CVPoint, 4>{{{left, top}, {right, top}, {right, bottom}, {left, bottom}}});
}

// The outline of a slice is the arc and then the centre.
bool BGRScene::addSlice(const BGRDRAWOBJECT& object, CVPoint centre, int radius, double start, double end) {
    if (arcSteps(radius, end - start) < 1)
        return false;
    std::vector<CVPoint> outline = zivArcPoints(centre, radius, start, end);
    // The painter reads the slice back from these places: start first, end last but one, centre
    // last.
    outline.push_back(centre);
    add(m_flat, object, BGRShape::slice, outline, radius);
    return true;
}

void BGRScene::addSymbol(const BGRDRAWOBJECT& object, const CVRect& box, int symbol) {
    add(m_flat, object, BGRShape::symbol, std::array<CVPoint, 2>{{{box.left, box.top}, {box.right, box.bottom}}},
        symbol);
}

void BGRScene::addStamp(const BGRDRAWOBJECT& object, CVPoint centre, int size, int symbol) {
    const CVPoint corner = {centre.x - size / 2, centre.y - size / 2};
    const std::array box = {corner, CVPoint{corner.x + size, corner.y + size}};
    // A symbol of 0, or one that zivCheckFillPattern() would change, adds nothing.
    if (symbol != 0 && zivCheckFillPattern(symbol) == symbol)
        add(m_flat, object, BGRShape::stamp, box, symbol);
}

void BGRScene::addSpots(BGRDRAWOBJECT object, std::span<const CVPoint> centres, int size) {
    object.isHidden = true;
    if (!centres.empty())
        add(m_flat, object, BGRShape::spots, centres, size);
}

void BGRScene::addText(const BGRDRAWOBJECT& object, BGRPlacedText text, const CVRect& outline, bool isInSpace) {
    const std::array<CVPoint, 2> box = {{{outline.left, outline.top}, {outline.right, outline.bottom}}};
    Primitive& added = add(isInSpace ? m_inSpace : m_flat, object, BGRShape::text, box, int(m_texts.size()));
    // Greater depths are painted earlier, so a text in space without a layer follows the shapes at
    // 0 and beyond.
    added.nearest = added.farthest = -1;
    m_texts.push_back(std::move(text));
}

Primitive& BGRScene::project(const BGRDRAWOBJECT& object, BGRShape shape, std::span<const QMCPPPOINT> points,
                             BGRColorChoice choice) {
    Primitive& added =
        m_inSpace.emplace_back(Primitive{object, shape, choice, 0, m_points.size(), points.size(), INT_MAX, INT_MIN});
    for (const QMCPPPOINT& point : points) {
        const QMCPPPOINT seen = m_view.ProjectPoint(point, object.grain);
        m_points.push_back(seen.flat());
        added.nearest = std::min(added.nearest, seen.z);
        added.farthest = std::max(added.farthest, seen.z);
    }
    return added;
}

void BGRScene::addPolyline3D(const BGRDRAWOBJECT& object, std::span<const QMCPPPOINT> points, int pen,
                             BGRColorChoice choice) {
    if (isLine(pen))
        project(object, BGRShape::polyline, points, choice).detail = pen;
}

void BGRScene::addPolygon3D(const BGRDRAWOBJECT& object, std::span<const QMCPPPOINT> corners, BGRColorChoice choice) {
    project(object, BGRShape::polygon, corners, choice);
}

void BGRScene::addFace(const BGRDRAWOBJECT& object, std::span<const QMCPPPOINT> corners, BGRColorChoice choice) {
    // Which way the corners run shows only after projection, so the face is added first and taken
    // back if it is seen from behind. One seen edge-on has an area of 0 and stays.
    const Primitive& face = project(object, BGRShape::polygon, corners, choice);
    if (zivSignedArea(pointsOf(face)) / 2 < 1)
        return;
    // Both were just appended at the ends; firstPoint is read before the pop destroys the face.
    m_points.resize(face.firstPoint);
    m_inSpace.pop_back();
}

// Orders shapes by layer, and within it from far to near. One without a layer stands before the first that is nearer.
void BGRScene::orderSpace() {
    // The other end of the depth breaks ties. Of depths 10 to 80 and 40 to 60, the first is
    // farther by its farthest corner, the second by its nearest.
    auto isFarther = [&](const Primitive* a, const Primitive* b) {
        return m_ordersByFarthest ? std::pair(a->farthest, a->nearest) > std::pair(b->farthest, b->nearest)
                                  : std::pair(a->nearest, a->farthest) > std::pair(b->nearest, b->farthest);
    };
    Order layered, free;
    for (const Primitive& primitive : m_inSpace)
        (primitive.layer == kNoLayer ? free : layered).push_back(&primitive);
    std::ranges::stable_sort(layered, [&](const Primitive* a, const Primitive* b) {
        return a->layer != b->layer ? a->layer > b->layer : isFarther(a, b);
    });
    std::ranges::stable_sort(free, isFarther);
    auto waiting = free.begin();
    // Layers win over distance: layered shapes at 50 and then 80, with free ones at 60 and 20,
    // come out as 60, 50, 80, 20. At equal depth the free shape follows the layered one.
    for (const Primitive* primitive : layered) {
        while (waiting != free.end() && isFarther(*waiting, primitive))
            m_order.push_back(*waiting++);
        m_order.push_back(primitive);
    }
    m_order.insert(m_order.end(), waiting, free.end());
}

// Appends without clearing, so a second call would enter each shape twice.
void BGRScene::order() {
    m_order.reserve(m_inSpace.size() + m_flat.size());
    orderSpace();
    for (const Primitive& primitive : m_flat)
        m_order.push_back(&primitive);
    // Sorts only the flat tail, so no layer moves a flat shape under one in space. kNoLayer is the
    // least int and ends last.
    std::stable_sort(m_order.end() - std::ssize(m_flat), m_order.end(),
                     [](const Primitive* a, const Primitive* b) { return a->layer > b->layer; });
}

std::optional<int> BGRScene::spotAt(const Primitive& spots, CVPoint point) const {
    const std::span<const CVPoint> centres = pointsOf(spots);
    const int size = spots.detail;
    // Backwards, so that of overlapping spots the later one answers.
    for (int i = int(centres.size()) - 1; i >= 0; i--)
        if (const auto [x, y] = centres[size_t(i)]; touches(CVRect::at(x - size / 2, y - size / 2, size, size), point))
            return i;
    return std::nullopt;
}

bool BGRScene::HitTest(const Primitive& primitive, CVPoint point) const {
    if (primitive.shape == BGRShape::spots)
        return spotAt(primitive, point).has_value();
    const std::span<const CVPoint> points = pointsOf(primitive);
    // Brings the point into the units of the stored ones, which may be parts of a pixel.
    point = {point.x * primitive.grain, point.y * primitive.grain};
    // Lines are tested before the bounds, since a click may be near a line and yet outside them:
    // those of a level line have no height.
    if (primitive.shape == BGRShape::polyline)
        return std::ranges::adjacent_find(points, [&](CVPoint from, CVPoint to) {
                   return zivPointNearSegment(point, from, to);
               }) != points.end();
    if (!touches(zivBoundsOf(points), point))
        return false;
    if (primitive.shape == BGRShape::polygon || primitive.shape == BGRShape::slice)
        return zivPolygonContains({points.begin(), points.end()}, point);
    // A clipped text is hit only where it is seen; symbols, stamps and other texts anywhere in
    // their box.
    const bool isClipped = primitive.shape == BGRShape::text && !m_texts[size_t(primitive.detail)].clip.empty();
    return !isClipped || zivPolygonContains(m_texts[size_t(primitive.detail)].clip, point);
}

std::optional<BGRMeaning> BGRScene::FindObjectAt(CVPoint point) const {
    constexpr int kFarOff = 1 << 24;
    // Keeps the multiplication by the grain in HitTest() within an int, for grains up to 127.
    point = {std::clamp(point.x, -kFarOff, kFarOff), std::clamp(point.y, -kFarOff, kFarOff)};
    // From the last painted to the first, so the topmost shape answers, hidden ones included.
    const auto found =
        std::find_if(m_order.rbegin(), m_order.rend(), [&](const Primitive* shape) { return HitTest(*shape, point); });
    if (found == m_order.rend())
        return std::nullopt;
    BGRMeaning meaning = (*found)->meaning;
    // The object's point belongs to the first spot: with point 3, the spot of index 2 answers 5.
    if ((*found)->shape == BGRShape::spots)
        meaning.point += *spotAt(**found, point);
    return meaning;
}

const Primitive* BGRScene::findText(BGRObjectKind kind) const {
    for (const Primitive* primitive : m_order)
        if (primitive->shape == BGRShape::text && primitive->meaning.clicked == kind)
            return primitive;
    return nullptr;
}

std::optional<CVRect> BGRScene::boundsOfText(BGRObjectKind kind) const {
    const Primitive* text = findText(kind);
    return text ? std::optional(zivBoundsOf(pointsOf(*text))) : std::nullopt;
}

void BGRScene::replaceText(BGRObjectKind kind, BGRShownText shown) {
    if (const Primitive* found = findText(kind)) {
        BGRPlacedText& text = m_texts[size_t(found->detail)];
        // Must come before the move, while shown still has its text. The box stays, and with it
        // the area that a click hits and the place in the order.
        text.at = text.lettering->AlignTextPosition(shown.text, zivBoundsOf(pointsOf(*found)));
        text.shown = std::move(shown);
    }
}
