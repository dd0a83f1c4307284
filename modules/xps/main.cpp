// The hosted control that shows XPS documents: one page, as large as fits. While it is open, Page Up and Page Down
// turn the pages.
#include "include/rowframe/hosted.h"

#include <libgxps/gxps.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

namespace {

constexpr double kLargestSide = 3000; // in pixels
constexpr int32_t kPageUp = 33, kPageDown = 34;

struct Unref {
    void operator()(void* object) const { g_object_unref(object); }
};
template <typename Object>
using Held = std::unique_ptr<Object, Unref>;

// The library needs a place for its error even when nobody wants to know.
struct IgnoredError {
    ~IgnoredError() { g_clear_error(&error); }
    operator GError**() { return &error; }

    GError* error = nullptr;
};

struct Viewer {
    ~Viewer() {
        if (descriptor >= 0)
            close(descriptor);
    }

    const RFControlSite* site;
    int descriptor = memfd_create("xps", MFD_CLOEXEC); // the library reads files only
    Held<GXPSFile> file = {};
    Held<GXPSDocument> document = {};
    int page = 0;
};

int32_t load(void* control, const void* bytes, uint32_t length) {
    Viewer& viewer = *static_cast<Viewer*>(control);
    if (viewer.descriptor < 0 || pwrite(viewer.descriptor, bytes, length, 0) != ssize_t(length))
        return 0;
    const Held<GFile> source(
        g_vfs_get_file_for_path(g_vfs_get_local(), ("/proc/self/fd/" + std::to_string(viewer.descriptor)).c_str()));
    viewer.file.reset(gxps_file_new(source.get(), IgnoredError()));
    if (viewer.file && gxps_file_get_n_documents(viewer.file.get()) > 0)
        viewer.document.reset(gxps_file_get_document(viewer.file.get(), 0, IgnoredError()));
    return viewer.document && gxps_document_get_n_pages(viewer.document.get()) > 0 &&
           Held<GXPSPage>(gxps_document_get_page(viewer.document.get(), 0, IgnoredError()));
}

void draw(void* control, const RFControlCanvas* canvas) {
    const Viewer& viewer = *static_cast<Viewer*>(control);
    const Held<GXPSPage> page(
        viewer.document ? gxps_document_get_page(viewer.document.get(), guint(viewer.page), IgnoredError()) : nullptr);
    double width = 0, height = 0;
    if (page)
        gxps_page_get_size(page.get(), &width, &height);
    if (!(width >= 1 && height >= 1 && width < 1e9 && height < 1e9))
        return;
    const double fit = std::min(canvas->width / width, canvas->height / height);
    const double scale = std::min(fit * canvas->sharpness, kLargestSide / std::max(width, height));
    RFCanvas picture{nullptr, std::max(1, int(width * scale)), std::max(1, int(height * scale)), 0};
    std::vector<uint32_t> pixels(size_t(picture.width) * size_t(picture.height), 0xFFFFFFFF);
    picture.pixels = pixels.data();
    picture.bytes_per_line = picture.width * 4;

    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()), CAIRO_FORMAT_ARGB32,
                                            picture.width, picture.height, picture.bytes_per_line);
    cairo_t* pen = cairo_create(surface);
    cairo_scale(pen, scale, scale);
    gxps_page_render(page.get(), pen, IgnoredError());
    cairo_destroy(pen);
    cairo_surface_destroy(surface);
    const int32_t area[] = {0, 0, int32_t(width * fit), int32_t(height * fit)};
    canvas->picture(canvas, area, &picture);
}

int32_t turnPage(void* control, int32_t key, const char16_t*) {
    Viewer& viewer = *static_cast<Viewer*>(control);
    if (!viewer.document || (key != kPageUp && key != kPageDown))
        return 0;
    viewer.page = std::clamp(viewer.page + (key == kPageUp ? -1 : 1), 0,
                             int(gxps_document_get_n_pages(viewer.document.get())) - 1);
    RFControlNotice repaint{RF_NOTICE_REPAINT};
    viewer.site->notify(&repaint, viewer.site->record);
    return 1;
}

} // namespace

extern "C" __attribute__((visibility("default"))) const RFHostedControl* rfModuleControl() {
    static constexpr RFHostedControl kViewer = {
        .class_name = u"XpsViewer",
        .user_type = u"XPS document",
        .create = [](void*, const RFControlSite* site) -> void* { return new Viewer{site}; },
        .destroy = [](void* control) { delete static_cast<Viewer*>(control); },
        .load = load,
        .draw = draw,
        .activate = [](void*, int32_t, int32_t) { return 1; },
        .key = turnPage,
    };
    return &kViewer;
}
