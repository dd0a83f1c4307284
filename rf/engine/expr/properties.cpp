// Values of properties for a row.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/objects/dependencies.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

RFEvalContext contextOf(RFInstance& instance, int row) {
    return {instance, *instance.columns, row};
}

// With rowsFurther at 2, a request for row 4 is evaluated for row 6. The context is a copy, so the
// caller's row stays as it is.
RFEvalContext rowMeantBy(const RFPropertyExpr& property, RFEvalContext context) {
    context.row += property.rowsFurther;
    return context;
}

// The expression's value; the default when it is null or there is none.
double numberOf(RFInstance& instance, int row, const RFPropertyExpr& property) {
    if (std::shared_ptr<RFExprNode> tree = property.tree) {
        double value = RFExprEvaluator(rowMeantBy(property, contextOf(instance, row))).number(*tree);
        if (!rfIsNull(value))
            return value;
    }
    return property.fallback.view().asNumber();
}

// Limits positions and sizes, so that adding them cannot overflow.
int32_t withinReach(int32_t pixels) {
    // The limit is 67,108,864 pixels either way, so even 31 such values add up within an int32_t.
    constexpr int32_t kFarthest = 1 << 26;
    return std::clamp(pixels, -kFarthest, kFarthest);
}

int32_t toPixels(const RFInstance& instance, int32_t units, RFAxis axis) {
    switch (axis) {
    case RFAxis::horizontal:
        return withinReach(instance.units.toPixelsX(units));
    case RFAxis::vertical:
        return withinReach(instance.units.toPixelsY(units));
    case RFAxis::none:
        break;
    }
    // Without an axis the number is no length, so it is neither converted nor limited.
    return units;
}

// The result points into the property, which must live as long as the text is read. A default that
// is null or no text gives an empty one.
std::u16string_view fallbackText(const RFPropertyExpr& property) {
    const RFValueView text = property.fallback.view();
    return !text.isNull() && rfIsText(text.type) ? text.text : std::u16string_view();
}

int32_t integerOr(double value, int32_t otherwise) {
    return rfIsNull(value) ? otherwise : rfToInteger(value);
}

} // namespace

RFValue rfExprEvaluate(const RFPropertyExpr& expression, const RFEvalContext& context) {
    RFValue fallback = expression.fallback; // host code may take the property away meanwhile
    if (std::shared_ptr<RFExprNode> tree = expression.tree) {
        RFExprEvaluator evaluator(rowMeantBy(expression, context));
        RFValueView value = evaluator.value(*tree);
        // A null from the expression gives way to the default only if there is one that is not
        // null itself.
        if (!value.isNull() || fallback.isNull())
            return value;
    }
    return fallback;
}

// A result below 0 means null to rfInstanceEvalBooleanProperty. Without a tree this gives 0 and
// ignores the default, so callers that want the default must look for the tree first.
int rfExprEvalBoolean(const RFPropertyExpr& expression, const RFEvalContext& context) {
    std::shared_ptr<RFExprNode> tree = expression.tree;
    return tree ? RFExprEvaluator(rowMeantBy(expression, context)).boolean(*tree) : 0;
}

int32_t rfInstanceEvalCoordinate(RFInstance& instance, int row, const RFProperty& property) {
    if (!property)
        return 0;
    if (property->isConstant())
        return rfCoordinateConstantToPixels(instance, property);
    // Read before the evaluation, during which host code may replace the property.
    RFAxis axis = property->axis;
    return toPixels(instance, integerOr(numberOf(instance, row, *property), 0), axis);
}

// Meant for constants: only the default is looked at, never a tree. The pixels are kept in the
// property and made anew when the instance's metricsGeneration differs from the cached one, so
// whatever changes the conversion must change that number too. Since 0 marks an empty cache, it
// can't serve as a generation.
int32_t rfCoordinateConstantToPixels(const RFInstance& instance, const RFProperty& property) {
    if (!property)
        return 0;
    RFPropertyExpr::Cache& cache = property->cache;
    if (cache.generation != instance.metricsGeneration) {
        int32_t units = integerOr(property->fallback.view().asNumber(), 0);
        cache.pixels = toPixels(instance, units, property->axis);
        cache.generation = instance.metricsGeneration;
    }
    return cache.pixels;
}

// The default of the property comes before `otherwise`, which counts only when there is no
// property or that default is null too.
int32_t rfInstanceEvalInteger(RFInstance& instance, int row, const RFProperty& property, int32_t otherwise) {
    return property ? integerOr(numberOf(instance, row, *property), otherwise) : otherwise;
}

double rfInstanceEvalNumberProperty(RFInstance& instance, int row, const RFProperty& property) {
    double value = property ? numberOf(instance, row, *property) : 0;
    return rfIsNull(value) ? 0 : value;
}

// A value of another type is not converted; like null, it gives an empty RFDateTime.
RFDateTime rfInstanceEvalDateTimeProperty(RFInstance& instance, int row, const RFProperty& property) {
    RFValue value = property ? rfExprEvaluate(*property, contextOf(instance, row)) : RFValue();
    return !value.isNull() && rfIsDateTime(value.type()) ? value.view().dateTime : RFDateTime();
}

bool rfInstanceEvalBooleanProperty(RFInstance& instance, int row, const RFProperty& property) {
    if (!property)
        return false;
    // Only a default of exactly 1 is true. It is read ahead of the evaluation, which may run host
    // code, and used when there is no tree or the tree gives null.
    bool fallback = property->fallback.view().asNumber() == 1;
    int value = property->tree ? rfExprEvalBoolean(*property, contextOf(instance, row)) : -1;
    return value < 0 ? fallback : value != 0;
}

// Returns a view that the property owns, either its default or its cache. Evaluating the same
// property again may overwrite the cached text, so a caller that needs the text longer has to copy
// it.
std::u16string_view rfInstanceEvalStringProperty(RFInstance& instance, int row, const RFProperty& property) {
    if (!property)
        return {};
    if (!property->tree)
        return fallbackText(*property);
    RFProperty hold = property; // the text lies in the property
    if (std::shared_ptr<RFExprNode> tree = hold->tree) {
        RFExprEvaluator evaluator(rowMeantBy(*hold, contextOf(instance, row)));
        RFValueView value = evaluator.value(*tree);
        if (hold.use_count() == 1) {
            // Host code replaced the property, but the caller still reads the text.
            thread_local RFProperty lastReplaced;
            // Only one property is held per thread, so this text lasts until the next replacement
            // is noticed here.
            lastReplaced = hold;
        }
        if (!value.isNull() && rfIsText(value.type)) {
            // Stored in the property because the evaluator ends with this block, while the
            // returned view has to outlive it.
            hold->cache.text = value.text;
            return hold->cache.text;
        }
    }
    return fallbackText(*hold);
}

std::u16string_view rfInstanceEvalPointer(RFInstance& instance, int row, const RFProperty& property) {
    return rfInstanceEvalStringProperty(instance, row, property);
}

namespace {

// The compiled tree knows its own type; the declared kind decides only for a constant.
bool isBoolean(const RFPropertyExpr& property) {
    return property.tree ? property.tree->type == RFExprType::boolean : property.kind == RFExprKind::boolean;
}

// Of a text the text itself, of a condition "true" or "false".
RFValue valueToShow(RFInstance& instance, int row, const RFPropertyExpr& property) {
    // A row past the end shows the last one: with 5 rows, row 9 becomes row 4. Without rows, row 0
    // is asked for.
    const int lastRow = std::max(0, instance.columns->primary.rowCount() - 1);
    // Settled before the evaluation, as host code may replace the property during it.
    bool isTruth = isBoolean(property);
    RFValue value = rfExprEvaluate(property, contextOf(instance, std::min(row, lastRow)));
    if (isTruth)
        return RFValueView::ofText(value.view().asNumber() == 1 ? u"true" : u"false");
    return value;
}

} // namespace

std::u16string rfInstanceEvalExprAsText(RFInstance& instance, int row, const RFProperty& property) {
    if (!property)
        return {};
    std::u16string text;
    RFValue value = valueToShow(instance, row, *property);
    // Texts skip the formatter and come back as they are; a null text is empty.
    if (rfIsText(value.type()))
        return value.isNull() ? text : std::u16string(value.view().text);
    instance.formats.format({}, value, text);

    // The fraction is appended here, after the formatted value and the time separator, and only if
    // it isn't zero.
    bool hasFraction = !value.isNull() && rfIsDateTime(value.type()) && value.view().dateTime.hasTime() &&
                       value.view().dateTime.microseconds != 0;
    if (hasFraction) {
        constexpr int kMillion = 1'000'000;
        // Adding a million keeps the leading zeros: 5000 microseconds become 1005000, then
        // "005000" without the first digit, and "005" once the trailing zeros are cut.
        std::u16string digits = ShrIntegerText(kMillion + value.view().dateTime.microseconds).substr(1);
        text += instance.formats.region().timeSeparator;
        text += digits.substr(0, digits.find_last_not_of(u'0') + 1);
    }
    return text;
}

// Formats with the given formats or, if there are none, with those of the instance. The text is
// cleared first, so without a value property it ends up empty and the result is 0.
uint32_t rfInstanceEvalFormattedText(RFInstance& instance, int row, const RFProperty& value, const RFProperty& format,
                                     std::u16string& text, RFDisplayFormats* formats) {
    text.clear();
    if (!value)
        return 0;
    RFValue shown = valueToShow(instance, row, *value);
    // Fetched after the value, because it is a view into the format property and evaluating the
    // value may run host code.
    std::u16string_view pattern = rfInstanceEvalStringProperty(instance, row, format);
    return (formats ? *formats : instance.formats).format(pattern, shown, text);
}
