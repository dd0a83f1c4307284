// What a letter fills in: MERGEFIELD sex \* Upper, and the rule IF {MERGEFIELD sex} = "f" "Mrs" "Mr". Other rules, and
// comparisons that word processors might answer in another way, are not read.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Around a field that stands in the instruction of another one.
inline constexpr char16_t kCVInnerField = u'\x13', kCVInnerFieldEnd = u'\x15';

struct CVMergeField {
    std::u16string name;     // empty when the instruction is another one
    std::u16string switches; // how the value is shown, like \@ "d MMMM yyyy"

    static CVMergeField read(std::u16string_view instruction);
};

class CVMergeRule {
public:
    static std::optional<CVMergeRule> read(std::u16string_view instruction);
    // Whether what follows stands in the quotes of an answer, and not of what is compared.
    static bool isInAnswer(std::u16string_view begun);

    // Of the letter that is filled in.
    struct Values {
        std::function<std::u16string(const CVMergeField&)> text; // as the letter shows it
        // Whether the text means the plain value, however that is shown.
        std::function<bool(const CVMergeField&, std::u16string_view text)> isMeantBy;
    };
    std::u16string answer(const Values& values) const;
    std::vector<std::u16string> fieldNames() const; // of all fields in it

private:
    bool areEqual(const Values& values) const;

    std::u16string m_left, m_right, m_then, m_otherwise; // with the fields in them
    bool m_wantsEqual = true;
};
