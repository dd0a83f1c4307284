// What a file shows where one value alone leaves it open: whether days or months come first, which sign parts the
// fraction, and whether NULL is a word. The file is read for it once, when it is first asked for. A program writes all
// days and numbers in one way: the value's field tells it, or else the others, the headings and the separators. Only
// where nothing does, the user's region counts.
#pragma once

#include "rf/output/import/named/file_ways.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/select_answer.h"
#include "runtime/value/value.h"

#include <climits>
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

// A number that counts from 1970 where a date is wanted.
bool rfIsMoment(const RFNamedValue& value, RFValueType type);

// False for the settings that programs fall back to without a country: they say nothing of how the user writes.
bool rfHasCountry(const ShrRegion& region);

class RFFieldFacts {
public:
    using Opener = std::function<std::unique_ptr<RFNamedRows>()>;
    RFFieldFacts(const ShrRegion& region, Opener openAgain);

    std::vector<RFFileField> fields; // as many as there are names; known before the first value
    const ShrDateOrders orders;

    struct Values : RFFileWays {
        bool hasLargeNumbers = false;            // above 1 without a sign for per cents
        bool hasShares = false;                  // the same between 0 and 1
        bool hasTaken = false, hasGiven = false; // where it tells debit or credit
        // Something in it is no number, or begins with a zero as codes do; or no date; or neither debit nor credit.
        bool hasWords = false;
        bool isOther = false;         // neither numbers nor days, nor zones: it tells nothing of these
        bool hasShortDays = false;    // "Jan 5", so "Jan 26" beside it is a day, too, and no month of 2026
        bool hasBareAmounts = false;  // neither with a sign nor with a word for their side
        bool hasBareNumbers = false;  // without a word or a currency
        int firstYear = INT_MAX;      // of its days
        bool hasMilliseconds = false; // its moments are no seconds: they would be thousands of years away
        bool hasFractions = false;    // of a second, among these
        bool hasTimes = false;        // they are not all midnights of Greenwich
    };
    const Values& of(size_t field);
    // In which the values of a field are written. None where it has several.
    RFFileWays waysOf(size_t field);
    const RFFileWays& ofAll() const { return m_all; } // none where fields are written in several ways
    bool isOfOtherRegion() const { return m_isOfOtherRegion; }
    // The word stands in fields of numbers or dates, where it can only mean no value. Then it means the same in texts.
    bool isNoValue(std::u16string_view word);

    // All rows, up to one that is damaged. Gives what they are read from.
    std::unique_ptr<RFNamedRows> readAgain(const std::function<void(const RFNamedRows&)>& look) const;

private:
    void readAll();
    void look(Values& seen, const RFNamedValue& value, const RFFileField& target);
    void lookBeside(Values& seen, std::u16string_view text, bool isTaken);

    const ShrRegion m_region;
    const Opener m_openAgain;
    std::vector<Values> m_values; // by field, once they are known
    RFFileWays m_all;
    bool m_isOfOtherRegion = false;
    std::set<std::u16string, std::less<>> m_wordsForNothing;
};
