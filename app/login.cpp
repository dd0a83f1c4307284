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

std::string askForPassword() {
    termios before{};
    if (!isatty(STDIN_FILENO) || tcgetattr(STDIN_FILENO, &before) != 0)
        return {};
    termios silent = before;
    silent.c_lflag &= ~tcflag_t(ECHO);
    std::cerr << "Password: " << std::flush;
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
        for (++at; at < text.size() && (text[at] != '}' || text[++at] == '}'); ++at)
            value += text[at];
    } else {
        value = trimmed(text.substr(at, text.find(';', at) - at));
    }
    const size_t end = text.find(';', at);
    text.erase(0, end == text.npos ? end : end + 1);
    return {name, value};
}

Login serverLogin(std::string text) {
    constexpr std::pair<const char*, std::string Login::*> kFields[] = {{"SERVER", &Login::server},
                                                                        {"DATABASE", &Login::database},
                                                                        {"UID", &Login::user},
                                                                        {"PWD", &Login::password},
                                                                        {"PASSWORD", &Login::password}};
    Login login{.vendor = "ODBC"};
    while (!text.empty()) {
        const std::string before = text;
        const auto setting = takeSetting(text);
        const auto* field = std::ranges::find_if(
            kFields, [&](const auto& known) { return strcasecmp(known.first, setting.first.c_str()) == 0; });
        if (field != std::end(kFields))
            login.*field->second = setting.second;
        else
            login.parameters += before.substr(0, before.size() - text.size());
        if (strcasecmp(setting.first.c_str(), "PORT") == 0)
            login.port = setting.second;
    }
    return login;
}

} // namespace

std::string Login::databaseName() const {
    if (server.empty())
        return database.empty() ? parameters : database;
    return database + " at " + server + (port.empty() ? "" : ":" + port);
}

Login readLogin(const std::string& target) {
    const bool isInFile = target.starts_with('@');
    std::string text = isInFile ? trimmed(readFile(target.substr(1))) : target;
    if (access(text.c_str(), R_OK) == 0)
        return {.vendor = "SQLite", .database = text};
    if (errno == EACCES)
        throw std::runtime_error("cannot read " + text + ": " + std::strerror(errno));
    // The text is not quoted in the message, as it may hold a password.
    if (const size_t scheme = text.find("://"); scheme < text.find('='))
        throw std::runtime_error("--db takes no address like " + text.substr(0, scheme) +
                                 "://..., but a file or an ODBC connection string: 'Driver={PostgreSQL "
                                 "Unicode};SERVER=host;DATABASE=name;UID=user'");
    if (text.find('=') == text.npos)
        throw std::runtime_error(isInFile ? target.substr(1) + " names no database" : "there is no database " + text);

    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ';'); // a file may have a line for each setting
    Login login = serverLogin(text);
    if (!login.password.empty() && !isInFile)
        throw std::runtime_error("a password on the command line is seen by everybody: use ROWFRAME_PASSWORD or @FILE");
    if (login.password.empty()) {
        const char* password = std::getenv("ROWFRAME_PASSWORD");
        login.password = password ? password : askForPassword();
    }
    return login;
}
