// What a host names as itself when it makes a report: a context, which the report then keeps alive, or any pointer of
// its own, which is only handed back.
#pragma once

#include <memory>

class VmContext;

class VmHost {
public:
    VmHost() = default;
    VmHost(VmContext* given); // which is looked at only when it is a context

    operator VmContext*() const { return m_context; }
    VmContext* operator->() const { return m_context; }
    void* given() const { return m_given; }

private:
    void* m_given = nullptr;
    VmContext* m_context = nullptr;
    std::shared_ptr<VmContext> m_share;
};
