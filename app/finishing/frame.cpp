/*
 * Writes the title above the rows and the day and the page number below them. The functions put
 * their text on the Sheet, and addTitle and addFooter return the height that it takes, which the
 * caller must give to the band.
 */
#include "app/finishing/frame.h"

#include "app/finishing/lettering.h"
#include "app/text.h"

std::string Look::attributes() const {
    return "font.face='Arial' font.height='-" + std::to_string(points) + "' font.weight='" + (isBold ? "700" : "400") +
           "' alignment='" + std::to_string(alignment) + "' color='" + std::to_string(color) + "' ";
}

double addTitle(Sheet& sheet, const std::string& title, double room, const std::string& band) {
    constexpr int kMostPoints = 14, kFewestPoints = 10;
    if (title.empty())
        return 0;
    const std::u16string words = toUtf16(title);
    int points = kMostPoints;
    // From 14 points the letters shrink until the title fits on one line; at 10 they stop, and it
    // may take more lines. One line at 14 points gives a height of 16.8 * 1.5 = 25.2.
    while (points > kFewestPoints && Lettering{double(points), true}.linesOf(words, room) > 1)
        --points;
    const Lettering lettering{double(points), true};
    const double height = lettering.lineHeight() * (lettering.linesOf(words, room) + 0.5);
    // In front of everything, it hides what would show through.
    const std::string ground = band == "foreground" ? "background.mode='2' background.color='1073741824' " : "";
    sheet.write(band, title, {0, 0, room, height}, Look{points, true}.attributes() + ground);
    return height;
}

void addPageNumber(Sheet& sheet, const Place& place, int alignment) {
    sheet.compute("footer", "'Page ' + page() + ' of ' + pagecount()", place,
                  Look{kFooterPoints, false, alignment, kGrey}.attributes());
}

double addFooter(Sheet& sheet, double room) {
    constexpr double kWidth = 120;
    // A line is 9.6 points high; the upper one stays empty, and the footer takes 20.2.
    const double line = Lettering{kFooterPoints}.lineHeight();
    sheet.compute("footer", "today()", {0, line, kWidth, line}, Look{kFooterPoints, false, 0, kGrey}.attributes());
    addPageNumber(sheet, {room - kWidth, line, kWidth, line}, 1);
    return 2 * line + 1;
}
