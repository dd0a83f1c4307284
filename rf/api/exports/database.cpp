// Exported functions: the database of a report.
#include "include/rowframe/dialogs.h"
#include "rf/api/entry.h"
#include "rf/api/transactions.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/gen/pages/argument_types.h"

#include <optional>
#include <vector>

namespace {

using LoginText = std::optional<std::u16string> ShrDbLogin::*;

// Only reports with a select, a procedure or nested reports need a login.
template <typename Operation>
int16_t withLogin(RFWindow window, Operation operation) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const RFTable& table = *report.table;
        // The refusal needs all three conditions: a table of another kind still gets its login if
        // the report holds even one nested report.
        if (table.kind != RFTableKind::select && table.kind != RFTableKind::procedure && report.nestedReports.empty())
            return rfRefuse(RF_UNKNOWN, u"The report has neither a select nor a procedure: it needs no login.");
        // The operation gets the login by reference, so what a setter writes changes the
        // connection of the report itself.
        return int(operation(report.table->connection.login));
    });
}

// A login needs all its texts; a host only gives those that matter to it.
int16_t setLoginText(RFWindow window, LoginText field, const char16_t* text) {
    return withLogin(window, [&](ShrDbLogin& login) {
        login.*field = rfHostText(text);
        // Only fields that are still unset become empty; values given earlier stay. After a first
        // call that sets just the server, the other six fields hold empty texts, and a later call
        // for the user replaces only that one. The given field is written first, so the loop
        // cannot put an empty text over a value it has just received.
        for (LoginText other : {&ShrDbLogin::dbms, &ShrDbLogin::logId, &ShrDbLogin::logPassword, &ShrDbLogin::server,
                                &ShrDbLogin::database, &ShrDbLogin::userId, &ShrDbLogin::databasePassword})
            if (!(login.*other))
                login.*other = u"";
        return 0;
    });
}

int16_t getLoginText(RFWindow window, LoginText field, char16_t* buffer, int16_t capacity) {
    // An unset field reads as an empty text, so a host cannot tell the two apart.
    return withLogin(
        window, [&](const ShrDbLogin& login) { return rfGiveText((login.*field).value_or(u""), buffer, capacity); });
}

int16_t withholdPassword(RFWindow window, char16_t* buffer, int16_t capacity) {
    // The login check comes first: a report that needs no login answers RF_UNKNOWN here, not
    // RF_NOT_AVAILABLE.
    return withLogin(window, [&](const ShrDbLogin&) {
        // The buffer gets an empty text before the refusal, so a host that ignores the code does
        // not go on with what the buffer held before.
        rfCopyToHost(u"", buffer, capacity);
        return rfRefuse(RF_NOT_AVAILABLE, u"Passwords are never given back.");
    });
}

int16_t loginTextLength(RFWindow window, LoginText field) {
    // The length counts char16_t units, without a terminator, and is 0 for an unset field.
    return withLogin(window, [&](const ShrDbLogin& login) { return (login.*field).value_or(u"").size(); });
}

// The event in which a statement can be seen; null outside of it.
RFHostEvents* statementEvent(RFRowframe& report) {
    // The result points into the instance of the report. Callers use it within the same call and
    // ask again the next time, because it is only meant for as long as one of the two events runs.
    RFHostEvents& events = report.instance.events;
    const bool isSeen = events.isRunning(RFEventCode::sqlPreview) || events.isRunning(RFEventCode::databaseError);
    return isSeen ? &events : nullptr;
}

constexpr std::u16string_view kNoStatement = u"No statement is about to run or has failed: this is for their events.";

// Where the row stands that a statement of an update is for.
int32_t updatePlace(RFWindow window, size_t argument) {
    // The argument is an index into the arguments of the running event. Index 4 decides whether
    // there is a row at all: if it holds 12, updatePlace(window, 3) gives the number at index 3;
    // if it holds 0, the call is refused whatever index 3 holds.
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int64_t {
        constexpr size_t kRow = 4;
        const RFHostEvents* events = statementEvent(report);
        if (events && events->arguments[kRow].number > 0)
            return events->arguments[argument].number;
        // Two cases end here and differ only in the reason noted: the event runs but its statement
        // has no row, or no such event runs.
        return rfRefuse(RF_UNKNOWN, events ? u"The statement is for no row." : kNoStatement);
    });
}

} // namespace

// Each use makes three exported functions. RF_LOGIN_TEXT(DBvendor, dbms) gives rfSetDBvendor,
// rfGetDBvendor and rfGetDBvendorLength, all working on ShrDbLogin::dbms. The macro is undefined
// after its last use, so the short names do not spread further.
#define RF_LOGIN_TEXT(name, field)                                                                                     \
    int16_t rfSet##name(RFWindow window, const char16_t* text) {                                                       \
        return setLoginText(window, &ShrDbLogin::field, text);                                                         \
    }                                                                                                                  \
    int16_t rfGet##name(RFWindow window, char16_t* buffer, int16_t capacity) {                                         \
        return getLoginText(window, &ShrDbLogin::field, buffer, capacity);                                             \
    }                                                                                                                  \
    int16_t rfGet##name##Length(RFWindow window) {                                                                     \
        return loginTextLength(window, &ShrDbLogin::field);                                                            \
    }
// Of the fields listed here, parameters is the one that setLoginText does not fill with an empty
// text by itself: it stays unset until a host sets it.
RF_LOGIN_TEXT(DBvendor, dbms)
RF_LOGIN_TEXT(DBserver, server)
RF_LOGIN_TEXT(DBdatabase, database)
RF_LOGIN_TEXT(DBlogid, logId)
RF_LOGIN_TEXT(DBuserid, userId)
RF_LOGIN_TEXT(DBparm, parameters)
#undef RF_LOGIN_TEXT

// Passwords can be set but not read.
#define RF_PASSWORD(name, field)                                                                                       \
    int16_t rfSet##name(RFWindow window, const char16_t* text) {                                                       \
        return setLoginText(window, &ShrDbLogin::field, text);                                                         \
    }                                                                                                                  \
    int16_t rfGet##name(RFWindow window, char16_t* buffer, int16_t capacity) {                                         \
        return withholdPassword(window, buffer, capacity);                                                             \
    }                                                                                                                  \
    int16_t rfGet##name##Length(RFWindow window) {                                                                     \
        return withLogin(window, [](const ShrDbLogin&) { return 0; });                                                 \
    }
RF_PASSWORD(DBlogpass, logPassword)
RF_PASSWORD(DBdatabasepass, databasePassword)
#undef RF_PASSWORD

int32_t rfRetrieve(RFWindow window, const char16_t* const* arguments, int32_t count) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        return rfRetrieveForHost(report, false, {arguments, count});
    });
}

int32_t rfRetrieveForUser(RFWindow window, const char16_t* const* arguments, int32_t count) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        return rfRetrieveForPeople(report, {arguments, count});
    });
}

// If another thread works with the report, the work is cancelled there, and the report is not touched here.
int16_t rfDBCancel(RFWindow window) {
    // The handle is only looked at, not entered through rfWithWindow, because another thread may
    // be working with the report at this moment.
    const RFInstance* const instance = rfPeekAtHandle(window);
    // Shared by both ways below, so that a host gets the same codes whichever thread had the work:
    // 1 if something was ended, otherwise RF_NO_CURRENT with a reason.
    const auto answer = [&](bool hasEnded) -> int {
        if (hasEnded)
            return 1;
        // A commit under way is told apart from idleness, with its own failure kind, because its
        // outcome is still open when this call returns.
        if (instance && RFDataWork::isCommitting(instance))
            ShrNoteReason(u"The changes are being committed: it is too late.", ShrFailureKind::uncertain);
        else
            ShrNoteReason(u"Nothing runs that could be ended.");
        return RF_NO_CURRENT;
    };
    // There are three results: true and false are both final answers about work on another thread,
    // while no value, as for an unknown handle, leads on to the ordinary way below. The test is
    // therefore for the presence of a value, not for its truth.
    if (const std::optional<bool> hasEnded = instance ? RFDataWork::endElsewhere(instance) : std::nullopt)
        return rfCaught<int16_t>([&] { return answer(*hasEnded); });
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return answer(report.CancelRetrieve() == 1); });
}

int16_t rfUpdate(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& report) { return report.Update(); });
}

// The returned code is that of an earlier error, not of this call.
int32_t rfGetDBError(RFWindow window, char16_t* buffer, int16_t capacity) {
    // This object must exist before rfWithWindow is called: it keeps the earlier reasons, since
    // this call asks about a failure that came before it.
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    int32_t code = 0;
    // The stored code leaves through the captured variable, so the 0 of the lambda only says that
    // the report was reached. With a stored code of 7 the wrapper gives 0 and the host gets 7; if
    // the wrapper itself fails, its own code is returned instead.
    const auto missing = rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        // The error is taken from the table of the report that owns the rows, not from
        // report.table directly. rfGetDBErrorLength goes the same way, so that length and text
        // belong together.
        const RFTableConnection& connection = report.rowOwner().table->connection;
        rfCopyToHost(connection.errorText, buffer, capacity);
        code = connection.errorCode;
        return 0;
    });
    return missing ? missing : code;
}

int16_t rfGetDBErrorLength(RFWindow window) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return rfWithWindow<int16_t>(
        window, RF_UNKNOWN, [](RFRowframe& report) { return report.rowOwner().table->connection.errorText.size(); });
}

int16_t rfSetTrans(RFWindow window, void* transaction) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return rfLendTransaction(report, transaction); });
}

int16_t rfResetTrans(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& report) {
        // The order matters: the retrieve is cancelled while it still has its transaction, and the
        // transaction is taken away last.
        report.CancelRetrieve();
        report.instance.stopIfEnded();
        report.SetTransaction(nullptr);
        return 0;
    });
}

const char16_t* rfSQLGetSyntax(RFWindow window) {
    return rfWithWindow<const char16_t*>(window, nullptr, [](RFRowframe& report) {
        const RFHostEvents* events = statementEvent(report);
        // The host gets a pointer into the statement of the event, not a copy of its own. It must
        // not free it, and must not use it after rfSQLSetSyntax has replaced the statement.
        return events ? events->statement.c_str() : rfRefuse(nullptr, kNoStatement);
    });
}

int16_t rfSQLSetSyntax(RFWindow window, const char16_t* statement) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFHostEvents* events = statementEvent(report);
        // Outside of the events the reason is kNoStatement even if the given statement is null as
        // well.
        if (!events || !statement)
            return rfRefuse(RF_UNKNOWN, events ? u"There is no statement." : kNoStatement);
        // The text is copied, so the host may release its own buffer once the call returns.
        events->statement = statement;
        return 0;
    });
}

int32_t rfUpdateSQLGetRow(RFWindow window) {
    // The index is that of the row itself, so a successful answer is above 0.
    return updatePlace(window, 4);
}

int16_t rfUpdateSQLGetQ(RFWindow window) {
    return int16_t(updatePlace(window, 3));
}
