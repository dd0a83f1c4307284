// How the value of a column is shown and edited. What the styles have in common is asked of the column's RFColumnEdit,
// whatever its style; the table in edit_styles.cpp has a row for each.
#pragma once

#include "rf/engine/expr/property.h"
#include "runtime/flags.h"

#include <bit>
#include <optional>
#include <string>
#include <variant>

// The numbers stand in images and in records handed to hosts.
enum class RFEditStyle : uint32_t {
    edit = 1 << 0,
    dropDownList = 1 << 1,
    checkBox = 1 << 2,
    radioButtons = 1 << 3,
    dropDownRowframe = 1 << 4,
    editMask = 1 << 5,
    inkEdit = 1 << 6,
    richText = 1 << 7,
};

// The control that people meet. Whoever draws it, opens it or writes it into a page asks for the form, and the compiler
// names the places that must know a new one. All others ask what it is like: its row in edit_styles.cpp answers them.
enum class RFEditForm : uint8_t { field, mask, list, reportList, checkBox, radioButtons, richText };
struct RFEditControl {
    RFEditForm form;
    bool isPlainText = false; // a text that is typed as it stands
    bool hasMask = false;     // a mask guides what is typed
    bool isList = false;      // a list drops down
    bool listsReport = false; // the list is a report of its own
    bool isChoice = false;    // a click chooses the value
    bool hasButtons = false;  // there is one button for each code
    bool isRichText = false;
};

// What a definition can ask for. No style has all of them.
enum class RFEditOption : uint64_t {
    none = 0,
    required = 1 << 0,
    nilIsNull = 1 << 1,
    displayOnly = 1 << 2,
    lowerCase = 1 << 3,
    upperCase = 1 << 4,
    autoSelect = 1 << 5,
    password = 1 << 6,
    codeTable = 1 << 7, // shows words for codes
    validateCode = 1 << 8,
    useEllipsis = 1 << 9,
    focusRectangle = 1 << 10,
    autoHScroll = 1 << 11,
    autoVScroll = 1 << 12,
    hScrollBar = 1 << 13,
    vScrollBar = 1 << 14,
    // Lists
    allowEdit = 1 << 15,
    validation = 1 << 16,
    suggest = 1 << 17,
    append = 1 << 18,
    showList = 1 << 19,
    useAsBorder = 1 << 20, // the arrow is always shown
    sorted = 1 << 21,
    autoRetrieve = 1 << 22,
    hSplitScroll = 1 << 23,
    // Boxes
    scale = 1 << 24,
    threeD = 1 << 25,
    leftText = 1 << 26,
    hasOther = 1 << 27, // a third state
    // Masks
    calendar = 1 << 28,
    spin = 1 << 29,
    autoSkip = 1 << 30,
    useFormat = 1ull << 31,
};

// What else a style must know

struct RFEditSettings {
    RFProperty format; // while the value is edited
};

// The list itself is the column's code table.
struct RFDropDownListSettings {};

struct RFCheckBoxSettings {
    std::u16string text, on, off, other;
};

// One button for each entry of the column's code table, in as many columns as the column's limit says.
struct RFRadioButtonsSettings {};

// The list is a report of its own.
struct RFDropDownSettings {
    std::u16string name; // of the child report
    std::u16string displayColumn, dataColumn;
    int16_t percentWidth = 100; // of the list, measured by the column
    int16_t lines = 0;          // of the list; 0: as many as there is room for
};

// Colours of the drop-down calendar: system colours unless the definition says otherwise.
struct RFCalendarColors {
    int32_t text = 0x2000000;
    int32_t titleText = 0x800000E;
    int32_t trailingText = 0x8000011;
    int32_t background = 0x40000000;
    int32_t titleBackground = 0x800000D;
};

struct RFEditMaskSettings {
    RFProperty mask;
    std::u16string spinRange; // "lowest~highest"
    int16_t spinIncrement = 0;
    RFCalendarColors calendar;
    bool isCalendarRight = false; // aligned with the right edge of the column
};

enum class RFInkEditFlag : uint16_t {
    editBar = 1 << 0,
    insertAsText = 1 << 1,
    useMouseForInput = 1 << 2,
    focusRectangle = 1 << 3,
};

struct RFInkEditSettings {
    RFFlags<RFInkEditFlag> flags = {RFInkEditFlag::insertAsText, RFInkEditFlag::focusRectangle};
    std::u16string factoid; // what the recogniser expects
    int32_t recognitionTimer = 0;
    int16_t inkMode = 0;
    int16_t zoomFactor = 1;
};

struct RFRichEditSettings {};

// In the order of RFEditStyle's bits.
using RFEditStyleSettings =
    std::variant<RFEditSettings, RFDropDownListSettings, RFCheckBoxSettings, RFRadioButtonsSettings, RFDropDownSettings,
                 RFEditMaskSettings, RFInkEditSettings, RFRichEditSettings>;

struct RFColumnEdit {
    // The defaults for a definition that names the style.
    static RFColumnEdit usual(RFEditStyle);
    // For a request that switches the column to the style: nearly everything is off.
    static RFColumnEdit cleared(RFEditStyle);

    RFEditStyleSettings settings;
    RFFlags<RFEditOption> options;

    RFEditStyle style() const { return RFEditStyle(1u << settings.index()); }
    const RFEditControl& control() const;
    bool has(RFEditOption option) const { return options.has(option); }
    // Null when the style is another one: if (const auto* box = edit.as<RFCheckBoxSettings>()) ...
    template <typename Settings>
    const Settings* as() const {
        return std::get_if<Settings>(&settings);
    }

    // Style and options as images and hosts have them. Nothing for a number that names no style, or several.
    uint32_t number() const;
    static std::optional<RFColumnEdit> ofNumber(uint32_t);
};

// How ink is drawn, whatever the edit style.
struct RFInkSettings {
    int32_t color = 0;
    int32_t width = 0, height = 0;
    uint16_t penTip = 0;
    uint16_t transparency = 0;
    uint16_t rasterOperation = 0;
    bool isAntialiased = true;
    bool fitToCurve = false;
    bool ignorePressure = false;
};
