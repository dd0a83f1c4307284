// The pages of the three axes.
#include "resources/dialogs/graph_pages.h"
#include "rf/graph/dialogs/page.h"
#include "rf/graph/model/graph_values.h"

namespace {

using namespace axispage;

constexpr int kHelpContext = 174;

// Pairs a list control with the field it edits. Both refresh and takeChoice walk these tables, so
// a new line or tick list needs a row here to be shown and stored.
constexpr std::pair<int, BGRLineStyle BGRAXIS::*> kLines[] = {{kMajorGrid, &BGRAXIS::majorGridLine},
                                                              {kMinorGrid, &BGRAXIS::minorGridLine},
                                                              {kDropLines, &BGRAXIS::dropLines},
                                                              {kPrimary, &BGRAXIS::primaryLine},
                                                              {kSecondary, &BGRAXIS::secondaryLine},
                                                              {kOrigin, &BGRAXIS::originLine},
                                                              {kFrame, &BGRAXIS::frame}};
constexpr std::pair<int, BGRTick BGRAXIS::*> kTicks[] = {{kMajorTicks, &BGRAXIS::majorTick},
                                                         {kMinorTicks, &BGRAXIS::minorTick}};

class AxisPage final : public BGRPage {
public:
    // m_axis refers into the working copy, not to a copy of its own, so an edit is in the graph as
    // soon as it is made. The axis object must therefore stay in place as long as the page exists.
    AxisPage(BGRAxisKind kind, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder)
        : BGRPage(kTemplate, kHelpContext, copy, holder), m_axis(*m_graph->GetAxis(kind)) {}

    // Loads the controls from the axis. showUnits, showLimits and enableControls come last because
    // they depend on the data type and on autoScale, and they are run again on their own when one
    // of those changes.
    void refresh() override {
        dialog.setText(kLabel, m_axis.title);
        offer(kDataType, zivDataTypeChoices(m_graph->acceptsDataType(m_axis.kind, RFValueType::string)),
              int(m_axis.dataType()));
        offer(kScale, zivScaleChoices(isOf(BGRBaseType::pie)), int(m_axis.scale));
        for (const auto& [list, tick] : kTicks)
            offer(list, zivTickChoices(), int(m_axis.*tick));
        const BGRChoices lines = zivLineChoices();
        // Styles beyond none are shown as none. The comparison is unsigned, so a negative value
        // turns into a huge one and ends up as none too.
        for (const auto& [list, line] : kLines)
            offer(list, lines, int(std::min(uint32_t(m_axis.*line), uint32_t(BGRLineStyle::none))));
        dialog.setText(kRoundTo, zivFormatNumberDefault(m_axis.roundTo));
        showNumber(kMajorNumber, m_axis.majorDivisions);
        showNumber(kMinorNumber, m_axis.minorDivisions);
        // Shown as an unsigned 16-bit number, the range that takeCount accepts: a stored -1 would
        // read 65535.
        showNumber(kLabelEvery, uint16_t(m_axis.labelEveryN));
        dialog.setValue(kAutoScale, m_axis.autoScale != 0);
        dialog.setValue(kShadeBackEdge, m_axis.shadeBackEdge != 0);
        showUnits();
        showLimits();
        enableControls();
    }

    void writeBack(BGRGRAPH& target) override { zivApplyAxisSettings(target, *m_graph, m_axis.kind); }

private:
    bool isOf(BGRBaseType type) const { return m_graph->baseType() == type; }
    // A pie has no axes, and the series axis counts only in a 3-D chart.
    bool isUsed() const { return !isOf(BGRBaseType::pie) && (m_graph->is3D || m_axis.kind != BGRAxisKind::series); }
    bool hasScale() const {
        return m_axis.kind == BGRAxisKind::value ||
               (m_axis.kind == BGRAxisKind::category && isOf(BGRBaseType::scatter));
    }
    // Minimum and maximum are the user's only on an axis with a scale that does not scale itself.
    // The same test decides whether the fields are filled, enabled and checked, so the three stay
    // in step.
    bool hasLimits() const { return isUsed() && hasScale() && !m_axis.autoScale; }

    void showUnits() {
        const BGRChoices units = zivUnitChoices(m_axis.dataType());
        offer(kUnit, units, int(m_axis.roundToUnit()));
        // After a change of data type the old unit may no longer be on offer. The last unit of the
        // list then takes its place, in the axis as well as in the list, so that the two agree.
        if (!chosen(kUnit) && choose(kUnit, units.back().code))
            m_axis.SetRoundToUnit(BGRUnit(units.back().code));
    }

    void showLimits() {
        dialog.setText(kMinimum, hasLimits() ? m_axis.GetMinValueText().value_or(u"") : u"");
        dialog.setText(kMaximum, hasLimits() ? m_axis.GetMaxValueText().value_or(u"") : u"");
        // Read back from the controls rather than taken from the axis, so that check compares like
        // with like when it asks whether the user has touched them.
        m_shownLimits = limitTexts();
    }

    std::pair<std::u16string, std::u16string> limitTexts() const {
        return {dialog.text(kMinimum), dialog.text(kMaximum)};
    }

    // Starts from one state for the whole page and then narrows it control by control. The call of
    // enableAll must come first, or it would undo the finer settings below.
    void enableControls() {
        enableAll(isUsed());
        if (!isUsed())
            return;
        const bool isSeries = m_axis.kind == BGRAxisKind::series;
        // Rounding serves automatic limits, so these fields and the minimum and maximum are not
        // enabled together.
        const bool rounds = hasScale() && m_axis.autoScale;
        dialog.setEnabled(kRoundTo, rounds);
        dialog.setEnabled(kUnit, rounds && rfIsDateTime(m_axis.dataType()));
        dialog.setEnabled(kMinimum, hasLimits());
        dialog.setEnabled(kMaximum, hasLimits());
        // The data type of the value axis is locked while the chart is stacked, and that of the
        // series axis in any case.
        dialog.setEnabled(kDataType, m_graph->allowDataTypeChange && !isSeries &&
                                         !(m_axis.kind == BGRAxisKind::value && m_graph->stacked));
        for (const int control : {kAutoScale, kScale, kMajorNumber, kMinorNumber, kMinorTicks, kMinorGrid, kOrigin})
            dialog.setEnabled(control, hasScale());
        dialog.setEnabled(kDropLines, !isSeries && !isOf(BGRBaseType::bar) && !isOf(BGRBaseType::column));
        dialog.setEnabled(kFrame, m_graph->is3D);
        dialog.setEnabled(kShadeBackEdge, m_graph->is3D);
    }

    void heard(int id, CVNotice notice) override {
        if (id == kAutoScale)
            switchAutoScale();
        else if (id == kShadeBackEdge)
            m_axis.shadeBackEdge = dialog.value(id);
        else if (notice == CVNotice::selected && chosen(id))
            takeChoice(id, *chosen(id));
        m_graph->markChanged();
        m_holder.changed();
    }

    // Limits that were typed come back, even when the preview has scaled the axis meanwhile.
    void switchAutoScale() {
        // When scaling is switched on, the texts must be saved before showLimits, which blanks
        // both fields as soon as autoScale is set. When it is switched off, the saved texts go
        // into the axis first, and showLimits then shows what the axis made of them.
        m_axis.autoScale = dialog.value(kAutoScale);
        if (m_axis.autoScale)
            m_savedLimits = limitTexts();
        else
            m_axis.SetMinMaxText(m_savedLimits.first, m_savedLimits.second);
        showLimits();
        enableControls();
    }

    // Both loops write a field back to itself unless its list is the one that changed, so at most
    // one line or tick takes the new code. The remaining lists are told apart below.
    void takeChoice(int list, int32_t code) {
        for (const auto& [id, line] : kLines)
            m_axis.*line = id == list ? BGRLineStyle(code) : m_axis.*line;
        for (const auto& [id, tick] : kTicks)
            m_axis.*tick = id == list ? BGRTick(code) : m_axis.*tick;
        if (list == kScale) {
            m_axis.scale = BGRScale(code);
        } else if (list == kUnit) {
            // The data type decides which units are on offer, how limits read and whether the unit
            // list is enabled, so the three are brought up to date, but only once the graph has
            // accepted the type.
            m_axis.SetRoundToUnit(BGRUnit(code));
        } else if (list == kDataType && m_graph->SetDataType(m_axis.kind, RFValueType(code)) == kGraphDone) {
            showUnits();
            showLimits();
            enableControls();
        }
    }

    // Leaves the count as it was when the text is no whole number or exceeds 65535: 70000 gives
    // false and changes nothing.
    template <typename Count>
    bool takeCount(int edit, Count& count) {
        const std::optional<int> number = wholeNumber(edit);
        const bool fits = number && *number <= UINT16_MAX;
        count = fits ? Count(*number) : count;
        return fits;
    }

    // Moves one typed entry into the axis or graph and answers whether it was accepted. check uses
    // it again for the fields that need no comparison with what was shown.
    bool takeEntry(int id) override {
        m_graph->markChanged();
        switch (id) {
        case kLabel:
            return m_graph->SetAxisLabel(m_axis.kind, dialog.text(id)) == kGraphDone;
        case kRoundTo:
            // A text that still equals the formatted value is accepted without parsing, so leaving
            // the field untouched cannot replace roundTo by its displayed form.
            return dialog.text(id) == zivFormatNumberDefault(m_axis.roundTo) ||
                   zivParseNumberText(m_axis.roundTo, dialog.text(id)) == 0;
        case kMinimum:
            return m_axis.SetMinValueText(dialog.text(id)) == kGraphDone;
        case kMaximum:
            return m_axis.SetMaxValueText(dialog.text(id)) == kGraphDone;
        case kLabelEvery:
            return takeCount(id, m_axis.labelEveryN);
        default:
            return takeCount(id, id == kMajorNumber ? m_axis.majorDivisions : m_axis.minorDivisions);
        }
    }

    // Returns the control at fault, or 0 when the page is in order. The minimum stands for both
    // limits, since they are set as a pair.
    int check() override {
        if (!takeEntry(kRoundTo))
            return kRoundTo;
        // Limits as their format shows them may be rounded, or not read back at all.
        const bool areAsShown = limitTexts() == m_shownLimits && m_shownLimits.first != m_shownLimits.second;
        // Untouched limits are skipped: 0 and 100 shown and still there leave the axis alone,
        // while 0 and 50 are set together. Two equal texts, empty ones included, do not count as
        // untouched, so SetMinMaxText gets to judge them.
        if (hasLimits() && !areAsShown &&
            m_axis.SetMinMaxText(dialog.text(kMinimum), dialog.text(kMaximum)) != kGraphDone)
            return kMinimum;
        for (const int edit : {kMajorNumber, kMinorNumber, kLabelEvery})
            if (!takeEntry(edit))
                return edit;
        return 0;
    }

    BGRAXIS& m_axis;
    std::pair<std::u16string, std::u16string> m_shownLimits, m_savedLimits;
};

} // namespace

std::unique_ptr<BGRPage> zivMakeAxisPage(BGRAxisKind kind, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder) {
    return std::make_unique<AxisPage>(kind, copy, holder);
}
