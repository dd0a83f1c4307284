/*
 * Collects what the library logs, and words failures for the terminal or a message box. onLog says
 * warnings at once and puts errors into a shared list; sayWaitingErrors, withWaitingErrors and
 * sayFailure each empty that list, so an error is told by whichever of them runs first. Lines for
 * the terminal go through asLine, which puts the names from nameWork in front, while mendOf finds
 * advice by known words in a failure. markedError needs none of that state: it works on a text and
 * an error that names a place in it.
 */
#include "app/failures.h"

#include "app/progress.h"
#include "app/text.h"

#include <rowframe.h>

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <ranges>
#include <utility>

namespace {

std::vector<std::string> waitingErrors, workNames;
std::mutex waitingErrorsMutex; // a window saves on another thread

// Takes the whole list out and lets go of the lock on return, so that a thread that logs need not
// wait while the caller prints.
std::vector<std::string> takeWaitingErrors() {
    const std::lock_guard lock(waitingErrorsMutex);
    return std::exchange(waitingErrors, {});
}

// One line that names what it is about. What a driver says may have several; those that begin with blanks show a place.
std::string asLine(const std::string& text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    std::string message;
    for (size_t i = 0; i < text.size(); ++i) {
        // A line end becomes one blank if the next line starts with a word: "a\r\nb" gives "a b",
        // where the \r is added first and erased again with the \n. If blanks follow, the break
        // stays, and with it the indented line.
        const bool isEnd = text[i] == '\r' || text[i] == '\n';
        if (isEnd && i + 1 < text.size() && kBlanks.find(text[i + 1]) == kBlanks.npos)
            message.erase(message.find_last_not_of(kBlanks) + 1).push_back(' ');
        else
            message += text[i];
    }
    if (!workNames.empty() && message.starts_with(workNames.front())) // the place of a mistake in it
        return message;
    // Backwards, because each name goes in front of the last one: a report and a database give
    // "report: database: message". A name that the message has already is not repeated.
    for (const std::string& name : workNames | std::views::reverse)
        if (message.find(name) == message.npos)
            message.insert(0, name + ": ");
    return message;
}

void onLog(int32_t severity, const char16_t* words) {
    constexpr int32_t kWarning = 3;
    constexpr std::string_view kUsualTitle = "Rowframe Error: ";
    std::string text = toUtf8(words);
    // In front of the title the log names the report and the database, which are known here.
    const size_t title = severity < kWarning ? text.find("Error: ") : text.npos;
    // "sales: shop: Rowframe Error: no table" is cut behind the last ": " before the title, and
    // the step below takes the title, which leaves "no table". A warning has no title here and
    // keeps its start.
    if (const size_t names = text.rfind(": ", title); title != text.npos && names != text.npos)
        text.erase(0, names + 2);
    if (text.starts_with(kUsualTitle))
        text.erase(0, kUsualTitle.size());
    // Lower numbers are graver: below 3 an error waits, once even if it is logged twice, 3 is said
    // now, and anything above is dropped.
    if (severity == kWarning)
        return Progress::say("rowframe: warning: " + asLine(text));
    const std::lock_guard lock(waitingErrorsMutex);
    if (severity < kWarning && std::ranges::find(waitingErrors, text) == waitingErrors.end())
        waitingErrors.push_back(text);
}

// Lines count from 1, and a number beyond the end gives the last line. Control characters become
// blanks, one for one: columns stay right, and a tab cannot push the mark aside.
std::u16string lineOf(std::u16string_view text, size_t number) {
    for (; number > 1 && text.find(u'\n') != text.npos; --number)
        text.remove_prefix(text.find(u'\n') + 1);
    std::u16string line(text.substr(0, text.find(u'\n')));
    std::ranges::replace_if(
        line, [](char16_t c) { return c < u' '; }, u' ');
    return line;
}

// "Line 3  Column 18: ", which stands in front of the marked line already.
std::string withoutPlace(const std::string& error) {
    const size_t end = error.find(": ");
    return error.starts_with("Line ") && end != error.npos ? error.substr(end + 2) : error;
}

// PostgreSQL's driver ends its errors with words that tell nothing, or with empty lines.
std::string withoutDriversEnd(std::string failure) {
    for (const std::string_view end :
         {";\nError while executing the query", ";\nNo query has been executed with that handle"})
        if (const size_t at = failure.find(end); at != failure.npos)
            failure.erase(at, end.size());
    // If nothing but line ends is left, find_last_not_of gives npos, and npos + 1 is 0, so the
    // whole text goes.
    return failure.erase(failure.find_last_not_of("\r\n") + 1);
}

} // namespace

std::string_view mendOf(const std::string& failure) {
    constexpr std::string_view kPassword =
        "Give the password in ROWFRAME_PASSWORD, or as PWD= in a file for --db @FILE.";
    constexpr std::string_view kSigns =
        "In a file for --db @FILE, a password with a semicolon stands in braces: PWD={...}.";
    constexpr std::string_view kDriver =
        "--db needs a Driver={...}, and \"odbcinst -q -d\" lists those that there are.";
    // Tried from the top; the first whose left text stands anywhere in the failure, in the same
    // case, gives the advice. With NO the server got no password, with YES it got one and refused
    // it.
    constexpr std::pair<std::string_view, std::string_view> kMends[] = {
        {"the connection only reads", "Add --update if the report may do that."},
        {"no password supplied", kPassword},
        {"using password: NO", kPassword},
        {"password authentication failed", kSigns},
        {"using password: YES", kSigns},
        {"Can't open lib", kDriver},
        {"Data source name not found", kDriver},
    };
    const auto* const mend =
        std::ranges::find_if(kMends, [&](const auto& each) { return failure.find(each.first) != failure.npos; });
    return mend == std::end(kMends) ? "" : mend->second;
}

// The order counts: asLine puts the names in front in this order, and takes only the first for one
// that a message may already begin with.
void nameWork(std::vector<std::string> names) {
    std::erase(names, "");
    workNames = std::move(names);
}

void listenToLibrary() {
    rfInitLog(onLog);
}

void sayWaitingErrors() {
    for (const std::string& error : takeWaitingErrors())
        Progress::say("rowframe: " + asLine(error));
}

bool hasWaitingErrors() {
    const std::lock_guard lock(waitingErrorsMutex);
    return !waitingErrors.empty();
}

std::string withWaitingErrors(std::string what) {
    // Compared without its place, because a failure from markedError has the error's words but
    // gives the line and column in another form.
    for (const std::string& error : takeWaitingErrors())
        if (what.find(withoutPlace(error)) == what.npos)
            what += "\n\n" + error;
    return what;
}

std::string sayFailure(const std::string& what) {
    std::string all;
    // Prints with the start but collects without it, so that the result can also go into a message
    // box.
    const auto say = [&](const std::string& start, const std::string& text) {
        Progress::say(start + text);
        all += (all.empty() ? "" : "\n\n") + text;
    };
    // The driver's end has to go first: it is found by its line break, which asLine would turn
    // into a blank.
    say("rowframe: ", asLine(withoutDriversEnd(what)));
    for (const std::string& error : takeWaitingErrors())
        if (what.find(withoutPlace(error)) == what.npos)
            say("rowframe: ", asLine(error));
    if (const std::string_view mend = mendOf(what); !mend.empty())
        say("  ", std::string(mend));
    return all;
}

std::string markedError(const std::string& name, const std::string& text, const std::string& error) {
    constexpr size_t kShownBefore = 50, kShownBehind = 24;
    size_t number = 0, column = 0;
    if (std::sscanf(error.c_str(), "Line %zu Column %zu", &number, &column) != 2)
        return name + ": " + error;
    // The column is the one behind the last word that was read.
    const std::u16string line = lineOf(toUtf16(text), number);
    // Column 18 is index 17. A column behind the end of the line is held at the end, and so is 0,
    // since 0 - 1 wraps round to the largest size_t.
    const size_t place = std::min(column - 1, line.size());
    // Long lines are cut around the place: index 70 starts the excerpt at 20, with "..." in front.
    // The dots are part of before, so the width that indents the mark includes them.
    const size_t start = place > kShownBefore ? place - kShownBefore : 0;
    const std::string before = (start > 0 ? "..." : "") + toUtf8(line.substr(start, place - start).c_str());
    const std::string behind =
        toUtf8(line.substr(place, kShownBehind).c_str()) + (place + kShownBehind < line.size() ? "..." : "");
    return name + ":" + std::to_string(number) + ":" + std::to_string(column) + ": " + withoutPlace(error) + "\n    " +
           before + behind + "\n    " + std::string(terminalWidth(before), ' ') + "^";
}
