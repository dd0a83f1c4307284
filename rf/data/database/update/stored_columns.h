// How the table that a report updates keeps its columns, and how their values get into a statement.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/exact_values.h"
#include "runtime/database/dialects/sql_writer.h"

#include <map>
#include <memory>

class RFRowframe;

class RFStoredColumns {
public:
    // Asks the database when something is wanted that only it knows, and then for all columns. With a login of its own
    // a report asks once in some minutes: on a slow line that takes longer than the save.
    RFStoredColumns(const RFRowframe& report, CVTransaction& transaction);

    using Filling = ShrDbFilling;

    // What is known of the table, by column. Given to the second constructor, it makes a database unnecessary.
    struct Known {
        std::vector<ShrDbTarget> targets;
        std::vector<Filling> fillings;
        std::vector<int> respelled; // columns where the database may change the spelling of a value
        std::vector<std::u16string>
            refreshed; // as the database spells their names; there may be more than these columns
        bool hasTriggers = false, mayChangeKeys = false;
        bool isDoubtful = false; // to be asked again by the next update
    };
    RFStoredColumns(const RFRowframe& report, const ShrSqlWriter& writer, Known known);

    // Copies: a host may close the connection in any event.
    const ShrSqlWriter writer;
    const std::u16string table;
    const std::u16string& name(int column) const { return m_names[size_t(column)]; }

    const ShrDbTarget& operator[](int column);
    // The error when the database could not be asked about the columns. The update must stop then: values might be
    // rounded, or replace somebody else's change.
    const std::optional<ShrDbOutcome>& interruption() const { return m_interruption; }
    void doubt() { m_known->isDoubtful = true; } // the table may be another one than it was
    Filling fillingOf(int column) { return known().fillings[size_t(column)]; }
    bool respells(int column) { return std::ranges::count(known().respelled, column) > 0; }
    // With triggers, any column may have another value after a change.
    bool hasTriggers() { return known().hasTriggers; }
    // How an INSERT tells what the database has made of its rows.
    ShrSqlDialect::Returning returning() {
        using Returning = ShrSqlDialect::Returning;
        const Returning returning = writer.dialect().returning;
        return returning == Returning::early && hasTriggers() ? Returning::none : returning;
    }
    bool mayChangeKeys() { return known().mayChangeKeys; } // that an INSERT wrote
    // Whether the database fills the column in with every change. The name is spelled as in the database.
    bool isRefreshed(const std::u16string& storedName);

    // What a select ends with to show what others have committed since this transaction began.
    std::u16string_view lockToReadNow() const {
        return writer.dialect().keepsView ? writer.dialect().lock : std::u16string_view();
    }

    // Whether the database treats both values as equal.
    bool isSame(int column, const RFValueView& a, const RFValueView& b);
    // Whether the database may store values of the type with more digits or in another spelling.
    static bool isApproximate(RFValueType type);

    // Appends "?" and adds the value to `values`; without these a literal. False when the database has no safe way to
    // write that.
    bool appendValue(std::u16string& sql, int column, const RFValueView& value, std::vector<ShrDbBind>* values);
    // The same with a condition: the column holds the value. By meaning, 0.1 is also the nearest real and a date has
    // any spelling, but no index helps.
    enum class Match : uint8_t { exact, byMeaning };
    bool appendCondition(std::u16string& sql, int column, const RFValueView& value, Match match,
                         std::vector<ShrDbBind>* values);
    // Appends the condition for the row with this key, such as "id = 1 AND part = 2".
    template <typename ValueOf>
    bool appendKey(std::u16string& sql, std::span<const int> keys, ValueOf valueOf, Match match,
                   std::vector<ShrDbBind>* values) {
        return std::ranges::all_of(keys, [&](const int& key) {
            sql += &key == keys.data() ? u"" : u" AND ";
            return appendCondition(sql, key, valueOf(key), match, values);
        });
    }

private:
    RFStoredColumns(const RFRowframe&, const ShrSqlWriter&, CVTransaction*);
    Known& known();
    RFValueView spelledAsStored(int column, RFValueView value);
    void noteInterruption();
    ShrDbBind bindFor(int column, const RFValueView& value, bool isCompared, bool isLiteral);
    bool append(std::u16string& sql, int column, const ShrDbBind& bind, std::vector<ShrDbBind>* values);
    bool appendTextOrBytes(std::u16string& sql, int column, const RFValueView& value, std::vector<ShrDbBind>* values);
    std::pair<std::u16string_view, std::u16string_view> castFor(int column, const RFValueView& value, Match match);
    std::u16string_view exactnessFor(int column, const RFValueView& value);

    const RFColumnTable& m_columns;
    const std::u16string m_tableName; // as the definition has it
    CVTransaction* const m_transaction = nullptr;
    std::vector<std::u16string> m_names;
    std::shared_ptr<Known> m_known;                     // also for the next update
    std::map<int, std::optional<bool>> m_havePlainDays; // by column
    std::optional<ShrDbOutcome> m_interruption;
};
