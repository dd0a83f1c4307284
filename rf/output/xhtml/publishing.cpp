/*
 * Writes the files of one generation and lets them replace those of the last. The constructor
 * works out folder, address and prefix for each kind and picks a free number; publish writes a
 * file under that number and, where it may be shared, tries to give it a name without one. commit
 * removes the last generation's own files that are no longer used and stores the new series in the
 * instance's state. Without a successful commit the destructor removes what was written, and the
 * stored series stays as it was.
 */
#include "rf/output/xhtml/publishing.h"
#include "platform/rows_by.h"

#include "platform/files.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/web/markup.h"
#include "rf/output/xhtml/xhtml_args.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <filesystem>
#include <random>

namespace {

namespace fs = std::filesystem;
using File = RFPublishingSeries::File;

// Numbers of one length, with room to count on.
constexpr int32_t kLeastSeries = 1'000'000'000, kGreatestSeries = 2'000'000'000;

struct Naming {
    std::u16string_view beforeNumber, ending;
    RFMessage failure; // none: there is no message of its own
};
// The rows stand in the order of RFPublishedKind. The 2 of the second sheet cannot be mistaken for
// the start of a number, because all numbers have ten digits.
constexpr CVRowsBy<RFPublishedKind, Naming> kNamings({{u"", u".css", RFMessage::cssNotPublished},
                                                      {u"2", u".css", RFMessage::cssNotPublished},
                                                      {u"", u".xsl", RFMessage::none},
                                                      {u"_control", u".js", RFMessage::scriptNotPublished},
                                                      {u"", u".xml", RFMessage::none},
                                                      {u"_rows", u".js", RFMessage::scriptNotPublished}});

fs::path pathOf(std::u16string_view name) {
    return ShrToUtf8(name);
}

void removeFile(std::u16string_view name) {
    std::error_code ignored;
    fs::remove(pathOf(name), ignored);
}

std::u16string withSlash(std::u16string text) {
    return text.empty() || text.ends_with(u'/') ? text : text + u'/';
}

std::u16string filePrefixOf(const RFInstance& instance) {
    std::u16string prefix = rfWebReportName(instance);
    std::ranges::replace_if(
        prefix, [](char16_t c) { return c == u'/' || c == u'\\'; }, u'_');
    return prefix.empty() ? u"webRF" : prefix;
}

// Good only for comparison within one run of the program: std::hash promises no more.
size_t hashOf(std::string_view content) {
    return std::hash<std::string_view>()(content);
}

} // namespace

RFPublisher::RFPublisher(RFInstance& instance, bool hasOldDialect, std::u16string_view clientObject)
    : m_instance(instance), m_last(instance.states.of<RFPublishingSeries>()), m_hasOldDialect(hasOldDialect),
      m_ownControl(!clientObject.empty() ? rfJoined(u"_control_", clientObject, u'_') : u"") {
    RFInstance* design = rfDesignCopyOf(instance);
    // The path for style sheets decides for all kinds: when the instance has none, its design
    // copy, if there is one, gives all these settings.
    RFInstance& owner = design && !instance.report->output->cssGen->publishPath ? *design : instance;
    const RFOutputSettings& output = *owner.report->output;
    const RFPublishedFile* const settings[] = {output.cssGen.get(), output.cssGen.get(), output.xsltGen.get(),
                                               output.jsGen.get(),  output.xmlGen.get(), output.jsGen.get()};
    m_isForSession = rfWebSwitch(owner, output.cssGen->isForSession, false);
    for (size_t kind = 0; kind < kPublishedKinds; ++kind) {
        Place& place = m_places[kind];
        place.folder = rfInstanceEvalStringProperty(owner, kFirstRow, settings[kind]->publishPath);
        place.base = rfInstanceEvalStringProperty(owner, kFirstRow, settings[kind]->resourceBase);
        place.prefix = filePrefixOf(instance);
        // Judged before the fallback below, so an address made from the folder does not count as
        // complete.
        place.isComplete = !place.folder.empty() && !place.base.empty();
        std::error_code error;
        // A path with an extension that is no existing directory names a file: out/sales.css gives
        // the folder out and the prefix sales.
        if (const fs::path given = pathOf(place.folder); given.has_extension() && !fs::is_directory(given, error)) {
            place.prefix = ShrFromUtf8(given.stem().native());
            place.folder = ShrFromUtf8(given.parent_path().native());
        }
        if (place.base.empty() && !place.folder.empty())
            place.base = u"file://" + ShrFromUtf8(fs::absolute(pathOf(place.folder), error).native());
        place.folder = withSlash(place.folder);
        place.base = withSlash(place.base);
    }

    m_next.id = m_last.id;
    m_next.number = m_last.number + 1;
    std::random_device device;
    // The first generation draws a random number, which is also the id; later ones count on, so
    // 1500000003 in the series 1500000000 has the count 3. A number already in use begins a new
    // series, and so does INT32_MAX, which keeps the addition above from overflowing next time.
    // isTaken reads m_places, so they must be filled before.
    while (m_next.id == 0 || m_next.number == INT32_MAX || isTaken(m_next.number))
        m_next.id = m_next.number = std::uniform_int_distribution(kLeastSeries, kGreatestSeries)(device);
}

RFPublisher::~RFPublisher() {
    std::ranges::for_each(m_written, removeFile);
}

// With the prefix sales and the number 1500000003 a style sheet is sales1500000003.css, without a
// number sales.css. The prefix is encoded for the address only, not for the path.
File RFPublisher::ResolvePublishedFile(RFPublishedKind kind, std::optional<int32_t> number) const {
    const Place& place = m_places[size_t(kind)];
    const Naming& naming = kNamings[kind];
    const bool isOwnControl = kind == RFPublishedKind::controlScript && !m_ownControl.empty();
    const std::u16string suffix = rfJoined(kind == RFPublishedKind::xsl && m_hasOldDialect ? u"2"
                                           : isOwnControl                                  ? m_ownControl
                                                                                           : naming.beforeNumber,
                                           number ? rfJoined(*number) : u"", naming.ending);
    return {.path = place.folder + place.prefix + suffix,
            .address = rfJoined(place.base, RFUrlText{place.prefix}, suffix),
            .isOwn = number.has_value()};
}

void RFPublisher::complain(std::u16string_view text) const {
    rfShowMessage(m_instance, text, rfLoadMessage(RFMessage::xmlErrorTitle));
    m_instance.stopIfEnded();
}

bool RFPublisher::isTaken(int32_t number) const {
    for (size_t kind = 0; kind < kPublishedKinds; ++kind)
        if (cvFileExists(ResolvePublishedFile(RFPublishedKind(kind), number).path))
            return true;
    return false;
}

bool RFPublisher::hasPublished(RFPublishedKind kind, std::string_view content) const {
    const File& last = m_last.files[size_t(kind)];
    const Place& place = m_places[size_t(kind)];
    // The settings may have changed since the last generation, so its path and address must still
    // fit the present ones.
    return last.hash == hashOf(content) && last.path.starts_with(place.folder + place.prefix) &&
           last.address.starts_with(place.base) && cvFileExists(last.path);
}

std::u16string RFPublisher::publish(RFPublishedKind kind, std::string_view content, bool isNumbered) {
    File& file = m_next.files[size_t(kind)];
    // The last generation's entry is taken over as it is. It does not enter m_written, so the
    // destructor leaves the file alone, and commit sees the same path and keeps it.
    if (!isNumbered && hasPublished(kind, content))
        return (file = m_last.files[size_t(kind)]).address;

    const Place& place = m_places[size_t(kind)];
    if (!place.isComplete && isFirstGeneration())
        complain(rfLoadMessage(RFMessage::noPublishPath, kNamings[kind].ending));
    std::error_code error;
    if (!place.folder.empty())
        fs::create_directory(pathOf(place.folder), error);
    file = ResolvePublishedFile(kind, m_next.number);
    if (!cvReplaceFile(file.path, std::as_bytes(std::span(content)))) {
        const RFMessage message = kNamings[kind].failure;
        m_hasFailed = true;
        complain(rfJoined(message != RFMessage::none ? rfLoadMessage(message) : u"Error publishing a file.", u' ',
                          file.path));
        return {};
    }
    if (!isNumbered && !m_isForSession && (kind != RFPublishedKind::controlScript || m_ownControl.empty())) {
        // A link is made in one step, and never over a file that is there.
        const File shared = ResolvePublishedFile(kind, std::nullopt);
        // Linking fails when the shared name exists. If that file has the same bytes it serves as
        // well; if not, the page keeps its numbered file. On success the numbered name is removed
        // and the content stays under the shared one.
        fs::create_hard_link(pathOf(file.path), pathOf(shared.path), error);
        if (!error || cvReadFile(shared.path, content.size()) == content)
            removeFile(std::exchange(file, shared).path);
    }
    // Other pages may already use a shared file, so it is not listed for removal.
    if (file.isOwn)
        m_written.push_back(file.path);
    // Set last, because file may have been replaced by shared, which has no hash yet.
    file.hash = hashOf(content);
    return file.address;
}

bool RFPublisher::commit() {
    if (m_hasFailed)
        return false;
    for (size_t kind = 0; kind < kPublishedKinds; ++kind) {
        File &last = m_last.files[kind], &next = m_next.files[kind];
        if (next.path.empty() && RFPublishedKind(kind) == RFPublishedKind::controlScript)
            next = last; // the answer to a callback lives in the page that has it
        // Shared files stay, and so does one that publish took over. A kind that was not published
        // this time has an empty path, so its old file goes.
        if (last.isOwn && last.path != next.path)
            removeFile(last.path);
    }
    m_last = m_next;
    // The destructor would delete whatever is still listed here.
    m_written.clear();
    return true;
}
