// Exported functions: calls, and the contexts that hosts make.
#include "include/rowframe/graph_script.h"
#include "rf/api/entry.h"
#include "vm/call.h"
#include "vm/host_context.h"

namespace {

constexpr int32_t kMostArguments = 255;

template <typename Operation>
int32_t withContext(RFContext* handle, int32_t unknown, Operation operation) {
    VmHostContext* context = VmHostContext::find(handle);
    return context ? rfCaught<int32_t>([&] { return operation(*context); })
                   : rfRefuse(unknown, u"There is no such context, or no longer.");
}

} // namespace

void rfEndCall(RFCall* call) {
    if (call)
        VmEndCall(*call);
}

void* rfCallAlloc(RFCall* call, uint32_t size) {
    return rfCaught<void*>([&]() -> void* {
        if (!call)
            return rfRefuse(nullptr, u"There is no call.");
        return size <= INT32_MAX ? VmCall(*call).allocate(size) : rfRefuse(nullptr, u"A block can have 2 GB at most.");
    });
}

RFContext* rfCreateContext() {
    return rfCaught<RFContext*>([] { return VmHostContext::open()->handle(); });
}

int32_t rfFreeContext(RFContext* handle) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return withContext(handle, 0, [](VmHostContext& context) { return context.close(), 1; });
}

int32_t rfContextAddFunction(RFContext* handle, const char16_t* name, const char16_t* group, uint16_t resultType,
                             const uint16_t* argumentTypes, int32_t count, RFHostFunction function, void* user) {
    return withContext(handle, RF_UNKNOWN, [&](VmHostContext& context) -> int {
        if (!name || !function)
            return rfRefuse(RF_UNKNOWN, u"The function has no name, or no code to call.");
        if (count < 0 || count > kMostArguments || (count > 0 && !argumentTypes))
            return rfRefuse(RF_UNKNOWN, u"A function takes up to 255 arguments, each of a type.");
        std::vector<VmType> types;
        for (int i = 0; i < count; ++i)
            types.push_back(VmType(argumentTypes[i]));
        context.addHostFunction(name, rfHostText(group), VmType(resultType), std::move(types), function, user);
        return 0;
    });
}

int32_t rfContextSetMessages(RFContext* handle, const char16_t* title, int32_t isQuiet) {
    return withContext(handle, RF_UNKNOWN, [&](VmHostContext& context) {
        context.title = rfHostText(title);
        context.isQuiet = isQuiet != 0;
        return 0;
    });
}

int32_t rfContextSetErrorEvent(RFContext* handle, RFErrorEvent event, void* user) {
    return withContext(handle, RF_UNKNOWN, [&](VmHostContext& context) {
        context.errorEvent = event;
        context.errorUser = user;
        return 0;
    });
}

int32_t rfContextForbidFiles(RFContext* handle, int32_t forbids) {
    return withContext(handle, RF_UNKNOWN, [&](VmHostContext& context) {
        context.forbidsFiles = forbids != 0;
        return 0;
    });
}
