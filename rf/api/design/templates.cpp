// Texts, and the templates that hold them.
#include "rf/api/design/template_objects.h"

#include "include/rowframe/interfaces.h"
#include "rf/output/xml/export_context.h"

namespace {

constexpr IRF_StringSlots kStringSlots = {
#define RF_BODIES RFStringObject
#define RF_SLOTS "include/rowframe/slots/IRF_String.inc"
#include "rf/api/slots/table.inc"
};

// The slots of a template under one of its interfaces.
template <typename Interface>
class TemplateView {
public:
    // A view is a member of the template it refers to and dies with it. It has no state of its
    // own: texts and neighbours are in the link, so two views of one template show the same data.
    TemplateView(RFTemplateLink& link, decltype(Interface::slots) table) : facet(this, table), link(link) {}
    static TemplateView* of(const void* self) { return decltype(facet)::find(self); }

    // The search starts at this template and goes forward, so templates before it are not found.
    // The result is given both as return value and through found.
    Interface* FindByName(IRF_String* wanted, Interface** found) {
        const RFStringObject* text = RFStringObject::of(wanted);
        return give(text ? link.findByName(text->text) : nullptr, found);
    }
    Interface* GetNext(Interface** next) { return give(link.next, next); }
    Interface* GetPrevious(Interface** previous) { return give(link.previous, previous); }
    int32_t InsertAfter(Interface* other) { return link.insert(linkOf(other), true); }
    int32_t InsertBefore(Interface* other) { return link.insert(linkOf(other), false); }
    int32_t Remove() { return link.Remove(); }
    int32_t SetNext(Interface* other) { return link.next = linkOf(other), link.changed(); }
    // Nothing is written to the settings, because the list collects its templates along next alone
    // and the previous pointer does not change what it finds.
    int32_t SetPrevious(Interface* other) { return link.previous = linkOf(other), 0; }
    IRF_ImportDataXMLTemplate* GetImportView() {
        return static_cast<IRF_ImportDataXMLTemplate*>(rfImportViewOf(&link));
    }

#define RF_TEXT_SLOTS(Name, which)                                                                                     \
    IRF_String* Get##Name() {                                                                                          \
        return link.texts[RFTemplateLink::which].get();                                                                \
    }                                                                                                                  \
    int32_t Set##Name(IRF_String* text) {                                                                              \
        return link.texts[RFTemplateLink::which].hold(text), link.changed();                                           \
    }
    // One set of slots serves all three interfaces, and each table takes those its interface has.
    // Xml and Xhtml are two names for the same body text.
    RF_TEXT_SLOTS(Name, name)
    RF_TEXT_SLOTS(Comment, comment)
    RF_TEXT_SLOTS(Xml, body)
    RF_TEXT_SLOTS(Xhtml, body)
    RF_TEXT_SLOTS(Encoding, encoding)
    RF_TEXT_SLOTS(PublicId, publicId)
    RF_TEXT_SLOTS(SystemId, systemId)
    RF_TEXT_SLOTS(InternalSubset, internalSubset)
    RF_TEXT_SLOTS(Options, options)
#undef RF_TEXT_SLOTS

    static RFTemplateLink* linkOf(const void* handle) {
        // The handle must belong to this very interface. The import handle of an XML template is
        // not found through its export view, which is why rfFindTemplateLink tries both.
        TemplateView* view = of(handle);
        return view ? &view->link : nullptr;
    }

    RFFacet<Interface, TemplateView> facet;
    RFTemplateLink& link;

private:
    static Interface* give(RFTemplateLink* other, Interface** out) {
        // A neighbour may be gone already, so it is checked before the virtual call to handle.
        other = ShrLive<RFTemplateLink>::find(other);
        constexpr bool kIsImport = std::is_same_v<Interface, IRF_ImportDataXMLTemplate>;
        // The way through the chain stays within one interface: from an import view to import
        // views, from an export view to export handles.
        auto* handle = static_cast<Interface*>(!other ? nullptr : kIsImport ? rfImportViewOf(other) : other->handle());
        rfPut(out, handle);
        return handle;
    }
};
using XmlView = TemplateView<IRF_ExportDataXMLTemplate>;
using ImportView = TemplateView<IRF_ImportDataXMLTemplate>;
using XhtmlView = TemplateView<IRF_ExportDataXHTMLTemplate>;

constexpr IRF_ExportDataXMLTemplateSlots kXmlSlots = {
#define RF_BODIES XmlView
#define RF_SLOTS "include/rowframe/slots/IRF_ExportDataXMLTemplate.inc"
#include "rf/api/slots/table.inc"
};
constexpr IRF_ImportDataXMLTemplateSlots kImportSlots = {
#define RF_BODIES ImportView
#define RF_SLOTS "include/rowframe/slots/IRF_ImportDataXMLTemplate.inc"
#include "rf/api/slots/table.inc"
};
constexpr IRF_ExportDataXHTMLTemplateSlots kXhtmlSlots = {
#define RF_BODIES XhtmlView
#define RF_SLOTS "include/rowframe/slots/IRF_ExportDataXHTMLTemplate.inc"
#include "rf/api/slots/table.inc"
};

struct CRF_ExportDataXMLTemplate : RFTemplateLink {
    void* handle() override { return &view.facet; }
    XmlView view{*this, &kXmlSlots};
    // Both views work on the same texts, so a change made through one is seen through the other.
    ImportView importView{*this, &kImportSlots};
};

struct CRF_ExportDataXHTMLTemplate : RFTemplateLink {
    void* handle() override { return &view.facet; }
    XhtmlView view{*this, &kXhtmlSlots};
};

} // namespace

RFStringObject::RFStringObject(std::u16string_view text) : facet(this, &kStringSlots), text(text) {}

// The count starts at 1 for whoever created the text. The new count is kept in a local, because
// the member no longer exists after the delete.
int32_t RFStringObject::Release() {
    const int32_t left = --m_count;
    if (left == 0)
        delete this;
    return left;
}

void RFHeldString::hold(IRF_String* text) {
    RFStringObject* next = RFStringObject::of(text);
    // The new text gains its reference before the old one loses its own. If both are the same
    // object with a count of 1, it goes to 2 and back to 1 instead of being deleted.
    if (next)
        next->AddRef();
    if (RFStringObject* old = std::exchange(m_string, next))
        old->Release();
}

void RFHeldString::assign(std::u16string_view text) {
    // An equal text keeps its object, so an address a host has received from a getter stays the
    // same when the settings are read again.
    if (text == this->text())
        return;
    hold(nullptr);
    // The new object already counts 1, and this holder takes over that reference without another
    // AddRef.
    m_string = text.empty() ? nullptr : new RFStringObject(text);
}

// Hosts can link templates freely, so a linked one may have been destroyed without notice.
std::vector<RFTemplateLink*> RFTemplateLink::fromHere() {
    std::vector<RFTemplateLink*> links;
    // Life is checked before next is read from the link. A circle of A, B and back to A gives A
    // and B and then stops.
    for (RFTemplateLink* link = this; ShrLive<RFTemplateLink>::find(link) && !std::ranges::count(links, link);
         link = link->next)
        links.push_back(link);
    return links;
}

RFTemplateLink* RFTemplateLink::findByName(std::u16string_view wanted) {
    for (RFTemplateLink* link : fromHere())
        if (link->texts[name].text() == wanted)
            return link;
    return nullptr;
}

int32_t RFTemplateLink::insert(RFTemplateLink* other, bool isAfter) {
    // Only a loose template can be inserted. One with a neighbour or a list must be removed from
    // there first, or two chains would share it.
    if (!other || other == this || other->next || other->previous || other->list)
        return 0;
    // The two directions are mirror images, so one body does both. Inserting B after A in the
    // chain A, C sets B's next to C, B's previous to A, C's previous to B and A's next to B.
    const auto ahead = isAfter ? &RFTemplateLink::next : &RFTemplateLink::previous;
    const auto behind = isAfter ? &RFTemplateLink::previous : &RFTemplateLink::next;
    other->*ahead = ShrLive<RFTemplateLink>::find(this->*ahead);
    other->*behind = this;
    if (other->*ahead)
        other->*ahead->*behind = other;
    this->*ahead = other;
    // A template put before the first one becomes the new head. This must happen before changed,
    // which walks from the head and also gives the new template its list.
    if (list && list->first == this && !isAfter)
        list->first = other;
    return changed();
}

int32_t RFTemplateLink::changed() {
    return list ? list->changed() : 0;
}

int32_t RFTemplateLink::Remove() {
    RFTemplateLink *before = ShrLive<RFTemplateLink>::find(previous), *after = ShrLive<RFTemplateLink>::find(next);
    if (before)
        before->next = after;
    if (after)
        after->previous = before;
    // Kept in a local, since this object is deleted before its list is told. The list writes
    // afterwards, so the settings no longer contain this template.
    CRF_DataTemplateList* owner = list;
    if (owner && owner->first == this)
        owner->first = after == this ? nullptr : after;
    delete this;
    return owner ? owner->changed() : 0;
}

RFTemplateLink* rfNewTemplateLink(int32_t listKind) {
    if (listKind == RF_LIST_XHTML)
        return new CRF_ExportDataXHTMLTemplate;
    return new CRF_ExportDataXMLTemplate;
}

RFTemplateLink* rfFindTemplateLink(int32_t listKind, const void* handle) {
    if (listKind != RF_LIST_XML)
        return listKind == RF_LIST_XHTML ? XhtmlView::linkOf(handle) : nullptr;
    // An XML list accepts a template by either of its handles, so hosts may pass one they got from
    // an import list.
    RFTemplateLink* link = XmlView::linkOf(handle);
    return link ? link : ImportView::linkOf(handle);
}

void* rfImportViewOf(RFTemplateLink* link) {
    // Null for an XHTML template, which has no import view, and for a null link.
    auto* xml = dynamic_cast<CRF_ExportDataXMLTemplate*>(link);
    return xml ? &xml->importView.facet : nullptr;
}

IRF_String* rfCreateString(const char16_t* text) {
    return rfCaught<IRF_String*>([&] { return &(new RFStringObject(rfHostText(text)))->facet; });
}

// The caller owns the text it receives and has to release it.
int32_t rfXMLGetDefaultEncoding(IRF_String** encoding) {
    if (!encoding)
        return rfRefuse(RF_E_FAIL, kNoPlace);
    return (*encoding = rfCreateString(kDefaultXmlEncoding.data())) ? 0 : RF_E_FAIL;
}

// A new template has no list, so its setters change only the object. Its texts reach the settings
// once it is inserted beside a template of a list or set as the first one.
IRF_ExportDataXMLTemplate* CreateXMLTemplate() {
    return rfCaught<IRF_ExportDataXMLTemplate*>([] { return rfNewTemplateLink(RF_LIST_XML)->handle(); });
}

IRF_ExportDataXHTMLTemplate* CreateXHTMLTemplate() {
    return rfCaught<IRF_ExportDataXHTMLTemplate*>([] { return rfNewTemplateLink(RF_LIST_XHTML)->handle(); });
}
