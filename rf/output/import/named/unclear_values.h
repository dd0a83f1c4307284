// Values that can be read in several ways: dates of other countries, moments that are only counted, and words such as
// NULL. They are read as their file means them, and what had to be guessed is told once.
#pragma once

#include "rf/output/import/named/file_evidence.h"

#include <functional>

class RFUnclearValues {
public:
    struct Field {
        RFValueType type;
        std::u16string column; // that it goes to
    };
    using Fields = std::map<size_t, Field>;

    // The rows are read once more when only they can tell.
    using Opener = std::function<std::unique_ptr<RFNamedRows>()>;
    RFUnclearValues(const RFNamedRows& rows, const ShrRegion& region, Opener openAgain)
        : m_rows(rows), m_orders(region), m_openAgain(std::move(openAgain)) {}

    void setFields(Fields fields) { m_fields = std::move(fields); }

    // "NULL" may be somebody's name.
    bool isWord(size_t field, std::u16string_view text);

    struct Reading {
        std::u16string plain;    // as every column of dates reads it; empty for no date
        std::u16string obstacle; // why it has to be refused
    };
    Reading readDate(size_t field, std::u16string_view text);
    std::u16string readMoment(size_t field, std::u16string_view count);

    void tellGuesses() const;

private:
    enum Guess : uint8_t { word, year, order, count };
    bool findOrder(size_t field, std::u16string_view text, std::vector<RFDateOrder>& orders);
    void guess(Guess kind, size_t field, std::u16string_view text, const std::u16string& meaning);
    const RFFileEvidence& evidence();

    const RFNamedRows& m_rows;
    const RFDateOrders m_orders;
    const Opener m_openAgain;
    Fields m_fields;
    std::optional<RFFileEvidence> m_evidence;
    std::array<std::u16string, Guess::count> m_guesses;
};
