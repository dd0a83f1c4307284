// Display formats turn values into the texts that people read. Patterns are those known from spreadsheets:
//
//   numbers   #,##0.00;[red](#,##0.00);"none";"?"    positive, negative, zero and null; % and E+00
//   dates     dddd, d mmmm yyyy hh:mm:ss.fff am/pm;"no date"
//   texts     (@@@) @@@-@@@@;"no text"                the last "@" takes the rest of the text
//
// Texts stand in quotes or behind a backslash, colours by name or number in brackets. [general], [currency],
// [shortdate], [longdate], [date] and [time] follow the region. A null value without a section of its own is an empty
// text.
#pragma once

#include "runtime/format/datetime_format.h"
#include "runtime/format/number_format.h"
#include "runtime/format/text_format.h"
#include "runtime/value/value.h"

#include <optional>
#include <variant>

// Prepared once, used for any number of values, by any thread.
class ShrDisplayFormat {
public:
    // Nothing when the text is no format for values of the type.
    static std::optional<ShrDisplayFormat> prepare(std::u16string_view text, RFValueType type, const ShrRegion& region);
    static std::optional<ShrDisplayFormat> prepare(std::u16string_view text, RFValueType type);

    // Replaces the text; allocates only when it has no room. Gives the colour that the format names (red in the lowest
    // byte), 0 for none.
    uint32_t format(const RFValueView& value, std::u16string& text) const;

    // For editors: every part of a date or time as a number with all its digits. Other formats stay as they are.
    ShrDisplayFormat editForm() const;

private:
    using Format = std::variant<ShrNumberFormat, ShrDateTimeFormat, ShrTextFormat>;
    explicit ShrDisplayFormat(Format format) : m_format(std::move(format)) {}

    Format m_format;
};
