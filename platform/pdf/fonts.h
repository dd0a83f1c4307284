// The fonts of a PDF document. Each goes into the file once, with no more than the glyphs that were drawn, and with the
// characters they stand for, so that text can be found and copied.
#pragma once

#include "platform/pdf/codes.h"
#include "platform/pdf/objects.h"

#include <QRawFont>

#include <map>
#include <memory>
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

    std::string name(int part) const; // within the pages, for a part of the codes
    // False for old formats and for fonts whose maker forbids it: their letters are drawn as shapes.
    bool canBeEmbedded() const { return m_canBeEmbedded; }
    bool hasColors() const { return m_hasColors; } // its glyphs are drawn as pictures
    double advance(quint32 glyph) {                // of the em
        return glyph < m_advances.size() && m_advances[glyph] >= 0 ? m_advances[glyph] : readAdvance(glyph);
    }

    Code codeOf(quint32 glyph, std::u16string_view meaning) { return m_codes.of(glyph, meaning); }

    bool isBold() const { return m_isBold; }
    bool isItalic() const { return m_isItalic; }

    // Gives entries of the pages' resources; none when nothing was shown.
    std::string write(Objects& objects, bool listsGlyphs);

private:
    double readAdvance(quint32 glyph);
    std::unique_ptr<hb_blob_t, FreeBlob> subset() const;
    int writeFile(Objects& objects) const;
    std::string descriptor(int file, int codeList) const;
    std::string widths(const Codes::Part& part);

    std::shared_ptr<hb_face_t> m_face;
    std::string m_name, m_fontName;
    QByteArray m_head;
    bool m_hasColors, m_canBeEmbedded, m_isBold, m_isItalic, m_isCubic;
    Codes m_codes{m_isCubic};
    std::vector<float> m_advances;
};

class Fonts {
public:
    // The same font file in another size is the same font.
    struct Use {
        Font* font = nullptr;
        double stretch = 1;                           // Qt widens a narrow face that stands in for a normal one
        bool isEmboldened = false, isSlanted = false; // bold and italic though the file is not
    };
    const Use& of(const QRawFont& font);
    // Entries of the pages' resources.
    std::string write(Objects& objects, bool listsGlyphs);

private:
    struct Hash {
        std::size_t operator()(const QRawFont& font) const { return qHash(font, 0); }
    };
    std::unordered_map<QRawFont, Use, Hash> m_byFont;
    std::map<QByteArray, std::unique_ptr<Font>> m_fonts; // by what tells font files apart
    QRawFont m_lastFont;
    const Use* m_last = nullptr;
};

} // namespace cvpdf
