// Columns that a caller describes, perhaps with the look of an existing report. Hosts pass the same data as
// RFResultSetDesc. Values are texts as in definitions.
#pragma once

#include "rf/engine/definition/table/web_service_clause.h"
#include "runtime/database/describe/description.h"

struct RFInstance;

using RFDescText = std::optional<std::u16string>; // nothing: not given

struct RFDescFont {
    std::u16string height, width, weight, italic, underline, charset, pitch, family, face;
};

struct RFDescBackground {
    std::u16string mode, color;
};

// Of all headings, or of all columns.
struct RFDescLook {
    std::optional<RFDescFont> font;
    std::optional<RFDescBackground> background;
    RFDescText color, border;
    int32_t height = 0; // 0: what the font needs
};

// Of one column or computed field.
struct RFDescAttributes {
    RFDescFont font;
    bool isBold = false;
    std::u16string y, width, height;
    RFDescText format, alignment, border, color, backgroundMode, backgroundColor;
    CVEditStyle editStyle;
};

// Expressions for the sum and count of an average. The average of several rows is the total of the sums divided by that
// of the counts.
struct RFDescMean {
    std::u16string sum, count;
};

struct RFDescColumn {
    std::u16string name, alias;
    RFValueType type = RFValueType::string;
    int32_t length = 0; // in characters
    int decimals = 0;
    bool isKey = false;
    RFDescText label;
    int32_t width = 0;     // in report units; 0: by the length
    RFDescText expression; // makes it a computed field
    std::optional<RFDescAttributes> attributes;
    // The number of the crosstab's value that it shows or totals, from 0; nothing: the values alternate.
    std::optional<int> value;
    std::optional<RFDescMean> mean;
    bool isHidden = false; // without an object in the layout

    // Given by the generator
    std::u16string objectName;
    int id = 0; // its number in the table; 0: it is computed

    const std::u16string& labelOrName() const { return label ? *label : name; }
};

struct RFResultDescription {
    std::vector<RFDescColumn> columns;
    std::optional<RFWebServiceDef> webService;

    const RFInstance* sourceReport = nullptr; // gives units, colour and the heights of bands
    bool takesHeaderLevels = false;           // each header is as high as that of the source report's level
    RFDescLook headings, fields;
};
