// A dialog, made from a table in resources/dialogs/: modal on its own, or a page of a sheet or of a host's window. Its
// controls go by their numbers; one that is missing or of another kind does nothing and answers nothing.
// Make one only where CVWindow::isPossible().
#pragma once

#include "platform/draw/pictures/picture.h"
#include "platform/windows/input.h"
#include "platform/windows/parent.h"
#include "resources/dialogs/template.h"

#include <memory>
#include <string>
#include <vector>

enum class CVNotice : std::int8_t {
    clicked,  // a button or check box. Enter is OK's click; Escape and closing the window are Cancel's.
    changed,  // a text, or the number of a spin or bar
    selected, // an entry of a list
    picked,   // an entry of a list, by a click or the space bar: arrow keys alone do not pick
    focusGot,
    focusLost,
};

// Hears what users do, not what it does itself.
class CVDialogOwner {
public:
    virtual ~CVDialogOwner() = default;
    virtual void noticed(int id, CVNotice notice) = 0;
    virtual bool keyPressed(int /*id*/, const CVKeyStroke&) { return false; } // true: the control does not get it
    virtual void wheelTurned(int /*angle*/) {}
    virtual void paint(int /*id*/, CVDevice&, CVSize) {}
};

struct CVListEntry {
    std::u16string text;
    CVPicture picture = {}; // a colour, a line style, a kind of chart
};

struct CVDialogFont {
    std::u16string face;
    int points;         // as a report counts them, which knows 96 pixels to the inch
    int linePixels = 0; // from one row of labels to the next
};

class CVDialog {
public:
    CVDialog(const CVDialogTemplate& table, CVDialogOwner& owner);
    ~CVDialog();
    CVDialog(const CVDialog&) = delete;

    void setTitle(std::u16string_view title);
    // Modal, until end() gives the result. 0 at once when nobody is there.
    int run(const CVParent& owner = {});
    void end(int result);
    // Fills a window as its page, which leaves Enter and Escape to that window.
    void showInside(const CVParent& parent);
    CVParent asParent() const;
    CVDialogFont font() const;
    bool isShown() const;

    // All controls
    std::u16string text(int id) const;
    void setText(int id, std::u16string_view text);
    void setSpokenName(int id, std::u16string_view name); // for screen readers, where the text does not say enough
    void setShown(int id, bool isShown);
    void setEnabled(int id, bool isEnabled);
    bool isEnabled(int id) const;
    void focus(int id);  // selects the text of an edit
    int focused() const; // 0: none
    void click(int id);  // as a user would; nothing when it is hidden or disabled

    // A check box is 0 or 1, a list the index of its entry or -1, a spin or bar its number.
    int value(int id) const;
    void setValue(int id, int value);
    void setRange(int id, int lowest, int highest, int step = 1, int page = 10);
    void setEntries(int id, const std::vector<CVListEntry>& entries); // none is selected
    void setLimit(int id, int characters);
    // Replaces the selection in an edit of several lines. These characters of the new text are selected then.
    void insert(int id, std::u16string_view text, size_t selectedFrom = 0, size_t selectedCount = 0);
    void select(int id, size_t from, size_t count); // in an edit of several lines
    void repaint(int id);
    CVParent place(int id) const;

private:
    class Frame;
    std::unique_ptr<Frame> m_frame;
};
