/*
 * Shows XPS documents as a built-in hosted control. Drawing asks a process-wide cache for the page
 * at the canvas size times its sharpness; on a miss the separate program rowframe-xps paints it,
 * and the checked answer is kept. The picture is then scaled into the canvas, or a labelled frame
 * stands in for it. Drawing also learns the page count, which limits the paging keys.
 */
#include "rf/hosted/controls/xps_viewer.h"

#include "platform/keyed_hash.h"
#include "platform/process/guarded_program.h"
#include "rf/hosted/controls/container.h"
#include "rf/hosted/controls/xps_page.h"
#include "runtime/log.h"

#include <algorithm>
#include <cstring>
#include <list>
#include <mutex>

namespace {

constexpr int32_t kPageUp = 33, kPageDown = 34;
constexpr size_t kLargestAnswer = sizeof(RFXpsPage) + size_t(3000) * 3000 * sizeof(uint32_t);
constexpr size_t kRememberedBytes = 64 << 20;

struct Page : RFXpsPage {
    std::vector<uint32_t> pixels; // none: the document cannot be shown
};

// Gets the picture of a page from rowframe-xps. An incomplete picture is discarded.
Page paint(std::string_view document, int page, double width, double height) {
    const std::string arguments[] = {std::to_string(page), std::to_string(width), std::to_string(height)};
    const CVGuardedAnswer answer = cvRunGuarded("rowframe-xps", arguments, document, kLargestAnswer);
    if (!answer.hasStarted)
        ShrLog(ShrLogSeverity::warning, u"XPS documents are not shown: rowframe-xps, or a library of it, is missing.");
    Page painted;
    if (answer.bytes.size() < sizeof(RFXpsPage))
        return painted;
    // Copies over the base part alone; the vector behind it must not be overwritten.
    std::memcpy(static_cast<RFXpsPage*>(&painted), answer.bytes.data(), sizeof(RFXpsPage));
    const size_t size = answer.bytes.size() - sizeof(RFXpsPage);
    // Signs are tested before the casts to size_t. The bytes must match exactly: 800 by 600 needs
    // 1,920,000.
    if (painted.pageCount <= 0 || painted.pictureWidth <= 0 || painted.pictureHeight <= 0 ||
        size != size_t(painted.pictureWidth) * size_t(painted.pictureHeight) * sizeof(uint32_t))
        return {};
    painted.pixels.resize(size / sizeof(uint32_t));
    std::memcpy(painted.pixels.data(), answer.bytes.data() + sizeof(RFXpsPage), size);
    return painted;
}

// A cache of painted pages, because windows are painted often. It also remembers documents that cannot be shown.
class PaintedPages {
public:
    std::shared_ptr<const Page> find(const std::string& document, int page, double width, double height) {
        const std::string name = nameOf(document, page, width, height);
        // Held while painting too, so a page wanted twice at once is painted once, and other
        // callers wait.
        const std::lock_guard lock(m_mutex);
        const auto known = std::ranges::find(m_entries, name, &Entry::first);
        if (known != m_entries.end()) {
            m_entries.splice(m_entries.begin(), m_entries, known);
        } else {
            m_entries.emplace_front(name, std::make_shared<const Page>(paint(document, page, width, height)));
            forgetOldest();
        }
        return m_entries.front().second;
    }

private:
    using Entry = std::pair<std::string, std::shared_ptr<const Page>>;

    static std::string nameOf(const std::string& document, int page, double width, double height) {
        // The hash stands for the document, so entries need not hold it. The spaces keep page 1
        // with width 23 apart from page 12 with width 3.
        return cvKeyedHash({}, document) + ' ' + std::to_string(page) + ' ' + std::to_string(width) + ' ' +
               std::to_string(height);
    }
    // Counts from the second entry, so the newest survives whatever its size. With pictures of
    // 36,000,000 bytes, the second one behind the newest brings the sum to 72,000,000, above the
    // limit of 67,108,864, and goes with all older ones. Failed pages count their entry size, so
    // they cannot pile up without end.
    void forgetOldest() {
        size_t bytes = 0;
        const auto isFull = [&](const Entry& entry) {
            bytes += sizeof(Entry) + entry.second->pixels.size() * sizeof(uint32_t);
            return bytes > kRememberedBytes;
        };
        m_entries.erase(std::find_if(std::next(m_entries.begin()), m_entries.end(), isFull), m_entries.end());
    }

    std::mutex m_mutex;
    std::list<Entry> m_entries; // the last used first
};

// Before the first successful draw pageCount is 1, which holds turnPage at page 0.
struct Viewer {
    const RFControlSite* site;
    std::string document = {};
    int page = 0, pageCount = 1;
};

void draw(void* control, const RFControlCanvas* canvas) {
    static PaintedPages& pages = *new PaintedPages; // reports may outlive the end of the program
    Viewer& viewer = *static_cast<Viewer*>(control);
    const double sharpness = canvas->sharpness;
    const std::shared_ptr<const Page> page =
        pages.find(viewer.document, viewer.page, canvas->width * sharpness, canvas->height * sharpness);
    if (page->pixels.empty())
        return rfDrawLabelledFrame(*static_cast<CVDevice*>(canvas->device), canvas->dots_per_inch,
                                   {0, 0, canvas->width, canvas->height}, kXpsClass);
    viewer.pageCount = page->pageCount;
    // The smaller ratio fits both sides: a 600 by 800 page on a 300 by 300 canvas gets min(0.5,
    // 0.375) and covers 225 by 300.
    const double fit = std::min(canvas->width / page->width, canvas->height / page->height);
    const int32_t area[] = {0, 0, int32_t(page->width * fit), int32_t(page->height * fit)};
    const RFCanvas picture{const_cast<uint32_t*>(page->pixels.data()), page->pictureWidth, page->pictureHeight,
                           page->pictureWidth * 4};
    canvas->picture(canvas, area, &picture);
}

int32_t turnPage(void* control, int32_t key, const char16_t*) {
    Viewer& viewer = *static_cast<Viewer*>(control);
    if (key != kPageUp && key != kPageDown)
        return 0;
    // On the last page of 5, page down gives 5 and is clamped back to 4.
    viewer.page = std::clamp(viewer.page + (key == kPageUp ? -1 : 1), 0, viewer.pageCount - 1);
    RFControlNotice repaint{RF_NOTICE_REPAINT};
    viewer.site->notify(&repaint, viewer.site->record);
    return 1;
}

} // namespace

const RFHostedControl& rfXpsViewer() {
    // Without save the viewer offers no data to store, and activate's constant 1 means that it
    // never refuses rfCloseControl.
    static constexpr RFHostedControl kViewer = {
        .class_name = u"XpsViewer",
        .user_type = u"XPS document",
        .create = [](void*, const RFControlSite* site) -> void* { return new Viewer{site}; },
        .destroy = [](void* control) { delete static_cast<Viewer*>(control); },
        .load = [](void* control, const void* bytes, uint32_t length) -> int32_t {
            static_cast<Viewer*>(control)->document.assign(static_cast<const char*>(bytes), length);
            return 1;
        },
        .draw = draw,
        .activate = [](void*, int32_t, int32_t) { return 1; },
        .key = turnPage,
    };
    return kViewer;
}
