/*
 * Picks a reader for an import request and gives it the settings to read by. The format is the
 * first table entry whose flag the request has set, or, when the flags ask for it, the one that
 * matches the ending of the file name. In that case the request itself is changed to say so, and
 * the settings are built from it anew. The caller gets either a reader or a failure.
 */
#include "rf/output/import/readers.h"

#include "platform/files.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct Format {
    int16_t flag;
    std::u16string_view ending;
    std::unique_ptr<RFImportData> (*makeReader)(RFImportSettings);
};

// Of several flags, the first counts.
constexpr Format kFormats[] = {
    {RF_IMPORT_TABS, u".txt", rfMakeTextReader},
    {RF_IMPORT_XML, u".xml", rfMakeXmlReader},
    {RF_IMPORT_DBASE, u".dbf", rfMakeDbaseReader},
    {RF_IMPORT_CSV, u".csv", rfMakeTextReader},
};

// Gives null when no entry fits, and callers test for that.
const Format* findFormat(auto fits) {
    const auto found = std::ranges::find_if(kFormats, fits);
    return found == std::end(kFormats) ? nullptr : found;
}

// The ending includes its dot. Slashes take part in the search so that a dot in a folder name is
// no ending: "a.b/c" has none.
std::u16string_view endingOf(std::u16string_view file) {
    const size_t last = file.find_last_of(u"./\\");
    return last != file.npos && file[last] == u'.' ? file.substr(last) : std::u16string_view();
}

// A host may hand in a constant text: it is only written to when a letter changes.
void lowerEnding(RFImportRequest& request, std::u16string_view file, const Format& format) {
    // The ending already matches but for case, so both have the same length and are overwritten in
    // place: "A.TXT" becomes "A.txt".
    if (!file.ends_with(format.ending))
        format.ending.copy(request.text + file.size() - format.ending.size(), format.ending.size());
}

} // namespace

RFImportChoice rfChooseImportReader(RFImportRequest& request, RFInstance* instance) {
    const int flags = request.flags;
    RFImportSettings settings(request);
    const Format* format = findFormat([&](const Format& known) { return (flags & known.flag) != 0; });
    if (flags == RF_IMPORT_BY_ENDING) {
        format = findFormat(
            [&](const Format& known) { return ShrEqualsIgnoringCase(endingOf(settings.text), known.ending); });
        if (!format)
            return {.failure = RF_IMPORT_BAD_ENDING};
        request.flags = format->flag | RF_IMPORT_FILE;
        settings = RFImportSettings(request);
        lowerEnding(request, settings.text, *format);
    } else if (format && settings.source == RFImportSettings::Source::file) {
        // Only a name without an ending gets one, and only if there is no such file: with the CSV
        // flag, "data" becomes "data.csv".
        if (endingOf(settings.text).empty() && !cvFileExists(settings.text))
            settings.text += format->ending;
    } else if (flags == RF_IMPORT_CLIPBOARD || flags == RF_IMPORT_STRING || flags == RF_IMPORT_FILE) {
        // Without a format flag, the first entry serves: text with tabs.
        format = kFormats;
    }
    if (!format)
        return {.failure = RF_IMPORT_BAD_REQUEST};
    settings.instance = instance;
    if (instance)
        settings.region = std::make_shared<ShrRegion>(instance->formats.region());
    return {format->makeReader(std::move(settings))};
}
