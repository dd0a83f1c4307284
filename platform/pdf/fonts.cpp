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
constexpr qsizetype kBoxOffset = 36, kStyleOffset = 44; // there
constexpr std::size_t kCharactersPerList = 100;         // in a character map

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
using Buffer = std::unique_ptr<hb_buffer_t, Free<hb_buffer_destroy>>;
using Characters = std::unique_ptr<hb_set_t, Free<hb_set_destroy>>;
using Wanted = std::unique_ptr<hb_subset_input_t, Free<hb_subset_input_destroy>>;
using Plan = std::unique_ptr<hb_subset_plan_t, Free<hb_subset_plan_destroy>>;

// A font's tables live as long as its face: while it cuts a font down, harfbuzz reads tables that it has given back.
struct FaceSource {
    QRawFont font;
    std::map<hb_tag_t, QByteArray> tables;
};

std::shared_ptr<hb_face_t> openFace(const QRawFont& font) {
    const auto readTable = [](hb_face_t*, hb_tag_t tag, void* data) -> hb_blob_t* {
        auto& source = *static_cast<FaceSource*>(data);
        auto table = source.tables.find(tag);
        if (table == source.tables.end()) {
            char name[5] = {};
            hb_tag_to_string(tag, name);
            table = source.tables.emplace(tag, source.font.fontTable(name)).first;
        }
        return hb_blob_create(table->second.constData(), unsigned(table->second.size()), HB_MEMORY_MODE_READONLY,
                              nullptr, nullptr);
    };
    hb_face_t* face = hb_face_create_for_tables(readTable, new FaceSource{font, {}},
                                                [](void* data) { delete static_cast<FaceSource*>(data); });
    return {face, hb_face_destroy};
}

std::string_view contentOf(const Blob& blob) {
    unsigned length = 0;
    const char* data = hb_blob_get_data(blob.get(), &length);
    return {data, length};
}

int wordAt(const QByteArray& table, qsizetype offset) {
    if (offset + 1 >= table.size())
        return 0;
    return qint16(static_cast<unsigned char>(table[offset]) << 8 | static_cast<unsigned char>(table[offset + 1]));
}

// Names of fonts allow only letters and digits here.
std::string plainName(const QRawFont& font) {
    std::string name;
    for (QChar c : font.familyName() + font.styleName()) {
        if (c.unicode() < 128 && c.isLetterOrNumber())
            name += char(c.unicode());
    }
    return name;
}

// Six letters mark a font of which only a part is there.
std::string subsetMark() {
    std::string mark;
    for (quint32 number = QUuid::createUuid().data1; mark.size() < 6; number /= 26)
        mark += char('A' + number % 26);
    return mark + '+';
}

std::string utf16Hex(char32_t character) {
    QString text = QString::fromUcs4(&character, 1);
    if (character >= U'\uFB50' && character < U'\uFF00') // forms of letters stand for the letters
        text = text.normalized(QString::NormalizationForm_KC);
    std::string bytes;
    for (QChar c : text) {
        bytes += char(c.unicode() >> 8);
        bytes += char(c.unicode() & 255);
    }
    return hexadecimal(bytes);
}

std::string glyphHex(std::size_t glyph) {
    const char bytes[] = {char(glyph >> 8), char(glyph & 255)};
    return hexadecimal({bytes, 2});
}
} // namespace

void FreeBlob::operator()(hb_blob_t* blob) const {
    hb_blob_destroy(blob);
}

Font::Font(const QRawFont& font, std::string name)
    : m_face(openFace(font)), m_name(std::move(name)), m_fontName(subsetMark() + plainName(font)),
      m_head(font.fontTable("head")),
      m_canBeEmbedded(!m_head.isEmpty() && (wordAt(font.fontTable("OS/2"), kLicenceOffset) & kNoEmbedding) == 0) {}

bool Font::isBold() const {
    return (wordAt(m_head, kStyleOffset) & kBoldMark) != 0;
}
bool Font::isItalic() const {
    return (wordAt(m_head, kStyleOffset) & kItalicMark) != 0;
}

double Font::advance(quint32 glyph) {
    if (glyph >= m_advances.size())
        m_advances.resize(glyph + 1, -1);
    if (m_advances[glyph] < 0) {
        const Sizes sizes(hb_font_create(m_face.get()));
        m_advances[glyph] =
            float(hb_font_get_glyph_h_advance(sizes.get(), glyph)) / float(hb_face_get_upem(m_face.get()));
    }
    return m_advances[glyph];
}

// Letters of some scripts look different at the start, in the middle and at the end of a word.
void Font::findJoinedForms() {
    constexpr char16_t joiner = u'\u200D';
    const Sizes sizes(hb_font_create(m_face.get()));
    const Buffer buffer(hb_buffer_create());
    for (char16_t character : m_shapedCharacters) {
        for (const std::u16string& form :
             {std::u16string{character}, {character, joiner}, {joiner, character}, {joiner, character, joiner}}) {
            hb_buffer_reset(buffer.get());
            for (char16_t part : form)
                hb_buffer_add(buffer.get(), part, part == joiner ? 1 : 0);
            hb_buffer_set_content_type(buffer.get(), HB_BUFFER_CONTENT_TYPE_UNICODE);
            hb_buffer_guess_segment_properties(buffer.get());
            hb_shape(sizes.get(), buffer.get(), nullptr, 0);
            unsigned count = 0;
            const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
            for (const hb_glyph_info_t& glyph : std::span(glyphs, count)) {
                if (glyph.cluster == 0 && glyph.codepoint < m_used.size() && m_used[glyph.codepoint] == 0)
                    m_used[glyph.codepoint] = character;
            }
        }
    }
}

// Other glyphs were drawn for no single character either; the font may know one all the same.
void Font::findCharacters() {
    const Characters characters(hb_set_create());
    hb_face_collect_unicodes(m_face.get(), characters.get());
    const Sizes sizes(hb_font_create(m_face.get()));
    hb_codepoint_t character = HB_SET_VALUE_INVALID, glyph = 0;
    while (hb_set_next(characters.get(), &character)) {
        if (hb_font_get_nominal_glyph(sizes.get(), character, &glyph) && glyph < m_used.size() && m_used[glyph] == 0)
            m_used[glyph] = character;
    }
}

std::string Font::characterMap() const {
    std::vector<std::string> lines;
    for (std::size_t glyph = 0; glyph < m_used.size(); ++glyph) {
        if (m_used[glyph] != kUnused)
            lines.push_back(glyphHex(glyph) + " " + utf16Hex(m_used[glyph] ? m_used[glyph] : U'\uFFFD') + "\n");
    }
    std::string map = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
                      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
                      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
                      "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    for (std::size_t start = 0; start < lines.size(); start += kCharactersPerList) {
        const std::size_t end = std::min(start + kCharactersPerList, lines.size());
        map += std::to_string(end - start) + " beginbfchar\n";
        for (std::size_t i = start; i < end; ++i)
            map += lines[i];
        map += "endbfchar\n";
    }
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

std::string Font::widths() {
    std::string text = "[";
    for (std::size_t glyph = 0; glyph < m_used.size(); ++glyph) {
        if (m_used[glyph] == kUnused)
            continue;
        const bool isNext = glyph > 0 && m_used[glyph - 1] != kUnused;
        text += isNext ? " " : (text.size() > 1 ? "] " : "") + std::to_string(glyph) + " [";
        appendNumber(text, advance(quint32(glyph)) * 1000);
    }
    return text + (text.size() > 1 ? "]]" : "]");
}

// The font file with the used glyphs alone; they keep their numbers. `glyphList` gets one bit for each that is there.
Blob Font::part(std::string& glyphList) const {
    const Wanted wanted(hb_subset_input_create_or_fail());
    hb_subset_input_set_flags(wanted.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    for (const char* table : {"GSUB", "GPOS", "GDEF", "cmap", "name", "OS/2", "post"}) // readers need none of these
        hb_set_add(hb_subset_input_set(wanted.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), hb_tag_from_string(table, -1));
    for (std::size_t glyph = 0; glyph < m_used.size(); ++glyph) {
        if (m_used[glyph] != kUnused)
            hb_set_add(hb_subset_input_glyph_set(wanted.get()), hb_codepoint_t(glyph));
    }
    const Plan plan(hb_subset_plan_create_or_fail(m_face.get(), wanted.get()));
    const Face part(plan ? hb_subset_plan_execute_or_fail(plan.get()) : nullptr);
    if (!part)
        return Blob(hb_face_reference_blob(m_face.get()));

    const hb_map_t* kept = hb_subset_plan_old_to_new_glyph_mapping(plan.get());
    glyphList.assign((hb_face_get_glyph_count(m_face.get()) + 7) / 8, '\0');
    for (unsigned glyph = 0; glyph < hb_face_get_glyph_count(m_face.get()); ++glyph) {
        if (hb_map_has(kept, glyph))
            glyphList[glyph / 8] = char(glyphList[glyph / 8] | 128 >> glyph % 8);
    }
    return Blob(hb_face_reference_blob(part.get()));
}

std::string Font::descriptor(bool isCubic, int file, int glyphList) const {
    const double em = hb_face_get_upem(m_face.get()) / 1000.0;
    const Sizes sizes(hb_font_create(m_face.get()));
    hb_font_extents_t extents{};
    hb_font_get_h_extents(sizes.get(), &extents);
    std::string text = "<< /Type /FontDescriptor /FontName /" + m_fontName + " /Flags 4 /FontBBox [";
    for (int side = 0; side < 4; ++side) {
        appendNumber(text, wordAt(m_head, kBoxOffset + 2 * side) / em);
        text += ' ';
    }
    text += std::string("] /ItalicAngle ") + (isItalic() ? "-12" : "0") + " /StemV " + (isBold() ? "140" : "80");
    const std::pair<const char*, int> heights[] = {
        {" /Ascent ", extents.ascender}, {" /Descent ", extents.descender}, {" /CapHeight ", extents.ascender}};
    for (const auto& [name, height] : heights) {
        text += name;
        appendNumber(text, height / em);
    }
    text += (isCubic ? " /FontFile3 " : " /FontFile2 ") + reference(file);
    return text + (glyphList ? " /CIDSet " + reference(glyphList) : "") + " >>";
}

void Font::write(Objects& objects, int object, bool listsGlyphs) {
    findJoinedForms();
    findCharacters();
    use(0, 0); // the box for what is missing
    std::string glyphList;
    const Blob whole = part(glyphList);

    // Of fonts with cubic outlines that table alone is embedded.
    const Face written(hb_face_create(whole.get(), 0));
    const Blob cubic(hb_face_reference_table(written.get(), HB_TAG('C', 'F', 'F', ' ')));
    const bool isCubic = !contentOf(cubic).empty();
    const std::string_view content = contentOf(isCubic ? cubic : whole);
    const int file =
        objects.addStream(isCubic ? "/Subtype /CIDFontType0C" : "/Length1 " + std::to_string(content.size()), content);
    const int list = listsGlyphs && !glyphList.empty() ? objects.addStream("", glyphList) : 0;

    const int description = objects.add(descriptor(isCubic, file, list));
    const int descendant = objects.add(
        std::string("<< /Type /Font /Subtype ") + (isCubic ? "/CIDFontType0" : "/CIDFontType2 /CIDToGIDMap /Identity") +
        " /BaseFont /" + m_fontName + " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>" +
        " /FontDescriptor " + reference(description) + " /W " + widths() + " >>");
    const int map = objects.addStream("", characterMap());
    objects.write(object, "<< /Type /Font /Subtype /Type0 /BaseFont /" + m_fontName +
                              " /Encoding /Identity-H /DescendantFonts [" + reference(descendant) + "] /ToUnicode " +
                              reference(map) + " >>");
}

Font& Fonts::of(const QRawFont& font) {
    if (m_last && font == m_lastFont)
        return *m_last;
    Font*& known = m_byFont[font];
    if (!known) {
        // The head holds a checksum over the whole file; variants of a collection differ in the number of glyphs.
        std::unique_ptr<Font>& same = m_fonts[font.fontTable("head") + font.fontTable("maxp")];
        if (!same)
            same = std::make_unique<Font>(font, "F" + std::to_string(m_fonts.size()));
        known = same.get();
    }
    m_lastFont = font;
    m_last = known;
    return *known;
}

std::string Fonts::write(Objects& objects, bool listsGlyphs) {
    std::string entries = "/Font <<";
    for (const auto& [key, font] : m_fonts) {
        if (!font->canBeEmbedded())
            continue;
        const int object = objects.reserve();
        font->write(objects, object, listsGlyphs);
        entries += " /" + font->name() + " " + reference(object);
    }
    return entries + " >>";
}

} // namespace cvpdf
