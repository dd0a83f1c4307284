// Every column keeps the keyboard layout and the input method that it was last typed with, and begins with a layout for
// its direction of writing.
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
    std::map<int, Keys> m_keys; // by column
    int m_column = 0;
};
