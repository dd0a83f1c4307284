// Every column keeps the keyboard layout that it was last typed in, and begins with one for its direction of writing.
#pragma once

#include <map>

class RFColumnLayouts {
public:
    // The keys go to this column now; 0 for none.
    void enter(int column, bool isRightToLeft);

private:
    std::map<int, int> m_layouts; // by column
    int m_column = 0;
};
