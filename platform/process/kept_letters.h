// Libraries that read the user's settings give the whole process that locale while they begin: a host that had chosen
// UTF-8 would lose its letters. Whoever lets such a library begin has one of these around it, on any thread; the last
// one that goes puts back what the first one found.
#pragma once

class CVKeptLetters {
public:
    CVKeptLetters();
    ~CVKeptLetters();
    CVKeptLetters(const CVKeptLetters&) = delete;
};
