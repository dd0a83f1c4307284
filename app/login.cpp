/*
 * Turns the text after --db into a Login: the path of a SQLite file, or the settings of an ODBC
 * connection string, given directly or in a file named with @. readLogin() first tries the text as
 * a readable file, and only then has serverLogin() cut it into settings, one by one with
 * takeSetting(). Known settings fill fields of the Login, the others stay as written in its
 * parameters. A password that is still missing comes from the environment or the terminal.
 */
#include "app/login.h"

#include "app/files.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <stdexcept>
#include <strings.h>
#include <termios.h>
#include <unistd.h>

namespace {

constexpr char kConnectionString[] = "'Driver={PostgreSQL Unicode};SERVER=host;DATABASE=name;UID=user'";
const std::string kUnclear = "--db has no ODBC connection string, which looks like " + std::string(kConnectionString);

// Anything else may hold a password.
bool looksLikeFile(const std::string& text) {
    return text.find_first_of("{}\"'@:;,") == text.npos;
}

// Gives an empty password when standard input is no terminal, so a job without a user does not
// wait here.
std::string askForPassword() {
    termios before{};
    if (!isatty(STDIN_FILENO) || tcgetattr(STDIN_FILENO, &before) != 0)
        return {};
    termios silent = before;
    silent.c_lflag &= ~tcflag_t(ECHO);
    std::cerr << "Password: " << std::flush;
    // TCSAFLUSH also drops what was typed before the echo went off, or it would become part of the
    // password.
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &silent);
    std::string password;
    std::getline(std::cin, password);
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &before);
    std::cerr << '\n';
    return password;
}

std::string trimmed(const std::string& text) {
    const size_t first = text.find_first_not_of(" \t\r\n");
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

// Takes the first "NAME=value;" off a connection string. A value in braces may hold anything, "}}" standing for "}".
std::pair<std::string, std::string> takeSetting(std::string& text) {
    size_t at = std::min(text.find_first_of("=;"), text.size());
    const std::string name = trimmed(text.substr(0, at));
    std::string value;
    if (text[at] == '=')
        at = std::min(text.find_first_not_of(' ', at + 1), text.size());
    if (text[at] == '{') {
        // The inner ++at looks behind a "}": a second one is added once and the loop goes on,
        // otherwise the value ends there. "PWD={a;b}}c};UID=x" gives "a;b}c" and leaves "UID=x".
        for (++at; at < text.size() && (text[at] != '}' || text[++at] == '}'); ++at)
            value += text[at];
    } else {
        value = trimmed(text.substr(at, text.find(';', at) - at));
    }
    const size_t end = text.find(';', at);
    // At least one character goes each time, which is what ends the loop in serverLogin().
    text.erase(0, end == text.npos ? end : end + 1);
    return {name, value};
}

bool isAnyOf(std::initializer_list<const char*> names, const std::string& name) {
    return std::ranges::any_of(names, [&](const char* known) { return strcasecmp(known, name.c_str()) == 0; });
}

// The messages never quote the text, which may hold a password.
Login serverLogin(std::string text) {
    constexpr std::pair<const char*, std::string Login::*> kFields[] = {{"SERVER", &Login::server},
                                                                        {"DATABASE", &Login::database},
                                                                        {"UID", &Login::user},
                                                                        {"PWD", &Login::password},
                                                                        {"PASSWORD", &Login::password}};
    Login login{.vendor = "ODBC"};
    bool namesDatabase = false;
    while (!text.empty()) {
        const std::string before = text;
        const auto setting = takeSetting(text);
        // The setting as it was written, with braces and semicolon, so that parameters can be
        // handed on unchanged.
        const std::string taken = before.substr(0, before.size() - text.size());
        // "PWD=a;b" leaves "b" without "=". An empty setting, as between two semicolons, has no
        // name and passes.
        if (!setting.first.empty() && taken.find('=') == taken.npos)
            throw std::runtime_error("a setting of the connection string has no value. Is it the rest of a password "
                                     "with a semicolon? Write that in braces: PWD={...}");
        namesDatabase |= isAnyOf({"DRIVER", "DSN", "FILEDSN", "SERVER", "DATABASE", "UID"}, setting.first);
        // Names are compared without regard to case, and of a repeated setting the last one
        // counts.
        const auto* field = std::ranges::find_if(
            kFields, [&](const auto& known) { return strcasecmp(known.first, setting.first.c_str()) == 0; });
        if (field != std::end(kFields))
            login.*field->second = setting.second;
        else
            login.parameters += taken;
        // PORT and DSN are no fields of the table above, so they stay in the parameters and are
        // only copied here.
        if (isAnyOf({"PORT"}, setting.first))
            login.port = setting.second;
        if (isAnyOf({"DSN"}, setting.first))
            login.source = setting.second;
    }
    if (login.server.find('@', 1) != login.server.npos)
        throw std::runtime_error("SERVER takes the host alone; the user stands in UID=... and the password in PWD=...");
    if (!namesDatabase)
        throw std::runtime_error(kUnclear);
    return login;
}

} // namespace

std::string Login::databaseName() const {
    const std::string place = server.empty() ? "" : " at " + server + (port.empty() ? "" : ":" + port);
    // Database "sales" on server "db1" with port "5432" gives "sales at db1:5432". Without a
    // server, the port is left out.
    const std::string name = (database.empty() ? source : database) + place;
    // Where a semicolon is missing, nobody knows what that is.
    return vendor == "SQLite" || name.find('=') == name.npos ? name : "the database";
}

void Login::onlyRead() {
    parameters += parameters.empty() || parameters.ends_with(';') ? "OnlyReads=1;" : ";OnlyReads=1;";
}

Login readLogin(const std::string& target) {
    const bool isInFile = target.starts_with('@');
    std::string text = isInFile ? trimmed(readFile(target.substr(1))) : target;
    if (text == ":memory:" || access(text.c_str(), R_OK) == 0) // SQLite's name for a database without a file
        return {.vendor = "SQLite", .database = text};
    // errno is still that of access() above, so no other call may come between them.
    if (errno == EACCES)
        throw std::runtime_error("cannot read " + (isInFile ? "the database of " + target.substr(1) : text) + ": " +
                                 std::strerror(errno));
    // Only a "://" before the first "=" makes an address; one inside the value of a setting
    // passes.
    if (text.find("://") < text.find('='))
        throw std::runtime_error(
            "--db takes no address like postgresql://..., but a file or an ODBC connection string: " +
            std::string(kConnectionString));
    if (text.find('=') == text.npos)
        throw std::runtime_error(isInFile              ? target.substr(1) + " names no database"
                                 : looksLikeFile(text) ? "there is no database " + text
                                                       : kUnclear);

    // A line that ends in "\r\n" gives two semicolons, and serverLogin() accepts the empty setting
    // between them.
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ';'); // a file may have a line for each setting
    Login login = serverLogin(text);
    if (!login.password.empty() && !isInFile)
        throw std::runtime_error("a password on the command line is seen by everybody: use ROWFRAME_PASSWORD or @FILE");
    if (login.password.empty()) {
        // A variable that is set but empty counts as an answer: nobody is asked then.
        const char* password = std::getenv("ROWFRAME_PASSWORD");
        login.password = password ? password : askForPassword();
    }
    return login;
}
