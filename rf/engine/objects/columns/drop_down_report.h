// The report that a column drops down: a rowframe of its own, whose rows say what people see for each stored value.
#pragma once

#include "rf/engine/objects/columns/edit_styles.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/code_table.h"
#include "runtime/value/null_code.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

class CVTransaction;
class RFColumnGob;
struct RFDropDownSettings;
struct RFTableConnection;

class RFDropDownReport {
public:
    // Loaded on its first use. Null when the column has another style, or when the report that it names is missing,
    // does not compile, or would drop itself down.
    static RFDropDownReport* of(RFInstance& parent, const RFColumnGob& column);

    RFDropDownReport() = default;
    ~RFDropDownReport();
    void end();
    RFDropDownReport(const RFDropDownReport&) = delete;

    RFInstance& child() const { return *m_child; }

    // One row of the child, with its two values as plain texts; empty for null.
    struct Entry {
        std::u16string data, display;
        RFValue displayValue;
        bool isNull = false; // the data

        std::u16string code() const { return isNull ? std::u16string(kNullCode) : data; }
    };
    // All rows: a value is shown by its word, even where a filter keeps people from choosing it. The choices come
    // first.
    const std::vector<Entry>& entries();
    std::span<const Entry> choices() { return std::span(entries()).first(m_choiceCount); }
    bool isChoice(int entry) { return entry >= 0 && size_t(entry) < choices().size(); }
    // The first of equal ones; -1 for none.
    int findData(const RFValueView& value);
    int findData(std::u16string_view text);
    int findDisplay(std::u16string_view text);      // among the choices
    bool hasNamesakes(std::u16string_view display); // with other data
    bool showsData() const;                         // beside the words, so that people know it

    // Retrieves the rows of the list, once for each retrieve of the outermost report, which has the number `retrieve`.
    // Rows that a host has put there stay. False when they could not be read.
    bool fill(const RFTableConnection& parent, CVTransaction* open, uint64_t retrieve);
    bool isMissed() const { return m_isMissed; } // it could not be read the last time

private:
    bool hasChild() const { return m_known.get() != nullptr; }
    void follow(RFInstance& parent, const RFColumnEdit&);
    void load(RFInstance& parent, std::u16string name);

    RFInstance* m_child = nullptr; // ours, but hosts can get at it and end it
    RFInstanceRef m_known;
    std::u16string m_name, m_displayColumn, m_dataColumn;
    std::vector<std::u16string> m_searchedLibraries;
    bool m_offersHiddenRows = false; // which are only hidden while somebody types

    std::vector<Entry> m_entries;
    size_t m_choiceCount = 0;
    RFCodeIndex m_byData{ShrWithoutPadding}, m_byDisplay{ShrTrim};
    RFValueType m_dataType = RFValueType::none;
    std::optional<std::pair<uint32_t, int>> m_readAt; // the child's count of changes and of hidden rows
    // Of the last fill: the number of the retrieve, and the life of the rows.
    uint64_t m_retrieve = 0, m_life = 0;
    bool m_isMissed = false;
};

// Fills the drop-down reports with `autoretrieve`, also those of reports that share the parent's rows. They use the
// parent's connection, or `open` when there is one already. Lists that have rows are read again only after
// rfDropDownsGetOld. False when one could not be read: the user has been told. Throws when the parent ended.
bool rfDropDownAutoRetrieve(RFInstance& parent, CVTransaction* open = nullptr);
// To be asked before something is printed or written for people to read. It tries lists again that could not be read.
// False: the output would have codes in the place of words.
bool rfDropDownsAreRead(RFInstance& parent);
// To be called before a report is retrieved: its lists, and those of its nested reports, are to be as fresh as its
// rows.
void rfDropDownsGetOld(RFInstance& parent);
// To be called after a single row was read again. When it has a value that a list does not know, the lists are read
// again, too.
void rfDropDownsFollowRow(RFInstance& parent, int row);
// The report that this one drops down from, or null.
RFInstance* rfDropDownOwner(const RFInstance& child);
// The report that the host has opened, for a nested report or a drop-down list in it.
RFInstance& rfReportOfHost(RFInstance&);
// Whether this report, or one that it drops down from, was loaded by that name.
bool rfDropDownMatchName(const RFInstance&, std::u16string_view name);
// The report that this one drops down from shows other words now.
void rfDropDownChanged(const RFInstance& child);
