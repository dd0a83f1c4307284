// The one typed value of the engine: items, expression results, arguments, binds and fetches are all made of it.
#pragma once

#include "runtime/value/datetime.h"
#include "runtime/value/decimal.h"

#include <cfloat>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

// Numbers as the column table, the definition image and hosts know them.
enum class RFValueType : uint8_t {
    none = 0,
    string = 1,
    number = 2,
    datetime = 3,
    date = 4,
    time = 5,
    timestamp = 6, // kept as text
    blob = 7,
    ink = 8,
    decimal = 10,
    real = 11,
    longInteger = 12,
    unsignedLong = 13,
    rowHeader = 17,
};

constexpr bool rfIsText(RFValueType t) {
    return t == RFValueType::string || t == RFValueType::timestamp;
}
constexpr bool rfIsDateTime(RFValueType t) {
    return t >= RFValueType::datetime && t <= RFValueType::time;
}
constexpr bool rfIsNumeric(RFValueType t) {
    return t == RFValueType::number || (t >= RFValueType::decimal && t <= RFValueType::unsignedLong);
}

// What evaluators use for a number that is null.
inline constexpr double kNullNumber = DBL_MAX;

// A value that lies somewhere else: cheap to copy, valid as long as its owner.
struct RFValueView {
    RFValueType type = RFValueType::none;
    bool null = true;
    union {
        double number;
        float real;
        int32_t longInteger;
        uint32_t unsignedLong;
        RFDateTime dateTime;
        RFDecimal decimal;
        std::u16string_view text;
    };

    RFValueView() : number(0) {}
    explicit RFValueView(RFValueType nullOfType) : type(nullOfType), number(0) {}
    static RFValueView ofNumber(double value);
    static RFValueView ofReal(float value);
    static RFValueView ofLong(int32_t value);
    static RFValueView ofUnsignedLong(uint32_t value);
    static RFValueView ofDateTime(RFDateTime value, RFValueType type = RFValueType::datetime);
    static RFValueView ofDecimal(const RFDecimal& value);
    static RFValueView ofText(std::u16string_view value, RFValueType type = RFValueType::string);

    bool isNull() const { return null; }

    // Any numeric type as a double (kNullNumber when null or no number) or as a decimal (null likewise).
    double asNumber() const;
    RFDecimal asDecimal() const;
    // Any type as text without a display format: "." as the point, ISO dates.
    std::u16string asText() const;
};

// A value that owns its text.
class RFValue {
public:
    RFValue() = default;
    RFValue(const RFValueView& view);
    RFValue(const RFValue& other) : RFValue(other.view()) {}
    RFValue(RFValue&& other) noexcept : m_held(std::exchange(other.m_held, {})) {}
    RFValue& operator=(RFValue other) noexcept {
        std::swap(m_held, other.m_held);
        return *this;
    }
    ~RFValue() {
        if (m_held.isLong())
            delete[] m_held.longText;
    }

    RFValueView view() const;
    operator RFValueView() const { return view(); }
    RFValueType type() const { return m_held.type; }
    bool isNull() const { return m_held.null; }

    // Reads the whole text as a value of the type, "." as the point unless told otherwise, and checks its range.
    // Nothing when the text is no such value. An empty text is no number and no date.
    static std::optional<RFValue> parse(std::u16string_view text, RFValueType type, char16_t decimalPoint = u'.');

    // The value in another type, as a column of that type stores it (a date put into a datetime gets midnight).
    // Nothing when the two do not fit together or the value is out of range.
    std::optional<RFValue> convertedTo(RFValueType type) const;

private:
    // There may be millions, so a short text lies where a number would. Only longer ones have memory of their own.
    struct Held {
        RFValueType type = RFValueType::none;
        bool null = true;
        uint32_t length = 0; // of a text
        union {
            RFDecimal bytes = {}; // of whatever is no text
            char16_t shortText[8];
            char16_t* longText;
        };
        bool isLong() const { return length > std::size(shortText); }
    };
    Held m_held;
};
static_assert(sizeof(RFValue) == sizeof(RFValueView));

// Orders two values of one type: nulls first, then by value. Texts compare in the user's order.
int rfCompareValues(const RFValueView& a, const RFValueView& b);
// Whether they are the same to the last character.
bool rfIsSameValue(const RFValueView& a, const RFValueView& b);
