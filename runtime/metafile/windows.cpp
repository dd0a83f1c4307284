// The Windows metafile: records of 16-bit fields, mostly in reverse order, and texts in the code page of their font.
#include "runtime/metafile/metafile.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/code_page.h"

#include <cmath>
#include <numbers>

namespace {

using i16 = int16_t;
using u16 = uint16_t;

enum Type : u16 {
    kEnd = 0,
    kMapMode = 0x0103,
    kWindowOrigin = 0x020B,
    kWindowSize = 0x020C,
    kPen = 0x02FA,
    kFont = 0x02FB,
    kBrush = 0x02FC,
    kPolygons = 0x0538,
    kText = 0x0A32,
    kBitmap = 0x0F43,
};

struct Script {
    int codePage, charset;
};
// The order decides: scriptFor() takes the first script that has a character. An é is found in
// 1252 at once, although 1250 has it too, while a Cyrillic Ж gets as far as 1251 and charset 204.
constexpr Script kScripts[] = {{1252, 0},   {1250, 238}, {1251, 204}, {1253, 161}, {1254, 162},
                               {1255, 177}, {1256, 178}, {1257, 186}, {874, 222},  {932, 128},
                               {936, 134},  {949, 129},  {950, 136}};

// Nothing when the script lacks the character.
std::optional<std::string> bytesOf(char16_t c, const Script& script) {
    std::string bytes = ShrWideToMultiByte({&c, 1}, script.codePage);
    // A lone "?" is what the conversion leaves of a character that the code page lacks, unless the
    // character is a question mark itself.
    return bytes == "?" && c != u'?' ? std::nullopt : std::optional(bytes);
}

// Falls back to the first script when none has the character; text() then writes a question mark
// for it.
const Script& scriptFor(char16_t c) {
    const auto found =
        std::ranges::find_if(kScripts, [&](const Script& script) { return bytesOf(c, script).has_value(); });
    return found == std::end(kScripts) ? kScripts[0] : *found;
}

// Collects the records in m_records and puts the header in front only in finish(), when their
// total size and the longest of them are known. Sizes count 16-bit words, so the fields of each
// record must add up to an even number of bytes.
class WindowsMetafile final : public ShrMetafile {
public:
    explicit WindowsMetafile(CVSize pixels) : ShrMetafile(pixels) {
        constexpr u16 kAnisotropic = 8;
        add(kMapMode, kAnisotropic);
        add(kWindowOrigin, i16(0), i16(0));
        add(kWindowSize, i16(sizeInUnits().height), i16(sizeInUnits().width));
        // Called here and not in the base's constructor, because it adds its records through the
        // virtual methods of this class.
        begin();
    }

    std::string finish() override {
        constexpr u16 kInMemory = 1, kHeaderWords = 9, kVersion = 0x0300;
        // The end record counts towards the size in the header, so it is added first. Each call
        // adds one, so finish() belongs at the very end and is called once.
        add(kEnd);
        std::string bytes;
        ShrAppendAll(bytes, kInMemory, kHeaderWords, kVersion, uint32_t(kHeaderWords + m_records.size() / 2),
                     u16(kObjects), m_longestRecord, u16(0), m_records);
        return bytes;
    }

    bool hasLetter(char16_t c) const override { return bytesOf(c, scriptFor(c)).has_value(); }

    // One record for each run of characters that a code page has.
    void text(std::u16string_view text, std::span<const int> advances, CVPoint baseline, const CVFontSpec& font,
              CVColor color) override {
        constexpr size_t kLongestRun = 4000;
        // Escapement counts tenths of a degree: 900 is a quarter turn. Since y grows downwards,
        // such a text that has gone 50 units continues 50 above its baseline point.
        const double angle = font.escapement * std::numbers::pi / 1800;
        CVFontSpec inScript = font;
        double way = 0;
        for (size_t i = 0; i < text.size();) {
            const Script& script = scriptFor(text[i]);
            const double x = baseline.x + way * std::cos(angle), y = baseline.y - way * std::sin(angle);
            std::string bytes, widths;
            for (; i < text.size() && bytes.size() < kLongestRun; way += advances[i++]) {
                const std::optional<std::string> character = bytesOf(text[i], script);
                // A character that the script lacks ends the run, and the outer loop looks for its
                // own script. At the start of a run it can only be one that no script has; it is
                // written as "?", so that the loop always moves on.
                if (!character && !bytes.empty())
                    break;
                bytes += character.value_or("?");
                ShrAppend(widths, i16(advances[i]));
                // Widths are counted per byte, not per character: one of two bytes with an advance
                // of 20 gets 20 and 0.
                widths.resize(bytes.size() * sizeof(i16));
            }
            // Positions are written in 16 bits. A run that begins beyond the limit ends the text,
            // with all that follows it.
            if (std::max(std::abs(x), std::abs(y)) > kLargestSide)
                return;
            // The charset is part of the font, so a change of script makes useFont() replace the
            // font object even if nothing else differs.
            inScript.charset = script.charset;
            useFont(inScript, color);
            beginClip();
            // An odd number of bytes gets a zero byte behind it, so that the widths begin on a
            // whole word.
            add(kText, i16(std::lround(y)), i16(std::lround(x)), u16(bytes.size()), u16(0), bytes,
                std::string(bytes.size() % 2, '\0'), widths);
            endClip();
        }
    }

private:
    // Holds four bytes free for the size and fills them in once the fields are there. A record
    // with one 16-bit number has 4 + 2 + 2 bytes, which makes 4 words.
    template <typename... Fields>
    void add(u16 type, const Fields&... fields) {
        const size_t start = m_records.size();
        ShrAppendAll(m_records, uint32_t(0), type, fields...);
        const auto words = uint32_t((m_records.size() - start) / 2);
        ShrOverwrite(m_records, start, words);
        m_longestRecord = std::max(m_longestRecord, words);
    }

    void addWithoutFields(Record record) override { add(record.windows); }
    void addNumber(Record record, int number) override { add(record.windows, i16(number)); }
    void addObjectNumber(Record record, int slot) override { add(record.windows, u16(slot)); }
    void addColor(Record record, CVColor color) override { add(record.windows, color); }
    void addRect(Record record, const CVRect& rect) override {
        add(record.windows, i16(rect.bottom), i16(rect.right), i16(rect.top), i16(rect.left));
    }
    // The slot is not written here or in the two methods below: a reader gives each new object the
    // lowest free slot, which is just the one that replace() has chosen.
    void addNullPen(int) override { add(kPen, u16(CVPenStyle::none), uint32_t(0), kBlack); }
    void addBrush(int, CVColor color) override { add(kBrush, u16(0), color, u16(0)); }

    void addFont(int, const CVFontSpec& font) override {
        constexpr size_t kFaceLength = 32;
        // Cut to 31 bytes, so that the resized field of 32 always ends with a zero.
        std::string face = ShrWideToMultiByte(font.face, kWesternCodePage).substr(0, kFaceLength - 1);
        face.resize(kFaceLength);
        add(kFont, i16(font.height), i16(0), i16(font.escapement), i16(font.escapement), i16(font.weight),
            font.isItalic, font.isUnderlined, font.isStruckOut, uint8_t(font.charset), std::string(3, '\0'),
            uint8_t(int(font.family) << 4 | int(font.pitch)), face);
    }

    // All counts stand before all points: a triangle and a rectangle give 3, 4 and then seven
    // points. A polygon with more than kLargestSide points loses the rest.
    void addPolygons(std::span<const Polygon> polygons) override {
        std::string counts, points;
        for (const Polygon& polygon : polygons) {
            const size_t count = std::min<size_t>(polygon.size(), kLargestSide);
            ShrAppend(counts, u16(count));
            for (CVPoint point : std::span(polygon).first(count))
                ShrAppendAll(points, i16(point.x), i16(point.y));
        }
        add(kPolygons, u16(polygons.size()), counts, points);
    }

    void addBitmap(const CVRect& target, CVSize pixels, std::string_view header, std::string_view lines,
                   uint32_t operation) override {
        add(kBitmap, operation, u16(0), i16(pixels.height), i16(pixels.width), i16(0), i16(0), i16(target.height()),
            i16(target.width()), i16(target.top), i16(target.left), header, lines);
    }

    std::string m_records;
    uint32_t m_longestRecord = 0;
};

} // namespace

std::unique_ptr<ShrMetafile> ShrMakeWindowsMetafile(CVSize pixels) {
    return std::make_unique<WindowsMetafile>(pixels);
}

std::string ShrPlaceableHeader(CVSize size) {
    // With 2540 units to the inch a unit is a hundredth of a millimetre, so the sides go in
    // unconverted, only capped to fit their fields.
    constexpr u16 kUnitsPerInch = 2540;
    const auto side = [](int length) { return u16(std::min(length, CVMetafileWriter::kLargestSide)); };
    const u16 words[] = {0xCDD7, 0x9AC6, 0, 0, 0, side(size.width), side(size.height), kUnitsPerInch, 0, 0};
    // The exclusive or of the ten words before it. Equal sides cancel each other out, so any
    // square picture has the same checksum.
    u16 checksum = 0;
    for (u16 word : words)
        checksum ^= word;
    std::string bytes;
    ShrAppendAll(bytes, words, checksum);
    return bytes;
}
