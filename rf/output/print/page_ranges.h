// Which pages of a report are printed: "1-3,5", and of those all, the even or the odd ones by the number that they
// bear.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class RFPageRanges {
public:
    enum class Include { all = 0, even = 1, odd = 2 };

    // An empty text means every page.
    RFPageRanges(std::u16string_view text, Include include);

    // What to tell whoever wrote a text that is no list of pages: nobody knows which ones they want. Empty for a sound
    // one.
    static std::u16string faultOf(const std::u16string& text);
    bool contains(int page) const;
    bool includes(int numberOnPage) const;

private:
    struct Range {
        int from, to;
    };
    std::vector<Range> m_ranges;
    Include m_include;
    bool m_isSound = true;
};
