// What a dialog is made of. Controls stand in the cells of a grid and take the room that their texts need, in any font.
// The order of a table is that of the Tab key; the mnemonic of a label leads to the control behind it.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

enum class CVControlKind : std::int8_t {
    label,
    field, // a text in a frame that cannot be changed
    group, // a titled frame with a grid of its own
    panel, // the same without frame
    button,
    checkBox,
    edit,
    lines,
    spin,   // a whole number with arrows
    arrows, // those alone, beside an edit: its value is the last step, 1 for up or -1
    list,
    gallery, // a list of large pictures
    dropList,
    editableList,
    barAcross,
    barDown,
    picture, // painted by the dialog's owner
    place,   // for a window, which fills it
};

inline constexpr int kOkButton = 1, kCancelButton = 2, kNoId = -1;

struct CVCell {
    int row = -1, column = 0; // no row: among the buttons at the foot of the dialog
    int rows = 1, columns = 1;
};

struct CVControl {
    int id;
    CVControlKind kind;
    // "&" marks the mnemonic. Where none is shown, screen readers say it instead of the label before the control.
    std::u16string_view text = {};
    CVCell cell = {};
    int inside = 0; // the id of a group or panel further up in the table
    // The least room, in characters and lines. Controls that name one get what the dialog has to spare that way.
    int width = 0, height = 0;
};

struct CVDialogTemplate {
    std::u16string_view title;
    std::span<const CVControl> controls;
};
