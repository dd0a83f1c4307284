/*
 * Reads the arguments of one script call in order, converts each to what the function's body asks
 * for, and builds the numbers handed back. The constructor takes the chart first; later takes pop
 * from the same call, so the order of a body's parameters is the order of the script's arguments.
 * Nulls are not reported one by one but gathered in m_hadNull, which runBody checks before it runs
 * the body.
 */
#include "rf/api/exports/graph/script_call.h"

#include "vm/host_context.h"

namespace graphscript {

namespace {

bool isEnumerated(uint16_t type) {
    return type >= RF_TYPE_ENUMERATED && type < RF_TYPE_DATA_STORE;
}

} // namespace

Script::Script(RFCall& record, bool takesReports) : call(record) {
    const RFHostValue* control = peek();
    m_hadNull = !control || VmIsNull(*control);
    ScriptedChart& chart = *this;
    if (!m_hadNull && control->type == RF_TYPE_GRAPH_CONTROL) {
        if (const void* own = call.VmPopObjectArg(RF_TYPE_GRAPH_CONTROL))
            chart = ScriptedChart(*static_cast<const RFGraphControl*>(own));
    } else if (RFRowframe* report = VmGetRowframeControl(call); takesReports && !m_hadNull) {
        chart = ScriptedChart(report, take<Text>());
    }
}

const RFHostValue* Script::peek() const {
    // The next argument sits at count minus remaining: with 4 arguments and 3 left it is index 1.
    return call.remaining() > 0 ? &call.record.arguments[call.record.count - call.remaining()] : nullptr;
}

Typed Script::next(Typed*) {
    const RFHostValue* argument = peek();
    if (argument && isEnumerated(argument->type) && !VmIsNull(*argument))
        return {argument->type, call.VmPopValueArg().integer};
    const std::optional<int32_t> number = call.VmPopLongArg();
    m_hadNull |= !number;
    return {number ? argument->type : uint16_t(0), number.value_or(0)};
}

Text Script::next(Text*) {
    const RFHostValue& argument = call.VmPopValueArg();
    const bool isText = argument.type == RF_TYPE_TEXT && !VmIsNull(argument) && !VmIsArray(argument) && argument.text;
    m_hadNull |= !isText;
    return isText ? argument.text : nullptr;
}

Value Script::next(Value*) {
    const RFHostValue& argument = call.VmPopValueArg();
    m_hadNull |= VmIsNull(argument);
    Value value = {.flags = argument.form, .type = VmIsArray(argument) ? uint16_t(RF_TYPE_ANY) : argument.type};
    std::memcpy(&value, &argument, sizeof argument.pointer);
    return value;
}

Reference Script::next(Reference*) {
    // Only a missing argument counts as null here; a variable that holds null can still be written
    // to.
    m_hadNull |= !peek();
    return call.VmPopRefArg();
}

FileType Script::next(FileType*) {
    // An argument of another type is not popped, so the next parameter gets it.
    return {peek() && peek()->type == RF_TYPE_FILE_TYPE ? std::optional(take<Long>()) : std::nullopt};
}

RFHostValue Script::number(uint16_t type, int32_t value) {
    constexpr uint16_t kEnumeratedForm = 0x502;
    if (isEnumerated(type))
        return {.long_integer = value, .form = kEnumeratedForm, .type = type};
    return call.make(VmType(type), RFValueView::ofLong(value));
}

bool mayUseFiles(RFCall* call, std::u16string_view function) {
    const VmHostContext* context = call ? VmHostContext::find(call->context) : nullptr;
    // A missing call passes here, so that run can refuse it.
    if (!context || !context->forbidsFiles)
        return true;
    VmCall(*call).VmThrowRuntimeError(RF_ERROR_FORBIDDEN, function);
    return false;
}

} // namespace graphscript
