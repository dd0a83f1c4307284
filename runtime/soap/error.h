// Why a web service could not be called. The text is for people, and holds no password.
#pragma once

#include "runtime/text/text.h"

#include <stdexcept>

class ShrSoapError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
    std::u16string text() const { return ShrFromUtf8(what()); }
};

// Whoever waited for an answer wants it no longer.
class ShrSoapCancel : public std::exception {};
