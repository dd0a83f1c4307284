/*
 * Reads and answers the attributes of a computed field, finds the type of its expression, and
 * keeps the numbering of such fields in a report. One attribute table serves them all:
 * parseExpression never stores an empty expression, and typeOf relies on that by reading the
 * expression without a test. join, Bind and Release are steps in the life of a field. join and
 * Release share the report's computedFields list, and a field's number follows from its place
 * there.
 */
#include "rf/engine/objects/kinds/compute.h"

#include "rf/engine/expr/node.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>

using rfattribute::ownerAs;

namespace {

constexpr int kFirstNumber = 1001;
// The numbers are held in int16_t, so this may not go above 32767.
constexpr int kLastNumber = 32000;

// Ties the kind of an expression to two separate answers: the type its value is handled as, and
// the name that is told. They can differ: longInteger is handled as a string and still answers
// "number".
struct ExpressionType {
    RFExprKind kind;
    RFValueType type;
    std::u16string_view name; // as "coltype" answers it
};
// Everything else is shown as text, and its type is not told.
constexpr ExpressionType kTypes[] = {
    {RFExprKind::number, RFValueType::number, u"number"},
    {RFExprKind::longInteger, RFValueType::string, u"number"},
    {RFExprKind::decimal, RFValueType::decimal, u"decimal"},
    {RFExprKind::datetime, RFValueType::datetime, u"datetime"},
    {RFExprKind::date, RFValueType::date, u"date"},
    {RFExprKind::time, RFValueType::time, u"time"},
    {RFExprKind::boolean, RFValueType::string, u"char"},
    {RFExprKind::text, RFValueType::string, u"char"},
    {RFExprKind::displayFormat, RFValueType::string, u"char"},
    {RFExprKind::pointer, RFValueType::string, u"char"},
    {RFExprKind::bitmap, RFValueType::string, u"char"},
    {RFExprKind::paint, RFValueType::string, u"char"},
    {RFExprKind::richText, RFValueType::string, u"char"},
    {RFExprKind::richTextFile, RFValueType::string, u"char"},
};

// The expression must be set. A deferred one gives kUnknown even if its kind is in kTypes. The
// result refers to static data, so it stays valid.
const ExpressionType& typeOf(const RFProperty& expression) {
    static constexpr ExpressionType kUnknown = {RFExprKind::any, RFValueType::string, u"?"};
    auto found = std::ranges::find_if(kTypes, [&](const auto& type) { return expression->kind == type.kind; });
    return found == std::end(kTypes) || expression->deferred ? kUnknown : *found;
}

constexpr RFAttributeCodec kColumnType = {
    nullptr,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerText(typeOf(ownerAs<RFComputeGob>(owner)->expression).name);
    },
    nullptr,
};

// A computed field always has an expression: an empty one in a request changes nothing.
bool parseExpression(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    auto expression = context.readProperty(attribute.kind);
    if (expression && *expression)
        *static_cast<RFProperty*>(member) = std::move(*expression);
    // An empty value leaves the old expression in place and succeeds. If there is no old one, the
    // result is false, as it is for a value that could not be read.
    return expression && *static_cast<RFProperty*>(member);
}

constexpr RFAttribute kColor[] = {property<&RFComputeGob::color>(u"color")};

constexpr RFAttribute kValue[] = {
    property<&RFComputeGob::format>(u"format", RFExprKind::displayFormat).refreshes(RFModifyEffect::contentHeight),
    RFAttribute{.name = u"expression",
                .codec = &kPropertyReadBy<parseExpression>,
                .member = rfattribute::memberOf<&RFComputeGob::expression>,
                .kind = RFExprKind::any}
        .isRequired()
        // Totals and other fields may name it.
        .refreshes({RFModifyEffect::regroup, RFModifyEffect::contentHeight, RFModifyEffect::repaint}),
    custom(u"coltype", kColumnType).answersOnly(),
    property<&RFComputeGob::alignment>(u"alignment"),
    property<&RFComputeGob::border>(u"border").refreshes(RFModifyEffect::horizontalExtent),
    property<&RFComputeGob::border>(u"accent").refreshes(RFModifyEffect::horizontalExtent).unlisted().unwritten(),
};

constexpr RFAttribute kEnd[] = {
    yesNoFlag<&RFComputeGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&RFComputeGob::tabSequence>(),
    enabled<&RFComputeGob::enabled>(),
};

// Place 0 gives 1001, place 30999 gives 32000, and from place 31000 on the answer is 0.
int16_t numberAt(size_t place) {
    return place <= kLastNumber - kFirstNumber ? int16_t(kFirstNumber + place) : 0;
}

} // namespace

const RFAttributeTable& RFComputeGob::attributes() const {
    static const RFAttributeTable table = rfObjectAttributes(
        RFObjectFlag::heightAutosize,
        {group<&RFComputeGob::font>(rfFontAttributes()).listedAt(4),
         group<&RFComputeGob::tooltip>(rfTooltipAttributes()).listedAt(2),
         group<&RFComputeGob::effects>(rfEffectsAttributes()).listedAt(3),
         group<&RFComputeGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1), own(kColor),
         own(rfBoxAttributes()), own(kValue), rfHtmlLinkSection(), own(rfHtmlTextAttributes()), own(rfDataAttributes()),
         group<&RFComputeGob::accessibility>(rfAccessibilityAttributes()).listedAt(0), own(kEnd)});
    return table;
}

int RFComputeGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitCompute(*this);
}

RFValueType RFComputeGob::valueType() const {
    return typeOf(expression).type;
}

void RFComputeGob::join(RFCompileContext& context) {
    RFDataGob::join(context);
    auto& fields = context.instance.report->computedFields;
    // Read before push_back, so the size is this field's own place: the first field gets 1001.
    number = numberAt(fields.size());
    fields.push_back(this);
}

void RFComputeGob::Bind(RFCompileContext& context) {
    // A format that was given stays. Otherwise an expression that rfIsToday recognizes gets the
    // default for dates, and the rest the default for valueType().
    if (!format)
        format = rfSyntaxDefaultDisplayFormat(
            context, expression->tree && rfIsToday(*expression->tree) ? RFValueType::date : valueType());
    RFDataGob::Bind(context);
}

void RFComputeGob::Release(RFInstance& instance) {
    auto& fields = instance.report->computedFields;
    std::erase(fields, this);
    // Numbers follow places, so later fields move up: when 1002 goes out of 1001, 1002 and 1003,
    // the last becomes 1002. A field that had 0 can get a number this way.
    for (size_t place = 0; place < fields.size(); ++place)
        fields[place]->number = numberAt(place);
    RFDataGob::Release(instance);
}
