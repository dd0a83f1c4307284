// What a live page lets its users do: its fields, its buttons and its rows. Whatever a browser posts is judged by this.
#pragma once

#include "rf/output/web/page_context.h"
#include "rf/output/web/page_elements.h"
#include "rf/output/web/script/client_script.h"

#include <functional>
#include <set>

class RFColumnGob;

class RFPageOffer {
public:
    explicit RFPageOffer(const RFWebGenArgs&, int firstRow = 0); // of the page

    bool letsEdit() const; // anything
    // In some row at some time. What it never lets its users do is for its host alone.
    bool mayLetType(int column) const;
    bool mayLetDelete() const;
    // The column has a field in that row, which counts from 0.
    bool hasField(int column, int row) const;
    // One of its fields there can give the value: a list, buttons or a box that have it, or one into which it is typed.
    bool canGive(int column, int row, const RFValueView&) const;
    // What a button in the detail band offers counts for its own row alone; without a row that of any will do. Actions
    // that only change what is shown need no button, nor does saving what was typed into fields: a host may have its
    // own.
    bool hasButton(RFWebKeyword action, int row = -1) const;
    // It stays as it is, since `protect` shuts all of its fields.
    bool isLocked(int row) const;
    // How many new rows may still come before some are saved: each makes the next page longer.
    int roomForNewRows() const;

private:
    bool hasFields() const;
    bool hasFieldThat(int column, int row, const std::function<bool(const RFColumnGob&)>& is) const;
    bool hasButtonIn(RFWebKeyword action, int row) const;
    const std::set<int32_t>& rowsOf(const RFBand&) const;

    RFInstance& m_instance;
    const RFWebGenArgs m_args;
    const RFClientScript m_script;
    const RFWebElements m_elements;
    const int m_firstRow;
    mutable std::optional<std::map<const RFBand*, std::set<int32_t>>> m_rows; // that bands stand for, by their ids
};
