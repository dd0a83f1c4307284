/*
 * Shows the pages of a chart in one modal sheet. They all edit a single copy, and the caller's
 * chart is written to when the sheet applies. A page is refreshed whenever it is entered, because
 * another page may have altered the copy meanwhile.
 */
#include "rf/graph/dialogs/property_sheet.h"

#include "platform/desktop/application.h"
#include "platform/dialogs/sheet.h"
#include "platform/dialogs/user.h"

namespace {

class Sheet final : CVSheetOwner {
public:
    Sheet(BGRGRAPH& graph, int firstPage, BGRText firstText, BGRPageHolder holder)
        : m_graph(graph), m_sheet(zivPageTitle(firstPage), *this, true) {
        const auto copy = std::make_shared<BGRGRAPH>(graph);
        // Must be set before the loop, as the pages are given the holder there.
        holder.changed = [this] { m_sheet.setChanged(true); };
        for (int page = 0; page < kGraphPageCount; page++)
            m_pages.emplace_back(zivMakePage(page, firstText, copy, holder))
                ->dialog.showInside(m_sheet.addPage(zivPageTitle(page)));
    }

    bool run(int firstPage, const CVParent& owner) { return m_sheet.run(firstPage, owner); }

private:
    void entered(int page) override {
        m_seen.insert(page);
        m_pages[size_t(page)]->refresh();
    }
    bool takeEntries(int page) override { return m_pages[size_t(page)]->takeEntries(); }
    void help(int page) override { m_pages[size_t(page)]->showHelp(); }

    bool apply() override {
        // Pages that were never entered write nothing back. The others write in the order of their
        // numbers, not of the visits.
        for (const int page : m_seen)
            m_pages[size_t(page)]->writeBack(m_graph);
        return true;
    }

    BGRGRAPH& m_graph;
    CVSheet m_sheet;
    // Declared after m_sheet, so the pages are destroyed before the sheet that shows them.
    std::vector<std::unique_ptr<BGRPage>> m_pages;
    std::set<int> m_seen;
};

} // namespace

bool zivShowGraphPropertySheet(BGRGRAPH& graph, int firstPage, BGRText firstText, BGRPageHolder holder,
                               const CVParent& owner) {
    cvEnsureApplication(true); // a host may begin with the sheet
    return cvIsUserPresent() && Sheet(graph, firstPage, firstText, std::move(holder)).run(firstPage, owner);
}
