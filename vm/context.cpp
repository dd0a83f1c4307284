#include "vm/context.h"

#include "runtime/text/text.h"

#include <algorithm>

namespace {

class PlainFunction : public VmFunction {
public:
    explicit PlainFunction(VmFunctionTable::Function function) : m_function(std::move(function)) {}
    VmValue call(std::span<const VmValue> arguments) override { return m_function(arguments); }

private:
    VmFunctionTable::Function m_function;
};

bool isDate(VmType type) {
    return type == VmType::date || type == VmType::datetime;
}

bool accepts(VmType parameter, VmType argument) {
    return parameter == argument || parameter == VmType::any ||
           (VmIsNumericType(parameter) && VmIsNumericType(argument)) || (isDate(parameter) && isDate(argument));
}

} // namespace

void VmFunctionTable::add(std::u16string_view name, VmType returnType, std::vector<VmType> arguments,
                          Function function) {
    m_entries.push_back(
        {ShrLower(name), returnType, std::move(arguments), std::make_shared<PlainFunction>(std::move(function))});
}

VmResolvedFunction VmFunctionTable::VmResolveUserFunction(std::u16string_view name, std::span<const VmType> arguments) {
    VmResolvedFunction resolved;
    for (const Entry& entry : m_entries) {
        if (entry.name != name)
            continue;
        if (std::ranges::equal(entry.arguments, arguments, accepts))
            return {VmResolvedFunction::Status::found, entry.returnType, entry.function};
        resolved.status = VmResolvedFunction::Status::wrongArguments;
    }
    return resolved;
}
