// One run of the generator: its style, its two fonts, and the syntax written so far.
#pragma once

#include "rf/engine/report/messages.h"
#include "rf/gen/generate.h"
#include "rf/gen/style.h"

#include <unordered_set>

// A font as it is measured, in pixels.
struct RFSyntaxGenFont {
    std::optional<CVFont> font; // created when needed: the first font connects to the desktop
    int lineHeight = 0, averageWidth = 0, points = 0;
    std::u16string clause; // the attributes, written once for all objects
};

struct RFSyntaxGenSize {
    int64_t width = 0, height = 0;
};

// All lengths are in the units of the run unless they say otherwise.
class RFSyntaxGenContext {
public:
    explicit RFSyntaxGenContext(const RFSyntaxRequest& request)
        : request(request), hasShortNames(request.hasShortNames) {}

    const RFSyntaxRequest& request;
    RFSyntaxGenStyle style;
    std::u16string text;
    std::u16string error;

    // Of a run from a select
    CVTransaction* transaction = nullptr;
    RFColumnSource source = RFColumnSource::classic;
    std::span<CVColumnDesc> columns;
    std::vector<std::u16string> columnNames; // as the table declares them
    int tableCount = 1;
    bool isUpdatable = false;
    const bool hasShortNames; // see the request
    // Of a run from a description
    RFResultDescription* description = nullptr;

    // Each "{}" of the pattern takes the next value: a number, a text as it stands, or a bool as "yes" or "no".
    template <typename... Values>
    void write(std::u16string_view pattern, const Values&... values) {
        ((pattern = writeUpToPlace(pattern), writeValue(values)), ...);
        text += pattern;
    }
    void writeQuoted(std::u16string_view name, std::u16string_view value); // name="value", escaped, and a blank
    void writePlace(int64_t x, int64_t y, RFSyntaxGenSize size);
    void writeTabSequence(int64_t place);
    void writeTextObject(std::u16string_view band, std::u16string_view words, int64_t x, int64_t y, RFSyntaxGenSize);
    bool fail(std::u16string message); // always false

    int64_t unitsX(int64_t pixels) const {
        return style.units.fromPixelsX(int32_t(std::min<int64_t>(pixels, INT32_MAX)));
    }
    int64_t unitsY(int64_t pixels) const {
        return style.units.fromPixelsY(int32_t(std::min<int64_t>(pixels, INT32_MAX)));
    }

    // Fonts (fonts.cpp). Forms take the table's font for labels instead of that for headings.
    void resolveFonts(bool hasLabels);
    RFSyntaxGenSize measure(std::u16string_view words, const RFSyntaxGenFont&) const;
    RFSyntaxGenSize measureHeading(std::u16string_view words) const { return measure(words, headingFont); }
    int64_t fieldHeight() const { return unitsY(columnFont.lineHeight + 3); }
    int64_t headingLines(int64_t count) const { return unitsY(count * headingFont.lineHeight); }
    RFSyntaxGenFont columnFont, headingFont;

    std::unordered_set<std::u16string> names; // of all objects written so far

private:
    std::u16string_view writeUpToPlace(std::u16string_view pattern);
    void writeValue(std::u16string_view value) { text += value; }
    void writeValue(const char16_t* value) { text += value; }
    void writeValue(bool value) { text += value ? u"yes" : u"no"; }
    template <std::integral Number>
    void writeValue(Number value) {
        writeNumber(int64_t(value));
    }
    void writeValue(const RFStyleLength& length) { writeNumber(length.value); }
    void writeNumber(int64_t value);
};

std::u16string rfSyntaxGenEscaped(std::u16string_view text); // for the inside of double quotes
int64_t rfLineCount(std::u16string_view text);

// fonts.cpp
CVFont rfSyntaxGenCreateDescFont(const RFSyntaxGenContext&, const RFDescFont&);
int32_t rfSyntaxGenAttrToInt(std::u16string_view text);
void rfSyntaxGenWriteColumnFont(RFSyntaxGenContext&, const CVColumnDesc* column = nullptr);
void rfSyntaxGenWriteHeadingFont(RFSyntaxGenContext&, int alignment);
void rfSyntaxGenWriteBoldFont(RFSyntaxGenContext&, const std::optional<RFDescFont>& given = std::nullopt);
void rfSyntaxGenWriteDescFont(RFSyntaxGenContext&, const RFDescFont&, bool isBold);
void rfSyntaxGenWriteDescLook(RFSyntaxGenContext&, const RFDescLook&); // background, colour and border, if given

// edit_styles.cpp
bool rfSyntaxGenWriteEditStyle(RFSyntaxGenContext&, const std::u16string& name); // false: there is no such style
void rfSyntaxGenWriteDescEditStyle(RFSyntaxGenContext&, const CVEditStyle&);
void rfSyntaxGenWriteValues(RFSyntaxGenContext&, const std::u16string& name);

// table_section.cpp: every style begins with one of these.
bool rfSyntaxGenWriteTable(RFSyntaxGenContext&);
bool rfSyntaxGenWriteTableFromDesc(RFSyntaxGenContext&);
// The names of the grouped columns, as "sort" or "group" statements need them.
std::vector<std::u16string> rfSyntaxGenGroupNames(const RFSyntaxGenContext&, bool isForSort);

// What follows the table: select_layouts.cpp, description_layouts.cpp, grouped_layouts.cpp, object_layouts.cpp
void rfSyntaxGenTabular(RFSyntaxGenContext&);
void rfSyntaxGenFreeform(RFSyntaxGenContext&);
void rfSyntaxGenColumnsOnly(RFSyntaxGenContext&);
void rfSyntaxGenTabularFromDesc(RFSyntaxGenContext&);
void rfSyntaxGenCrosstabFromDesc(RFSyntaxGenContext&);
void rfSyntaxGenFreeformFromDesc(RFSyntaxGenContext&);
void rfSyntaxGenColumnsOnlyFromDesc(RFSyntaxGenContext&);
void rfSyntaxGenGroup(RFSyntaxGenContext&);
void rfSyntaxGenTree(RFSyntaxGenContext&);
void rfSyntaxGenGraph(RFSyntaxGenContext&);
void rfSyntaxGenOle(RFSyntaxGenContext&);
void rfSyntaxGenRichText(RFSyntaxGenContext&);
