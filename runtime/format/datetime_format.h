// Display formats of dates and times; see display_format.h.
#pragma once

#include "runtime/region.h"
#include "runtime/value/value.h"

#include <memory>
#include <optional>
#include <vector>

class ShrDateTimeFormat {
public:
    static std::optional<ShrDateTimeFormat> prepare(std::u16string_view pattern, RFValueType type,
                                                    const ShrRegion& region);

    uint32_t format(const RFValueView& value, std::u16string& text) const;
    ShrDateTimeFormat editForm() const;

    // What the pattern is made of, for edit masks
    enum class Code : uint8_t {
        literal,
        day,
        day2,
        shortDayName,
        dayName,
        month,
        month2,
        shortMonthName,
        monthName,
        year2,
        year4,
        hour,
        hour2,
        minute,
        minute2,
        second,
        second2,
        fraction,
        halfDay,       // AM
        halfDayLetter, // A
        midnightGap,   // what follows is left out at midnight
        timeGap,       // and here without a time
    };
    struct Piece {
        Code code;
        uint8_t digits = 0;       // of a fraction
        bool isLowerCase = false; // "am"
        std::u16string text;      // of a literal
    };
    const std::vector<Piece>& pieces() const { return m_pieces; }

private:
    bool prepareSection(std::u16string_view pattern, RFValueType type);
    bool add(char16_t letter, size_t count);
    void settleMinutes();
    void write(const Piece& piece, const RFDateTime& value, std::u16string& text) const;

    std::vector<Piece> m_pieces;
    std::u16string m_nullText;
    uint32_t m_color = 0, m_nullColor = 0;
    bool m_hasTwelveHours = false;
    std::shared_ptr<const ShrRegion> m_region; // for its names
};
