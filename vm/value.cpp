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

VmValue VmValue::of(RFValue value) {
    static constexpr std::pair<RFValueType, VmType> kTypes[] = {
        {RFValueType::string, VmType::text},
        {RFValueType::timestamp, VmType::text},
        {RFValueType::number, VmType::number},
        {RFValueType::decimal, VmType::decimal},
        {RFValueType::real, VmType::real},
        {RFValueType::longInteger, VmType::longInteger},
        {RFValueType::unsignedLong, VmType::unsignedLong},
        {RFValueType::datetime, VmType::datetime},
        {RFValueType::date, VmType::date},
        {RFValueType::time, VmType::time},
    };
    for (auto [from, to] : kTypes)
        if (from == value.type())
            return {to, std::move(value)};
    return {};
}

int VmValue::asBoolean() const {
    if (isNull() || !rfIsNumeric(value.type()))
        return -1;
    return value.view().asNumber() != 0;
}
