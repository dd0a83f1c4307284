// New rows that came from files. They keep the keys that other tables know them by, and whoever reads why one cannot be
// saved looks for it in its file.
#pragma once

#include "runtime/text/text.h"

#include <algorithm>
#include <string>
#include <vector>

class RFImportedRows {
public:
    // Later rows have higher ids. The unit is what the file is counted in: "line".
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
    void forgetAll() { m_runs.clear(); }

    bool has(int32_t rowId) const { return find(rowId) != nullptr; }
    // "new.csv: line 3". Empty for a row of no file.
    std::u16string placeOf(int32_t rowId) const {
        const Run* const run = find(rowId);
        return run ? run->file + u": " + run->unit + u' ' + ShrIntegerText(run->numberOf(rowId)) : std::u16string();
    }

private:
    struct Run {
        int32_t first, end; // ids
        int64_t number;     // of the first
        std::u16string file, unit;
        int64_t numberOf(int32_t rowId) const { return number + rowId - first; }
    };

    const Run* find(int32_t rowId) const {
        const auto next = std::ranges::upper_bound(m_runs, rowId, {}, &Run::first);
        return next != m_runs.begin() && rowId < (next - 1)->end ? &*(next - 1) : nullptr;
    }

    std::vector<Run> m_runs;
};
