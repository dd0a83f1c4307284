/*
 * Gives the bytes under which values are stored and turns stored bytes back into views of values.
 * Writing hands out the value's own memory, while reading also takes swapped numbers, 8-bit texts
 * and old decimals, as the RFStoredForm given to the reader says. Its read sends texts to readText
 * and everything else to readFixed, and both answer with nothing for bytes that make no value,
 * which is not the same as a null.
 */
#include "rf/storage/stored_value.h"

#include "runtime/storage/bytes.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <cmath>

namespace {

// The result points into the value, so it must not outlive it.
template <typename Value>
std::string_view bytesOf(const Value& value) {
    return {reinterpret_cast<const char*>(&value), sizeof(value)};
}

std::optional<RFValueView> readDateTime(ShrByteReader& bytes, RFValueType type, bool isSwapped) {
    RFDateTime value = bytes.read<RFDateTime>();
    if (isSwapped) {
        value.microseconds = ShrSwapped(value.microseconds);
        value.yearSince1900 = ShrSwapped(value.yearSince1900);
    }
    // The stored month counts from 0, and checkedDate takes it from 1.
    if (value.hasDate() && !RFDateTime::checkedDate(value.year(), value.month + 1, value.day))
        return std::nullopt;
    if (value.hasTime() && !RFDateTime::checkedTime(value.hour, value.minute, value.second, value.microseconds))
        return std::nullopt;
    return RFValueView::ofDateTime(value, type);
}

// The digits are seven words of 16 bits.
std::optional<RFValueView> readDecimal(ShrByteReader& bytes, bool isSwapped) {
    RFDecimal value = bytes.read<RFDecimal>();
    for (size_t word = 0; isSwapped && word < 7; ++word)
        std::swap(value.bytes[2 * word], value.bytes[2 * word + 1]);
    // A null decimal passes without being well formed.
    return value.isNull() || value.isWellFormed() ? std::optional(RFValueView::ofDecimal(value)) : std::nullopt;
}

// An integer of 64 bits, then the number of its decimals in 16 bits.
std::optional<RFValueView> readOldDecimal(ShrByteReader& bytes, bool isSwapped) {
    constexpr size_t kMostPlaces = 18;
    const auto units = bytes.read<int64_t>(isSwapped);
    const size_t places = bytes.read<uint16_t>(isSwapped);
    if (places > kMostPlaces)
        return std::nullopt;
    // Zeros go in after the sign so that there is a digit before the point. With -5 and 2 places,
    // the text grows from -5 to -005 and then to -0.05.
    std::u16string text = ShrIntegerText(units);
    text.insert(units < 0 ? 1 : 0, places, u'0');
    if (places > 0)
        text.insert(text.size() - places, 1, u'.');
    return RFValueView::ofDecimal(RFDecimal::fromText(text));
}

// Not-a-number stands for a null of the given type.
template <typename Number>
RFValueView numberOrNull(Number number, RFValueView (*make)(Number), RFValueType type) {
    return std::isnan(number) ? RFValueView(type) : make(number);
}

std::optional<RFValueView> readFixed(ShrByteReader& bytes, RFValueType type, const RFStoredForm& form) {
    switch (type) {
    case RFValueType::number:
        return numberOrNull(bytes.read<double>(form.isSwapped), RFValueView::ofNumber, type);
    case RFValueType::real:
        return numberOrNull(bytes.read<float>(form.isSwapped), RFValueView::ofReal, type);
    case RFValueType::longInteger:
        return RFValueView::ofLong(bytes.read<int32_t>(form.isSwapped));
    case RFValueType::unsignedLong:
        return RFValueView::ofUnsignedLong(bytes.read<uint32_t>(form.isSwapped));
    case RFValueType::decimal:
        return form.hasOldDecimals ? readOldDecimal(bytes, form.isSwapped) : readDecimal(bytes, form.isSwapped);
    default:
        return rfIsDateTime(type) ? readDateTime(bytes, type, form.isSwapped) : std::nullopt;
    }
}

} // namespace

std::string_view rfStoredBytes(const RFValueView& value) {
    if (rfIsText(value.type))
        return ShrBytesOf(value.text);
    if (rfIsDateTime(value.type))
        return bytesOf(value.dateTime);
    if (value.type == RFValueType::decimal)
        return bytesOf(value.decimal);
    return value.type == RFValueType::number ? bytesOf(value.number) : bytesOf(value.longInteger);
}

std::optional<RFValueView> RFStoredValueReader::read(std::string_view bytes, RFValueType type) {
    if (rfIsText(type))
        return readText(bytes, type);
    ShrByteReader reader(bytes);
    const auto value = readFixed(reader, type, m_form);
    // The bytes must fit the type exactly: a number of 8 bytes is refused when given 4 or 12.
    return reader.isSound() && reader.left() == 0 ? value : std::nullopt;
}

std::optional<RFValueView> RFStoredValueReader::readText(std::string_view bytes, RFValueType type) {
    if (m_form.isAnsi) {
        m_text = ShrMultiByteToWide(bytes);
    } else if (bytes.size() % sizeof(char16_t) == 0) {
        m_text.resize(bytes.size() / sizeof(char16_t));
        bytes.copy(reinterpret_cast<char*>(m_text.data()), bytes.size());
    } else {
        return std::nullopt;
    }
    // A timestamp is filled up with zeros.
    const size_t end = type == RFValueType::timestamp ? m_text.find(u'\0') : m_text.size() - 1;
    // A text must end in its zero, so the three characters a, b and zero give ab. For no
    // characters at all, size minus 1 wraps round to a huge number, and a timestamp without a zero
    // gives npos; the first test catches both before m_text is indexed.
    if (end >= m_text.size() || m_text[end] != u'\0')
        return std::nullopt;
    return RFValueView::ofText(std::u16string_view(m_text).substr(0, end), type);
}
