// What the values of each field show together, where one alone leaves it open: whether days or months come first, which
// sign parts the fraction, and whether NULL is a word. The file is read for it once, when it is first asked for.
#pragma once

#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/select_answer.h"
#include "runtime/text/readings.h"
#include "runtime/value/value.h"

#include <optional>
#include <set>

// What a field is read for.
struct RFFileField {
    RFValueType type = RFValueType::none; // of its column. None: it is left out, and may tell debit and credit
    int digitsKept = 0;                   // behind the point; below 0 where that is not known
    int column = 0;                       // that it goes to; 0 where it only says more of what another field has
    RFSelectAnswer answer = {};           // of the select, which may leave lines out
};

// A column of whole numbers takes no fractions, which may leave one reading.
ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region);

// "n/a" among numbers or days. Among texts, it is one.
bool rfMeansNothing(std::u16string_view text, RFValueType type);

// False for the settings that programs fall back to without a country: they say nothing of how the user writes.
bool rfHasCountry(const ShrRegion& region);
// As in Vietnam and Chile: "250.000" is no amount with three digits behind the point there.
bool rfHasNoCents(const ShrRegion& region);

class RFFieldFacts {
public:
    using Opener = std::function<std::unique_ptr<RFNamedRows>()>;
    RFFieldFacts(const ShrRegion& region, Opener openAgain);

    std::vector<RFFileField> fields; // as many as there are names; known before the first value
    const ShrDateOrders orders;

    struct Values {
        std::array<bool, 3> orders = {true, true, true}; // in which all of its dates can be read
        // All of its numbers can be read with this sign before their fractions. Where both are possible, other fields
        // may tell.
        bool hasPoint = true, hasComma = true;
        bool hasLargeNumbers = false;            // above 1 without a sign for per cents
        bool hasTaken = false, hasGiven = false; // where it tells debit or credit
        // Something in it is no number, or begins with a zero as codes do; or no date; or neither debit nor credit.
        bool hasWords = false;
        bool hasShortDays = false;    // "Jan 5", so "Jan 26" beside it is a day, too, and no month of 2026
        bool hasMilliseconds = false; // its moments are no seconds: they would be thousands of years away
    };
    const Values& of(size_t field);
    // The word stands in fields of numbers or dates, where it can only mean no value. Then it means the same in texts.
    bool isNoValue(std::u16string_view word);

    void readAgain(const std::function<void(const RFNamedRows&)>& look) const; // all rows, up to one that is damaged

private:
    void readAll();
    void look(Values& seen, const RFNamedValue& value, const RFFileField& target);

    const ShrRegion m_region;
    const Opener m_openAgain;
    std::vector<Values> m_values; // by field, once they are known
    std::set<std::u16string, std::less<>> m_wordsForNothing;
};
