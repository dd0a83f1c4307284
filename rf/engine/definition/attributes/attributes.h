// Attribute tables: one row says everything about one attribute of a class of the definition. Reading statements,
// Describe, Modify, writing the definition back and every walk over a class's expressions all work from these rows.
//
//     constexpr RFAttribute kLine[] = {
//         property<&RFLineGob::x1>(u"x1", RFExprKind::longInteger, RFAxis::horizontal).isRequired(),
//         ...
//     };
//
// Rows stand in the order in which the definition is written.
#pragma once

#include "rf/engine/definition/attributes/contexts.h"
#include "runtime/flags.h"

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct RFAttribute;

using RFPropertyVisitor = std::function<void(RFProperty&, const RFAttribute&)>;

// How one form of value is read, answered and written. The value lies at `member`.
struct RFAttributeCodec {
    bool (*parse)(RFCompileContext&, const RFAttribute&, void* member);
    void (*describe)(RFDescribeContext&, const RFAttribute&, const void* member);
    void (*write)(RFSyntaxWriter&, std::u16string_view name, const RFAttribute&, const void* member);
    // Visits the expressions in the value. None: it has none.
    void (*forEachProperty)(const RFAttribute&, void* member, const RFPropertyVisitor&) = nullptr;
};

// A word that stands for a number.
struct RFKeyword {
    std::u16string_view word;
    int value;
    bool isForRequests = true;
};

struct RFRange {
    int32_t lowest = INT32_MIN, highest = INT32_MAX;
    constexpr bool contains(int32_t value) const { return value >= lowest && value <= highest; }
};

// The default for the transparent colour of a picture: none. 0 would be black.
inline constexpr int32_t kNoTransparentColor = -1;

struct RFAttribute {
    std::u16string_view name;          // lower case
    std::u16string_view spelling = {}; // in written text; none: the name
    const RFAttributeCodec* codec = nullptr;
    void* (*member)(void* owner) = nullptr; // gives null when the owner has no such member now: "?" is answered then
    RFExprKind kind = RFExprKind::longInteger;
    RFAxis axis = RFAxis::none;
    uint64_t bit = 0;                      // of a flag word
    std::span<const RFKeyword> words = {}; // of a choice
    int32_t fallback = 0;                  // the default of numbers and choices, which is not written
    std::u16string_view fallbackText = {}; // what Describe answers when there is nothing
    RFRange range = {};                    // numbers outside are refused
    RFRange modifyRange = {};
    bool listed = true;    // named by Describe of "attributes"
    bool required = false; // a statement without it fails
    bool inStatement = true;
    bool describable = true;
    bool quotable = false;   // statements may give the number as a quoted text
    bool plain = false;      // hosts fill it with what strangers send: never an expression
    bool escaped = false;    // Describe answers the text as a definition would hold it
    bool takesIndex = false; // "name(2)=..."; the number arrives as the context's index
    bool modifiable = true;
    bool forgiving = false; // a Modify with an impossible value succeeds and changes nothing
    bool written = true;
    bool writesFallback = false;
    RFFlags<RFModifyEffect> effects = {}; // what a Modify must refresh beyond the object itself

    constexpr RFAttribute with(auto change) const {
        RFAttribute copy = *this;
        change(copy);
        return copy;
    }

    constexpr RFAttribute isRequired() const {
        return with([](RFAttribute& a) { a.required = true; });
    }
    constexpr RFAttribute unlisted() const {
        return with([](RFAttribute& a) { a.listed = false; });
    }
    constexpr RFAttribute unwritten() const {
        return with([](RFAttribute& a) { a.written = false; });
    }
    constexpr RFAttribute notModifiable() const {
        return with([](RFAttribute& a) { a.modifiable = false; });
    }
    constexpr RFAttribute notDescribable() const {
        return with([](RFAttribute& a) { a.describable = false; });
    }
    constexpr RFAttribute alwaysWritten() const {
        return with([](RFAttribute& a) { a.writesFallback = true; });
    }
    constexpr RFAttribute ignoresBadValues() const {
        return with([](RFAttribute& a) { a.forgiving = true; });
    }
    constexpr RFAttribute mayBeQuoted() const {
        return with([](RFAttribute& a) { a.quotable = true; });
    }
    constexpr RFAttribute takesNoExpression() const {
        return with([](RFAttribute& a) { a.plain = true; });
    }
    constexpr RFAttribute answersEscaped() const {
        return with([](RFAttribute& a) { a.escaped = true; });
    }
    constexpr RFAttribute notInStatement() const {
        return with([](RFAttribute& a) { a.inStatement = false; });
    }
    constexpr RFAttribute indexed() const {
        return with([](RFAttribute& a) { a.takesIndex = true; });
    }
    constexpr RFAttribute answersOnly() const { return notModifiable().notInStatement().unwritten(); }
    constexpr RFAttribute statementOnly() const { return notModifiable().notDescribable(); }
    constexpr RFAttribute spelled(std::u16string_view text) const {
        return with([=](RFAttribute& a) { a.spelling = text; });
    }
    constexpr RFAttribute otherwise(int32_t value) const {
        return with([=](RFAttribute& a) { a.fallback = value; });
    }
    constexpr RFAttribute otherwise(std::u16string_view text) const {
        return with([=](RFAttribute& a) { a.fallbackText = text; });
    }
    constexpr RFAttribute between(int32_t lowest, int32_t highest) const {
        return with([=](RFAttribute& a) { a.range = a.modifyRange = {lowest, highest}; });
    }
    // For numbers that a Modify may set to other values than a statement.
    constexpr RFAttribute modifiedBetween(int32_t lowest, int32_t highest) const {
        return with([=](RFAttribute& a) { a.modifyRange = {lowest, highest}; });
    }
    constexpr RFAttribute refreshes(RFFlags<RFModifyEffect> what) const {
        return with([=](RFAttribute& a) { a.effects = what; });
    }
};

namespace rfattribute {

template <typename Class, typename Value>
Class classOf(Value Class::*);
template <typename Class, typename Value>
Value valueOf(Value Class::*);

// An owner is an RFObject or a plain group of settings inside one.
template <typename Class>
Class* ownerAs(void* owner) {
    if constexpr (std::is_base_of_v<RFObject, Class>)
        return static_cast<Class*>(static_cast<RFObject*>(owner));
    else
        return static_cast<Class*>(owner);
}
template <typename Class>
const Class* ownerAs(const void* owner) {
    return ownerAs<Class>(const_cast<void*>(owner));
}

// The member that a codec gets a pointer to.
template <typename Value>
Value& at(void* member) {
    return *static_cast<Value*>(member);
}
template <typename Value>
const Value& at(const void* member) {
    return *static_cast<const Value*>(member);
}

template <auto Member>
void* memberOf(void* owner) {
    using Class = decltype(classOf(Member));
    return &(ownerAs<Class>(owner)->*Member);
}

extern const RFAttributeCodec kProperty;
extern const RFAttributeCodec kText;
extern const RFAttributeCodec kWord;
extern const RFAttributeCodec kYesNo; // a bool, written "name=yes"

// Made for int16_t, uint16_t, int32_t, uint32_t and uint64_t.
template <typename Number>
struct NumberCodecs {
    static const RFAttributeCodec integer;
    static const RFAttributeCodec choice;
    static const RFAttributeCodec choiceOfBits; // each word stands for some bits of the number
    static const RFAttributeCodec flag;         // one bit, written "name=1"
    static const RFAttributeCodec yesNoFlag;    // one bit, written "name=yes"
};

template <typename Value>
struct StoredAs {
    using Number = Value;
};
template <typename Value>
requires std::is_enum_v<Value>
struct StoredAs<Value> {
    using Number = std::underlying_type_t<Value>;
};
template <auto Member>
using NumberOf = typename StoredAs<decltype(valueOf(Member))>::Number;

} // namespace rfattribute

// A quoted text that is a constant or an expression; the member is an RFProperty.
template <auto Member>
constexpr RFAttribute property(std::u16string_view name, RFExprKind kind = RFExprKind::longInteger,
                               RFAxis axis = RFAxis::none) {
    return {.name = name,
            .codec = &rfattribute::kProperty,
            .member = rfattribute::memberOf<Member>,
            .kind = kind,
            .axis = axis};
}

// A quoted text kept as it is; the member is a std::u16string.
template <auto Member>
constexpr RFAttribute text(std::u16string_view name) {
    return {.name = name, .codec = &rfattribute::kText, .member = rfattribute::memberOf<Member>};
}

// A bare word, kept in lower case; the member is a std::u16string.
template <auto Member>
constexpr RFAttribute word(std::u16string_view name) {
    return {.name = name, .codec = &rfattribute::kWord, .member = rfattribute::memberOf<Member>};
}

template <auto Member>
constexpr RFAttribute integer(std::u16string_view name) {
    using Codecs = rfattribute::NumberCodecs<rfattribute::NumberOf<Member>>;
    return {.name = name, .codec = &Codecs::integer, .member = rfattribute::memberOf<Member>};
}

// One bit of an RFFlags member, given as a number and written "name=1".
template <auto Member, typename Bit>
constexpr RFAttribute flag(std::u16string_view name, Bit bit) {
    using Codecs = rfattribute::NumberCodecs<std::underlying_type_t<Bit>>;
    return {.name = name, .codec = &Codecs::flag, .member = rfattribute::memberOf<Member>, .bit = uint64_t(bit)};
}

// One bit of an RFFlags member, given and written as yes or no.
template <auto Member, typename Bit>
constexpr RFAttribute yesNoFlag(std::u16string_view name, Bit bit) {
    using Codecs = rfattribute::NumberCodecs<std::underlying_type_t<Bit>>;
    return {.name = name, .codec = &Codecs::yesNoFlag, .member = rfattribute::memberOf<Member>, .bit = uint64_t(bit)};
}

template <auto Member>
constexpr RFAttribute yesNo(std::u16string_view name) {
    return {.name = name, .codec = &rfattribute::kYesNo, .member = rfattribute::memberOf<Member>};
}

// A bare word out of a list; the member is an integer or an enum. The first word of a value is the one written.
template <auto Member>
constexpr RFAttribute choice(std::u16string_view name, std::span<const RFKeyword> words) {
    using Codecs = rfattribute::NumberCodecs<rfattribute::NumberOf<Member>>;
    return {.name = name, .codec = &Codecs::choice, .member = rfattribute::memberOf<Member>, .words = words};
}

// The same for some bits of an RFFlags member: those that any of the words stands for.
template <auto Member>
constexpr RFAttribute choiceOfFlags(std::u16string_view name, std::span<const RFKeyword> words) {
    using Codecs = rfattribute::NumberCodecs<typename decltype(rfattribute::valueOf(Member))::Word>;
    uint32_t bits = 0;
    for (const RFKeyword& keyword : words)
        bits |= uint32_t(keyword.value);
    return {.name = name,
            .codec = &Codecs::choiceOfBits,
            .member = rfattribute::memberOf<Member>,
            .bit = bits,
            .words = words};
}

// An attribute with rules of its own. The codec's functions get the object that the section's rows belong to: cast it
// with rfattribute::ownerAs.
constexpr RFAttribute custom(std::u16string_view name, const RFAttributeCodec& codec) {
    return {.name = name, .codec = &codec, .member = [](void* owner) { return owner; }};
}

// The same for one member: the codec's functions get that.
template <auto Member>
constexpr RFAttribute custom(std::u16string_view name, const RFAttributeCodec& codec) {
    return {.name = name, .codec = &codec, .member = rfattribute::memberOf<Member>};
}

// Rows that work on the same part of an object: the object itself, or a group of settings inside it.
struct RFAttributeSection {
    std::span<const RFAttribute> rows;
    void* (*part)(RFObject&);
    std::u16string_view prefix = {}; // stands before every name of the rows
    // Where "attributes" lists the rows. 0: among the object's own names; above 0: behind those, in this order; below
    // 0: nowhere.
    int listPlace = 0;
    bool (*isWritten)(const RFObject&) = nullptr; // none: always
    bool ignoresParenthesis = false;              // a statement may have a stray "(" behind a name

    constexpr RFAttributeSection listedAt(int place) const {
        RFAttributeSection copy = *this;
        copy.listPlace = place;
        return copy;
    }
    constexpr RFAttributeSection notListed() const { return listedAt(-1); }
};

// Rows about members of the object's class and of the classes that it derives from.
template <typename Class = RFObject>
constexpr RFAttributeSection own(std::span<const RFAttribute> rows) {
    return {rows, [](RFObject& object) -> void* { return &object; }};
}

template <auto Member>
constexpr RFAttributeSection group(std::span<const RFAttribute> rows, std::u16string_view prefix = {}) {
    return {rows,
            [](RFObject& object) -> void* {
                using Class = decltype(rfattribute::classOf(Member));
                return &(static_cast<Class&>(object).*Member);
            },
            prefix, 1};
}

enum class RFOutcome { done, failed, notMine };

// All attributes of one class. Made once for the class, used for all its objects.
class RFAttributeTable {
public:
    explicit RFAttributeTable(std::vector<RFAttributeSection> sections);

    // Reads `name = value` pairs up to the first token that is no word. False on an unknown name, a bad value or a
    // required attribute that is missing.
    bool parse(RFCompileContext&, RFObject&) const;
    // Reads one pair when the next word names an attribute of this table; otherwise the word stays unread.
    RFOutcome parseOne(RFCompileContext&, RFObject&) const;

    RFOutcome describe(RFDescribeContext&, const RFObject&, std::u16string_view name) const;
    // Reads the value from the request, behind its "=".
    RFOutcome modify(RFModifyContext&, RFObject&, std::u16string_view name) const;
    void write(RFSyntaxWriter&, const RFObject&) const;

    // The names that "attributes" answers: the object's own in alphabetical order, then those of its groups.
    std::vector<std::u16string_view> listedNames() const;

    // All rows with their full names.
    void forEachAttribute(const std::function<void(std::u16string_view name, const RFAttribute&)>&) const;

    // The row of a name and where the object keeps its value. Nulls when there is no such attribute or value.
    std::pair<const RFAttribute*, void*> memberOf(RFObject&, std::u16string_view name) const;

    // Every expression that the object has, for recompiling, dependencies and images.
    void forEachProperty(RFObject&, const RFPropertyVisitor&) const;

private:
    struct Entry {
        const RFAttribute* attribute;
        const RFAttributeSection* section;
        std::u16string name;
        std::u16string writtenName;
        void* memberOf(RFObject& object) const { return attribute->member(section->part(object)); }
        const void* memberOf(const RFObject& object) const { return memberOf(const_cast<RFObject&>(object)); }
    };
    const Entry* find(std::u16string_view name) const;
    size_t slotOf(std::u16string_view name) const; // where the entry stands, or the free place where it would
    static bool parseValue(RFCompileContext&, const Entry&, RFObject&);

    std::vector<RFAttributeSection> m_sections;
    std::vector<Entry> m_entries;      // in the order written
    std::vector<const Entry*> m_slots; // by the hash of the name; a power of two of them
    std::vector<const Entry*> m_withProperties;
    size_t m_requiredCount = 0;
};
