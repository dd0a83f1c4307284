#include "app/web_page.h"

#include "app/consent.h"
#include "app/files.h"
#include "app/progress.h"
#include "app/text.h"
#include "app/window/window_input.h"

#include <rowframe/files.h>
#include <rowframe/interfaces.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <set>

namespace {

namespace fs = std::filesystem;

constexpr std::string_view kMeta = "<meta";

fs::path pictureFolder, pageFolder;
std::set<std::string> picturesHosts;

// Of "https://shop.example/logo.png" the host; empty for a file.
std::string hostOf(const std::string& address) {
    const size_t start = address.find("//");
    const bool isOnWeb = start == 0 || address.starts_with("http://") || address.starts_with("https://");
    return isOnWeb ? address.substr(start + 2, address.find_first_of("/?#", start + 2) - start - 2) : "";
}

// A browser looks for a picture from where the page lies.
int32_t addressOfPicture(const char16_t* name, char16_t* address, int32_t capacity, uint8_t, void*) {
    if (const std::string host = hostOf(toUtf8(name)); !host.empty())
        return picturesHosts.insert(host), 0;
    std::error_code error;
    for (const fs::path& file : {pictureFolder / name, fs::path(name)}) {
        const std::u16string way =
            fs::is_regular_file(file, error) ? fs::relative(file, pageFolder, error).u16string() : u"";
        if (!way.empty() && way.size() < size_t(capacity))
            return address[way.copy(address, way.size())] = 0, 1;
    }
    return 0;
}

// Markup of the report itself may send the browser elsewhere as soon as the page is open, which no policy keeps back.
void endRedirections(std::string& text, size_t start) {
    const auto isSame = [](char c, char wanted) { return std::tolower(static_cast<unsigned char>(c)) == wanted; };
    auto tag = text.begin() + ptrdiff_t(start);
    while ((tag = std::search(tag, text.end(), kMeta.begin(), kMeta.end(), isSame)) != text.end())
        *tag = ' ';
}

// An address may hold what the report has read, and a browser would tell it to whoever is there. So a page fetches
// nothing but from where the user has agreed to, and runs no scripts.
void keepToItself(const std::string& file) {
    constexpr std::string_view kBody = "<BODY";
    std::ifstream in(fs::is_regular_file(file) ? file : "", std::ios::binary);
    std::array<char, 1 << 16> piece;
    std::string text(piece.data(), size_t(in.read(piece.data(), piece.size()).gcount()));
    const size_t body = text.find(kBody);
    if (body == text.npos)
        return;
    text.insert(body, "<meta http-equiv=\"Content-Security-Policy\" content=\"default-src 'self' file: data: "
                      "'unsafe-inline'" +
                          agreedAddresses() + "; script-src 'none'; form-action 'none'\">\n");
    OutputFile out(file);
    size_t start = text.find("<title>", body); // behind the page's own ones
    for (size_t added = 1; added > 0; start = 0) {
        endRedirections(text, std::min(start, text.size()));
        added = size_t(in.read(piece.data(), piece.size()).gcount());
        const size_t kept = added > 0 ? std::min(kMeta.size(), text.size()) : 0; // a tag may begin there
        out.write(text.substr(0, text.size() - kept));
        text.erase(0, text.size() - kept).append(piece.data(), added);
    }
    out.commit();
}

} // namespace

void saveWebPage(Report& report, const std::string& file, const std::string& folder) {
    pictureFolder = folder;
    pageFolder = fs::absolute(file).parent_path();
    ICV_RF_ExternalFunctions* tools = CreateExternalFunctions();
    tools->slots->SetResourceCallback(tools, report.instance(), addressOfPicture);
    tools->slots->Release(tools);
    report.modify("rowframe.htmlrf=no rowframe.htmlgen.htmlversion='4.0' rowframe.htmlgen.displayonly=yes "
                  "rowframe.htmlgen.rendergraph=yes rowframe.htmlgen.renderbackground=yes "
                  "rowframe.htmlgen.renderforeground=yes");
    for (const std::string setting : {"rowframe.htmltable.border", "rowframe.htmltable.cellspacing"})
        if (report.answerTo(setting) == "?")
            report.modify(setting + "='0'");
    // Nested reports are left out of the page, and so is the room that they take.
    for (const std::string& object : split(report.answerTo("rowframe.visualobjects"), '\t'))
        if (report.answerTo(object + ".type") == "report")
            report.modify(object + ".visible='0' " + object + ".height.autosize=no " + object + ".height='0'");
    showAs(report.window(), Medium::webPage);
    report.saveAs(file, RF_SAVE_HTML_PAGE);
    for (const std::string& host : picturesHosts)
        if (!mayCallService(report.window(), host))
            Progress::say("rowframe: warning: " + file + " shows no pictures from " + host +
                          ", which would hear who looks at it. If that does no harm, add --service " + host);
    keepToItself(file);
    showAs(report.window(), Medium::paper);
}
