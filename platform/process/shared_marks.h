// What the processes of one user on this machine tell each other: that something has been done, and that somebody else
// did it. A server's workers need it, for each gets what another one may have had before. Old marks make way for new
// ones, and where there is no shared memory nobody hears of any.
#pragma once

#include <atomic>
#include <cstdint>

class CVSharedMarks {
public:
    static CVSharedMarks& ofUser();

    void set(uint64_t what, uint64_t process);
    bool isSetByAnother(uint64_t what, uint64_t process) const;

private:
    using Mark = std::atomic<uint64_t>;

    CVSharedMarks();

    Mark* m_marks = nullptr;
};
