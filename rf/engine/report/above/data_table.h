// A report whose rows came from a table of the host's own has this among its states. Any of the calls runs host code.
#pragma once

struct RFInstance;

struct RFDataTableLink {
    bool isBound = false;  // the table hears of each change at once
    bool isLinked = false; // the table gets the changes with an update

    int (*update)(RFInstance&) = nullptr;
    void (*itemChanged)(RFInstance&, int row, int column) = nullptr;
    void (*rowFocusChanging)(RFInstance&, int newRow, int oldRow) = nullptr;
};
