#include "vm/value.h"

bool VmIsNumericType(VmType type) {
    switch (type) {
    case VmType::integer:
    case VmType::longInteger:
    case VmType::real:
    case VmType::number:
    case VmType::decimal:
    case VmType::unsignedInteger:
    case VmType::unsignedLong:
    case VmType::byte:
        return true;
    default:
        return false;
    }
}

// In both directions the first pair counts.
static constexpr std::pair<RFValueType, VmType> kTypes[] = {
    {RFValueType::string, VmType::text},
    {RFValueType::longInteger, VmType::longInteger},
    {RFValueType::number, VmType::number},
    {RFValueType::decimal, VmType::decimal},
    {RFValueType::datetime, VmType::datetime},
    {RFValueType::date, VmType::date},
    {RFValueType::time, VmType::time},
    {RFValueType::real, VmType::real},
    {RFValueType::unsignedLong, VmType::unsignedLong},
    {RFValueType::timestamp, VmType::text},
    {RFValueType::string, VmType::character},
    {RFValueType::longInteger, VmType::integer},
    {RFValueType::longInteger, VmType::unsignedInteger},
    {RFValueType::longInteger, VmType::boolean},
    {RFValueType::longInteger, VmType::byte},
};

VmType VmTypeOf(RFValueType type) {
    for (auto [engines, scripts] : kTypes)
        if (engines == type)
            return scripts;
    return VmType::none;
}

RFValueType VmEngineTypeOf(VmType type) {
    for (auto [engines, scripts] : kTypes)
        if (scripts == type)
            return engines;
    return RFValueType::none;
}

int VmValue::asBoolean() const {
    if (isNull() || !rfIsNumeric(value.type()))
        return -1;
    return value.view().asNumber() != 0;
}
