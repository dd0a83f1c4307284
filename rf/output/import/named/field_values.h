// A value on its way from a field into its column. Where it can be read in several ways, such as dates and numbers of
// other countries, moments that are only counted, and words such as NULL, it is read as its file means it
// (field_facts.h). What had to be guessed is told, or asked about.
#pragma once

#include "rf/data/database/told_columns.h"
#include "rf/output/import/import_doubts.h"
#include "rf/output/import/item_import.h"
#include "rf/output/import/named/amount_signs.h"
#include "runtime/database/describe/table_columns.h"

// What the database knows of the table.
struct RFColumnsOfDatabase {
    RFToldColumns json{ShrDbJsonColumns}, untyped{ShrDbUntypedColumns}, naming{ShrDbNamingColumns},
        dayTexts{ShrDbDayTextColumns}, datedTexts{ShrDbDatedTextColumns};
};

struct RFGuess;

class RFFieldValues {
public:
    RFFieldValues(RFRowframe& report, const RFNamedRows& rows, const ShrRegion& region, bool usesCommas,
                  RFColumnsOfDatabase& columns, RFFieldFacts& facts, RFItemImport& items)
        : m_report(report), m_rows(rows), m_region(region), m_usesCommas(usesCommas), m_columns(columns),
          m_facts(facts), m_items(items) {}

    // False when it is refused, for a reason that is noted.
    bool put(const RFImportTarget& target, const RFAmountSigns::Amount& amount, const RFNamedValue& value);
    bool mayBe(RFValueType type, std::u16string_view text) const; // a number or a day, in any way

private:
    void guess(const RFGuess& kind, std::u16string_view text, const std::u16string& meaning = {},
               const std::u16string& other = {});

    struct Reading {
        std::u16string plain;         // as every column of the kind reads it; empty for no value
        std::u16string obstacle = {}; // why it has to be refused
    };
    std::u16string withZoneOfHeading(std::u16string_view text); // empty if that has none
    bool isWord(std::u16string_view text);
    bool isSaidBeside();
    bool isDayAmongTexts(std::u16string_view text);
    std::vector<ShrDateOrder> ordersMeant(std::u16string_view text, const ShrDateReadings& readings);
    RFDateTime inCentury(std::u16string_view text, RFDateTime day);
    RFDateTime aheadOrPast(std::u16string_view text, RFDateTime day, int years);
    Reading readDate(std::u16string_view text);
    Reading readAmount(std::u16string_view text);
    Reading readNumber(std::u16string_view text);
    bool countsPercents() const;
    Reading readPercent(const std::u16string& plain);
    Reading readWithUnit(std::u16string_view text);
    std::u16string otherUnit(const std::u16string& unit); // that stands above it, if any
    void askForSide(const RFImportTarget& target, std::u16string_view text, const std::u16string& number);
    std::u16string selectWith(const std::optional<RFSelectAnswer::Part>& part) const;
    std::u16string selectAs(const RFSelectAnswer& answer) const;
    RFSelectAnswer answerOfField() const; // or its name alone
    std::u16string readMoment(std::u16string_view count, bool isOfDocument);
    bool putNumber(const RFImportTarget& target, int sign, std::u16string_view text);
    bool putReading(std::u16string_view text, const Reading& reading);
    [[noreturn]] void refuseSeveral() const;

    RFRowframe& m_report;
    const RFNamedRows& m_rows;
    const ShrRegion& m_region;
    const bool m_usesCommas; // the user writes a comma before fractions
    RFColumnsOfDatabase& m_columns;
    RFFieldFacts& m_facts;
    RFItemImport& m_items;
    size_t m_field = 0; // that is read now
    int m_column = 0;   // that it goes to
    RFValueType m_type = RFValueType::none;
    std::optional<RFSelectAnswer> m_said;
    std::map<size_t, std::u16string> m_units; // by field: "EUR", "kg"
    std::set<const RFGuess*> m_told;
};
