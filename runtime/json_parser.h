// What the module cvjson makes of a JSON text: its values in one array, in the order of the text, each object or array
// before what it holds.
#pragma once

#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <memory>
#include <optional>
#include <string>

enum class JsonKind : uint8_t { null, boolean, number, string, object, array };

struct JsonNode {
    static constexpr size_t kLongestName = (1 << 24) - 1;

    const char16_t* nameStart = nullptr; // only members of objects have one
    union {
        const char16_t* textStart; // of a string, or of a number as it was written: no digit is lost
        size_t descendants;        // of an object or array
    };
    uint32_t length = 0; // of the text; the count of members or elements; 1 for true
    uint32_t nameLength : 24 = 0;
    JsonKind kind : 8 = JsonKind::null;

    bool isContainer() const { return kind >= JsonKind::object; }
    std::u16string_view GetMemberName() const { return {nameStart, nameLength}; }
    std::u16string_view text() const { return {textStart, length}; }
    bool GetBool() const { return length != 0; }
    // Nothing unless it is a number of at most 18 digits without point and exponent.
    std::optional<int64_t> GetInt64() const;

    // The members or elements. Other values have none.
    int GetCount() const { return isContainer() ? int(length) : 0; }
    const JsonNode* next() const { return this + 1 + (isContainer() ? descendants : 0); }
    struct Iterator {
        const JsonNode* node;
        const JsonNode& operator*() const { return *node; }
        void operator++() { node = node->next(); }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {this + 1}; }
    Iterator end() const { return {next()}; }

    // The first of exactly that name, else the first of that name in any case.
    const JsonNode* FindMember(std::u16string_view name) const;
    std::optional<int32_t> GetMemberInt(std::u16string_view name) const;
    std::optional<std::u16string_view> GetMemberString(std::u16string_view name) const;
};

// The module's entry "CreateJsonParser" makes one.
class JsonParser {
public:
    // The nodes point into the text, which ends with a zero. They last until the next text.
    virtual bool Parse(const char16_t* text) = 0;
    virtual std::u16string_view GetErrorText() const = 0;
    virtual const JsonNode& GetRoot() const = 0;
    virtual void Release() = 0;

protected:
    ~JsonParser() = default;
};

inline std::optional<int64_t> JsonNode::GetInt64() const {
    if (kind != JsonKind::number)
        return std::nullopt;
    const bool isNegative = *textStart == u'-';
    if (length - isNegative > 18)
        return std::nullopt;
    int64_t value = 0;
    for (const char16_t digit : text().substr(isNegative)) {
        if (digit < u'0' || digit > u'9')
            return std::nullopt;
        value = value * 10 + (digit - u'0');
    }
    return isNegative ? -value : value;
}

inline const JsonNode* JsonNode::FindMember(std::u16string_view name) const {
    if (kind != JsonKind::object)
        return nullptr;
    for (const JsonNode& member : *this)
        if (member.GetMemberName() == name)
            return &member;
    for (const JsonNode& member : *this)
        if (shrIsSameText(member.GetMemberName(), name))
            return &member;
    return nullptr;
}

inline std::optional<int32_t> JsonNode::GetMemberInt(std::u16string_view name) const {
    const JsonNode* member = FindMember(name);
    const std::optional<int64_t> value = member ? member->GetInt64() : std::nullopt;
    return value && *value == int32_t(*value) ? std::optional(int32_t(*value)) : std::nullopt;
}

inline std::optional<std::u16string_view> JsonNode::GetMemberString(std::u16string_view name) const {
    const JsonNode* member = FindMember(name);
    return member && member->kind == JsonKind::string ? std::optional(member->text()) : std::nullopt;
}
