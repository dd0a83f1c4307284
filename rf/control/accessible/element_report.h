// The report of an element: that of the window, or a nested one at any depth.
#pragma once

#include "rf/control/accessible/element.h"
#include "rf/engine/render/layout/nested_layout.h"

class RFReadTable;

// While this object lives, a nested report shows the rows for its parent's row.
class RFElementReport {
public:
    explicit RFElementReport(RFRowframeCtrl& control) : m_control(control) {}
    // Of a "report(" object in the parent
    RFElementReport(std::unique_ptr<RFElementReport> parent, const RFElement& object);

    bool isNested() const { return m_parent != nullptr; }
    // False when there is no nested report, or it is busy.
    bool isOpen() const { return !m_parent || m_view->hasChild(); }
    bool hasRows() const { return !m_parent || instance().report->RowCount() > 0; }
    RFRowframeCtrl& control() const { return m_control; }
    RFInstance& instance() const;

    RFElementPlace place(const RFElement&) const; // in the window
    std::optional<RFElement> elementAt(CVPoint inWindow) const;

private:
    RFElementPlace onSurface(const RFElement&) const;

    RFRowframeCtrl& m_control;
    const std::unique_ptr<RFElementReport> m_parent;
    std::unique_ptr<RFNestedView> m_view;
    RFElementPlace m_frame;  // of the object
    bool m_isOnPage = false; // a part of the nested report is on the page that is shown
};

// What a "report(" object has for its row. Nothing when there is no nested report, or it is busy.
std::optional<int> rfNestedRowCount(const RFElementReport&, const RFElement& object);

CVAccessibleFacts rfElementFacts(const RFElementReport&, const RFElement&);
// The element's value as one line of text. Nothing for elements without text and for passwords.
std::optional<std::u16string> rfElementValue(const RFElementReport&, const RFElement&);
// The heading that a figure outside the rows stands under, such as a total. Empty for texts: they speak for themselves.
std::u16string rfFigureHeading(const RFElementReport&, const RFElement&, const RFReadTable&);
// Names the element's row, as in "15 Bella", when the focus comes from another one: the row's values up to the first
// word, without the element's own.
std::u16string rfElementRowTitle(const RFElementReport&, const RFElement&);
