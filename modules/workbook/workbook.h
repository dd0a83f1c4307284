// The workbook module writes one sheet as an xlsx or xlsb file.
#pragma once

#include "runtime/export/sheet_cell.h"

#include <memory>

// Of a column, in digits; longer texts go on below.
constexpr int kWidestText = 40;

// Numbers and their headings end before the arrow that filters the column.
constexpr int kRoomForArrow = 2;

constexpr char16_t kFirstWideLetter = 0x2e80; // of Chinese, Japanese and Korean

// Of Calibri, in tenths of a digit.
constexpr int widthOfLetter(char16_t letter) {
    constexpr uint8_t kFromBlank[] = {4,  6,  8,  10, 10, 14, 14, 4,  6,  6,  10, 10, 5,  6,  5,  8,  10, 10, 10,
                                      10, 10, 10, 10, 10, 10, 10, 5,  5,  10, 10, 10, 9,  18, 11, 11, 10, 12, 10,
                                      9,  12, 12, 5,  6,  10, 8,  17, 13, 13, 10, 13, 11, 9,  10, 13, 11, 18, 10,
                                      10, 9,  6,  8,  6,  10, 10, 6,  10, 10, 8,  10, 10, 6,  9,  10, 4,  5,  9,
                                      4,  16, 10, 10, 10, 10, 7,  8,  7,  10, 9,  14, 8,  9,  8,  6,  9,  6,  10};
    const size_t place = size_t(letter) - u' ';
    return place < std::size(kFromBlank) ? kFromBlank[place] : letter < kFirstWideLetter ? 11 : 20;
}

// Whether a format writes a word for each number, as "Yes";"Yes";"No" does.
bool showsWords(std::u16string_view format);

// What can stand on the tab of a sheet: at most 31 characters, without some signs.
std::u16string sheetNameOf(std::u16string_view title);

// Looks come first, then the cells row by row from left to right, and the widths at any time. A column may get another
// format at the end. Rows and columns count from 0.
class Workbook {
public:
    virtual ~Workbook() = default;

    virtual void keepHeadings() = 0; // the first row is bold, stays when the others scroll, and in xlsx filters them
    virtual void setTitle(std::u16string_view title) = 0;
    virtual void beginAtRight() = 0;                                    // with the first column
    virtual void setFormat(int column, std::u16string_view format) = 0; // of its plain numbers
    virtual void setWidth(int column, int characters) = 0;
    virtual void addText(int row, int column, std::u16string_view text) = 0;
    virtual void addNumber(int row, int column, const ShrCellNumber& number) = 0;
    virtual void beginTotals() = 0; // the next row is the last one, and bold
    // The sum of the column, in that row.
    virtual void addSum(int row, int column, double number) = 0;
    // Without it, or when it fails, an older file stays as it was.
    virtual bool save() = 0;
};

// Null when the file cannot be made.
std::unique_ptr<Workbook> makeXlsx(std::u16string_view file);
std::unique_ptr<Workbook> makeXlsb(std::u16string_view file);
