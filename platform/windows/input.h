// Keys and the mouse, as windows and editors tell their owners of them.
#pragma once

#include "platform/draw/geometry.h"

#include <cstdint>
#include <optional>
#include <string>

// Keys by the numbers that hosts know them by. Letters and digits have the codes of their capitals.
enum class CVKey : std::uint8_t {
    none = 0, // the text came from an input method, or from a key without a number
    back = 8,
    tab = 9,
    enter = 13,
    escape = 27,
    space = 32,
    pageUp = 33,
    pageDown = 34,
    end = 35,
    home = 36,
    left = 37,
    up = 38,
    right = 39,
    down = 40,
    insert = 45,
    erase = 46,
    add = 107, // this and the next one only while Ctrl is held: else they are signs
    subtract = 109,
    decimal = 110, // of the numeric keypad
    f1 = 112,
    f2 = 113,
    f3 = 114,
    f4 = 115,
};

struct CVHeldKeys {
    bool shift = false, control = false, alt = false;

    bool operator==(const CVHeldKeys&) const = default;
    bool areNone() const { return *this == CVHeldKeys(); }
};

struct CVKeyStroke {
    CVKey key = CVKey::none;
    CVHeldKeys held = {};
    std::u16string text = {}; // that it types; empty for keys that steer
};

enum class CVMouseAction : std::int8_t { moved, pressed, released, doubleClicked };
enum class CVButton : std::int8_t { none, left, right, middle };

struct CVMouseEvent {
    CVMouseAction action = CVMouseAction::moved;
    CVButton button = CVButton::none;
    CVPoint point; // from the corner of the window's picture
    CVHeldKeys held = {};
    bool isLeftDown = false;
    std::optional<double> pressure = {}; // of a pen, from 0 to 1
    bool isEraserEnd = false;            // the pen is held upside down

    bool isLeft(CVMouseAction what) const { return action == what && button == CVButton::left; }
    // The second press of a double click is one, too.
    bool isLeftPress() const { return isLeft(CVMouseAction::pressed) || isLeft(CVMouseAction::doubleClicked); }
};

enum class CVPointerShape : std::int8_t {
    arrow,
    cross,
    beam,
    sizeRising,
    sizeVertical,
    sizeFalling,
    sizeHorizontal,
    upArrow,
    wait,
    forbidden,
    busy,
    help,
    move,
    hand,
    splitColumns,
    splitRows,
};

// Any of these may destroy the window.
class CVInputOwner {
public:
    virtual ~CVInputOwner() = default;
    // The last moment to hand the focus to another part of the window: the key follows it there.
    virtual void prepareForInput() {}
    // True when nobody else is to get it.
    virtual bool keyPressed(const CVKeyStroke&) { return false; }
    virtual bool mouseUsed(const CVMouseEvent&) { return false; }
};
