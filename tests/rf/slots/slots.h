// Every slot of a list, with its name and number, to be called with arguments by their types.
#pragma once

#include "include/rowframe/interfaces.h"
#include "tests/rf/host/hosted_report.h"

struct SlotArguments {
    RFInstance* instance = nullptr;
    RFWindow window = 0;
    int64_t number = 0;
    const char16_t* text = nullptr;
    void* room = nullptr; // for whatever is written, except for what would have to be freed

    template <typename T>
    T of() const {
        using Target = std::remove_pointer_t<T>;
        if constexpr (std::is_same_v<T, RFInstance*>)
            return instance;
        else if constexpr (std::is_same_v<T, RFWindow>)
            return window;
        else if constexpr (std::is_arithmetic_v<T>)
            return T(number);
        else if constexpr (std::is_same_v<T, const char16_t*>)
            return text;
        else if constexpr (std::is_function_v<Target> || std::is_void_v<Target> || std::is_pointer_v<Target> ||
                           std::is_same_v<T, RFRetrieveArgs*>)
            return nullptr;
        else
            return static_cast<T>(room);
    }
};

struct Slot {
    std::string name;
    std::function<int64_t(const SlotArguments&)> call;
};

template <typename Result, typename Self, typename... Arguments>
Slot slotOf(const char* name, Self* self, Result (*function)(Self*, Arguments...)) {
    return {name, [=]([[maybe_unused]] const SlotArguments& given) {
                return int64_t(function(self, given.of<Arguments>()...));
            }};
}

const std::vector<Slot>& adapterSlots(); // of both large interfaces

// Define `self` before including a list.
#define RF_SLOT(result, name, ...) slotOf(#name, self, self->slots->name),
#define RF_SLOT0(result, name) slotOf(#name, self, self->slots->name),
