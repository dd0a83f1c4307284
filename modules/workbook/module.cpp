// The entry points. Each thread has one workbook at a time; after any failure it has none, and "Save" says so.
#include "modules/workbook/workbook.h"
#include "platform/file_error.h"
#include "runtime/export/job.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

namespace {

constexpr int kRows = 1048576, kColumns = 16384, kWidest = 255;

// What a column has to show.
struct Column {
    std::u16string format;                          // of plain numbers, which may get it last
    std::optional<std::pair<double, double>> range; // of these
    size_t widest = 0;                              // of all that does not need it, in characters

    void show(size_t characters) { widest = std::max(widest, characters); }
    void showPlain(double number);
    size_t width() const;
};

thread_local std::unique_ptr<Workbook> theWorkbook;
thread_local std::optional<CVFileErrors> theErrors; // of the last one
thread_local std::map<int, Column> theColumns;
thread_local int nextFraction = 0;

// Of the longest line, in digits.
size_t widthOf(std::u16string_view text) {
    int widest = 0, line = 0;
    for (const char16_t c : text) {
        line = c == u'\n' ? 0 : line + widthOfLetter(c);
        widest = std::max(widest, line);
    }
    return size_t(widest + 9) / 10;
}

size_t widthOf(double number, std::u16string_view format) {
    constexpr std::u16string_view kDigits = u"0#";
    const size_t digits = ShrIntegerText(int64_t(std::clamp(number, -1e15, 1e15))).size();
    if (format == u"General") // cuts decimals to the room
        return digits + 3;
    std::u16string shown(format.substr(0, format.find(u';'))); // what positive numbers look like
    if (showsWords(format))
        return shown.size();
    std::erase_if(shown, [](char16_t c) { return c == u'"' || c == u'\\'; });
    const size_t begin = shown.find_first_of(kDigits),
                 point = std::min(shown.find(u'.', begin), shown.find_last_of(kDigits) + 1);
    return begin + digits + (shown.find(u',', begin) < point ? digits / 3 : 0) + shown.size() - point;
}

void Column::showPlain(double number) {
    if (format.empty())
        return show(ShrValueText(RFValueView::ofNumber(number)).size());
    if (!range)
        range.emplace(number, number);
    range = {std::min(range->first, number), std::max(range->second, number)};
}

size_t Column::width() const {
    const size_t ofNumbers = range ? std::max(widthOf(range->first, format), widthOf(range->second, format)) : 0;
    return std::max(widest, ofNumbers + (range ? kRoomForArrow : 0));
}

void atCell(int row, int column, auto work) noexcept {
    try {
        if (row < 1 || row > kRows || column < 1 || column > kColumns)
            theWorkbook.reset();
        if (theWorkbook)
            work(*theWorkbook, row - 1, column - 1);
    } catch (...) {
        theWorkbook.reset();
    }
}

void setValue(int row, int column, const RFValueView& value) {
    atCell(row, column, [&](Workbook& book, int y, int x) {
        Column& column = theColumns[x];
        if (const std::optional<ShrCellNumber> number = ShrCellNumberOf(value)) {
            if (number->format == ShrCellFormat::general)
                column.showPlain(number->value);
            else
                column.show(kShrCellFormats[size_t(number->format)].size());
            book.addNumber(y, x, *number);
        } else {
            column.show(ShrValueText(value).size());
            book.addText(y, x, ShrValueText(value));
        }
    });
}

RFDateTime timeOf(int hour, int minute, int second) {
    return RFDateTime::time(hour, minute, second, std::exchange(nextFraction, 0));
}

} // namespace

std::u16string sheetNameOf(std::u16string_view title) {
    constexpr size_t kLongest = 31;
    std::u16string name;
    for (const char16_t c : title) {
        const bool isBlank = c <= u' ' || std::u16string_view(u"[]:*?/\\").find(c) != title.npos;
        if (!isBlank || !name.ends_with(u' '))
            name += isBlank ? u' ' : c;
    }
    name = ShrTrim(name.substr(0, kLongest));
    while (!name.empty() && (name.back() == u'\'' || (name.back() & 0xFC00) == 0xD800)) // half a character
        name.pop_back();
    while (name.starts_with(u'\''))
        name.erase(0, 1);
    return name.empty() || ShrEqualsIgnoringCase(name, u"History") ? u"Sheet1" : name;
}

bool showsWords(std::u16string_view format) {
    return format != u"General" && format.substr(0, format.find(u';')).find_first_of(u"0#") == format.npos;
}

#pragma GCC visibility push(default)
extern "C" {

uint8_t TestEnviormentInfo() {
    return 1;
}

// Form 0 is xlsx, 1 xlsb.
void CreateWorkBook(const char16_t* file, int form) {
    theWorkbook.reset();
    theColumns.clear();
    theErrors.emplace();
    try {
        if (file)
            theWorkbook = form == 1 ? makeXlsb(file) : makeXlsx(file);
    } catch (...) {
        // "Save" will fail.
    }
}

void SetColumnAttributes(int column, int width) {
    atCell(1, column, [&](Workbook& book, int, int x) { book.setWidth(x, std::clamp(width, 1, kWidest)); });
}

// Before the first cell, and once more behind the last one if that decides.
void SetColumnFormat(int column, const char16_t* format) {
    atCell(1, column, [&](Workbook& book, int, int x) {
        theColumns[x].format = format;
        book.setFormat(x, format);
    });
}

void KeepHeadings() {
    atCell(1, 1, [](Workbook& book, int, int) { book.keepHeadings(); });
}

void SetTitle(const char16_t* title) {
    atCell(1, 1, [&](Workbook& book, int, int) { book.setTitle(title); });
}

void BeginAtRight() {
    atCell(1, 1, [](Workbook& book, int, int) { book.beginAtRight(); });
}

void SetStringValue(int row, int column, const char16_t* text) {
    if (text)
        atCell(row, column, [&](Workbook& book, int y, int x) {
            theColumns[x].show(widthOf(text) + (y == 0 ? kRoomForArrow : 0));
            book.addText(y, x, text);
        });
}

void SetNumValue(int row, int column, double number) {
    setValue(row, column, RFValueView::ofNumber(number));
}

// The next row has totals.
void BeginTotals() {
    atCell(1, 1, [](Workbook& book, int, int) { book.beginTotals(); });
}

// What is left when people filter the rows is added up anew.
void SetSumValue(int row, int column, double number) {
    atCell(row, column, [&](Workbook& book, int y, int x) {
        theColumns[x].showPlain(number);
        book.addSum(y, x, number);
    });
}

// For the time that is set next.
void SetNextFraction(int microseconds) {
    nextFraction = microseconds;
}

void SetDateValue(int row, int column, int year, int month, int day) {
    setValue(row, column, RFValueView::ofDateTime(RFDateTime::date(year, month, day), RFValueType::date));
}

void SetTimeValue(int row, int column, int hour, int minute, int second) {
    setValue(row, column, RFValueView::ofDateTime(timeOf(hour, minute, second), RFValueType::time));
}

void SetDateTimeValue(int row, int column, int year, int month, int day, int hour, int minute, int second) {
    setValue(row, column,
             RFValueView::ofDateTime(RFDateTime::date(year, month, day).withTimeOf(timeOf(hour, minute, second))));
}

// 1, or -1. Columns are as wide as what stands in them.
int Save() {
    constexpr size_t kMargin = 2;
    const std::unique_ptr<Workbook> book = std::move(theWorkbook);
    try {
        for (const auto& [x, column] : book ? theColumns : std::map<int, Column>())
            if (const size_t width = column.width(); width > 0)
                book->setWidth(x, int(std::min<size_t>(width, kWidestText) + kMargin));
        return book && book->save() ? 1 : -1;
    } catch (...) {
        return -1;
    }
}

void DestoryWorkBook() {
    theWorkbook.reset();
}

// Why the last workbook could not be written, in UTF-8; empty when the system did not say. Valid until the next one.
const char* TakeReason() {
    return theErrors ? theErrors->first().c_str() : "";
}
}
#pragma GCC visibility pop
