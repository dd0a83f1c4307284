#include "select_arguments.h"

#include "text.h"

#include <algorithm>
#include <cstring>
#include <regex>
#include <stdexcept>
#include <strings.h>

namespace {

// Words, numbers, signs, texts and names in quotes, and ":name", which a number or a letter before it makes none: types
// of PostgreSQL stand behind two colons.
std::vector<std::string> tokensOf(const std::string& select) {
    static const std::regex kToken(
        R"('[^']*'|"[^"]*"|`[^`]*`|::|:?[A-Za-z_\x80-\xff][A-Za-z_0-9\x80-\xff]*|[0-9.]+|\|\||[<>=!]+|\S)");
    return {std::sregex_token_iterator(select.begin(), select.end(), kToken), {}};
}

bool isArgument(const std::string& token) {
    return token.size() > 1 && token[0] == ':' && token[1] != ':';
}

// In their order, each once.
std::vector<std::string> namesIn(const std::vector<std::string>& tokens) {
    std::vector<std::string> names;
    for (const std::string& token : tokens)
        if (isArgument(token) && std::ranges::count(names, token.substr(1)) == 0)
            names.push_back(token.substr(1));
    return names;
}

bool isWord(const std::string& token, std::initializer_list<const char*> words) {
    return std::ranges::any_of(words, [&](const char* word) { return strcasecmp(token.c_str(), word) == 0; });
}

// Functions of the databases that people use.
bool givesText(const std::string& function) {
    return isWord(function,
                  {"strftime", "substr", "substring", "mid",   "left",   "right",     "upper",   "ucase",
                   "lower",    "lcase",  "trim",      "ltrim", "rtrim",  "lpad",      "rpad",    "replace",
                   "printf",   "format", "hex",       "quote", "concat", "concat_ws", "to_char", "date_format"});
}

// The place of the "(" that belongs to a ")".
size_t openingOf(const std::vector<std::string>& tokens, size_t close) {
    int depth = 0;
    for (size_t i = close; i > 0; --i) {
        depth += (tokens[i] == ")") - (tokens[i] == "(");
        if (depth == 0)
            return i;
    }
    return 0;
}

// Whether the function, or the name that the select gives to one, is a text.
bool isTextUpTo(const std::vector<std::string>& tokens, size_t last) {
    if (tokens[last] == ")") {
        const size_t open = openingOf(tokens, last);
        return open > 0 && givesText(tokens[open - 1]);
    }
    for (size_t i = 2; i < tokens.size(); ++i)
        if (i != last && tokens[i] == tokens[last] && isWord(tokens[i - 1], {"as"}) && tokens[i - 2] == ")")
            return isTextUpTo(tokens, i - 2);
    return false;
}

// SQLite takes no number for a text, as in "strftime('%Y', sold) = :year": what is compared with a text is one.
bool isComparedWithText(const std::vector<std::string>& tokens, const std::string& name) {
    const auto isBetween = [](const std::string& token) {
        return isArgument(token) || isWord(token, {"=", "==", "<>", "!=", "<", ">", "<=", ">=", "(", ",", "is", "not",
                                                   "in", "between", "and"});
    };
    for (size_t i = 0; i < tokens.size(); ++i) {
        if (tokens[i] != ":" + name)
            continue;
        if (i + 3 < tokens.size() && tokens[i + 3] == "(" && isBetween(tokens[i + 1]) && givesText(tokens[i + 2]))
            return true;
        size_t operators = i;
        while (operators > 0 && isBetween(tokens[operators - 1]))
            --operators;
        if (operators > 0 && operators < i && isTextUpTo(tokens, operators - 1))
            return true;
    }
    return false;
}

// A number that begins with a zero is a code.
uint8_t typeOf(const std::string& value) {
    static const std::pair<std::regex, uint8_t> kTypes[] = {
        {std::regex(R"(-?(0|[1-9]\d*)(\.\d+)?)"), RF_ARGUMENT_DECIMAL},
        {std::regex(R"(\d{4}-\d\d-\d\d)"), RF_ARGUMENT_DATE},
        {std::regex(R"(\d{4}-\d\d-\d\d[ T]\d\d:\d\d.*)"), RF_ARGUMENT_DATETIME},
    };
    const auto* const type =
        std::ranges::find_if(kTypes, [&](const auto& each) { return std::regex_match(value, each.first); });
    return type == std::end(kTypes) ? uint8_t(RF_ARGUMENT_STRING) : type->second;
}

// "region in (:regions)"
bool isList(const std::vector<std::string>& tokens, const std::string& name) {
    for (size_t i = 2; i + 1 < tokens.size(); ++i)
        if (tokens[i] == ":" + name && tokens[i - 1] == "(" && isWord(tokens[i - 2], {"in"}) && tokens[i + 1] == ")")
            return true;
    return false;
}

// Of all the values between commas, or that of texts. Those in quotes are texts anyway.
uint8_t typeOfList(const std::string& values) {
    static const std::regex kValue(R"([^\s,'][^,']*[^\s,']|[^\s,']|'[^']*')");
    uint8_t type = 0;
    for (std::sregex_iterator value(values.begin(), values.end(), kValue), end; value != end; ++value) {
        const uint8_t own = typeOf(value->str());
        type = type == 0 || type == own ? own : uint8_t(RF_ARGUMENT_STRING);
    }
    return type == 0 ? uint8_t(RF_ARGUMENT_STRING) : type;
}

} // namespace

SelectArguments::SelectArguments(const std::string& select, const std::vector<std::string>& values) {
    const std::vector<std::string> tokens = tokensOf(select), names = namesIn(tokens);
    if (names.size() != values.size()) {
        std::string wanted = names.empty() ? "this select takes no --arg" : "this select takes";
        for (const std::string& name : names)
            wanted += " --arg <" + name + ">";
        throw std::runtime_error(wanted);
    }
    if (names.empty())
        return;
    const RFArgumentInfo count{int16_t(names.size()), int16_t(names.size())};
    m_record.resize(sizeof count + names.size() * sizeof(RFArgumentEntry));
    std::memcpy(m_record.data(), &count, sizeof count);
    for (size_t i = 0; i < names.size(); ++i) {
        RFArgumentEntry entry{};
        toUtf16(names[i]).copy(entry.name, std::size(entry.name) - 1);
        const bool hasSeveral = isList(tokens, names[i]);
        entry.type = hasSeveral ? typeOfList(values[i]) : typeOf(values[i]);
        if (entry.type == RF_ARGUMENT_DECIMAL && isComparedWithText(tokens, names[i]))
            entry.type = RF_ARGUMENT_STRING;
        entry.type += hasSeveral; // lists have the next number
        std::memcpy(m_record.data() + sizeof count + i * sizeof entry, &entry, sizeof entry);
    }
}

const RFArgumentInfo* SelectArguments::get() const {
    return m_record.empty() ? nullptr : reinterpret_cast<const RFArgumentInfo*>(m_record.data());
}
