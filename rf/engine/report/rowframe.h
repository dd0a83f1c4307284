// The report object: one compiled definition with everything that can be asked of it. What rooms above the model
// carry out is handed on to them in services.cpp.
#pragma once

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/definition/settings/report_settings.h"
#include "rf/engine/definition/settings/viewport3d.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/report/host/events.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class CVTransaction;
class RFComputeGob;
class RFReportGob;
struct RFRow;
struct RFRequiredItem;
struct RFRetrieveValue;
struct RFRowsEvent;
class RFGroup;
class RFTable;
class RFTree;
struct RFOutputSettings;
struct RFPrintRequest;
struct RFImportRequest;
struct RFSaveAsRequest;

class RFRowframe : public RFVisualObject {
public:
    explicit RFRowframe(RFInstance& instance);
    ~RFRowframe() override;

    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;
    int Accept(IRFVisitor&) override;

    // Requests about the report as a whole (report_requests.cpp): its own attributes, or those of a part that the path
    // names: "print.margin.left", "detail.color", "header[2].height", "trailer.1.height". Modify takes the "=" itself.
    RFOutcome Describe(RFDescribeContext&, std::u16string_view path) const override;
    RFOutcome Modify(RFModifyContext&, std::u16string_view path) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    RFInstance& instance;

    // Events: the host's answer, 0 when nobody asked for the event. Throws when the host destroyed
    // the rowframe.
    int32_t FireEvent(RFEventCode code, std::initializer_list<RFEventArgument> arguments = {});

    // Makes a compiled report ready for use, with a window or without: its rows are put in order,
    // the first item becomes current, and the host hears every event from now on. False when it is ready already.
    bool InitRuntime();
    bool isStarted() const { return m_isReady; }
    bool hasRestoredRows = false; // they came from a file before the start, and stay in the order that they had

    // The file that the host means by a name in the definition; the name itself when it knows no other. Throws as
    // FireEvent does.
    std::u16string ResolveResourceName(std::u16string_view name) const;

    // Parts of the definition
    std::vector<std::unique_ptr<RFBand>> headers; // by index; there is always one
    std::unique_ptr<RFBand> detail, summary, footer;
    std::unique_ptr<RFBand> background, foreground; // made when an object first stands there
    std::vector<std::unique_ptr<RFGroup>> groups;   // outermost first
    std::unique_ptr<RFTable> table;
    std::unique_ptr<RFTree> tree; // none: the groups are no tree
    RFViewport3D viewport3D;
    std::unique_ptr<RFOutputSettings> output;
    RFReportSettings settings;
    bool selectsByMouse() const; // what the settings and the presentation come to
    void settleSettings();       // replaces values that count as another one

    // Finding things (rowframe.cpp). Names are lower case; of two objects with one name the later is found.
    RFGob* FindObjectByName(std::u16string_view name) const;
    void IndexObjectName(RFGob& object);
    void forgetObjectName(const RFGob& object);
    std::u16string makeUniqueName(); // "obj_7", for an object or column without a name
    // Background, headers, detail, summary, footer, foreground, then the bands of the groups.
    void forEachBand(const std::function<void(RFBand&)>& visit) const;
    void forEachObject(const std::function<void(RFGob&)>& visit) const;
    // Every expression of the definition, those of the table's columns included.
    void forEachProperty(const RFPropertyVisitor& visit);

    // Layout: places all rows and gives their height in pixels. A full layout
    // also measures the bands that size themselves.
    int32_t Relayout(bool isFull);
    // In a grid the tab key goes from left to right, until other objects than columns get a place or the host gives
    // one.
    bool hasTabOrder = false;
    RFFlags<RFModifyEffect> dueArrangements; // of grid columns and labels (rfArrangeObjects)
    // The surface that shows the report: rows get what headers and footer leave.
    void SetViewSize(int32_t width, int32_t height);

    // Addressed like columns: the first has the number 1001. In the order of their statements.
    std::vector<RFComputeGob*> computedFields;
    std::vector<RFReportGob*> nestedReports; // in the order of their statements

    // Drawing again what changed (rf/engine/objects/dependencies.h)
    RFDependencies dependencies;

    // Printing. False when something was not printed: no printer, cancelled, failed.
    bool Print(const RFPrintRequest& request);
    bool PrintCancel();        // of the running job; false when there is none
    void UpdatePrintMetrics(); // the print preview follows the settings

    // Files of other programs; include/rowframe/files.h tells the requests and the results.
    int SaveAs(RFSaveAsRequest& request);
    int Import(RFImportRequest* request); // without one the user is asked

    // Rows (rf/engine/rows). Rows of hosts count from 1; codes below 0 say what was wrong. A report that shows
    // the rows of another one changes, filters and sorts them by the definition of that one.
    int RowCount() const;
    int FilteredCount() const;
    int DeletedCount() const;
    int InsertRow(int row, int buffer = 0); // 0: at the end. Gives the number of the new row.
    int DeleteRow(int row, int buffer = 0); // 0: the current row. The row waits in the delete buffer for the update.
    int DiscardRows(int first, int last, int buffer = 0); // the rows are gone
    int MoveRows(int first, int last, int buffer, RFInstance& target, int before, int targetBuffer);
    int copyRows(int first, int last, int buffer, RFInstance& target, int before, int targetBuffer);
    int GetRowIdFromRow(int row, int buffer) const;
    int GetRowFromRowId(int id, int buffer) const;
    // The next empty item that must not stay empty, from a row and column on. Nothing when there is none.
    std::optional<RFRequiredItem> FindRequired(int buffer, int row, int column, bool onlyChanged) const;
    int SetDetailHeight(int first, int last, int height); // in report units
    void resetRows(bool othersFollow = false);            // true: new rows follow at once, and hosts only hear of those
    // After an update: what the rows hold now is what the database holds, but for those that it does not know yet.
    void ResetUpdate(const std::unordered_set<const RFRow*>& unsaved = {});
    // Rows that the condition does not keep wait in the filter buffer. A text that does not compile gives -1 and
    // changes nothing; an empty one shows all rows again.
    int SetFilter(std::u16string_view text);
    int ApplyFilter(); // gives the number of hidden rows
    bool filterRows(); // without telling anybody; false when all rows stay where they are
    // Before a search narrows the rows for a while: gives the report's own filter, which ApplyPendingFilter puts back.
    const std::u16string& SetFilterPending();
    void ApplyPendingFilter();
    int SetSort(std::u16string_view text); // 1, or -1 when the text does not compile: the old order stays in force
    int Sort();
    void useTableOrder();             // the filter and sort of the table definition, as far as they compile
    int ShareData(RFInstance& other); // the other report shows the rows of this one
    int ShareDataOff();
    // The changed rows, for another copy of the report with the same columns. Nothing when no row changed.
    std::vector<std::byte> GetChangeBlob(int& rowCount);
    int SetChangeBlob(std::span<const std::byte> blob); // 0; -3 for other columns, -1 when it is damaged
    // Called after every change of the rows. Whatever shows them follows from here.
    void rowsChanged(const RFRowsEvent& event);

    // The tree (rf/engine/rows/tree). Rows and levels count from 1. 1 when it is done, 0 when the host refused, -5
    // when there is no such node, -16 without a tree.
    int TreeExpand(int row, int level);
    int TreeCollapse(int row, int level);
    int TreeExpandRecursive(int row, int level);
    int TreeCollapseRecursive(int row, int level);
    int TreeExpandLevel(int level);
    int TreeCollapseLevel(int level);
    int TreeExpandAll();
    int TreeCollapseAll();
    int TreeIsExpanded(int row, int level, bool& isExpanded); // 0 when it has answered
    int TreeSelectNode(int row, int level, bool isSelected);
    void TreeSelectNextNode();
    void TreeSelectPriorNode();

    // The database. A report that shows the rows of another one works on those.
    // Gives the number of rows; -1 failed, -2 a retrieve is running, -9 the host refused.
    int Retrieve(bool tellsEveryRow = false, const std::vector<RFRetrieveValue>* arguments = nullptr);
    int RetrieveMore(bool all); // of a retrieve as needed: 1, or 0 when there is nothing more
    int CancelRetrieve();       // 1, or -3 when nothing is being retrieved
    // 0 when all changes are saved; -1 failed, -9 the host refused.
    int Update(bool resetsStatus = true, bool acceptsText = true);
    int ReselectRow(int row);                         // 1 when the row shows what the database holds now
    std::optional<std::u16string> GetSQLText() const; // the select with its arguments by name; nothing without one
    int SetSQLSelect(std::u16string_view select);     // 1, or -1 when it does not fit the columns
    void SetTransaction(CVTransaction* transaction);  // null: the table logs in itself
    RFRowframe& rowOwner() const;

private:
    bool m_isReady = false;
    bool m_isFilterPending = false;
    std::u16string m_ownFilter;

    RFOutcome ModifySetting(RFModifyContext&, std::u16string_view name);

    std::unordered_map<std::u16string_view, RFGob*> m_objectsByName; // by the objects' own names
    int m_lastMadeName = 0;
};

// The statement "rowframe(": every one starts again from the defaults, only texts stay.
bool rfSyntaxParseRowframe(RFCompileContext&);
void rfSyntaxWriteRowframe(RFSyntaxWriter&, const RFRowframe&);
