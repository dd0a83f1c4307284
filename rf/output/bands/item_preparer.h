// What an object shows in a row and how it looks there, for outputs that write elements. The report's own measures are
// never touched: lengths are converted on the way out.
#pragma once

#include "rf/engine/objects/gob.h"
#include "rf/engine/render/paint/items/repeated_values.h"
#include "rf/engine/report/measures/units.h"
#include "rf/output/bands/web_style.h"

#include <optional>
#include <set>
#include <unordered_map>

class RFBitmapGob;
class RFColumnGob;
class RFLineGob;
class RFShapeGob;

// Where the outputs differ.
struct RFItemRules {
    enum class Dialect {
        html,
        xhtml, // radio buttons show their word; tab indexes follow the tab sequence; only level lines have a height
        xslfo, // radio buttons likewise; boxes and lines are left as they are defined
    };
    Dialect dialect = Dialect::html;
    // Lengths are thousandths of an inch, unless the report measures in pixels. Otherwise they are pixels.
    bool measuresInInches = false;
    bool placesObjects = true; // false: they stand in cells, and a border does not move them
    bool isMsie = false, isNetscape = false, isStandardCompliant = false;
    bool hasDocumentModel = true; // false: a column that is no tab stop is read-only
    bool clipsText = true;        // false: computed fields have no height
    bool isTemplate = false;      // one row's look serves them all
    int tabIndexBase = 0;
    bool hasTabIndexes = true; // false: the tab key takes the fields as they come
};

struct RFWebItem {
    RFWebStyle style;
    std::u16string_view text; // plain; valid until the next item. Of a picture: the name of its file
    int row = 0; // the row that the object shows: where rows stand side by side, not always the first of the line
    std::optional<std::u16string_view> seen = {}; // painted in its place: ### for a number that does not fit
};

// Whether people can type into the column there, `firstRow` being the first row of its line.
void rfSetProtection(RFWebStyle&, RFInstance&, const RFColumnGob&, int firstRow, bool hasDocumentModel = true);

// The frame of a group box and the caption that stands in its upper line: two elements, or a field set and its legend.
struct RFGroupBoxStyles {
    RFWebStyle frame, caption;
};

// The zoom of a web page. In a preview, `units.zoom` is that of printing, and the preview's own zoom comes on top of
// it.
int rfZoomOfPage(const RFInstance&);

class RFItemPreparer {
public:
    RFItemPreparer(RFInstance&, const RFItemRules&);

    // Call this before the objects of a band are prepared. `row` is the first row of the line, from 0; rows from
    // `rowLimit` on are not part of it.
    void beginBand(const RFBand&, int row, int rowLimit);
    uint32_t bandColor() const { return m_bandColor; } // as stored; kNoColor for none
    int32_t bandHeight() const;                        // with what grows in this row
    RFWebOverflow bandOverflow(const RFBand&);

    bool hasRow(const RFGob&) const; // its row is part of the line
    bool isVisible(const RFGob&) const;
    bool variesByRow(const RFGob&); // in more than its text
    RFWebItem prepare(const RFGob&);
    std::u16string_view text(const RFGob&); // without its style

    // Into the output unit
    bool isInPixels() const { return m_units.screenY != kPerInch; }
    int32_t fromUnitsX(int32_t units) const { return m_units.toPixelsX(units); }
    int32_t fromUnitsY(int32_t units) const { return m_units.toPixelsY(units); }
    int32_t fromPixels(int32_t pixels) const;
    int32_t toPixels(int32_t length) const;

    // Browsers round to whole pixels, and would lose a line at the lower edge of some rows.
    void keepInBand(RFWebStyle& line, int32_t bandHeight) const;
    // A heading stands across this edge of a grid's column.
    bool isUnderHeading(const RFBand&, int32_t edge) const;

    const RFWebFont* font(RFWebFont);
    int32_t textWidth(const RFLetteredGob&, std::u16string_view text) const; // on one line

    // Browsers draw a border inside an element's place, a report draws it around its object.
    void setBorderLines(RFWebStyle&) const;
    void shrinkForBorder(RFWebStyle&, bool across, bool down) const;
    void growForBorder(RFWebStyle&, bool across, bool down) const;
    RFGroupBoxStyles groupBoxStyles(const RFLetteredGob&, const RFWebStyle&, std::u16string_view caption,
                                    bool isFieldSet) const;

    // The date and time that the object shows, in ISO form with the time zone. Empty for other objects, and for columns
    // without a time zone.
    std::u16string momentOf(const RFGob&, const RFWebItem&) const;

private:
    static constexpr int kPerInch = 1000;
    // Most objects look the same in every row.
    struct Known {
        bool varies = false;
        std::optional<uint32_t> forBandColor;
        RFWebStyle style;
        int tabRank = 0;
    };
    Known& known(const RFGob&);
    RFWebStyle styleOf(const RFGob&);
    int tabRank(const RFColumnGob&) const;
    int rowOf(const RFGob&) const; // for which its properties are evaluated
    int32_t number(const RFGob&, const RFProperty&, int32_t otherwise = 0) const;
    int32_t fromLayout(int32_t pixels) const;
    int32_t hairline() const { return fromPixels(1) + !isInPixels(); } // at least a pixel after rounding
    void setCorner(RFWebStyle&, const RFGob&, int32_t x, int32_t y) const;
    void setBox(RFWebStyle&, const RFBoxGob&) const;
    void setBorder(RFWebStyle&, int border) const;
    void setLettering(RFWebStyle&, const RFLetteredGob&);
    void setTextual(RFWebStyle&, const RFTextualGob&);
    void setColumn(RFWebStyle&, const RFColumnGob&) const;
    void setPicture(RFWebStyle&, const RFBitmapGob&) const;
    void setSeenText(RFWebItem&, const RFTextualGob&);
    void setGroupBox(RFWebStyle&, const RFLetteredGob&);
    void setLine(RFWebStyle&, const RFLineGob&) const;
    void setRectangle(RFWebStyle&, const RFShapeGob&);

    RFInstance& m_instance;
    const RFItemRules m_rules;
    RFUnits m_units;
    RFRepeatedValues m_repeated;
    std::set<RFWebFont> m_fonts;
    std::unordered_map<const RFGob*, Known> m_known;
    RFShownText m_shown;

    const RFBand* m_band = nullptr;
    int m_row = 0, m_rowLimit = 0;
    uint32_t m_bandColor = 0;
};
