#include "runtime/reason.h"

#include <utility>

namespace {
thread_local ShrReasons reasons;
} // namespace

void ShrNoteReason(std::u16string_view reason) {
    if (reason.empty())
        return;
    reasons.noted = reason;
    ++reasons.count;
}

void ShrNoteFailure(std::u16string_view reason) {
    ShrNoteReason(reason);
    reasons.failure = reason;
}

void ShrFail(std::u16string_view reason) {
    ShrNoteFailure(reason);
    reasons.hasFailed = true;
}

ShrCallReasons::ShrCallReasons(Earlier earlier) : m_forgets(reasons.entries++ == 0 && earlier == Earlier::forgotten) {
    if (reasons.entries == 1)
        reasons.hasFailed = false;
    if (m_forgets)
        reasons.failure.clear();
}

ShrCallReasons::~ShrCallReasons() {
    --reasons.entries;
    if (m_forgets && !reasons.hasFailed)
        reasons.failure.clear(); // an event told of it, and all went well in the end
}

ShrCallbackReasons::ShrCallbackReasons() : m_interrupted(std::exchange(reasons, {})) {
    reasons.failure = m_interrupted.failure;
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
    reasons.hasFailed = true;
}

void ShrReasonScope::explain(std::u16string_view otherwise) const {
    if (reasons.count == m_before)
        ShrNoteReason(otherwise);
}

const std::u16string& ShrFailure() {
    return reasons.failure;
}
