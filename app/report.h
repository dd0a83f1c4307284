// A report as the program uses it: the exported functions with texts in UTF-8 and errors as exceptions.
#pragma once

#include <rowframe.h>

#include <string>
#include <vector>

class Report {
public:
    // Only a report that is made to be seen can be shown.
    explicit Report(const std::string& definitionFile, bool isSeen = false);
    ~Report();
    Report(const Report&) = delete;

    // A SQLite file, or an ODBC connection string.
    void connect(const std::string& target);
    void retrieve(const std::vector<std::string>& arguments);
    void update();

    void filter(const std::string& condition);
    void sort(const std::string& keys);
    void modify(const std::string& request);
    std::string describe(const std::string& request) const;

    int rowCount() const { return rfRowCount(m_window, RF_PRIMARY); }
    std::vector<std::string> columnNames() const;
    std::string item(int row, int column) const;
    bool isNumber(int column) const;

    void show(); // until the user closes the window
    // By the ending of the name. Gives what was written, for the user to read.
    std::string save(const std::string& file) const;

private:
    RFInstance* m_report = nullptr;
    RFWindow m_window = 0;
};
