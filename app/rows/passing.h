// Rows that go into a file or to the next program as they come: there may be more than fit into memory.
#pragma once

#include "app/options.h"
#include "app/report.h"

#include <string>
#include <string_view>

// Whether the call asks for nothing but the rows in a file or for the next program.
bool wantsRowsAlone(const Options&);

class PassedRows {
public:
    PassedRows() = default;
    ~PassedRows();
    PassedRows(const PassedRows&) = delete;

    // Those of the retrieve that follows. False when the report needs all of its rows first.
    bool areTakenFrom(Report&, const Options&);
    void finish(); // behind that retrieve

private:
    void keep(std::string_view lines);

    // A file behind ">" gets the rows when all are there, so that it never holds a part of them. Until then they wait
    // in a temporary one.
    bool m_areKept = false;
    int m_file = -1;
    std::string m_others; // that have no room there
};
