// What the model tells whoever shows it. Without a window there is nothing to paint again, and asking does no harm.
#pragma once

class RFGob;

class RFDisplay {
public:
    virtual ~RFDisplay() = default;

    virtual bool isInWindow() const = 0; // also in that of a data store, which nobody sees
    virtual void invalidateAll(bool erases = true) = 0;
    // One object in a row counted from 0, or wherever it can be seen.
    virtual void refreshObject(const RFGob&, int row) = 0;
    // Draws the current item again, with its focus, or the arrow of a drop-down.
    virtual void refreshCurrentItem() = 0;
    // The current item, its text or its place may be another one now.
    virtual void editorChanged() = 0;
    virtual void finishComposing() = 0;     // what an input method still holds becomes the typed text
    virtual void finishWriting() = 0;       // what stands in the editor of a letter becomes the text of its band
    virtual void forget(const RFGob&) = 0;  // it is about to go
    virtual void ShowCurrentRow() = 0;      // draws its mark again
    virtual void scrollToCurrentItem() = 0; // for a message about it
};
