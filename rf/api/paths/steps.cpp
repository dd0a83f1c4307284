// What a name means at a point of a path: a column or object, a word for rows, a report inside, or a property.
#include "rf/api/paths/path.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/hosted/objects/ole.h"
#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

#include <algorithm>

using enum RFPathFlag;
using enum RFPathResult;

namespace {

// Follows a path one name at a time: reading ends in a value or in a new object that carries the
// longer path, and writing ends in an assignment to rows, a Modify request or a property of a
// hosted control. The flags of the path decide how the next name is read. While they lead to rows,
// the name may be a keyword for rows; otherwise it is added to the text of the path, which then
// serves as a Describe or Modify request. Reading and writing work on their own copy of the path,
// so a step that fails leaves the caller's path as it was.
bool is(std::u16string_view name, std::u16string_view word) {
    return ShrEqualsIgnoringCase(name, word);
}

// An empty text is not enough, because enterNestedRow clears the text as well. Its flag shows that
// a name has already been taken.
bool isAtTop(const RFPath& path) {
    return path.text.empty() && !path.flags.hasAny({data, column, nestedRow});
}

// Computed fields are included here because their rows can be read. rfPathSet tests only data and
// column, because they cannot be written.
bool leadsToRows(const RFPath& path) {
    return path.flags.hasAny({data, column, compute});
}

bool isNestedReport(const RFPath& path) {
    const RFGob* object = path.subject().object;
    return object && object->kind == RFObjectKind::report;
}

RFOleGob* oleObjectOf(const RFPath& path) {
    RFGob* object = path.has(hostedControl) ? path.subject().object : nullptr;
    return object && object->kind == RFObjectKind::ole ? static_cast<RFOleGob*>(object) : nullptr;
}

// Null unless the path names an OLE object that has a control, and keeps it.
std::shared_ptr<RFControlContainer> controlOf(const RFPath& path) {
    // The path is asked whether it is alive before its object is looked up.
    const RFOleGob* object = path.isAlive() ? oleObjectOf(path) : nullptr;
    return object && object->keepsControl(*path.instance) ? object->control() : nullptr;
}

// Copies the result, because it may point into memory of the control.
RFPathResult keepResult(VmCall& call, int32_t answer) {
    // The control answers 0 for failure. The result is then left uncopied.
    if (answer != 0)
        call.record.result = call.copy(call.record.result);
    return answer != 0 ? done : failed;
}

// Takes the first name. The words "rowframe" and "data" are tested before startAt, so an object
// with one of these names cannot be reached by it here.
RFPathResult start(RFPath& path, std::u16string_view name) {
    if (is(name, u"rowframe"))
        return path.text = u"rowframe", done;
    if (is(name, u"data"))
        return rfStorageApplyKeyword(path, name) ? done : failed;
    return path.startAt(name) ? done : noSuchName;
}

// Adds a name to the path. It must be a plain word, because it becomes part of a Modify request and could add another
// statement there.
bool extend(RFPath& path, std::u16string_view name, RFPathIndexes indexes) {
    const auto isOfWord = [](char16_t c) {
        return ShrIsAlphabetic(c) || (c >= u'0' && c <= u'9') || std::u16string_view(u"_.#$%").find(c) != size_t(-1);
    };
    // A path without text has nothing that a property could belong to. This also refuses a
    // property directly after the row of a nested report.
    if (path.text.empty() || name.empty() || !std::ranges::all_of(name, isOfWord))
        return false;
    // From "city", the name "font" with the indexes 2 and 5 makes "city.font[2,5]". Brackets are
    // not allowed in a name, so they come only from the indexes.
    path.text += u"." + std::u16string(name);
    for (size_t i = 0; i < indexes.size(); ++i)
        path.text += (i == 0 ? u"[" : u",") + ShrIntegerText(indexes[i]);
    if (!indexes.empty())
        path.text += u']';
    return true;
}

// The storage takes over the path. It is handed on as a bare pointer in the call record, and
// nothing here deletes it.
RFPathResult giveObject(VmCall& call, RFPath path) {
    call.record.result = {
        .pointer = new RFObjectStorage(std::move(path)), .form = RF_FORM_POINTER, .type = RF_TYPE_OBJECT};
    return done;
}

// The answer is given as text, also when it describes a number.
RFPathResult giveProperty(VmCall& call, const RFPath& path) {
    const RFDescribeResult answer = rfInstanceDescribeEx(*path.instance, path.text);
    if (!answer.isAnswered)
        return failed;
    call.record.result = call.make(RFValueView::ofText(answer.text));
    return done;
}

// The index counts rows of the outer report from 1, and the path keeps them from 0: index 3
// becomes parent row 2. The text is cleared because the names that follow start anew in that row.
RFPathResult enterNestedRow(VmCall& call, RFPath path, RFPathIndexes indexes) {
    if (indexes.size() != 1 || indexes[0] == 0 || indexes[0] > INT32_MAX)
        return wrongIndexes;
    path.parentRow = int(indexes[0]) - 1;
    path.flags.set(nestedRow);
    path.text.clear();
    return giveObject(call, std::move(path));
}

// Quotes at both ends do not prove one text, since "a" + "b" has them too. So the scanner must
// also find a single quoted token and then the end.
bool isOneQuotedText(std::u16string_view text) {
    ShrTokenizer scanner(text);
    return text.starts_with(u'"') && text.ends_with(u'"') && scanner.next(ShrTokenClass::quoted) &&
           scanner.peek() == ShrTokenClass::end;
}

// Quotes a value for a Modify request. Escapes such as "~t" and "~"" stay as they are; other quotes are escaped.
std::u16string quoted(std::u16string_view text) {
    // These words and texts that are already quoted go out unchanged, so a caller's own quotes are
    // not doubled.
    if (is(text, u"yes") || is(text, u"no") || isOneQuotedText(text))
        return std::u16string(text);
    std::u16string token = u"\"";
    // For example, say "hi" becomes "say ~"hi~"". A tilde takes the character after it along
    // unchanged, but a tilde at the very end has nothing to escape and is doubled.
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == u'~' && i + 1 < text.size())
            token += text[i++];
        else if (text[i] == u'~' || text[i] == u'"')
            token += u'~';
        token += text[i];
    }
    token += u'"';
    // If the token still does not scan as one text, the whole value is escaped anew from the
    // start.
    return isOneQuotedText(token) ? token : u"\"" + rfSyntaxEscapeText(text) + u"\"";
}

// Gives the right side of a Modify statement. Types without a case here, and arrays, give no text,
// which rfPathSet reports as wrongType.
std::optional<std::u16string> valueText(const RFHostValue& value) {
    if (VmIsArray(value))
        return std::nullopt;
    switch (value.type) {
    case RF_TYPE_INTEGER:
    case 0x4137: // enumerations of 16 bits
    case 0x4138:
    case 0x413A:
        return ShrIntegerText(value.integer);
    case RF_TYPE_LONG:
    case RF_TYPE_ENUMERATED:
        return ShrIntegerText(value.long_integer);
    case RF_TYPE_TEXT:
        return quoted(VmIsNull(value) || !value.text ? u"" : value.text);
    case RF_TYPE_BOOLEAN:
        return value.integer ? u"TRUE" : u"FALSE";
    default:
        return std::nullopt;
    }
}

} // namespace

// Reads the next name. When no value is wanted, more names follow, so the path is given back as an
// object. The order of the tests matters: "object" comes before the keywords for rows, and what
// neither takes is added as a property.
RFPathResult rfPathGet(VmCall& call, RFPath path, std::u16string_view name, RFPathIndexes indexes, bool isValueWanted) {
    if (isAtTop(path)) {
        if (const RFPathResult result = start(path, name); result != done)
            return result;
        // The word "data" is a value by itself, but a column or computed field needs indexes for
        // that. Without them it is given as an object, even where a value is wanted.
        if (isValueWanted && (path.has(data) || (!indexes.empty() && leadsToRows(path))))
            return rfStorageGetData(call, path, indexes);
        if (indexes.empty())
            return giveObject(call, std::move(path));
        // Indexes after the name of a nested report choose the row of the outer report that holds
        // it.
        return isNestedReport(path) ? enterNestedRow(call, std::move(path), indexes) : failed;
    }
    if (is(name, u"object") && indexes.empty()) {
        // For an OLE object, "object" means its control in the current row; for a nested report,
        // the report inside. If there is neither, the word is treated like other names below.
        if (RFOleGob* object = oleObjectOf(path); object && object->keepsControl(*path.instance)) {
            if (const auto control = object->ControlForRow(*path.instance, path.instance->columns->currentRow)) {
                call.record.result = {
                    .pointer = control->control(), .form = RF_FORM_POINTER, .type = RF_TYPE_AUTOMATION};
                return done;
            }
        }
        if (RFInstance* child = rfPathChild(path)) {
            // The path starts anew in the inner report, so flags, rows and text of the outer one
            // do not carry over. Only the error context does.
            RFPath inside(*child);
            inside.errorContext = path.errorContext;
            return giveObject(call, std::move(inside));
        }
    }
    // Indexes with no value wanted keep the name from being taken as a keyword, and it becomes a
    // property with indexes instead.
    if (leadsToRows(path) && (isValueWanted || indexes.empty()) && rfStorageApplyKeyword(path, name))
        return isValueWanted ? rfStorageGetData(call, path, indexes) : giveObject(call, std::move(path));
    if (!extend(path, name, indexes))
        return failed;
    // What follows a property is a part of it, whatever it is called: "city.font.current" names no rows.
    const std::shared_ptr<RFControlContainer> control = controlOf(path);
    // The control had to be looked up first, because that needs the hostedControl flag, which is
    // cleared here.
    path.flags = {};
    if (!isValueWanted)
        return giveObject(call, std::move(path));
    // The report is asked first. Its control gets the name only if the report has no answer, so a
    // property of the report hides one of the control with the same name.
    if (const RFPathResult result = giveProperty(call, path); result == done || !control)
        return result;
    return keepResult(call, control->call(&RFHostedControl::get_property, std::u16string(name).c_str(), &call.record));
}

// Passes on only the arguments not yet used, which are the last ones: with 2 of 5 remaining, they
// start at place 3.
RFPathResult rfPathInvoke(VmCall& call, const RFPath& path, std::u16string_view name) {
    const std::shared_ptr<RFControlContainer> control = controlOf(path);
    const int32_t count = call.remaining();
    const RFHostValue* arguments = call.record.arguments + (call.record.count - count);
    return control ? keepResult(call, control->call(&RFHostedControl::invoke, std::u16string(name).c_str(), arguments,
                                                    count, &call.record))
                   : failed;
}

// Writes to the next name. The reason is filled only by a Modify request; other failures are told
// by the result alone.
RFPathResult rfPathSet(RFPath path, std::u16string_view name, RFPathIndexes indexes, const RFHostValue& value,
                       std::u16string& reason) {
    if (isAtTop(path)) {
        // A bare name at the top cannot be assigned to, except "data", which stands for all rows.
        if (indexes.empty() && !is(name, u"data"))
            return failed;
        if (const RFPathResult result = start(path, name); result != done)
            return result;
        return path.flags.hasAny({data, column}) ? rfStorageSetData(path, indexes, value) : failed;
    }
    if (path.flags.hasAny({data, column}) && rfStorageApplyKeyword(path, name))
        return rfStorageSetData(path, indexes, value);
    // The control gets the property only if the OLE object has no attribute of that name.
    // Attributes are looked up in lower case, while the control gets the name as it was written.
    // With indexes the control is not asked.
    if (const auto control = indexes.empty() ? controlOf(path) : nullptr;
        control && !oleObjectOf(path)->attributes().memberOf(*oleObjectOf(path), ShrLower(name)).first)
        return control->call(&RFHostedControl::set_property, std::u16string(name).c_str(), &value) ? done : failed;
    // The value is turned into text before the path grows, so an unfit type is reported as
    // wrongType even when the name is unfit too.
    const std::optional<std::u16string> text = valueText(value);
    if (!text)
        return wrongType;
    if (!extend(path, name, indexes))
        return failed;
    // The path "city", the name "width" and the number 120 make the request "city.width = 120". An
    // error text in the answer means failure, and no text means success.
    const std::optional<std::u16string> error = rfInstanceModify(*path.instance, path.text + u" = " + *text);
    reason = error.value_or(u"");
    return error ? failed : done;
}
