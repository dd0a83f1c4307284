// The types of a service's messages, and their values as the texts that XML Schema knows.
#pragma once

#include "runtime/value/value.h"

#include <string>
#include <vector>

struct ShrSoapType;

struct ShrSoapName {
    std::string space, name;
    auto operator<=>(const ShrSoapName&) const = default;
};

struct ShrSoapField : ShrSoapName {
    const ShrSoapType* type = nullptr;
    bool isOptional = false, isRepeated = false, isNillable = false, isAttribute = false;
};

enum class ShrSoapKind { text, character, boolean, integer, decimal, real, dateTime, date, time, duration, structure };

struct ShrSoapType {
    ShrSoapKind kind = ShrSoapKind::text;
    const char *lowest = nullptr, *highest = nullptr; // of an integer; none: no limit
    std::vector<ShrSoapField> fields;                 // of a structure

    // Of an array: a structure of one field that is repeated. Null for any other type.
    const ShrSoapField* element() const { return fields.size() == 1 && fields[0].isRepeated ? &fields[0] : nullptr; }
};

// One of XML Schema's own. Those that we have no use for are texts.
const ShrSoapType& ShrSoapBuiltInType(std::string_view name);

// Nothing when the type has no such value. Durations are seconds; a truth is 1 or 0.
std::optional<std::u16string> ShrSoapWriteValue(const RFValueView& value, const ShrSoapType& type);
// Nothing when the text is no value of the wanted type. Time zones are left out of account.
std::optional<RFValue> ShrSoapReadValue(std::string_view text, const ShrSoapType& type, RFValueType wanted);
