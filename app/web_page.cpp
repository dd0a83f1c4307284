#include "app/web_page.h"

#include "app/text.h"
#include "app/window/window_input.h"

#include <rowframe/files.h>
#include <rowframe/interfaces.h>

#include <filesystem>

namespace {

namespace fs = std::filesystem;

fs::path pictureFolder, pageFolder;

// A browser looks for a picture from where the page lies.
int32_t addressOfPicture(const char16_t* name, char16_t* address, int32_t capacity, uint8_t, void*) {
    std::error_code error;
    for (const fs::path& file : {pictureFolder / name, fs::path(name)}) {
        const std::u16string way =
            fs::is_regular_file(file, error) ? fs::relative(file, pageFolder, error).u16string() : u"";
        if (!way.empty() && way.size() < size_t(capacity))
            return address[way.copy(address, way.size())] = 0, 1;
    }
    return 0;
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
    showAs(report.window(), Medium::paper);
}
