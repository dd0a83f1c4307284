// The context that hosts make from C: their functions for expressions, and their error event.
#pragma once

#include "include/rowframe/call.h"
#include "platform/process/own_address.h"
#include "runtime/host_function.h"
#include "vm/context.h"

class VmHostContext : public VmFunctionTable, public CVOwnAddress {
public:
    // It lives until it is closed and no report holds it any more.
    static VmHostContext* open();
    static VmHostContext* find(const void* address); // null when there is no such context, or it is closed
    void close();
    RFContext* handle() { return static_cast<RFContext*>(static_cast<void*>(static_cast<VmContext*>(this))); }

    void addHostFunction(std::u16string_view name, std::u16string_view group, VmType result,
                         std::vector<VmType> arguments, RFHostFunction function, void* user);

    ShrHostFunction<RFErrorEvent> errorEvent;
    void* errorUser = nullptr;
    bool forbidsFiles = false; // script functions neither import nor save

private:
    std::shared_ptr<VmContext> m_self; // the host's share
};
