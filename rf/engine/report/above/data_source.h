// What the model knows of the places that rows come from and go back to.
#pragma once

#include "runtime/database/waiting.h"

#include <climits>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

class RFRowframe;
class RFTable;
struct RFInstance;
struct RFRefusedRow;
struct RFRetrieveValue;
struct RFValueView;

// Brings rows into the primary buffer. One object lives for each retrieve; it stays as long as more rows can be had on
// demand.
class RFRetrieveBase {
public:
    static constexpr int kAllRows = INT_MAX;
    static constexpr int kServiceFailed = -17; // and has told the host: no other event follows

    virtual ~RFRetrieveBase() = default;

    // Asks for the rows and fetches the first ones. 1 when that went well, also if the host stopped the fetch; 0 when
    // it failed or was cancelled; otherwise the host's answer to the preview of the statement.
    virtual int Run(int rows) = 0;
    // False when the fetch failed. The rows that came stay.
    virtual bool FetchRows(int rows) = 0;
    virtual bool hasMoreRows() const = 0;
    // The rows that are still to come keep the database locked.
    virtual bool blocksUpdates() const { return false; }
    void cancel() { m_isCancelled = true; }
    // From any thread, while nobody fetches: the rows that are still to come hold nothing any more, such as locks.
    virtual void close() {}
    // By the host in an event, by the user, or by another thread.
    bool isCancelled() const { return m_isCancelled || ShrDbWaiting::isGivenUp(); }

    // Takes the report's present rows away. Who waits for new ones goes on seeing them, also when none come because the
    // source fails.
    std::function<void()> discardOldRows;

protected:
    // Once it is sure that the source answers. Hosts hear of it.
    void makeRoom() {
        if (discardOldRows)
            std::exchange(discardOldRows, nullptr)();
    }

private:
    bool m_isCancelled = false;
};

struct RFUpdateCounts {
    int inserted = 0;
    int updated = 0;
    int deleted = 0;

    int all() const { return inserted + updated + deleted; }
};

// Writes the changed rows back. One object lives for each update.
class RFUpdateBase {
public:
    virtual ~RFUpdateBase() = default;

    // Opens the connection. False, and the host has been told, when there is none.
    virtual bool Prepare() = 0;
    virtual bool Run() = 0;
    virtual const RFUpdateCounts& counts() const = 0;
    // Whether the source gave values back, such as the key of a new row.
    virtual bool hasChangedItems() const = 0;
    // Some rows may be saved and others not: a service keeps what it got before a failure, and a form leaves out the
    // rows that are refused. Only the update knows then which ones count as saved.
    virtual bool savesInParts() const { return false; }
    virtual bool hasRefusedRows() const { return false; } // while others are saved
    virtual void resetSavedRows() {}
    // The host may still take them back: they stay marked as changed.
    virtual void keepSavedRows() {}
    // The row that made it fail, when the user gives up what was changed there.
    virtual const RFRefusedRow* givenUp() const { return nullptr; }
};

// A kind of source. It gives null for a table that it does not serve.
struct RFDataSource {
    std::shared_ptr<RFRetrieveBase> (*makeRetrieve)(RFRowframe&, bool tellsEveryRow);
    std::unique_ptr<RFUpdateBase> (*makeUpdate)(RFRowframe&);
    std::u16string (*check)(const RFTable&) = nullptr; // after compiling: what is wrong, if anything
};

using RFKeyValues = std::function<RFValueView(int column)>; // of one row

// What is the same for every source: the events, the order of things, the results. See the members of RFRowframe.
struct RFDataAccess {
    int (*retrieve)(RFRowframe&, bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments);
    int (*retrieveMore)(RFRowframe&, bool all);
    int (*cancelRetrieve)(RFRowframe&);
    int (*update)(RFRowframe&, bool resetsStatus, bool acceptsText);
    int (*reselectRow)(RFRowframe&, int row);
    // Which rows the table does not have. None when nobody can tell. Also tells the keys of those that the select gives
    // now, and perhaps of others; none when only a retrieve can tell.
    std::vector<bool> (*findGoneRows)(RFRowframe&, const std::vector<RFKeyValues>&,
                                      const std::function<void(const RFKeyValues&)>& tellSelected);
    int (*setSelect)(RFRowframe&, std::u16string_view select);
    void (*retrieveChild)(RFInstance&); // a nested report, for the row of its parent that it shows
};
