// Why something failed, for a host that asks afterwards. Each thread has its own reasons, as it has its own calls:
//
//     host     rfUpdate(window)                 ShrCallReasons: what failed in earlier calls is forgotten
//     library      the database refuses a row   ShrNoteReason
//     library      raises an event              ShrCallbackReasons: what the host calls in it has reasons of its own
//     library      returns -1                   ShrReasonScope: what was noted since the call began is its reason
//     host     rfGetFailure()                   ShrFailure
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What a program does next depends on it: the RF_FAILURE_... numbers of include/rowframe.h.
enum class ShrFailureKind : int32_t {
    other = 1,
    conflict,
    duplicate,
    rule,
    locked, // from here on another try may go well
    cancelled,
    disconnected,
    uncertain,
    lost,
};

// Whatever is logged as a warning or an error, or shown to a user, is a reason; all others are noted here.
// Without a kind it says more about what was noted before.
void ShrNoteReason(std::u16string_view reason, std::optional<ShrFailureKind> = {});
// The last reason quotes a server, which tells its address, or how its tables are called. What is noted without a kind
// goes on quoting it.
void ShrNoteServersWords();
// The kind of a reason that quotes a server, for whoever must tell strangers something else. Nothing when anybody may
// read the reason.
std::optional<ShrFailureKind> ShrKindOfServersWords();
// The same before an event in which the host hears of the failure, and may ask at once.
void ShrNoteFailure(std::u16string_view reason, std::optional<ShrFailureKind> = {});
// The exported function that runs has failed, although its answer may not say so: 0 can be a value.
void ShrFail(std::u16string_view reason);

// An exported function, from its first line to its last. What failed before it is forgotten, so that a host who asks
// after each call hears of that call alone. Functions with which a host tidies up after a failure, or asks about it,
// keep its reason unless they fail themselves.
class ShrCallReasons {
public:
    enum class Earlier { forgotten, kept };
    explicit ShrCallReasons(Earlier earlier = Earlier::forgotten);
    ~ShrCallReasons();
    ShrCallReasons(const ShrCallReasons&) = delete;

private:
    const bool m_forgets; // one that the library calls itself belongs to the host's call
};

// A step of the work whose reason is wanted. One that fails without a word gets a general reason, if there is one.
class ShrReasonScope {
public:
    ShrReasonScope();
    void fail(std::u16string_view otherwise) const;
    // What has been noted since the call began; the other text when nothing was.
    std::u16string reason(std::u16string_view otherwise) const;
    // For work whose results have a meaning of their own: a reason that is noted unless there is one already.
    void explain(std::u16string_view otherwise, std::optional<ShrFailureKind> = {}) const;

private:
    unsigned m_before;
};

struct ShrReasons {
    std::u16string noted, failure;
    ShrFailureKind notedKind = ShrFailureKind::other, failureKind = ShrFailureKind::other;
    bool quotesServer = false; // the noted one
    unsigned count = 0;        // of those that were noted
    int entries = 0;           // exported functions that run, one within the other
    bool hasFailed = false;    // the outermost of them
};

// The host's code runs in the middle of a call. What it calls itself has reasons of its own.
class ShrCallbackReasons {
public:
    ShrCallbackReasons();
    ~ShrCallbackReasons();
    ShrCallbackReasons(const ShrCallbackReasons&) = delete;

private:
    ShrReasons m_interrupted;
};

// Why the last call failed; empty when it did not.
const std::u16string& ShrFailure();
std::optional<ShrFailureKind> ShrKindOfFailure();
