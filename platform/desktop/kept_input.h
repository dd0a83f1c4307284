// Keys and clicks that come while long work runs, of which nobody could make anything. They wait, and arrive in their
// order when it is over, where they were meant to go. When that is gone, they are left out until the next click that
// has a place. Only the button that ends the work has its clicks at once, and so has Esc.
#pragma once

#include "platform/draw/geometry.h"

#include <functional>
#include <optional>

class QEvent;
class QWidget;

// Asked when the work is over.
struct CVStillMeant {
    std::function<bool()> keys; // whether they still go where they went before
    // How far that has moved which was seen at a point of the screen. Nothing when it is gone.
    std::function<std::optional<CVPoint>(CVPoint)> click;
    std::function<void()> tellLoss; // a text was left out
};

class CVKeptInput {
public:
    // Esc counts once the box can be seen. What was pressed before was not meant for it.
    CVKeptInput(QWidget& box, std::function<void()> escape, CVStillMeant isStillMeant);
    // Without a box. When the work is over, this takes also what nobody has read yet.
    explicit CVKeptInput(CVStillMeant isStillMeant);
    ~CVKeptInput();
    CVKeptInput(const CVKeptInput&) = delete;

    static bool isWaiting();   // a key or a click that nobody has got yet
    static bool isHandingOn(); // the work is over
    static bool isComing();    // somebody is in the middle of typing them

    // A window that was busy reads several keys at once. The letter of a dead key comes at once then, and those that
    // were typed before it wait in a queue: "\u00EDLus" for "Lu\u00EDs". True when it has been put behind them, and
    // comes again.
    static bool putsBehindKeys(const QEvent& letter);
    static void keyHasCome();
};
