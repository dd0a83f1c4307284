// Keys and buttons of the program's window that mean more here than in a report alone.
#pragma once

#include <rowframe.h>

#include <functional>
#include <optional>
#include <string>

// What the user named in a Save As dialog. The type and encoding are the dialog's, for rfSaveAs.
struct ChosenFile {
    std::string name;
    int type = 0, encoding = 0;
};

struct WindowInput {
    std::function<void(const ChosenFile&)> save; // throws what went wrong
    std::function<bool()> takeLetter;            // as Letter::saveOrGiveUp, once the rows are settled
    std::function<bool()> saveLetter;
    std::function<bool()> isLetterWithRows;  // whose file takes what is typed into fields
    std::function<void()> saveShown;         // where the report has no button for it
    std::function<void()> saveFile;          // the report file that takes the changes where no database does
    bool hasDatabase = false;                // where rows could be read again and saved
    bool mayUpdate = false;                  // what was changed there
    std::string zoom;                        // of the report itself: the user's is for the window alone
    bool leavesPreview = false;              // by Esc: the buttons that led there are hidden
    bool hasCriteria = false;                // in the search form, for the next rows that come
    std::optional<std::string> filterBefore; // the report's own, while --filter has taken its place
};
WindowInput& windowInput();

// Pages that are made for a select have their number and the day at their foot. A window tells how many rows there are,
// and has boxes to tick for yes and no. A web page is one long page.
enum class Medium { paper, window, webPage };
void showAs(RFWindow window, Medium medium);

// While this lives, the report has its own zoom and look again, for paper and files: those of the window are for it
// alone.
class OwnSize {
public:
    explicit OwnSize(RFWindow window);
    ~OwnSize();
    OwnSize(const OwnSize&) = delete;

private:
    const RFWindow m_window;
    const std::string m_before;
};

// True when nothing of the key, or of the button, is left to the report.
bool takeKey(RFWindow window, int64_t key, int64_t held);
bool takeButton(RFWindow window, const RFObjectInfo& button);

// While rows are left out, a button stands there that brings them back. To be called when they have come.
void tellWhetherFiltered(RFWindow window);

// False where a database takes the changes, or nothing does.
bool saveFileOfWindow(RFWindow window);

// What was typed last must not get lost. False while it is refused.
bool acceptTypedText(RFWindow window);
