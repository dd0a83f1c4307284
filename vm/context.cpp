/*
 * Resolves script functions against a table of C++ functions and ties a report to its context.
 * add() wraps a function in a PlainFunction, VmResolveUserFunction picks one by name and argument
 * types, and VmHost shares ownership of the context where it can.
 */
#include "vm/context.h"

#include "runtime/text/text.h"
#include "vm/host.h"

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

// The sides are not interchangeable: any is a wildcard as the parameter, and the argument is not
// tested for it.
bool accepts(VmType parameter, VmType argument) {
    return parameter == argument || parameter == VmType::any ||
           (VmIsNumericType(parameter) && VmIsNumericType(argument)) || (isDate(parameter) && isDate(argument));
}

} // namespace

void VmFunctionTable::add(std::u16string_view name, VmType returnType, std::vector<VmType> arguments, Function function,
                          std::u16string_view group) {
    m_entries.push_back({ShrLower(name), returnType, std::move(arguments),
                         std::make_shared<PlainFunction>(std::move(function)), std::u16string(group)});
}

VmResolvedFunction VmFunctionTable::VmResolveUserFunction(std::u16string_view name, std::span<const VmType> arguments) {
    VmResolvedFunction resolved;
    for (const Entry& entry : m_entries) {
        if (entry.name != name)
            continue;
        // The first fitting entry in the order of add() wins, even when a later one matches the
        // types exactly. Lists of different length never match.
        if (std::ranges::equal(entry.arguments, arguments, accepts))
            return {VmResolvedFunction::Status::found, entry.returnType, entry.function, entry.group};
        resolved.status = VmResolvedFunction::Status::wrongArguments;
    }
    return resolved;
}

VmHost::VmHost(VmContext* given) : m_given(given), m_context(ShrLive<VmContext>::find(given)) {
    // lock() gives null, where shared_from_this would throw, for a context that no shared_ptr
    // owns; its owner then has to keep it alive.
    if (m_context)
        m_share = m_context->weak_from_this().lock();
}
