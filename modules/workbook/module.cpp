// The entry points. Each thread has one workbook at a time; after any failure it has none, and "Save" says so.
#include "modules/workbook/workbook.h"
#include "runtime/export/job.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int kRows = 1048576, kColumns = 16384, kWidest = 255;

thread_local std::unique_ptr<Workbook> theWorkbook;
thread_local int nextFraction = 0;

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
        if (const std::optional<ShrCellNumber> number = ShrCellNumberOf(value))
            book.addNumber(y, x, *number);
        else
            book.addText(y, x, ShrValueText(value));
    });
}

RFDateTime timeOf(int hour, int minute, int second) {
    return RFDateTime::time(hour, minute, second, std::exchange(nextFraction, 0));
}

} // namespace

#pragma GCC visibility push(default)
extern "C" {

uint8_t TestEnviormentInfo() {
    return 1;
}

// Form 0 is xlsx, 1 xlsb.
void CreateWorkBook(const char16_t* file, int form) {
    theWorkbook.reset();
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

void SetStringValue(int row, int column, const char16_t* text) {
    if (text)
        atCell(row, column, [&](Workbook& book, int y, int x) { book.addText(y, x, text); });
}

void SetNumValue(int row, int column, double number) {
    setValue(row, column, RFValueView::ofNumber(number));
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

// 1, or -1.
int Save() {
    const std::unique_ptr<Workbook> book = std::move(theWorkbook);
    try {
        return book && book->save() ? 1 : -1;
    } catch (...) {
        return -1;
    }
}

void DestoryWorkBook() {
    theWorkbook.reset();
}
}
#pragma GCC visibility pop
