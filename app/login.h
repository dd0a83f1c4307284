// Where the rows come from, as named on the command line.
#pragma once

#include <string>

struct Login {
    std::string vendor, server, database, user, password;
    std::string parameters;   // what only the driver understands
    std::string port, source; // also parts of the parameters

    std::string databaseName() const; // for people
    void onlyRead();                  // whatever a report asks of the database
};

// A SQLite file, an ODBC connection string, or @FILE with such a string. The password of a server is taken from PWD= in
// the file, from ROWFRAME_PASSWORD, or from the user.
Login readLogin(const std::string& target);
