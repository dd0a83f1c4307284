// What is known of a select before it has run: its columns, and how the database's catalog tables want them shown
// (docs/generating.md). Definitions are generated from this.
#pragma once

#include "platform/draw/text/font.h"
#include "runtime/database/statement.h"

#include <map>

// The fonts of a table. Heights below 0 are points, the others sixty-fourths of the screen font's height.
struct CVTableAttributes {
    std::u16string name;  // as a statement must spell it
    std::u16string owner; // as the database stores it; empty when unknown
    std::optional<CVFontSpec> dataFont, headingFont, labelFont;
};

// The numbers are those of the catalog.
enum class CVJustification : int16_t { none = 0, left = 23, right = 24, centre = 25 };
enum class CVLetterCase : int16_t { any = 26, upper = 27, lower = 28 };

struct CVColumnDesc {
    std::u16string name;
    std::u16string tableName;
    std::u16string tableAlias;                     // in the select, where it names one
    std::u16string baseName;                       // in its table, whatever the select calls it
    std::shared_ptr<CVTableAttributes> attributes; // of its table
    CVColumnType type = CVColumnType::text;
    uint32_t length = 0; // of a text with its terminator: 1 is unlimited
    int decimals = 0;
    bool hasOpenDecimals = false; // the database does not say how many: each value has its own

    bool isUnknown = false; // the database does not tell its type, and no value does
    bool isComputed = false;
    bool isNamed = false; // a computed column that the select gives a name
    bool isFlag = false;  // true or false, which come as 1 and 0
    bool isIdentity = false;
    bool allowsNulls = true;
    bool hasEmptyText = false; // unlike a number, a uuid or a list
    bool isLeftOutOfWhere = false;
    bool comparesBinaryInWhere = false; // told by a server that describes for its clients

    std::u16string heading, label, tag, format, initialValue;
    std::u16string validationName, editStyleName;
    bool hasOwnFormat = false; // the catalog's
    CVJustification justification = CVJustification::none;
    CVJustification headingJustification = CVJustification::none;
    CVJustification labelPosition = CVJustification::none;
    CVLetterCase letterCase = CVLetterCase::any;
    int displayWidth = 0;  // in thirty-seconds of the screen font's average character
    int displayHeight = 0; // in sixty-fourths of its height
    bool isBitmap = false;
    std::vector<std::u16string> widestTexts; // without a display width, these shall fit

    bool isNumeric() const { return type >= CVColumnType::number && type <= CVColumnType::real; }
    bool isText() const { return type <= CVColumnType::binary; }
};

struct CVValidationRule {
    std::u16string rule, message;
};

struct CVEditStyle {
    uint32_t flags = 0; // the kind in the low bits, its options in the high ones
    std::map<std::u16string, std::u16string, std::less<>> settings;

    bool has(int bit) const { return (flags >> bit & 1) != 0; }
    std::u16string_view text(std::u16string_view setting) const; // empty when it is not given
    int64_t number(std::u16string_view setting) const;           // 0 likewise
};

// By name.
struct CVCatalogs {
    std::map<std::u16string, CVValidationRule> validations;
    std::map<std::u16string, std::u16string> formats;
    std::map<std::u16string, CVEditStyle> editStyles;
};

// What a transaction holds of the select that was described last.
struct CVDescription {
    std::vector<CVColumnDesc> columns;
    bool isGiven = false; // the host has put the columns here: nothing is asked of the database
    std::optional<std::vector<std::u16string>> keyColumns; // told by a server that describes for its clients
    std::optional<CVCatalogs> catalogs;                    // read once
};
