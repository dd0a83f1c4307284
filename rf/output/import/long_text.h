// A text that is read from its beginning to its end. A file is decoded piece by piece on the way, for it may be long.
#pragma once

#include "runtime/text/code_page.h"

#include <algorithm>
#include <utility>

class RFLongText {
public:
    RFLongText() = default;
    explicit RFLongText(std::u16string text) : m_text(std::move(text)) {}
    explicit RFLongText(ShrTextPieces file) : m_file(std::move(file)) {}

    // Whether so many characters are left. To find out, the text may be read on, which ends the views of it.
    bool has(size_t count) { return m_text.size() - m_taken >= count || readOn(count); }
    const ShrBrokenLetters& brokenLetters() const { return m_file.brokenLetters(); }
    // Of what is left; asked for with `has`.
    char16_t operator[](size_t index) const { return m_text[m_taken + index]; }
    std::u16string_view first(size_t count) const { return std::u16string_view(m_text).substr(m_taken, count); }
    std::u16string_view beginning() { return has(kBeginning), first(kBeginning); }

    // The place of the first character from `at` on for which `ends` is true, or else the end of the text.
    template <typename Ends>
    size_t findEnd(size_t at, Ends ends) {
        while (has(at + 1)) {
            const std::u16string_view left = std::u16string_view(m_text).substr(m_taken);
            constexpr size_t kAtOnce = 16; // which a processor compares together
            for (bool isNear = false; at + kAtOnce <= left.size(); at += kAtOnce) {
                for (size_t i = 0; i < kAtOnce; ++i)
                    isNear |= ends(left[at + i]);
                if (isNear)
                    break;
            }
            at = size_t(std::find_if(left.begin() + at, left.end(), ends) - left.begin());
            if (at < left.size())
                break;
        }
        return at;
    }

    bool isAt(char16_t c) { return has(1) && (*this)[0] == c; }
    bool isAtLineEnd() { return !has(1) || isLineEnd((*this)[0]); }
    static bool isLineEnd(char16_t c) { return c <= u'\r' && (c == u'\r' || c == u'\n'); }

    std::u16string_view take(size_t count) {
        const std::u16string_view taken = first(count);
        m_taken += taken.size();
        return taken;
    }
    bool accept(char16_t c) { return isAt(c) && !take(1).empty(); }

private:
    static constexpr size_t kBeginning = 1 << 16, kPiece = 1 << 13;

    bool readOn(size_t count) {
        while (m_text.size() - m_taken < count) {
            if (!m_file.readOn(m_text, std::max(kPiece, m_text.size() - m_taken)))
                return false;
            m_text.erase(0, std::exchange(m_taken, 0));
        }
        return true;
    }

    ShrTextPieces m_file;
    std::u16string m_text;
    size_t m_taken = 0;
};
