// Numbers that stand below each other show the same decimals: those that they have, and of an endless fraction, such as
// an average, the first ones.
#pragma once

#include <string>

class ShrCommonFormat {
public:
    static constexpr int kMostDecimals = 6; // that say something to people, but where a value would be 0

    void add(double number);

    bool isEmpty() const { return m_isEmpty; }
    int decimals() const;                      // that the numbers have, up to those
    std::u16string text(bool isRounded) const; // like endless fractions

private:
    int decimalsOfSmallest() const;

    double m_smallest = 0; // without its sign; no 0
    double m_least = 0, m_most = 0, m_scale = 1;
    int m_decimals = 0;
    bool m_isEmpty = true;
};
