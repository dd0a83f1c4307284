// A report on the screen, with somebody in front of it. Rows are 20 pixels high below a header of 20; every column is
// 80 wide.
#pragma once

#include "include/rowframe/editing.h"
#include "rf/control/control_window.h"
#include "rf/control/edit/in_place_editor.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/scripted_user.h"

#include <gmock/gmock.h>

// Builds the small reports of the editing tests and lets a scripted user work in them. Columns
// described by this type go through formOf, which writes them into a definition; Form opens that
// definition in a hosted window and joins the user's mouse and keys with the report's answers.
// Positions for the mouse come from cell, which relies on the layout that formOf writes.
struct FormColumn {
    // Tests fill the fields by position, so their order matters: name, type, attributes of the
    // shown column, attributes of the table's column.
    std::string name, type = "char(20)";
    std::string object = {}, table = {}; // more attributes
};

inline std::u16string formOf(const std::vector<FormColumn>& columns, const std::string& rest,
                             const std::string& settings = {}, int rowHeight = 20) {
    std::string table, objects;
    // Ids count from 1 and give the places: x is 2, 84, 166 and so on, with 2 pixels between
    // columns.
    for (int id = 1; const FormColumn& column : columns) {
        table += "column=(type=" + column.type + " update=yes name=" + column.name + " dbname=\"" + column.name +
                 "\" " + column.table + ") ";
        // The tab sequence is 10 times the id unless the column's own attributes name one, as
        // tabsequence=0 does.
        objects +=
            "column(band=detail id=" + std::to_string(id) + " x=\"" + std::to_string(82 * (id - 1) + 2) +
            "\" y=\"1\" width=\"80\" height=\"" + std::to_string(rowHeight - 2) + "\" font.height=\"-9\" " +
            (column.object.find("tabsequence") == std::string::npos ? "tabsequence=" + std::to_string(10 * id) + " "
                                                                    : "") +
            column.object + ") ";
        ++id;
    }
    return ShrFromUtf8("release 25; rowframe(units=1 " + settings +
                       ") header(height=20) detail(height=" + std::to_string(rowHeight) +
                       ") footer(height=0) summary(height=0) table(" + table + ") " + objects + rest);
}

inline std::string button(const std::string& name, int action, const std::string& band, int x,
                          const std::string& more = {}) {
    return "button(name=" + name + " band=" + band + " text=\"&" + name + "\" action=\"" + std::to_string(action) +
           "\" x=\"" + std::to_string(x) + "\" y=\"1\" width=\"50\" height=\"18\" enabled=yes " + more + ") ";
}

// Rows and columns count from 1: cell(1, 2) is {112, 30}, halfway down the first row. This holds
// for rows 20 high that have not been scrolled.
inline CVPoint cell(int row, int column, int x = 30) {
    return {82 * (column - 1) + x, 20 * row + 10};
}

struct Form : ScriptedUser, HostedReport {
    explicit Form(std::u16string_view definition, uint32_t style = 0, uint32_t extendedStyle = 0)
        : HostedReport(definition, style | RF_VERTICAL_BAR, extendedStyle) {
        send(RF_WM_SHOWWINDOW, 1);
        press("Shift");
        // What was heard during opening is dropped, so a test finds only the events of its own
        // acts.
        heard.clear();
    }

    RFRowframeCtrl& control() const { return *rfWindowGetRowframeCtrl(window); }
    int64_t toEditor(uint32_t message, int64_t first = 0, int64_t second = 0) const {
        return rfSendMessage(RFWindow(send(RFM_GETEDITORWINDOW)), message, first, second);
    }
    std::string edited() const {
        char16_t text[200] = {};
        toEditor(RF_WM_GETTEXT, 200, std::bit_cast<int64_t>(&text));
        return ShrToUtf8(text);
    }
    std::pair<int, int> at() const { return {currentRow(), currentColumn()}; }
    bool isListOpen() const { return control().editor().isListOpen(); }

    using ScriptedUser::click, ScriptedUser::drag;
    // The using line keeps the base class's overloads in reach; these two would hide them
    // otherwise.
    void click(CVPoint point) { ScriptedUser::click(kWindow, point); }
    void drag(CVPoint from, CVPoint to) { ScriptedUser::drag(kWindow, from, kWindow, to); }
    // Without those of the moving mouse; they are forgotten then.
    std::vector<int> events() {
        std::erase(heard, RF_MOUSE_MOVED);
        // Leaves heard empty, so the next call gives only what has come since.
        return std::exchange(heard, {});
    }
};

inline int64_t address(const char16_t* text) {
    return std::bit_cast<int64_t>(text);
}

using At = std::pair<int, int>;
using testing::ElementsAre;
