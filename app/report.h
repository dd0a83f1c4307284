// A report as the program uses it: the exported functions with texts in UTF-8 and errors as exceptions.
#pragma once

#include "app/login.h"
#include "app/options.h"

#include <rowframe.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// A report file brings its rows along.
bool isReportFile(const std::string& file);

struct Definition {
    std::string name; // of its file
    std::string text; // none in a report file
};

// What rfDescribe answers, marks of failure included.
std::string answerTo(RFWindow window, const std::string& request);
int64_t changeCountOf(RFWindow window); // rows that are not saved

class Report {
public:
    // Only a report that is opened for a window can be shown in one.
    enum class Seen { never, inWindow };
    explicit Report(const Definition& definition, Seen seen = Seen::never);
    Report(RFInstance* made, const std::string& name, Seen seen = Seen::never);

    RFInstance* instance() const { return m_instance.get(); }
    RFWindow window() const { return m_window; }
    int rowCount() const { return rfRowCount(m_window, RF_PRIMARY); }

    bool isComposite() const; // it has no select, but its nested reports come with a retrieve
    bool hasNestedReports() const;
    bool hasSelect() const;                          // or a procedure
    bool hasService() const;                         // on the web, in the place of a database
    void requireRows(const std::string& what) const; // a composite has none that could be written
    // A report goes on without a nested one, or a letter's text, that failed. The program does not.
    void requireWhole() const;
    void requireFields() const; // that all of them compile, and the groups and charts

    // The database: a SQLite file, or an ODBC connection string.
    void connect(const Login& login);
    // Called before the retrieve of who only adds rows: it asks for none of those that are there, or for a few where
    // they tell what the columns are.
    void wantColumnsAlone(bool areDeclared);
    // May ask for arguments when none are given.
    void retrieve(const std::vector<std::string>& arguments, bool mayAsk);
    int64_t changeCount() const { return changeCountOf(m_window); }
    // Called before the retrieve: its rows then go into the file as they come, and the report keeps none. False when
    // they cannot: it may sort them, for example.
    bool passRowsTo(const Output& output, bool hasHeadings);
    // The same for rows that go elsewhere. The function gets each portion as a report of its own; false ends it all.
    using TakeRows = std::function<bool(RFWindow rows)>;
    bool passRowsOn(TakeRows take);
    // The hint is for whoever saves a row that is there already. Gives why rows were left out, where others are saved.
    std::string update(const std::string& hint = {});
    // Those that came with a report file, which takes note of it. Gives what kept some from being saved.
    std::string saveChangesOf(const std::string& file, const std::string& kept = {});

    // Questions and changes
    std::string describe(const std::string& request) const;
    std::string answerTo(const std::string& request) const { return ::answerTo(m_window, request); }
    void modify(const std::string& request);
    bool filter(const std::string& condition); // whether it hides rows
    void sort(const std::string& keys);

    // Output
    std::string hiddenColumns() const;
    std::string namedDefinitions() const; // of the reports that it names, nested or as lists
    std::string definition() const;       // with the rows that come from no database
    void saveAs(const std::string& file, int type, std::optional<int> encoding = {}) const;
    int savePictures(const std::string& file) const; // gives the number of pages

private:
    std::string updateSettled(const std::string& file, const std::string& kept);
    struct Argument {
        std::string name, type;
    };
    std::vector<Argument> declaredArguments() const;
    void requirePageRange() const;

    std::unique_ptr<RFInstance, decltype(&rfFree)> m_instance{nullptr, rfFree};
    RFWindow m_window = 0;
    std::string m_fileOfRows; // that they are passed to
    std::unique_ptr<TakeRows> m_takeRows;
};
