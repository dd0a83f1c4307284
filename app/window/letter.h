// A letter that people write in the window belongs to the file that it came from: the definition, its RTF file or a
// report file. When they name another one, by -o or in the window, it belongs there from then on.
#pragma once

#include "app/options.h"
#include "app/report.h"

#include <array>
#include <vector>

// The letter itself, its header and its footer, as RTF
using LetterTexts = std::array<std::string, 3>;

class Letter {
public:
    Letter(const Report& report, const Options& options);

    // False while the text is in no file: the user has read why, and goes back to it.
    bool save() { return keep(false); }
    bool saveOrGiveUp() { return keep(true); } // on closing, where the user may also give the text up

    // A report file has the values in the fields, too. Where there is a database they belong there.
    bool isWithRows() const;

private:
    struct File {
        std::string name;
        std::string found; // in it, when it was read or written last
    };
    struct Change {
        File* file;
        std::string text; // that it is to have; a report file takes more than that
    };
    enum class Answer { goBack, save, saveAs, saveApart, giveUp };
    struct Choice {
        Answer answer;
        std::u16string button;
    };
    static const Choice kSaveAs;

    void findRtf();
    std::optional<Change> changeWith(const LetterTexts& changed); // none when no file holds all that was changed
    std::string wholeFor(const std::string& file) const;
    static std::string objectionTo(const std::optional<Change>& change);
    void write(const Change& change);
    bool writeElsewhere(); // false when the user names no file

    // The RTF file may be that of another definition, as a copied one names it still.
    std::string ownRtf() const;
    std::string whoseRtf() const; // a sentence that tells; empty when nobody else can mean it
    Answer askWhoseText(const std::string& owner, bool isClosing) const;
    void writeApart();

    bool keep(bool isClosing);
    bool isSeenWhole() const;
    Answer ask(const std::string& text, std::vector<Choice> choices, bool isClosing) const;
    Answer askWhether(const File& file, bool isTextNew, bool isClosing) const;

    const Report& m_report;
    const bool m_isForSome;       // the command line chooses who is shown
    LetterTexts m_kept;           // as a file has them
    File m_definition, m_rtf;     // without a name where the letter is in none
    std::optional<File> m_own;    // has all of the letter
    bool m_isNamedByCall = false; // so nobody need ask
    bool m_isRtfSettled = false;  // the user knows who else has it
    bool m_isMeantForAll = false; // the text is for all who get this letter, not only for those shown
};
