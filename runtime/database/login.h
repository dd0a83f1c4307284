// The texts that name a database. Hosts and definitions set them one by one; ShrDbConnect understands them so:
//
//                      SQLite                            ODBC
//   DBMS               SQLite                            ODBC
//   Server             -                                 the data source, or the server's address when
//                                                        DBParm names a driver
//   Database           the file, or :memory:             the database on the server, or nothing
//   LogId, LogPass     -                                 user and password
//   UserId, DBPass     -                                 user and password when LogId is empty
//   DBParm             settings                          settings, and anything else that the driver understands
//
// DBParm is a list like "Driver={PostgreSQL Unicode}; Port=5433; DisableBind=1". Settings of our own are
//
//   DisableBind=1                 values stand in the statements as literals
//   DisableBindWhenListInArgs=1   ... when an argument of the retrieve is an array
//   NoCheckNullBind=1             null arguments are compared as they are, not rewritten to IS NULL
//   DelimitIdentifier=1           every name is quoted, not only those that need it
//   Timeout=10                    seconds to wait for locks or for a connection
//   ReadOnly=1                    opens a file that must not change
//   OnlyReads=1                   the database refuses all that would change it, for as long as the connection lasts
//
// Everything except DBParm must have been set, if only to an empty text.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ShrDbLogin {
    std::optional<std::u16string> dbms;
    std::optional<std::u16string> logId;
    std::optional<std::u16string> logPassword;
    std::optional<std::u16string> server;
    std::optional<std::u16string> database;
    std::optional<std::u16string> userId;
    std::optional<std::u16string> databasePassword;
    std::optional<std::u16string> parameters;

    bool operator==(const ShrDbLogin&) const = default;

    // The database as people call it: "shop at db.example".
    std::u16string place() const;
    bool isComplete() const;
    bool namesDriverModule() const; // the DBMS begins with "ADO", perhaps behind "TRA " or "TRS "
};

// DBParm taken apart.
class ShrDbParameters {
public:
    explicit ShrDbParameters(std::u16string_view text);

    std::optional<std::u16string_view> text(std::u16string_view name) const;
    // True for YES, TRUE and what begins with a digit other than 0; any other value is false.
    bool isOn(std::u16string_view name) const;
    int number(std::u16string_view name, int otherwise) const;

    struct Entry {
        std::u16string name, value;
    };
    std::vector<Entry> entries;
};
