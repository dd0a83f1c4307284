/*
 * Keeps, for each thread, the last reason noted and the failure that the host can ask for. Notes
 * change the first; ShrNoteFailure(), ShrFail() and ShrReasonScope::fail() also carry it over to
 * the second. The scope objects rely on strict nesting, as local variables have it: they count
 * entries, compare counts or put back what they found.
 */
#include "runtime/reason.h"

#include <utility>

namespace {
thread_local ShrReasons reasons;
} // namespace

void ShrNoteReason(std::u16string_view reason, std::optional<ShrFailureKind> kind) {
    if (reason.empty())
        return;
    reasons.noted = reason;
    // A kind marks a new reason, which ends the quoting; without one both the quoting and the kind
    // stay as they were.
    reasons.quotesServer &= !kind;
    reasons.notedKind = kind.value_or(reasons.notedKind);
    ++reasons.count;
}

void ShrNoteServersWords() {
    reasons.quotesServer = true;
}

std::optional<ShrFailureKind> ShrKindOfServersWords() {
    return reasons.quotesServer ? std::optional(reasons.notedKind) : std::nullopt;
}

void ShrNoteFailure(std::u16string_view reason, std::optional<ShrFailureKind> kind) {
    ShrNoteReason(reason, kind);
    reasons.failure = reason;
    reasons.failureKind = reasons.notedKind;
}

void ShrFail(std::u16string_view reason) {
    ShrNoteFailure(reason);
    reasons.hasFailed = true;
}

// The count goes up before the body runs, so 1 means the outermost call there. Calls nested in it
// reset nothing.
ShrCallReasons::ShrCallReasons(Earlier earlier) : m_forgets(reasons.entries++ == 0 && earlier == Earlier::forgotten) {
    if (reasons.entries == 1) {
        reasons.hasFailed = false;
        reasons.notedKind = ShrFailureKind::other;
        reasons.quotesServer = false;
    }
    if (m_forgets)
        reasons.failure.clear();
}

ShrCallReasons::~ShrCallReasons() {
    --reasons.entries;
    if (m_forgets && !reasons.hasFailed)
        reasons.failure.clear(); // an event told of it, and all went well in the end
}

// Starts from empty reasons with no entries, so a function that the host calls now counts as
// outermost. Only the failure is copied, for a host that asks about it in the event.
ShrCallbackReasons::ShrCallbackReasons() : m_interrupted(std::exchange(reasons, {})) {
    reasons.failure = m_interrupted.failure;
    reasons.failureKind = m_interrupted.failureKind;
}

ShrCallbackReasons::~ShrCallbackReasons() {
    reasons = std::move(m_interrupted);
}

ShrReasonScope::ShrReasonScope() : m_before(reasons.count) {}

std::u16string ShrReasonScope::reason(std::u16string_view otherwise) const {
    return reasons.count != m_before ? reasons.noted : std::u16string(otherwise);
}

void ShrReasonScope::fail(std::u16string_view otherwise) const {
    reasons.failure = reason(otherwise);
    reasons.failureKind = reasons.notedKind;
    reasons.hasFailed = true;
}

void ShrReasonScope::explain(std::u16string_view otherwise, std::optional<ShrFailureKind> kind) const {
    if (reasons.count == m_before)
        ShrNoteReason(otherwise, kind);
}

const std::u16string& ShrFailure() {
    return reasons.failure;
}

std::optional<ShrFailureKind> ShrKindOfFailure() {
    return reasons.failure.empty() ? std::nullopt : std::optional(reasons.failureKind);
}
