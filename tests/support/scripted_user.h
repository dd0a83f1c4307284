// Somebody at the screen, for as long as this object lives. Keys and clicks take the way that a desktop's would: to the
// window in front, which is the modal dialog when one is open, and there to whatever has the focus or lies at the
// point.
//
//     user.inNextDialog([&] { user.type(u"id > 2"); user.press("Return"); });
//     askForFilter();
//
// Message boxes are read, kept in `messages` and confirmed. A dialog that nobody expects or that stays open fails the
// test.
#pragma once

#include "platform/draw/geometry.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class QWidget;

class ScriptedUser {
public:
    static constexpr int kWindow = 0; // in place of a control's number: the window in front

    ScriptedUser();
    ~ScriptedUser();

    void inNextDialog(std::function<void()> script);
    void inNextMessageBox(std::function<void()> script); // before it is confirmed
    std::vector<std::string> messages;
    std::string lastMessageTitle;

    void type(std::u16string_view text); // a tab and a line feed are those keys
    void press(const char* keys);        // "Tab", "Shift+Tab", "Alt+V", "Ctrl+End", "Escape"; several with ", "

    // Points count from the corner of a control.
    void click(int control);
    void click(int control, CVPoint point);
    void doubleClick(int control, CVPoint point);
    void pressMouse(int control, CVPoint point);
    void moveMouse(int control, CVPoint point);
    void releaseMouse(int control, CVPoint point);
    void drag(int from, CVPoint start, int to, CVPoint end);
    void turnWheel(int notches);                    // above 0 is away from the user
    void pick(int list, std::u16string_view entry); // the first that begins so; also a tab of a sheet

    // What can be seen
    std::string title() const;
    std::string text(int control) const;
    std::string selectedText(int control) const;
    std::vector<std::string> entries(int list) const;
    bool sees(int control) const;
    bool isEnabled(int control) const;
    bool isTicked(int control) const;
    int focused() const;                       // the number of the control, or 0
    std::vector<std::string> cutTexts() const; // labels and buttons that have less room than they need
    void photograph(const std::string& file) const;

    QWidget* widget(int control) const;
    void wait(); // until what was posted is done

private:
    class Watcher;
    std::unique_ptr<Watcher> m_watcher;
};
