// Why a web service could not be called. The text is for people, and holds no password.
#pragma once

#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <stdexcept>

class ShrSoapError : public std::runtime_error {
public:
    explicit ShrSoapError(const std::string& text, ShrFailureKind kind = ShrFailureKind::other)
        : std::runtime_error(text), kind(kind) {}
    std::u16string text() const { return ShrFromUtf8(what()); }
    const ShrFailureKind kind;
};

// Whoever waited for an answer wants it no longer.
class ShrSoapCancel : public std::exception {};
