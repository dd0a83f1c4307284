// Where new rows stand in the files that they came from: whoever reads why one cannot be saved looks for it there.
#pragma once

#include "runtime/text/text.h"

#include <string>
#include <vector>

class RFImportedRows {
public:
    // A file's rows come one after the other. The unit is what it is counted in: "line".
    void add(int32_t rowId, const std::u16string& file, std::u16string_view unit, int64_t number) {
        if (!m_runs.empty()) {
            Run& last = m_runs.back();
            if (rowId == last.end && number == last.numberOf(rowId) && file == last.file) {
                ++last.end;
                return;
            }
        }
        m_runs.push_back({rowId, rowId + 1, number, file, std::u16string(unit)});
    }

    // "new.csv: line 3". Empty for a row of no file.
    std::u16string placeOf(int32_t rowId) const {
        for (const Run& run : m_runs)
            if (run.first <= rowId && rowId < run.end)
                return run.file + u": " + run.unit + u' ' + ShrIntegerText(run.numberOf(rowId));
        return {};
    }

private:
    struct Run {
        int32_t first, end; // ids
        int64_t number;     // of the first
        std::u16string file, unit;
        int64_t numberOf(int32_t rowId) const { return number + rowId - first; }
    };
    std::vector<Run> m_runs;
};
