// A modal dialog of several pages behind tabs, with OK, Cancel, Apply and Help. Make one only where
// CVWindow::isPossible(); it must outlive the dialogs that stand in its pages.
#pragma once

#include "platform/windows/parent.h"

#include <memory>
#include <string_view>

inline constexpr int kSheetTabs = 12320, kApplyButton = 12321, kSheetHelpButton = 9;

class CVSheetOwner {
public:
    virtual ~CVSheetOwner() = default;
    virtual void entered(int /*page*/) {}
    virtual bool takeEntries(int /*page*/) { return true; } // before another page, OK and Apply
    virtual bool apply() = 0;                               // false keeps the sheet open
    virtual void help(int /*page*/) {}
};

class CVSheet {
public:
    CVSheet(std::u16string_view title, CVSheetOwner& owner, bool hasHelp = false);
    ~CVSheet();

    CVParent addPage(std::u16string_view title); // for CVDialog::showInside
    void setChanged(bool isChanged);             // Apply works only then
    // True after OK. False at once when nobody is there.
    bool run(int firstPage, const CVParent& owner = {});

private:
    class Frame;
    std::unique_ptr<Frame> m_frame;
};
