// What makes groups look like a tree: lines, buttons and pictures. Each band draws the pieces that cross it.
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/log.h"

#include <algorithm>
#include <set>

namespace {

constexpr CVColor kLineColor = cvRgb(122, 122, 122);

// Levels whose missing picture is already in the log. Painting comes back to the same level for
// many rows, and each level is to be told once.
struct MissingPictures {
    std::set<int> levels;
};

// Draws the marks of one node inside one band. It keeps references to the nodes and the band, so
// it must not outlive the call that made it.
class TreePainter {
public:
    // `corner` is the band's upper left corner on the device, and `seen` its visible part.
    TreePainter(RFInstance& instance, CVDevice& device, const RFTreeNodes& nodes, const RFStripBand& band,
                CVPoint corner, const CVRect& seen)
        : m_instance(instance), m_device(device), m_tree(*instance.report->tree), m_nodes(nodes), m_band(band),
          m_corner(corner), m_seen(seen), m_stroke(rfZoomedMetric(instance, {1, 1}).width) {}

    // For each level down to the node's own, a trunk crosses the whole band if a sibling follows
    // at that level. At the node's own level it stops at the middle for a last sibling. Example: a
    // last child at level 2 whose parent at level 1 has a later sibling gets a full line for level
    // 1 and a half line for level 2.
    void PaintTreeLines(const RFTreeNode& node) const {
        const bool isTrailer = m_band.band->kind == RFBandKind::groupTrailer;
        const int32_t top = m_corner.y, middle = centreOf(node.level).y, bottom = top + height();
        for (int level = 1; level <= node.level; ++level) {
            const bool isOwn = level == node.level && !isTrailer;
            if (const bool goesOn = hasNextSibling(level); goesOn || isOwn)
                DrawTreeLine({trunkOf(level), top}, {trunkOf(level), goesOn ? bottom : middle}, level);
        }
        // A trailer has no button or picture to connect, so only trunks of siblings still to come
        // pass through it.
        if (isTrailer)
            return;
        // The branch from the trunk to the node's picture or beyond its button. Without pictures
        // the trunk of level 0 would be at level -1, left of the first button, so level 0 has no
        // branch then.
        if (node.level > 0 || m_tree.showsIcons)
            DrawTreeLine({trunkOf(node.level), middle}, {trunkOf(node.level + 1), middle}, node.level);
        // An open node starts the trunk to its children here. The bands below carry it on from
        // their upper edge.
        if (node.level < m_nodes.leafLevel() && !node.isCollapsed)
            DrawTreeLine({trunkOf(node.level + 1), middle}, {trunkOf(node.level + 1), bottom}, node.level + 1);
    }

    // A minus sign for an open node, and a plus sign for a collapsed one, made by adding the
    // vertical bar. The white ground must come first, as it also covers the lines that run through
    // the centre.
    void PaintTreeButton(const RFTreeNode& node) const {
        const CVPoint centre = centreOf(node.level);
        const CVRect box = rfTreeButtonRect(m_instance, centre);
        // Two strokes inside the box, so that the sign does not touch the frame.
        const CVRect sign = box.grown(-2 * m_stroke, -2 * m_stroke);
        const CVRect dot = CVRect::at(centre.x - m_stroke / 2, centre.y - m_stroke / 2, m_stroke, m_stroke);
        m_device.fillRect(box, kWhite);
        rfFillFrameBands(m_device, box, m_stroke, kLineColor);
        m_device.fillRect({sign.left, dot.top, sign.right, dot.bottom}, kBlack);
        if (node.isCollapsed)
            m_device.fillRect({dot.left, sign.top, dot.right, sign.bottom}, kBlack);
    }

    void PaintTreeNodePicture(const RFTreeNode& node) const {
        // A node may be deeper than the levels that have a definition, and then has no picture.
        if (size_t(node.level) >= m_tree.levels.size())
            return;
        const RFTreeLevel& level = *m_tree.levels[size_t(node.level)];
        const RFProperty color = node.isCollapsed ? level.collapsedTransparentColor : level.expandedTransparentColor;
        std::u16string file(rfInstanceEvalStringProperty(m_instance, m_band.row,
                                                         node.isCollapsed ? level.collapsedIcon : level.expandedIcon));
        if (m_instance.units.isPrinting)
            file = m_instance.report->ResolveResourceName(file);
        // Tested after the name is resolved for print, so an empty result from either step means
        // no picture and no warning.
        if (file.empty())
            return;
        file = rfPictureFile(m_instance, file);
        RFPictures::Request request{file};
        if (color)
            request.transparentColor = rfResolveColor(uint32_t(rfInstanceEvalInteger(m_instance, m_band.row, color)));
        // The picture stands one level further right than the button, where the branch ends and
        // the trunk to the children begins.
        if (const CVPicture picture = rfRendererOf(m_instance).pictures.find(request))
            m_device.drawPicture(picture, rfTreePictureRect(m_instance, centreOf(node.level + 1)));
        else if (m_instance.states.of<MissingPictures>().levels.insert(node.level).second)
            ShrLog(ShrLogSeverity::warning, u"tree: The picture " + file + u" is missing or cannot be read.");
    }

private:
    int32_t height() const { return m_band.bottom - m_band.top; }

    CVPoint centreOf(int level) const {
        const CVPoint inBand = rfInstanceTreeNodeButtonPos(m_instance, level, height());
        return {m_corner.x + inBand.x, m_corner.y + inBand.y};
    }

    // The position of the vertical line to the nodes of a level. It begins at their parent's picture or, without
    // pictures, at its button.
    int32_t trunkOf(int level) const { return centreOf(m_tree.showsIcons ? level : level - 1).x; }

    // A node that ends before its parent does has a sibling after it: with ends at rows 4 and 9
    // there is one, with 9 and 9 there is none. It asks for level - 1, so callers begin at level
    // 1.
    bool hasNextSibling(int level) const {
        const RFTreeNodes::Node node = m_nodes.nodeOf(m_band.row, level),
                                parent = m_nodes.nodeOf(m_band.row, level - 1);
        return node && parent && node->endRow < parent->endRow;
    }

    // A horizontal or vertical line to a node of that level. It is solid on paper and dotted on the screen, where the
    // dots go on from band to band.
    void DrawTreeLine(CVPoint from, CVPoint to, int level) const {
        // The level is that of the node the line leads to, not of the node being painted. So an
        // open parent of leaves leaves out its downward line too when leaf lines are off.
        if (!m_tree.showsLines || (level == m_nodes.leafLevel() && !m_tree.showsLeafLines))
            return;
        const bool isDown = from.y != to.y;
        // The stroke is centred across the line only. With a stroke of 3, a vertical line at x =
        // 50 fills 49 up to but not including 52, while its ends stay exactly at the band's edges
        // and join the next band.
        const int32_t half = m_stroke / 2, left = std::min(from.x, to.x) - half, top = isDown ? from.y : from.y - half;
        const CVRect line =
            CVRect{left, top, std::max(from.x, to.x) - half + m_stroke, isDown ? to.y : top + m_stroke}.intersected(
                m_seen);
        if (line.isEmpty())
            return;
        if (m_instance.units.isOnPaper())
            return m_device.fillRect(line, kLineColor);
        // Dots fall on even positions counted from the strip or the band's left edge, not from the
        // clipped line. If a line is cut 3 pixels below a band whose top is 20, the phase is 23,
        // so the first dot is at 1, which is position 24. A partial repaint therefore hits the
        // same pixels.
        const int32_t phase = isDown ? line.top - m_corner.y + m_band.top : line.left - m_corner.x;
        for (int32_t along = phase & 1; along < (isDown ? line.height() : line.width()); along += 2)
            m_device.fillRect(CVRect::at(line.left + (isDown ? 0 : along), line.top + (isDown ? along : 0), 1, 1),
                              kLineColor);
    }

    RFInstance& m_instance;
    CVDevice& m_device;
    const RFTree& m_tree;
    const RFTreeNodes& m_nodes;
    const RFStripBand& m_band;
    const CVPoint m_corner;
    const CVRect m_seen;
    const int m_stroke;
};

} // namespace

// Paper shows no selection. The level is compared as well as the row, because bands of several
// levels can belong to one row.
bool RFPaintService::isSelectedNode(const RFStripBand& band) const {
    const RFTreeNodes* nodes = isOnPaper() ? nullptr : RFTreeNodes::of(m_instance);
    const RFTreeNodes::Node selected = nodes ? nodes->selected() : std::nullopt;
    return selected && selected->row == band.row && selected->level == rfTreeLevelOf(*band.band) &&
           band.band->kind != RFBandKind::groupTrailer;
}

void RFPaintService::paintTreeMarks(const RFStripBand& band, const Place& place) {
    const RFTreeNodes* nodes = RFTreeNodes::of(m_instance);
    const RFTreeNodes::Node node = nodes ? nodes->nodeOf(band.row, rfTreeLevelOf(*band.band)) : std::nullopt;
    if (!node)
        return;
    const TreePainter painter(m_instance, m_device, *nodes, band, place.origin, place.clip.intersected(m_updateBounds));
    // Lines come first, since the button and the picture are painted over them.
    if (nodes->hasBranches())
        painter.PaintTreeLines(*node);
    if (band.band->kind == RFBandKind::groupTrailer)
        return;
    // Leaves have nothing to open, so they get no button.
    if (node->level < nodes->leafLevel())
        painter.PaintTreeButton(*node);
    if (m_instance.report->tree->showsIcons)
        painter.PaintTreeNodePicture(*node);
}
