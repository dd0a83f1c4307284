// rowframe-xps PAGE WIDTH HEIGHT: paints a page of the XPS document on its standard input, as large as fits into so
// many pixels. The library that reads it ends the whole process at some documents.
#include "modules/guarded.h"
#include "rf/hosted/controls/xps_page.h"

#include <libgxps/gxps.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

namespace {

constexpr double kLargestSide = 3000; // in pixels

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

bool paint(int wanted, double roomWidth, double roomHeight) {
    const Held<GFile> source(g_vfs_get_file_for_path(g_vfs_get_local(), "/proc/self/fd/0"));
    const Held<GXPSFile> file(gxps_file_new(source.get(), IgnoredError()));
    const Held<GXPSDocument> document(file && gxps_file_get_n_documents(file.get()) > 0
                                          ? gxps_file_get_document(file.get(), 0, IgnoredError())
                                          : nullptr);
    RFXpsPage answer{document ? int32_t(gxps_document_get_n_pages(document.get())) : 0};
    if (answer.pageCount <= 0)
        return false;
    const Held<GXPSPage> page(
        gxps_document_get_page(document.get(), guint(std::clamp(wanted, 0, answer.pageCount - 1)), IgnoredError()));
    if (page)
        gxps_page_get_size(page.get(), &answer.width, &answer.height);
    if (!(answer.width >= 1 && answer.height >= 1 && answer.width < 1e9 && answer.height < 1e9))
        return false;
    const double scale = std::min(
        {roomWidth / answer.width, roomHeight / answer.height, kLargestSide / std::max(answer.width, answer.height)});
    answer.pictureWidth = std::max(1, int(answer.width * scale));
    answer.pictureHeight = std::max(1, int(answer.height * scale));

    std::vector<uint32_t> pixels(size_t(answer.pictureWidth) * size_t(answer.pictureHeight), 0xFFFFFFFF);
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()), CAIRO_FORMAT_ARGB32,
                                            answer.pictureWidth, answer.pictureHeight, answer.pictureWidth * 4);
    cairo_t* pen = cairo_create(surface);
    cairo_scale(pen, scale, scale);
    gxps_page_render(page.get(), pen, IgnoredError());
    cairo_destroy(pen);
    cairo_surface_destroy(surface);
    return writeAnswer(&answer, sizeof answer) && writeAnswer(pixels.data(), pixels.size() * sizeof(uint32_t));
}

} // namespace

int main(int count, char** words) {
    limitThisProcess();
    return count == 4 && paint(std::atoi(words[1]), std::atof(words[2]), std::atof(words[3])) ? 0 : 1;
}
