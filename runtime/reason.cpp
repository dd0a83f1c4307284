#include "runtime/reason.h"

namespace {
struct Reasons {
    std::u16string noted, failure;
    unsigned count = 0;
};
thread_local Reasons reasons;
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

ShrHostCode::ShrHostCode() : m_noted(reasons.noted), m_count(reasons.count) {}

ShrHostCode::~ShrHostCode() {
    reasons.noted = m_noted;
    reasons.count = m_count;
}

ShrHostCall::ShrHostCall() : m_before(reasons.count) {}

std::u16string ShrHostCall::reason(std::u16string_view otherwise) const {
    return reasons.count != m_before ? reasons.noted : std::u16string(otherwise);
}

void ShrHostCall::fail(std::u16string_view otherwise) const {
    reasons.failure = reason(otherwise); // an older one would mislead
}

void ShrHostCall::explain(std::u16string_view otherwise) const {
    if (reasons.count == m_before)
        ShrNoteReason(otherwise);
}

const std::u16string& ShrFailure() {
    return reasons.failure;
}
