// The page "Graph": type, view, title, order, legend and the room between bars, with a preview.
#include "resources/dialogs/graph_pages.h"
#include "rf/graph/dialogs/page.h"

#include <algorithm>

namespace {

using namespace graphpage;

constexpr int kHelpContext = 171, kStep = 5, kFarthest = 100;

struct Percentage {
    int edit, spin;
    int (BGRGRAPH::*get)() const;
    int (BGRGRAPH::*set)(int);
};
// Ties an edit field and its spin button to a getter and setter of the graph. Showing, spinning,
// checking and writing back go through this table, so a further percentage needs only a row here,
// besides its enabling in refresh.
constexpr Percentage kPercentages[] = {
    {kGap, kGapSpin, &BGRGRAPH::GetGap, &BGRGRAPH::SetGap},
    {kOverlap, kOverlapSpin, &BGRGRAPH::GetOverlap, &BGRGRAPH::SetOverlap},
    {kDepth, kDepthSpin, &BGRGRAPH::GetDepth, &BGRGRAPH::SetDepth},
};

class GraphPage final : public BGRPage {
public:
    GraphPage(std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder) : BGRPage(kTemplate, kHelpContext, copy, holder) {
        // The border belongs to the preview: writeBack does not carry it over, so the target keeps
        // its own.
        m_graph->border = 1;
        offer(kTypes, zivGraphTypeChoices(), int(m_graph->graphType()));
        // These lists are filled with a provisional choice, and refresh selects the real one.
        offer(kSeriesSort, zivSortChoices(), 0);
        offer(kCategorySort, zivSortChoices(), 0);
        offer(kLegend, zivLegendChoices(), 0);
        dialog.setText(kTitle, m_graph->title);
        dialog.setLimit(kDepth, 3);
        dialog.setRange(kRotation, -90, 90, kStep);
        dialog.setRange(kElevation, -90, 90, kStep);
        // The slider runs against the graph's value: a perspective of 30 stands at 70. Ending at
        // 99 keeps the perspective from reaching 0.
        dialog.setRange(kPerspective, 0, kFarthest - 1);
    }

    // Brings the controls in line with the working copy and enables those that mean something for
    // its type. It runs again after a change of type, because nearly everything enabled here
    // depends on that.
    void refresh() override {
        const BGRGRAPH& graph = *m_graph;
        const bool isPie = graph.baseType() == BGRBaseType::pie;
        const bool hasBars = graph.baseType() == BGRBaseType::bar || graph.baseType() == BGRBaseType::column;
        choose(kSeriesSort, int(graph.seriesSort()));
        choose(kCategorySort, int(graph.categories.GetSort()));
        choose(kLegend, int(graph.legend.position));
        for (const Percentage& percentage : kPercentages)
            show(percentage);
        dialog.setValue(kRotation, graph.rotation);
        dialog.setValue(kElevation, graph.elevation);
        dialog.setValue(kPerspective, kFarthest - graph.perspective);

        // A single series needs no legend, except in a pie.
        enable({kLegend, kLegendLabel}, isPie || graph.GetSeriesCount() > 1);
        enable({kGap, kGapSpin}, hasBars || graph.is3D);
        // Bars can overlap only when they stand side by side on a flat chart, so depth or stacking
        // rules it out.
        enable({kOverlap, kOverlapSpin}, hasBars && !graph.is3D && !graph.objects3D && !graph.stacked);
        enable({kRotation, kElevation, kPerspective, kDepth, kDepthSpin}, graph.is3D);
        // The same rule as on the axis pages: none for a pie, and the series axis only in 3-D. The
        // callback is optional, hence the test.
        for (const BGRAxisKind axis : {BGRAxisKind::series, BGRAxisKind::category, BGRAxisKind::value})
            if (m_holder.axisMatters)
                m_holder.axisMatters(axis, !isPie && (graph.is3D || axis != BGRAxisKind::series));
        dialog.repaint(kPreview);
    }

    // Carries over the settings this page edits rather than the whole graph, so that the target's
    // other settings remain. The axes are included because the working copy may hold changes to
    // them as well.
    void writeBack(BGRGRAPH& target) override {
        const BGRGRAPH& edited = *m_graph;
        target.SetGraphType(edited.graphType());
        for (const Percentage& percentage : kPercentages)
            (target.*percentage.set)((edited.*percentage.get)());
        target.SetElevation(edited.elevation);
        target.SetRotation(edited.rotation);
        target.SetPerspective(edited.perspective);
        target.legend = edited.legend;
        target.pieText = edited.pieText;
        target.titleText = edited.titleText;
        target.SetTitle(edited.title);
        target.SetSeriesSort(edited.seriesSort());
        target.categories.SetSort(edited.categories.GetSort());
        for (const BGRAxisKind axis : {BGRAxisKind::series, BGRAxisKind::category, BGRAxisKind::value})
            zivApplyAxisSettings(target, edited, axis);
    }

private:
    void enable(std::initializer_list<int> controls, bool isEnabled) {
        for (const int control : controls)
            dialog.setEnabled(control, isEnabled);
    }

    void show(const Percentage& percentage) { showNumber(percentage.edit, (*m_graph.*percentage.get)()); }

    // Marks the copy dirty before the repaint, since the preview is drawn from that same copy.
    void showChange() {
        m_graph->MarkDirty();
        dialog.repaint(kPreview);
        m_holder.changed();
    }

    // Selections are sorted out by takeChoice, and the rest go by control. A notice from a control
    // that is neither a slider nor a spin button leaves early, so it does not count as a change.
    void heard(int id, CVNotice notice) override {
        if (notice == CVNotice::selected)
            takeChoice(id);
        else if (id == kRotation)
            m_graph->SetRotation(dialog.value(id));
        else if (id == kElevation)
            m_graph->SetElevation(dialog.value(id));
        else if (id == kPerspective)
            m_graph->SetPerspective(kFarthest - dialog.value(id));
        else if (!spin(id))
            return;
        showChange();
    }

    // The type list is the remaining case. Only a type the graph accepts leads to a refresh, since
    // a refused one leaves nothing new to show.
    void takeChoice(int list) {
        const std::optional<int32_t> code = chosen(list);
        if (!code)
            return;
        if (list == kSeriesSort)
            m_graph->SetSeriesSort(BGRSort(*code));
        else if (list == kCategorySort)
            m_graph->categories.SetSort(BGRSort(*code));
        else if (list == kLegend)
            m_graph->SetLegendByName(dialog.text(list));
        else if (m_graph->SetGraphType(BGRGraphType(*code)) == kGraphDone)
            refresh();
    }

    // Moves a percentage by 5 for each unit the spin button reports: from 50, a value of 1 asks
    // for 55 and -1 for 45. What is shown afterwards is read from the graph, so the field displays
    // what the setter really left there.
    bool spin(int id) {
        const auto percentage = std::ranges::find(kPercentages, id, &Percentage::spin);
        if (percentage == std::end(kPercentages))
            return false;
        (*m_graph.*percentage->set)((*m_graph.*percentage->get)() + kStep * dialog.value(id));
        show(*percentage);
        return true;
    }

    // An overlap beyond its range is cut; gap and depth are refused.
    bool takeEntry(int id) override {
        // An edit field outside the table is the title, which is taken as it stands.
        const auto percentage = std::ranges::find(kPercentages, id, &Percentage::edit);
        if (percentage == std::end(kPercentages)) {
            m_graph->SetTitle(dialog.text(kTitle));
        } else {
            const std::optional<int> percent = wholeNumber(id);
            // Kept because the setter may have altered the graph even when its answer is not 0. If
            // a gap of 50 is followed by an entry with a positive answer, 50 is set again and the
            // entry refused. For the overlap a positive answer is accepted, and show then puts the
            // cut value in the field.
            const int before = (*m_graph.*percentage->get)();
            const int result = percent ? (*m_graph.*percentage->set)(*percent) : kGraphRefused;
            if (result < 0 || (result > 0 && id != kOverlap))
                return (*m_graph.*percentage->set)(before), false;
            show(*percentage);
        }
        showChange();
        return true;
    }

    // Returns the first field without a whole number, or 0. Disabled fields are passed over, so a
    // text the user cannot reach does not hold up the sheet.
    int check() override {
        for (const Percentage& percentage : kPercentages) {
            if (!dialog.isEnabled(percentage.edit))
                continue;
            if (!wholeNumber(percentage.edit))
                return percentage.edit;
            (*m_graph.*percentage.set)(*wholeNumber(percentage.edit));
        }
        return 0;
    }

    // The preview is the working copy itself, laid out to fill the control, so it shows edits
    // before writeBack has passed them on.
    void paint(int, CVDevice& device, CVSize size) override { m_graph->Draw(device, {0, 0, size.width, size.height}); }
};

} // namespace

std::unique_ptr<BGRPage> zivMakeGraphPage(std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder) {
    return std::make_unique<GraphPage>(copy, holder);
}
