// Keys and clicks that come while long work runs, of which nobody could make anything. They wait, and arrive in their
// order when it is over. Only a box that shows the work has its clicks at once, and Esc, which ends the work.
#pragma once

#include <functional>

class QWidget;

class CVKeptInput {
public:
    // Esc counts once the box can be seen. What was pressed before was not meant for it.
    CVKeptInput(QWidget& box, std::function<void()> escape);
    ~CVKeptInput();
    CVKeptInput(const CVKeptInput&) = delete;
};
