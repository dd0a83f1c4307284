#include "rf/control/rows/quick_filter.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <set>

namespace {

// 0 when the text has no wild cards to escape.
char16_t escapeFor(std::u16string_view text) {
    constexpr std::u16string_view kCandidates = u"!@#$^&*()+`-=[];:\",./<>?{}|abcdefghijklmnopq";
    if (text.find_first_of(u"%_") == text.npos)
        return 0;
    const size_t unused = kCandidates.find_first_not_of(text);
    return kCandidates[unused == kCandidates.npos ? 0 : unused];
}

std::u16string containing(std::u16string_view column, std::u16string_view text) {
    const char16_t escape = escapeFor(text);
    std::u16string pattern;
    for (const char16_t c : text) {
        if (escape && (c == u'%' || c == u'_' || c == escape))
            pattern += escape;
        if (c == u'\'' || c == u'~')
            pattern += u'~';
        pattern += c;
    }
    const std::u16string clause = escape ? u" escape '" + std::u16string(1, escape) + u"'" : u"";
    return u"lower(upper(string(" + std::u16string(column) + u"))) like '%" + pattern + u"%'" + clause;
}

// The small-letter spellings of a text that the filter must compare. Converting to capitals first makes ς and σ the
// same. In Turkish, the small letter of I is ı, so both i and ı are tried.
std::set<std::u16string> spellingsOf(std::u16string_view text) {
    const std::u16string spelled = ShrLowerLocale(ShrUpperLocale(text));
    std::set<std::u16string> spellings = {spelled};
    for (const auto& [from, to] : {std::pair(u'i', ShrLowerLocale(u'I')), {ShrLowerLocale(u'I'), u'i'}}) {
        std::u16string other = spelled;
        std::ranges::replace(other, from, to);
        spellings.insert(other);
    }
    return spellings;
}

} // namespace

void rfQuickFilter(RFRowframe& report, std::span<const std::u16string> columns, std::u16string_view text) {
    std::u16string search;
    for (const std::u16string& column : columns)
        for (const std::u16string& wanted : spellingsOf(text))
            if (!column.empty() && !text.empty())
                search += (search.empty() ? u"(" : u" or (") + containing(column, wanted) + u")";
    if (search.empty())
        return report.ApplyPendingFilter();
    const std::u16string own = report.SetFilterPending();
    report.SetFilter(own.empty() ? search : u"(" + own + u") and (" + search + u")");
    report.instance.stopIfEnded();
    report.ApplyFilter();
}
