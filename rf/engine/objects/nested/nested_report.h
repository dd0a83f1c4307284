// Reports inside reports. A nested report object has one child; each row of the parent owns the rows that the child has
// for it, with their totals, folds and pages. An RFNestedReport lets the child show those of one row.
//
//     if (const RFNestedReport nested(object, row); nested)
//         walk(nested.child());
#pragma once

#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/rows/changes/copy_names.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <functional>

// The room that a parent gives its child, in pixels.
struct RFNestedFrame {
    enum class Kind { box, whole, pages }; // as much as fits; all in one piece; over the pages of the parent
    Kind kind = Kind::whole;
    int32_t height = 0; // of the box, or of the parent's pages
    int32_t offset = 0; // how far down the first of those pages the object begins

    bool operator==(const RFNestedFrame&) const = default;
};

// What the layout found for the child in one row of its parent.
struct RFNestedPlace {
    uint64_t generation = 0; // RFNesting::generation
    RFNestedFrame frame;
    bool isOutdated = false; // the child must be laid out anew in the same frame
    bool skipsPage = false;  // it leaves the rest of its first page empty
    int32_t height = 0;      // the room that the child takes in the parent's layout

    // Where it begins, in pixels of the parent's rows, and how far it was pushed to the right for that: onto the next
    // of the sheets that lie side by side.
    struct Across {
        int32_t left = 0, shift = 0;
    };
    Across across;
    int32_t contentWidth = 0; // of the child, in its report units

    RFPages pages;
    std::vector<int32_t> bandHeights; // of those that size themselves
};

struct RFNestedRowEntry {
    RFNestedRowEntry();
    ~RFNestedRowEntry();

    bool isFilled = false;
    std::u16string failure; // why it has no rows, when that is not the database's answer
    RFNestedPlace place;

    // These change places with the child's own while it shows the entry.
    std::shared_ptr<RFShownRows> rows;
    RFKnownRows known;
    std::unique_ptr<RFTotals> totals;
    std::vector<std::vector<RFValue>> arguments;
    RFTreeNodes tree;
    std::unique_ptr<RFDerivation::Parked> derived; // of a crosstab
    int currentRow = -1;
    RFAnnouncedItem announced;
    uint64_t groupedIn = 0; // RFNesting::generation
};

// Among the states of a child.
struct RFNestedInfo {
    RFReportGob* object = nullptr;
    std::shared_ptr<RFRowStore> storedRows; // those of its definition, which every row of the parent gets
    RFGoneCopies goneCopies = std::make_shared<std::vector<RFFormerCopy>>();
    std::u16string failure; // of a retrieve: no other is tried before the owner's next one, or a first login
    bool hadDatabase = false;
    bool keepsNewRows = false; // while the stored ones come beside them

    std::shared_ptr<RFNestedRowEntry> entry; // the row of the parent that the child shows now
    int parentRow = 0;
    int uses = 0;
    std::weak_ptr<RFNestedRowEntry> hostEntry; // it returns to this one after each use
    int hostRow = 0;
    bool isReleased = false; // by the host that had acquired it
};

// Among the states of the owner: the report that is nested in no other.
struct RFNesting {
    uint64_t generation = 1;              // grows when all children must be laid out again
    std::vector<std::u16string> messages; // that were shown since its last retrieve
    bool isRecursive = false;             // no more children are made
};

class RFNestedReport {
public:
    enum class Rows { retrieved, asTheyAre };

    // Loads the child and retrieves for the row, unless that was done before. The parent's rows and objects stay while
    // this lives. Throws when the host ends the parent.
    RFNestedReport(RFReportGob&, int row, Rows = Rows::retrieved, RFBufferKind = RFBufferKind::primary);
    RFNestedReport(const RFNestedReport&) = delete;

    // False when there is no such row or child, and while somebody else has the child for another row.
    explicit operator bool() const { return m_use && !m_use->child.hasEnded(); }
    RFInstance& child() const { return m_use->child; }
    RFNestedRowEntry& entry() const { return *m_entry; }
    // The child goes on showing this row to the host, until another is kept or rfNestedReleaseInstance.
    void keepForHost() const;

private:
    struct Use {
        explicit Use(RFInstance& child);
        ~Use();
        RFInstance& child;
    };

    const RFRowPass m_pass;
    std::shared_ptr<RFNestedRowEntry> m_entry;
    std::optional<Use> m_use;
};

// Remembers for which row of the parent a child shows its rows to the host, so that several can be kept at a time.
class RFNestedHostRow {
public:
    explicit RFNestedHostRow(const RFInstance& instance);
    // False when that row is gone. True for a report that is not nested.
    bool showAgain(RFInstance& instance) const;

private:
    std::optional<std::weak_ptr<RFNestedRowEntry>> m_entry;
    int m_row = 0;
};

// The parent's row whose child is shown with a row. In a header or footer a child without arguments and criteria is the
// same on every page.
int rfNestedRowFor(const RFReportGob&, int row);
// Null when the child has not been asked for the row yet.
RFNestedRowEntry* rfNestedFindRowEntry(const RFReportGob&, int row, RFBufferKind = RFBufferKind::primary);
// Fills the entry that the child shows.
void rfNestedCopyRows(RFInstance& child, RFRowStore& stored);
void rfNestedReleaseInstance(RFInstance& child);
// What a host may work on: the child of a composite report, which gets its one row for that. Nothing is retrieved.
RFInstance* rfCompositeChild(RFReportGob&);

// The family (family.cpp)
RFInstance* rfNestedParent(const RFInstance&); // null for a report that is not nested
RFInstance& rfNestedOwner(const RFInstance&);  // the outermost; itself when it is not nested
// Whose transaction or login serves a report: a nested one goes the way of its parent, unless a host gave it its own.
RFRowframe& rfConnectedReport(RFRowframe&);
// The nearest report, from this one outwards, whose host settings have the callback; else the owner.
template <typename Settings, typename Callback>
const RFInstance& rfCallbackHolder(const RFInstance& instance, Callback Settings::*callback) {
    const Settings* own = instance.states.find<Settings>();
    const RFInstance* parent = own && own->*callback ? nullptr : rfNestedParent(instance);
    return parent ? rfCallbackHolder(*parent, callback) : instance;
}
// Calls for each nested report that is loaded, however deep.
void rfForEachNestedChild(const RFInstance& parent, const std::function<void(RFInstance&)>& visit);
// Nested reports that a host gave this transaction go back to that of their parent.
void rfResetNestedTransactions(const RFInstance& parent, const void* transaction);
// Null, and the user has been told, when the nested report is missing, unfit, or would stand inside itself.
std::unique_ptr<RFInstance> rfNestedCreateChildInstance(RFReportGob&);
// The owner shows the message, once. Throws when it ends meanwhile.
void rfShowNestedMessage(const RFInstance& member, const std::u16string& text, std::u16string_view reason = {});
// Rows or definition of any report changed: when it is a child in a host's hands, its owner must be laid out again.
void rfNestedChildChanged(const RFInstance&);
