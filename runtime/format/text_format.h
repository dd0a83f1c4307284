// Display formats of texts; see display_format.h.
#pragma once

#include "runtime/value/value.h"

#include <optional>
#include <vector>

class ShrTextFormat {
public:
    static std::optional<ShrTextFormat> prepare(std::u16string_view pattern);

    uint32_t format(const RFValueView& value, std::u16string& text) const;

private:
    std::u16string m_mask; // kCharacter stands for a character of the text, kRest for all that are left
    std::u16string m_nullText;
    uint32_t m_color = 0, m_nullColor = 0;
};
