// Bands, texts and what is remembered of an object; item_styles.cpp knows the look of each kind.
#include "rf/output/bands/item_preparer.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>

namespace {

constexpr int kScreenPerInch = 96;

// Decides whether prepare may reuse a style. A wrong false would give later rows the look of an
// earlier one; a wrong true only costs time.
bool looksOtherByRow(const RFGob& object) {
    using enum RFObjectFlag;
    // Growing and sliding depend on what a row contains, even if all properties are constant.
    bool varies = object.flags.hasAny({heightAutosize, slideLeft, slideUpAllAbove, slideUpDirectlyAbove});
    const auto* lettered = dynamic_cast<const RFLetteredGob*>(&object);
    const bool isField =
        dynamic_cast<const RFTextualGob*>(&object); // its text is a value, a button's belongs to its look
    object.attributes().forEachProperty(const_cast<RFGob&>(object), [&](RFProperty& property, const RFAttribute&) {
        // Visibility is left out because variesByRow tests it separately. In a field, a varying
        // string property matters only if it names the font, whereas an integer expression, such
        // as one for a color, always counts.
        if (property && !property->isConstant() && &property != &object.visible)
            varies |= !isField || property->expected == RFExprKind::longInteger ||
                      (lettered && &property == &lettered->font.face);
    });
    return varies;
}

} // namespace

int rfZoomOfPage(const RFInstance& instance) {
    const int zoom = instance.units.zoom > 0 ? instance.units.zoom : 100;
    const int ofPreview = instance.report->settings.print.previewZoom;
    // Zoom 150 with a preview at 50 gives 75. The lower limit of 1 keeps small products, such as
    // 30 * 2 / 100, from ending at zero.
    return instance.units.isPreview && ofPreview > 0 ? std::max(zoom * ofPreview / 100, 1) : zoom;
}

RFItemPreparer::RFItemPreparer(RFInstance& instance, const RFItemRules& rules)
    : m_instance(instance),
      m_rules(rules), m_units{.kind = instance.units.kind,
                              .zoom = rules.dialect == RFItemRules::Dialect::xslfo ? instance.units.zoom
                                                                                   : rfZoomOfPage(instance)},
      m_repeated(instance) {
    // From here on, m_units converts to thousandths of an inch, and isInPixels recognizes this by
    // the same number. The instance keeps its own units, which fromLayout still needs.
    if (rules.measuresInInches && m_units.kind != RFUnitKind::pixels)
        m_units.screenX = m_units.screenY = kPerInch;
}

void RFItemPreparer::beginBand(const RFBand& band, int row, int rowLimit) {
    m_band = &band;
    m_row = row;
    // A last line that is only partly filled ends at the last row, so hasRow refuses the places
    // after it.
    m_rowLimit = std::min(rowLimit, m_instance.columns->primary.rowCount());
    // Evaluated once per line, before any object: prepare compares this color with the one its
    // remembered styles were made for.
    m_bandColor = uint32_t(rfInstanceEvalInteger(m_instance, row, band.background.color, int32_t(kNoColor)));
    rfLayoutOf(m_instance).sliding.beginRow();
    // Bands other than detail, and rows outside the line's limit, leave the comparison of repeated
    // values where it was.
    if (band.kind == RFBandKind::detail && m_repeated.isUsed() && row >= 0 && row < m_rowLimit)
        m_repeated.moveTo(row);
}

int32_t RFItemPreparer::bandHeight() const {
    const int32_t defined = fromUnitsY(m_band->height);
    if (!m_band->heightAutosize && !m_instance.hasOwnRowHeights)
        return defined;
    const int32_t measured = rfBandHeightForRow(m_instance, *m_band, m_row);
    // A height that did not grow is converted from its definition, since the way through whole
    // pixels is coarser: 10 pixels at 96 per inch always come back as 104 thousandths, whatever
    // was defined.
    return measured == m_instance.units.toPixelsY(m_band->height) ? defined : fromLayout(measured);
}

int32_t RFItemPreparer::fromPixels(int32_t pixels) const {
    // Cuts off the fraction: in thousandths of an inch, one pixel is 1000 / 96 = 10.
    return int32_t(int64_t(pixels) * m_units.screenY / kScreenPerInch);
}

int32_t RFItemPreparer::toPixels(int32_t length) const {
    // Rounds to the nearest pixel, so the 10 thousandths that fromPixels makes of one pixel return
    // as (960 + 500) / 1000 = 1 and not as 0.
    return int32_t((int64_t(length) * kScreenPerInch + m_units.screenY / 2) / m_units.screenY);
}

void RFItemPreparer::keepInBand(RFWebStyle& line, int32_t bandHeight) const {
    const int32_t beyond = line.y + std::max(line.height, hairline()) - bandHeight;
    // Moves only a line that misses the band by a hairline at most; one that reaches further out
    // stays where it was defined. In thousandths a hairline is 11: in a band of 200, a line
    // without height at 195 reaches 6 beyond and moves to 189.
    if (bandHeight > 0 && beyond > 0 && beyond <= hairline())
        line.y = std::max(line.y - beyond, 0);
}

// The layout measures in pixels of the screen or of the sheet.
int32_t RFItemPreparer::fromLayout(int32_t pixels) const {
    const RFUnits& own = m_instance.units;
    const int64_t perInch = std::max(own.isOnPaper() ? own.printerY : own.screenY, 1), zoom = std::max(own.zoom, 1);
    // Takes out the zoom and resolution of the layout and puts in those of the output: 20 pixels
    // at zoom 200 and 96 per inch become 20 * 1000 * 100 / (96 * 200) = 104 thousandths at zoom
    // 100. The 64-bit product and the clamp keep the result within int32_t.
    return int32_t(std::clamp<int64_t>(int64_t(pixels) * m_units.screenY * std::max(m_units.zoom, 1) / (perInch * zoom),
                                       -(1 << 27), 1 << 27));
}

int32_t RFItemPreparer::textWidth(const RFLetteredGob& object, std::u16string_view text) const {
    return fromLayout(object.fontAt(m_instance, rowOf(object)).textExtent(text).width);
}

const RFWebFont* RFItemPreparer::font(RFWebFont font) {
    // These characters would end the style or the element that the name is written into. For a
    // character not found, npos + 1 wraps to 0, which counts as false.
    std::erase_if(font.face, [](char16_t c) { return c < u' ' || std::u16string_view(u"<>\"\\;{}").find(c) + 1; });
    // Equal fonts share one entry. A set does not move its entries, so the pointer stays valid
    // when more fonts are added.
    return &*m_fonts.insert(std::move(font)).first;
}

int RFItemPreparer::rowOf(const RFGob& object) const {
    return rfRowMeantBy(object, m_row);
}

bool RFItemPreparer::hasRow(const RFGob& object) const {
    const int place = rfPlaceInLine(object);
    // Objects other than columns in the first place show even in a line without data. Others need
    // a real row: with m_row 8 and a limit of 9, place 1 would be row 9 and is refused.
    return (place == 0 && object.kind != RFObjectKind::column) || (m_row >= 0 && m_row + place < m_rowLimit);
}

bool RFItemPreparer::isVisible(const RFGob& object) const {
    // A picture that is wholly transparent counts as invisible, whatever its visible property
    // says.
    if (object.kind == RFObjectKind::bitmap &&
        number(object, static_cast<const RFBitmapGob&>(object).effects.transparency) >= 100)
        return false;
    if (!object.visible)
        return !object.isLeftOut;
    return rfIsVisible(m_instance, object, rowOf(object));
}

std::u16string_view RFItemPreparer::text(const RFGob& object) {
    const auto evaluated = [&](const RFProperty& property) {
        return rfInstanceEvalStringProperty(m_instance, m_row, property);
    };
    const bool showsDefinition = m_instance.report->settings.showsDefinition;
    // Only some of the cases below set this color. Without the reset, prepare would give this
    // object the color of the one before.
    m_shown.formatColor = 0;
    if (!hasRow(object) || (m_repeated.isUsed() && m_band->kind == RFBandKind::detail && m_repeated.hides(object)))
        return {};
    switch (object.kind) {
    case RFObjectKind::column: {
        const auto& column = static_cast<const RFColumnGob&>(object);
        if (showsDefinition)
            return column.name.empty() ? m_instance.columns->columns[size_t(column.column)].name : column.name;
        // Where no real radio button or check box is written, the display text of the matching
        // code stands in for it. A value without a code falls through to the column's usual text.
        if (m_rules.dialect != RFItemRules::Dialect::html && column.edit.control().hasButtons) {
            const RFValueView item = m_instance.columns->primary.item(m_row + column.rowInDetail, column.column);
            const int entry = rfFindCode(m_instance, column, rfInstanceValueDataText(m_instance, item));
            if (entry >= 0)
                return column.codeTable(m_instance).entries[size_t(entry)].display;
        }
        return column.GetText(m_instance, m_row, m_shown);
    }
    case RFObjectKind::compute:
        if (showsDefinition)
            return static_cast<const RFComputeGob&>(object).expression->source;
        [[fallthrough]];
    case RFObjectKind::text:
        return static_cast<const RFTextualGob&>(object).GetText(m_instance, m_row, m_shown);
    case RFObjectKind::button:
        return evaluated(static_cast<const RFButtonGob&>(object).text);
    case RFObjectKind::groupBox:
        return evaluated(static_cast<const RFGroupBoxGob&>(object).text);
    case RFObjectKind::bitmap:
        return evaluated(static_cast<const RFBitmapGob&>(object).fileName);
    default:
        return {};
    }
}

// The column's place in the tab order of its row, from 1.
int RFItemPreparer::tabRank(const RFColumnGob& column) const {
    if (m_rules.dialect == RFItemRules::Dialect::xhtml)
        return column.tabSequence / 10;
    // Counts the columns that come earlier: with sequences 10, 20 and 30, the last gets 3. Columns
    // with equal sequences share a rank.
    return 1 + int(std::ranges::count_if(rfTabStops(*m_instance.report), [&](const RFGob* stop) {
               return stop->kind == RFObjectKind::column && rfTabSequence(*stop) < column.tabSequence;
           }));
}

RFItemPreparer::Known& RFItemPreparer::known(const RFGob& object) {
    // Keyed by address, so the objects must outlive the preparer. References to entries stay valid
    // when the map grows.
    const auto [found, isNew] = m_known.try_emplace(&object);
    if (isNew) {
        found->second.varies = looksOtherByRow(object);
        if (object.kind == RFObjectKind::column)
            found->second.tabRank = tabRank(static_cast<const RFColumnGob&>(object));
    }
    return found->second;
}

bool RFItemPreparer::variesByRow(const RFGob& object) {
    return known(object).varies || (object.visible && !object.visible->isConstant());
}

RFWebItem RFItemPreparer::prepare(const RFGob& object) {
    Known& own = known(object);
    // forBandColor starts empty and so differs from every color, which makes the first call build
    // the style. Later calls build it again only for a varying object or another band color.
    if (own.varies || own.forBandColor != m_bandColor) {
        own.style = styleOf(object);
        own.forBandColor = m_bandColor;
    }
    // The style is copied, so the changes below affect this item and not the remembered one. text
    // must run before m_shown.formatColor is read.
    RFWebItem item{own.style, text(object), m_row + rfPlaceInLine(object)};
    if (m_shown.formatColor)
        item.style.textColor = rfResolveColor(m_shown.formatColor);
    if (object.kind == RFObjectKind::column || object.kind == RFObjectKind::compute ||
        object.kind == RFObjectKind::text)
        setSeenText(item, static_cast<const RFTextualGob&>(object));
    item.style.hasOwnDirection |= item.style.isRightToLeft || rfReadsFromRight(item.text);
    if (m_rules.hasTabIndexes && object.kind == RFObjectKind::column && rfIsTabStop(object)) {
        const int64_t line = item.row - item.row % std::max(m_instance.rowsPerDetail, 1);
        const int64_t index = (own.tabRank + line * m_instance.columns->count() + m_rules.tabIndexBase) & INT16_MAX;
        // The highest numbers mark elements that are no tab stops.
        item.style.tabIndex = int16_t(std::min<int64_t>(index, kNotInTabOrder - 2));
    }
    return item;
}

std::u16string RFItemPreparer::momentOf(const RFGob& object, const RFWebItem& item) const {
    const RFColumnTable& table = *m_instance.columns;
    const int column = object.kind == RFObjectKind::column ? static_cast<const RFColumnGob&>(object).column : 0;
    // An empty text also stands for a repeated value that is hidden, and that must not get a
    // moment either.
    if (!table.rows().moments.contains(column) || item.text.empty() || !table.primary.isRow(item.row))
        return {};
    const RFValueView moment = table.forOthers(column, table.primary.item(item.row, column));
    return moment.isNull() ? u"" : rfFormatIsoDateTime(moment.dateTime, true);
}

// In an upper header of a crosstab, the text of a key is one cell over all columns of that key.
bool RFItemPreparer::isUnderHeading(const RFBand& band, int32_t edge) const {
    if (m_instance.presentation != RFPresentation::crosstab || band.kind != RFBandKind::header || band.index == 0)
        return false;
    return std::ranges::any_of(band.objects, [&](const auto& object) {
        if (object->kind != RFObjectKind::text)
            return false;
        const auto& text = static_cast<const RFBoxGob&>(*object);
        const int32_t left = rfDesignedValue(text.x), right = left + rfDesignedValue(text.width);
        // The edge must lie inside the heading, with more than 4 pixels left to its right end. In
        // pixels, for a heading from 100 to 300, an edge at 200 counts, but those at 100 and 297
        // do not.
        return fromUnitsX(left) < edge && edge + fromPixels(4) < fromUnitsX(right);
    });
}
