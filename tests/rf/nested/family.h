// Reports that name each other, in a folder of their own and over one database; and what their pages say.
#pragma once

#include "include/rowframe/interfaces.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/log.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/test_database.h"

#include <gmock/gmock.h>

#include <filesystem>

struct PrintedText {
    std::string text;
    int page = 0, x = 0, y = 0; // pages count from 1; y is the base line
    bool isWhole = true;
};

struct Printout {
    std::vector<PrintedText> texts; // as they were painted
    std::vector<int> filled;        // the page of every rectangle that can be seen
    int pages = 0;

    std::vector<PrintedText> startingWith(const std::string& prefix) const;
    std::string words(const std::string& prefix = {}) const; // "a b | c", with a bar where a page ends
};
std::string withoutPages(std::string words); // without the bars
// On sheets of 400 pixels by this height.
Printout printOf(RFInstance& instance, int height = 1000);

// A field of 100 by 16 pixels.
std::string field(const std::string& band, const std::string& expression, int x = 0, int y = 0,
                  const std::string& more = {});
// A growing child, 300 by 16 pixels as designed.
std::string child(const std::string& band, const std::string& name, const std::string& more = {}, int y = 0);
std::string definitionOf(const std::string& statements, const std::string& settings = {});

// The table "t" has the numbers n from 1 to 60.
class Family : public testing::Test {
protected:
    explicit Family(TestDatabaseKind = TestDatabaseKind::sqlite);
    ~Family() override;

    void define(const std::string& name, const std::string& statements, const std::string& settings = {}) const;
    // With the folder as its library and a transaction; it has not retrieved yet.
    HostedReport& open(const std::string& statements, const std::string& settings = {}, uint32_t style = RF_DATA_STORE);
    int retrieve() const { return rfRetrieve(parent->window, nullptr, 0); }
    RFWindow acquire(const char16_t* name, int row, RFInstance** nested = nullptr) const;

    TestDatabase database;
    std::unique_ptr<CVTransaction> transaction;
    std::filesystem::path folder;
    std::unique_ptr<HostedReport> parent;
    static inline std::vector<std::string> errors, warnings; // that were logged

    ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();
    ICV_RF_ExternalFunctions* const functions = CreateExternalFunctions();
};

// The column n, for the numbers that meet a condition. With an argument, that is the number :p.
std::string numbers(const std::string& condition, bool hasArgument = false);
