// Keys and clicks that come while long work runs, of which nobody could make anything. They wait, and arrive in their
// order when it is over, unless something else stands where they were meant to go. Only a box that shows the work has
// its clicks at once, and Esc, which ends the work.
#pragma once

#include <functional>

class QWidget;

// Whether keys still go where they went before the work, and whether clicks still hit what was seen there.
struct CVStillMeant {
    std::function<bool()> keys, clicks;
};

class CVKeptInput {
public:
    // Esc counts once the box can be seen. What was pressed before was not meant for it.
    CVKeptInput(QWidget& box, std::function<void()> escape, CVStillMeant isStillMeant);
    explicit CVKeptInput(CVStillMeant isStillMeant); // without a box
    ~CVKeptInput();
    CVKeptInput(const CVKeptInput&) = delete;

    static bool isWaiting(); // a key or a click that nobody has got yet
    static bool isComing();  // somebody is in the middle of typing them
};
