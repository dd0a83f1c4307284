// The rule IF of a letter: IF {MERGEFIELD sex} = "f" "Mrs" "Mr". Others, and comparisons that word processors might
// answer in another way, are not read.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Around a field that stands in the instruction of another one.
inline constexpr char16_t kCVInnerField = u'\x13', kCVInnerFieldEnd = u'\x15';

class CVMergeRule {
public:
    static std::optional<CVMergeRule> read(std::u16string_view instruction);

    // Of a column or an object of that name: its plain value to be compared, or the text that it shows.
    using ValueOf = std::function<std::u16string(std::u16string_view name, bool isCompared)>;
    std::u16string answer(const ValueOf& valueOf) const;

private:
    std::u16string m_left, m_right, m_then, m_otherwise; // with the fields in them
    bool m_wantsEqual = true;
};
