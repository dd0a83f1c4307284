// Why something failed, for a host that asks afterwards. Each thread has its own reasons, as it has its own calls.
#pragma once

#include <string>
#include <string_view>

// Whatever is logged as a warning or an error, or shown to a user, is a reason; all others are noted here.
void ShrNoteReason(std::u16string_view reason);
// The same before an event in which the host hears of the failure, and may ask at once.
void ShrNoteFailure(std::u16string_view reason);

// The function that a host has called, or a step of the work whose reason is wanted. One that fails without a word gets
// a general reason, if there is one.
class ShrHostCall {
public:
    ShrHostCall();
    void fail(std::u16string_view otherwise) const;
    // What has been noted since the call began; the other text when nothing was.
    std::u16string reason(std::u16string_view otherwise) const;
    // For work whose results have a meaning of their own: a reason that is noted unless there is one already.
    void explain(std::u16string_view otherwise) const;

private:
    unsigned m_before;
};

// The host's code runs in the middle of a call. What it calls itself has reasons of its own.
class ShrHostCode {
public:
    ShrHostCode();
    ~ShrHostCode();
    ShrHostCode(const ShrHostCode&) = delete;

private:
    const std::u16string m_noted;
    const unsigned m_count;
};

// Why the last call that failed did so. The text stays until another one fails on this thread.
const std::u16string& ShrFailure();
