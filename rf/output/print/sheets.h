// A report on paper: which sheets it takes, and what each of them shows. Printers, PDF files, pictures and the print
// preview all go by this, so that their pages are the same.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/report/instance.h"

#include <cstdint>
#include <functional>

// Sheets count from 0: down along the rows, and across for a report that is wider than the paper.
class RFSheets {
public:
    // Paints what `instance.view` says onto the device.
    using Painter = std::function<void(RFInstance& instance, CVDevice& device)>;

    explicit RFSheets(RFInstance& instance) : m_instance(instance) {}

    // Makes such a sheet the report's view, in the sheet's resolution. The rows are still to be laid out then.
    void use(const CVDeviceMetrics& sheet);
    // Call this after each layout, which tells how wide nested reports are.
    void fitNestedReports();

    int countDown() const;
    int countAcross() const;
    int percentThatFitsAcross();   // for use() with a sheet and margins that are larger by that
    void warnOfCutColumns() const; // where rows stand side by side and are wider than their column
    int32_t stripPerSheet() const; // how much of the strip of all rows a sheet shows, in all its newspaper columns
    int sheetOfRow(int row) const;
    // Whether page numbers begin anew with that sheet. It is for another reader then, and must not be on the back of
    // the one before it.
    bool startsCount(int down) const;

    void turnTo(int down, int across);
    void paint(CVDevice& device, const Painter& painter = {});

    // Whether anything reaches that far on the sheet that the view shows. The children of a composite end anywhere.
    bool isReached(int across) const;
    // Narrows the view to one newspaper column of the sheet, counted from 1, while it lives.
    class Column;
    int columnAt(int32_t x) const;

private:
    void makeRoomForRounding();
    int columnCount() const;
    int32_t columnWidth() const;
    int32_t usableWidth() const;
    int32_t leftOf(int across) const;

    RFInstance& m_instance;
};

class RFSheets::Column {
public:
    Column(const RFSheets& sheets, int number);
    ~Column();
    Column(const Column&) = delete;

    bool isUsed() const { return m_isUsed; } // the paper has room for it, and there are rows left

private:
    void show(int number, int32_t left, int32_t right, int32_t top);

    RFInstance& m_instance;
    const int32_t m_left, m_right, m_top; // of the whole sheet
    bool m_isUsed = true;
};
