// Builds crosstabs from rows. A retrieve fills a hidden source report, and `grid` calculates keys and cells from its
// rows. They are stored in the crosstab's own table. A dynamic crosstab first gets its columns and objects from its
// `templates`. The `generator` makes new crosstabs, and new templates for new lists.
#pragma once

#include "rf/crosstab/arrangement.h"
#include "rf/crosstab/lists.h"
#include "rf/crosstab/templates.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"

class RFCrosstabGrid;

// The state of a report with the crosstab style. Functions that fire events throw when the host has destroyed the
// report.
class RFCrosstabRF final : public RFDerivation {
public:
    explicit RFCrosstabRF(RFInstance& instance) : m_instance(instance) {}
    static RFCrosstabRF* of(const RFInstance& instance) { return static_cast<RFCrosstabRF*>(rfDerivationOf(instance)); }

    // The source
    std::shared_ptr<RFInstance> sourceFor(std::span<const ShrDbColumn> result) override;
    RFInstance& startSource(std::vector<RFColumnDef> columns); // a new one, without rows
    void FreeDerivedSourceRows() override;
    RFColumnTable* sourceTable() const override { return m_source ? m_source->columns.get() : nullptr; }
    const std::shared_ptr<RFInstance>& keptSource() const { return m_source; }
    // The source with the rows of the last retrieve, or without rows and with the columns that the database describes.
    // Null when the database cannot be asked.
    std::shared_ptr<RFInstance> GetDerivedSource();

    // Columns and rows
    void RebuildDerivedData(std::shared_ptr<RFInstance> source) override;
    int rowKeyCount() const override { return m_shape.rowColumnCount(); }
    bool foundNoKeys() const override { return m_source && m_source->columns->primary.rowCount() == 0; }
    bool IsDerivedColumn(int column, int value) const override;
    bool MatchDerivedColumn(int column, int value, int level, std::u16string_view key) const override;
    // Makes the report a dynamic crosstab of these lists. False, and nothing has changed, when they do not compile.
    bool redefine(const RFCrosstabTexts& lists);
    // Of the rows of the select, only those that fit count. RF_FAILED when it is no condition for them.
    int filterSource(std::u16string_view condition);
    // What people call by the columns of the select, as a sort key for the lines. Nothing: it makes the columns.
    std::optional<std::u16string> lineKeyOf(std::u16string_view called) const;
    void tellOfNewColumns(); // the same event for code that calculates columns for another report

    // In another report
    std::unique_ptr<Parked> park() override;
    bool resume(std::unique_ptr<Parked>) override;
    void catchUp() override;

    // The templates
    RFInstance* designCopy() const override { return m_isInStaticMode ? nullptr : m_design.get(); }
    bool isInStaticMode() const override { return m_isInStaticMode; }
    void setStaticMode(bool isOn) { m_isInStaticMode = isOn; }
    void setSourceNames(const std::u16string& names);
    void followTemplates(); // after the templates were changed; keys and rows stay
    // The report whose columns and bands give the look for new lists: the design copy, or the crosstab itself if it has
    // none yet.
    const RFInstance& looks();
    void copyTemplatesAgain();

private:
    std::shared_ptr<RFInstance> newSource(std::vector<RFColumnDef> columns) const;
    void renameSourceColumns();
    void lendHost(RFInstance& other) const;
    bool hasCurrentSource() const;
    void giveTemplates(std::u16string RFCrosstabGob::*text, const std::u16string& value);
    bool SetDerivedMessage(RFMessage message, uint32_t rebuild);
    bool calculate(RFCrosstabGrid&, const RFInstance& source, uint32_t rebuild);
    bool fillDynamicTable(RFCrosstabShape shape, const RFCrosstabGrid& grid);
    bool fillStaticTable(RFCrosstabShape shape, const RFCrosstabGrid& grid);
    void putRows(const RFCrosstabGrid& grid, std::span<const int> placeOfGroup);
    void showRowsOf(const std::shared_ptr<RFInstance>& source);
    bool fitsTemplates(const RFCrosstabShape& shape) const;

    RFInstance& m_instance;
    // Callers must hold a copy of this pointer, because the host may replace the source in an event.
    std::shared_ptr<RFInstance> m_source;
    std::u16string m_sourceSelect;        // the select of the source
    std::shared_ptr<RFInstance> m_design; // the design copy; set by the first dynamic rebuild
    RFCrosstabShape m_shape;
    RFCrosstabArrangement m_asCopied;
    uint32_t m_rebuilds = 0; // counts rebuilds: a rebuild stops when an event has started another one
    uint32_t m_redefinitions = 0;
    bool m_awaitsRows = false; // the parked rows belonged to other lists
    bool m_isInStaticMode = false;
};

// The steps of the style
void rfFinishCrosstab(RFRowframe&);
void rfArrangeCrosstab(RFRowframe&, RFFlags<RFModifyEffect>);

// The report for which the lists of the crosstab object are compiled: the source, or the report itself.
std::shared_ptr<RFInstance> rfCrosstabSourceOf(RFInstance&);
void rfWarnOfColumnLimit(RFInstance&);
