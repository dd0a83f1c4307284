// Slots: checks and lists for design tools.
#include "include/rowframe/design.h"
#include "rf/api/slots/adapters.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/function_templates.h"

namespace {

// The names with tabs between them, as many whole ones as fit.
std::u16string functionNames(int32_t level, size_t capacity) {
    std::u16string joined;
    for (const std::u16string& name : rfAgreedFunctionTemplates(std::max(level, 0))) {
        const std::u16string part = joined.empty() ? name : u"\t" + name;
        if (joined.size() + part.size() >= capacity)
            break;
        joined += part;
    }
    return joined;
}

void tell(bool isSound, std::u16string_view problem, int32_t* isValid, char16_t* error, int32_t capacity) {
    *isValid = isSound;
    if (!isSound && error && capacity > 0)
        rfCopyEndedToHost(problem, error, size_t(capacity));
}

} // namespace

namespace RFExternalFunctions {

int32_t InfoResourceNames(void* heap, void* pool, RFText library, RFText entry, RFTextList** names) {
    if (names)
        *names = rfInfoResourceNames(heap, pool, library, entry);
    return 1;
}

int32_t GetFunctionNamesLength(int32_t level, int32_t* length) {
    rfPut(length, functionNames(level, SIZE_MAX).size());
    return length != nullptr;
}

int32_t GetFunctionNames(int32_t level, char16_t* buffer, int32_t capacity) {
    if (!buffer || capacity < 1)
        return 0;
    rfCopyEndedToHost(functionNames(level, size_t(capacity)), buffer, size_t(capacity));
    return 1;
}

// Kinds 7 and 8 ask for dates and times. With 36 and 38 the text is a default, a tab and any expression. The lists of a
// crosstab read the columns of its source.
int32_t VerifyExpression(RFInstance* instance, RFText source, int32_t kind, int32_t* isValid, char16_t* error,
                         int32_t capacity) {
    using enum RFExprKind;
    static constexpr RFExprKind kKinds[] = {boolean, longInteger, number, decimal, text,  displayFormat,
                                            pointer, datetime,    time,   list,    bitmap};
    return source && isValid && rfSlotDoes(instance, [&](RFRowframe& report) {
               const RFExprKind expected = size_t(kind) < std::size(kKinds) ? kKinds[kind] : any;
               const bool hasDefault = kind == int(longInteger) || kind == int(displayFormat);
               const std::u16string_view whole = source;
               const std::u16string_view expression = hasDefault ? whole.substr(whole.find(u'\t') + 1) : whole;
               const RFCrosstabRF* const crosstab = RFCrosstabRF::of(report.instance);
               const std::shared_ptr<RFInstance> source = crosstab ? crosstab->keptSource() : nullptr;
               std::u16string problem;
               const bool isSound = rfExprCompile(source ? *source->names : *report.instance.names, expression,
                                                  expected, RFExprForm::whole, problem) != nullptr;
               tell(isSound, problem, isValid, error, capacity);
           });
}

int32_t VerifyFilter(RFInstance* instance, RFText text, int32_t* isValid, char16_t* error, int32_t capacity) {
    return text && isValid && rfSlotDoes(instance, [&](RFRowframe& report) {
               const std::u16string problem = rfFilterProblem(report.instance, text);
               tell(problem.empty(), problem, isValid, error, capacity);
           });
}

} // namespace RFExternalFunctions
