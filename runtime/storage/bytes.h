// Numbers and texts as files hold them, lowest byte first, and a reader that never leaves its bytes.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

static_assert(std::endian::native == std::endian::little, "values are copied to and from files as they lie in memory");

template <typename Value>
void ShrAppend(std::string& bytes, const Value& value) {
    static_assert(std::is_trivially_copyable_v<Value>);
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
}

// Numbers and records as they lie in memory, strings of bytes as they are.
template <typename... Fields>
void ShrAppendAll([[maybe_unused]] std::string& bytes, const Fields&... fields) {
    [[maybe_unused]] const auto append = [&]<typename Field>(const Field& field) {
        if constexpr (std::is_convertible_v<Field, std::string_view>)
            bytes.append(field);
        else
            ShrAppend(bytes, field);
    };
    (append(fields), ...);
}

// For a length or a position that is only known later.
template <typename Value>
void ShrOverwrite(std::string& bytes, size_t offset, const Value& value) {
    std::memcpy(bytes.data() + offset, &value, sizeof(value));
}

inline std::string_view ShrBytesOf(std::u16string_view text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

// An odd last byte is left out.
inline std::u16string ShrTextOf(std::string_view bytes) {
    std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
    bytes.copy(reinterpret_cast<char*>(text.data()), text.size() * sizeof(char16_t));
    return text;
}

inline std::u16string ShrUpToZero(std::u16string text) {
    text.resize(std::min(text.find(u'\0'), text.size()));
    return text;
}

// A field of so many characters: the text is cut so that at least one zero follows.
inline void ShrAppendField(std::string& bytes, std::u16string_view text, size_t characters) {
    text = text.substr(0, characters - 1);
    bytes.append(ShrBytesOf(text)).append((characters - text.size()) * sizeof(char16_t), '\0');
}

template <typename Number>
Number ShrSwapped(Number number) {
    char* bytes = reinterpret_cast<char*>(&number);
    std::reverse(bytes, bytes + sizeof(number));
    return number;
}

// Bytes that are not in memory all at once.
class ShrByteSource {
public:
    virtual ~ShrByteSource() = default;
    // The rest of what it gave last and what follows that: `count` bytes or more, if it has them.
    virtual std::string_view extend(std::string_view rest, size_t count) = 0;
    virtual size_t unread() const = 0;
    virtual void skip(size_t count) = 0; // of the unread ones
};

// Reading beyond the end gives nothing and zeros, and from then on the reader is not sound.
class ShrByteReader {
public:
    explicit ShrByteReader(std::string_view bytes) : m_rest(bytes) {}
    // What is taken from a source is valid until the next reading.
    explicit ShrByteReader(ShrByteSource& source) : m_source(&source) {}

    bool isSound() const { return m_isSound; }
    size_t left() const { return m_rest.size() + (m_source ? m_source->unread() : 0); }

    std::string_view take(size_t count) {
        if (count > m_rest.size() && m_source)
            m_rest = m_source->extend(m_rest, count);
        if (count > m_rest.size()) {
            m_isSound = false;
            m_source = nullptr;
            m_rest = {};
            return {};
        }
        const std::string_view taken(m_rest.data(), count);
        m_rest.remove_prefix(count);
        return taken;
    }

    void skip(size_t count) {
        if (count <= m_rest.size() || count > left())
            return void(take(count));
        m_source->skip(count - m_rest.size());
        m_rest = {};
    }

    template <typename Value>
    Value read(bool isSwapped = false) {
        Value value{};
        if (const std::string_view bytes = take(sizeof(value)); !bytes.empty())
            std::memcpy(&value, bytes.data(), sizeof(value));
        return isSwapped ? ShrSwapped(value) : value;
    }

private:
    std::string_view m_rest;
    ShrByteSource* m_source = nullptr;
    bool m_isSound = true;
};
