#include "rf/output/import/named/select_answer.h"

#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>

bool RFSelectAnswer::takesOff(std::u16string_view text) const {
    return std::ranges::any_of(without, [&](const std::u16string& word) { return shrIsSameText(word, ShrTrim(text)); });
}

std::optional<RFSelectAnswer> rfReadAnswer(std::u16string_view name) {
    constexpr std::u16string_view kWithout = u" - ", kWhole = u" +";
    RFSelectAnswer answer;
    answer.isWhole = name.ends_with(kWhole);
    if (answer.isWhole)
        name.remove_suffix(kWhole.size());
    size_t end = name.find(kWithout);
    answer.name = ShrTrim(name.substr(0, end));
    while (end != name.npos) {
        name.remove_prefix(end + kWithout.size());
        end = name.find(kWithout);
        answer.without.emplace_back(ShrTrim(name.substr(0, end)));
    }
    const bool isAnswer = answer.isWhole || !answer.without.empty();
    return isAnswer && !answer.name.empty() ? std::optional(answer) : std::nullopt;
}

std::u16string rfSelectAs(const RFColumnDef& column, std::u16string_view name) {
    std::u16string stored =
        column.databaseName.empty() ? column.name : ShrSqlSplitName(column.databaseName).back().text;
    if (stored.find_first_not_of(u"abcdefghijklmnopqrstuvwxyz0123456789_") != stored.npos)
        stored = u'"' + stored + u'"';
    return u"select " + stored + u" as \"" + std::u16string(name) + u'"';
}
