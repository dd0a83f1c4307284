// The objects behind the interfaces of include/rowframe/templates.h. Their members are the slots.
#pragma once

#include "include/rowframe/templates.h"
#include "rf/api/slots/facet.h"
#include "rf/api/slots/slot.h"
#include "rf/engine/definition/output/output_settings.h"

#include <array>
#include <atomic>

class RFStringObject {
public:
    explicit RFStringObject(std::u16string_view text);
    static RFStringObject* of(IRF_String* self) { return decltype(facet)::find(self); }

    int32_t AddRef() { return ++m_count; }
    int32_t Release();
    const char16_t* GetText() { return text.c_str(); }
    int32_t GetLength() { return int32_t(text.size()); }

    RFFacet<IRF_String, RFStringObject> facet;
    const std::u16string text;

private:
    std::atomic<int32_t> m_count = 1;
};

// Holds one reference to a text, or none.
class RFHeldString {
public:
    RFHeldString() = default;
    RFHeldString(const RFHeldString&) = delete;
    ~RFHeldString() { hold(nullptr); }

    void hold(IRF_String* text);
    void assign(std::u16string_view text); // an empty text releases the reference
    IRF_String* get() const { return m_string ? &m_string->facet : nullptr; }
    std::u16string text() const { return m_string ? m_string->text : u""; }

private:
    RFStringObject* m_string = nullptr;
};

class CRF_DataTemplateList;

// A template of either kind, as a link of its list.
class RFTemplateLink {
public:
    enum Text { name, comment, body, encoding, publicId, systemId, internalSubset, options, kTextCount };
    virtual ~RFTemplateLink() = default;
    virtual void* handle() = 0;

    int32_t Remove();

    std::vector<RFTemplateLink*> fromHere(); // each once, even when a host has made a circle
    RFTemplateLink* findByName(std::u16string_view wanted);
    int32_t insert(RFTemplateLink* other, bool isAfter);
    int32_t changed();

    std::array<RFHeldString, kTextCount> texts;
    RFTemplateLink *next = nullptr, *previous = nullptr;
    CRF_DataTemplateList* list = nullptr;
    ShrLive<RFTemplateLink> live{this};
};
RFTemplateLink* rfNewTemplateLink(int32_t listKind);
RFTemplateLink* rfFindTemplateLink(int32_t listKind, const void* handle); // also by its view for imports
void* rfImportViewOf(RFTemplateLink*);

class CRF_DataTemplateList {
public:
    CRF_DataTemplateList(int32_t kind, bool isImport);
    ~CRF_DataTemplateList();
    static CRF_DataTemplateList* of(IRF_DataTemplateList* self) { return decltype(facet)::find(self); }

    IRF_DataTemplateList* FindList(int32_t wanted);
    void* GetFirstTemplate();
    int32_t SetFirstTemplate(void* handle);
    IRF_String* GetUseTemplateName() { return m_name.get(); }
    IRF_String* GetUseTemplateExpression() { return m_expression.get(); }
    int32_t SetUseTemplateName(IRF_String* text) { return m_name.hold(text), changed(); }
    int32_t SetUseTemplateExpression(IRF_String* text) { return m_expression.hold(text), changed(); }
    IRF_DataTemplateList* GetNext() { return next ? &next->facet : nullptr; }
    IRF_DataTemplateList* GetPrevious() { return previous ? &previous->facet : nullptr; }
    void* GetProperties();
    int32_t AddRef();
    int32_t Release();
    int32_t Destructor(int32_t) { return 0; }
    int32_t IsTemplateNameValid(const char16_t* text);

    // The settings of the report, or the list's own when it belongs to none.
    RFOutputSettings& settings();
    void read();       // reads name and templates from the settings
    int32_t changed(); // writes them back to the settings
    void writeProperty(RFProperty& property, std::u16string_view fallback, std::u16string_view expression, RFExprKind);

    RFFacet<IRF_DataTemplateList, CRF_DataTemplateList> facet;
    const int32_t kind;
    const bool isImport;
    RFTemplateLink* first = nullptr;
    CRF_DataTemplateList *next = nullptr, *previous = nullptr;
    RFInstance* instance = nullptr;
    CRF_DataTemplateList* exportList = nullptr; // set in a report's import list: the export list that has the templates
    std::shared_ptr<void> options;              // the result of GetProperties

private:
    RFTemplateChoice* choice();
    RFTemplateLink* head() const { return ShrLive<RFTemplateLink>::find(exportList ? exportList->first : first); }
    std::vector<RFTemplateLink*> links() const { return head() ? head()->fromHere() : std::vector<RFTemplateLink*>(); }
    void letGo();

    std::vector<RFTemplateLink*> m_members; // the templates that refer to this list
    RFHeldString m_name, m_expression;
    std::unique_ptr<RFOutputSettings> m_ownSettings;
    std::atomic<int32_t> m_count = 1;
};

// The interface with the options of an XML export or a PDF (template_options.cpp).
std::shared_ptr<void> rfNewListOptions(CRF_DataTemplateList&);

// A part of the text "default, tab, expression".
std::pair<std::u16string_view, std::u16string_view> rfSplitProperty(const RFProperty&);
