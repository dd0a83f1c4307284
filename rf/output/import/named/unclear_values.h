// Values that can be read in several ways: dates and numbers of other countries, moments that are only counted, and
// words such as NULL. They are read as their file means them. What had to be guessed is a fact for the questions.
#pragma once

#include "rf/output/import/named/file_evidence.h"

#include <functional>

// False for the settings that programs fall back to without a country: they say nothing of how the user writes.
bool rfHasCountry(const ShrRegion& region);
bool rfHasNoCents(const ShrRegion& region); // its money

// What a value was taken for: the first of each kind. Its row among the questions says the rest.
struct RFGuess {
    enum Kind : uint8_t {
        word, // "NULL"
        wordOfPeople,
        month,
        monthOnly,
        yearLeftOut,
        century,
        order,
        clock,
        zero,
        percent,
        shortened,
        numberOfNobody, // whose region is not known
        tooFine,        // for money
        numberOfCommas, // as files with commas between the fields have it
        numberOfRegion,
        count
    };
    std::u16string place = {}, meaning = {}, other = {}; // "line 3: "1,250" in price", "1250", "1.250"
};
using RFGuesses = std::array<RFGuess, RFGuess::count>;

class RFUnclearValues {
public:
    // The rows are read once more when only they can tell.
    using Opener = std::function<std::unique_ptr<RFNamedRows>()>;
    RFUnclearValues(const RFNamedRows& rows, const ShrRegion& region, bool usesCommas, Opener openAgain)
        : m_rows(rows), m_region(region), m_usesCommas(usesCommas), m_orders(region, rfHasCountry(region)),
          m_openAgain(std::move(openAgain)) {}

    void readAgain(const std::function<void(const RFNamedRows&)>& look) const; // all rows, up to one that is damaged
    const RFFileFields& fields() const { return m_fields; }
    void setFields(RFFileFields fields) {
        m_fields = std::move(fields);
        m_evidence.reset(); // it knows nothing of them yet
    }

    // Whether a word such as "NULL" is meant as a text: it may be somebody's name.
    bool isWord(size_t field, std::u16string_view text);

    struct Reading {
        std::u16string plain;    // as every column of the kind reads it; empty for no value
        std::u16string obstacle; // why it has to be refused
    };
    Reading readDate(size_t field, std::u16string_view text);
    bool mayBe(RFValueType type, std::u16string_view text) const; // a number or a day, in any way
    Reading readNumber(size_t field, std::u16string_view text);
    // The field holds nothing else than numbers or dates, or with no type than "debit" and "credit".
    bool holdsOnly(RFValueType type, size_t field);
    bool hasBothSides(size_t field) { return evidence().of(field).hasTaken && evidence().of(field).hasGiven; }
    // Spreadsheets show a long number as 4.00638E+12, and save what they show.
    void noteIfShortened(size_t field, std::u16string_view text);
    std::u16string readMoment(size_t field, std::u16string_view count);

    const RFGuesses& guesses() const { return m_guesses; }

private:
    Reading readAmount(size_t field, std::u16string_view text);
    bool findOrder(size_t field, std::u16string_view text, std::vector<ShrDateOrder>& orders);
    void guess(RFGuess::Kind kind, size_t field, std::u16string_view text, const std::u16string& meaning = {},
               const std::u16string& other = {});
    RFFileEvidence& evidence();

    const RFNamedRows& m_rows;
    const ShrRegion m_region;
    const bool m_usesCommas; // the user writes a comma before fractions
    const ShrDateOrders m_orders;
    const Opener m_openAgain;
    RFFileFields m_fields;
    std::optional<RFFileEvidence> m_evidence;
    std::map<size_t, std::u16string> m_currencies; // by field
    RFGuesses m_guesses;
};
