/*
 * Prints the functions as a table of the reference, and the engine's operations as plain lines for
 * tests. rfPrintFunctions gathers the operations that share a lower-case name into one Function,
 * which then words the calls and the results together with the line from the file of meanings. The
 * operands named in that file replace the engine's own, but only after their shape has been
 * compared. rfPrintOperations needs no meanings and lists single rows instead.
 */
#include "tools/reference/chapters.h"

#include "rf/engine/expr/functions/usage.h"
#include "runtime/text/text.h"
#include "tools/reference/forms.h"
#include "tools/reference/meanings.h"

#include <algorithm>
#include <iostream>
#include <map>
#include <set>
#include <stdexcept>

namespace {

std::string resultOf(const RFExprOperation& operation) {
    static const std::map<RFExprType, std::string> kWords = {{RFExprType::text, "text"},
                                                             {RFExprType::number, "number"},
                                                             {RFExprType::decimal, "decimal"},
                                                             {RFExprType::boolean, "condition"},
                                                             {RFExprType::time, "time"},
                                                             {RFExprType::date, "date"},
                                                             {RFExprType::bitmap, "picture"},
                                                             {RFExprType::richText, "rich text"},
                                                             {RFExprType::richTextFile, "rich text"}};
    // A type without an entry above is called a drawing, so a new type needs its own entry to be
    // told apart.
    return kWords.contains(operation.type) ? kWords.at(operation.type) : "drawing";
}

// "text, [format]" and "text, [text]" have the same shape.
std::string shapeOf(std::string_view operands) {
    // Keeps just commas and opening brackets, plus a final dot if there are operands: "text,
    // [format]" gives ",[.", "text" gives "." and no operands give nothing. Without the dot, one
    // operand would look like none.
    std::string shape;
    for (const char c : operands)
        if (c == ',' || c == '[')
            shape += c;
    return shape + (operands.empty() ? "" : ".");
}

// All overloads of one name. The sets drop repeated entries and keep the rest in alphabetical
// order.
struct Function {
    std::set<std::string> operands, results;

    std::string callsOf(const std::string& name, const RFMeaning& meaning) const {
        std::string calls;
        for (const std::string& own : meaning.fallback.empty() ? operands : namedOperands(name, meaning.fallback))
            rfAddToList(calls, "`" + name + "(" + own + ")`");
        return calls;
    }

    std::string result() const {
        constexpr size_t kMostNamed = 2;
        std::string list;
        // Decimal is left out beside number, so those two together read "number". The limit below
        // counts the set, not the list: decimal, number and text are three and give "as its
        // value".
        for (const std::string& type : results)
            if (type != "decimal" || !results.contains("number"))
                rfAddToList(list, type);
        return results.size() > kMostNamed ? "as its value" : list;
    }

private:
    // The file of meanings has better words for them, and must not promise operands that the engine does not take.
    std::set<std::string> namedOperands(const std::string& name, std::string_view forms) const {
        std::set<std::string> named, shapes;
        for (const std::string& own : operands)
            shapes.insert(shapeOf(own));
        // Forms are separated by a semicolon and a blank, hence the step of two. For "a; b, c" the
        // first round takes "a" and the second "b, c"; the min keeps the last step from going past
        // the end.
        for (size_t end = 0; !forms.empty(); forms.remove_prefix(std::min(end + 2, forms.size()))) {
            end = std::min(forms.find(';'), forms.size());
            const std::string form(forms.substr(0, end));
            // A form whose shape matches no overload stops the whole run, so the page cannot show
            // a call with the wrong number of operands.
            if (!shapes.contains(shapeOf(form)))
                throw std::logic_error("resources/meanings/functions.inc has wrong operands for " + name);
            named.insert(form);
        }
        return named;
    }
};

} // namespace

void rfPrintFunctions() {
    std::map<std::string, Function> functions;
    for (const RFExprOperation* operation : rfExprFunctions()) {
        if (operation->syntax == RFExprSyntax::internal || operation->syntax == RFExprSyntax::refused)
            continue;
        // The lower-case name is the key, so overloads meet in one row and the map prints the rows
        // alphabetically.
        Function& function = functions[ShrToUtf8(ShrLower(operation->name))];
        function.operands.insert(ShrToUtf8(rfExprOperandsOf(*operation)));
        function.results.insert(resultOf(*operation));
    }
    std::cout << "\n| function | gives | meaning |\n|---|---|---|\n";
    for (const auto& [name, function] : functions) {
        // The lookup also notes the line as used, or the name as missing, for the check at the
        // end.
        const RFMeaning& meaning = rfMeaningOfFunction(ShrFromUtf8(name));
        std::cout << "| " << function.callsOf(name, meaning) << " | " << function.result() << " | " << meaning.line
                  << " |\n";
    }
}

void rfPrintOperations() {
    // The set holds addresses: a row reached by several ways is printed once, and the order of the
    // lines is not alphabetical.
    std::set<const RFExprOperation*> operations;
    for (const RFExprOperation* function : rfExprFunctions())
        operations.insert(function);
    for (const RFExprOperation& row : rfOperators())
        for (const RFExprOperation* sameName : rfExprFindOperator(row.name))
            operations.insert(sameName);
    for (const RFExprOperation* row : operations) {
        // Either trait is enough to make the last word "server".
        const bool isOfServer = row->script.traits & (RFExprScript::isOfServer | RFExprScript::needsTypedText);
        if (!row->name.empty() && row->syntax != RFExprSyntax::internal && row->syntax != RFExprSyntax::refused)
            std::cout << ShrToUtf8(ShrLower(row->name)) << '\t' << row->operands << '\t'
                      << ShrToUtf8(rfExprOperandsOf(*row)) << '\t' << (isOfServer ? "server" : "browser") << '\n';
    }
}
