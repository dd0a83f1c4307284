// Slots: a report of the rich-text style, for a host that shows it in a word processor of its own.
#include "include/rowframe/rich_text.h"

#include "rf/api/slots/adapters.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/validation_message.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/live.h"
#include "runtime/text/text.h"

#include <list>

// Hosts pass these records as bare pointers, and the slots cast them without any check of size. A
// member or packing that shifts the layout must therefore stop the build here.
static_assert(sizeof(RFRichTextHostSettings) == 222 && offsetof(RFRichTextHostSettings, user) == 210);
static_assert(sizeof(RFRichTextColumn) == 28 && sizeof(RFRichTextCompute) == 36 && sizeof(RFRichTextPrintInfo) == 86);

namespace {

// The host's handle of an input field. It stays valid when the object is destroyed.
struct Field {
    Field(RFObjectRef object, Field* next) : object(std::move(object)), next(next) {}

    RFObjectRef object;
    // Rewritten by listOf each time it builds the list, so a chain is only as current as the last
    // listing of its kind.
    Field* next;
    // The record given to the host points into this text, so it has to outlive the call. The next
    // description of the same field replaces it.
    std::u16string format; // as last reported to the host
    // Registers this address, so that a bare pointer from the host can be looked up before it is
    // used. The Field must therefore stay where it was made.
    ShrLive<Field> live{this};
};

// What a report keeps between the calls of its host. The fields are in a std::list because the
// host holds their addresses, and adding to a list moves no element.
struct WordProcessor {
    std::list<Field> fields;
    std::array<int64_t, 8> arguments = {}; // of the next event
    // Own the objects that entries of arguments refer to, at the same index, until the event has
    // been fired.
    std::array<std::unique_ptr<RFHostObject>, 8> objects;
    // Bytes that the host leaves with rfrte_terminate_save and gets back from
    // rfrte_terminate_check. Nothing here interprets them, and they are zero until the first save.
    std::array<std::byte, 256> scratch = {};
};

// Every slot comes to the same WordProcessor of the report through here, which is how arguments
// set in one call reach an event fired in a later one.
WordProcessor& stateOf(RFRowframe& report) {
    return report.instance.states.of<WordProcessor>();
}

// Null when the handle is unknown, when its object is gone or when the object is of another kind.
// Callers need only this one test.
template <typename Kind>
Kind* objectOf(const void* handle) {
    const Field* field = ShrLive<Field>::find(handle);
    return field ? dynamic_cast<Kind*>(field->object.get()) : nullptr;
}

// Also refuses a handle that belongs to another report, so that a slot never mixes one report's
// rows with another's objects.
template <typename Kind>
Kind* objectOf(const RFRowframe& report, const void* handle) {
    Kind* object = objectOf<Kind>(handle);
    return object && &object->band->instance == &report.instance ? object : nullptr;
}

// Searches from the given field onwards, so a handle from the middle of a list finds only the
// columns after it and its own. Fields whose objects are gone are passed over.
const RFColumnGob* findColumn(const void* list, int column) {
    for (const Field* field = ShrLive<Field>::find(list); field; field = field->next)
        if (const auto* object = objectOf<RFColumnGob>(field); object && object->column == column)
            return object;
    return nullptr;
}

// The fields in the order that hosts expect: columns in their order, and computed fields in reverse.
const Field* listOf(RFRowframe& report, RFObjectKind kind) {
    std::vector<RFGob*> objects;
    // Two reversals make the order. Columns A, B, C are each inserted at the front, giving C, B,
    // A, and the linking below puts each one before the last, giving A, B, C. Computed fields are
    // appended as A, B, C, so the linking leaves C, B, A.
    report.forEachObject([&](RFGob& object) {
        if (object.kind == kind)
            objects.insert(kind == RFObjectKind::column ? objects.begin() : objects.end(), &object);
    });
    std::list<Field>& known = stateOf(report).fields;
    Field* head = nullptr;
    for (RFGob* object : objects) {
        // An object listed before keeps its Field, so handles that the host already holds stay
        // good and mean the same object. Only objects that are new to the list get a Field.
        const auto found = std::ranges::find(known, object, [](const Field& field) { return field.object.get(); });
        Field& field = found != known.end()
                           ? *found
                           : known.emplace_back(rfRendererOf(report.instance).marks.watch(object), nullptr);
        // Puts the field at the head: the exchange hands the old head to next and makes this field
        // the new one.
        field.next = std::exchange(head, &field);
    }
    return head;
}

// Fills what the records of columns and computed fields have in common. The texts are not copied:
// name points into the object and format into the Field, so the host must take them before either
// changes. The handle must be a live one, which callers make sure of by finding the object through
// it.
template <typename Record>
void describe(RFInstance& instance, const void* handle, const RFDataGob& object, Record& record) {
    const RFRowPass pass(*instance.columns);
    // Alignment, visibility, width and format can depend on a row. When currentRow is negative,
    // they are evaluated for row 0.
    const int row = std::max(0, instance.columns->currentRow);
    record.name = object.name.c_str();
    record.flags =
        uint16_t((rfInstanceEvalInteger(instance, row, object.alignment) != RFAlignment::left ? RF_FIELD_NOT_LEFT : 0) |
                 (rfIsVisible(instance, object, row) ? RF_FIELD_VISIBLE : 0) |
                 (object.options.has(RFDataOption::lineRemove) ? RF_FIELD_LINE_REMOVE : 0) |
                 (object.flags.has(RFObjectFlag::widthAutosize) ? 0 : RF_FIELD_FIXED_WIDTH) |
                 (object.options.has(RFDataOption::multiline) ? RF_FIELD_MULTILINE : 0));
    // The record has 16 bits for the width, so the evaluated number is narrowed.
    record.width = int16_t(rfInstanceEvalInteger(instance, row, object.width));
    record.field = handle;
    // The evaluated text is stored in the Field first, because a temporary would be gone before
    // the host reads the pointer. Without a format the record's member is left as it was.
    if (object.format)
        record.format =
            (ShrLive<Field>::find(handle)->format = rfInstanceEvalStringProperty(instance, row, object.format)).c_str();
}

// Replaces the functions for page numbers by a marker. The host's word processor puts the page number there.
std::u16string rfRichTextSubstitutePageNumber(std::u16string source) {
    for (const std::u16string_view word : {u"pageabs", u"page"}) {
        // The search ignores case, and the source is lowered again on each turn because a
        // replacement changes it. The marker itself contains "page", but "NO" and not a
        // parenthesis follows, so it is not replaced again.
        for (size_t at = 0; (at = ShrLower(source).find(word, at)) != source.npos; ++at) {
            // Only a call with empty parentheses counts. In "Page ( ) + 1" the word is at 0, the
            // opening parenthesis at 5 and the closing one at 7, so 8 characters are replaced and
            // "'$$PAGENO$$' + 1" remains. In "pageabs()" the word "page" is followed by a letter
            // and does not match.
            const size_t open = source.find_first_not_of(u" \t\r\n", at + word.size());
            const size_t close = open < source.size() && source[open] == u'('
                                     ? source.find_first_not_of(u" \t\r\n", open + 1)
                                     : source.npos;
            if (close != source.npos && source[close] == u')')
                source.replace(at, close + 1 - at, u"'$$PAGENO$$'");
        }
    }
    return source;
}

// Gives the formatted text of a computed field for a row. With marksPages a changed copy of the
// expression is compiled for this call only; the field keeps its own expression.
std::u16string rfRichTextEvaluateExpression(RFInstance& instance, const RFComputeGob& field, int row, bool marksPages) {
    const RFRowPass pass(*instance.columns);
    RFProperty expression = field.expression;
    // The marker is a quoted text, so it is put only into expressions whose result is text. Others
    // are evaluated as they are.
    if (marksPages && expression->kind == RFExprKind::text) {
        RFCompileContext context(instance, u"");
        const std::optional<RFProperty> marked =
            context.compileProperty(rfRichTextSubstitutePageNumber(expression->source), RFExprKind::any);
        // If the changed source does not compile, or compiles to something deferred, the original
        // expression is used.
        if (marked && *marked && !(*marked)->deferred)
            expression = *marked;
    }
    std::u16string text;
    rfInstanceEvalFormattedText(instance, row, expression, field.format, text);
    return text;
}

// Stores a typed text in an item. 0 when a rule or the host refuses it; the item then stays as it was.
int rfRichTextUpdateInputField(RFRowframe& report, int row, int column, const std::u16string& text,
                               const RFColumnGob* told, bool clears) {
    // The order is parse, rule, host, store: the rule sees the parsed value, the host is asked
    // only about a text that the rule accepts, and nothing is written before both have answered.
    RFInstance& instance = report.instance;
    RFColumnTable& table = *instance.columns;
    if (!table.primary.isRowNumber(row) || !table.isColumn(column))
        return 0;
    const RFColumnDef& definition = table.columns[size_t(column)];
    // An empty text with clears set becomes a value made from the column's type alone. Without
    // clears it is parsed like any other text.
    const std::optional<RFValue> value = text.empty() && clears
                                             ? RFValue(RFValueView(definition.type))
                                             : rfParseForColumn(definition, text, instance.formats.region());
    // Remembered before the rule and the event run. The host may insert or delete rows in its
    // handler, and then the row number could mean another row.
    const uint32_t rowChanges = table.rowChanges;
    // Has to live until the event has returned, since the event's argument refers to it.
    const RFHostObject object(told);
    // Rules count rows from 0, hence row - 1. A text that could not be parsed is shown to the rule
    // as it was typed.
    if (rfRuleObjection(instance, row - 1, column, value ? rfTextForRule(instance, text, *value) : text))
        return 0;
    // An answer of 0 goes on to store the value. An answer of 1 refuses the text and gives 0. Any
    // other answer gives 1 but stores nothing. Without a told object the host is not asked.
    if (const int answer = told ? report.FireEvent(RFEventCode::itemChanging,
                                                   {row, object.asArgument(), std::u16string_view(text), column})
                                : 0)
        return answer != 1;
    // Stores only if no rows have changed since the start. The write goes to the owner's table, so
    // a report that shares rows changes the shared item.
    return !value || (rowChanges == table.rowChanges &&
                      rfTableSetItemTyped(table.owner(), {0, row, column}, *value) == RFItemResult::done);
}

template <typename Operation>
int32_t answers(RFInstance* instance, int32_t* result, Operation operation) {
    return rfSlotAnswers(instance, result, operation, 0);
}

} // namespace

namespace RFSemanticFunctions {

int32_t rfrte_check_tblcol_compute(RFInstance* instance, int16_t column, int32_t* flag) {
    return answers(instance, flag, [&](RFRowframe&) {
        // The number is tested before it is used as an index, so an unknown column gives 0.
        return instance->columns->isColumn(column) && instance->columns->columns[size_t(column)].compute;
    });
}

// Needs no instance, because the handle alone leads to the object. An unknown handle sets the flag
// to 0, and the return value is 1 all the same.
int32_t rfrte_check_gobcol_update(const void* field, int32_t* flag) {
    const RFExportedCall call;
    const auto* object = objectOf<RFColumnGob>(field);
    return rfPut(flag, object && object->tabSequence != kNotInTabOrder), 1;
}

int32_t rfrte_column(RFInstance* instance, const void* field, void* out) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const auto* object = out ? objectOf<RFColumnGob>(report, field) : nullptr;
        // The host's record stays untouched when the handle is not a column of this report.
        if (!object)
            return;
        auto& record = *static_cast<RFRichTextColumn*>(out);
        describe(*instance, field, *object, record);
        // Must come after describe, which assigns the flags and would wipe out a bit set earlier.
        record.flags |= object->tabSequence != kNotInTabOrder ? RF_FIELD_TAKES_INPUT : 0;
    });
}

// The name still belongs to the object and is not a copy for the host. It is null when the column
// is not in the list from this field on.
int32_t rfrte_column_name(const void* list, int16_t column, const char16_t** name) {
    const RFExportedCall call;
    const RFColumnGob* object = findColumn(list, column);
    return rfPut(name, object ? object->name.c_str() : nullptr), 1;
}

// A column counts as updateable when its object has a place in the tab order; whether the table
// would save it is not asked.
int32_t rfrte_column_updateable(const void* list, int16_t column, int32_t* flag) {
    const RFExportedCall call;
    const RFColumnGob* object = findColumn(list, column);
    return rfPut(flag, object && object->tabSequence != kNotInTabOrder), 1;
}

int32_t rfrte_compute(RFInstance* instance, const void* field, void* out) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const auto* object = out ? objectOf<RFComputeGob>(report, field) : nullptr;
        if (!object)
            return;
        auto& record = *static_cast<RFRichTextCompute*>(out);
        describe(*instance, field, *object, record);
        // Points at the source held by the field's expression, as written and not evaluated.
        record.expression = object->expression->source.c_str();
    });
}

int32_t rfrte_delete_row(RFInstance* instance, int32_t row, int32_t* result) {
    // Deletes from the report that owns the rows, which is another one when rows are shared. The
    // answer is 1 whatever DeleteRow returns.
    return answers(instance, result, [&](RFRowframe& report) { return report.rowOwner().DeleteRow(row), 1; });
}

int32_t rfrte_expr_compute(RFInstance* instance, const void* field, int32_t row, int32_t marksPages, void* text) {
    // The host gets a newly made text for each call. If the handle is not a computed field of this
    // report, its pointer is left as it was.
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        if (const auto* object = text ? objectOf<RFComputeGob>(report, field) : nullptr)
            *static_cast<char16_t**>(text) =
                rfNewHostText(rfRichTextEvaluateExpression(*instance, *object, std::max(row, 0), marksPages != 0));
    });
}

int32_t rfrte_format_column(RFInstance* instance, RFText format, int16_t column, int32_t row, void* length,
                            char16_t** text) {
    return rfSlotDoes(instance, [&](RFRowframe&) {
        const RFValueView item = instance->columns->primary.item(row, column);
        // Only text, numbers, dates and times are formatted. An item of another type gives an
        // empty text and the length 0.
        std::u16string shown;
        if (rfIsText(item.type) || rfIsNumeric(item.type) || rfIsDateTime(item.type))
            instance->formats.format(rfHostText(format), item, shown);
        // The length counts UTF-16 units, so a character outside the basic plane counts as 2.
        rfPut(static_cast<int32_t*>(length), shown.size());
        if (text)
            *text = rfNewHostText(shown);
    });
}

int32_t rfrte_get_initial_value(RFInstance* instance, int16_t column, void* text) {
    return rfSlotDoes(instance, [&](RFRowframe&) {
        const RFColumnTable& table = *instance->columns;
        // An unknown column and a column without an initial value both give null. Otherwise the
        // pointer leads into the column's definition, not to a copy.
        const bool hasOne = table.isColumn(column) && !table.columns[size_t(column)].initial.empty();
        rfPut(static_cast<const char16_t**>(text), hasOne ? table.columns[size_t(column)].initial.c_str() : nullptr);
    });
}

int32_t rfrte_insert_row(RFInstance* instance, int32_t row, int32_t* result) {
    return answers(instance, result, [&](RFRowframe& report) { return report.rowOwner().InsertRow(row); });
}

int32_t rfrte_next_column(const void* position, void** next) {
    const RFExportedCall call;
    const Field* field = ShrLive<Field>::find(position);
    // The last field and an unknown handle both give null, so a host's loop ends in either case.
    return rfPut(next, field ? field->next : nullptr), 1;
}

int32_t rfrte_next_compute(const void* position, void** next) {
    // Both lists are chains of the same Field type, so one step serves both.
    return rfrte_next_column(position, next);
}

int32_t rfrte_notify(RFInstance* instance, int32_t event, int32_t* answer) {
    return answers(instance, answer, [&](RFRowframe& report) {
        // Arguments and objects are taken out before the event is fired. The next event thus
        // starts with zeros, even one that the handler itself prepares while this one is running.
        const auto a = std::exchange(stateOf(report).arguments, {});
        // Held here until FireEvent has returned, because some arguments may refer to these
        // objects.
        const auto objects = std::move(stateOf(report).objects);
        return report.FireEvent(RFEventCode(event), {a[0], a[1], a[2], a[3], a[4], a[5], a[6], a[7]});
    });
}

int32_t rfrte_print_info(RFInstance* instance, void* out) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const RFPrintSettings& print = report.settings.print;
        // Filled by position, so the order must match the members of the record. The texts point
        // into the print settings and change with them.
        rfPut(static_cast<RFRichTextPrintInfo*>(out), RFRichTextPrintInfo{print.pageRange.c_str(),
                                                                          print.documentName.c_str(),
                                                                          print.printerName.c_str(),
                                                                          print.fileName.c_str(),
                                                                          print.marginLeft,
                                                                          print.marginRight,
                                                                          print.marginTop,
                                                                          print.marginBottom,
                                                                          print.copies,
                                                                          print.pageRangeInclude,
                                                                          print.paperSize,
                                                                          print.customPageWidth,
                                                                          print.customPageLength,
                                                                          print.paperSource,
                                                                          print.orientation,
                                                                          print.isCollated,
                                                                          instance->printJob != nullptr,
                                                                          0,
                                                                          print.asksFirst,
                                                                          instance->isQuiet});
    });
}

// Cancels the report's own print job.
int32_t rfrte_printingmore_off(RFInstance* instance) {
    return rfSlotDoes(instance, [](RFRowframe& report) { report.PrintCancel(); });
}

// After printing, texts must be measured again with the fonts of the screen.
int32_t rfrte_print_cleanup(RFInstance* instance) {
    return rfSlotDoes(instance, [&](RFRowframe&) { ++instance->metricsGeneration; });
}

int32_t rfrte_print_info_set(RFInstance* instance, const void* in) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        if (!in)
            return;
        // Only these settings are taken back. Copies, page range, printer and file name in the
        // record are ignored, and margins have a slot of their own.
        const auto& given = *static_cast<const RFRichTextPrintInfo*>(in);
        RFPrintSettings& print = report.settings.print;
        print.orientation = given.orientation;
        print.paperSource = given.paper_source;
        print.paperSize = given.paper_size;
        print.customPageWidth = given.custom_page_width;
        print.customPageLength = given.custom_page_length;
        print.asksFirst = given.prompt != 0;
        print.documentName = std::u16string(rfHostText(given.document_name));
    });
}

int32_t rfrte_print_info_set_margins(RFInstance* instance, const void* in) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        RFPrintSettings& print = report.settings.print;
        // Reads four numbers in the order left, right, top, bottom. The record of
        // GetRichTextSettings has top before right.
        if (const auto* margins = static_cast<const int32_t*>(in))
            std::tie(print.marginLeft, print.marginRight, print.marginTop, print.marginBottom) =
                std::tuple(margins[0], margins[1], margins[2], margins[3]);
    });
}

int32_t rfrte_print_preview_set(RFInstance* instance, int32_t isOn) {
    return rfSlotDoes(instance, [&](RFRowframe&) {
        rfInstanceModify(*instance, isOn ? u"rowframe.print.preview=yes" : u"rowframe.print.preview=no");
    });
}

int32_t rfrte_retrieve_as_required(RFInstance* instance, int32_t* flag) {
    return answers(instance, flag, [](RFRowframe& report) { return report.table->retrievesAsNeeded; });
}

int32_t rfrte_retrieve_pending(RFInstance* instance, int32_t* result) {
    return answers(instance, result, [](RFRowframe& report) { return report.RetrieveMore(false); });
}

int32_t rfrte_set_notifyarg(RFInstance* instance, int32_t index, int64_t value, int32_t* result) {
    return answers(instance, result, [&](RFRowframe& report) {
        auto& arguments = stateOf(report).arguments;
        // A negative index becomes a huge size_t and is refused like one above 7. The value waits
        // in the state until rfrte_notify takes it.
        return size_t(index) < arguments.size() && (arguments[size_t(index)] = value, true);
    });
}

int32_t rfrte_set_notifyarg_rfo(RFInstance* instance, int32_t index, const void* list, int32_t column,
                                int32_t* result) {
    return answers(instance, result, [&](RFRowframe& report) {
        WordProcessor& state = stateOf(report);
        // Only a bad index gives 0. When the column is not in the list, the argument stays as it
        // was and the answer is still 1.
        if (size_t(index) >= state.objects.size())
            return false;
        if (const RFColumnGob* object = findColumn(list, column))
            state.arguments[size_t(index)] =
                (state.objects[size_t(index)] = std::make_unique<RFHostObject>(object))->asArgument();
        return true;
    });
}

int32_t rfrte_set_units(RFInstance* instance, int32_t unitsPerInch) {
    return rfSlotDoes(instance, [&](RFRowframe&) {
        // Only 1000 selects inches; each other number, such as the 2540 that GetRichTextSettings
        // reports, selects centimetres. Measures and layout were made in the old unit, so both are
        // marked as outdated.
        instance->units.kind = unitsPerInch == 1000 ? RFUnitKind::thousandthsInch : RFUnitKind::thousandthsCentimetre;
        ++instance->metricsGeneration;
        instance->isLayoutStale = true;
    });
}

int32_t rfrte_terminate_check(RFInstance* instance, void* scratch, int32_t* result) {
    return answers(instance, result, [&](RFRowframe& report) {
        // Copies all 256 bytes, so the host's block must be at least that long. The answer is 0 in
        // any case.
        if (scratch)
            std::ranges::copy(stateOf(report).scratch, static_cast<std::byte*>(scratch));
        return 0;
    });
}

int32_t rfrte_terminate_save(RFInstance* instance, const void* scratch) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        // Takes 256 bytes whatever the host has filled, so a shorter block would be read past its
        // end.
        if (auto& kept = stateOf(report).scratch; scratch)
            std::memcpy(kept.data(), scratch, kept.size());
    });
}

int32_t rfrte_update_inputfield(RFInstance* instance, int32_t row, int16_t column, RFText text, const void* list,
                                int32_t tellsHost, int32_t clears, int32_t* result) {
    // The host's event is fired only when tellsHost is set and the column is found in the list.
    // Otherwise the rule alone decides.
    return answers(instance, result, [&](RFRowframe& report) {
        return rfRichTextUpdateInputField(report, row, column, std::u16string(rfHostText(text)),
                                          tellsHost ? findColumn(list, column) : nullptr, clears != 0);
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetRichTextSettings(RFInstance* instance, void* out) {
    // A missing record is treated like a missing report, so the one test below covers both.
    RFRowframe* report = out ? rfLiveReport(instance) : nullptr;
    if (!report || instance->presentation != RFPresentation::richText)
        return 0;
    const RFRichTextSettings& rich = report->settings.richText;
    const RFPrintSettings& print = report->settings.print;
    auto& record = *static_cast<RFRichTextHostSettings*>(out);
    // The whole record is replaced, and members not named here become zero. The user member is the
    // host's own and is carried over: the new record is built from the old one before the
    // assignment. Its texts still belong to the report.
    record = {.input_field_back_color = rich.inputFieldBackColor,
              .word_wrap = rich.wrapsWords,
              .picture_frame = rich.showsPictureFrames,
              .returns_visible = rich.showsReturns,
              .spaces_visible = rich.showsSpaces,
              .tabs_visible = rich.showsTabs,
              .input_fields_visible = rich.showsInputFields,
              .input_field_names_visible = rich.showsInputFieldNames,
              .ruler_bar = rich.hasRulerBar,
              .tab_bar = rich.hasTabBar,
              .tool_bar = rich.hasToolBar,
              .header_footer = rich.hasHeaderFooter,
              .pop_menu = rich.hasPopMenu,
              .detail_text = report->detail->text().c_str(),
              .header_text = report->headers.front()->text().c_str(),
              .footer_text = report->footer->text().c_str(),
              .initial_file = rich.initialFile.c_str(),
              .back_color = rich.backColor,
              .pointer = report->settings.pointer ? report->settings.pointer->source.c_str() : nullptr,
              .computed_fields = listOf(*report, RFObjectKind::compute),
              .column_fields = listOf(*report, RFObjectKind::column),
              .units_per_inch = instance->units.kind == RFUnitKind::thousandthsInch ? 1000 : 2540,
              .always_1 = 1,
              .display_only = rich.isDisplayOnly,
              .margin_left = print.marginLeft,
              .margin_top = print.marginTop,
              .margin_right = print.marginRight,
              .margin_bottom = print.marginBottom,
              .paper_size = print.paperSize,
              .orientation = print.orientation,
              .user = record.user};
    return 1;
}

// Tells another window that the report is ready for it, by these events in this order. The report's own window needs
// none.
int32_t AttachRichTextWindow(RFInstance* instance, RFWindow window) {
    RFRowframe* report = rfLiveReport(instance);
    if (!report || instance->presentation != RFPresentation::richText || !rfFindWindow(window))
        return 0;
    // InitRuntime must come first, since rows are counted only in a report that has started. It
    // may also end the report, hence the test before RowCount.
    const bool hasStoredRows = report->InitRuntime() && !instance->hasEnded() && report->RowCount() > 0;
    // The window can end the report while it handles a message. That is why hasEnded is asked
    // before each step: the fields belong to the report's state, and next must not be read after
    // the end.
    for (const Field* field = !instance->hasEnded() ? listOf(*report, RFObjectKind::compute) : nullptr; field;
         field = !instance->hasEnded() ? field->next : nullptr) {
        if (const auto* object = objectOf<RFComputeGob>(field)) {
            // The record lasts only for this turn of the loop, so the window has to copy what it
            // wants to keep. The format is given here as its source, whereas rfrte_compute gives
            // the evaluated text.
            const RFRichTextCompute record{.name = object->name.c_str(),
                                           .expression = object->expression->source.c_str(),
                                           .format = object->format ? object->format->source.c_str() : nullptr};
            rfSendToWindow(window, RF_RT_COMPUTEDFIELD, 0, reinterpret_cast<int64_t>(&record));
        }
    }
    // The last message is sent only if rows were there before the first message. Each one is held
    // back once the report has ended, and the slot still answers 1.
    for (const uint32_t message : {RF_RT_ATTACHED, RF_RT_READY, RF_RT_ROWSCHANGED})
        if (!instance->hasEnded() && (message != RF_RT_ROWSCHANGED || hasStoredRows))
            rfSendToWindow(window, message);
    return 1;
}

} // namespace RFExternalFunctions
