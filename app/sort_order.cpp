#include "sort_order.h"

#include "report.h"
#include "text.h"

#include <algorithm>
#include <regex>
#include <strings.h>

namespace {

// Values of a list column stand for words. Check boxes have values, too, but none to read.
bool showsWords(const Report& report, const std::string& column) {
    const std::string style = report.answerTo(column + ".edit.style");
    return style == "ddrf" || (style != "checkbox" && report.answerTo(column + ".values").size() > 1);
}

// Who names a column means the order of the words that are seen there. The values keep apart what is called the same.
std::string withWordsAsKeys(const Report& report, const std::string& keys) {
    if (keys.find_first_of("()'\"=<>+-*/") != keys.npos)
        return keys; // an expression tells by itself what it means
    const std::regex key(R"(([^\s,]+)(\s+[ad](?![^\s,]))?)", std::regex::icase);
    std::string order;
    auto rest = keys.begin();
    for (std::sregex_iterator found(rest, keys.end(), key), end; found != end; ++found) {
        order.append(rest, found->prefix().second);
        if (showsWords(report, found->str(1)))
            order += "lookupdisplay(" + found->str(1) + ")" + found->str(2) + ", ";
        order += found->str();
        rest = found->suffix().first;
    }
    return order.append(rest, keys.end());
}

// By what the report is grouped, from the outermost level on.
std::vector<std::string> groupKeys(const Report& report) {
    static const std::regex kGroup(R"re(\ngroup\([^\n]*? by=\(((?: ?"(?:[^"~]|~.)*")+))re"),
        kKey(R"re("((?:[^"~]|~.)*)")re");
    const std::string definition = report.describe("rowframe.syntax");
    std::vector<std::string> keys;
    for (std::sregex_iterator group(definition.begin(), definition.end(), kGroup), end; group != end; ++group) {
        const std::string all = group->str(1);
        for (std::sregex_iterator key(all.begin(), all.end(), kKey); key != end; ++key)
            keys.push_back(std::regex_replace(key->str(1), std::regex("~(.)"), "$1"));
    }
    return keys;
}

} // namespace

std::string sortOrderOf(const Report& report, const std::string& keys) {
    std::vector<std::string> wanted = {keys}, before = split(report.answerTo("rowframe.table.sort"), ',');
    if (keys.find('(') == keys.npos)
        wanted = split(keys, ',');
    const auto take = [](std::vector<std::string>& from, const std::string& group) {
        const auto found = std::ranges::find_if(from, [&](const std::string& key) {
            return strncasecmp(key.c_str(), group.c_str(), group.size()) == 0 &&
                   (key.size() == group.size() || key[group.size()] == ' ');
        });
        const std::string key = found == from.end() ? "" : *found;
        if (found != from.end())
            from.erase(found);
        return key;
    };
    std::string all;
    const auto add = [&](const std::string& key) { all += (all.empty() ? "" : ", ") + withWordsAsKeys(report, key); };
    for (const std::string& group : groupKeys(report)) {
        const std::string own = take(wanted, group), usual = take(before, group);
        add(!own.empty() ? own : !usual.empty() ? usual : group + " a");
    }
    std::ranges::for_each(wanted, add);
    return all;
}
