// Files as rows of named values, whatever their format. Nothing here knows the columns that the values go to.
#pragma once

#include "rf/output/import/named/file_ways.h"
#include "runtime/region.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <exception>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

struct RFNamedValue {
    enum class Kind : uint8_t {
        missing, // the row has none of this name
        empty,   // nothing, or an empty text: the format does not say
        null,
        nullOrWord, // "NULL", or another word that programs write for no value: it may be a text
        text,
        moment,  // a number in the text, which counts from 1970 where a date is wanted
        json,    // a list or a group of values, as the text that a column of JSON keeps
        several, // a list or a group of values, which fits no item
    };
    Kind kind = Kind::missing;
    std::u16string_view text = {}; // valid until the next row
};

// Why a file cannot be read on.
struct RFUnreadableFile : std::exception {
    RFUnreadableFile(int result, std::u16string reason) : result(result), reason(std::move(reason)) {}
    int result; // of include/rowframe/files.h
    std::u16string reason;
};

struct RFFieldNames {
    std::vector<std::u16string> names;       // of the fields; as many as there are values when only places count
    std::vector<std::u16string> leftOut;     // other fields, and groups of them
    std::vector<std::u16string> daysLeftOut; // of these, the fields with days
    // By column that nothing else fills: fields with its name that may belong to something else than the row.
    struct Foreign {
        std::vector<std::u16string> fields;
        bool isOnce; // in a row, with a name of its own, so that a select can ask for it
    };
    std::map<int, Foreign> foreign;
    std::map<int, std::vector<std::u16string>> inTurn; // fields that fill one column, of which a row has one
};

class RFNamedRows : public RFFieldNames {
public:
    virtual ~RFNamedRows() = default;

    std::u16string remark;     // about the file, for the user
    std::u16string doubt;      // the same, where something else may be meant
    std::u16string doubtAtEnd; // the same, known behind the last row
    std::u16string hint;       // why its names may look strange
    std::u16string preamble;   // the lines above its names
    std::u16string part;       // what some of its rows are called, such as a day, and no field has
    bool hasNames = true;
    bool hasPlainNumbers = true; // with a point, whatever the region
    bool isEmptyList = false;    // the document says itself that there are no rows
    bool isBelowBlank = false;   // the row: a line without values stands above it
    char16_t separator = 0;      // between the fields of a text
    RFFileWays ways;             // of days that it has anywhere, also in what no row takes
    // Moments are counted in milliseconds, and as if local times were UTC, as libraries for tables do it.
    bool hasMomentsOfTables = false;

    // What the report knows of the names in a file.
    static constexpr int kNoColumn = -1;
    struct Columns {
        std::function<std::vector<int>(std::span<const std::u16string> names)> find; // below 0: none, or several
        std::function<bool(int column)> isKey;                                       // of the rows, and the only one
        std::function<bool(int column)> isNumber, isAmount;                          // which has fractions
        std::function<bool(int column)> holdsJson;
        std::function<bool(int column)> isNamed;                                         // by the select
        std::function<std::u16string(int column, const std::u16string& field)> selectAs; // which gives it that name
        std::u16string table;                                                            // of the database
    };
    // Called before the first row. Where no column has the names at the beginning of the file, later ones count.
    virtual void findNames(const Columns&) {}

    // Each row in turn, until the taker has enough.
    using Taker = std::function<bool()>;
    virtual void read(const Taker& take) {
        while (next() && take())
            ;
    }
    std::vector<RFNamedValue> values;                 // of the row, in the order of the names; it may end before them
    std::u16string_view trimmed(size_t field) const { // without blanks around it
        return field < values.size() ? ShrTrim(values[field].text) : std::u16string_view();
    }

    struct Place {
        std::u16string_view unit;
        int64_t number;
    };
    virtual Place at() const = 0; // "line", 3
    std::u16string place() const { return std::u16string(at().unit) + u' ' + ShrIntegerText(at().number); }

protected:
    virtual bool next() { return false; } // at the end
};

// By the setting: the user has decided how bytes become letters.
inline bool rfIsCodePageChosen() {
    return ShrProfileGetInt(u"Row Frame", u"CodePage") != 0;
}

struct RFNamedRequest {
    std::u16string file;
    bool hasNames = true; // else only places count
    ShrRegion region = {};
};
// They throw an RFUnreadableFile.
std::unique_ptr<RFNamedRows> rfOpenCsvRows(const RFNamedRequest& request);
std::unique_ptr<RFNamedRows> rfOpenTabbedRows(const RFNamedRequest& request);
std::unique_ptr<RFNamedRows> rfOpenDbaseRows(const RFNamedRequest& request);
std::unique_ptr<RFNamedRows> rfOpenXmlRows(const RFNamedRequest& request);
std::unique_ptr<RFNamedRows> rfOpenJsonRows(const RFNamedRequest& request);
