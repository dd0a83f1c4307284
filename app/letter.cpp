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
    size_t begin = definition.npos, size = 0;
    for (size_t quote = 0; (quote = definition.find_first_of("\"'", quote)) != definition.npos;) {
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
    return fs::path(name).parent_path() / readQuoted(definition, value).meaning;
}

} // namespace

Letter::Letter(const Report& report, std::string definition)
    : m_report(report), m_definition(std::move(definition)), m_kept(texts()) {}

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

std::optional<Letter::File> Letter::fileWith(const Texts& changed) const {
    if (m_definition.empty() || isReportFile(m_definition))
        return std::nullopt;
    File definition{m_definition, inUtf8(readFile(m_definition))};
    const fs::path rtf = initialFile(m_definition, definition.text);
    const bool isLetterAlone = changed[1] == m_kept[1] && changed[2] == m_kept[2];
    if (isLetterAlone && fs::is_regular_file(rtf) && readFile(rtf) == m_kept[0])
        return File{rtf, changed[0]};
    for (size_t part = 0; part < kParts; ++part)
        if (changed[part] != m_kept[part] && !replace(definition.text, m_kept[part], changed[part]))
            return std::nullopt;
    return definition;
}

int Letter::ask(const std::string& text, const char16_t* buttons) const {
    return rfAskUser(m_report.window(), toUtf16(text).c_str(), buttons);
}

bool Letter::mayClose() {
    enum Answer { goBack, save, giveUp };
    const Texts now = texts();
    if (now == m_kept)
        return true;
    const std::optional<File> file = fileWith(now);
    const int answer = file ? ask("The letter has changed.\n\nSave it in " + file->name + "?",
                                  u"&Save the Letter\nClose &Without Saving")
                            : ask("The letter is in no file yet.\n\nSave it as a definition, with the ending "
                                  ".srf?",
                                  u"&Save As...\nClose &Without Saving");
    if (answer != save)
        return answer == giveUp;
    if (!file) {
        const std::optional<ChosenFile> chosen = saveAs(m_report.window(), "letter.srf");
        return chosen && isKeptIn(outputBeyondDialog(chosen->name).value_or(Output{.saveAsType = chosen->type}));
    }
    writeFile(file->name, file->text);
    m_kept = now;
    return true;
}
