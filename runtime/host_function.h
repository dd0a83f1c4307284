// A function of the host. Whatever it does meanwhile is the host's own: it may hand work to other threads and wait for
// them, end reports, and ask why its own calls failed.
#pragma once

#include "platform/process/library_call.h"
#include "runtime/reason.h"

#include <concepts>
#include <utility>

// Holds whatever can be called. Where the host gives a function, keep it as one of these; where it gives a record of
// functions, call ShrHostFunction(record.function)(...).
template <typename Function>
class ShrHostFunction {
public:
    ShrHostFunction(Function function = {}) : m_function(std::move(function)) {}
    template <std::convertible_to<Function> Given>
    ShrHostFunction(const Given& function) : m_function(function) {}

    explicit operator bool() const { return bool(m_function); }
    template <typename... Arguments>
    decltype(auto) operator()(Arguments&&... arguments) const {
        const CVHostCallback calling;
        const ShrCallbackReasons itsOwn;
        return m_function(std::forward<Arguments>(arguments)...);
    }

private:
    Function m_function;
};
