#include "login.h"

#include <cstdlib>
#include <fstream>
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

// Takes "NAME=value;" out of a connection string and gives the value.
std::string takeSetting(std::string& text, const std::string& name) {
    for (size_t start = 0; start < text.size();) {
        size_t end = text.find(';', start);
        if (end == text.npos)
            end = text.size();
        const std::string entry = text.substr(start, end - start);
        if (entry.size() > name.size() && entry[name.size()] == '=' &&
            strncasecmp(entry.c_str(), name.c_str(), name.size()) == 0) {
            text.erase(start, end - start + 1);
            return entry.substr(name.size() + 1);
        }
        start = end + 1;
    }
    return {};
}

} // namespace

Login readLogin(const std::string& target) {
    std::string text = target;
    const bool isFile = !target.empty() && target[0] == '@';
    if (isFile) {
        std::ifstream file(target.substr(1));
        if (!std::getline(file, text))
            throw std::runtime_error("cannot read the connection from " + target.substr(1));
    }
    if (text.find('=') == text.npos) {
        if (access(text.c_str(), R_OK) != 0)
            throw std::runtime_error("there is no database " + text);
        return {.vendor = "SQLite", .database = text};
    }

    Login login{.vendor = "ODBC"};
    login.server = takeSetting(text, "DSN");
    if (login.server.empty())
        login.server = takeSetting(text, "SERVER");
    login.database = takeSetting(text, "DATABASE");
    login.user = takeSetting(text, "UID");
    login.password = takeSetting(text, "PWD");
    if (!login.password.empty() && !isFile)
        throw std::runtime_error("a password on the command line is seen by everybody: use ROWFRAME_PASSWORD or @FILE");
    if (const char* password = std::getenv("ROWFRAME_PASSWORD"); login.password.empty() && password)
        login.password = password;
    if (login.password.empty())
        login.password = askForPassword();
    login.parameters = text;
    return login;
}
