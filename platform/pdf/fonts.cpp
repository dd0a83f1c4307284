/*
 * Collects the fonts that pages use and writes them into the document, cut down to the glyphs in
 * use. Fonts::of() maps a QRawFont to a Use, which pairs a Font with what has to be corrected when
 * drawing; several QRawFonts, such as two sizes of one typeface, can share a Font. Font::write()
 * then puts out one font file and, for each part of the codes, a font dictionary with its own
 * widths and maps. It must run when the pages are done, because a glyph that is coded later would
 * be missing from the file.
 */
#include "platform/pdf/fonts.h"

#include <hb-ot.h>
#include <hb-subset.h>

#include <QUuid>

#include <cmath>
#include <map>

namespace cvpdf {
namespace {
constexpr unsigned kBoldMark = 1, kItalicMark = 2; // of the style in a font's head
constexpr unsigned kNoEmbedding = 2;               // of its licence
constexpr qsizetype kLicenceOffset = 8;
constexpr qsizetype kBoxOffset = 36, kStyleOffset = 44; // in that head

// The function belongs to the type, so the owners below are made from a bare pointer and need no
// deleter passed along.
template <auto Destroy>
struct Free {
    template <typename T>
    void operator()(T* pointer) const {
        Destroy(pointer);
    }
};
using Blob = std::unique_ptr<hb_blob_t, FreeBlob>;
using Face = std::unique_ptr<hb_face_t, Free<hb_face_destroy>>;
using Sizes = std::unique_ptr<hb_font_t, Free<hb_font_destroy>>;
using Wanted = std::unique_ptr<hb_subset_input_t, Free<hb_subset_input_destroy>>;

// A font's tables live as long as its face: while it cuts a font down, harfbuzz reads tables that it has given back.
struct FaceSource {
    QRawFont font;
    std::map<hb_tag_t, QByteArray> tables;
};

std::shared_ptr<hb_face_t> openFace(const QRawFont& font) {
    const auto readTable = [](hb_face_t*, hb_tag_t tag, void* data) -> hb_blob_t* {
        auto& source = *static_cast<FaceSource*>(data);
        // The blob merely points at the bytes of the cached table and has no destroy function. A
        // std::map does not move its entries when others are added, so those bytes stay in place.
        // Missing tables are cached too, as empty ones.
        auto table = source.tables.find(tag);
        if (table == source.tables.end()) {
            // hb_tag_to_string() writes four characters without a terminator; the fifth byte
            // supplies it.
            char name[5] = {};
            hb_tag_to_string(tag, name);
            table = source.tables.emplace(tag, source.font.fontTable(name)).first;
        }
        return hb_blob_create(table->second.constData(), unsigned(table->second.size()), HB_MEMORY_MODE_READONLY,
                              nullptr, nullptr);
    };
    // The face owns the source and deletes it when its last reference goes, not merely when the
    // shared pointer does.
    hb_face_t* face = hb_face_create_for_tables(readTable, new FaceSource{font, {}},
                                                [](void* data) { delete static_cast<FaceSource*>(data); });
    return {face, hb_face_destroy};
}

std::string_view contentOf(const Blob& blob) {
    unsigned length = 0;
    const char* data = hb_blob_get_data(blob.get(), &length);
    return {data, length};
}

// Reads a signed number with the high byte first: FF 38 is -200. A place beyond the end, or a
// missing table, reads as 0.
int wordAt(const QByteArray& table, qsizetype offset) {
    if (offset + 1 >= table.size())
        return 0;
    return qint16(static_cast<unsigned char>(table[offset]) << 8 | static_cast<unsigned char>(table[offset + 1]));
}

// Names of fonts allow only letters, digits and hyphens here.
std::string plainName(hb_face_t* face) {
    char name[64] = {};
    // Goes in as the size of the buffer and comes back as the length of the name, which is 0 when
    // there is none. Longer names are cut.
    unsigned length = sizeof name;
    hb_ot_name_get_utf8(face, HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &length, name);
    std::string plain(name, length);
    std::erase_if(plain, [](char c) { return c != '-' && (c < 0 || !QChar::isLetterOrNumber(char32_t(c))); });
    return plain.empty() ? "Font" : plain;
}

bool hasTable(hb_face_t* face, const char* name) {
    // For a table that the font lacks harfbuzz returns an empty blob.
    return !contentOf(Blob(hb_face_reference_table(face, hb_tag_from_string(name, -1)))).empty();
}

bool hasColorGlyphs(hb_face_t* face) {
    return hasTable(face, "CBLC") || hasTable(face, "sbix") || hasTable(face, "COLR");
}

// Six letters mark a font of which only a part is there.
std::string subsetMark() {
    std::string mark;
    // Each letter is a digit to the base 26. Six of them have about 309 million values, fewer than
    // the 32 bits of the number, so none of the letters is stuck at A.
    for (quint32 number = QUuid::createUuid().data1; mark.size() < 6; number /= 26)
        mark += char('A' + number % 26);
    return mark + '+';
}

double stretchOf(const QRawFont& font, Font& file) {
    constexpr double kNoticed = 0.03; // advances are rounded
    // Compares the width of glyph 0 in the file with the width Qt gives it. With 0.5 em at 20
    // pixels 10 are designed: 9 shown gives a stretch of 0.9, while 10.2 is within the rounding
    // and gives 1. Widths below one pixel are too coarse to judge, and the test also keeps zero
    // out of the division.
    const double designed = file.advance(0) * font.pixelSize();
    const double shown = font.advancesForGlyphIndexes({0}, QRawFont::UseDesignMetrics).value(0).x();
    return designed >= 1 && shown > 0 && std::abs(shown / designed - 1) > kNoticed ? shown / designed : 1;
}

// Two bytes for every code.
std::string glyphsByCode(const Codes::Part& part) {
    // The table reaches up to the highest code, and unused codes stay at glyph 0. Code 65 for
    // glyph 0x0123 puts 01 at byte 130 and 23 at byte 131. The part must not be empty;
    // Codes::find() sees to that by entering a code in the part it adds.
    std::string glyphs(2 * (std::size_t(part.rbegin()->first) + 1), '\0');
    for (const auto& [code, shown] : part) {
        glyphs[2 * std::size_t(code)] = char(shown.glyph >> 8);
        glyphs[2 * std::size_t(code) + 1] = char(shown.glyph & 255);
    }
    return glyphs;
}

// One bit for every code; the first one is the box, which every font has.
std::string listOfCodes(const Codes::Part& part) {
    std::string list(std::size_t(part.rbegin()->first) / 8 + 1, '\0');
    list[0] = char(128);
    // Bits count from the highest: code 65 is in byte 8, where it sets 64.
    for (const auto& [code, shown] : part)
        list[code / 8] = char(list[code / 8] | 128 >> code % 8);
    return list;
}
} // namespace

void FreeBlob::operator()(hb_blob_t* blob) const {
    hb_blob_destroy(blob);
}

// Later members are worked out from m_face, m_head and m_hasColors, so the class must declare
// these first. A font without an OS/2 table reads as licence 0, which does not forbid embedding.
Font::Font(const QRawFont& font, std::string name)
    : m_face(openFace(font)), m_name(std::move(name)), m_fontName(subsetMark() + plainName(m_face.get())),
      m_head(font.fontTable("head")), m_hasColors(hasColorGlyphs(m_face.get())),
      m_canBeEmbedded(!m_head.isEmpty() && !m_hasColors && !hasTable(m_face.get(), "CFF2") &&
                      (wordAt(font.fontTable("OS/2"), kLicenceOffset) & kNoEmbedding) == 0),
      m_isBold(wordAt(m_head, kStyleOffset) & kBoldMark), m_isItalic(wordAt(m_head, kStyleOffset) & kItalicMark),
      m_isCubic(hasTable(m_face.get(), "CFF ")) {}

// Part 0 of F3 is F3 itself, part 1 is F3.1.
std::string Font::name(int part) const {
    return part == 0 ? m_name : m_name + "." + std::to_string(part);
}

double Font::readAdvance(quint32 glyph) {
    if (glyph >= m_advances.size())
        m_advances.resize(glyph + 1, -1);
    // A new harfbuzz font is scaled to the units of its face, so the division yields ems: 1024 of
    // 2048 units is 0.5.
    const Sizes sizes(hb_font_create(m_face.get()));
    return m_advances[glyph] =
               float(hb_font_get_glyph_h_advance(sizes.get(), glyph)) / float(hb_face_get_upem(m_face.get()));
}

// Consecutive codes share one list. Codes 65, 66 and 128 with widths of 500, 600 and 700 give [65
// [500 600] 128 [700]].
std::string Font::widths(const Codes::Part& part) {
    std::string text = "[";
    int next = -1;
    for (const auto& [code, shown] : part) {
        text += next == code ? " " : (next >= 0 ? "] " : "") + std::to_string(code) + " [";
        appendNumber(text, advance(shown.glyph) * 1000);
        next = code + 1;
    }
    return text + "]]";
}

// The font file with the used glyphs alone; they keep their numbers.
Blob Font::subset() const {
    const Wanted wanted(hb_subset_input_create_or_fail());
    // The maps and widths name glyphs by their old numbers, so the cut must not renumber them. The
    // second flag keeps the outline of glyph 0, the box for missing characters.
    hb_subset_input_set_flags(wanted.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    for (const char* table : {"GSUB", "GPOS", "GDEF", "cmap", "name", "OS/2", "post"}) // readers need none of these
        hb_set_add(hb_subset_input_set(wanted.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), hb_tag_from_string(table, -1));
    // The glyphs of all parts go into one set, as the parts share the file.
    for (const Codes::Part& part : m_codes.parts()) {
        for (const auto& [code, shown] : part)
            hb_set_add(hb_subset_input_glyph_set(wanted.get()), shown.glyph);
    }
    const Face used(hb_subset_or_fail(m_face.get(), wanted.get()));
    // The blob holds its own reference to the bytes, so it stays valid when the face goes at the
    // end of this method.
    return Blob(hb_face_reference_blob(used ? used.get() : m_face.get()));
}

int Font::writeFile(Objects& objects) const {
    const Blob whole = subset();
    // Length1 is the size of the font file itself, whatever the stream does to store it.
    if (!m_isCubic)
        return objects.addStream("/Length1 " + std::to_string(contentOf(whole).size()), contentOf(whole));
    // Of fonts with cubic outlines that table alone is embedded.
    const Face written(hb_face_create(whole.get(), 0));
    const Blob outlines(hb_face_reference_table(written.get(), HB_TAG('C', 'F', 'F', ' ')));
    return objects.addStream("/Subtype /CIDFontType0C", contentOf(outlines));
}

std::string Font::descriptor(int file, int codeList) const {
    // PDF measures in thousandths of an em: with 2048 units this is 2.048, and a height of 1024
    // becomes 500.
    const double em = hb_face_get_upem(m_face.get()) / 1000.0;
    const Sizes sizes(hb_font_create(m_face.get()));
    hb_font_extents_t extents{};
    hb_font_get_h_extents(sizes.get(), &extents);
    std::string text = "<< /Type /FontDescriptor /FontName /" + m_fontName + " /Flags 4 /FontBBox [";
    for (int side = 0; side < 4; ++side) {
        // The four sides are 16-bit numbers in a row, at offsets 36, 38, 40 and 42 of the head.
        appendNumber(text, wordAt(m_head, kBoxOffset + 2 * side) / em);
        text += ' ';
    }
    // Angle and stem follow from the style and are not measured. Below, the ascender also serves
    // as the height of capitals.
    text += std::string("] /ItalicAngle ") + (isItalic() ? "-12" : "0") + " /StemV " + (isBold() ? "140" : "80");
    const std::pair<const char*, int> heights[] = {
        {" /Ascent ", extents.ascender}, {" /Descent ", extents.descender}, {" /CapHeight ", extents.ascender}};
    for (const auto& [name, height] : heights) {
        text += name;
        appendNumber(text, height / em);
    }
    text += (m_isCubic ? " /FontFile3 " : " /FontFile2 ") + reference(file);
    // 0 means no list, as no object of a PDF can be referred to by that number.
    return text + (codeList ? " /CIDSet " + reference(codeList) : "") + " >>";
}

std::string Font::write(Objects& objects, bool listsGlyphs) {
    std::string entries;
    // Without codes there is no part either, so nothing is written and the entries stay empty.
    const int file = m_codes.parts().empty() ? 0 : writeFile(objects);
    for (std::size_t number = 0; number < m_codes.parts().size(); ++number) {
        const Codes::Part& part = m_codes.parts()[number];
        const int description =
            objects.add(descriptor(file, listsGlyphs ? objects.addStream("", listOfCodes(part)) : 0));
        // A TrueType font needs the table from codes to glyphs. With cubic outlines there is no
        // such entry, and the code has to be the glyph's number already.
        const std::string kind =
            m_isCubic ? "/CIDFontType0"
                      : "/CIDFontType2 /CIDToGIDMap " + reference(objects.addStream("", glyphsByCode(part)));
        const int descendant =
            objects.add("<< /Type /Font /Subtype " + kind + " /BaseFont /" + m_fontName + " /CIDSystemInfo " +
                        kOwnCodes + " /FontDescriptor " + reference(description) + " /W " + widths(part) + " >>");
        // The descendant font holds shapes and widths; the Type0 font around it adds how the bytes
        // in a string are split into codes and which characters they show.
        const std::string maps = m_codes.write(objects, part);
        entries += " /" + name(int(number)) + " " +
                   reference(objects.add("<< /Type /Font /Subtype /Type0 /BaseFont /" + m_fontName +
                                         " /DescendantFonts [" + reference(descendant) + "]" + maps + " >>"));
    }
    return entries;
}

const Fonts::Use& Fonts::of(const QRawFont& font) {
    // Repeated calls with the same font skip both lookups. m_last points into m_byFont, so that
    // container must not move its values when it grows.
    if (m_last && font == m_lastFont)
        return *m_last;
    Use& use = m_byFont[font];
    // A null font marks an entry that the line above has just made.
    if (!use.font) {
        // The head holds a checksum over the whole file; variants of a collection differ in the number of glyphs.
        std::unique_ptr<Font>& same = m_fonts[font.fontTable("head") + font.fontTable("maxp")];
        // The new key is in the map by now, so the first font is F1.
        if (!same)
            same = std::make_unique<Font>(font, "F" + std::to_string(m_fonts.size()));
        // The stretch is measured for fonts that can be embedded and is 1 for others. The last two
        // values say that bold or italic is asked for but the file does not have it.
        use = {same.get(), same->canBeEmbedded() ? stretchOf(font, *same) : 1,
               font.weight() >= QFont::DemiBold && !same->isBold(),
               font.style() != QFont::StyleNormal && !same->isItalic()};
    }
    m_lastFont = font;
    m_last = &use;
    return use;
}

std::string Fonts::write(Objects& objects, bool listsGlyphs) {
    std::string entries = "/Font <<";
    // A font that was looked up but got no codes adds nothing here.
    for (const auto& [key, font] : m_fonts)
        entries += font->write(objects, listsGlyphs);
    return entries + " >>";
}

} // namespace cvpdf
