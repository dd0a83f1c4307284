// Optional modules: libraries of our own that lie beside this one and are loaded when a feature wants them. A missing
// one only switches its feature off; a loaded one stays, since what it drew may hold on to its code.
#pragma once

#include <string_view>

class CVModule {
public:
    explicit CVModule(std::string_view name);
    explicit operator bool() const { return m_handle != nullptr; }

    // None when the module lacks the entry point.
    template <typename Function>
    Function* entry(const char* name) const {
        return reinterpret_cast<Function*>(address(name));
    }

private:
    void* address(const char* name) const;

    void* m_handle = nullptr;
};
