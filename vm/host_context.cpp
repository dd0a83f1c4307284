#include "vm/host_context.h"

#include "vm/call.h"

VmHostContext* VmHostContext::open() {
    const auto context = std::make_shared<VmHostContext>();
    context->m_self = context;
    return context.get();
}

VmHostContext* VmHostContext::find(const void* address) {
    auto* context = dynamic_cast<VmHostContext*>(ShrLive<VmContext>::find(address));
    return context && context->m_self ? context : nullptr;
}

void VmHostContext::close() {
    errorEvent = nullptr;
    const auto last = std::move(m_self);
}

void VmHostContext::addHostFunction(std::u16string_view name, std::u16string_view group, VmType result,
                                    std::vector<VmType> types, RFHostFunction function, void* user) {
    const auto run = [=, weak = weak_from_this()](std::span<const VmValue> arguments) -> VmValue {
        const std::shared_ptr<VmContext> kept = weak.lock();
        VmHostContext* context = find(kept.get());
        if (!context)
            return {};
        RFCall record{.context = context->handle(), .count = int32_t(arguments.size())};
        const std::unique_ptr<RFCall, void (*)(RFCall*)> ends(&record, [](RFCall* call) { VmEndCall(*call); });
        VmCall call(record);
        record.arguments = call.makeArray(arguments.size()).array->items;
        for (size_t i = 0; i < arguments.size(); ++i)
            record.arguments[i] = types[i] == VmType::any ? call.make(arguments[i])
                                                          : call.make(types[i], arguments[i].value);
        record.result = call.make(result, {});
        function(user, &record);
        return {VmType(record.result.type), VmValueView(record.result).value_or(RFValueView())};
    };
    add(name, result, types, run, group);
}
