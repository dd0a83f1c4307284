/*
 * Reads a text twice, by the signs of the region and with the two signs swapped, and gives both
 * readings. A look at the last sign alone tells beforehand whether the second reading can matter.
 */
#include "rf/output/import/named/number_signs.h"

#include "runtime/text/number_input.h"

#include <algorithm>

RFNumberSigns::RFNumberSigns(const ShrRegion& region) : m_own(region), m_foreign(region) {
    const bool hasComma = region.decimalPoint == u',';
    m_foreign.decimalPoint = hasComma ? u'.' : u',';
    m_foreign.thousandsSeparator = hasComma ? u',' : u'.';
}

bool RFNumberSigns::mayBeForeign(std::u16string_view text) const {
    const size_t sign = text.find_last_of(u".,");
    if (sign == text.npos || text[sign] != m_own.decimalPoint)
        return sign != text.npos;
    // With a decimal comma, "1,234" may be a foreign 1234, but "1,23" and "1,2345" can only be
    // fractions.
    const std::u16string_view behind = text.substr(sign + 1);
    return std::min(behind.find_first_not_of(u"0123456789"), behind.size()) == 3;
}

RFNumberReadings RFNumberSigns::read(std::u16string_view text, bool isWhole) const {
    const std::u16string plain = shrWithPlainSigns(text);
    const auto readIn = [&](const ShrRegion& region) {
        std::optional<std::u16string> number = ShrNumberTextStrip(plain, region);
        const size_t point = number ? number->find(u'.') : std::u16string::npos;
        if (point == std::u16string::npos)
            return number;
        // For a whole number "5.00" passes and "5.25" gives nothing. The point then becomes the
        // user's own sign, also in the foreign reading.
        if (isWhole && number->find_first_not_of(u'0', point + 1) != std::u16string::npos)
            return std::optional<std::u16string>();
        (*number)[point] = m_own.decimalPoint;
        return number;
    };
    return {readIn(m_own), readIn(m_foreign)};
}
