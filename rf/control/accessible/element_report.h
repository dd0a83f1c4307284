// The report that an element stands in: the window's own, or one that is nested there, however deep.
#pragma once

#include "rf/control/accessible/element.h"
#include "rf/engine/render/layout/nested_layout.h"

// A nested one shows the rows of its parent's row while this lives. The elements of its parent stay until then.
class RFElementReport {
public:
    explicit RFElementReport(RFRowframeCtrl& control) : m_control(control) {}
    // Of a "report(" object in the parent
    RFElementReport(std::unique_ptr<RFElementReport> parent, const RFElement& object);

    bool isNested() const { return m_parent != nullptr; }
    bool isOpen() const { return !m_parent || m_view->hasChild(); } // or there is none, or it is at work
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
    bool m_isOnPage = false; // something of it is, where pages are seen
};

CVAccessibleFacts rfElementFacts(const RFElementReport&, const RFElement&);
// That it tells in a line. Nothing for what has no text, and for a password.
std::optional<std::u16string> rfElementValue(const RFElementReport&, const RFElement&);
// What its row is known by to somebody who comes from another one: its first value. Nothing for that value itself.
std::u16string rfElementRowTitle(const RFElementReport&, const RFElement&);
