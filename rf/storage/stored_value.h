// Values as images and data streams hold them. How long each is stands in docs/formats.md.
#pragma once

#include "runtime/value/value.h"

#include <optional>
#include <string>
#include <string_view>

// The bytes of a value that is not null, without the zero that ends a text. They lie in the view or its owner.
std::string_view rfStoredBytes(const RFValueView&);

struct RFStoredForm {
    bool isSwapped = false;      // numbers have their highest byte first
    bool isAnsi = false;         // texts have 8 bits
    bool hasOldDecimals = false; // of data streams before version 105
};

class RFStoredValueReader {
public:
    explicit RFStoredValueReader(RFStoredForm form) : m_form(form) {}
    // Nothing when the bytes are no value of the type. A text is valid until the next call.
    std::optional<RFValueView> read(std::string_view bytes, RFValueType);

private:
    std::optional<RFValueView> readText(std::string_view bytes, RFValueType);

    RFStoredForm m_form;
    std::u16string m_text;
};
