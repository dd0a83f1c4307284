// A report over a test database, and a host that writes down what it is told.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "tests/support/test_database.h"

#include <map>
#include <string>
#include <vector>

class ReportHost {
public:
    explicit ReportHost(RFInstance& instance);

    // Events in order: "preview 3 4 UPDATE ..." and the like.
    std::vector<std::string> heard;
    std::map<RFEventCode, int> answers;
    // Runs during an event, for hosts that do something themselves.
    std::map<RFEventCode, std::function<void(RFInstance&)>> actions;

private:
    void take(RFInstance& instance, RFEventCode code);
};

class ReportTest : public DatabaseTest {
protected:
    ~ReportTest() override { rfSetMessageHandler(nullptr); }

    // The text between "table(" and its end. The report logs in itself unless it gets a transaction.
    void compile(std::u16string_view table, std::u16string_view settings = {});

    RFRowframe& report() { return *instance->report; }
    RFColumnTable& table() { return *instance->columns; }
    // The rows of a buffer: "1|a*|null\n". A star stands behind items that were changed.
    std::string rows(RFBufferKind buffer = RFBufferKind::primary);
    // What a user types into an item. Rows count from 0.
    void change(int row, int column, std::u16string_view text);

    std::unique_ptr<RFInstance> instance;
    std::unique_ptr<ReportHost> host;
    std::vector<std::string> messages; // shown to the user
};
