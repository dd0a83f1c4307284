/*
 * Turns the written form of a procedure call into the statement that the dialect of the connected
 * database understands, and runs it. For calls that give rows, parseCall takes the text apart and
 * prepareCall builds the statement, either from the text as it stands or from the name and the
 * split arguments. ShrDbCallProcedure gets its arguments as values instead, binds them and brings
 * the outputs back, from parameters or from a row. Both functions that run a call hand the error
 * of a failed statement to the transaction.
 */
#include "runtime/database/procedure.h"

#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Calls = ShrSqlDialect::Calls;

// The views point into the text given to parseCall, so a Call must not outlive it.
struct Call {
    int result = 1;
    bool hasKeyword = false;  // of those that the driver module knows
    std::u16string_view text; // as written, without the number
    std::u16string_view name;
    std::u16string_view arguments;
};

// Takes the word only when a blank or control character and more text follow, so "executed" is no
// "execute". On success text begins at the next word; otherwise it is unchanged.
bool takeWord(std::u16string_view& text, std::u16string_view word) {
    if (text.size() <= word.size() || text[word.size()] > u' ' ||
        !ShrEqualsIgnoringCase(text.substr(0, word.size()), word))
        return false;
    text = ShrTrim(text.substr(word.size()));
    return true;
}

// "name;1"
std::u16string_view withoutGroupNumber(std::u16string_view name) {
    // "name;12" becomes "name", but "sales2024" stays whole because no semicolon stands before its
    // digits.
    const size_t end = name.find_last_not_of(u"0123456789");
    return end != name.npos && name[end] == u';' ? name.substr(0, end) : name;
}

Call parseCall(std::u16string_view text) {
    Call call;
    text = ShrTrim(text);
    size_t digits = 0;
    int number = 0;
    // At most five digits are read, so number cannot overflow. "2 execute name" chooses result 2;
    // no number and 0 both mean 1.
    for (; digits < std::min<size_t>(text.size(), 5) && text[digits] >= u'0' && text[digits] <= u'9'; ++digits)
        number = number * 10 + (text[digits] - u'0');
    call.result = std::max(number, 1);
    // Kept before the keywords are taken off, because a database with Calls::execute gets this
    // text itself.
    text = call.text = ShrTrim(text.substr(digits));

    call.hasKeyword =
        takeWord(text, u"use") ? takeWord(text, u"proc") : takeWord(text, u"execute") || takeWord(text, u"exec");
    // "call" is taken off too but leaves hasKeyword false, so ShrDbCheckCall refuses it.
    if (!call.hasKeyword)
        takeWord(text, u"call");
    // "@result = name": nobody asks for the result.
    if (const std::u16string_view rest = ShrTrim(text.substr(std::min(text.find_first_of(u"=( \t\r\n"), text.size())));
        rest.starts_with(u'='))
        text = ShrTrim(rest.substr(1));
    const size_t nameEnd = std::min(text.find_first_of(u"( \t\r\n"), text.size());
    call.name = withoutGroupNumber(text.substr(0, nameEnd));
    call.arguments = ShrTrim(text.substr(nameEnd));
    if (call.arguments.starts_with(u'(') && call.arguments.ends_with(u')'))
        call.arguments = call.arguments.substr(1, call.arguments.size() - 2);
    return call;
}

struct Argument {
    std::u16string_view name; // empty for one that goes by its place
    std::u16string_view value;
};

// "@name = value"
std::vector<Argument> splitArguments(std::u16string_view list) {
    std::vector<Argument> arguments;
    for (std::u16string_view argument : ShrSqlSplitList(list)) {
        // Only "@a = 1" is split into name and value. Elsewhere "=" belongs to the value, and "b
        // => 1" stays whole and is written out as it came.
        const size_t equals = argument.starts_with(u'@') ? argument.find(u'=') : argument.npos;
        if (equals == argument.npos)
            arguments.push_back({{}, argument});
        else
            arguments.push_back({ShrTrim(argument.substr(1, equals - 1)), ShrTrim(argument.substr(equals + 1))});
    }
    return arguments;
}

// Writes the arguments 'a', @b = 1 as 'a', b => 1. The parentheses themselves come from callText.
std::u16string inParentheses(const std::vector<Argument>& arguments) {
    std::u16string text;
    for (const Argument& argument : arguments) {
        text.append(text.empty() ? u"" : u", ").append(argument.name).append(argument.name.empty() ? u"" : u" => ");
        text += argument.value;
    }
    return text;
}

// The names come in the order of the rows, which putInPlace takes for their places. A query that
// cannot be prepared or run gives an empty list.
std::vector<std::u16string> parametersOf(CVTransaction& transaction, std::u16string_view procedure) {
    const ShrSqlWriter& writer = transaction.connection->writer();
    const auto statement = ShrDbPrepare(transaction, writer.fill(writer.dialect().parametersQuery, procedure));
    std::vector<std::u16string> names;
    if (!statement)
        return names;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}};
    statement->fetchAs(kWanted);
    for (bool isRead = statement->execute({}); isRead && statement->fetch();)
        names.emplace_back(statement->row()[0].text);
    return names;
}

// Where the database knows no names, each argument goes to its place. False when one has none.
bool putInPlace(CVTransaction& transaction, std::u16string_view procedure, std::vector<Argument>& arguments) {
    // Without names the order stands already, and the database need not be asked.
    if (std::ranges::all_of(arguments, [](const Argument& argument) { return argument.name.empty(); }))
        return true;
    const std::vector<std::u16string> parameters = parametersOf(transaction, procedure);
    std::vector<Argument> placed(arguments.size());
    for (size_t i = 0; i < arguments.size(); ++i) {
        const auto isMeant = [&](const std::u16string& name) { return ShrEqualsIgnoringCase(name, arguments[i].name); };
        const size_t place =
            arguments[i].name.empty() ? i : size_t(std::ranges::find_if(parameters, isMeant) - parameters.begin());
        // With the parameters a and b, "@b = 2, @a = 1" fills place 1, then place 0, and gives "1,
        // 2". A place that is filled already, or one beyond the number of arguments, fails the
        // call.
        if (place >= placed.size() || !placed[place].value.empty())
            return transaction.fail(-1, u"The arguments of the call do not fit the parameters of " +
                                            std::u16string(procedure) + u".");
        placed[place].value = arguments[i].value;
    }
    // The names are gone now, so inParentheses writes no "=>".
    arguments = std::move(placed);
    return true;
}

bool isProcedure(CVTransaction& transaction, std::u16string_view name) {
    const ShrSqlWriter& writer = transaction.connection->writer();
    // A dialect without this query takes the name for a procedure. Otherwise a row must come back;
    // a query that fails counts as no procedure, and callText then selects from it.
    if (writer.dialect().procedureQuery.empty())
        return true;
    const auto statement = ShrDbPrepare(transaction, writer.fill(writer.dialect().procedureQuery, name));
    return statement && statement->execute({}) && statement->fetch();
}

std::u16string callText(CVTransaction& transaction, std::u16string_view name, std::u16string_view arguments,
                        bool calls) {
    const std::u16string call = transaction.connection->writer().name(name) + u"(" + std::u16string(arguments) + u")";
    // calls matters only for selectOrCall. The braces of the default are the ODBC escape for
    // calls. Calls::none does not get here, because requireCalls has refused it.
    switch (transaction.connection->writer().dialect().calls) {
    case Calls::selectOrCall:
        return (calls ? u"call " : u"select * from ") + call;
    case Calls::callByPlace:
        return u"call " + call;
    default:
        return u"{call " + call + u"}";
    }
}

bool requireCalls(CVTransaction& transaction) {
    // Comes first, before the connection is used.
    if (!ShrDbCheckState(transaction))
        return false;
    return transaction.connection->writer().dialect().calls != Calls::none ||
           transaction.fail(-1, u"This database has no stored procedures.");
}

std::unique_ptr<ShrDbStatement> prepareCall(CVTransaction& transaction, const Call& call) {
    if (!requireCalls(transaction))
        return nullptr;
    const Calls calls = transaction.connection->writer().dialect().calls;
    if (calls == Calls::execute)
        return ShrDbPrepare(transaction, call.text);
    std::vector<Argument> arguments = splitArguments(call.arguments);
    if (calls == Calls::callByPlace && !putInPlace(transaction, call.name, arguments))
        return nullptr;
    const bool isCalled = calls == Calls::selectOrCall && isProcedure(transaction, call.name);
    return ShrDbPrepare(transaction, callText(transaction, call.name, inParentheses(arguments), isCalled));
}

bool takeOutput(ShrDbProcedureArgument& argument, const std::optional<std::u16string>& text) {
    // A row of one column turns the text into the wanted type; no text means null. When it does
    // not fit, the argument keeps its old value.
    ShrDbFetchedRow row;
    row.setWanted({&argument.wanted, 1});
    if (!(text ? row.putText(0, *text) : row.putNull(0)))
        return false;
    argument.value = row.values()[0];
    return true;
}

} // namespace

bool ShrDbCheckCall(CVTransaction& transaction, std::u16string_view text) {
    constexpr size_t kLongestName = 128;
    const Call call = parseCall(text);
    if (!call.hasKeyword)
        return transaction.fail(CVTransaction::kRefusedByDriver, u"Wrong Procedure Executing Syntax.");
    // Measured without the group number: 128 characters pass, 129 do not.
    return call.name.size() <= kLongestName ||
           transaction.fail(CVTransaction::kRefusedByDriver, u"Procedure Name is more than 128 characters.");
}

std::unique_ptr<ShrDbStatement> ShrDbPrepareProcedure(CVTransaction& transaction, std::u16string_view text) {
    const Call call = parseCall(text);
    return call.result == 1 ? prepareCall(transaction, call) : nullptr;
}

std::unique_ptr<ShrDbStatement> ShrDbDeclareProcedure(CVTransaction& transaction, std::u16string_view text) {
    const Call call = parseCall(text);
    auto statement = prepareCall(transaction, call);
    // Result 3 takes one execute and two calls of nextResult. A repeated run starts again at the
    // first result.
    const auto run = [&] {
        bool isThere = statement->execute({});
        for (int result = 1; result < call.result && isThere; ++result)
            isThere = statement->nextResult();
        return isThere;
    };
    // Only kIsWork earns a second run; after any other failure the transaction gets the error.
    // Without a statement there is no error to hand on.
    const bool isThere = statement && (run() || (statement->status == ShrDbOutcome::kIsWork && run()));
    if (isThere || !statement)
        return statement;
    transaction.fail(*statement);
    return nullptr;
}

ShrDbProcedureResult ShrDbCallProcedure(CVTransaction& transaction, std::u16string_view name,
                                        std::span<ShrDbProcedureArgument> arguments) {
    if (!requireCalls(transaction))
        return {};
    name = withoutGroupNumber(name);
    // "2 name" loses its number, while "2fast" keeps it, as no blank follows the digit.
    if (const size_t start = name.find_first_not_of(u"0123456789"); start != name.npos && name[start] == u' ')
        name = ShrTrim(name.substr(start)); // the number of a result, of which an update has none
    // Functions that give their outputs as a row do not take them as arguments.
    const bool givesRow = transaction.connection->writer().dialect().calls == Calls::selectOrCall;
    const bool isCalled = !givesRow || isProcedure(transaction, name);
    std::vector<ShrDbBind> binds;
    std::vector<ShrDbProcedureArgument*> outputs;
    std::vector<size_t> places;
    std::u16string text;
    for (ShrDbProcedureArgument& argument : arguments) {
        if (argument.isOutput) {
            outputs.push_back(&argument);
            // The index of the next "?". An output that is skipped below gets one too, but only
            // when givesRow is true, and then places is not read.
            places.push_back(binds.size());
        }
        if (!argument.isInput && !isCalled)
            continue;
        text += binds.empty() ? u"?" : u", ?";
        // A pure output sends only its type. It is bound as an output only where the answer comes
        // back through the parameter and not in a row.
        binds.push_back({argument.isInput ? RFValueView(argument.value) : RFValueView(argument.value.type()),
                         argument.isHexadecimal, argument.isOutput && !givesRow});
    }

    const auto statement = ShrDbPrepare(transaction, callText(transaction, name, text, isCalled));
    if (!statement)
        return {};
    std::vector<ShrDbWanted> wanted;
    for (const ShrDbProcedureArgument* output : outputs)
        wanted.push_back(output->wanted);
    bool isDone = givesRow ? statement->execute(binds) : statement->executeFully(binds);
    const auto affectedRows = givesRow ? std::nullopt : statement->affectedRows;
    if (isDone && givesRow && !outputs.empty()) {
        statement->fetchAs(wanted);
        // The outputs are the first columns of the first row, in the order of the arguments.
        // Further columns are ignored; too few, or no row, fail the call. An error text that the
        // statement has already is kept.
        isDone = statement->describe().size() >= outputs.size() && statement->fetch();
        for (size_t i = 0; i < outputs.size() && isDone; ++i)
            outputs[i]->value = statement->row()[i];
        if (!isDone && statement->errorText.empty())
            statement->fail(-1, u"The procedure gives fewer outputs than it is asked for.");
    }
    // Stops at the first output that does not fit. Those before it hold their new values already,
    // although isDone is false.
    for (size_t i = 0; i < outputs.size() && isDone && !givesRow; ++i)
        isDone =
            takeOutput(*outputs[i], statement->output(places[i])) || statement->fail(-1, u"An output does not fit.");
    if (!isDone)
        transaction.fail(*statement);
    return {isDone, affectedRows};
}
