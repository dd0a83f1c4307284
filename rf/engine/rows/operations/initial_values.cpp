/*
 * Works out what the items of a new row begin with, from the initial text of each column. The text
 * is taken as a keyword first, then as the name of a retrieval argument, and last as a value
 * written in the region's format; what fits none of these gives null. Appending a row uses this
 * for its columns, and the checks for definitions read the text by the same keyword and argument
 * rules. When the arguments change later, new rows that still hold the former argument value are
 * moved on to the new one.
 */
#include "rf/engine/rows/operations/initial_values.h"

#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

namespace {

enum class Keyword { literal, null, spaces, empty, today };

Keyword keywordOf(std::u16string_view text) {
    struct Spelling {
        std::u16string_view text;
        Keyword keyword;
    };
    // Each keyword has a short and a long spelling, and case does not matter. Whatever is not
    // listed counts as a literal, ":order" included.
    constexpr Spelling kSpellings[] = {
        {u"null", Keyword::null},     {u"Set To Null", Keyword::null},
        {u"spaces", Keyword::spaces}, {u"Fill With Spaces", Keyword::spaces},
        {u"empty", Keyword::empty},   {u"Set To Empty String", Keyword::empty},
        {u"today", Keyword::today},   {u"Set To Today", Keyword::today},
    };
    for (const Spelling& spelling : kSpellings) {
        if (ShrEqualsIgnoringCase(text, spelling.text))
            return spelling.keyword;
    }
    return Keyword::literal;
}

RFValue ofText(std::u16string_view text) {
    return RFValueView::ofText(text);
}

// Without fractions of a second: nobody types them, and not every database takes them.
RFValue today(RFValueType type) {
    RFDateTime now = RFDateTime::now();
    now.microseconds = 0;
    // The conversion cuts the moment down to what the column holds; if it fails, the item is null.
    return RFValue(RFValueView::ofDateTime(now)).convertedTo(type).value_or(RFValueView(type));
}

// ":order" in the lines of one order: what the rows were retrieved with. None for a text that names no such argument.
const RFRetrievalArgument* argumentNamed(const RFColumnTable& table, std::u16string_view text) {
    // Arrays are passed over, since an item holds one value. The `substr` is in range because the
    // search runs only for a text that starts with a colon.
    const auto isNamed = [&](const RFRetrievalArgument& each) {
        return !each.isArray && ShrEqualsIgnoringCase(each.name, text.substr(1));
    };
    const auto found = text.starts_with(u':') ? std::ranges::find_if(table.arguments, isNamed) : table.arguments.end();
    return found == table.arguments.end() ? nullptr : &*found;
}

RFValue rfColumnInitialValue(const RFColumnTable& table, int number, RFEmptyInitial empty) {
    const RFColumnDef& column = table.columns[number];
    RFValue null = RFValueView(column.type);
    bool isString = column.type == RFValueType::string;
    // Rows of criteria begin empty, whatever the columns say.
    if (column.initial.empty() || table.instance.isQueryMode)
        return null;
    switch (keywordOf(column.initial)) {
    case Keyword::null:
        return null;
    case Keyword::spaces: // the length counts a terminator
        // A length of 11 gives 10 blanks. The `max` keeps a length of 0 from wrapping around: it
        // gives an empty text.
        return isString ? ofText(std::u16string(std::max<uint32_t>(column.length, 1) - 1, u' ')) : null;
    case Keyword::empty:
        if (empty == RFEmptyInitial::isNullWhenEditedSo && column.object && rfEmptyTextIsNull(*column.object))
            return null;
        return isString ? ofText({}) : null;
    case Keyword::today:
        return rfIsDateTime(column.type) ? today(column.type) : null;
    case Keyword::literal:
        break;
    }
    // An argument without a value, as after a reset, gives null, and so does a value that does not
    // fit the column's type.
    if (const RFRetrievalArgument* argument = argumentNamed(table, column.initial))
        return argument->values.size() == 1 ? argument->values[0].convertedTo(column.type).value_or(null) : null;
    std::optional<RFValue> literal = shrReadPassed(column.initial, column.type, table.instance.formats.region()).value;
    // Rounded to the column's decimals: with a scale of 2, 3.141 begins as 3.14.
    if (literal && !literal->isNull() && column.type == RFValueType::decimal)
        literal = RFValueView::ofDecimal(literal->view().decimal.rounded(column.scale));
    return literal.value_or(null);
}

} // namespace

// A keyword counts as known for every type, even where it gives null, as "today" does in a number
// column.
bool rfIsInitialKnown(const RFColumnTable& table, int column) {
    const RFColumnDef& definition = table.columns[size_t(column)];
    const std::u16string_view text = definition.initial;
    if (text.empty() || definition.isBlob() || keywordOf(text) != Keyword::literal)
        return true;
    // Only a plain name after the colon has to be an argument. Something like ":-)" is judged as a
    // value, which a text column takes.
    if (text[0] == u':' && rfIsPlainName(text.substr(1)))
        return argumentNamed(table, text) != nullptr;
    return rfIsText(definition.type) ||
           shrReadPassed(text, definition.type, table.instance.formats.region()).value.has_value();
}

std::u16string rfInitialText(std::u16string_view value) {
    return std::u16string(keywordOf(value) == Keyword::literal && !value.starts_with(u':') ? value : u"");
}

RFRow& rfTableAppendInitialRow(RFColumnTable& table, RFBufferKind kind, RFEmptyInitial empty) {
    RFDataBuffer& buffer = table.buffer(kind);
    RFRow& row = buffer.NewRow();
    // Comes before the items are set, so that it concerns the whole row and the initial values go
    // on top of it.
    buffer.leaveNullsToDatabase(buffer.rowCount() - 1);
    for (int column = 1; column < table.count(); column++) {
        if (table.columns[column].compute || table.columns[column].initial.empty())
            continue;
        const RFValue value = rfColumnInitialValue(table, column, empty);
        // An argument that has no value yet leaves the item untouched instead of setting it to
        // null. `rfFollowArguments` can still fill it.
        if (!value.isNull() || !argumentNamed(table, table.columns[column].initial)) // it may come later
            buffer.SetItem(buffer.rowCount() - 1, column, value);
    }
    row.flags.set(RFRowFlag::isNew);
    return row;
}

// An argument without a value gives a null value here, which is not the same as nothing: nothing
// means that the column names no argument.
std::optional<RFValue> rfArgumentOf(const RFColumnTable& table, int column) {
    return argumentNamed(table, table.columns[size_t(column)].initial)
               ? std::optional(rfColumnInitialValue(table, column, RFEmptyInitial::isText))
               : std::nullopt;
}

void rfFollowArguments(RFColumnTable& table, const std::vector<RFRetrievalArgument>& before) {
    for (int column = 1; column < table.count(); column++) {
        const RFRetrievalArgument* const argument = argumentNamed(table, table.columns[size_t(column)].initial);
        if (!argument)
            continue;
        const RFValue value = rfColumnInitialValue(table, column, RFEmptyInitial::isText);
        // Found by position, so `before` must list the same arguments in the same order as the
        // table does now.
        const std::vector<RFValue>& had = before[size_t(argument - table.arguments.data())].values;
        // If the argument went from 7 to 8, a new row with 7 gets 8, while one where the user put
        // 9 keeps it. The old value is converted to the column's type before it is compared.
        const auto isAsItBegan = [&](const RFRow& row) {
            const RFValueView now = row.item(column).view(table.columns[size_t(column)].type);
            return now.isNull()
                       ? !value.isNull() && !rfIsEmptied(row, column) // null once more would count as given
                       : had.size() == 1 && rfIsSameValue(had[0].convertedTo(now.type).value_or(RFValue()), now);
        };
        for (RFDataBuffer* buffer : {&table.primary, static_cast<RFDataBuffer*>(&table.filtered)})
            for (int row = 0; row < buffer->rowCount(); row++)
                if (buffer->row(row).isNew() && isAsItBegan(buffer->row(row)))
                    buffer->SetItem(row, column, value);
    }
}
