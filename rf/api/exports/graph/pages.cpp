// Exported functions: the property sheet of a chart, modal or among the pages of the host.
#include "include/rowframe/dialogs.h"
#include "include/rowframe/graph_pages.h"
#include "platform/windows/window.h"
#include "resources/dialogs/graph_pages.h"
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/control/handles.h"
#include "rf/engine/report/messages.h"
#include "rf/graph/dialogs/property_sheet.h"
#include "rf/graph/model/anchor.h"
#include "runtime/host_function.h"

#include <list>

// Shows the property sheet of a chart in two ways. The dialog functions go through showSheet,
// which works on the chart itself and returns when the sheet is done. ZIV_GetPropertyPages instead
// copies the chart, enters a HostedPages in allHosted and hands its page records to the host,
// whose windows then call the page procedures. Those meet in pageProcedure: beginning makes a page
// on the copy, and applying writes it back to the host's chart. ZIV_FreePropertyPages ends the
// set. The sizes asserted here are the record layout shared with hosts.
static_assert(sizeof(RFGraphPage) == 72 && sizeof(GraphPropertyRequest) == 76 &&
              offsetof(RFGraphDialogRecord, text) == 324);

namespace {

// A window that is not a known message target gives an empty parent, which beginPage takes as a
// reason not to make a page.
CVParent parentOf(RFWindow window) {
    const RFMessageTarget* target = rfFindWindow(window);
    return target ? target->asParent() : CVParent();
}

// Relies on the text codes lying without gaps between these two.
bool isText(int32_t text) {
    return text >= ZIV_TITLE && text <= ZIV_PIE_LABELS;
}

// Runs the expression dialog of the report behind the chart and returns the edited text. Without a
// report, or when the dialog is not confirmed, the result is empty and the caller's expression
// stands.
std::optional<std::u16string> editExpression(BGRAnchor& anchor, std::u16string_view expression) {
    const RFWindow window = windowOf(anchor);
    RFInstance* instance = rfControlReport(window);
    if (!instance)
        return std::nullopt;
    rfStgFree(window, rfModify(window, (rfLoadMessage(RFMessage::chartExpressionTitle) +
                                        std::u16string(textpage::kTemplate.title) + u"'")
                                           .c_str()));
    char16_t* text = nullptr;
    instance->isQuiet = instance->isDataStore = false; // otherwise the report shows no dialog
    const bool isConfirmed = rfExprDialog(window, std::u16string(expression).c_str(), nullptr, &text, 0) == 0;
    // Looked up again, because the report may have ended while the dialog was open; its flags may
    // be touched only if it is still there.
    if (rfControlReport(window))
        instance->isQuiet = instance->isDataStore = true;
    if (!isConfirmed)
        return std::nullopt;
    // The text is copied before its storage is given back on the next line.
    const std::u16string edited(rfHostText(text));
    rfStgFree(window, text);
    return edited;
}

// Gives fill the handle of a temporary message target that behaves like a list and collects what
// is added to it. The handle is good only while fill runs, because the target goes away on return.
std::vector<std::u16string> lendList(const std::function<void(uint32_t)>& fill) {
    struct List final : RFMessageTarget {
        int64_t WindowProc(uint32_t message, int64_t, int64_t second) override {
            if (message == ZIV_LIST_CLEAR)
                entries.clear();
            if (message != ZIV_LIST_ADD || !second)
                return 0;
            entries.emplace_back(std::bit_cast<const char16_t*>(second));
            // The answer to an addition is the index of the new entry: the first gets 0, the third
            // 2.
            return std::ssize(entries) - 1;
        }
        std::vector<std::u16string> entries;
    } list;
    fill(list.handle());
    return std::move(list.entries);
}

BGRPageHolder holderIn(RFWindow window, void* hostContext) {
    return {.editExpression = editExpression, .hostContext = hostContext, .window = window, .lendList = lendList};
}

// A null record becomes a null graph and relies on the lookup to refuse it, because the operation
// reads the record without a check of its own.
int32_t showSheet(RFWindow owner, const RFGraphDialogRecord* record, int page, int32_t text = ZIV_TITLE) {
    return withGraph(record ? record->graph : nullptr, [&](BGRGRAPH& chart) {
        return zivShowGraphPropertySheet(chart, page, BGRText(text), holderIn(owner, record->host_context),
                                         parentOf(owner));
    });
}

// The state of property pages that the host shows in its own windows.
struct HostedPages {
    // Belongs to the host and is read again at each apply, so it must stay in place until the
    // pages are freed.
    GraphPropertyRequest* request;
    // The working copy that the pages edit; ZIV_FreePropertyPages destroys it.
    RFGraph copy;
    BGRText firstText = BGRText::title;
    // Holds the texts that the title pointers in the records refer to.
    std::array<std::u16string, kGraphPageCount> titles = {};
    std::array<RFGraphPage, kGraphPageCount> records = {}; // the parameter of each is its own address

    struct Shown {
        RFWindow window;
        std::shared_ptr<BGRPage> page;
    };
    // One entry for each window that has begun and not yet ended; the entry shares ownership of
    // its page.
    std::vector<Shown> shown = {};
};

// Never destroyed, because pages may still exist when the program ends.
std::list<HostedPages>& allHosted() {
    // A list, because hosts keep addresses inside its elements: the records, their parameters and
    // the private block. A vector would move them when a second set is added.
    static auto& all = *new std::list<HostedPages>;
    return all;
}

// Returns the page by shared pointer, so that a caller can go on using it even if its entry is
// erased meanwhile. Both parts are null for a window without a page.
std::pair<HostedPages*, std::shared_ptr<BGRPage>> findPage(RFWindow window) {
    for (HostedPages& pages : allHosted())
        if (const auto found = std::ranges::find(pages.shown, window, &HostedPages::Shown::window);
            found != pages.shown.end())
            return {&pages, found->page};
    return {};
}

// Adds the messages that tell the host's window about changes. The callbacks outlive this call, so
// they hold the window by value and nothing of the copy.
BGRPageHolder holderFor(RFWindow window, const HostedPages& pages, const BGRGRAPH& copy) {
    BGRPageHolder holder = holderIn(window, pages.request->host_context);
    holder.changed = [window] { rfSendToWindow(window, ZIV_PAGE_CHANGED, window); };
    // The offset is fixed when the page is made. With data type changes allowed, an axis of value
    // 1 is reported as page 5 + 1 = 6, otherwise as 5.
    holder.axisMatters = [window, first = copy.allowDataTypeChange ? 5 : 4](BGRAxisKind axis, bool isUsable) {
        if (axis == BGRAxisKind::series)
            rfSendToWindow(window, ZIV_PAGES_FOLLOW, 0, window);
        rfSendToWindow(window, isUsable ? ZIV_PAGE_USABLE : ZIV_PAGE_UNUSABLE, first + int(axis));
    };
    return holder;
}

// Finds the set that the record belongs to by its parameter, which is the record's own address. A
// set is passed over if the record is not in it, if its copy is gone, or if the window has no
// usable parent or already shows a page. When no set is left the answer is -1.
int beginPage(RFWindow window, const RFGraphPage* record) {
    for (HostedPages& pages : allHosted()) {
        const auto own =
            std::ranges::find(pages.records, record ? record->parameter : nullptr, &RFGraphPage::parameter);
        const std::shared_ptr<BGRGRAPH> copy = zivFindGraph(handleOf(pages.copy));
        if (own == pages.records.end() || !copy || !CVWindow::isPossible() || !parentOf(window) ||
            findPage(window).first)
            continue;
        // The place of the record in the array is the page number, as describePages filled it in
        // that order.
        const int index = int(own - pages.records.begin());
        const std::shared_ptr<BGRPage> page =
            zivMakePage(index, pages.firstText, copy, holderFor(window, pages, *copy));
        // Entered before it is shown, so that a paint or notice arriving during the next two steps
        // already finds the page.
        pages.shown.push_back({window, page});
        page->dialog.showInside(parentOf(window));
        page->refresh();
        // Sent after the refresh, so that it comes later than any change reported while the fields
        // were filled.
        if (index == kTextPage)
            rfSendToWindow(window, ZIV_PAGE_UNCHANGED, window);
        return 1;
    }
    return -1;
}

// Leaving and applying both first take over the entries; if the page does not accept them, the
// answer is 1 and nothing is written. Only applying goes on to write to the host's own chart.
int notifyPage(RFWindow window, GraphPropertyRequest& request, BGRPage& page, int32_t code) {
    if (code == ZIV_PAGE_ENTERED)
        page.refresh();
    if (code == ZIV_PAGE_HELP)
        page.showHelp();
    if ((code == ZIV_PAGE_LEFT || code == ZIV_PAGE_APPLY) && !page.takeEntries())
        return 1;
    // The comma makes the operation return 0 whatever writeBack does, so another result means that
    // the chart was not found or an exception was caught. Then neither the flag nor the callback
    // follows.
    if (code == ZIV_PAGE_APPLY &&
        withGraph(request.graph, [&](BGRGRAPH& chart) { return page.writeBack(chart), 0; }) == 0) {
        // Set before the callback runs, so that the host already sees it there.
        request.applied = 1;
        void* const argument = request.argument; // a copy, because a reference must not point into a packed record
        if (request.on_apply)
            ShrHostFunction(request.on_apply)(argument);
        rfSendToWindow(window, ZIV_PAGE_UNCHANGED, window);
    }
    return 0;
}

// The begin message comes first, because its window has no page to find yet. The other messages do
// nothing for a window without a page.
int16_t pageProcedure(RFWindow window, uint32_t message, int64_t second) {
    return rfCaught<int16_t>([&] {
        if (message == ZIV_PAGE_BEGIN)
            return beginPage(window, std::bit_cast<const RFGraphPage*>(second));
        const auto [pages, page] = findPage(window);
        // The local shared pointer still holds the page here, so it is destroyed only after the
        // vector has finished erasing.
        if (page && message == ZIV_PAGE_END)
            std::erase_if(pages->shown, [&](const HostedPages::Shown& shown) { return shown.window == window; });
        if (page && message == ZIV_PAGE_NOTIFY && second)
            return notifyPage(window, *pages->request, *page, std::bit_cast<const RFGraphPageNotice*>(second)->code);
        return 0;
    });
}

int64_t pictureProcedure(RFWindow window, uint32_t message, int picture) {
    if (const auto page = findPage(window).second; page && message == RF_WM_PAINT)
        page->dialog.repaint(picture);
    return 0;
}

// Must run when the set already has its final place in the list: each record stores its own
// address, and its title points into the titles beside it.
void describePages(HostedPages& pages) {
    constexpr uint32_t kHasTitleAndHelp = 0x28;
    for (int page = 0; page < kGraphPageCount; page++) {
        RFGraphPage& record = pages.records[size_t(page)];
        record = {.size = sizeof record,
                  .flags = kHasTitleAndHelp,
                  .template_number = page == kGraphPage  ? 1500u
                                     : page == kTextPage ? 1900u
                                                         : 1700u,
                  .title = (pages.titles[size_t(page)] = zivPageTitle(page)).c_str(),
                  .procedure = page == kGraphPage  ? CVBGraphDefDlgProc
                               : page == kTextPage ? CVBGraphTextDlgProc
                                                   : CVBGraphAXDlgProc,
                  .parameter = &record};
    }
}

} // namespace

int32_t ZIV_GraphDefDlg(RFWindow owner, const RFGraphDialogRecord* record) {
    return showSheet(owner, record, kGraphPage);
}

int32_t ZIV_Graph3DDlg(RFWindow owner, const RFGraphDialogRecord* record) {
    return showSheet(owner, record, kGraphPage);
}

int32_t ZIV_GraphGalleryDlg(RFWindow owner, const RFGraphDialogRecord* record) {
    return showSheet(owner, record, kGraphPage);
}

// The unsigned comparison also refuses negative numbers: -1 becomes 4294967295, far above
// ZIV_VALUE_AXIS.
int32_t ZIV_GraphAXDlg(RFWindow owner, const RFGraphDialogRecord* record) {
    return record && uint32_t(record->axis) <= ZIV_VALUE_AXIS ? showSheet(owner, record, kFirstAxisPage + record->axis)
                                                              : rfRefuse(-1, u"Charts have no such axis.");
}

int32_t ZIV_GraphTextDlg(RFWindow owner, const RFGraphDialogRecord* record) {
    return record && isText(record->text) ? showSheet(owner, record, kTextPage, record->text)
                                          : rfRefuse(-1, u"Charts have no such text.");
}

// Prepares a set of pages for the host and fills in the request. A bad text is refused before
// anything is copied; a failed copy returns -2.
int16_t ZIV_GetPropertyPages(GraphPropertyRequest* request) {
    enum Kind { kGraph = 1, kAxis, kText };
    if (!request || (request->kind == kText && !isText(request->object)))
        return rfRefuse(-1, request ? u"Charts have no such text." : kNoPlace);
    const RFGraph copy = ZIV_CopyGraph(request->graph);
    if (!copy)
        return -2;
    return int16_t(withGraph(copy, [&](BGRGRAPH& chart) {
        // An empty chart would leave the pages nothing to show. The points go into the working
        // copy, not into the host's chart.
        if (chart.GetPointCount() == 0)
            chart.createSampleData(BGRSampleData::test);
        // Put into the list first and described afterwards, because the records hold addresses
        // within this element.
        HostedPages& pages = allHosted().emplace_back(
            HostedPages{request, copy, BGRText(request->kind == kText ? request->object : ZIV_TITLE)});
        describePages(pages);
        request->page_count = kGraphPageCount;
        request->pages = pages.records.data();
        request->working_copy = copy;
        request->applied = 0;
        request->private_block = &pages;
        // An axis outside the range leaves start_page as the host set it, while an unknown kind
        // sets it to -1. Axis 1 starts at kFirstAxisPage + 1.
        if (request->kind != kAxis)
            request->start_page = request->kind == kGraph ? kGraphPage : request->kind == kText ? kTextPage : -1;
        else if (uint32_t(request->object) <= ZIV_VALUE_AXIS)
            request->start_page = kFirstAxisPage + request->object;
        return 0;
    }));
}

// Identifies the set by the private block alone. An unknown block, or a null request, returns 0
// and changes nothing; since the block is cleared at the end, a repeated call does the same.
int16_t ZIV_FreePropertyPages(GraphPropertyRequest* request) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    const auto pages = std::ranges::find_if(
        allHosted(), [&](HostedPages& each) { return request && &each == request->private_block; });
    if (pages == allHosted().end())
        return 0;
    // The copy goes first, because its handle is stored in the set that the next line erases.
    ZIV_DestroyGraph(pages->copy);
    allHosted().erase(pages);
    request->working_copy = nullptr;
    request->pages = nullptr;
    request->private_block = nullptr;
    return 0;
}

// The page procedures share one body, which tells pages apart by the window or, at the beginning,
// by the record.
int16_t CVBGraphDefDlgProc(RFWindow window, uint32_t message, int64_t, int64_t second) {
    return pageProcedure(window, message, second);
}

int16_t CVBGraphAXDlgProc(RFWindow window, uint32_t message, int64_t, int64_t second) {
    return pageProcedure(window, message, second);
}

int16_t CVBGraphTextDlgProc(RFWindow window, uint32_t message, int64_t, int64_t second) {
    return pageProcedure(window, message, second);
}

int64_t GraphWindowProc(RFWindow window, uint32_t message, int64_t, int64_t) {
    // The picture procedures do not pass through withGraph, so they make this object themselves.
    const RFExportedCall call;
    return pictureProcedure(window, message, graphpage::kPreview);
}

int64_t ZIV_TextSampleWindowProc(RFWindow window, uint32_t message, int64_t, int64_t) {
    const RFExportedCall call;
    return pictureProcedure(window, message, textpage::kSample);
}

// Returns 1 even when the window has no page.
int32_t ZIV_EnableChildWindowProc(RFWindow window, int64_t enables) {
    const RFExportedCall call;
    if (const auto page = findPage(window).second)
        page->enableAll(enables != 0);
    return 1;
}
