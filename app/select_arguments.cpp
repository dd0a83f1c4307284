#include "select_arguments.h"

#include "text.h"

#include <algorithm>
#include <cstring>
#include <regex>
#include <stdexcept>

namespace {

// In their order, each once. What stands in quotes has none, and PostgreSQL names types behind two colons.
std::vector<std::string> namesIn(const std::string& select) {
    static const std::regex kName(R"('[^']*'|"[^"]*"|::|:([A-Za-z_\x80-\xff][A-Za-z_0-9\x80-\xff]*))");
    std::vector<std::string> names;
    for (std::sregex_iterator found(select.begin(), select.end(), kName), end; found != end; ++found)
        if (const std::string name = (*found)[1]; !name.empty() && std::ranges::count(names, name) == 0)
            names.push_back(name);
    return names;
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

} // namespace

SelectArguments::SelectArguments(const std::string& select, const std::vector<std::string>& values) {
    const std::vector<std::string> names = namesIn(select);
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
        entry.type = typeOf(values[i]);
        std::memcpy(m_record.data() + sizeof count + i * sizeof entry, &entry, sizeof entry);
    }
}

const RFArgumentInfo* SelectArguments::get() const {
    return m_record.empty() ? nullptr : reinterpret_cast<const RFArgumentInfo*>(m_record.data());
}
