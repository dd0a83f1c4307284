/*
 * Prints a report through RFPrintJob into a target that makes pictures of its sheets. Each sheet
 * is painted in memory. The first picture is held back until a second one shows that the names
 * need numbers; from then on pages go into temporary files, which finish copies to their names. A
 * failure on the way makes the job fail, and the caller gets no page count.
 */
#include "rf/output/print/picture_pages.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/pictures/page_files.h"
#include "platform/draw/sheet_target.h"
#include "platform/draw/text/glyphs.h"
#include "platform/file_error.h"
#include "platform/files.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/print/print_job.h"
#include "rf/output/print/printer_choice.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace {

constexpr int kLowestResolution = 24, kHighestResolution = 1200;
constexpr int64_t kMostPixels = 1 << 28; // a gigabyte of memory

// The job calls beginSheet and endSheet for each page, and finish once at the end if it was not
// cancelled.
class PictureTarget final : public CVSheetTarget {
public:
    PictureTarget(std::u16string_view file, CVSize page, int dpi)
        : m_file(file), m_metrics{CVDeviceKind::picture, dpi, dpi, page} {}

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override {
        // The target owns the device, which lives until endSheet or until the sheet is begun
        // again. A second beginSheet throws away what was painted so far.
        m_page = std::make_unique<CVPictureDevice>(m_metrics.size, m_metrics.dpiX);
        return m_page.get();
    }
    // The first page waits until it is known whether it is the only one.
    bool endSheet() override {
        ++m_pageCount;
        if (m_page->lacksFonts()) {
            ShrNoteReason(kCVNoFonts);
            return false;
        }
        const CVPicture picture = m_page->picture();
        m_page.reset();
        if (m_pageCount == 1) {
            m_firstPage = picture;
            return true;
        }
        // The second page brings the first one with it as number 1; from the third on each page is
        // kept alone.
        return (m_pageCount > 2 || keep(m_firstPage, 1)) && keep(picture, m_pageCount);
    }
    // The older pages stay until all new ones are there.
    bool finish() override {
        // A single page has the name as it was given, so numbered pages of an earlier run are
        // removed from 1 on.
        if (m_pageCount == 1)
            return (m_firstPage.save(m_file) || refuse()) && removePagesFrom(1);
        for (int number = 1; number <= m_pageCount; ++number) {
            const std::optional<std::string> page = cvReadFile(m_pages[size_t(number - 1)].name());
            if (!page || !cvReplaceFile(nameOf(number), std::as_bytes(std::span(*page))))
                return refuse();
        }
        std::error_code ignored;
        if (CVPicture::wasSavedHere(m_file)) // when there was a single page
            std::filesystem::remove(ShrToUtf8(m_file), ignored);
        return removePagesFrom(m_pageCount + 1);
    }
    int pageCount() const { return m_pageCount; }

private:
    // Yesterday's report may have been longer.
    bool removePagesFrom(int number) const {
        std::error_code ignored;
        while (cvIsPageFile(nameOf(number)) && std::filesystem::remove(ShrToUtf8(nameOf(number)), ignored))
            ++number;
        return true;
    }
    // Nobody has named these files: holiday-2.png may be a photograph.
    bool keep(const CVPicture& page, int number) {
        const std::u16string file = nameOf(number);
        if (!cvFileExists(file) || CVPicture::wasSavedHere(file))
            return cvSavePage(page,
                              m_pages.emplace_back(file.substr(std::min(file.rfind(u'.'), file.size()))).name()) ||
                   refuse();
        ShrLog(ShrLogSeverity::error, file + u" is no page of a report, and stays. Give the pages another name.");
        return false;
    }
    static bool refuse() { // takes the place of reasons that were noted while the page was painted
        ShrNoteReason(u"No picture can be written: the file needs an ending such as .png.");
        return false;
    }
    // A dot counts as an ending only behind the last slash: page 2 of "out/sales.png" is
    // "out/sales-2.png", and of "a.b/sales" it is "a.b/sales-2".
    std::u16string nameOf(int page) const {
        const size_t folder = m_file.find_last_of(u'/');
        size_t ending = m_file.find_last_of(u'.');
        if (ending == m_file.npos || (folder != m_file.npos && ending < folder))
            ending = m_file.size();
        return m_file.substr(0, ending) + u"-" + ShrIntegerText(page) + m_file.substr(ending);
    }

    std::u16string m_file;
    CVDeviceMetrics m_metrics;
    std::unique_ptr<CVPictureDevice> m_page;
    CVPicture m_firstPage;
    int m_pageCount = 0;
    // Page n is at n - 1. The files have to last until finish has read them.
    std::vector<CVTempFile> m_pages;
};

} // namespace

std::optional<int> rfSaveAsPictures(RFRowframe& report, std::u16string_view file, int dotsPerInch) {
    // Keeps the resolution within 24 to 1200, whatever was asked for.
    const int dpi = std::clamp(dotsPerInch, kLowestResolution, kHighestResolution);
    const CVSize page = rfPaperInFiles(report.instance).size(dpi, dpi);
    // Refused before any memory is taken. The product is formed in 64 bits, as two large sides
    // would overflow an int.
    if (int64_t(page.width) * page.height > kMostPixels)
        return std::nullopt;
    PictureTarget target(file, page, dpi);
    const CVFileErrors errors;
    // A job that succeeds but delivers no sheet, for instance because the page range has none of
    // the pages, gives nothing, too.
    if (!RFPrintJob(report.instance, target, {}).run() || target.pageCount() == 0) {
        if (const std::string& why = errors.first(); !why.empty())
            ShrLog(ShrLogSeverity::error, std::u16string(file) + u": " + ShrFromUtf8(why));
        return std::nullopt;
    }
    return target.pageCount();
}
