// The fonts of a PDF document. Each goes into the file once, with no more than the glyphs that were drawn, and with the
// characters they stand for, so that text can be found and copied.
#pragma once

#include "platform/pdf/objects.h"

#include <QRawFont>

#include <map>
#include <memory>
#include <set>
#include <unordered_map>

struct hb_blob_t;
struct hb_face_t;

namespace cvpdf {

struct FreeBlob {
    void operator()(hb_blob_t* blob) const;
};

// One font file and what the document uses of it.
class Font {
public:
    Font(const QRawFont& font, std::string name);

    const std::string& name() const { return m_name; } // within the pages
    // False for old formats and for fonts whose maker forbids it: their letters are drawn as shapes.
    bool canBeEmbedded() const { return m_canBeEmbedded; }
    // The glyph is on a page, for a character if it stands for one.
    void use(quint32 glyph, char32_t character) {
        if (glyph >= m_used.size())
            m_used.resize(glyph + 1, kUnused);
        if (m_used[glyph] == kUnused || (m_used[glyph] == 0 && character != 0))
            m_used[glyph] = character;
    }
    // Letters were joined, so that nobody can say which glyph is which. They are found out when the font is written.
    void useShaped(std::u16string_view text) { m_shapedCharacters.insert(text.begin(), text.end()); }
    double advance(quint32 glyph); // of the em

    bool isBold() const;
    bool isItalic() const;

    void write(Objects& objects, int object, bool listsGlyphs);

private:
    static constexpr char32_t kUnused = 0xFFFFFFFF;

    void findJoinedForms();
    void findCharacters();
    std::unique_ptr<hb_blob_t, FreeBlob> part(std::string& glyphList) const;
    std::string descriptor(bool isCubic, int file, int glyphList) const;
    std::string characterMap() const;
    std::string widths();

    std::shared_ptr<hb_face_t> m_face;
    std::string m_name, m_fontName;
    QByteArray m_head;
    bool m_canBeEmbedded;
    std::vector<char32_t> m_used; // by glyph: its character, 0 when it is not known
    std::vector<float> m_advances;
    std::set<char16_t> m_shapedCharacters;
};

class Fonts {
public:
    // The same font file in another size is the same font.
    Font& of(const QRawFont& font);
    // Entries of the pages' resources.
    std::string write(Objects& objects, bool listsGlyphs);

private:
    struct Hash {
        std::size_t operator()(const QRawFont& font) const { return qHash(font, 0); }
    };
    std::unordered_map<QRawFont, Font*, Hash> m_byFont;
    std::map<QByteArray, std::unique_ptr<Font>> m_fonts; // by what tells font files apart
    QRawFont m_lastFont;
    Font* m_last = nullptr;
};

} // namespace cvpdf
