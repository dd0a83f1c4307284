// Exported functions: the database of a report.
#include "rf/api/entry.h"
#include "rf/data/classic/arguments.h"
#include "rf/engine/definition/table.h"

#include <optional>
#include <vector>

namespace {

using LoginText = std::optional<std::u16string> ShrDbLogin::*;

// The pointer to member picks the login text, so one body serves each exported setter. The text
// only goes into the connection's login here; nothing connects yet.
int16_t setLoginText(RFWindow window, LoginText field, const char16_t* text) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        rowframe.table->connection.login.*field = rfHostText(text);
        return 1;
    });
}

int16_t getLoginText(RFWindow window, LoginText field, char16_t* buffer, int16_t capacity) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        // A text that was never set reads as an empty one, so a host cannot tell the two apart.
        // The stored optional stays unset, which completeLogin relies on.
        rfCopyToHost((rowframe.table->connection.login.*field).value_or(u""), buffer, capacity);
        return 1;
    });
}

// Counts UTF-16 units without a terminator, and gives 0 for an unset text as well as for an empty
// one.
int16_t loginTextLength(RFWindow window, LoginText field) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        return (rowframe.table->connection.login.*field).value_or(u"").size();
    });
}

// A login needs all its texts; a host only gives those that matter to it.
void completeLogin(ShrDbLogin& login) {
    // Only unset texts are filled, so what the host gave survives and repeated calls change
    // nothing. If just the server was set, the other six become empty. The parameters are not in
    // this list and may stay unset.
    for (LoginText field : {&ShrDbLogin::dbms, &ShrDbLogin::logId, &ShrDbLogin::logPassword, &ShrDbLogin::server,
                            &ShrDbLogin::database, &ShrDbLogin::userId, &ShrDbLogin::databasePassword})
        if (!(login.*field))
            login.*field = u"";
}

} // namespace

// Makes a setter, a getter and a length function from one line: RF_LOGIN_TEXT(DBserver, server)
// defines rfSetDBserver, rfGetDBserver and rfGetDBserverLength. The first argument becomes part of
// the exported names, so changing it breaks hosts; the second is the member of ShrDbLogin.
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
RF_LOGIN_TEXT(DBvendor, dbms)
RF_LOGIN_TEXT(DBserver, server)
RF_LOGIN_TEXT(DBdatabase, database)
RF_LOGIN_TEXT(DBlogid, logId)
RF_LOGIN_TEXT(DBuserid, userId)
RF_LOGIN_TEXT(DBparm, parameters)
#undef RF_LOGIN_TEXT

// Passwords go in and never come out.
#define RF_PASSWORD(name, field)                                                                                       \
    int16_t rfSet##name(RFWindow window, const char16_t* text) {                                                       \
        return setLoginText(window, &ShrDbLogin::field, text);                                                         \
    }                                                                                                                  \
    int16_t rfGet##name(RFWindow, char16_t* buffer, int16_t capacity) {                                                \
        rfCopyToHost(u"", buffer, capacity);                                                                           \
        return RF_NOT_AVAILABLE;                                                                                       \
    }                                                                                                                  \
    int16_t rfGet##name##Length(RFWindow) {                                                                            \
        return 0;                                                                                                      \
    }
RF_PASSWORD(DBlogpass, logPassword)
RF_PASSWORD(DBdatabasepass, databasePassword)
#undef RF_PASSWORD

int32_t rfRetrieve(RFWindow window, const char16_t* const* arguments, int32_t count) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        // Done before either path below, since both go on to Retrieve with this login.
        completeLogin(rowframe.table->connection.login);
        // A count of zero or less, or a null list, means that the host gave no arguments; this is
        // not treated as an error here.
        if (count <= 0 || !arguments)
            return rowframe.Retrieve();
        std::vector<std::optional<std::u16string>> texts;
        // A null entry stays distinct from an empty text: the list "5", null becomes "5" and
        // nullopt, in the same positions.
        for (int32_t i = 0; i < count; ++i)
            texts.push_back(arguments[i] ? std::optional<std::u16string>(arguments[i]) : std::nullopt);
        // The texts are turned into values for this report first. If that fails, the call ends
        // with RF_FAILED and no retrieval is started.
        const auto values = rfInstanceArgumentsFromTexts(rowframe.instance, texts);
        // The pointer leads to a local value that is gone when this lambda returns.
        return values ? rowframe.Retrieve(false, &*values) : RF_FAILED;
    });
}

int16_t rfDBCancel(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& rowframe) { return rowframe.CancelRetrieve(); });
}

int16_t rfUpdate(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& rowframe) {
        // A host may update without having retrieved through rfRetrieve, so the login is completed
        // here too.
        completeLogin(rowframe.table->connection.login);
        return rowframe.Update();
    });
}

// Gives the code as the result and the text through the buffer, both from the same connection.
// Neither is cleared by reading, so the call can be repeated.
int32_t rfGetDBError(RFWindow window, char16_t* buffer, int16_t capacity) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        rfCopyToHost(rowframe.table->connection.errorText, buffer, capacity);
        return rowframe.table->connection.errorCode;
    });
}

// Measures the text that rfGetDBError copies. Ask for it right before that call, as another
// database operation may change the text in between.
int16_t rfGetDBErrorLength(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [](RFRowframe& rowframe) { return rowframe.table->connection.errorText.size(); });
}
