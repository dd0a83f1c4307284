/*
 * Shows the export and import settings of a report as linked lists of template objects that design
 * tools can walk and edit. Reading goes from the settings into the lists: rfReportTemplateLists
 * fetches the ReportLists of the instance and calls read on each of them. Writing goes the other
 * way: a setter ends in changed, which stores name and expression as one property and, for export
 * lists, builds the templates of the settings again. A list without an instance does the same with
 * settings of its own, so its code needs no second path.
 */
#include "rf/api/design/template_lists.h"

#include "rf/api/design/template_objects.h"
#include "rf/engine/expr/context.h"

namespace {

constexpr IRF_DataTemplateListSlots kListSlots = {
#define RF_BODIES CRF_DataTemplateList
#define RF_SLOTS "include/rowframe/slots/IRF_DataTemplateList.inc"
#include "rf/api/slots/table.inc"
};

// In the order of RFTemplateLink::Text.
std::vector<std::u16string*> textsOf(RFExportTemplate& any) {
    // Callers pair the result with RFTemplateLink::texts by a running index, so both orders must
    // agree. An XML template fills all eight places, an XHTML template only the first three.
    if (auto* xml = dynamic_cast<RFXMLTemplate*>(&any))
        return {&xml->name,     &xml->comment,        &xml->xml,    &xml->encoding, &xml->publicId,
                &xml->systemId, &xml->internalSubset, &xml->options};
    return {&any.name, &any.comment, &static_cast<RFXHTMLTemplate&>(any).xhtml};
}

// The chain is XML, PDF, XHTML, and the head stands for all of it, because AddRef, Release and
// FindList pass from a list to the next one.
CRF_DataTemplateList* newExportChain() {
    auto* head = new CRF_DataTemplateList(RF_LIST_XML, false);
    CRF_DataTemplateList* last = head;
    for (const int32_t kind : {RF_LIST_PDF, RF_LIST_XHTML}) {
        last->next = new CRF_DataTemplateList(kind, false);
        last->next->previous = last;
        last = last->next;
    }
    return head;
}

// The lists of a report. If the host holds a reference, they stay after the report has ended, but then belong to none.
class ReportLists {
public:
    explicit ReportLists(RFInstance& instance) {
        for (CRF_DataTemplateList* list = newExportChain(); list; list = list->next)
            m_handles.push_back(&list->facet);
        // The import list is not linked to the chain. It must be the last handle, since front and
        // back are taken as export head and import list below.
        m_handles.push_back(&(new CRF_DataTemplateList(RF_LIST_XML, true))->facet);
        forEach([&](CRF_DataTemplateList& list) { list.instance = &instance; });
        CRF_DataTemplateList::of(m_handles.back())->exportList = CRF_DataTemplateList::of(m_handles.front());
    }
    ~ReportLists() {
        // The instance has to go first: while it is set, Release keeps the last reference and
        // would delete nothing.
        forEach([](CRF_DataTemplateList& list) { list.instance = nullptr, list.exportList = nullptr; });
        // Two calls are enough for four lists, because the Release of the export head reaches the
        // PDF and XHTML lists.
        for (IRF_DataTemplateList* head : {m_handles.front(), m_handles.back()})
            CRF_DataTemplateList::of(head)->Release();
    }

    RFReportLists read() {
        forEach([](CRF_DataTemplateList& list) { list.read(); });
        return {m_handles.front(), m_handles.back()};
    }

private:
    void forEach(const std::function<void(CRF_DataTemplateList&)>& visit) {
        for (IRF_DataTemplateList* handle : m_handles)
            visit(*CRF_DataTemplateList::of(handle));
    }

    std::vector<IRF_DataTemplateList*> m_handles;
};

} // namespace

// The source "1\tx > 2" gives "1" and "x > 2"; without a tab the whole text is the default and the
// expression is empty. Both views point into the source of the property, so they must not be used
// after it is replaced.
std::pair<std::u16string_view, std::u16string_view> rfSplitProperty(const RFProperty& property) {
    const std::u16string_view source = property ? std::u16string_view(property->source) : u"";
    const size_t tab = source.find(u'\t');
    return {source.substr(0, tab), tab == source.npos ? u"" : source.substr(tab + 1)};
}

CRF_DataTemplateList::CRF_DataTemplateList(int32_t kind, bool isImport)
    : facet(this, &kListSlots), kind(kind), isImport(isImport) {}

CRF_DataTemplateList::~CRF_DataTemplateList() {
    letGo();
    // The templates of an import list are those of the export list, which deletes them. The links
    // are collected once before the first delete, so no deleted template is asked for its next
    // one.
    if (!isImport)
        for (RFTemplateLink* link : links())
            delete link;
    if (next)
        next->previous = previous;
    if (previous)
        previous->next = next;
}

void CRF_DataTemplateList::letGo() {
    // A member may have been deleted since, or taken over by another list. Hence it is checked for
    // life before it is read, and its list is cleared only if it still points here.
    for (RFTemplateLink* link : std::exchange(m_members, {}))
        if (ShrLive<RFTemplateLink>::find(link) && link->list == this)
            link->list = nullptr;
}

int32_t CRF_DataTemplateList::AddRef() {
    // A reference to one list also holds those behind it, but not those before it. Release takes
    // the same way, so that the counts stay balanced.
    if (next)
        next->AddRef();
    return ++m_count;
}

// The last reference belongs to the report and is not released by hosts.
int32_t CRF_DataTemplateList::Release() {
    // The next list goes first: if it is deleted, its destructor clears the next pointer of this
    // one, which must still exist then.
    if (next)
        next->Release();
    // In a report a count of 2 falls to 1, and a count of 1 stays 1. Without a report 1 falls to 0
    // and the list is deleted.
    const int32_t left = instance && m_count == 1 ? 1 : --m_count;
    if (left == 0)
        delete this;
    return left;
}

IRF_DataTemplateList* CRF_DataTemplateList::FindList(int32_t wanted) {
    return kind == wanted ? &facet : next ? next->FindList(wanted) : nullptr;
}

void* CRF_DataTemplateList::GetFirstTemplate() {
    // An import list hands out the same templates as the export list, but under their import
    // interface.
    return !head() ? nullptr : isImport ? rfImportViewOf(head()) : head()->handle();
}

int32_t CRF_DataTemplateList::SetFirstTemplate(void* handle) {
    RFTemplateLink* link = rfFindTemplateLink(kind, handle);
    // A null handle empties the list. A handle that is no template of this kind changes nothing,
    // and a PDF list accepts none.
    if (handle && !link)
        return 0;
    first = link;
    return changed();
}

void* CRF_DataTemplateList::GetProperties() {
    // Made on the first request and then kept, so that later calls give the same address. Import
    // and XHTML lists have no options and give null.
    if (!options && !isImport && kind != RF_LIST_XHTML)
        options = rfNewListOptions(*this);
    return options.get();
}

int32_t CRF_DataTemplateList::IsTemplateNameValid(const char16_t* text) {
    const std::u16string_view wanted = rfHostText(text);
    // Only a name without a tab is looked up among the templates. An empty text, a text with an
    // expression behind a tab and anything for a PDF list count as valid.
    return kind == RF_LIST_PDF || wanted.empty() || wanted.find(u'\t') != wanted.npos ||
           (head() && head()->findByName(wanted));
}

RFOutputSettings& CRF_DataTemplateList::settings() {
    // A list whose report has ended comes here too, and starts with new settings instead of those
    // of the report.
    if (!instance && !m_ownSettings)
        m_ownSettings = std::make_unique<RFOutputSettings>();
    return instance ? *instance->report->output : *m_ownSettings;
}

RFTemplateChoice* CRF_DataTemplateList::choice() {
    if (isImport)
        return settings().xmlImport.get();
    if (kind == RF_LIST_XML)
        return settings().xmlExport.get();
    // A PDF list has no templates to choose from. The null makes read and changed leave at once.
    return kind == RF_LIST_XHTML ? settings().xhtmlExport.get() : nullptr;
}

// In a report, an expression that does not compile changes nothing. A list without a report keeps the text unchecked.
void CRF_DataTemplateList::writeProperty(RFProperty& property, std::u16string_view fallback,
                                         std::u16string_view expression, RFExprKind expected) {
    // "main" with the expression "x" becomes "main\tx"; if both are empty, the property is
    // removed. The text is copied before property is assigned, because expression may be a view
    // into its old source.
    const std::u16string source =
        std::u16string(fallback) + (expression.empty() ? u"" : u"\t" + std::u16string(expression));
    std::u16string problem;
    if (source.empty()) {
        property = nullptr;
    } else if (!instance) {
        const auto kept = std::make_shared<RFPropertyExpr>(expected);
        kept->source = source;
        property = kept;
    } else if (const auto compiled =
                   rfExprCompile(*instance->names, source, expected, RFExprForm::defaultAndExpression, problem)) {
        property = compiled;
    }
}

// Existing template objects are reused in order, because hosts may hold their addresses.
void CRF_DataTemplateList::read() {
    if (!choice())
        return;
    const auto [name, expression] = rfSplitProperty(choice()->useTemplate);
    m_name.assign(name);
    m_expression.assign(expression);
    if (isImport)
        return;
    const RFExportTemplates& templates = static_cast<RFTemplateExport*>(choice())->templates;
    // The objects are collected before letGo and changed only after it, so that no member entry is
    // left for one that is deleted below.
    std::vector<RFTemplateLink*> kept = links();
    letGo();
    // With three objects and two templates the third object is deleted; with one object and three
    // templates two are added.
    for (; kept.size() > templates.size(); kept.pop_back())
        delete kept.back();
    while (kept.size() < templates.size())
        kept.push_back(rfNewTemplateLink(kind));
    // Every link is set again, because a host may have joined the kept objects in another order.
    for (size_t i = 0; i < kept.size(); ++i) {
        kept[i]->previous = i > 0 ? kept[i - 1] : nullptr;
        kept[i]->next = i + 1 < kept.size() ? kept[i + 1] : nullptr;
        kept[i]->list = this;
        size_t which = 0;
        for (const std::u16string* text : textsOf(*templates[i]))
            kept[i]->texts[which++].assign(*text);
    }
    first = kept.empty() ? nullptr : kept.front();
    m_members = std::move(kept);
}

int32_t CRF_DataTemplateList::changed() {
    if (!choice())
        return 0;
    writeProperty(choice()->useTemplate, m_name.text(), m_expression.text(), RFExprKind::text);
    // An import list writes only the name and expression. The templates are written by the export
    // list.
    if (isImport)
        return 0;
    // Templates that a host has taken out of the chain lose their list here; those still reached
    // from the head get it back in the loop below.
    letGo();
    m_members = links();
    auto& setting = static_cast<RFTemplateExport&>(*choice());
    setting.templates.clear();
    for (RFTemplateLink* link : m_members) {
        link->list = this;
        size_t which = 0;
        for (std::u16string* text : textsOf(*setting.templates.emplace_back(setting.newTemplate())))
            *text = link->texts[which++].text();
    }
    return 0;
}

RFReportLists rfReportTemplateLists(RFInstance& instance) {
    return instance.states.of<ReportLists>(instance).read();
}

// The caller receives the one reference of each list, so a single Release of the head frees the
// whole chain.
IRF_DataTemplateList* CreateExportDataList() {
    return rfCaught<IRF_DataTemplateList*>([] { return &newExportChain()->facet; });
}

IRF_DataTemplateList* CreateImportDataList() {
    return rfCaught<IRF_DataTemplateList*>([] { return &(new CRF_DataTemplateList(RF_LIST_XML, true))->facet; });
}
