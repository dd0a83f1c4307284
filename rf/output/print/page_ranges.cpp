/*
 * Reads a list such as "1-3,5" in the constructor and answers from it which pages are printed.
 * Text that breaks off keeps the ranges read before the break and leaves m_isSound false, so
 * faultOf is to be asked before contains is relied on.
 */
#include "rf/output/print/page_ranges.h"

#include "runtime/text/scanner.h"

#include <algorithm>
#include <optional>

namespace {
constexpr int kMostPages = 1'000'000'000;

std::optional<int> takeNumber(ShrTokenizer& scanner) {
    const auto digits = scanner.next(ShrTokenClass::integer);
    if (!digits)
        return {};
    // A long number stops below kMostPages instead of overflowing: before each digit the value is
    // cut to 99,999,999, so the result is 999,999,999 at most.
    int number = 0;
    for (char16_t digit : *digits)
        number = std::min(number, kMostPages / 10 - 1) * 10 + (digit - u'0');
    return number;
}
} // namespace

RFPageRanges::RFPageRanges(std::u16string_view text, Include include) : m_include(include) {
    ShrTokenizer scanner(text);
    if (scanner.peek() == ShrTokenClass::end)
        return;
    do {
        const std::optional<int> from = takeNumber(scanner);
        std::optional<int> to = from;
        if (from && scanner.accept(u'-'))
            to = takeNumber(scanner);
        m_isSound = from && to;
        if (!m_isSound)
            return;
        m_ranges.push_back({*from, *to});
    } while (scanner.accept(u','));
    m_isSound = scanner.peek() == ShrTokenClass::end;
}

std::u16string RFPageRanges::faultOf(const std::u16string& text) {
    if (RFPageRanges(text, Include::all).m_isSound)
        return {};
    return u"The page range \"" + text + u"\" is no list like \"1-3,5\", so nothing is printed.";
}

bool RFPageRanges::contains(int page) const {
    // No ranges from a sound text means every page; no ranges from a faulty text means none.
    return (m_ranges.empty() && m_isSound) ||
           std::ranges::any_of(m_ranges, [page](const Range& range) { return range.from <= page && page <= range.to; });
}

bool RFPageRanges::includes(int numberOnPage) const {
    // For odd, 3 gives false == false, so it is included, and 4 gives false == true, so it is not.
    return m_include == Include::all || (m_include == Include::even) == (numberOnPage % 2 == 0);
}
