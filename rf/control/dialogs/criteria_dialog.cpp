#include "rf/control/dialogs/criteria_dialog.h"

#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/criteria_grid.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/query/criteria_sql.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/transaction.h"

namespace {
using namespace criteriaDialog;
} // namespace

RFCriteriaDialog::RFCriteriaDialog(RFInstance& instance, const RFCriteriaQuestion& question)
    : RFReportDialog(instance, kTable, help, &RFHelpSettings::retrieveCriteria) {
    buildGrid(question);
}

RFCriteriaDialog::RFCriteriaDialog(RFInstance& instance, const RFCriteriaQuestion& question, const CVParent& window,
                                   Sheet sheet)
    : RFReportDialog(instance, kPage, help, &RFHelpSettings::retrieveCriteria), m_sheet(std::move(sheet)) {
    buildGrid(question);
    m_dialog.showInside(window);
}

void RFCriteriaDialog::buildGrid(const RFCriteriaQuestion& question) {
    std::u16string error;
    const auto syntax = rfCriteriaGridSyntax(m_instance, question, {m_dialog.font().face, -m_dialog.font().points});
    auto instance = rfCompile(m_instance.extensions, syntax.value_or(u""), error, m_instance.host);
    if (!instance)
        return;
    instance->messageTitle = m_instance.messageTitle;
    const int line = instance->units.fromPixelsY(m_dialog.font().linePixels);
    rfInstanceModify(*instance,
                     rfFormatMessage(u"rowframe.header.height=%ld rowframe.detail.height=%ld", {line, line}));
    m_grid = std::make_unique<RFPlacedReport>(std::move(instance), m_dialog, grid, RF_HORIZONTAL_BAR,
                                              std::bind_front(&RFCriteriaDialog::hearGrid, this));
    rfCriteriaGridSetup(m_instance, m_grid->instance(), question);
    m_grid->control().takeFocus();
}

int RFCriteriaDialog::hearGrid(RFEventCode code) {
    if (code == RFEventCode::enterPressed) {
        m_grid->control().post(
            [this](RFRowframeCtrl&) { m_sheet ? std::function(m_sheet->enterPressed)() : m_dialog.click(kOkButton); });
        return 1;
    }
    if (m_sheet && (code == RFEventCode::textEdited || code == RFEventCode::itemChanging))
        std::function(m_sheet->changed)(); // the host may end the page
    else if (code == RFEventCode::tabbedOut || code == RFEventCode::tabbedBackOut)
        goToButton(code == RFEventCode::tabbedOut ? kOkButton : kCancelButton);
    return 0;
}

void RFCriteriaDialog::goToButton(int id) {
    m_sheet ? m_sheet->buttonWanted(id) : m_dialog.focus(id);
}

bool RFCriteriaDialog::commanded(int id, int code) {
    if (id == grid && m_grid && m_grid->isThere())
        hearGrid(RFEventCode(code));
    return id == grid;
}

void RFCriteriaDialog::heard(int id, CVNotice notice) {
    if (id == kOkButton && notice == CVNotice::clicked && apply())
        end(1);
}

bool RFCriteriaDialog::apply() {
    if (!m_grid || !m_grid->isThere() || !m_grid->instance().isQueryMode)
        return false;
    m_instance.stopIfEnded();
    RFRowframe& report = m_grid->report();
    if (!rfAcceptText(report))
        return m_grid->control().takeFocus(), false;
    m_instance.stopIfEnded();
    if (const auto missing = report.FindRequired(0, 1, 1, false)) {
        warn(rfLoadMessage(RFMessage::criterionRequired,
                           rfInstanceDescribe(report.instance, missing->columnName + u"_t.text")));
        report.instance.stopIfEnded();
        rfSetCurrentItem(report, missing->row, missing->column);
        return m_grid->control().takeFocus(), false;
    }
    // Without a connection, the criteria are written in standard SQL.
    const CVTransaction* transaction = report.table->connection.transaction;
    const std::optional<std::u16string> select = rfSelectWithCriteria(
        report.instance, transaction && transaction->connection ? transaction->connection->writer()
                                                                : ShrSqlWriter(ShrSqlDialectOf(u"")));
    if (!select)
        return warn(rfLoadMessage(RFMessage::criterionNotValid)), false;
    m_select = *select;
    rfCriteriaGridSaveData(m_instance, report.instance);
    return true;
}

std::optional<std::u16string> rfQueryCriteriaDialog(RFInstance& instance, const RFCriteriaQuestion& question) {
    if (!RFReportDialog::mayOpen(instance))
        return {};
    if (!RFQueryMode::takesCriteria(instance))
        return rfShowMessage(instance, rfLoadMessage(RFMessage::criteriaNotPossible)), std::nullopt;
    RFCriteriaDialog dialog(instance, question);
    return dialog.run() ? std::optional(dialog.select()) : std::nullopt;
}
