/*
 * Moves typed values between views of data that lies elsewhere, values that own their text, and
 * plain texts or numbers. The factories of a view settle whether it is null, and later steps check
 * that flag before they read the union member that the type names. RFValue copies a view into its
 * own storage and hands out views of it again. Parsing and converting share two helpers that check
 * ranges and date parts and give nothing on failure.
 */
#include "runtime/value/value.h"

#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

template <typename T>
int order(const T& a, const T& b) {
    return a < b ? -1 : b < a;
}

// Nothing when the type would have to change the number. What a calculation leaves behind is no fraction: 0.29 * 100 is
// 28.999999999999996.
template <typename Integer>
std::optional<Integer> toInteger(double number) {
    const double whole = std::round(number);
    // The tolerance grows with the number: for 28.999999999999996 it is about 2.6e-14, and 29 is
    // only 3.6e-15 away. For 0 it is nothing, so 1e-20 is no integer. NaN and infinity fail the
    // comparison.
    const bool isWhole = std::abs(number - whole) <= 4 * std::numeric_limits<double>::epsilon() * std::abs(whole);
    // The range is checked before the cast, which is undefined for values outside it.
    if (!isWhole || whole < double(std::numeric_limits<Integer>::min()) ||
        whole > double(std::numeric_limits<Integer>::max()))
        return std::nullopt;
    return Integer(whole);
}

std::optional<RFValue> numberAs(double number, RFValueType type) {
    switch (type) {
    case RFValueType::number:
        return RFValueView::ofNumber(number);
    case RFValueType::decimal: {
        RFDecimal decimal = RFDecimal::fromDouble(number);
        return decimal.isNull() ? std::nullopt : std::optional<RFValue>(RFValueView::ofDecimal(decimal));
    }
    case RFValueType::real:
        // Larger doubles have no float to become, so they are turned away before the cast.
        if (std::fabs(number) > FLT_MAX)
            return std::nullopt;
        return RFValueView::ofReal(float(number));
    case RFValueType::longInteger:
        if (auto integer = toInteger<int32_t>(number))
            return RFValueView::ofLong(*integer);
        return std::nullopt;
    case RFValueType::unsignedLong:
        if (auto integer = toInteger<uint32_t>(number))
            return RFValueView::ofUnsignedLong(*integer);
        return std::nullopt;
    default:
        return std::nullopt;
    }
}

std::optional<RFValue> dateTimeAs(const RFDateTime& value, RFValueType type) {
    // A time needs the time part, the other types the date part: a time alone becomes neither a
    // date nor a datetime.
    bool hasWhatCounts = type == RFValueType::time ? value.hasTime() : value.hasDate();
    if (!hasWhatCounts)
        return std::nullopt;
    switch (type) {
    case RFValueType::date:
        return RFValueView::ofDateTime(value.dateOnly(), type);
    case RFValueType::time:
        return RFValueView::ofDateTime(value.timeOnly(), type);
    case RFValueType::datetime:
        return RFValueView::ofDateTime(value.withMidnight(), type);
    default:
        return std::nullopt;
    }
}

} // namespace

RFValueView RFValueView::ofNumber(double value) {
    RFValueView view(RFValueType::number);
    // Infinity and NaN become null here, so callers may pass on whatever a calculation gave. The
    // raw value is stored all the same, so null has to be checked before number is read.
    view.null = value == kNullNumber || !std::isfinite(value);
    view.number = value;
    return view;
}

RFValueView RFValueView::ofReal(float value) {
    RFValueView view(RFValueType::real);
    view.null = !std::isfinite(value);
    view.real = value;
    return view;
}

RFValueView RFValueView::ofLong(int32_t value) {
    RFValueView view(RFValueType::longInteger);
    view.null = false;
    view.longInteger = value;
    return view;
}

RFValueView RFValueView::ofUnsignedLong(uint32_t value) {
    RFValueView view(RFValueType::unsignedLong);
    view.null = false;
    view.unsignedLong = value;
    return view;
}

RFValueView RFValueView::ofDateTime(RFDateTime value, RFValueType type) {
    RFValueView view(type);
    view.null = type == RFValueType::time ? !value.hasTime() : !value.hasDate();
    view.dateTime = value;
    return view;
}

RFValueView RFValueView::ofDecimal(const RFDecimal& value) {
    RFValueView view(RFValueType::decimal);
    view.null = value.isNull();
    view.decimal = value;
    return view;
}

RFValueView RFValueView::ofText(std::u16string_view value, RFValueType type) {
    RFValueView view(type);
    // An empty text is not null. The view only points to the characters, so their owner must
    // outlive it.
    view.null = false;
    view.text = value;
    return view;
}

double RFValueView::asNumber() const {
    if (null)
        return kNullNumber;
    switch (type) {
    case RFValueType::number:
        return number;
    case RFValueType::real:
        // Widened by the digits it shows, so that a real of 9.2 gives 9.2 as a double too.
        return rfWiden(real);
    case RFValueType::longInteger:
        return longInteger;
    case RFValueType::unsignedLong:
        return unsignedLong;
    case RFValueType::decimal:
        return decimal.toDouble();
    default:
        return kNullNumber;
    }
}

RFDecimal RFValueView::asDecimal() const {
    if (null || !rfIsNumeric(type))
        return RFDecimal::null();
    switch (type) {
    case RFValueType::decimal:
        return decimal;
    case RFValueType::longInteger:
        return RFDecimal::fromInteger(longInteger);
    case RFValueType::unsignedLong:
        return RFDecimal::fromUnsigned(unsignedLong);
    // Goes through its text, since its exact binary value would bring in digits that the real does
    // not show.
    case RFValueType::real:
        return RFDecimal::fromText(rfNumberText(real));
    default:
        return RFDecimal::fromDouble(number);
    }
}

std::u16string RFValueView::asText() const {
    if (null)
        return {};
    switch (type) {
    case RFValueType::number:
        return rfNumberText(number);
    case RFValueType::real:
        return rfNumberText(real);
    case RFValueType::longInteger:
        return ShrIntegerText(longInteger);
    case RFValueType::unsignedLong:
        return ShrIntegerText(unsignedLong);
    case RFValueType::decimal:
        return decimal.toText();
    case RFValueType::datetime:
    case RFValueType::date:
    case RFValueType::time:
        return rfDateTimeText(dateTime);
    case RFValueType::string:
    case RFValueType::timestamp:
        return std::u16string(text);
    default:
        return {};
    }
}

RFValue::RFValue(const RFValueView& view) {
    m_held.type = view.type;
    m_held.null = view.null;
    if (!rfIsText(view.type) || view.null) {
        // Copies the bytes of whichever member is set, so anything that is no text has to fit into
        // an RFDecimal. A null text comes here too and keeps length 0, so no memory is allocated
        // or freed for it.
        m_held.bytes = view.decimal;
        return;
    }
    // Has to be set before isLong is asked, which goes by the length: up to 8 UTF-16 units lie
    // inside the value, 9 or more in an array that the destructor frees.
    m_held.length = uint32_t(view.text.size());
    if (m_held.isLong())
        m_held.longText = new char16_t[m_held.length];
    std::copy_n(view.text.data(), m_held.length, m_held.isLong() ? m_held.longText : m_held.shortText);
}

// The view of a short text points into this object itself, so it ends when the value is moved,
// assigned or destroyed.
RFValueView RFValue::view() const {
    RFValueView view(m_held.type);
    view.null = m_held.null;
    if (!rfIsText(view.type) || view.null)
        view.decimal = m_held.bytes;
    else
        view.text = {m_held.isLong() ? m_held.longText : m_held.shortText, m_held.length};
    return view;
}

std::optional<RFValue> RFValue::parse(std::u16string_view text, RFValueType type, char16_t decimalPoint) {
    if (rfIsText(type))
        return RFValueView::ofText(text, type);
    if (rfIsDateTime(type)) {
        auto value = rfReadDateTime(text);
        return value ? dateTimeAs(*value, type) : std::nullopt;
    }
    if (!rfIsNumeric(type))
        return std::nullopt;
    // Read straight from the text, because a double holds only 15 to 17 digits and would lose the
    // rest.
    if (type == RFValueType::decimal) {
        RFDecimal decimal = RFDecimal::fromText(text, decimalPoint);
        return decimal.isNull() ? std::nullopt : std::optional<RFValue>(RFValueView::ofDecimal(decimal));
    }
    auto number = rfReadNumber(text, decimalPoint);
    return number ? numberAs(*number, type) : std::nullopt;
}

std::optional<RFValue> RFValue::convertedTo(RFValueType type) const {
    const RFValueView value = view();
    bool areRelated = (rfIsText(type) && rfIsText(value.type)) || (rfIsNumeric(type) && rfIsNumeric(value.type)) ||
                      (rfIsDateTime(type) && rfIsDateTime(value.type));
    if (type == value.type)
        return *this;
    // Texts are not read as numbers or dates here, nor made from them: parse and asText do that.
    // This holds for nulls as well.
    if (!areRelated)
        return std::nullopt;
    // Has to precede the conversions: asDecimal gives a null decimal for a null, which would come
    // out as nothing instead of a null of the new type.
    if (isNull())
        return RFValueView(type);
    if (rfIsText(type))
        return RFValueView::ofText(value.text, type);
    if (rfIsDateTime(type))
        return dateTimeAs(value.dateTime, type);
    if (type == RFValueType::decimal) {
        RFDecimal decimal = value.asDecimal();
        return decimal.isNull() ? std::nullopt : std::optional<RFValue>(RFValueView::ofDecimal(decimal));
    }
    // Both integer types fit a double exactly, and numberAs checks the range: a long of -1 gives
    // nothing as an unsigned long.
    return numberAs(value.asNumber(), type);
}

int rfCompareValues(const RFValueView& a, const RFValueView& b) {
    if (a.null || b.null)
        return int(b.null) - int(a.null);
    // Only the type of a is looked at, and the same union member is read from b, so both must have
    // one type.
    switch (a.type) {
    case RFValueType::number:
        return order(a.number, b.number);
    case RFValueType::real:
        return order(a.real, b.real);
    case RFValueType::longInteger:
        return order(a.longInteger, b.longInteger);
    case RFValueType::unsignedLong:
        return order(a.unsignedLong, b.unsignedLong);
    case RFValueType::decimal:
        return RFDecimal::compare(a.decimal, b.decimal);
    case RFValueType::date:
        return RFDateTime::compareDates(a.dateTime, b.dateTime);
    case RFValueType::time:
        return RFDateTime::compareTimes(a.dateTime, b.dateTime);
    case RFValueType::datetime: {
        int byDate = RFDateTime::compareDates(a.dateTime, b.dateTime);
        return byDate != 0 ? byDate : RFDateTime::compareTimes(a.dateTime, b.dateTime);
    }
    case RFValueType::string:
    case RFValueType::timestamp:
        return ShrCompareLocale(a.text, b.text);
    default:
        return 0;
    }
}

bool rfIsSameValue(const RFValueView& a, const RFValueView& b) {
    if (a.isNull() || b.isNull())
        return a.isNull() && b.isNull();
    // Texts are compared unit by unit, since the user's order may treat different spellings as
    // equal.
    return rfIsText(a.type) ? a.text == b.text : rfCompareValues(a, b) == 0;
}
