// Lists of a dialog between which entries are dragged, or sent by keys. Each is a report of the library "typ" whose
// first column holds the entries. A marker shows where the dragged one would land.
#pragma once

#include "rf/control/dialogs/placed_report.h"

#include <map>

class RFDragLists {
public:
    struct Spot {
        int list = 0; // the number of its control; 0: outside all that take entries
        int row = 0;  // from 1
    };
    // Called for keys and for the mouse. These functions may throw when the dialog's report ends.
    struct Listener {
        std::function<void(Spot from, Spot before)> dropped;
        std::function<void(Spot)> doubleClicked;
    };

    RFDragLists(const RFExtensions&, CVDialog&, Listener);
    // The key sends entries of the other lists to the end of this one; without one it takes none.
    void add(int place, std::u16string_view definition, CVKey sendsHere = CVKey::none);

    RFPlacedReport& operator[](int list) const { return *m_lists.at(list).report; }
    int count(int list) const;
    std::u16string text(Spot, int column = 1) const;
    void setText(Spot, std::u16string_view text, int column = 1);
    int insert(Spot before, std::u16string_view text); // row 0: at the end. Gives its row.
    void move(Spot from, int beforeRow);               // within its list
    void remove(Spot);
    void select(Spot); // and no other

private:
    struct List {
        std::unique_ptr<RFPlacedReport> report;
        CVKey sendsHere;
    };

    int hear(int list, RFEventCode);
    bool takeKey(int list, CVKey, bool isControlHeld);
    void fitToWidth(int list);
    Spot track(CVPoint inDraggedList);
    void showMarker(int list, std::optional<int> line);

    const RFExtensions& m_extensions;
    CVDialog& m_dialog;
    const Listener m_listener;
    const int m_rowHeight;
    Spot m_dragged;
    std::map<int, List> m_lists;
};
