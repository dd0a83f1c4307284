// Numbers of other countries, where the signs for the fraction and for thousands have changed places.
#pragma once

#include "runtime/region.h"

#include <optional>

// As columns of the user's region read them. Nothing where the text gives no number.
struct RFNumberReadings {
    std::optional<std::u16string> own, foreign;
};

class RFNumberSigns {
public:
    explicit RFNumberSigns(const ShrRegion& region);

    // Most numbers are clear at first sight: only three digits can follow a sign of thousands.
    bool mayBeForeign(std::u16string_view text) const;
    RFNumberReadings read(std::u16string_view text, bool isWhole) const;

private:
    ShrRegion m_own, m_foreign;
};
