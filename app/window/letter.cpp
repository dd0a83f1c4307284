/*
 * Keeps track of the file that a letter's text came from, and writes the edited text back there or
 * to a file that the user picks. The constructor reads the three parts of the text from the window
 * and settles on one file for all of it, or on the definition and perhaps its RTF file. On saving,
 * keep compares the window with the text kept last, changeWith picks the file and its new content,
 * and the user is asked where that is needed. Then write stores it, unless the file no longer has
 * the content remembered from the last reading or writing.
 */
#include "app/window/letter.h"

#include "app/codes.h"
#include "app/failures.h"
#include "app/files.h"
#include "app/text.h"
#include "app/window/window_input.h"

#include <rowframe/dialogs.h>
#include <rowframe/files.h>
#include <rowframe/rich_text.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <stdexcept>
#include <strings.h>

namespace {

namespace fs = std::filesystem;

// What keeps a letter.
constexpr char16_t kTypes[] = u"Letter|*.srf|Text of the letter|*.rtf|Letter and its rows|*.kvr";

bool isRtf(const std::string& file) {
    return strcasecmp(fs::path(file).extension().c_str(), ".rtf") == 0;
}

// The text messages go to the part chosen last, so the choice has to come first. The extra
// character takes the closing null, at which c_str() ends the text again.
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

// The character at begin is the quote that also ends the text. From "a~"b" at 0 come the meaning
// a"b and the end 6: the tilde at 2 takes the quote at 3 along, and the one at 5 closes.
QuotedText readQuoted(std::string_view definition, size_t begin) {
    QuotedText text;
    size_t at = begin + 1;
    for (; at < definition.size() && definition[at] != definition[begin]; ++at) {
        const bool isEscape = definition[at] == '~' && at + 1 < definition.size();
        const char c = definition[isEscape ? ++at : at];
        text.meaning += !isEscape ? c : c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c;
    }
    // Without a closing quote the loop stops at the size, and one more would lie behind the text.
    text.end = std::min(at + 1, definition.size());
    return text;
}

// Replaces a text in the definition, whatever escapes it has there. False when it is not there just once.
bool replace(std::string& definition, const std::string& old, const std::string& text) {
    // An empty text would match each pair of quotes with nothing between them.
    if (old.empty())
        return false;
    size_t begin = definition.npos, size = 0;
    for (size_t quote = 0; (quote = definition.find_first_of("\"'", quote)) != definition.npos;) {
        const QuotedText found = readQuoted(definition, quote);
        if (found.meaning == old) {
            // With a second match nobody can tell which one is the letter, so the definition stays
            // as it is.
            if (begin != definition.npos)
                return false;
            begin = quote;
            size = found.end - quote;
        }
        // Going on behind the closing quote keeps quotes of the other kind inside a text from
        // being taken for the start of one.
        quote = found.end;
    }
    if (begin == definition.npos)
        return false;
    definition.replace(begin, size, inQuotes(text));
    return true;
}

// Where a definition names its RTF file, from the quote on.
size_t placeOfInitialFile(const std::string& definition) {
    constexpr std::string_view kAttribute = "richtext.initialfile";
    const auto isSame = [](char c, char small) { return std::tolower(static_cast<unsigned char>(c)) == small; };
    const auto found = std::ranges::search(definition, kAttribute, isSame);
    // Steps over blanks and the equals sign to the opening quote. If the attribute is missing, the
    // search starts at the end and finds nothing, so the checks below never read outside the text.
    const size_t value = definition.find_first_not_of(" \t\r\n=", size_t(found.end() - definition.begin()));
    return found.empty() || value == definition.npos || definition[value] != '"' ? definition.npos : value;
}

// As the definition names it.
std::string initialFileIn(const std::string& definition) {
    const size_t place = placeOfInitialFile(definition);
    return place == definition.npos ? std::string() : readQuoted(definition, place).meaning;
}

std::string contentOf(const std::string& file) {
    // A missing file and an empty one look the same to the callers: neither has anything that
    // could be lost.
    return fs::is_regular_file(file) ? readFile(file) : std::string();
}

// On a terminal it follows the program's name.
std::string asSentence(std::string reason) {
    reason[0] = char(std::toupper(static_cast<unsigned char>(reason[0])));
    return reason + (reason.ends_with('.') ? "" : ".");
}

bool keepsLetter(const Output& output) {
    return output.kind == Output::Kind::definition || output.saveAsType == RF_SAVE_REPORT;
}

// None in other reports.
LetterTexts textsOf(const Report& report) {
    if (report.answerTo("rowframe.processing") != kLetterStyle)
        return {};
    const RFWindow window = report.window();
    // Each call leaves its part chosen, so the letter itself is read last and stays chosen. The
    // result has it first all the same, and changeWith compares the parts by that order.
    const std::string header = partOf(window, RF_RT_CHOOSEHEADER), footer = partOf(window, RF_RT_CHOOSEFOOTER);
    return {partOf(window, RF_RT_CHOOSEDETAIL), header, footer};
}

} // namespace

Letter::Letter(const Report& report, const Options& options)
    : m_report(report), m_isForSome(!options.filter.empty() || !options.arguments.empty() || !options.changes.empty()),
      m_kept(textsOf(report)) {
    // Other reports end here, and so does a letter without any text. No file has a name then, so a
    // text typed later counts as being in none.
    if (m_kept == LetterTexts())
        return;
    // A file that the call names as output goes before the one that the letter was read from, and
    // the first such output wins.
    if (const auto own = std::ranges::find_if(options.outputs, keepsLetter); own != options.outputs.end()) {
        m_own = {own->file, contentOf(own->file)};
        m_isNamedByCall = m_isMeantForAll = true;
    } else if (isReportFile(options.report)) {
        m_own = {options.report, contentOf(options.report)};
    } else if (!options.report.empty()) {
        // The definition may hold the text itself or just name an RTF file, which findRtf looks
        // into.
        m_definition = {options.report, contentOf(options.report)};
        findRtf();
    }
}

// A letter is that of the file when this alone gives the same text, in whatever encoding it comes.
void Letter::findRtf() {
    // The name counts from the folder of the definition, not from the one that the program runs
    // in.
    const std::string name = initialFileIn(inUtf8(m_definition.found));
    const std::string file = (fs::path(m_definition.name).parent_path() / name).string();
    if (name.empty() || !fs::is_regular_file(file))
        return;
    // A small report with nothing but this RTF file shows how the window gives back its text. The
    // bytes of the file could not be compared with m_kept, as the window may write the same letter
    // differently.
    const Report alone({m_definition.name, "release 25; rowframe(processing=" + std::string(kLetterStyle) +
                                               " richtext.initialfile=" + inQuotes(name) +
                                               ") table(column=(type=long name=n dbname='n'))"});
    if (textsOf(alone)[0] == m_kept[0])
        m_rtf = {file, contentOf(file)};
}

std::optional<Letter::Change> Letter::changeWith(const LetterTexts& changed) {
    // A file of the letter's own takes everything, so no part has to be found in it. For a report
    // file the text stays empty, because write lets the report save itself.
    if (m_own)
        return Change{&*m_own, isReportFile(m_own->name) ? "" : wholeFor(m_own->name)};
    if (m_definition.name.empty())
        return std::nullopt;
    std::string definition = inUtf8(m_definition.found);
    bool isInDefinition = true, isInRtf = !m_rtf.name.empty();
    for (size_t part = 0; part < changed.size(); ++part)
        if (changed[part] != m_kept[part]) {
            // A changed part belongs to the definition if its old text is there just once, and
            // otherwise to the RTF file. One file has to take all changes: if the letter is in the
            // RTF file and a changed header in the definition, both flags end up false and the
            // result is none.
            const bool isThere = replace(definition, m_kept[part], changed[part]);
            isInDefinition &= isThere;
            isInRtf &= !isThere;
        }
    // The RTF file gets the whole document and not only the changed parts.
    if (isInRtf)
        return Change{&m_rtf, wholeFor(m_rtf.name)};
    return isInDefinition ? std::optional(Change{&m_definition, std::move(definition)}) : std::nullopt;
}

std::string Letter::wholeFor(const std::string& file) const {
    const OwnSize size(m_report.window());
    // The extension decides, in capitals or not: RTF files get the document, others the source of
    // the definition.
    return isRtf(file) ? partOf(m_report.window(), RF_RT_CHOOSEDOCUMENT) : m_report.definition();
}

// Why the change cannot be saved where the letter is.
std::string Letter::objectionTo(const std::optional<Change>& change) {
    // This has to stay the first check: keep uses the change without looking once there is no
    // objection.
    if (!change)
        return "The letter is in no file yet.";
    const File& file = *change->file;
    const std::string now = contentOf(file.name);
    // Compares the file with what was last read from it or written to it. One that is gone or
    // empty by now raises no objection, since nobody's text would be lost.
    return now.empty() || now == file.found ? "" : "Somebody else has changed " + file.name + " while you wrote.";
}

void Letter::write(const Change& change) {
    File& file = *change.file;
    // The exception ends up in keep, which turns it into the next question.
    if (const std::string objection = objectionTo(change); !objection.empty()) // since the question was asked
        throw std::runtime_error(objection);
    if (!isReportFile(file.name))
        writeFile(file.name, change.text);
    else if (m_report.saveAs(file.name, RF_SAVE_REPORT); !windowInput().hasDatabase)
        rfClearOriginalValues(m_report.window()); // the rows are saved
    // Read back from the disk and not taken from change.text, which is empty for a report file.
    // The next objectionTo compares with this.
    file.found = contentOf(file.name);
}

// What the user names is the letter's file from then on, and for nobody else.
bool Letter::writeElsewhere() {
    const fs::path old = m_own ? m_own->name : m_definition.name;
    // For "mail/offer.srf" the dialog suggests "mail/offer 2.srf", so that accepting it does not
    // hit the old file.
    const std::string name = old.empty() ? "letter.srf" : old.stem().string() + " 2.srf";
    const std::string suggested = (old.parent_path() / name).string();
    char16_t* const chosen = rfAskForFile(m_report.window(), kTypes, toUtf16(suggested).c_str());
    if (!chosen)
        return false;
    File file{toUtf8(chosen)};
    // The name has been converted into a string of its own by now, so the library's memory can go
    // back.
    rfStgFree(m_report.window(), chosen);
    // Whatever the chosen file holds counts as known, or write would object to replacing it.
    file.found = contentOf(file.name);
    write({&file, isReportFile(file.name) ? "" : wholeFor(file.name)});
    // Only after writing has worked: if it throws, the letter still belongs to its former file.
    // From here on changeWith prefers this file to the definition and the RTF file.
    m_own = std::move(file);
    m_isMeantForAll = true;
    return true;
}

// What the definition's text would be called, if the two were made together.
std::string Letter::ownRtf() const {
    // For "mail/offer.srf" this is "mail/offer.rtf", whether it exists or not.
    return fs::path(m_definition.name).replace_extension(".rtf").string();
}

std::string Letter::whoseRtf() const {
    std::error_code error;
    const std::string name = fs::path(m_rtf.name).filename().string();
    const fs::path folder = fs::path(m_definition.name).parent_path();
    for (const fs::directory_entry& other : fs::directory_iterator(folder.empty() ? "." : folder, error)) {
        // Files are compared by what they are and not by their names, as one file can be reached
        // by several. The definition itself is passed over, since it names the RTF file anyway.
        if (other.path().extension() != ".srf" || fs::equivalent(other.path(), m_definition.name, error))
            continue;
        const std::string named = initialFileIn(inUtf8(contentOf(other.path().string())));
        if (!named.empty() && fs::equivalent(folder / named, m_rtf.name, error))
            return name + " is the letter of " + other.path().filename().string() + ", too.";
    }
    // No other definition names it, but a file called like this definition may lie there unused:
    // "copy.srf" names "offer.rtf" although "copy.rtf" exists.
    const fs::path own = ownRtf();
    return fs::exists(own, error) && !fs::equivalent(own, m_rtf.name, error)
               ? "This letter is in " + name + ", although there is " + own.filename().string() + "."
               : std::string();
}

// A text that nobody else has written there is replaced without harm.
Letter::Answer Letter::askWhoseText(const std::string& owner, bool isClosing) const {
    const std::string own = fs::path(ownRtf()).filename().string(), shared = fs::path(m_rtf.name).filename().string();
    const std::string there = contentOf(ownRtf());
    std::error_code error;
    // If the definition's own RTF file does not exist yet, the comparison gives false, so it
    // counts as another file.
    const bool isOther = !fs::equivalent(ownRtf(), m_rtf.name, error);
    std::vector<Choice> choices = {kSaveAs, {Answer::save, toUtf16("Save in " + shared)}};
    // Offered when the own file is missing, empty or the same as the shared one. It goes to the
    // front and so becomes the choice of the Enter key.
    if (isOther && (there.empty() || there == m_rtf.found))
        choices.insert(choices.begin(), {Answer::saveApart, toUtf16("&Save in " + own)});
    return ask(owner + "\n\nWhere do you want to save what you wrote?", choices, isClosing);
}

// The definition takes its letter from there afterwards.
void Letter::writeApart() {
    std::string definition = inUtf8(m_definition.found);
    // There is such a place: keep comes here only when m_rtf has a name, and findRtf took that
    // from this attribute.
    const size_t place = placeOfInitialFile(definition);
    File rtf{ownRtf(), contentOf(ownRtf())};
    definition.replace(place, readQuoted(definition, place).end - place, inQuotes(fs::path(rtf.name).filename()));
    // The RTF file comes first. If writing it fails, the definition still names the old one and
    // not a file without the text; m_rtf changes only when both are written.
    write({&rtf, wholeFor(rtf.name)});
    write({&m_definition, definition});
    m_rtf = std::move(rtf);
}

bool Letter::isWithRows() const {
    return m_own && isReportFile(m_own->name) && !windowInput().hasDatabase;
}

// Whoever sees some of the letters may take the text for theirs alone.
bool Letter::isSeenWhole() const {
    // Three things speak against it: the call chose the rows, there is just one letter, or a
    // filter in the window hides some.
    return !m_isForSome && m_report.rowCount() > 1 && rfRowCount(m_report.window(), RF_FILTERED) == 0;
}

const Letter::Choice Letter::kSaveAs{Answer::saveAs, u"Save &As..."};

// The first choice is that of the Enter key, so it loses nothing.
Letter::Answer Letter::ask(const std::string& text, std::vector<Choice> choices, bool isClosing) const {
    // Stands last, so that Enter never throws the text away.
    if (isClosing)
        choices.push_back({Answer::giveUp, u"Close &Without Saving"});
    std::u16string buttons;
    for (const Choice& choice : choices)
        buttons += (buttons.empty() ? u"" : u"\n") + choice.button;
    const int answer = rfAskUser(m_report.window(), toUtf16(text).c_str(), buttons.c_str());
    // Answers count from 1 in the order of the buttons: with Save, Save As and Close, 3 means
    // giving up. Zero or less picks no button and leads back to the text.
    return answer > 0 ? choices[size_t(answer) - 1].answer : Answer::goBack;
}

Letter::Answer Letter::askWhether(const File& file, bool isTextNew, bool isClosing) const {
    const int shown = m_report.rowCount();
    const std::vector<Choice> choices = {{Answer::save, u"&Save the Letter"}, kSaveAs};
    const std::string where = "\n\nSave it in " + file.name + "?";
    // The text is as it was, so this can only be about values in the fields of a report file.
    if (!isTextNew)
        return ask("What you typed into fields is not saved yet." + where, choices, isClosing);
    if (isSeenWhole())
        return ask("The text of all " + std::to_string(shown) + " letters has changed." + where, choices, isClosing);
    if (m_isMeantForAll)
        return ask("The letter has changed." + where, choices, isClosing);
    // Some recipients are not on the screen, so the order is turned round: Enter leads to another
    // name, and changing the text for everybody takes a deliberate choice.
    return ask(file.name + " is the letter of everybody who gets it, not only of " +
                   (shown == 1 ? "the one who is" : "the " + std::to_string(shown) + " who are") +
                   " shown here.\n\nSave your text under another name, or there for all of them?",
               {kSaveAs, {Answer::save, u"&Save for Everybody"}}, isClosing);
}

// Saves the letter for the key, for the button and for the question on closing.
bool Letter::keep(bool isClosing) {
    const bool isForAll = m_isMeantForAll || isSeenWhole();
    std::string trouble;
    // Goes round until the window has nothing that is not saved. An error or a cancelled file
    // dialog leaves m_kept alone, so the next round asks again.
    for (LetterTexts now; (now = textsOf(m_report)) != m_kept || (isWithRows() && m_report.changeCount() > 0);)
        try {
            // On closing the user is asked unless the call named the file. The key and the button
            // ask only if a new text could reach people who are not shown.
            const bool isTextNew = now != m_kept, asksFirst = isClosing ? !m_isNamedByCall : isTextNew && !isForAll;
            std::optional<Change> change;
            // Trouble left over from a failed round skips this: the only way to save is then
            // another name, and no change is worked out.
            if (trouble.empty()) {
                change = changeWith(now);
                trouble = objectionTo(change);
            }
            // From here on the change exists whenever trouble is empty.
            const bool isRtf = trouble.empty() && change->file == &m_rtf;
            const std::string owner = isRtf && !m_isRtfSettled ? whoseRtf() : std::string();
            const Answer answer = !trouble.empty()
                                      ? ask(trouble + "\n\nSave the letter under another name?", {kSaveAs}, isClosing)
                                  : !owner.empty() ? askWhoseText(owner, isClosing)
                                  : asksFirst      ? askWhether(*change->file, isTextNew, isClosing)
                                                   : Answer::save;
            // Giving up returns true, so closing goes on without the text; going back returns
            // false.
            if (answer == Answer::goBack || answer == Answer::giveUp)
                return answer == Answer::giveUp;
            trouble.clear();
            // Once settled, whoseRtf is not asked again. So the round after the "continue" below
            // gets past the owner and comes to askWhether.
            m_isRtfSettled |= isRtf && answer != Answer::saveAs;
            if (!owner.empty() && answer == Answer::save && !isForAll) // who sees only some is asked about that, too
                continue;
            if (answer == Answer::save)
                write(*change);
            else if (answer == Answer::saveApart)
                writeApart();
            if (answer != Answer::saveAs || writeElsewhere())
                m_kept = now;
        } catch (const std::exception& error) {
            // The message becomes the opening of the next question, and the text stays in the
            // window.
            trouble = asSentence(withWaitingErrors(error.what()));
        }
    return true;
}
