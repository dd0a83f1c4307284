/*
 * Takes apart the texts that name a database and answers questions about them. The constructor of
 * ShrDbParameters turns a DBParm into an ordered list of names and values, which text() searches;
 * isOn() and number() read what text() finds. place() asks the same list for what the login's own
 * fields leave empty.
 */
#include "runtime/database/login.h"

#include "runtime/text/text.h"

#include <charconv>

std::u16string ShrDbLogin::place() const {
    const ShrDbParameters settings(parameters.value_or(u""));
    // A field counts only when it is set and not empty; otherwise DBParm may tell. The result is a
    // copy, because text() gives a view into settings, which end with this method.
    const auto told = [&](const std::optional<std::u16string>& own, std::u16string_view name) {
        return own && !own->empty() ? *own : std::u16string(settings.text(name).value_or(u""));
    };
    const std::u16string name = told(database, u"Database"), host = told(server, u"Server");
    return name.empty() ? host.empty() ? told({}, u"DSN") : host : host.empty() ? name : name + u" at " + host;
}

bool ShrDbLogin::isComplete() const {
    const bool isWhole = dbms && logId && logPassword && server && database && userId && databasePassword;
    // Without a name SQLite would make a new, empty database.
    return isWhole && !(database->empty() && ShrUpper(*dbms).ends_with(u"SQLITE"));
}

bool ShrDbLogin::namesDriverModule() const {
    std::u16string name = ShrUpper(dbms.value_or(u""));
    // "TRA ADO SQLite" loses its first 4 characters and then begins with ADO. Without a blank both
    // searches give npos, and erase empties the name.
    if (name.starts_with(u"TRA") || name.starts_with(u"TRS"))
        name.erase(0, name.find_first_not_of(u' ', name.find(u' ')));
    return name.starts_with(u"ADO");
}

ShrDbParameters::ShrDbParameters(std::u16string_view text) {
    size_t at = 0;
    while (at < text.size()) {
        const size_t end = std::min(text.find_first_of(u"=;", at), text.size());
        std::u16string_view name = ShrTrim(text.substr(at, end - at));
        at = end + 1;
        if (end == text.size() || text[end] == u';') {
            if (!name.empty())
                entries.push_back({std::u16string(name), u""});
            continue;
        }

        std::u16string value;
        at = std::min(text.find_first_not_of(u' ', at), text.size());
        // In braces a semicolon is part of the value and "}}" stands for one "}": "{a;b}}c}" gives
        // "a;b}c".
        if (at < text.size() && text[at] == u'{') {
            for (++at; at < text.size(); ++at) {
                if (text[at] == u'}' && (at + 1 == text.size() || text[at + 1] != u'}'))
                    break;
                if (text[at] == u'}')
                    ++at;
                value += text[at];
            }
            at = text.find(u';', at);
        } else {
            const size_t semicolon = text.find(u';', at);
            value = ShrTrim(text.substr(at, semicolon - at));
            at = semicolon;
        }
        entries.push_back({std::u16string(name), std::move(value)});
        // npos + 1 would be 0, and reading would begin anew without end.
        if (at == text.npos)
            break;
        ++at;
    }
}

std::optional<std::u16string_view> ShrDbParameters::text(std::u16string_view name) const {
    for (const Entry& entry : entries) {
        // Of entries with the same name the first counts.
        if (ShrEqualsIgnoringCase(entry.name, name))
            return entry.value;
    }
    return std::nullopt;
}

bool ShrDbParameters::isOn(std::u16string_view name) const {
    const std::u16string_view value = text(name).value_or(u"");
    if (value.empty())
        return false;
    return (value[0] >= u'1' && value[0] <= u'9') || ShrEqualsIgnoringCase(value, u"yes") ||
           ShrEqualsIgnoringCase(value, u"true");
}

int ShrDbParameters::number(std::u16string_view name, int otherwise) const {
    const std::string digits = ShrToUtf8(text(name).value_or(u""));
    int number = 0;
    // The whole text must be a number: "10" is read, while "10s", an empty text and what is too
    // big for an int give otherwise.
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return read.ec == std::errc() && read.ptr == digits.data() + digits.size() ? number : otherwise;
}
