/*
 * Puts two buttons into the footer of a table whose rows can be saved, and takes them out again
 * when the object goes. The constructor keeps the old footer height, which the destructor needs to
 * undo the change, so the report must outlive this object.
 */
#include "row_buttons.h"

namespace {

// In thousandths of a centimetre, as all of such a page.
constexpr int kHeight = 600, kWidth = 2100, kGap = 100;

std::string button(const std::string& name, const std::string& text, int action, int x, int y) {
    return "create button(name=" + name + " band=footer text='" + text + "' action='" + std::to_string(action) +
           "' x='" + std::to_string(x) + "' y='" + std::to_string(y) + "' width='" + std::to_string(kWidth) +
           "' height='" + std::to_string(kHeight) + "' enabled=yes font.face='Arial' font.height='-9') ";
}

} // namespace

RowButtons::RowButtons(Report& report) : m_report(report) {
    const std::string style = report.answerTo("rowframe.processing");
    // An early return leaves m_footerHeight empty, which tells the destructor that there is
    // nothing to undo.
    const bool isTable = style == "0" || style == "1";
    if (!isTable || report.answerTo("rowframe.units") != "3" || report.answerTo("rowframe.table.updatetable") == "?")
        return;
    constexpr int kAppend = 11, kDelete = 10;
    m_footerHeight = report.describe("rowframe.footer.height");
    // With an old height of 200, y is 250 and the footer grows to 950.
    const int y = std::stoi(m_footerHeight) + kGap / 2;
    report.modify("rowframe.footer.height=" + std::to_string(y + kHeight + kGap) + ' ' +
                  button("rowframe_new", "&New Row", kAppend, kGap / 2, y) +
                  button("rowframe_delete", "&Delete Row", kDelete, kGap * 3 / 2 + kWidth, y));
}

RowButtons::~RowButtons() {
    if (!m_footerHeight.empty())
        m_report.modify("destroy rowframe_new destroy rowframe_delete rowframe.footer.height=" + m_footerHeight);
}
