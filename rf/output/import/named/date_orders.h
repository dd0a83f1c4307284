// Dates of other countries, whose day and month may stand in either order.
#pragma once

#include "runtime/region.h"
#include "runtime/value/datetime.h"

#include <array>
#include <optional>
#include <vector>

enum class RFDateOrder : uint8_t { dayFirst, monthFirst, yearFirst };

// By order. Nothing where it gives no date.
struct RFDateReadings : std::array<std::optional<RFDateTime>, 3> {
    const std::optional<RFDateTime>& in(RFDateOrder order) const { return (*this)[size_t(order)]; }
    bool areSame() const;                    // those that there are
    std::vector<RFDateOrder> orders() const; // that give a date
};

class RFDateOrders {
public:
    explicit RFDateOrders(const ShrRegion& region);

    RFDateReadings read(std::u16string_view text, bool isForDay) const;
    // How such a date is meant where its column does not tell.
    std::optional<RFDateOrder> usual(std::u16string_view text) const;
    bool isToldBySigns(std::u16string_view text) const;

private:
    std::array<ShrRegion, 3> m_regions;
    std::optional<RFDateOrder> m_own; // of the user's region, when there is one
};
