#include "letter.h"

#include "files.h"
#include "text.h"

#include <rowframe/dialogs.h>
#include <rowframe/rich_text.h>

#include <bit>
#include <filesystem>
#include <regex>

namespace {

namespace fs = std::filesystem;

std::string partOf(RFWindow window, uint32_t choosing) {
    rfSendMessage(window, choosing, 0, 0);
    std::u16string text(size_t(rfSendMessage(window, RF_RT_GETTEXTLENGTH, 0, 0)) + 1, u'\0');
    rfSendMessage(window, RF_RT_GETTEXT, 0, std::bit_cast<int64_t>(text.data()));
    return toUtf8(text.c_str());
}

// As the library writes a definition: by hand nobody marks the backslashes.
std::string inQuotesOfWriter(const std::string& text) {
    std::string escaped;
    for (const char c : inQuotes(text))
        escaped.append(c == '\\', '~').push_back(c);
    return escaped;
}

// False when the text does not stand there, or not once.
bool replace(std::string& definition, const std::string& old, const std::string& text) {
    for (const auto write : {inQuotes, inQuotesOfWriter}) {
        const std::string written = write(old);
        const size_t at = definition.find(written);
        if (at == definition.npos || definition.find(written, at + 1) != definition.npos)
            continue;
        definition.replace(at, written.size(), write(text));
        return true;
    }
    return false;
}

// The RTF file that a definition names.
fs::path initialFile(const std::string& name, const std::string& definition) {
    const std::regex attribute(R"x(richtext\.initialfile\s*=\s*"([^"]+)")x", std::regex::icase);
    std::smatch found;
    return std::regex_search(definition, found, attribute) ? fs::path(name).parent_path() / found.str(1) : fs::path();
}

} // namespace

Letter::Letter(const Report& report, std::string definition)
    : m_report(report), m_definition(std::move(definition)), m_kept(texts()), m_seen(m_kept) {}

Letter::Texts Letter::texts() const {
    if (m_report.answerTo("rowframe.processing") != "7")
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
        if (changed[part] != m_kept[part] && !replace(definition.text, inQuotes(m_kept[part]), inQuotes(changed[part])))
            return std::nullopt;
    return definition;
}

bool Letter::asks(const std::string& text, const char16_t* button) const {
    return rfAskUser(m_report.window(), toUtf16(text).c_str(), button) == 1;
}

// Who closes the window again as it is does not want to save the letter.
bool Letter::mayClose() {
    const Texts now = texts();
    if (now == m_kept)
        return true;
    const std::optional<File> file = fileWith(now);
    if (file && std::exchange(m_seen, now) != now) {
        if (!asks("The letter has changed.\n\nSave it in " + file->name + "?", u"&Save the Letter"))
            return false;
        writeFile(file->name, file->text);
        m_kept = now;
        return true;
    }
    return asks(file ? "The letter is not saved.\n\nClose the window all the same?"
                     : "The letter has changed, and only a file of -o with the ending .srf would keep it.\n\n"
                       "Close the window all the same?",
                u"Close &Without Saving");
}
