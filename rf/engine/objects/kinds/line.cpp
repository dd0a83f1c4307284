/*
 * Places a line by its two end points: position and size are worked out from them on each call.
 * The methods that take a row evaluate the points for that row, the GetUnit methods use constant
 * values, and designedRight uses the designed ones. As the points may come in any order, the
 * methods take a minimum, a maximum or an absolute difference and do not assume that the first
 * point is the left or upper one.
 */
#include "rf/engine/objects/kinds/line.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/instance.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Only the x values refresh the horizontal extent, as y1 and y2 have no part in GetX or GetWidth.
constexpr RFAttribute kPoints[] = {
    property<&RFLineGob::x1>(u"x1", RFExprKind::longInteger, RFAxis::horizontal)
        .isRequired()
        .refreshes(RFModifyEffect::horizontalExtent),
    property<&RFLineGob::y1>(u"y1", RFExprKind::longInteger, RFAxis::vertical).isRequired(),
    property<&RFLineGob::x2>(u"x2", RFExprKind::longInteger, RFAxis::horizontal)
        .isRequired()
        .refreshes(RFModifyEffect::horizontalExtent),
    property<&RFLineGob::y2>(u"y2", RFExprKind::longInteger, RFAxis::vertical).isRequired(),
};

} // namespace

const RFAttributeTable& RFLineGob::attributes() const {
    static const RFAttributeTable table =
        rfObjectAttributes({}, {group<&RFLineGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1),
                                group<&RFLineGob::tooltip>(rfTooltipAttributes()).listedAt(2),
                                group<&RFLineGob::pen>(rfPenAttributes()).listedAt(3), own(kPoints)});
    return table;
}

int RFLineGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitLine(*this);
}

int32_t RFLineGob::GetX(RFInstance& instance, int row) const {
    return std::min(rfInstanceEvalCoordinate(instance, row, x1), rfInstanceEvalCoordinate(instance, row, x2));
}

int32_t RFLineGob::GetY(RFInstance& instance, int row) const {
    return std::min(rfInstanceEvalCoordinate(instance, row, y1), rfInstanceEvalCoordinate(instance, row, y2));
}

// Both end pixels count, hence the 1: x1 = 50 and x2 = 10 give a left edge of 10 and a width of
// 41, and a vertical line is 1 wide, not 0.
int32_t RFLineGob::GetWidth(RFInstance& instance, int row) const {
    return std::abs(rfInstanceEvalCoordinate(instance, row, x1) - rfInstanceEvalCoordinate(instance, row, x2)) + 1;
}

int32_t RFLineGob::GetHeight(RFInstance& instance, int row) const {
    return std::abs(rfInstanceEvalCoordinate(instance, row, y1) - rfInstanceEvalCoordinate(instance, row, y2)) + 1;
}

int32_t RFLineGob::GetUnitX(const RFInstance& instance) const {
    return std::min(rfCoordinateConstantToPixels(instance, x1), rfCoordinateConstantToPixels(instance, x2));
}

int32_t RFLineGob::GetUnitWidth(const RFInstance& instance) const {
    return std::abs(rfCoordinateConstantToPixels(instance, x1) - rfCoordinateConstantToPixels(instance, x2)) + 1;
}

// The larger x itself, without the 1 that the widths add.
int32_t RFLineGob::designedRight() const {
    return std::max(rfDesignedValue(x1), rfDesignedValue(x2));
}
