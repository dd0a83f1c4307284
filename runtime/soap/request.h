// The envelope that calls an operation.
#pragma once

#include "runtime/soap/http.h"
#include "runtime/soap/wsdl.h"

struct ShrSoapArgument {
    std::string name;
    std::vector<RFValue> values; // one, which may be null, or the elements of a list
    bool isList = false;
};

// Parameters without an argument are null. Throws ShrSoapError for an argument that its parameter cannot take.
ShrHttpRequest ShrSoapRequest(const ShrSoapOperation& operation, std::span<const ShrSoapArgument> arguments);
