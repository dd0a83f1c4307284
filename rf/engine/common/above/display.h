// What the model tells whoever shows it. Without a window there is nothing to paint again, and asking does no harm.
#pragma once

class RFGob;

class RFDisplay {
public:
    virtual ~RFDisplay() = default;

    virtual bool isInWindow() const = 0; // also in that of a data store, which nobody sees
    virtual void InvalidateAll(bool erases = true) = 0;
    // One object in a row counted from 0, or wherever it can be seen.
    virtual void RefreshObject(const RFGob&, int row) = 0;
    // A drop-down shows its arrow while it is the current item and the window has the focus.
    virtual void RefreshCurrentDropDown() = 0;
    virtual void ShowCurrentRow() = 0; // draws its mark again
};
