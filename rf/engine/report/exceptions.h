// Thrown inside the object model only; the exported functions turn them into result codes.
#pragma once

#include <exception>
#include <string>

class RFException : public std::exception {
public:
    explicit RFException(int code, std::u16string message = {}) : code(code), message(std::move(message)) {}
    const char* what() const noexcept override { return "rowframe error"; }

    int code;
    std::u16string message;
};

// The report or its window vanished during a call into host code.
class RFInvalidObjectException : public RFException {
public:
    using RFException::RFException;
};
