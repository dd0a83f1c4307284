// What the model tells and asks whoever places its rows and objects.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

class RFDataGob;
class RFGob;
struct RFRowsEvent;

class RFLayout {
public:
    virtual ~RFLayout() = default;

    // Places all rows. A full layout also measures the bands that size themselves.
    virtual void placeRows(bool isFull) = 0;
    virtual void setViewSize(int32_t width, int32_t height) = 0;
    virtual void findContentWidth() = 0;

    virtual void rowsChanged(const RFRowsEvent&) = 0;
    // Whether a new value leaves its row as high as it was. False when that is not sure.
    virtual bool keepsHeight(int row) const = 0;
    // Whether no row but the one that the event names may have got another height.
    virtual bool keepsOtherHeights(const RFRowsEvent&) const = 0;
    // False as long as a window has not measured all of its rows: it measures them while nobody does anything.
    virtual bool isExact() const = 0;
    virtual void objectsChanged() = 0;     // they came, went, moved or changed their size
    virtual void forget(const RFGob&) = 0; // it is about to go

    // Of rows that stand side by side, the first one. Both count from 0.
    virtual int lineOf(int row) const = 0;
    virtual int sheetsAcross() const = 0; // of a report on paper
    // From left to right, without the hidden ones. Nothing for a report that is no grid.
    virtual std::optional<std::vector<const RFDataGob*>> shownGridColumns() const = 0;
    // Of all bands, with the object of the detail band that makes the column. None in a report that is no grid.
    virtual std::vector<RFGob*> objectsOfGridColumn(const RFGob& head) const = 0;
};
