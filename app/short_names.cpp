#include "short_names.h"

#include "report.h"
#include "text.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <map>
#include <set>

namespace {

// Whether the generator made the second of the first: with small letters, and underscores for signs.
bool becomes(std::string_view inDatabase, std::string_view name) {
    return std::ranges::equal(inDatabase, name, [](char given, char made) {
        return !isascii(given) || !isalnum(given) || tolower(given) == made;
    });
}

// The generator names all columns with their tables or none. Of a join, a select may show the columns of one table
// alone, under names of its own; but a name that the column has in the database as well is one without a table.
bool areWithTables(const std::map<std::string, std::string>& namesInDatabase) {
    std::set<std::string> tables;
    bool mayBe = true;
    for (const auto& [column, inDatabase] : namesInDatabase) {
        const size_t base = inDatabase.rfind('.') + 1;
        tables.insert(inDatabase.substr(0, base));
        mayBe = mayBe && becomes(inDatabase.substr(0, base), column.substr(0, base)) &&
                !becomes(inDatabase.substr(base), column);
    }
    return tables.size() > 1 || mayBe;
}

std::map<std::string, std::string> shortNames(const Report& report) {
    constexpr std::array kReserved = {"not", "column", "rowframe"};
    const std::vector<std::string> columns = split(report.describe("rowframe.table.columns"), '\t');
    std::map<std::string, std::string> namesInDatabase, names;
    for (const std::string& column : columns)
        if (const std::string name = report.nameInDatabase(column); name.find('.') != name.npos)
            namesInDatabase[column] = name;
    if (!areWithTables(namesInDatabase))
        return {};
    std::vector<std::string> taken = columns;
    for (const auto& [column, inDatabase] : namesInDatabase) {
        const size_t table = inDatabase.rfind('.');
        if (column.size() < table + 2 || !becomes(inDatabase.substr(0, table + 1), column.substr(0, table + 1)))
            continue;
        const std::string name = column.substr(table + 1);
        if (isalpha(name[0]) && std::ranges::count(kReserved, name) == 0)
            taken.push_back(names[column] = name);
    }
    std::erase_if(names, [&](const auto& each) { return std::ranges::count(taken, each.second) > 1; });
    for (const auto& [column, name] : std::map(names))
        names[column + "_t"] = name + "_t"; // its heading
    return names;
}

} // namespace

std::string withShortNames(const std::string& definition) {
    constexpr std::string_view kSelect = "retrieve=\""; // which stays as it is
    const std::map<std::string, std::string> names = shortNames(Report({"--select", definition}));
    const auto isInWord = [&](size_t at) {
        return isalnum(definition[at]) || definition[at] == '_' || definition[at] < 0;
    };
    std::string text;
    for (size_t start = 0, end; start < definition.size(); start = end) {
        end = start;
        if (definition.compare(start, kSelect.size(), kSelect) == 0)
            for (end += kSelect.size(); definition[end] != '"'; ++end)
                end += definition[end] == '~';
        while (end < definition.size() && isInWord(end))
            ++end;
        end += end == start;
        const std::string word = definition.substr(start, end - start);
        const auto name = names.find(word);
        text += name == names.end() ? word : name->second;
    }
    return text;
}
