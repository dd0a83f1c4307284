// What a page has besides its objects: the outlines of labels, the icons of a tree, and the lines of a grid.
#include "rf/output/xhtml/xhtml_renderer.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/html/tag_writer.h"
#include "rf/output/web/page_parts.h"
#include "rf/output/xhtml/elements.h"

#include <algorithm>

// Draws an empty bordered box for each label that lies side by side in one detail row, at the
// place rfLabelCell gives it. The 1 pixel border lies outside the CSS width and height, so 2
// pixels are taken off first: a label of 200 pixels gets a width of 198. A label smaller than its
// border ends at 0, not below.
void RFXHTMLRenderer::WriteLabelOutlines() {
    constexpr int kBox = 2;
    const RFLabelSettings& settings = m_instance.report->settings.label;
    RFWebStyle outline;
    outline.border = kBox;
    outline.borderWidth = 1;
    outline.isTransparent = true;
    outline.width = std::max(m_items.fromUnitsX(settings.width) - m_items.fromPixels(2), 0);
    outline.height = std::max(m_items.fromUnitsY(settings.height) - m_items.fromPixels(2), 0);
    for (int label = 0; label < m_instance.rowsPerDetail; ++label) {
        const RFLabelCell cell = rfLabelCell(settings, label);
        outline.x = m_items.fromUnitsX(cell.left);
        outline.y = m_items.fromUnitsY(cell.top);
        // The two border pixels come back here, since the page has to be as wide as the box with
        // its border.
        m_contentWidth = std::max(m_contentWidth, outline.x + outline.width + m_items.fromPixels(2));
        beginObject(rfJoined(u"label", label), m_row, false);
        SetCommonAttributes(addField(u"div"), outline);
    }
}

// A node has two of each icon; the style sheet shows the one for its state.
void RFXHTMLRenderer::writeTreeIcons(const RFBand& band, const RFXSLTBand& about, int32_t height) {
    constexpr int kToggleSize = 9, kStateSize = 16, kToggleLeft = 10, kStateLeft = 30, kToggleMargin = 4;
    const RFTree* tree = m_instance.report->tree.get();
    if (!tree || (!about.node && band.kind != RFBandKind::detail))
        return;
    // A group's node is at the level of its band, the detail one below the last group. With two
    // groups at levels 0 and 1 the detail is at level 2, and its icons get names that end in 3.
    const int level = about.node ? band.index : int(m_instance.report->groups.size());
    const auto addIcon = [&](std::u16string_view kind, std::u16string_view source, int left,
                             int pixels) -> ShrXmlNode& {
        RFWebStyle style;
        style.width = style.height = m_items.fromPixels(pixels);
        style.x = m_items.fromUnitsX(tree->indent) * level + m_items.fromPixels(left);
        // What the icon leaves free of the band is shared out by the alignment. In a band of 20
        // pixels the toggle of 9 leaves 11: alignment 1 puts it at 4, alignment 2 at 11 - 4 = 7,
        // others at half, 5. In a band lower than the icon, room and margin are both 0 and the
        // icon starts at the top.
        const int32_t room = std::max(height - style.height, 0);
        const int32_t margin = std::min(m_items.fromPixels(pixels == kToggleSize ? kToggleMargin : 0), room);
        style.y = tree->buttonAlignment == 1 ? margin : tree->buttonAlignment == 2 ? room - margin : room / 2;
        style.hasPointer = pixels == kToggleSize;
        beginObject(rfJoined(kind, level + 1), m_row, false);
        m_baseName = rfJoined(args.objectName, u'_', m_key);
        ShrXmlNode& icon = addField(u"img").setAttribute(u"src", source).setAttribute(u"alt", u"");
        SetCommonAttributes(icon, style, {}, u"z-index:1;");
        return icon.setAttribute(rfJoined(kOfRow, u"id"), rfJoined(args.objectName, u'_', m_key, u'_', m_row));
    };
    // Without events there is no script to call, so the icon is drawn but does nothing.
    const auto addToggle = [&](ShrXmlNode& icon, std::u16string_view section) {
        if (!args.hasEvents())
            return;
        script.sections.ExpandSection(m_scratch.clear(), section);
        rfApplyAttributeText(icon, m_scratch.view());
    };
    if (about.node) {
        addToggle(addIcon(u"plusicon", kPlusIcon, kToggleLeft, kToggleSize), u"TVExpandIconEvents");
        addToggle(addIcon(u"minusicon", kMinusIcon, kToggleLeft, kToggleSize), u"TVCollapseIconEvents");
    }
    // The definition may have icons for fewer levels than the tree has; the deeper ones go
    // without.
    if (!tree->showsIcons || size_t(level) >= tree->levels.size())
        return;
    const RFTreeLevel& icons = *tree->levels[size_t(level)];
    // m_row can be below 0, while the icon expressions need a row to be evaluated for.
    const int row = std::max(m_row, 0);
    const std::u16string collapsed(rfInstanceEvalStringProperty(m_instance, row, icons.collapsedIcon));
    const std::u16string expanded(rfInstanceEvalStringProperty(m_instance, row, icons.expandedIcon));
    // A detail row has no state to switch, so it gets one icon: the expanded one, or the collapsed
    // one if that is all there is.
    if (!collapsed.empty() && (about.node || expanded.empty()))
        addIcon(u"clpsdicon", args.ResolveResourceName(collapsed), kStateLeft, kStateSize);
    if (!expanded.empty())
        addIcon(u"expdicon", args.ResolveResourceName(expanded), kStateLeft, kStateSize);
}

// findGridGaps stores this edge and addGridLines looks for an equal one, so both have to take it
// from here. A different order of adding and converting could round differently, and the gaps
// would no longer match.
int32_t RFXHTMLRenderer::gridEdge(const RFDataGob& head) const {
    return m_items.fromUnitsX(rfDesignedValue(head.x) + head.gridWidth.value_or(rfDesignedValue(head.width)));
}

// Notes where a column line has to be interrupted beside this band. m_contentHeight is taken as
// the band's top, so the call must come before the band's height is added to it. The last column
// gets no gap.
void RFXHTMLRenderer::findGridGaps(const RFBand& band, int32_t height) {
    const auto heads = m_instance.layout->shownGridColumns();
    if (!heads || height == 0)
        return;
    for (const RFDataGob* head : *heads)
        if (const int32_t edge = gridEdge(*head); head != heads->back() && m_items.isUnderHeading(band, edge))
            m_gridGaps.push_back({edge, m_contentHeight, m_contentHeight + height});
}

// Draws each column line as pieces between its gaps. The gaps must be complete and in order from
// top to bottom, so this runs after the bands are rendered.
void RFXHTMLRenderer::addGridLines(ShrXmlNode& frame) {
    const auto heads = m_instance.layout->shownGridColumns();
    if (!heads || !rfGridLinesVisible(m_instance))
        return;
    const auto length = [&](int32_t value) { return RFLengthText{value, m_items.isInPixels()}; };
    for (int number = 0; const RFDataGob* head : *heads) {
        const int32_t edge = gridEdge(*head);
        const std::u16string line = rfJoined(args.partPrefix, u"_vr", ++number, u'_');
        // The line is the left border of an empty box, one pixel before the edge: for an edge at
        // 100 it covers pixel 99.
        const std::u16string place =
            rfJoined(u"position:absolute;", std::u16string_view(m_isRightToLeft ? u"right:" : u"left:"),
                     length(edge - m_items.fromPixels(1)), u";border-left:1px solid #c0c0c0;top:");
        int piece = 0;
        const auto addPiece = [&](int32_t top, std::u16string_view end, int32_t value) {
            const std::u16string name = rfJoined(line, piece++);
            m_css.addRule(name, rfJoined(place, length(top), end, length(value), u';'));
            frame.addElement(u"div").setAttribute(u"class", name);
        };
        int32_t top = 0;
        for (const GridGap& gap : m_gridGaps) {
            if (gap.edge != edge)
                continue;
            // Gaps that touch leave no piece between them. With gaps from 40 to 60 and from 60 to
            // 80, there is a piece from 0 to 40, none at 60, and the last one starts at 80.
            if (gap.top > top)
                addPiece(top, u";height:", gap.top - top);
            top = gap.bottom;
        }
        // The last piece is tied to the bottom, above the footer, instead of having a height, so
        // it reaches as far as the frame does.
        addPiece(top, u";bottom:", m_footerHeight);
        m_contentWidth = std::max(m_contentWidth, edge);
    }
}
