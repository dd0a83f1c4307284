// The enhanced metafile: records of 32-bit fields, texts in Unicode.
#include "runtime/metafile/metafile.h"
#include "runtime/storage/bytes.h"

namespace {

using u32 = uint32_t;

// Writes drawing commands as an enhanced metafile, the record format of Windows. Each drawing
// method appends records to m_records through add(), which fills in their length and counts them.
// The constructor sets up the coordinates before anything is drawn, and finish() closes the list
// and puts the header in front, since the header states the total size and count.
enum Type : u32 {
    kHeader = 1,
    kWindowSize = 9,
    kViewportSize = 11,
    kEnd = 14,
    kMapMode = 17,
    kPen = 38,
    kBrush = 39,
    kBitmap = 81,
    kFont = 82,
    kText = 84,
    kPolygons = 91,
};

constexpr CVRect kUnknownBounds = {0, 0, -1, -1};

std::string padded(std::string_view bytes) {
    // The negated unsigned size modulo 4 is the number of bytes missing: 3 for a size of 5, none
    // for 8.
    return std::string(bytes).append(-bytes.size() % 4, '\0');
}

class EnhancedMetafile final : public ShrMetafile {
public:
    EnhancedMetafile(CVSize pixels, std::u16string_view description)
        : ShrMetafile(pixels), m_description(std::u16string(description) + u'\0') {
        constexpr u32 kAnisotropic = 8;
        // The mode has to come first, because Windows ignores window and viewport sizes in modes
        // with a fixed scale.
        add(kMapMode, kAnisotropic);
        add(kWindowSize, sizeInUnits());
        add(kViewportSize, size);
        begin();
    }

    std::string finish() override {
        constexpr u32 kSignature = 0x464D4520, kVersion = 0x10000, kFixedSize = 88;
        constexpr CVSize kScreen = {1920, 1440}, kScreenMillimetres = {508, 381}; // 96 pixels to the inch
        // The end record must be added before the header is built, which counts it. So finish()
        // may be called only once.
        add(kEnd, u32(0), u32(16), u32(20));
        const std::string description = padded(ShrBytesOf(m_description));
        const auto headerSize = u32(kFixedSize + description.size());
        std::string bytes;
        // The header does not go through add(), hence the one added to m_count. The description is
        // counted in characters with its closing null but without the padding.
        ShrAppendAll(bytes, kHeader, headerSize, CVRect{0, 0, size.width - 1, size.height - 1}, CVPoint{},
                     hundredthsOfMillimetre(), kSignature, kVersion, u32(headerSize + m_records.size()), m_count + 1,
                     u32(kObjects + 1), u32(m_description.size()), kFixedSize, u32(0), kScreen, kScreenMillimetres,
                     description, m_records);
        return bytes;
    }

    void text(std::u16string_view text, std::span<const int> advances, CVPoint baseline, const CVFontSpec& font,
              CVColor color) override {
        constexpr u32 kCompatibleMode = 1, kFixedSize = 76;
        const std::string characters = padded(ShrBytesOf(text));
        // Hundredths of a millimetre per unit at 96 pixels to the inch: about 26.46 if a pixel is
        // one unit.
        const float scale = 2540.0f / 96 / float(unitsPerPixel);
        useFont(font, color);
        beginClip();
        // The advances start right behind the padded characters, on a multiple of four. Only the
        // length of the text is recorded, so there must be one advance per UTF-16 unit.
        add(kText, kUnknownBounds, kCompatibleMode, scale, scale, baseline, u32(text.size()), kFixedSize, u32(0),
            kUnknownBounds, u32(kFixedSize + characters.size()), characters,
            std::string_view(reinterpret_cast<const char*>(advances.data()), advances.size_bytes()));
        endClip();
    }

private:
    template <typename... Fields>
    void add(u32 type, const Fields&... fields) {
        const size_t start = m_records.size();
        // The length is written as 0 and overwritten once the fields are in. Fields go in as raw
        // bytes, so their types decide the layout, and together they must fill a multiple of four
        // bytes.
        ShrAppendAll(m_records, type, u32(0), fields...);
        ShrOverwrite(m_records, start + sizeof(type), u32(m_records.size() - start));
        ++m_count;
    }

    void addWithoutFields(Record record) override { add(record.enhanced); }
    void addNumber(Record record, int number) override { add(record.enhanced, number); }
    // Slot 0 becomes object 1, as number 0 stands for the metafile itself; the header's object
    // count includes it.
    void addObjectNumber(Record record, int slot) override { add(record.enhanced, slot + 1); }
    void addColor(Record record, CVColor color) override { add(record.enhanced, color); }
    void addRect(Record record, const CVRect& rect) override { add(record.enhanced, rect); }
    void addNullPen(int slot) override { add(kPen, slot + 1, u32(CVPenStyle::none), CVPoint{}, kBlack); }
    void addBrush(int slot, CVColor color) override { add(kBrush, slot + 1, u32(0), color, u32(0)); }

    void addFont(int slot, const CVFontSpec& font) override {
        constexpr size_t kFaceLength = 32, kFurtherFacts = 228;
        constexpr uint8_t kAnyCharset = 1;
        std::string face;
        ShrAppendField(face, font.face, kFaceLength);
        // The three style flags and the character set share four bytes; three zeros and the byte
        // of family and pitch make the next four.
        add(kFont, slot + 1, font.height, 0, font.escapement, font.escapement, font.weight, font.isItalic,
            font.isUnderlined, font.isStruckOut, kAnyCharset, std::string(3, '\0'),
            uint8_t(int(font.family) << 4 | int(font.pitch)), face, std::string(kFurtherFacts, '\0'));
    }

    void addPolygons(std::span<const Polygon> polygons) override {
        // The record wants all counts before all points, so they are gathered apart.
        std::string counts, points;
        for (const Polygon& polygon : polygons) {
            ShrAppend(counts, u32(polygon.size()));
            for (CVPoint point : polygon)
                ShrAppendAll(points, int16_t(point.x), int16_t(point.y));
        }
        add(kPolygons, CVRect{0, 0, size.width - 1, size.height - 1}, u32(polygons.size()), u32(points.size() / 4),
            counts, points);
    }

    void addBitmap(const CVRect& target, CVSize pixels, std::string_view header, std::string_view lines,
                   u32 operation) override {
        constexpr u32 kFixedSize = 80;
        // Offsets count from the start of the record: a header of 40 bytes puts the lines at 120.
        // Neither part is padded here, so both lengths must be multiples of four.
        add(kBitmap, CVRect{0, 0, size.width - 1, size.height - 1}, target.left, target.top, CVPoint{}, pixels,
            kFixedSize, u32(header.size()), u32(kFixedSize + header.size()), u32(lines.size()), u32(0), operation,
            target.width(), target.height(), header, lines);
    }

    const std::u16string m_description;
    std::string m_records;
    // Records in m_records, without the header.
    u32 m_count = 0;
};

} // namespace

std::unique_ptr<ShrMetafile> ShrMakeEnhancedMetafile(CVSize pixels, std::u16string_view description) {
    return std::make_unique<EnhancedMetafile>(pixels, description);
}
