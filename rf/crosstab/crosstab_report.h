// This room turns rows into crosstabs. A retrieve fills a hidden source report; `grid` works out keys and cells from
// it; they go into the report's own table, for which a dynamic crosstab first gets columns and objects from its
// `templates`. The `generator` makes new crosstabs, and new templates for new lists.
#pragma once

#include "rf/crosstab/arrangement.h"
#include "rf/crosstab/lists.h"
#include "rf/crosstab/templates.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"

class RFCrosstabGrid;

// What a report of the crosstab style has beyond others. Whatever may tell the host something throws when the host
// destroyed the report.
class RFCrosstabRF final : public RFDerivation {
public:
    explicit RFCrosstabRF(RFInstance& instance) : m_instance(instance) {}
    static RFCrosstabRF* of(const RFInstance& instance) { return static_cast<RFCrosstabRF*>(rfDerivationOf(instance)); }

    // The source
    std::shared_ptr<RFInstance> sourceFor(std::span<const ShrDbColumn> result) override;
    RFInstance& startSource(std::vector<RFColumnDef> columns); // a new one, without rows
    void FreeDerivedSourceRows() override;
    const std::shared_ptr<RFInstance>& keptSource() const { return m_source; }
    // With the rows of the last retrieve, or else as the database describes the select. Null when it cannot be asked.
    std::shared_ptr<RFInstance> GetDerivedSource();

    // Columns and rows
    void RebuildDerivedData(std::shared_ptr<RFInstance> source) override;
    int rowKeyCount() const override { return m_shape.rowColumnCount(); }
    bool foundNoKeys() const override { return m_source && m_source->columns->primary.rowCount() == 0; }
    bool IsDerivedColumn(int column, int value) const override;
    bool MatchDerivedColumn(int column, int value, int level, std::u16string_view key) const override;
    // Makes the report a dynamic crosstab of these lists. False, and nothing has changed, when they do not compile.
    bool redefine(const RFCrosstabTexts& lists);
    void tellOfNewColumns(); // whoever works columns out for a report of its own lets the host know as well

    // In another report
    std::unique_ptr<Parked> park() override;
    bool resume(std::unique_ptr<Parked>) override;
    void catchUp() override;

    // The templates
    RFInstance* designCopy() const override { return m_isInStaticMode ? nullptr : m_design.get(); }
    bool isInStaticMode() const override { return m_isInStaticMode; }
    void setStaticMode(bool isOn) { m_isInStaticMode = isOn; }
    void setSourceNames(const std::u16string& names);
    void followTemplates(); // after they were changed; keys and rows stay
    // Whose columns and bands give new lists their look: the design copy, or the crosstab itself before it has one.
    const RFInstance& looks();
    void copyTemplatesAgain();

private:
    std::shared_ptr<RFInstance> newSource(std::vector<RFColumnDef> columns) const;
    void renameSourceColumns();
    void lendHost(RFInstance& other) const;
    bool hasCurrentSource() const;
    bool SetDerivedMessage(RFMessage message, uint32_t rebuild);
    bool fillDynamicTable(RFCrosstabShape shape, const RFCrosstabGrid& grid);
    bool fillStaticTable(RFCrosstabShape shape, const RFCrosstabGrid& grid);
    void putRows(const RFCrosstabGrid& grid, std::span<const int> placeOfGroup);
    void showRowsOf(const std::shared_ptr<RFInstance>& source);
    bool fitsTemplates(const RFCrosstabShape& shape) const;

    RFInstance& m_instance;
    std::shared_ptr<RFInstance> m_source; // whoever works on it holds it: the host may replace it meanwhile
    std::u16string m_sourceSelect;        // that it came from
    std::shared_ptr<RFInstance> m_design; // from the first dynamic rebuild on
    RFCrosstabShape m_shape;
    RFCrosstabArrangement m_asCopied;
    uint32_t m_rebuilds = 0; // one that the host's own has overtaken gives up
    uint32_t m_redefinitions = 0;
    bool m_awaitsRows = false; // those that were parked belonged to other lists
    bool m_isInStaticMode = false;
};

// The steps of the style
void rfFinishCrosstab(RFRowframe&);
void rfArrangeCrosstab(RFRowframe&, RFFlags<RFModifyEffect>);

// The report that the lists of this one's crosstab object are compiled for: its source, or else itself.
std::shared_ptr<RFInstance> rfCrosstabSourceOf(RFInstance&);
void rfWarnOfColumnLimit(RFInstance&);
