// The eight ways to show and edit the value of a column, each with its settings. The option bits stand in images and in
// records handed to hosts; the same bit means different things in different styles.
#pragma once

#include "rf/engine/expr/property.h"
#include "runtime/flags.h"

#include <string>
#include <variant>

// The numbers stand beside the option bits.
enum class RFEditStyle : uint8_t {
    edit = 1 << 0,
    dropDownList = 1 << 1,
    checkBox = 1 << 2,
    radioButtons = 1 << 3,
    dropDownRowframe = 1 << 4,
    editMask = 1 << 5,
    inkEdit = 1 << 6,
    richText = 1 << 7,
};

enum class RFEditOption : uint32_t {
    useEllipsis = 1u << 18,
    required = 1u << 19,
    nilIsNull = 1u << 20,
    displayOnly = 1u << 21,
    validateCode = 1u << 22,
    codeTable = 1u << 23,
    vScrollBar = 1u << 24,
    hScrollBar = 1u << 25,
    autoVScroll = 1u << 26,
    autoHScroll = 1u << 27,
    password = 1u << 28,
    autoSelect = 1u << 29,
    lowerCase = 1u << 30,
    upperCase = 1u << 31,
};

struct RFEditSettings {
    RFFlags<RFEditOption> options = RFEditOption::autoSelect;
    RFProperty format; // while the value is edited
    bool focusRectangle = true;
};

enum class RFDropDownListOption : uint32_t {
    validation = 1u << 19,
    suggest = 1u << 20,
    append = 1u << 21,
    required = 1u << 22,
    nilIsNull = 1u << 23,
    lowerCase = 1u << 24,
    upperCase = 1u << 25,
    useAsBorder = 1u << 26, // the arrow is always shown
    showList = 1u << 27,
    vScrollBar = 1u << 28,
    autoHScroll = 1u << 29,
    allowEdit = 1u << 30,
    sorted = 1u << 31,
};

// The list itself is the column's code table.
struct RFDropDownListSettings {
    RFFlags<RFDropDownListOption> options;
};

enum class RFCheckBoxOption : uint32_t {
    scale = 1u << 28,
    threeD = 1u << 29,
    hasOther = 1u << 30, // a third state
    leftText = 1u << 31,
};

struct RFCheckBoxSettings {
    RFFlags<RFCheckBoxOption> options = RFCheckBoxOption::scale;
    std::u16string text, on, off, other;
};

enum class RFRadioButtonsOption : uint32_t {
    scale = 1u << 29,
    threeD = 1u << 30,
    leftText = 1u << 31,
};

// One button for each entry of the column's code table, in as many columns as the column's limit says.
struct RFRadioButtonsSettings {
    RFFlags<RFRadioButtonsOption> options = RFRadioButtonsOption::scale;
};

enum class RFDropDownOption : uint32_t {
    validation = 1u << 17,
    suggest = 1u << 18,
    append = 1u << 19,
    autoRetrieve = 1u << 20,
    useAsBorder = 1u << 21, // the arrow is always shown
    required = 1u << 22,
    nilIsNull = 1u << 23,
    hSplitScroll = 1u << 24,
    hScrollBar = 1u << 25,
    lowerCase = 1u << 26,
    upperCase = 1u << 27,
    showList = 1u << 28,
    vScrollBar = 1u << 29,
    autoHScroll = 1u << 30,
    allowEdit = 1u << 31,
};

// The list is a report of its own.
struct RFDropDownSettings {
    RFFlags<RFDropDownOption> options = {RFDropDownOption::useAsBorder, RFDropDownOption::autoRetrieve};
    std::u16string name; // of the child report
    std::u16string displayColumn, dataColumn;
    int16_t percentWidth = 100; // of the list, measured by the column
    int16_t lines = 0;          // of the list; 0: as many as there is room for
};

enum class RFEditMaskOption : uint32_t {
    useEllipsis = 1u << 24,
    calendar = 1u << 25,
    useFormat = 1u << 26,
    codeTable = 1u << 27,
    readOnly = 1u << 28,
    spin = 1u << 29,
    autoSkip = 1u << 30,
    required = 1u << 31,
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
    RFFlags<RFEditMaskOption> options;
    RFProperty mask;
    std::u16string spinRange; // "lowest~highest"
    int16_t spinIncrement = 0;
    RFCalendarColors calendar;
    bool isCalendarRight = false; // aligned with the right edge of the column
    bool focusRectangle = true;
};

enum class RFInkEditOption : uint32_t {
    required = 1u << 19,
    nilIsNull = 1u << 20,
    displayOnly = 1u << 21,
    vScrollBar = 1u << 24,
    hScrollBar = 1u << 25,
    autoVScroll = 1u << 26,
    autoHScroll = 1u << 27,
    autoSelect = 1u << 29,
    lowerCase = 1u << 30,
    upperCase = 1u << 31,
};

enum class RFInkEditFlag : uint16_t {
    editBar = 1 << 0,
    insertAsText = 1 << 1,
    useMouseForInput = 1 << 2,
    focusRectangle = 1 << 3,
};

struct RFInkEditSettings {
    RFFlags<RFInkEditOption> options = RFInkEditOption::autoSelect;
    RFFlags<RFInkEditFlag> flags = {RFInkEditFlag::insertAsText, RFInkEditFlag::focusRectangle};
    std::u16string factoid; // what the recogniser expects
    int32_t recognitionTimer = 0;
    int16_t inkMode = 0;
    int16_t zoomFactor = 1;
};

enum class RFRichEditOption : uint32_t {
    required = 1u << 19,
    requiredToo = 1u << 24, // stands for the same; both are set, either counts
    nilIsNull = 1u << 25,
    displayOnly = 1u << 26,
    vScrollBar = 1u << 27,
    hScrollBar = 1u << 28,
    autoVScroll = 1u << 29,
    autoHScroll = 1u << 30,
    autoSelect = 1u << 31,
};

struct RFRichEditSettings {
    RFFlags<RFRichEditOption> options = RFRichEditOption::autoSelect;
    bool focusRectangle = true;
};

// In the order of RFEditStyle's bits.
using RFEditStyleSettings =
    std::variant<RFEditSettings, RFDropDownListSettings, RFCheckBoxSettings, RFRadioButtonsSettings, RFDropDownSettings,
                 RFEditMaskSettings, RFInkEditSettings, RFRichEditSettings>;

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
