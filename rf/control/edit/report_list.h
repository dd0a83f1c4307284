// A drop-down report as a list. Hosts may end or replace that report at any time: the list is empty then.
#pragma once

#include "rf/control/edit/choice_list.h"
#include "rf/control/edit/editor_plan.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/render/marks.h"

class RFRowframeCtrl;

class RFReportList final : public RFChoiceList {
public:
    RFReportList(RFRowframeCtrl& parent, RFObjectRef column, const RFListPlan& plan)
        : m_parent(parent), m_column(std::move(column)), m_plan(plan) {}

    int count() override;
    std::u16string text(int index) override;
    std::u16string code(int index) override;
    int findCode(std::u16string_view code) override;
    bool showsCodes() override { return report() && report()->showsData(); }
    int current() override;
    void select(int index) override;
    void reveal(int index) override;
    void setFilter(std::u16string_view text) override;
    CVWindow* window() override;
    bool isOpen() override;
    int wantedHeight() override;
    void turnWheel(int angle) override;

private:
    RFDropDownReport* report() const;
    RFRowframeCtrl* control();

    RFRowframeCtrl& m_parent;
    const RFObjectRef m_column;
    const RFListPlan m_plan;
    uint32_t m_window = 0; // as it was found last
};

// The window of a column's drop-down report, made on its first use. 0 when there is no such report.
uint32_t rfDropDownWindow(RFRowframeCtrl& parent, const RFColumnGob& column);
