// Shows the mouse pointer that asks for patience while it lives. Several may lie within each other.
#pragma once

class CVWaitCursor {
public:
    CVWaitCursor();
    ~CVWaitCursor();
    CVWaitCursor(const CVWaitCursor&) = delete;
};
