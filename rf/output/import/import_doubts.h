// What the last import by name had to guess. The rows are there all the same: who shows them lets the user decide, and
// who saves them unseen asks first.
#pragma once

#include "rf/engine/definition/attributes/attributes.h"
#include "runtime/log.h"

#include <optional>
#include <vector>

class RFImportDoubts {
public:
    void forget() { *this = {}; }
    // With the word that decides: a setting, a heading, or a name in a select.
    void add(const std::u16string& doubt) {
        ShrLog(ShrLogSeverity::warning, doubt);
        m_all.push_back(doubt);
    }
    const std::vector<std::u16string>& all() const { return m_all; }

    std::vector<std::u16string> sums; // "amount 1234.50", for each column of amounts
    int32_t firstRow = 0;             // its id: later ones have come, too
    struct Earlier {
        int day; // the column that tells them, or 0
        // Selects, the last two for rows that somebody may have changed since
        std::u16string leaveOut, saveAll, leaveOutChanged, saveChanged;
        int number = 0;                   // the column of a key that the database could give, and the file has
        std::u16string nameOfNumber = {}; // there
    };
    std::optional<Earlier> earlier; // where the select does not say what becomes of rows that were saved before

private:
    std::vector<std::u16string> m_all;
};

// "rowframe.import.doubts" and "rowframe.import.sums", a line each; "rowframe.import.earlier" tells which rows the
// database has already, and asks it for them.
std::span<const RFAttribute> rfImportAnswers();
