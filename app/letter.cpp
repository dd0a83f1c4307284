/*
 * Notices when the text of a letter has changed and brings the change back to the file that it
 * came from. The constructor remembers the texts and the contents of the files; saveOrGiveUp
 * compares them with the present state, lets changeWith choose between the definition and its RTF
 * file, and asks the user. If neither file can take the change, or the file has changed meanwhile,
 * saveElsewhere offers a new one. False from saveOrGiveUp means that the letter is neither saved
 * nor given up.
 */
#include "letter.h"

#include "codes.h"
#include "file_types.h"
#include "files.h"
#include "text.h"
#include "window_input.h"

#include <rowframe/dialogs.h>
#include <rowframe/files.h>
#include <rowframe/rich_text.h>

#include <algorithm>
#include <bit>
#include <cctype>
#include <filesystem>

namespace {

namespace fs = std::filesystem;

// The first message chooses the part that the following two refer to, so the order matters. The
// extra character holds the closing null, at which the conversion stops.
std::string partOf(RFWindow window, uint32_t choosing) {
    rfSendMessage(window, choosing, 0, 0);
    std::u16string text(size_t(rfSendMessage(window, RF_RT_GETTEXTLENGTH, 0, 0)) + 1, u'\0');
    rfSendMessage(window, RF_RT_GETTEXT, 0, std::bit_cast<int64_t>(text.data()));
    return toUtf8(text.c_str());
}

// A text between quotes, with its escapes undone.
struct QuotedText {
    std::string meaning;
    size_t end = 0; // behind the closing quote
};

// begin is the place of the opening quote, and only the same kind closes the text. "say ~"hi~""
// means say "hi"; a text that is never closed ends with the definition.
QuotedText readQuoted(std::string_view definition, size_t begin) {
    QuotedText text;
    size_t at = begin + 1;
    for (; at < definition.size() && definition[at] != definition[begin]; ++at) {
        const bool isEscape = definition[at] == '~' && at + 1 < definition.size();
        const char c = definition[isEscape ? ++at : at];
        text.meaning += !isEscape ? c : c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c;
    }
    text.end = std::min(at + 1, definition.size());
    return text;
}

// However it is written there. False when the text does not stand in the definition, or not once.
bool replace(std::string& definition, const std::string& old, const std::string& text) {
    // An empty text cannot be told from the other empty texts of a definition.
    if (old.empty())
        return false;
    size_t begin = definition.npos, size = 0;
    for (size_t quote = 0; (quote = definition.find_first_of("\"'", quote)) != definition.npos;) {
        // Goes from one whole text to the next, so a quote inside a text does not open another.
        // The meanings are compared, and so the escapes may be written differently.
        const QuotedText found = readQuoted(definition, quote);
        if (found.meaning == old) {
            if (begin != definition.npos)
                return false;
            begin = quote;
            size = found.end - quote;
        }
        quote = found.end;
    }
    if (begin == definition.npos)
        return false;
    definition.replace(begin, size, inQuotes(text));
    return true;
}

// The RTF file that a definition names.
fs::path initialFile(const std::string& name, const std::string& definition) {
    constexpr std::string_view kAttribute = "richtext.initialfile";
    const auto isSame = [](char c, char small) { return std::tolower(static_cast<unsigned char>(c)) == small; };
    const auto found = std::ranges::search(definition, kAttribute, isSame);
    const size_t value = definition.find_first_not_of(" \t\r\n=", size_t(found.end() - definition.begin()));
    if (found.empty() || value == definition.npos || definition[value] != '"')
        return {};
    // A relative name counts from the folder of the definition; an absolute one replaces that
    // folder.
    return fs::path(name).parent_path() / readQuoted(definition, value).meaning;
}

std::string contentOf(const std::string& file) {
    return fs::is_regular_file(file) ? readFile(file) : std::string();
}

} // namespace

Letter::Letter(const Report& report, std::string definition) : m_report(report), m_kept(texts()) {
    if (definition.empty() || isReportFile(definition) || m_kept == Texts())
        return;
    m_definition = {definition, contentOf(definition)};
    const std::string rtf = initialFile(definition, inUtf8(m_definition.found));
    // The RTF file counts as the source only if it still equals the body that the report shows.
    if (const std::string found = contentOf(rtf); !found.empty() && found == m_kept[0])
        m_rtf = {rtf, found};
}

bool Letter::isKeptIn(const Output& output) {
    return output.kind == Output::Kind::definition || output.saveAsType == RF_SAVE_REPORT;
}

Letter::Texts Letter::texts() const {
    if (m_report.answerTo("rowframe.processing") != kLetterStyle)
        return {};
    const RFWindow window = m_report.window();
    const std::string header = partOf(window, RF_RT_CHOOSEHEADER), footer = partOf(window, RF_RT_CHOOSEFOOTER);
    return {partOf(window, RF_RT_CHOOSEDETAIL), header, footer};
}

// Nothing is returned if the changes would need both files. With a new header found in the
// definition and a new body that stands only in the RTF file, both flags end up false.
std::optional<Letter::Change> Letter::changeWith(const Texts& changed) {
    if (m_definition.name.empty())
        return std::nullopt;
    std::string definition = inUtf8(m_definition.found);
    bool isInDefinition = true, isInRtf = !m_rtf.name.empty();
    for (size_t part = 0; part < kParts; ++part)
        if (changed[part] != m_kept[part]) {
            const bool isThere = replace(definition, m_kept[part], changed[part]);
            isInDefinition &= isThere;
            isInRtf &= !isThere;
        }
    if (isInRtf)
        return Change{&m_rtf, partOf(m_report.window(), RF_RT_CHOOSEDOCUMENT)};
    return isInDefinition ? std::optional(Change{&m_definition, std::move(definition)}) : std::nullopt;
}

int Letter::ask(const std::string& text, const char16_t* buttons) const {
    return rfAskUser(m_report.window(), toUtf16(text).c_str(), buttons);
}

namespace {
// The values follow the order of the buttons in both questions, save first. An answer that is
// neither of the two ends as false.
enum Answer { goBack, save, giveUp };
}

bool Letter::saveElsewhere(const std::string& why) const {
    const int answer =
        ask(why + "\n\nSave the letter as a definition, with the ending .srf?", u"&Save As...\nClose &Without Saving");
    if (answer != save)
        return answer == giveUp;
    const std::optional<ChosenFile> chosen = saveAs(m_report.window(), "letter.srf");
    // A copy in a format that does not keep the letter does not count as saving it.
    return chosen && isKeptIn(outputBeyondDialog(chosen->name).value_or(Output{.saveAsType = chosen->type}));
}

bool Letter::saveOrGiveUp() {
    const Texts now = texts();
    if (now == m_kept)
        return true;
    const std::optional<Change> change = changeWith(now);
    if (!change)
        return saveElsewhere("The letter is in no file yet.");
    // Reads the file anew at each call. A file that has been deleted reads as empty and so
    // normally counts as changed.
    const auto isOthers = [&] { return contentOf(change->file->name) != change->file->found; };
    if (!isOthers()) {
        const int count = m_report.rowCount();
        const std::string which = count > 1 ? "The text of all " + std::to_string(count) + " letters" : "The letter";
        const int answer = ask(which + " has changed.\n\nSave it in " + change->file->name + "?",
                               u"&Save the Letter\nClose &Without Saving");
        if (answer != save)
            return answer == giveUp;
    }
    if (isOthers()) // perhaps only since the question was asked
        return saveElsewhere("Somebody else has changed " + change->file->name + " while you wrote.");
    writeFile(change->file->name, change->text);
    // Both memories move on together; otherwise the next call would take this very write for
    // somebody else's, or ask again about a letter already saved.
    change->file->found = change->text;
    m_kept = now;
    return true;
}
