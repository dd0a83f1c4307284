// Forms, with a label before each value, and sheets of labels.
#include "rf/gen/pages/layouts.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// A value on several lines moves the objects below it down.
constexpr std::u16string_view kGrows = u" height.autosize=yes slideup=allabove";

// Of a field that people fill in: as wide as what it holds today and may hold tomorrow.
double widthOfField(const RFPageWriter& writer, const RFPageMaterial& request, const RFPageColumn& column,
                    double widest) {
    constexpr size_t kLongestCode = 4, kLongestWord = 24;
    constexpr double kAir = 8, kArrow = 18;
    if (!column.isEdited || column.isBytes)
        return widest;
    const RFLettering letters = writer.letters(kUsualPoints);
    double width = column.ownWidth;
    for (const std::u16string& text : column.widestTexts)
        width = std::max(width, letters.widthOf(text));
    if (!column.words.empty()) {
        width += kArrow;
    } else if (rfIsText(column.type)) {
        const size_t length = request.rows.columns[size_t(column.number)].length; // with its end; 0: unlimited
        if (length < 2 || length - 1 > kLongestWord)
            return widest;
        width = std::max(width, letters.widthOf(std::u16string(length - 1, length - 1 > kLongestCode ? u'n' : u'M')));
    } else if (column.isNumber()) {
        width = std::max(width, letters.widthOf(column.usualNumber()));
    }
    return std::min(width + kAir, widest);
}

} // namespace

void rfWriteFormPage(RFPageWriter& writer, const RFPageMaterial& request) {
    constexpr double kLine = 1.2 * kUsualPoints + 4 * CVLook::kRowPadding, kGap = 14, kWidestLabel = 160,
                     kLeastValue = 200, kMostRoom = 0.85, kFrame = CVLook::kFieldAbove; // below a field in a window
    const RFLettering bold = writer.letters(kUsualPoints, true);
    // No higher than a line of text: objects that shrank to their text would pull those below them up, and the space
    // between two rows would depend on what is in them.
    const double line = 1.11 * kUsualPoints;
    double labels = 0, values = kLeastValue;
    for (const RFPageColumn& column : request.columns) {
        labels = std::max(labels, bold.widthOf(column.label) + 2);
        for (const std::u16string& text : column.widestTexts)
            values = std::max(values, writer.letters(kUsualPoints).widthOf(text) + 2);
    }
    labels = std::min(labels, kWidestLabel);
    // As wide as a table would be, but for some room in which users can choose wider margins without a second sheet.
    const double room = writer.room() * kMostRoom,
                 fields = std::min(values, room - labels - kGap - CVLook::kFieldBeside);

    writer.say(u"grid.lines=4"); // gives fields air
    if (const double height = writer.title(u"header", request.wishes.title); height > 0)
        writer.band(u"header", height);
    // The space between two rows is above the rule, because growing values would use space at the end of the band.
    double y = kLine / 2 + kLine - line - kFrame, end = 0;
    writer.rule(u"detail", 0, room, y, 0.5);
    y += kLine / 2;
    int stop = 0;
    for (const RFPageColumn& column : request.columns) {
        const double lines = bold.linesOf(column.label, labels);
        writer.text(u"detail", column.label, {0, y, labels, lines * line}, {kUsualPoints, true},
                    // Grows like the value, so that both stay at the same height.
                    std::u16string(kGrows) + u" name=" + column.name + u"_t");
        const std::u16string tab = column.isEdited ? u" tabsequence=" + ShrIntegerText(stop += 10) : u"";
        writer.column(u"detail", column,
                      {labels + kGap, y,
                       column.isEdited ? widthOfField(writer, request, column, fields) : room - labels - kGap, line},
                      {}, u" name=" + column.name + std::u16string(kGrows) + tab);
        end = y + lines * line + kFrame;
        y += std::max(kLine, lines * line);
    }
    writer.band(u"detail", end, u" height.autosize=yes");
    writer.band(u"footer", writer.footer(room));
}

// Two columns of five labels. An empty value leaves no empty line.
void rfWriteLabels(RFPageWriter& writer, const RFPageMaterial& request) {
    constexpr double kWidth = 3.6 * 72, kHeight = 2.1 * 72, kInset = 10;
    writer.margin = 18;
    writer.mirroredWidth = kWidth - 2 * kInset;
    writer.say(u"label.width=" + ShrIntegerText(RFPageWriter::length(kWidth)) + u" label.height=" +
               ShrIntegerText(RFPageWriter::length(kHeight)) + u" label.rows=5 label.columns=2");
    double y = kInset;
    for (const RFPageColumn& column : request.columns)
        writer.column(u"detail", column, {0, y++, kWidth - 2 * kInset, 0}, {},
                      u" name=" + column.name + std::u16string(kGrows));
    writer.band(u"detail", kHeight);
}
