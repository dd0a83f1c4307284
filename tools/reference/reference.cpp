// Writes docs/reference.md from the engine's own tables and the lines in resources/meanings/:
//     build/dev/bin/reference > docs/reference.md
//     build/dev/bin/reference operations     # what tests/web/functions.py goes over
#include "tools/reference/chapters.h"
#include "tools/reference/meanings.h"

#include <iostream>
#include <string_view>

// Writes the whole reference to standard output, or with the argument "operations" only the list
// for tests. Fixed text and printed chapters alternate, so the order of the calls is the order of
// the page. The chapters look up their meanings while they print, and the check at the end depends
// on those lookups.
int main(int argc, char** argv) {
    // Leaves before the check of the meanings: no line has been looked up on this way, so each
    // would be reported as unused.
    if (argc > 1 && argv[1] == std::string_view("operations"))
        return rfPrintOperations(), 0;
    std::cout << R"page(# Reference

Every statement, attribute and function. [The language of definitions](definitions.md) tells how they work together.)page";
    rfPrintContents();
    // The text contains a closing bracket followed by a quote, in the example with evaluate. A raw
    // string without its own delimiter would end there.
    std::cout << R"page(
## How to read it

A value shown in "quotes" is written in quotes, the others are not. ƒ marks those that may differ from row to row:
`"default~texpression"`. Lengths are in the report's unit, colours are numbers (65536 × blue + 256 × green + red).

An attribute may stand in its statement, be asked for ([Describe](definitions.md#describe-and-modify)) and be changed
(Modify), unless words in parentheses behind its meaning name the places that it has:

| request | means |
|---|---|
| `title.color`, `#2.dbname` | of an object, or of the second column |
| `rowframe.units`, `rowframe.table.sort` | of the report, or of a statement without a name |
| `rowframe.header.height`, `rowframe.trailer.1.height` | of a band, or of a group's |
| `title.attributes`, `rowframe.objects` | lists: what can be asked, and whom |
| `evaluate("sum(amount for all)", 1)` | Describe alone: an expression, in a row |
| `title.text='Hi' title.x=9` | Modify alone: several changes have blanks between them |
| `create text(...)`, `destroy title` | Modify alone: a new object, and one less |

## Statements
)page";
    // Prints below the heading that the text above ends with, so the two must stay together.
    rfPrintStatements();
    std::cout << R"(
## Expressions

| a value | is |
|---|---|
| `amount`, `#3` | a column of this row, by its name or its number |
| `amount[-1]`, `amount[1]` | the same of the row before, and of the next one |
| `amount.original` | what the database has there |
| `total`, `since` | a computed field, and an argument of the retrieve, by their names |
| `'North'`, `1.5`, `2026-01-31`, `09:30:00` | texts stand in single or double quotes, dates and times in none |

| operators, the strongest first | mean |
|---|---|
| `^`; `*` `/`; `+` `-` | `+` also joins texts |
| `between 1 and 9`, `in (1, 2)`, `like 'A%'` | also with `not` before them. In a pattern `%` is any text, `_` one character; `like` takes everything behind it |
| `=` `<>` `<` `<=` `>` `>=` | a date without a time is the beginning of its day |
| `and` `or` | equally strong, from left to right |
| `not` | everything behind it |

## Functions

Operands in brackets may be left out. Totals are taken `for all` rows unless they say `for page`, `for group 1`, or, in the
lists of such an object, `for crosstab`, `for graph` or `for object`. Behind that, `distinct` takes each value once, and
`distinct region` one value for each region.
)";
    rfPrintFunctions();
    // The page is already written when this fails. Complaints go to the error stream and so stay
    // out of a redirected page, and the exit status 1 tells a calling script that words and lines
    // do not match.
    return rfAreMeaningsComplete() ? 0 : 1;
}
