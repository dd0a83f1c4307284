// Rows that go into a file or to the next program as they come: there may be more than fit into memory.
#pragma once

#include "app/options.h"
#include "app/report.h"

#include <cstdio>
#include <memory>

// Whether the call asks for nothing but the rows in a file or for the next program.
bool wantsRowsAlone(const Options&);

class PassedRows {
public:
    // Those of the retrieve that follows. False when the report needs all of its rows first.
    bool areTakenFrom(Report&, const Options&);
    void finish(); // behind that retrieve

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    // A file behind ">" gets the rows when all are there, so that it never holds a part of them. They wait here.
    std::unique_ptr<std::FILE, Close> m_waiting;
};
