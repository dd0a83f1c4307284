/*
 * Picks the text, number or date format that suits the type of the values and keeps it in a
 * variant. Later calls go to whichever was prepared, so values given to format() should be of the
 * type that prepare() was told.
 */
#include "runtime/format/display_format.h"

std::optional<ShrDisplayFormat> ShrDisplayFormat::prepare(std::u16string_view text, RFValueType type,
                                                          const ShrRegion& region) {
    // The three classes give optionals of different types; this makes them one and passes a
    // refused pattern on as nothing.
    auto wrapped = [](auto format) {
        return format ? std::optional(ShrDisplayFormat(std::move(*format))) : std::nullopt;
    };
    if (text.empty())
        return std::nullopt;
    if (rfIsText(type))
        return wrapped(ShrTextFormat::prepare(text));
    if (rfIsNumeric(type))
        return wrapped(ShrNumberFormat::prepare(text, region));
    if (rfIsDateTime(type))
        return wrapped(ShrDateTimeFormat::prepare(text, type, region));
    return std::nullopt;
}

std::optional<ShrDisplayFormat> ShrDisplayFormat::prepare(std::u16string_view text, RFValueType type) {
    return prepare(text, type, *ShrUserRegion());
}

uint32_t ShrDisplayFormat::format(const RFValueView& value, std::u16string& text) const {
    return std::visit([&](const auto& format) { return format.format(value, text); }, m_format);
}

ShrDisplayFormat ShrDisplayFormat::editForm() const {
    if (auto* format = std::get_if<ShrDateTimeFormat>(&m_format))
        return ShrDisplayFormat(format->editForm());
    return *this;
}
