// Which pages of a report are printed: "1-3,5", and of those all, the even or the odd ones by the number that they
// bear.
#pragma once

#include <string_view>
#include <vector>

class RFPageRanges {
public:
    enum class Include { all = 0, even = 1, odd = 2 };

    // An empty text means every page. After an error the ranges before it count, and there may be none.
    RFPageRanges(std::u16string_view text, Include include);

    bool isSound() const { return m_isSound; }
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
