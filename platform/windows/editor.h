// The field in which people type, lying over the picture of a window. Undo, clipboard, dead keys and input methods are
// the desktop's own. Its owner sees every key and click first.
#pragma once

#include "platform/draw/color.h"
#include "platform/draw/text/font.h"
#include "platform/richtext/rich_text.h"
#include "platform/windows/input.h"

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

class CVWindow;

enum class CVEditCommand : std::int8_t { cut, copy, paste, clear, undo, redo };

struct CVEditorLook {
    enum class Kind : std::int8_t {
        line,
        lines,
        guided, // one line whose owner alone changes the text, as with a mask
        choice, // shows what was picked from a list
        rich,   // lines whose text is RTF; positions count the letters that are seen
    };
    Kind kind = Kind::line;
    CVFont font = {};
    CVColor text = kBlack, ground = kWhite;
    int alignment = 0; // 0 left, 1 right, 2 centred
    int limit = 0;     // of what keys can type; 0: none. A longer text that is put in or pasted stays whole.
    std::u16string (*letterCase)(std::u16string_view) = nullptr; // capitals of what is typed, or small letters
    bool isRightToLeft = false, isReadOnly = false, isPassword = false;
    bool wraps = true, hasHorizontalBar = false, hasVerticalBar = false; // of several lines
    bool keepsWheel = false;                                             // for lines that are out of view
    double pixelsPerInch = 96;                                           // of rich text
    bool hasMenu = true;
    bool menuPressesKeys = false; // an entry does what its key does, of which the owner hears first
    bool namesFields = false;     // of rich text: an input field shows its name and is edited as one letter

    bool operator==(const CVEditorLook&) const = default;
};

// In code units of the text.
struct CVSelection {
    std::size_t anchor = 0, caret = 0;

    std::size_t start() const { return std::min(anchor, caret); }
    std::size_t end() const { return std::max(anchor, caret); }
    bool operator==(const CVSelection&) const = default;
};

// What all of a selection of rich text has in common, or is to get: it leaves open what differs or is to stay.
struct CVSelectionFormat {
    CVRichFormat characters;
    std::optional<CVAlignment> alignment = {};
};

// What it takes of keys and clicks, the editor never gets.
class CVEditorOwner : public CVInputOwner {
public:
    virtual void edited() = 0; // not for setText
    virtual void rested() {}   // nothing was edited for a moment
    virtual void caretMoved() {}
    virtual void scrolled() {}               // lines, to keep the caret in view; not by the owner
    virtual void commanded(CVEditCommand) {} // a guided editor leaves these to its owner
};

class CVEditor {
public:
    // Hidden at first. It must go before its window.
    CVEditor(CVEditorOwner& owner, CVWindow& window);
    ~CVEditor();
    CVEditor(const CVEditor&) = delete;

    // Another kind keeps the text.
    void setLook(const CVEditorLook& look);
    const CVEditorLook& look() const;
    // Over this part of the picture. It has the keys whenever its window would, and gives them back when it is hidden.
    // With a frame around it where it covers what stands beside it.
    void show(const CVRect& place, bool isFramed = false);
    void hide();
    bool isShown() const;

    // Lines end as those of the last text that was set, with a line feed if that had no ends.
    std::u16string text() const;
    std::u16string plainText() const;       // in which positions count: of rich text the letters that are seen
    void setText(std::u16string_view text); // nothing is left to undo
    CVSelection selection() const;
    void select(CVSelection selection);
    void placeCaret(CVPoint inPicture);
    void finishComposing(); // what an input method still holds becomes text
    void dropComposing();   // or is given up

    // As a user would
    void type(std::u16string_view text);
    void press(CVKey key, CVHeldKeys held); // one that moves the caret, erases or breaks the line
    void run(CVEditCommand command);
    bool canUndo() const;
    bool canRedo() const;
    void forgetUndo();

    // Rich text (editor_formats.cpp). An alignment is set alone.
    CVSelectionFormat selectionFormat() const;
    void formatSelection(const CVSelectionFormat& format, RFFlags<CVTextStyle> changedStyles);

    // Lines as they are wrapped, from 0
    int lineCount() const;
    int lineOf(std::size_t position) const;
    CVSelection line(int index) const; // without its end
    int firstShownLine() const;
    void scrollLines(int count);
    void scrollTo(int top); // pixels of the text that are out of view above
    int scrolledTo() const;
    int textHeight() const; // in pixels, of several lines
    void showCaret();

private:
    class Fields;
    Fields* const m_fields; // end themselves once they are left
};
