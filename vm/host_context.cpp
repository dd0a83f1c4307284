/*
 * Manages the life of a context that a host opens and lets expressions call the host's functions:
 * open() makes the context own itself, find() accepts it only while it does, and close() gives up
 * that share.
 */
#include "vm/host_context.h"

#include "vm/call.h"

VmHostContext* VmHostContext::open() {
    const std::shared_ptr<VmHostContext> context(new VmHostContext);
    context->m_self = context;
    return context.get();
}

VmHostContext* VmHostContext::find(const void* address) {
    auto* context = dynamic_cast<VmHostContext*>(ShrLive<VmContext>::find(address));
    return context && context->m_self ? context : nullptr;
}

void VmHostContext::close() {
    errorEvent = nullptr;
    // Moved to a local so that, if this was the last share, the object dies at the end of the
    // function and not while its own member is changing.
    const auto last = std::move(m_self);
}

void VmHostContext::addHostFunction(std::u16string_view name, std::u16string_view group, VmType result,
                                    std::vector<VmType> types, RFHostFunction function, void* user) {
    // Holds the context weakly, since the context's own table stores run and a shared pointer
    // would keep it alive for good.
    const auto run = [=, weak = weak_from_this()](std::span<const VmValue> arguments) -> VmValue {
        // Keeps the context until the call is over, even if the host closes it meanwhile.
        const std::shared_ptr<VmContext> kept = weak.lock();
        VmHostContext* context = find(kept.get());
        if (!context)
            return {};
        std::vector<VmValue> declared(arguments.begin(), arguments.end());
        // accepts() lets related types through, so an integer given for a longInteger parameter is
        // relabelled and reaches the host in the declared form.
        for (size_t i = 0; i < declared.size(); ++i)
            if (types[i] != VmType::any)
                declared[i].type = types[i];
        return *VmCallHost(context->handle(), result, declared,
                           [&](RFCall* call) { return ShrHostFunction(function)(user, call), true; });
    };
    add(name, result, types, run, group);
}
