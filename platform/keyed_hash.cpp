/*
 * Signs a text with a key, draws random keys and compares two digests.
 */
#include "platform/keyed_hash.h"

#include <QtCore/QMessageAuthenticationCode>
#include <QtCore/QRandomGenerator>

#include <array>

namespace {

// Copies nothing, so the result must not outlive the characters behind the view.
QByteArray bytesOf(std::string_view text) {
    return QByteArray::fromRawData(text.data(), qsizetype(text.size()));
}

} // namespace

std::string cvKeyedHash(std::string_view key, std::string_view text) {
    return QMessageAuthenticationCode::hash(bytesOf(text), bytesOf(key), QCryptographicHash::Sha256)
        .toHex()
        .toStdString();
}

std::string cvRandomKey() {
    // Eight numbers of four bytes give 32 raw bytes, zero bytes among them too, so the length must
    // travel with the key.
    std::array<quint32, 8> numbers;
    QRandomGenerator::system()->fillRange(numbers.data(), qsizetype(numbers.size()));
    return {reinterpret_cast<const char*>(numbers.data()), sizeof numbers};
}

bool cvIsSameHash(std::string_view first, std::string_view second) {
    unsigned difference = first.size() != second.size();
    for (size_t i = 0; i < std::min(first.size(), second.size()); ++i)
        difference |= unsigned(first[i] ^ second[i]);
    return difference == 0;
}
