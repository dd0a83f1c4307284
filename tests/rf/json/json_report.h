// A report with its JSON interface, in texts of UTF-8.
#pragma once

#include "include/rowframe/engine.h"
#include "tests/rf/host/hosted_report.h"

// "id long, name char(8)" becomes a table that can be updated, with an object for each column.
inline std::u16string definitionOf(std::string_view columns, const std::string& rest = "", int processing = 0) {
    // Cuts one column off the front in each pass. A bar after the type hands the remaining text to
    // the column's object, so "home long|ddrf.name=towns" gives type=long in the table and
    // ddrf.name=towns in the object.
    std::string table, objects;
    for (int id = 1; !columns.empty(); ++id) {
        // Columns are parted by a comma with a blank after it, so neither a type nor the text
        // behind a bar may contain that pair. The last column has no comma, hence the limit on
        // what is removed.
        const std::string_view column = columns.substr(0, columns.find(", "));
        columns.remove_prefix(std::min(columns.size(), column.size() + 2));
        // For "name char(8)" the blank is at 4 and the bar counts as 12, the length, so the type
        // is the 7 letters from 5 on.
        const size_t blank = column.find(' '), bar = std::min(column.find('|'), column.size());
        const std::string name(column.substr(0, blank)), type(column.substr(blank + 1, bar - blank - 1));
        table += "column=(type=" + type + " update=yes updatewhereclause=yes " + (id == 1 ? "key=yes " : "") +
                 "name=" + name + " dbname=\"" + name + "\") ";
        objects += "column(band=detail id=" + std::to_string(id) + " name=" + name +
                   " x=\"0\" y=\"0\" width=\"90\" height=\"70\" tabsequence=10 " +
                   std::string(column.substr(std::min(bar + 1, column.size()))) + ") ";
    }
    // Tests search this text for the select, the update clause and the start of a column object in
    // order to replace them, so its spelling matters to them.
    return ShrFromUtf8("release 25; rowframe(processing=" + std::to_string(processing) + ") detail(height=80) table(" +
                       table + "retrieve=\"select * from t order by 1\" update=\"t\" updatewhere=1) " + objects + rest);
}

class JsonReport : public HostedReport {
public:
    explicit JsonReport(std::string_view columns, const std::string& rest = "", uint32_t style = RF_DATA_STORE)
        : JsonReport(definitionOf(columns, rest), style) {}
    explicit JsonReport(const std::u16string& definition, uint32_t style = RF_DATA_STORE)
        : HostedReport(definition, style) {}
    ~JsonReport() { slots.DeleteThis(json); }

    // Needs the instance of the base class, which is constructed first, and must stay before
    // slots, which reads it.
    IRowframeEx* const json = static_cast<IRowframeEx*>(CreateRowframeInterface(instance, RF_EXTENDED_INTERFACE));
    const IRowframeExSlots& slots = *json->slots;

    // A null text comes back as "(null)", so that a report which has ended can be told from one
    // that exports an empty text.
    template <typename Slot, typename... Arguments>
    std::string exported(Slot IRowframeExSlots::*slot, Arguments... arguments) const {
        const char16_t* text = (slots.*slot)(json, arguments...);
        return text ? ShrToUtf8(text) : "(null)";
    }
    std::string plain(int16_t buffer = RF_PRIMARY) const { return exported(&IRowframeExSlots::ExportJson10, buffer); }
    std::string whole() const { return exported(&IRowframeExSlots::ExportJson12, 1, 1, 1, 1, 1); }
    // What follows the meta columns.
    std::string body() const {
        const std::string all = whole();
        // The first "}]" closes the meta columns. The comma behind it is skipped if there is one,
        // and the two closing braces are dropped: {"a":{"m":[{}],"x":1}} gives "x":1.
        const size_t start = all.find("}]") + 2;
        return all.substr(start + (all[start] == ','), all.size() - 2 - start - (all[start] == ','));
    }

    // For slots that take the error text next.
    template <typename Slot, typename... Arguments>
    int imported(Slot IRowframeExSlots::*slot, const std::string& text, Arguments... arguments) {
        // A marker that stays in errors if the slot never writes its error text; a null written by
        // the slot becomes an empty text.
        const char16_t* told = u"(untouched)";
        const int result = (slots.*slot)(json, ShrFromUtf8(text).c_str(), &told, arguments...);
        errors = told ? ShrToUtf8(told) : "";
        return result;
    }
    int byPosition(const std::string& text) { return imported(&IRowframeExSlots::ImportJson13, text); }
    int byName(const std::string& text) { return imported(&IRowframeExSlots::ImportJsonChecked7, text); }

    std::string errors; // of the last import
};

// The body stands bare between the braces, so it must be a list of members such as "rows":[]. The
// method goes in unquoted, as a number.
inline std::string dataObject(const std::string& body, const std::string& method = "0") {
    return R"({"identity":"70c86603-983b-4bd9-adbc-259436e43cbd","version":1,"platform":"Corvane","mapping-method":)" +
           method + R"(,"dataobject":{)" + body + "}}";
}

inline std::string modelStore(const std::string& body, const std::string& method = "0") {
    return R"({"identity":"6476d6ed-1e62-4441-a5bb-9a6ac62d0256","version":1.0,"mapping-method":)" + method +
           R"(,"modelstore":{)" + body + "}}";
}
