/*
 * Matches trace subjects against a list from the environment and prints their lines, each with its
 * subject's name in front.
 */
#include "platform/trace.h"

#include "platform/rows_by.h"

#include <QString>
#include <cstdio>

namespace {

constexpr CVRowsBy<CVTraced, const char*> kNames({"keys", "layout", "statements"});

} // namespace

bool cvIsTraced(CVTraced subject) {
    // Read once, at the first question. Names are not trimmed, so a space after a comma prevents a
    // match.
    static const QStringList wanted = qEnvironmentVariable("ROWFRAME_TRACE").split(u',');
    return wanted.contains(QLatin1StringView(kNames[subject]));
}

void cvTellTrace(CVTraced subject, std::u16string_view line) {
    // Line breaks and runs of spaces become single spaces.
    std::fprintf(stderr, "%s: %s\n", kNames[subject], QStringView(line).toString().simplified().toUtf8().constData());
}
