/*
 * Puts a row of buttons into the footer of a report that shows a table, and takes it away again.
 * The constructor writes two strings of modifications, one that creates the buttons and one that
 * undoes this; bring and takeAway apply them, and the destructor calls takeAway. Which buttons
 * appear depends on those the report has, on whether it can be updated, and on the database. If
 * the report has a save button, another style or an unknown unit, both strings stay empty and
 * nothing happens.
 */
#include "app/window/row_buttons.h"

#include "app/codes.h"
#include "app/text.h"
#include "app/window/window_input.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <cstdlib>

namespace {

// The kind decides when a button is left out. The action is both what the new button does and what
// hasItself looks for among the report's own ones.
struct Button {
    const char *name, *text, *action;
    enum { changesRows, saves, takesText, looks, showsAll } kind;
    bool asksDatabase = false;
};
// The order here is the order on the screen, and also the order in which free letters are given
// out.
constexpr Button kButtons[] = {
    {"rowframe_new", "&New Row", kAppendRow, Button::changesRows},
    {"rowframe_delete", "&Delete Row", kDeleteRow, Button::changesRows},
    {"rowframe_save", "&Save", kSave, Button::saves},
    {"rowframe_find", "&Find", kNoAction, Button::looks},             // the program does it
    {"rowframe_filter", "F&ilter", kSearch, Button::takesText, true}, // into the columns that can be edited
    {"rowframe_sort", "S&ort", kSort, Button::looks},
    {"rowframe_reload", "&Reload", kRetrieve, Button::looks, true},      // asks for arguments again
    {"rowframe_clear", "&Clear Filter", kClearSearch, Button::showsAll}, // stands last, since it comes and goes
};

constexpr std::string_view kTables[] = {kRowsStyle, kGridStyle, kTreeStyle, kTreeGridStyle};

// In pixels, of which an inch has 96.
constexpr int kHeight = 23, kWidth = 79, kHintWidth = 300, kHintHeight = 20, kGap = 6, kFarthest = 16;
struct Unit {
    double across, down; // of the report's, in a pixel
};
// The report's own number for its unit is the index. A button of 79 pixels is 361 wide in the
// first unit, 79 in the second and 823 in the third, which counts thousandths of an inch.
constexpr std::array<Unit, 4> kUnits = {{{32 / 7., 4}, {1, 1}, {1000 / 96., 1000 / 96.}, {2540 / 96., 2540 / 96.}}};

std::vector<std::string> ownActions(const Report& report) {
    std::vector<std::string> actions;
    for (const std::string& name : split(report.answerTo("rowframe.objects"), '\t'))
        if (report.answerTo(name + ".type") == "button")
            actions.push_back(report.answerTo(name + ".action"));
    return actions;
}

// A report that takes new rows, and has no button to delete some, is meant so.
bool hasItself(const std::vector<std::string>& own, const Button& button) {
    const auto has = [&](const char* action) { return std::ranges::count(own, action) > 0; };
    // One such button is enough to leave out both New Row and Delete Row.
    if (button.kind == Button::changesRows)
        return has(kAppendRow) || has(kInsertRow) || has(kDeleteRow);
    // Having no action tells nothing about what a button is for, so Find never counts as being
    // there.
    return button.action != std::string_view(kNoAction) &&
           (has(button.action) || (button.action == std::string_view(kRetrieve) && has(kRetrieveTellingRows)));
}

// The letters that lead somewhere with Alt already, as capitals.
std::string ownLetters(const Report& report) {
    std::string letters;
    const auto addMarked = [&](const std::string& label) {
        // Going on two characters later steps over the marked one, so a doubled "&" is not read as
        // two markers: "R&&D &Save" yields "&S", and the extra "&" does no harm because only
        // letters are looked up.
        for (size_t marker = label.find('&'); marker < label.size(); marker = label.find('&', marker + 2))
            letters += label.substr(marker + 1, 1);
    };
    for (const std::string& name : split(report.answerTo("rowframe.objects"), '\t')) {
        const std::string type = report.answerTo(name + ".type");
        if (type == "button")
            addMarked(report.answerTo(name + ".text"));
        if (type != "column")
            continue;
        letters += report.answerTo(name + ".accelerator").substr(0, 1);
        addMarked(report.answerTo(name + ".checkbox.text"));
        addMarked(report.answerTo(name + ".values")); // of radio buttons
    }
    std::ranges::transform(letters, letters.begin(), [](unsigned char letter) { return char(std::toupper(letter)); });
    return letters;
}

// The text with "&" before its preferred letter, or else before the first one that is free.
std::string withFreeLetter(const std::string& text, std::string& taken) {
    const auto isFree = [&](char letter) {
        return std::isalpha(static_cast<unsigned char>(letter)) &&
               taken.find(char(std::toupper(static_cast<unsigned char>(letter)))) == taken.npos;
    };
    // The text must have a marker, as those in kButtons do; erasing at no position would throw.
    size_t marker = text.find('&');
    std::string marked = text;
    marked.erase(marker, 1);
    // If S is taken, "&Save" becomes "S&ave", and A is taken for the buttons that follow.
    if (!isFree(marked[marker]))
        marker = size_t(std::ranges::find_if(marked, isFree) - marked.begin());
    // If no letter is free, the text stays without a marker.
    if (marker < marked.size()) {
        taken += char(std::toupper(static_cast<unsigned char>(marked[marker])));
        marked.insert(marker, 1, '&');
    }
    return marked;
}

// Where the first column begins, so that the buttons stand below it.
int leftOfColumns(const Report& report, double unit) {
    // Starting from the limit keeps the buttons within 16 pixels of the edge however far right the
    // columns begin, and the last line keeps them at least 3 away.
    double left = kFarthest;
    for (const std::string& name : split(report.answerTo("rowframe.objects"), '\t'))
        if (const std::string type = report.answerTo(name + ".type"); type == "column" || type == "text")
            left = std::min(left, std::atof(report.answerTo(name + ".x").c_str()) / unit);
    return std::max(int(std::lround(left)), kGap / 2);
}

} // namespace

bool hasSaveButton(const Report& report) {
    return std::ranges::count(ownActions(report), kSave) > 0;
}

RowButtons::RowButtons(Report& report, bool hasDatabase, bool keepsChanges) : m_report(report) {
    const std::string style = report.answerTo("rowframe.processing"), unit = report.answerTo("rowframe.units");
    const std::vector<std::string> own = ownActions(report);
    // The length is checked before the first character is read. A character below "0" turns into a
    // huge number and so fails the comparison, too.
    if (std::ranges::count(kTables, style) == 0 || unit.size() != 1 || size_t(unit[0] - '0') >= kUnits.size() ||
        std::ranges::count(own, kSave) > 0)
        return;
    const Unit& pixel = kUnits[size_t(unit[0] - '0')];
    // This one brings its quotes and a blank along, while down and below give bare numbers that
    // need quotes around them.
    const auto across = [&](int pixels) { return "'" + std::to_string(std::lround(pixels * pixel.across)) + "' "; };
    const auto down = [&](int pixels) { return std::to_string(std::lround(pixels * pixel.down)); };
    const std::string footer = report.describe("rowframe.footer.height");
    // Measures from the old lower edge of the footer, so a negative distance leads back into it.
    const auto below = [&](int pixels) { return std::to_string(std::stol(footer) + std::stol(down(pixels))); };
    const bool canSave = report.answerTo("rowframe.table.updatetable") != "?";
    const bool isReadOnly = report.answerTo("rowframe.readonly") == "yes";
    // The footer grows by 35 pixels: the button's 23 and two gaps of 6. The buttons begin 3 pixels
    // below the old edge.
    m_change = "rowframe.footer.height=" + below(2 * kGap + kHeight) + ' ';
    // Clear Filter makes sense only where Filter can be used, or where windowInput() has a
    // filterBefore.
    const bool canSearch = hasDatabase && canSave && !isReadOnly;
    int x = leftOfColumns(report, pixel.across);
    // Starts with the report's own letters and grows with each button, so no two get the same one.
    std::string letters = ownLetters(report);
    for (const Button& button : kButtons) {
        const bool makesChanges = button.kind == Button::changesRows || button.kind == Button::saves;
        const bool isForAll = button.kind == Button::looks || button.kind == Button::showsAll;
        if ((!isForAll && !canSave) || (makesChanges && !keepsChanges) ||
            (button.kind == Button::takesText && isReadOnly) || (button.asksDatabase && !hasDatabase) ||
            (button.kind == Button::showsAll && !canSearch && !windowInput().filterBefore) || hasItself(own, button))
            continue;
        m_change += std::string("create button(name=") + button.name + " band=footer text='" +
                    withFreeLetter(button.text, letters) + "' action='" + button.action + "' x=" + across(x) + "y='" +
                    below(kGap / 2) + "' width=" + across(kWidth) + "height='" + down(kHeight) +
                    "' enabled=yes font.face='Arial' font.height='-9') ";
        // Grows together with m_change, so just those buttons are destroyed that were created.
        m_undo += std::string("destroy ") + button.name + ' ';
        x += kWidth + kGap;
    }
    // An empty search form looks as if all rows were gone. Its hint stands where they are counted else; of all that may
    // stand below a grid, only buttons are wider than its columns.
    if (m_undo.find("rowframe_filter") != m_undo.npos && std::stol(below(-kHintHeight)) >= 0) {
        // The hint takes the last 20 pixels of the old footer and is left out if that is lower.
        // Its visibility is an expression on the query mode, so it needs no call to show or hide
        // it.
        m_change +=
            "create button(name=rowframe_search band=footer text='Type above what you look for, then Filter again' "
            "enabled=no x=" +
            across(leftOfColumns(report, pixel.across)) + "y='" + below(-kHintHeight) +
            "' width=" + across(kHintWidth) + "height='" + down(kHintHeight) +
            "' visible='0~tif(describe(~'rowframe.querymode~') = ~'yes~', 1, 0)' "
            "font.face='Arial' font.height='-9') ";
        m_undo += "destroy rowframe_search ";
    }
    // The height from before the change comes back once the buttons are gone.
    m_undo += "rowframe.footer.height=" + footer;
    bring();
}

void RowButtons::bring() {
    if (m_change.empty())
        return;
    m_report.modify(m_change);
    // Creating the buttons anew forgets what the window was told about its filter, so this has to
    // follow.
    tellWhetherFiltered(m_report.window());
}

void RowButtons::takeAway() {
    // Empty when the constructor stopped early, and then the report was not changed either.
    if (!m_undo.empty())
        m_report.modify(m_undo);
}

RowButtons::~RowButtons() {
    takeAway();
}
