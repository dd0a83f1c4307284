// A letter that people write in the window belongs to the file that it came from: the definition, or its RTF file.
#pragma once

#include "options.h"
#include "report.h"

#include <array>

class Letter {
public:
    Letter(const Report& report, std::string definition);

    // Asks what becomes of a text that was changed since. False when the user goes back to it.
    bool saveOrGiveUp();
    static bool isKeptIn(const Output& output);

private:
    static constexpr size_t kParts = 3; // the letter itself, its header and its footer
    using Texts = std::array<std::string, kParts>;
    struct File {
        std::string name;
        std::string found; // in it, when the window opened
    };
    struct Change {
        File* file;
        std::string text; // that it is to have
    };

    Texts texts() const;
    std::optional<Change> changeWith(const Texts& changed); // none when no file holds all that was changed
    bool saveElsewhere(const std::string& why) const;       // false when the user goes back
    int ask(const std::string& text, const char16_t* buttons) const;

    const Report& m_report;
    File m_definition, m_rtf; // without a name where the letter is in none
    Texts m_kept;             // as a file has them
};
