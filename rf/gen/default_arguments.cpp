#include "rf/gen/generate.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/database/transaction.h"

#include <algorithm>

namespace {

std::u16string defaultLiteral(RFValueType type, const CVTransaction* transaction, std::u16string_view text) {
    if (!rfIsDateTime(type))
        return std::u16string(rfIsText(type) ? text : rfIsNumeric(type) ? u"NULL" : u"");
    const RFValue moment = *RFValue::parse(u"1990-07-14 00:00:00", RFValueType::datetime)->convertedTo(type);
    std::u16string literal;
    if (transaction && transaction->connection && transaction->connection->writer().appendLiteral(literal, {moment}))
        return literal;
    return u"'" + ShrDateTimeToText(moment) + u"'";
}

// Some databases do not describe the columns of a select with "top 0".
void askForOneRow(std::u16string& sql) {
    constexpr std::u16string_view kBlanks = u" \t\r\n";
    const size_t top = ShrSqlFindClause(sql, u"top", ShrSqlDepth::anywhere);
    if (top == sql.npos || ShrSqlFindClause(sql, u"select", ShrSqlDepth::anywhere) == sql.npos)
        return;
    const size_t count = sql.find_first_not_of(kBlanks, top + 3);
    if (count != sql.npos && sql[count] == u'0' && kBlanks.find(sql[count + 1]) != sql.npos)
        sql[count] = u'1';
}

} // namespace

std::optional<RFDefaultedStatement> rfDefaultArgs(std::u16string_view sql, const CVTransaction* transaction,
                                                  std::span<const RFRetrieveArgument> arguments,
                                                  std::u16string_view text) {
    const std::optional<std::vector<RFArgumentRef>> references = rfFindArgumentRefs(sql, arguments);
    if (!references)
        return std::nullopt;
    RFDefaultedStatement statement;
    size_t copied = 0;
    for (const RFArgumentRef& reference : *references) {
        statement.sql += sql.substr(copied, reference.position - copied);
        statement.sql += defaultLiteral(arguments[size_t(reference.argument)].type, transaction, text);
        copied = reference.position + reference.length;
    }
    statement.sql += sql.substr(copied);
    askForOneRow(statement.sql);
    for (int index = int(arguments.size()) - 1; index >= 0; --index)
        if (std::ranges::find(*references, index, &RFArgumentRef::argument) == references->end())
            statement.firstUnused = index;
    return statement;
}

std::optional<RFDefaultedStatement> rfDescribableStatement(std::u16string_view sql, const CVTransaction& transaction,
                                                           std::span<const RFRetrieveArgument> arguments) {
    const bool takesNull = transaction.connection && transaction.connection->writer().dialect().refusesStrangeTexts;
    return rfDefaultArgs(sql, &transaction, arguments, takesNull ? u"NULL" : u"'0'");
}
