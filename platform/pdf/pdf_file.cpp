/*
 * Writes a PDF sheet by sheet and closes it with the page tree and the catalog. beginSheet hands
 * out a device, endSheet turns what was drawn there into a page object, and finish writes what
 * could not be known before the last page. Pages of part 1 archives are recorded first, so that
 * they can be drawn again with some texts put last. The pages share one set of resources, which
 * also notes missing characters, lacking fonts and lost text, and endSheet and finish fail on the
 * first two of these, missing characters counting for archives alone.
 */
#include "platform/pdf/pdf_file.h"

#include "platform/desktop/application.h"
#include "platform/draw/qt_shapes.h"
#include "platform/draw/recording.h"
#include "platform/locale.h"
#include "platform/pdf/facts.h"
#include "platform/pdf/page_device.h"
#include "platform/pdf/structure.h"

namespace {
bool isArchive(const CVPdfOptions& options, int part) {
    return options.archive && options.archive->part == part;
}

// The count is that of the pages below, not of the kids, which may be groups. The parent is empty
// for the root or starts with a blank of its own.
std::string pageList(std::span<const int> kids, std::size_t pageCount, const std::string& parent) {
    std::string list;
    for (const int kid : kids)
        list += cvpdf::reference(kid) + " ";
    return "<< /Type /Pages" + parent + " /Count " + std::to_string(pageCount) + " /Kids [" + list + "] >>";
}

std::string_view versionOf(const CVPdfOptions& options) {
    return isArchive(options, 1) ? "1.4" : isArchive(options, 4) ? "2.0" : cvpdf::kUsualVersion;
}
} // namespace

// Members are built in the order they stand in, and later ones use earlier ones: the options come
// first, and objects must precede resources and the reserved numbers.
struct CVPdfFile::Document {
    Document(std::u16string_view file, bool isInMemory, const CVPdfOptions& options)
        : options(options), isOldArchive(isArchive(options, 1)), metrics{CVDeviceKind::pdf, options.dpi, options.dpi,
                                                                         options.page, options.isColor},
          objects(file, isInMemory, versionOf(options)), resources{{},
                                                                   {objects, options.keepsPicturesExact, isOldArchive,
                                                                    options.isColor},
                                                                   isOldArchive,
                                                                   options.isColor,
                                                                   hasStructure(),
                                                                   cvToQt(options.reached)} {}

    bool hasStructure() const { return options.archive && options.archive->conformance == 'A'; }
    int parentOfNextPage();
    CVDevice* beginPage(std::set<int> lastTexts = {});
    void drawRecordedPage();
    void writePage();
    bool finish();

    const CVPdfOptions options;
    // Pixels turned into points: 2480 at 300 dots per inch are 595.2. A size given in points goes
    // first, as it is not rounded to pixels.
    const double width = options.widthInPoints > 0 ? options.widthInPoints : options.page.width * 72.0 / options.dpi;
    const double height =
        options.heightInPoints > 0 ? options.heightInPoints : options.page.height * 72.0 / options.dpi;
    const bool isOldArchive;
    const CVDeviceMetrics metrics;
    cvpdf::Objects objects;
    cvpdf::Resources resources;
    // Reserved at the start because pages refer to both, while their content is settled in finish.
    const int pageTree = objects.reserve(), shared = objects.reserve();
    cvpdf::Structure structure;
    std::vector<int> pages;
    std::vector<int> pageGroups;             // of an old archive, which may hold no long list
    std::unique_ptr<cvpdf::PageDevice> page; // that is drawn on
    CVRecorder recorder{metrics};            // of an old archive's pages, which may be drawn twice
};

CVDevice* CVPdfFile::Document::beginPage(std::set<int> lastTexts) {
    page = std::make_unique<cvpdf::PageDevice>(metrics, QSizeF(width, height), resources, std::move(lastTexts));
    return page.get();
}

// The first drawing shows which texts get veiled by something pale. If there are some, that page
// is thrown away and the recording is played once more onto a new one, which writes these texts
// last.
void CVPdfFile::Document::drawRecordedPage() {
    const CVRecording recording = recorder.take();
    recording.replay(*page);
    if (const std::set<int> veiled = page->veiledTexts(); !veiled.empty())
        recording.replay(*beginPage(veiled));
}

// Must be asked before the page joins the list. Were kLongestList 10, pages 0 to 9 would share a
// group and page 10 would open the next. The first page opens one too, so back() has something to
// return.
int CVPdfFile::Document::parentOfNextPage() {
    if (!isOldArchive)
        return pageTree;
    if (pages.size() % cvpdf::kLongestList == 0)
        pageGroups.push_back(objects.reserve());
    return pageGroups.back();
}

void CVPdfFile::Document::writePage() {
    using namespace cvpdf;
    std::string content = page->takeContent();
    std::string marks;
    // The number of pages so far is this page's key in the structure, so it is taken before the
    // page is added.
    if (hasStructure())
        marks = " /StructParents " + std::to_string(pages.size()) + " /Tabs /S";
    const int stream = objects.addStream("", content);
    std::string size;
    appendNumber(size, width);
    size += ' ';
    appendNumber(size, height);
    const int parent = parentOfNextPage();
    pages.push_back(objects.add("<< /Type /Page /Parent " + reference(parent) + " /Resources " + reference(shared) +
                                " /MediaBox [0 0 " + size + "] /Contents " + reference(stream) + marks + " >>"));
    // The elements are read from the page, so it can be let go only after this.
    structure.addPage(pages.back(), page->markedElements());
    page.reset();
}

bool CVPdfFile::Document::finish() {
    using namespace cvpdf;
    // Written last, as any page may have added fonts or pictures.
    objects.write(shared, resources.write(objects, isOldArchive));
    const std::string parent = " /Parent " + reference(pageTree);
    for (std::size_t i = 0; i < pageGroups.size(); ++i) {
        // A group was opened just when a page followed, so it starts within the list. The last one
        // may be shorter, hence the smaller of both sizes.
        const auto rest = std::span(pages).subspan(i * kLongestList);
        const auto group = rest.first(std::min(rest.size(), kLongestList));
        objects.write(pageGroups[i], pageList(group, group.size(), parent));
    }
    // The root counts the pages even where its kids are groups.
    objects.write(pageTree, pageList(isOldArchive ? pageGroups : pages, pages.size(), ""));

    const Facts facts(options);
    const std::string language(options.language.begin(), options.language.end());
    std::string marks = " /Lang (" + (language.empty() ? cvFileLanguage() : language) + ")";
    if (options.archive)
        marks += facts.writeArchiveMarks(objects);
    if (hasStructure())
        marks += structure.write(objects);
    const int catalog = objects.add("<< /Type /Catalog /Pages " + reference(pageTree) + marks + " >>");
    // The newest archives keep their facts in the metadata alone.
    return objects.finish(catalog, isArchive(options, 4) ? 0 : objects.add(facts.information()), options.printOf);
}

CVPdfFile::CVPdfFile(std::u16string_view file, const CVPdfOptions& options) {
    cvEnsureApplication();
    m_document = std::make_unique<Document>(file, false, options);
}

CVPdfFile::CVPdfFile(const CVPdfOptions& options) {
    cvEnsureApplication();
    m_document = std::make_unique<Document>(std::u16string_view(), true, options);
}

CVPdfFile::~CVPdfFile() = default;

const CVDeviceMetrics& CVPdfFile::metrics() const {
    return m_document->metrics;
}

// Returns null once writing has failed. The device belongs to the file and serves until endSheet.
// For an old archive it is the recorder, but the page is made here as well, as endSheet looks for
// it.
CVDevice* CVPdfFile::beginSheet() {
    if (!m_document->objects.isSound())
        return nullptr;
    CVDevice* const page = m_document->beginPage();
    if (!m_document->isOldArchive)
        return page;
    // Drops what a sheet that was begun but not ended has left behind.
    m_document->recorder.clear();
    return &m_document->recorder;
}

// The page is written even if the answer is then false because of a missing character or font.
bool CVPdfFile::endSheet() {
    if (!m_document->page)
        return false;
    if (m_document->isOldArchive)
        m_document->drawRecordedPage();
    m_document->writePage();
    return m_document->objects.isSound() && !refusedCharacter() && !lacksFonts();
}

// Without a structure to write, the elements are dropped.
void CVPdfFile::addElements(std::span<const CVElement> elements) {
    if (m_document->hasStructure())
        m_document->structure.addElements(elements);
}

// The checks come first, so the end of the file is not written if one of them fails or there is no
// page.
bool CVPdfFile::finish() {
    return !m_document->pages.empty() && !refusedCharacter() && !lacksFonts() && m_document->finish();
}

// Other files may show a box for the character, so there it is no reason to refuse.
std::optional<char32_t> CVPdfFile::refusedCharacter() const {
    return m_document->options.archive ? m_document->resources.missing : std::nullopt;
}

bool CVPdfFile::lacksFonts() const {
    return m_document->resources.lacksFonts;
}

bool CVPdfFile::losesText() const {
    return m_document->resources.losesText;
}

// A view of the bytes that objects holds, not a copy. It must not be used after the file is gone
// or written to again.
std::span<const std::byte> CVPdfFile::bytes() const {
    const std::string& bytes = m_document->objects.bytes();
    return std::as_bytes(std::span(bytes.data(), bytes.size()));
}
