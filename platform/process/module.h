// Optional modules: libraries of our own that lie beside this one, or in the folder "rowframe" there, and are loaded
// when a feature wants them. A missing one only switches its feature off; a loaded one stays, since what it drew may
// hold on to its code.
#pragma once

#include <string>
#include <string_view>

class CVModule {
public:
    explicit CVModule(std::string_view name);
    explicit operator bool() const { return m_handle != nullptr; }
    const std::string& failure() const { return m_failure; } // names the file; empty when it was loaded

    // None when the module lacks the entry point.
    template <typename Function>
    Function* entry(const char* name) const {
        return reinterpret_cast<Function*>(address(name));
    }

private:
    void* address(const char* name) const;

    void* m_handle = nullptr;
    std::string m_failure;
};

// Where a module, or a program of ours, lies.
std::string cvFileBesideLibrary(std::string_view name);

bool cvIsModuleLoaded(std::string_view name); // by anybody in the process

// A function that the host, or what it has loaded for all to see, exports. Null when there is none.
void* cvLoadedAddress(const char* name);
template <typename Function>
Function* cvLoadedFunction(const char* name) {
    return reinterpret_cast<Function*>(cvLoadedAddress(name));
}
