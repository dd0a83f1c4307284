// Every column keeps the keyboard layout and the input method that it was last typed with, and begins with the
// layout that the user types with. Only a column from the right asks for a layout of its letters.
#pragma once

#include <map>
#include <string>

class RFColumnLayouts {
public:
    // The keys go to this column now; 0 for none.
    void enter(int column, bool isRightToLeft);

private:
    struct Keys {
        int layout = 0;
        std::u16string inputMethod;
    };
    int firstLayout(bool isRightToLeft, int active, int count);

    std::map<int, Keys> m_keys; // by column
    int m_lent = -1;            // the layout that a column from the right has asked for, and the user's own one before
    int m_own = 0;
    int m_column = 0;
};
