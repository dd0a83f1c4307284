// Statements of a definition that say how its report leaves the system: as XML, PDF, HTML and so on. This room holds
// and answers what they say; the writers of each format read it.
#pragma once

#include "rf/engine/definition/object.h"

class RFOutputSetting : public RFObject {
public:
    explicit RFOutputSetting(std::u16string_view keyword, std::u16string_view ending = u")\r\n")
        : keyword(keyword), m_ending(ending) {}

    void WriteSyntax(RFSyntaxWriter&) const override;
    void afterChange(RFModifyContext&, const RFAttribute&) override { settle(); }

    virtual void startStatement() {} // defaults for what the statement leaves out
    virtual void settle() {}         // replaces values that count as another one
    virtual bool lastStatementCounts() const { return false; }

    const std::u16string_view keyword;
    bool isGiven = false; // by a statement

private:
    std::u16string_view m_ending;
};

// One of a few numbers, which requests may also give as "Word!".
extern const RFAttributeCodec kRFEnumeration; // answered as the word
extern const RFAttributeCodec kRFCode;        // answered as the number; -1 after a request with a wrong value
// A yes-or-no expression; requests may give any number.
extern const RFAttributeCodec kRFSwitchProperty;
// A text that may be missing; a request without one removes it. The member is a std::optional<std::u16string>.
extern const RFAttributeCodec kRFOptionalText;

template <auto Member>
constexpr RFAttribute enumeration(std::u16string_view name, std::span<const RFKeyword> words) {
    return {.name = name, .codec = &kRFEnumeration, .member = rfattribute::memberOf<Member>, .words = words};
}

template <auto Member>
constexpr RFAttribute code(std::u16string_view name, int highest, std::span<const RFKeyword> words = {}) {
    RFAttribute attribute = {.name = name, .codec = &kRFCode, .member = rfattribute::memberOf<Member>, .words = words};
    return attribute.between(0, highest);
}

template <auto Member>
constexpr RFAttribute switchProperty(std::u16string_view name) {
    return {.name = name, .codec = &kRFSwitchProperty, .member = rfattribute::memberOf<Member>};
}

template <auto Member>
constexpr RFAttribute optionalText(std::u16string_view name) {
    return {.name = name, .codec = &kRFOptionalText, .member = rfattribute::memberOf<Member>};
}
