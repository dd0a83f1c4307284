// The display formats of one report. Every format text is prepared once, however many values it shows.
#pragma once

#include "runtime/format/display_format.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

class RFDisplayFormats {
public:
    RFDisplayFormats() = default;
    RFDisplayFormats(const RFDisplayFormats&) = delete;

    // The format for values of the type. The type's own one ("[general]", "[shortdate] [time]" ...) when the text is
    // empty or fits no such values. Valid until the next call.
    const ShrDisplayFormat& find(std::u16string_view text, RFValueType type);
    // The type's own format with all parts of a date as numbers, for editing.
    const ShrDisplayFormat& forEditing(RFValueType type);

    // Replaces the text by the value as the format shows it; gives the colour that the format names, 0 for none.
    uint32_t format(std::u16string_view formatText, const RFValueView& value, std::u16string& text) {
        return find(formatText, value.type).format(value, text);
    }

    // How the report writes numbers and dates: by the user's settings, or as the named region does.
    const ShrRegion& region() const { return *m_region; }
    void setRegion(std::shared_ptr<const ShrRegion> region);

private:
    struct Hash {
        using is_transparent = void;
        size_t operator()(std::u16string_view text) const { return std::hash<std::u16string_view>()(text); }
    };
    using Prepared = std::unordered_map<std::u16string, ShrDisplayFormat, Hash, std::equal_to<>>;

    const Prepared::value_type& prepare(std::u16string_view text, RFValueType type);

    std::shared_ptr<const ShrRegion> m_region = ShrUserRegion();
    std::array<Prepared, size_t(RFValueType::time) + 1> m_prepared; // by the type that stands for its group
    // The formats that were used last. All rows use the same few, and a short list is faster than the map.
    struct Recent {
        RFValueType type = {};
        const Prepared::value_type* prepared = nullptr;
    };
    std::array<Recent, 8> m_recent;
    size_t m_nextRecent = 0;
};
