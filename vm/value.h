// Values as the host's scripts know them.
#pragma once

#include "runtime/value/value.h"

// Numbers that hosts see in resolved functions, arguments and results.
enum class VmType : uint16_t {
    none = 0,
    integer = 1, // 16 bits
    longInteger = 2,
    real = 3,
    number = 4,
    decimal = 5,
    text = 6,
    boolean = 7,
    any = 8,
    unsignedInteger = 9, // 16 bits
    unsignedLong = 10,
    blob = 11,
    date = 12,
    time = 13,
    datetime = 14,
    character = 18,
    byte = 21,
};

bool VmIsNumericType(VmType type);
VmType VmTypeOf(RFValueType type);       // none for what scripts have no type for
RFValueType VmEngineTypeOf(VmType type); // likewise

// A value of the engine under the type that the script gave it. A boolean is a number, a character a text.
struct VmValue {
    VmValue() = default;
    VmValue(VmType type, RFValue value = {}) : type(type), value(std::move(value)) {}
    static VmValue ofBoolean(bool value) { return {VmType::boolean, RFValueView::ofLong(value)}; }

    bool isNull() const { return value.isNull(); }
    // -1 when null or neither boolean nor number.
    int asBoolean() const;

    VmType type = VmType::none;
    RFValue value;
};
