// Enhanced and Windows metafiles, as bytes. Draw on a CVMetafileDevice over one of these, then finish it.
#pragma once

#include "platform/draw/metafile/metafile_device.h"

// What the two forms share: the same state and objects, in records of other numbers and widths.
class ShrMetafile : public CVMetafileWriter {
public:
    using CVMetafileWriter::CVMetafileWriter;

    virtual std::string finish() = 0;
    CVSize hundredthsOfMillimetre() const;

    void useBrush(CVColor color, Mix mix) final;
    void fill(std::span<const Polygon> polygons, bool isWinding) final;
    void bitmap(const CVRect& target, CVSize pixels, std::string_view lines, BitmapRole role) final;

protected:
    // A record by its numbers in both forms.
    struct Record {
        uint32_t enhanced;
        uint16_t windows;
    };
    static constexpr Record kSelect{37, 0x012D}, kDelete{40, 0x01F0}, kTextColor{24, 0x0209};
    static constexpr int kObjects = 4; // a pen, a brush, a font, and one that is about to replace another

    void begin(); // the state that all drawing relies on
    void useFont(const CVFontSpec& font, CVColor color);
    // What draws stands between these two.
    void beginClip();
    void endClip();

    virtual void addWithoutFields(Record) = 0;
    virtual void addNumber(Record, int number) = 0;
    virtual void addObjectNumber(Record, int slot) = 0;
    virtual void addColor(Record, CVColor color) = 0;
    virtual void addRect(Record, const CVRect& rect) = 0;
    // New objects take the first free slot.
    virtual void addNullPen(int slot) = 0;
    virtual void addBrush(int slot, CVColor color) = 0;
    virtual void addFont(int slot, const CVFontSpec& font) = 0;
    virtual void addPolygons(std::span<const Polygon> polygons) = 0;
    virtual void addBitmap(const CVRect& target, CVSize pixels, std::string_view header, std::string_view lines,
                           uint32_t operation) = 0;

private:
    void replace(int& slot, auto add);

    int m_brushSlot = -1, m_fontSlot = -1;
    std::optional<CVColor> m_brush, m_textColor;
    std::optional<CVFontSpec> m_font;
    Mix m_mix = Mix::covers;
    bool m_isWinding = false;
};

std::unique_ptr<ShrMetafile> ShrMakeEnhancedMetafile(CVSize pixels, std::u16string_view description);
std::unique_ptr<ShrMetafile> ShrMakeWindowsMetafile(CVSize pixels);
// What stands before a Windows metafile in a file, and tells its size.
std::string ShrPlaceableHeader(CVSize hundredthsOfMillimetre);
