// A report with rows, and a folder for its files.
#pragma once

#include "include/rowframe/files.h"
#include "platform/files.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/settings.h"
#include "tests/rf/host/hosted_report.h"

#include <filesystem>

class Folder {
public:
    Folder() {
        std::string pattern = std::filesystem::temp_directory_path() / "rowframe-files-XXXXXX";
        path = mkdtemp(pattern.data());
    }
    ~Folder() { std::filesystem::remove_all(path); }

    std::u16string operator/(std::string_view name) const { return ShrFromUtf8(path + "/" + std::string(name)); }
    std::string read(std::string_view name) const { return cvReadFile(*this / name).value_or("no file"); }
    std::u16string write(std::string_view name, std::string_view bytes) const {
        EXPECT_TRUE(cvReplaceFile(*this / name, std::as_bytes(std::span(bytes))));
        return *this / name;
    }
    int fileCount() const { return int(std::distance(std::filesystem::directory_iterator(path), {})); }
    // Other programs read the files; they print what is wrong.
    bool passes(const std::string& judge) const {
        const std::string script = std::string(std::getenv("ROWFRAME_SOURCES")) + "/tests/rf/files/judges.py";
        return std::system(("/usr/bin/python3 '" + script + "' " + judge + " '" + path + "'").c_str()) == 0;
    }

    std::string path;
};

class SavedReport : public HostedReport {
public:
    using HostedReport::HostedReport;

    // Plain texts of values; a null pointer is null.
    void add(std::initializer_list<const char16_t*> texts) {
        RFColumnTable& table = *instance->columns;
        const int row = table.primary.rowCount();
        int column = 0;
        for (const char16_t* text : texts) {
            const RFValueType type = table.columns[size_t(++column)].type;
            table.primary.PutItem(row, column, text ? RFValue::parse(text, type).value() : RFValue(RFValueView(type)));
        }
        rfInstanceRowsChanged(*instance, {RFRowsChange::inserted});
    }

    // "1|a\n2|null\n"
    std::string values() const {
        const RFColumnTable& table = *instance->columns;
        std::string all;
        for (int row = 0; row < table.primary.rowCount(); ++row)
            for (int column = 1; column < table.count(); ++column) {
                const RFValueView value = table.primary.item(row, column);
                all +=
                    (value.isNull() ? "null" : ShrToUtf8(value.asText())) + (column + 1 < table.count() ? "|" : "\n");
            }
        return all;
    }

    int save(const std::u16string& file, int type, int encoding = RF_UTF8) const {
        return rfSaveAs(window, file.c_str(), type, encoding);
    }
    int import(std::u16string text, int flags, RFImportRequest request = {}) const {
        request.text = text.data();
        request.flags = int16_t(flags);
        return int(send(RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&request)));
    }
};

// From "long id, char(5) name": further attributes may follow a name.
inline std::u16string tableOf(std::u16string_view columns) {
    std::u16string text = u"release 25; table(";
    while (!columns.empty()) {
        const std::u16string column(ShrTrim(columns.substr(0, columns.find(u", "))));
        const size_t gap = column.find(u' ');
        const std::u16string rest = column.substr(gap + 1);
        text += u"column=(type=" + column.substr(0, gap) + u" dbname=\"t." + rest.substr(0, rest.find(u' ')) +
                u"\" name=" + rest + u") ";
        columns.remove_prefix(columns.find(u", ") == columns.npos ? columns.size() : columns.find(u", ") + 2);
    }
    return text + u")";
}

inline const std::u16string kAwkwardColumns =
    tableOf(u"long id, char(20000) note, number amount, decimal(2) price, date day, time hour, datetime moment");

// judges.py holds the same table.
inline void addAwkwardRows(SavedReport& report) {
    std::u16string longText;
    for (int i = 0; i < 3000; ++i)
        longText += u"αβγ" + ShrIntegerText(i % 10) + u"-";
    report.add({u"1", u"plain", u"0.1", u"1234.5", u"2024-02-29", u"08:05:00", u"1999-12-31 23:59:58"});
    report.add({u"2", nullptr, nullptr, nullptr, nullptr, nullptr, nullptr});
    report.add(
        {u"-3", u"\"say\" it's; a,b \\", u"-1e+21", u"-0.05", u"1850-01-02", u"23:59:59.25", u"2024-01-31 10:20:30.5"});
    report.add({u"4", u"two\nlines\tand a tab", u"12345.125", u"0", nullptr, nullptr, nullptr});
    report.add({u"5", u"Ελλάδα", nullptr, nullptr, nullptr, nullptr, u"9999-12-31 23:59:59.999999"});
    report.add({u"6", u"=1+1", nullptr, nullptr, nullptr, nullptr, nullptr});
    report.add({u"7", longText.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr});
}

class Files : public testing::Test {
protected:
    const ShrSettingsOverride settings{u"[intl]\nsDecimal=.\nsThousand=,\niDate=0\n[Row Frame]\nCodePage=1253"};
    const Folder folder;
};
