// Runs the statements of an update, and keeps them prepared for the next row.
#pragma once

#include "rf/data/database/connection.h"
#include "rf/data/database/update/statement_builder.h"
#include "rf/engine/report/messages.h"

#include <optional>
#include <unordered_map>

// Why an update stopped, as its host is told.
struct RFUpdateError {
    int32_t code = 0;
    std::u16string text;
    std::u16string sql = {};
    int buffer = 0, row = 0;      // the row counts from 1; 0: none is to blame
    bool isOfManyRows = false;    // several rows were written together, and it is not known which one failed
    bool tellsEverything = false; // otherwise the message adds that nothing was changed
    ShrFailureKind kind = ShrFailureKind::other;
    bool quotesServer = false;
    ShrDbRule rule = ShrDbRule::any;

    static RFUpdateError of(const ShrDbOutcome& outcome) {
        return {.code = outcome.status,
                .text = outcome.errorText,
                .kind = outcome.kind,
                .quotesServer = outcome.rule != ShrDbRule::raised,
                .rule = outcome.rule};
    }
    static RFUpdateError refused(std::u16string text) {
        return {.code = -1, .text = std::move(text), .kind = ShrFailureKind::rule};
    }
    static RFUpdateError conflict(RFMessage message); // somebody else changed the row, or its key is not unique
    static RFUpdateError stoppedByHost() {
        return {.text = u"The update was stopped before this statement.", .kind = ShrFailureKind::cancelled};
    }
    // The same error, said of this row unless it names one already.
    RFUpdateError at(const RFUpdatedRow& updated) const;
};
using RFUpdateFailure = std::optional<RFUpdateError>; // nothing: all went well

class RFStatementRunner {
public:
    // Without statements from earlier updates it has its own.
    explicit RFStatementRunner(CVTransaction& transaction, RFKeptStatements* kept = nullptr)
        : m_transaction(transaction), m_kept(kept ? *kept : m_own) {}

    // A host may end its transaction in any event. A statement that was prepared before would begin new work.
    RFUpdateFailure checkConnection();

    // Gives how many rows were changed, if the database tells. An INSERT that adds none has failed.
    RFUpdateFailure change(ShrDbStatementKind kind, const std::u16string& sql, std::span<const ShrDbBind> values,
                           std::optional<int64_t>& count);

    // The first row that a query finds, or an INSERT gives back. The status is 1 when there is none.
    struct Found : ShrDbOutcome {
        std::vector<RFValue> values = {};
        bool hasRun = false; // true when the statement ran, and reading the row failed
        bool isAlone = false;
    };
    Found find(const std::u16string& sql, std::span<const ShrDbBind> values, std::span<const ShrDbWanted> wanted,
               ShrDbStatementKind kind = ShrDbStatementKind::select);

    // When clocks are put back an hour comes twice, and a time that was read in it may be sent back as that of the
    // other hour. The status is 1 when the clocks showed it once.
    Found findOtherHour(RFStoredColumns& stored, int column, const RFValueView& time);

    // Kept for rows with the same columns changed. None when the transaction says why not.
    ShrDbStatement* prepare(const std::u16string& sql);
    static bool isSame(std::u16string_view sql, std::u16string_view other); // quicker than letter by letter

private:
    static constexpr size_t kMostStatements = 64;

    CVTransaction& m_transaction;
    RFKeptStatements m_own;
    RFKeptStatements& m_kept;
    RFKeptStatements::All::value_type* m_last = nullptr; // rows that follow each other mostly have the same
};
