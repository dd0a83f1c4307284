// A letter that people write in the window belongs to the file that it came from: the definition, or its RTF file.
#pragma once

#include "options.h"
#include "report.h"

#include <array>

class Letter {
public:
    Letter(const Report& report, std::string definition);

    // Asks what becomes of a text that was changed since. False when the user goes back to it.
    bool mayClose();
    static bool isKeptIn(const Output& output);

private:
    static constexpr size_t kParts = 3; // the letter itself, its header and its footer
    using Texts = std::array<std::string, kParts>;
    struct File {
        std::string name, text;
    };

    Texts texts() const;
    std::optional<File> fileWith(const Texts& changed) const; // as it is to be written; none holds all that was changed
    int ask(const std::string& text, const char16_t* buttons) const;

    const Report& m_report;
    const std::string m_definition;
    Texts m_kept; // as a file has them
};
