// Exported functions: new definitions and their names.
#include "include/rowframe/generate.h"
#include "rf/api/assembly.h"
#include "rf/api/entry.h"
#include "rf/api/host_arguments.h"
#include "rf/api/transactions.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/report/above/passing_rows.h"
#include "rf/engine/report/messages.h"
#include "rf/gen/generate.h"
#include "rf/gen/pages/select_page.h"
#include "rf/output/saveas/passing_rows.h"
#include "runtime/host_function.h"
#include "runtime/text/text.h"

#include <cstddef>
#include <cstring>

// These records are read by pointer arithmetic and by offsetof, with entries directly behind their
// header. A field that changes its size or place would shift each later read, so the build has to
// stop here first.
static_assert(sizeof(RFArgumentEntry) == 460 && sizeof(RFResultSetDesc) == 78 && sizeof(RFResultSetColumn) == 3111);
static_assert(sizeof(RFResultSetDescExtra) == 88 && offsetof(RFResultSetColumn, attributes) == 3099);
static_assert(offsetof(RFDescColumnRecord, color) == 344 && offsetof(RFDescColumnRecord, edit_flags) == 456 &&
              offsetof(RFDescColumnRecord, limit) == 514);
static_assert(offsetof(RFDescComputeRecord, background) == 128 && offsetof(RFDescComputeRecord, border) == 400);

namespace {

// The generating exports take no size for their error buffer, so this is the room that a host must
// provide: 256 units of char16_t, not bytes.
constexpr size_t kErrorCapacity = 256;

// Texts in packed records may be at odd addresses and need no terminating zero.
std::u16string textIn(const void* record, size_t offset, size_t capacity) {
    // One unit less than the capacity is copied, so the last one keeps the zero it was filled
    // with. Returning c_str() then cuts the text at its first zero. A field of 128 units gives at
    // most 127 characters.
    std::u16string text(capacity, u'\0');
    std::memcpy(text.data(), static_cast<const std::byte*>(record) + offset, (capacity - 1) * sizeof(char16_t));
    return text.c_str();
}

// Keeps a null pointer apart from an empty text: null becomes an absent value, while a pointer to
// an empty text becomes a value that is present and empty.
RFDescText given(const char16_t* text) {
    return text ? RFDescText(text) : std::nullopt;
}

// The result has its own memory, so a description built from it doesn't depend on the host's
// buffers.
std::u16string copied(const char16_t* text) {
    return std::u16string(rfHostText(text));
}

RFDescFont fontOf(const RFDescFontRecord& font) {
    return {copied(font.height),  copied(font.width), copied(font.weight), copied(font.italic), copied(font.underline),
            copied(font.charset), copied(font.pitch), copied(font.family), copied(font.face)};
}

// A missing font or background record leaves that part of the look at its default, while color and
// border tell absent from empty through given.
RFDescLook lookOf(const RFDescFontRecord* font, const RFDescBackgroundRecord* background, const char16_t* color,
                  const char16_t* border, int32_t height) {
    RFDescLook look{.color = given(color), .border = given(border), .height = height};
    if (font)
        look.font = fontOf(*font);
    if (background)
        look.background = {copied(background->mode), copied(background->color)};
    return look;
}

// Works for both record types because they name their common fields alike. The values are
// positional and must follow the order of RFDescAttributes. Bold is false here, as only the
// overload for computes has a field to set it from.
template <typename Record>
RFDescAttributes commonAttributes(const Record& record) {
    return {fontOf(record.font),
            false,
            copied(record.y),
            copied(record.width),
            copied(record.height),
            given(record.format),
            given(record.alignment),
            given(record.border),
            given(record.color),
            given(record.background.mode),
            given(record.background.color)};
}

RFDescAttributes attributesOf(const RFDescComputeRecord& record) {
    RFDescAttributes attributes = commonAttributes(record);
    attributes.isBold = record.is_bold != 0;
    return attributes;
}

RFDescAttributes attributesOf(const RFDescColumnRecord& record) {
    // One field of the record can serve several properties of the edit style, so each such text is
    // made once and listed under each name. A limit of 20, for example, is given as limit, columns
    // and spinincr alike.
    const std::u16string limit = ShrIntegerText(record.limit), display = copied(record.display_column),
                         format = copied(record.edit_format);
    RFDescAttributes attributes = commonAttributes(record);
    attributes.editStyle = {record.edit_flags,
                            {{u"name", copied(record.drop_down_name)},
                             {u"displaycolumn", display},
                             {u"spinrange", display},
                             {u"datacolumn", copied(record.data_column)},
                             {u"format", format},
                             {u"mask", format},
                             {u"percentwidth", ShrIntegerText(record.percent_width)},
                             {u"limit", limit},
                             {u"columns", limit},
                             {u"spinincr", limit}}};
    return attributes;
}

// Both texts are read with textIn because the entry is packed. Only the value 1 makes a column a
// key; other nonzero values do not.
RFDescColumn columnOf(const RFResultSetColumn& entry) {
    RFDescColumn column{textIn(&entry, offsetof(RFResultSetColumn, name), 512),
                        textIn(&entry, offsetof(RFResultSetColumn, alias), 512),
                        RFValueType(entry.type),
                        entry.length,
                        entry.decimals,
                        entry.is_key == 1,
                        given(entry.label),
                        entry.width,
                        given(entry.expression)};
    // The attributes are a pointer to a pointer, and either level may be null; the column then
    // keeps its default attributes. The expression decides which record lies behind it: a compute
    // record if there is one, otherwise a column record. The two have different layouts, so the
    // choice must agree with what the host filled in.
    if (const void* const record = entry.attributes ? *entry.attributes : nullptr)
        column.attributes = entry.expression ? attributesOf(*static_cast<const RFDescComputeRecord*>(record))
                                             : attributesOf(*static_cast<const RFDescColumnRecord*>(record));
    return column;
}

// The entries begin directly behind the header, at &block + 1. A negative count is taken as zero,
// since it would otherwise become a huge size.
std::span<RFResultSetColumn> entriesOf(RFResultSetDesc& block) {
    return {reinterpret_cast<RFResultSetColumn*>(&block + 1), size_t(std::max(int(block.count), 0))};
}

// Makes exactly one column for each entry, in the same order, which handBack depends on later.
RFResultDescription descriptionOf(RFResultSetDesc& block) {
    RFResultDescription description;
    for (const RFResultSetColumn& entry : entriesOf(block))
        description.columns.push_back(columnOf(entry));
    // The assembly decides whether there is a web service at all; without it the other fields of
    // that group are not read.
    if (block.assembly)
        description.webService = {
            copied(block.wsdl),           copied(block.assembly),         copied(block.name_space),
            copied(block.class_name),     copied(block.method),           copied(block.method_definition),
            copied(block.structure_name), copied(block.input_parameters), block.result_set_parameter};
    if (const RFResultSetDescExtra* const extra = block.extra) {
        const RFDescHeaderLevels* const levels = extra->header_levels;
        // The handle may belong to a report that has ended, so it is kept only while that instance
        // is alive and is null otherwise.
        description.sourceReport = rfInstanceIsAlive(extra->source_report) ? extra->source_report : nullptr;
        // True only when the levels are there and both still zero: 0 and 0 count, 0 and 1 do not.
        description.takesHeaderLevels = levels && levels->first == 0 && levels->second == 0;
        description.headings = lookOf(extra->heading_font, extra->heading_background, extra->heading_color,
                                      extra->heading_border, extra->heading_height);
        description.fields = lookOf(extra->column_font, extra->column_background, extra->column_color,
                                    extra->column_border, extra->column_height);
    }
    return description;
}

// Carries the object names and widths from the description back into the host's own entries. The
// description must hold at least as many columns as the block has entries, because the column
// pointer moves along without a check.
void handBack(const RFResultDescription& description, RFResultSetDesc& block) {
    const RFDescColumn* column = description.columns.data();
    for (RFResultSetColumn& entry : entriesOf(block)) {
        // 511 characters and the closing zero fill the field's 512 units, so a name of 600
        // characters loses its last 89. The bytes are copied because the field may lie at an odd
        // address.
        const std::u16string name = column->objectName.substr(0, 511);
        std::memcpy(reinterpret_cast<std::byte*>(&entry) + offsetof(RFResultSetColumn, object_name), name.c_str(),
                    (name.size() + 1) * sizeof(char16_t));
        // The increment moves on to the column of the next entry, so this has to stay the last use
        // of the column in the loop.
        entry.width = column++->width;
    }
}

// The common frame of the exports that return a text. No exception may leave an exported function,
// so whatever is thrown is noted and becomes null, just as a missing text does. A text that exists
// is copied into memory made for the host.
template <typename Make>
char16_t* newText(Make make) noexcept {
    try {
        const RFExportedCall call;
        const std::optional<std::u16string> text = make();
        return text ? rfNewHostText(*text) : nullptr;
    } catch (...) {
        rfNoteException();
        return nullptr;
    }
}

// Turns the host's arguments into a request, runs the given generator and hands out both of its
// results: the syntax as the return value, the error through the buffer.
template <typename Generate>
char16_t* generated(const char16_t* sql, const RFArgumentInfo* block, const char16_t* style, char16_t* error,
                    Generate generate) {
    // Emptied before anything can fail, so that the host never reads the message of an earlier
    // call.
    if (error)
        *error = u'\0';
    return newText([&] {
        const std::vector<RFRetrieveArgument> arguments = rfArgumentsOfHost(block);
        // A null statement stays absent instead of becoming empty, because the generators tell
        // these two apart. The request refers to the local arguments, so it is usable only during
        // this call.
        RFGenerated result =
            generate({sql ? std::optional<std::u16string_view>(sql) : std::nullopt, arguments, rfHostText(style)});
        // The error is copied whether or not there is syntax, so a host that looks only at the
        // buffer sees it too.
        if (error)
            rfCopyEndedToHost(result.error, error, kErrorCapacity);
        if (!result.syntax)
            ShrFail(result.error);
        return std::move(result.syntax);
    });
}

// Captures by value, since the returned function runs after this one has ended and its parameters
// are gone.
auto fromSelect(void* handle, RFColumnSource source) {
    return [=](const RFSyntaxRequest& request) {
        if (CVTransaction* const transaction = rfLiveTransaction(handle)) {
            // The turn lasts until the syntax has been made, so the transaction is held during the
            // whole generation.
            const ShrDbTurn turn(transaction->turns);
            return rfSyntaxFromSQL(*transaction, request, source);
        }
        // The transaction is looked at first, so the message about an empty select appears only
        // without a live one. An empty statement then gives selectEmpty; a null one or any other
        // text gives noTransaction.
        const bool isEmpty = request.sql && request.sql->empty();
        return RFGenerated{std::nullopt, rfLoadMessage(isEmpty ? RFMessage::selectEmpty : RFMessage::noTransaction)};
    };
}

} // namespace

// This export and the next two differ only in the column source that they pass to fromSelect. The
// first two parameters are not used.
char16_t* rfSyntaxFromSQL(void*, void*, void* transaction, const char16_t* sql, const RFArgumentInfo* arguments,
                          const char16_t* style, char16_t* error) {
    return generated(sql, arguments, style, error, fromSelect(transaction, RFColumnSource::classic));
}

char16_t* rfNewDriverSyntaxFromSql(void*, void*, void* transaction, const char16_t* sql,
                                   const RFArgumentInfo* arguments, const char16_t* style, char16_t* error) {
    return generated(sql, arguments, style, error, fromSelect(transaction, RFColumnSource::driver));
}

char16_t* rfCloudSyntaxFromSql(void*, void*, void* transaction, const char16_t* sql, const RFArgumentInfo* arguments,
                               const char16_t* style, char16_t* error) {
    return generated(sql, arguments, style, error, fromSelect(transaction, RFColumnSource::cloud));
}

char16_t* rfSyntaxFromDesc(void*, void*, RFResultSetDesc* block, const char16_t* sql, const RFArgumentInfo* arguments,
                           const char16_t* style, char16_t* error, void*) {
    return generated(sql, arguments, style, error, [&](const RFSyntaxRequest& request) {
        if (!block)
            return RFGenerated{std::nullopt, u"There is no description of columns."};
        // The description can't be const: the generator works on it, and handBack then returns its
        // names and widths to the host. This also happens when the result holds an error in place
        // of syntax.
        RFResultDescription description = descriptionOf(*block);
        RFGenerated result = rfSyntaxFromDesc(description, request);
        handBack(description, *block);
        return result;
    });
}

void rfSyntaxFree(void*, char16_t* text) {
    rfStgFree(0, text);
}

char16_t* rfDefaultArgs(void*, const char16_t* sql, void* transaction, const RFArgumentInfo* arguments,
                        int16_t* firstUnused) {
    // Tells the host through firstUnused that there is no statement. If an exception ends the
    // call, firstUnused keeps its old value.
    constexpr int16_t kFailed = -2;
    return newText([&]() -> std::optional<std::u16string> {
        // A transaction that is no longer live does not end the call; rfDefaultArgs gets whatever
        // rfLiveTransaction answers for it.
        const auto statement =
            rfDefaultArgs(rfHostText(sql), rfLiveTransaction(transaction), rfArgumentsOfHost(arguments));
        if (firstUnused)
            *firstUnused = statement ? int16_t(statement->firstUnused) : kFailed;
        return statement ? std::optional(statement->sql) : std::nullopt;
    });
}

void rfDefaultArgsFree(void*, char16_t* text) {
    rfStgFree(0, text);
}

char16_t* rfGenTableName(void*, void*, int32_t isHeading, int32_t index, int32_t count,
                         const RFResultColumnName* column, int32_t tables, int32_t number) {
    if (!column)
        return rfRefuse(nullptr, u"There is no column to name.");
    return newText([&] {
        // A computed column counts as computed here only if it has no name of its own. The flag
        // after it is set as soon as more than one table takes part.
        return rfGenTableName({rfHostText(column->name), rfHostText(column->table), number,
                               column->is_computed && !column->is_named, tables > 1, isHeading != 0, index, count});
    });
}

char16_t* rfGenXTableName(void*, void*, int32_t isHeading, int32_t index, int32_t count, const char16_t* name,
                          int32_t number) {
    return newText([&] {
        // The variant without a column record: no table is given, and isWhole is set in its place.
        return rfGenTableName({.name = rfHostText(name),
                               .number = number,
                               .isHeading = isHeading != 0,
                               .row = index,
                               .rowCount = count,
                               .isWhole = true});
    });
}

// The caller owns the returned instance, as release() gives up the smart pointer that held it.
// Without a look the default wishes apply.
RFInstance* rfOpenSelect(const char16_t* sql, const RFArgumentInfo* arguments, const RFSelectLook* look) {
    return rfCaught<RFInstance*>([&] {
        RFPageWishes wishes =
            look ? RFPageWishes{copied(look->style), copied(look->group_by), copied(look->title), copied(look->totals)}
                 : RFPageWishes();
        // The suffix is cut off after it has set takesRows: "grid edited" becomes "grid" with rows
        // taken. The leading space belongs to the suffix, so a style of just "edited" stays as it
        // is.
        constexpr std::u16string_view kEdited = u" edited";
        wishes.takesRows = wishes.style.ends_with(kEdited);
        if (wishes.takesRows)
            wishes.style.resize(wishes.style.size() - kEdited.size());
        return rfOpenSelect(rfExtensions(), rfHostText(sql), rfArgumentsOfHost(arguments), wishes).release();
    });
}

// Returns 0 when the rows were passed. The comma expression below first notes why there is no
// report and then returns RF_FAILED.
int32_t rfPassRowsTo(RFInstance* instance, const char16_t* file, int32_t type, int32_t encoding) {
    return rfCaught<int32_t>([&]() -> int32_t {
        if (!rfLiveReport(instance))
            return rfNoteNoReport(), RF_FAILED;
        return rfPassRowsTo(*instance, RFSaveAsInfo::of(rfHostText(file), type, encoding))
                   ? 0
                   : rfRefuse(RF_FAILED, u"Such a file of this report is not written row by row.");
    });
}

// Gives the rows to a function of the host, together with its own context, which is passed through
// untouched.
int32_t rfPassRowsOn(RFInstance* instance, RFTakeRows take, void* context) {
    return rfCaught<int32_t>([&]() -> int32_t {
        if (!rfLiveReport(instance))
            return rfNoteNoReport(), RF_FAILED;
        if (!take)
            return rfRefuse(RF_FAILED, u"There is no function that takes the rows.");
        const auto pass = [take = ShrHostFunction<RFTakeRows>(take), context](RFInstance& rows) {
            // A zero from the host stops the passing. It is noted as a cancellation, so that it
            // can be told from an error.
            const bool isWanted = take(context, rfHandleOf(rows)) != 0;
            if (!isWanted)
                ShrNoteReason(u"The host wants no more rows.", ShrFailureKind::cancelled);
            return isWanted;
        };
        return rfPassRowsOn(*instance, pass) ? 0 : rfRefuse(RF_FAILED, u"This report has to know all of its rows.");
    });
}

int32_t rfSetMostRows(RFInstance* instance, int32_t rows) {
    return rfCaught<int32_t>([&]() -> int32_t {
        if (!rfLiveReport(instance))
            return rfNoteNoReport(), RF_FAILED;
        // A negative number puts the default state back, while 0 is stored as a limit like any
        // other: -1 gives RFFewRows(), 0 gives RFFewRows{0}.
        instance->states.of<RFFewRows>() = rows < 0 ? RFFewRows() : RFFewRows{rows};
        return 0;
    });
}

char16_t* rfSelectDefinition(RFInstance* select) {
    return rfSelectDefinitionFor(select, nullptr);
}

char16_t* rfSelectDefinitionFor(RFInstance* select, const char16_t* changes) {
    return newText([&] {
        if (!rfLiveReport(select))
            return rfNoteNoReport(), std::optional<std::u16string>();
        // Has to be a named object, because it covers the work only while it lives, here until the
        // page text is finished.
        const RFPatience patience(*select, u"Preparing the page");
        const std::u16string text = rfSelectPage(*select, rfHostText(changes));
        // An empty page stands for a select that was not retrieved, so the host gets null and
        // never an empty text.
        return text.empty() ? rfRefuse(std::nullopt, u"The select has not been retrieved.") : std::optional(text);
    });
}

// Two reports take part: the one behind the window and the select that gives the rows. Each is
// checked on its own before rows move.
int32_t rfTakeSelectedRows(RFWindow page, RFInstance* select) {
    return rfWithWindow<int32_t>(page, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!rfLiveReport(select))
            return rfNoteNoReport(), RF_FAILED;
        return rfGiveSelectedRows(*select, report.instance) ? 0
                                                            : rfRefuse(RF_FAILED, u"The select has no rows to give.");
    });
}

std::vector<RFRetrieveArgument> rfArgumentsOfHost(const RFArgumentInfo* block) {
    using enum RFValueType;
    // The order is part of the host's numbering, because the index is computed from the type code.
    // A new type can only be added at the end.
    constexpr RFValueType kTypes[] = {number, string, datetime, date, time, decimal};
    std::vector<RFRetrieveArgument> arguments;
    // The entries lie directly behind the block, as many as its count says. A null block or a
    // count of zero or less gives no arguments.
    for (int i = 0; block && i < block->count; ++i) {
        const RFArgumentEntry* const entry = reinterpret_cast<const RFArgumentEntry*>(block + 1) + i;
        // Codes come in pairs, and the even one of a pair sets the last flag. Code 5 gives index
        // 2, datetime, without the flag; code 6 gives the same type with it. Code 13 gives index
        // 6, past the table, and so none. Code 0 also ends as none, since -1 becomes a huge size.
        const size_t type = size_t(entry->type - 1) / 2;
        arguments.push_back(
            {textIn(entry, 0, 128), type < std::size(kTypes) ? kTypes[type] : none, entry->type % 2 == 0});
    }
    return arguments;
}
