// Crosstabs inside another report: each row of the parent has its own source rows, and therefore its own columns.
#include "rf/crosstab/crosstab_report.h"

#include <utility>

namespace {

// What one parent row's crosstab keeps while the same object shows that of another row.
// `redefinitions` tells on return whether the definition has changed meanwhile.
struct ParkedCrosstab : RFDerivation::Parked {
    std::shared_ptr<RFInstance> source;
    std::u16string sourceSelect;
    RFCrosstabShape shape;
    uint32_t redefinitions = 0;
    bool awaitsRows = false;
};

} // namespace

std::unique_ptr<RFDerivation::Parked> RFCrosstabRF::park() {
    auto parked = std::make_unique<ParkedCrosstab>();
    parked->source = std::move(m_source);
    parked->sourceSelect = m_sourceSelect;
    parked->shape = m_shape;
    parked->redefinitions = m_redefinitions;
    // Clears the flag, so that the next parent row does not inherit the wait.
    parked->awaitsRows = std::exchange(m_awaitsRows, false);
    return parked;
}

bool RFCrosstabRF::resume(std::unique_ptr<Parked> state) {
    if (!state)
        return false;
    auto& parked = static_cast<ParkedCrosstab&>(*state);
    m_source = std::move(parked.source);
    m_sourceSelect = std::move(parked.sourceSelect);
    renameSourceColumns();
    // The rows no longer fit the definition, or had not been fetched yet. They are dropped here,
    // and `catchUp` fetches them again if there is a source.
    if (parked.awaitsRows || parked.redefinitions != m_redefinitions) {
        m_instance.columns->rows().reset();
        m_instance.columns->leaveCurrentItem();
        m_instance.columns->columnsChanged();
        m_awaitsRows = m_source != nullptr;
    } else if (parked.shape.keys.empty()) {
        m_instance.columns->columnsChanged();
    } else if (parked.shape != m_shape) {
        // Only this case returns true: the column keys differ, so the templates had to be copied
        // again.
        m_shape = std::move(parked.shape);
        copyTemplatesAgain();
        return true;
    }
    return false;
}

void RFCrosstabRF::catchUp() {
    // The pass is tested first, so that during one the flag stays set for a later call.
    if (!m_instance.columns->rows().isInPass() && std::exchange(m_awaitsRows, false) && m_source)
        showRowsOf(std::shared_ptr(m_source));
}
