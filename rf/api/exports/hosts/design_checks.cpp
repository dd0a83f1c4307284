// Exported functions: checks of expressions, the list of their functions, and what a definition needs.
#include "include/rowframe/design.h"
#include "include/rowframe/storage.h"
#include "rf/api/design/records.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/function_templates.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/messages.h"
#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

#include <bit>

namespace {

struct ParsedStatements {
    std::vector<RFProperty> all;
};

RFProperty compile(RFInstance& instance, std::u16string_view text, RFExprKind kind, std::u16string& problem) {
    RFProperty compiled = rfExprCompile(*instance.names, text, kind, RFExprForm::whole, problem);
    if (!compiled && problem.empty())
        problem = rfLoadMessage(RFMessage::expressionNotValid);
    return compiled;
}

// The operation tells what is wrong in its last argument.
template <typename Result, typename Operation>
Result check(RFExprCheck* record, Operation operation) {
    if (!record)
        return rfRefuse(Result(), u"There is no expression to check.");
    std::u16string problem = rfLoadMessage(RFMessage::expressionNotValid);
    Result result{};
    rfWithReport<int>(record->report, 0, [&](RFRowframe& report) {
        problem.clear();
        result = operation(report.instance, rfHostText(record->source), problem);
        return 0;
    });
    rfCopyEndedToHost(problem, record->error, std::size(record->error));
    record->error_position = 0;
    if (!result)
        ShrFail(problem);
    return result;
}

class ResourceNames {
public:
    explicit ResourceNames(RFRowframe& report);
    std::vector<std::u16string> names;

private:
    void addFunctions(std::u16string_view source);
    void addFunctions(const RFProperty& property) { addFunctions(property ? property->source : u""); }
    void addObjects(const RFBand* band);
};

// Without a host, its functions cannot be resolved, and the expression has no tree. So the names are taken from the
// text.
void ResourceNames::addFunctions(std::u16string_view source) {
    constexpr std::u16string_view kKeywords[] = {u"and",  u"or",   u"not",  u"in", u"between", u"like",    u"escape",
                                                 u"when", u"then", u"else", u"to", u"is",      u"distinct"};
    for (ShrTokenizer scanner(source); scanner.peek() != ShrTokenClass::end;) {
        const ShrTokenClass kind = scanner.peek();
        const std::u16string word = ShrLower(scanner.next(kind).value_or(u""));
        if (kind == ShrTokenClass::word && scanner.peek() == ShrTokenClass::open && rfExprFindFunction(word).empty() &&
            std::ranges::count(kKeywords, word) == 0)
            names.push_back(word + u".fun");
    }
}

void ResourceNames::addObjects(const RFBand* band) {
    for (size_t i = 0; band && i < band->objects.size(); ++i) {
        RFGob& object = *band->objects[i];
        if (object.kind == RFObjectKind::bitmap) {
            for (const RFProperty& file : rfAttributeProperties(object, u"filename"))
                names.push_back(file->source.substr(0, file->source.find(u'\t')));
        } else if (object.kind == RFObjectKind::compute) {
            for (const RFProperty& expression : rfAttributeProperties(object, u"expression"))
                addFunctions(expression);
        } else if (object.kind == RFObjectKind::column) {
            const auto* list = static_cast<RFColumnGob&>(object).editAs<RFDropDownSettings>();
            if (list && !list->name.empty())
                names.push_back(list->name + u".rfo");
        } else if (object.kind == RFObjectKind::report) {
            if (RFDescribeContext asked(band->instance, {}); object.Describe(asked, u"dataobject") == RFOutcome::done)
                names.push_back(asked.answer + u".rfo");
        }
    }
}

ResourceNames::ResourceNames(RFRowframe& report) {
    RFInstance& instance = report.instance;
    addObjects(report.background.get());
    for (const auto& header : report.headers)
        addObjects(header.get());
    for (const auto* band : {&report.footer, &report.detail, &report.summary, &report.foreground})
        addObjects(band->get());
    for (const auto& group : report.groups) {
        addObjects(&group->header);
        addObjects(&group->trailer);
        for (const RFProperty& by : group->breaks)
            addFunctions(by);
        addFunctions(group->sort);
    }
    for (const RFColumnDef& column : instance.columns->columns) {
        addFunctions(column.validation);
        addFunctions(column.validationMessage);
    }
    addFunctions(report.table->filter);
    addFunctions(report.table->sort);
}

} // namespace

int32_t rfInfoVerifyCompute(RFExprCheck* record) {
    return check<bool>(record, [](RFInstance& instance, std::u16string_view text, std::u16string& problem) {
        return compile(instance, text, RFExprKind::any, problem) != nullptr;
    });
}

int32_t rfInfoVerifyFilter(RFExprCheck* record) {
    return check<bool>(record, [](RFInstance& instance, std::u16string_view text, std::u16string& problem) {
        return (problem = rfFilterProblem(instance, text)).empty();
    });
}

RFTextList* rfInfoVerifyStmt(RFExprCheck* record) {
    return check<RFTextList*>(record, [](RFInstance& instance, std::u16string_view text, std::u16string& problem) {
        const RFProperty list = compile(instance, text, RFExprKind::list, problem);
        std::vector<std::u16string> parts;
        for (size_t i = 0; list && i < list->elements.size(); ++i)
            parts.push_back(list->elements[i]->source);
        return list ? static_cast<RFTextList*>(rfNewHostList(parts)) : nullptr;
    });
}

const void* rfInfoParseStmt(RFExprCheck* record) {
    return check<const void*>(record, [](RFInstance& instance, std::u16string_view text, std::u16string& problem) {
        const RFProperty list = compile(instance, text, RFExprKind::list, problem);
        if (list)
            instance.states.of<ParsedStatements>().all.push_back(list);
        return list.get();
    });
}

void rfInfoFunctions(void*, RFWindow listBox, int16_t level, int32_t* count, RFTextList** list) {
    constexpr uint32_t kInsertText = 385; // at the index in its first parameter; -1 is the end
    if (!listBox && !list)
        return ShrFail(kNoPlace);
    rfCaught<int>([&] {
        const std::vector<std::u16string> texts = rfAgreedFunctionTemplates(level);
        for (size_t i = 0; listBox && i < texts.size(); ++i)
            rfSendMessage(listBox, kInsertText, -1, std::bit_cast<int64_t>(texts[i].c_str()));
        if (!listBox)
            *list = static_cast<RFTextList*>(rfNewHostList(texts));
        if (count)
            *count = int32_t(texts.size());
        return 0;
    });
}

RFTextList* rfInfoResourceNames(void*, void*, const char16_t* library, const char16_t* entry) {
    return rfCaught<RFTextList*>([&] {
        const std::unique_ptr<RFInstance, decltype(&rfFree)> loaded(rfLoadLibrary(&library, 1, entry, nullptr), rfFree);
        return static_cast<RFTextList*>(
            rfNewHostList(loaded ? ResourceNames(*loaded->report).names : std::vector<std::u16string>()));
    });
}
