/*
 * Binds the outside 3-D chart module at the first request and keeps its entry points and one
 * session in a table shared by the whole process. Callers get a pointer to that table or null, and
 * the outcome is remembered, so later requests cost a lock and a comparison. The mutex guards both
 * the state and the filling of the table, so two threads cannot load at once. A reset affects the
 * next request only when the module was missing.
 */
#include "rf/graph/bridge/chart_module.h"

#include "platform/process/module.h"

#include <mutex>
#include <string>

namespace {

enum class State { untried, missing, unusable, ready };

std::mutex theMutex;
State theState = State::untried;
BGRChartModule theModule;

// Fills the table even when a name is not found, so entries may hold nulls after unusable. That is
// why zivLoadDirectXChart gives out the table only in the state ready.
State load(BGRChartModule& entries) {
    const CVModule module("voR3EVUZIV");
    if (!module)
        return State::missing;
    bool hasAll = true;
    // The function type is deduced from the pointer passed in, so the declarations in
    // BGRChartModule must match the module's real signatures.
    auto find = [&]<typename Function>(Function*& entry, const std::string& name) {
        entry = module.entry<Function>(("VOR3EVUZIV_" + name).c_str());
        hasAll &= entry != nullptr;
    };
    BGRChartModule::Handle (*createSession)() = nullptr;
    find(createSession, "CreateSession");
    find(entries.DestroyChart, "DestroyChart");
    find(entries.ShowChart, "ShowChart");
    find(entries.SetView, "SetView");
    find(entries.SetBkColor, "SetBkColor");
    find(entries.GetClickedObject, "GetClickedObject");
    find(entries.CreatePieChart, "CreatePieChart");
    find(entries.CreatePieChartSeries, "CreatePieChartSeries");
    find(entries.CreatePieSlice, "CreatePieSlice");
    auto findType = [&](const std::string& type, auto& chart, auto& series, auto& point) {
        find(chart, "Create" + type + "Chart");
        find(series, "Create" + type + "ChartSeries");
        find(point, "Create" + type);
    };
    findType("Column", entries.CreateColumnChart, entries.CreateColumnChartSeries, entries.CreateColumn);
    findType("Bar", entries.CreateBarChart, entries.CreateBarChartSeries, entries.CreateBar);
    findType("Line", entries.CreateLineChart, entries.CreateLineChartSeries, entries.CreateLine);
    findType("Area", entries.CreateAreaChart, entries.CreateAreaChartSeries, entries.CreateArea);
    const std::string axes[] = {"Series", "Category", "Values"};
    for (size_t axis = 0; axis < std::size(axes); axis++) {
        find(entries.createTic[axis], "CreateCartesianChart" + axes[axis] + "Tic");
        find(entries.createTitle[axis], "CreateCartesianChart" + axes[axis] + "AxisTitle");
    }
    // The session is asked for last, since createSession may be null until hasAll has proved
    // otherwise.
    entries.session = hasAll ? createSession() : nullptr;
    return entries.session ? State::ready : State::unusable;
}

} // namespace

const BGRChartModule* zivLoadDirectXChart() {
    const std::lock_guard lock(theMutex);
    if (theState == State::untried)
        theState = load(theModule);
    return theState == State::ready ? &theModule : nullptr;
}

void zivResetDirectXInstaller() {
    const std::lock_guard lock(theMutex);
    if (theState == State::missing)
        theState = State::untried;
}
