// One named row of points. Points count from 1; between them there may be gaps, where no point is.
#pragma once

#include "rf/graph/model/graph_codes.h"
#include "rf/graph/model/graph_colors.h"
#include "runtime/value/value.h"

#include <memory>
#include <optional>
#include <span>
#include <vector>

class BGRGRAPH;

// How a point looks by itself; the rest is as in its series. BGRSERIES tells what that comes to.
struct BGRPointLook {
    std::optional<QMCPPDRAWCONTEXT> colors;
    std::optional<uint32_t> lineColor;
    int32_t symbol = kAsSeries, lineType = kAsSeries;
    int32_t explodePercent = 0;                // of a slice: 0 to 500
    int32_t transparency = -1, labelling = -1; // -1: as the series
};

// There may be millions, and few have a look of their own.
struct BGRITEM {
    std::unique_ptr<RFValue> x; // of scatter graphs; elsewhere the category counts
    RFValue y;
    std::unique_ptr<BGRPointLook> ownLook = nullptr;

    bool isNull() const { return y.isNull(); }
    const BGRPointLook& look() const {
        static const BGRPointLook asSeries;
        return ownLook ? *ownLook : asSeries;
    }
    BGRPointLook& lookToChange() {
        if (!ownLook)
            ownLook = std::make_unique<BGRPointLook>();
        return *ownLook;
    }
};

class BGRSERIES {
public:
    // The name is without the overlay prefix.
    BGRSERIES(BGRGRAPH&, std::u16string_view name);
    // The points come without their explosion, transparency, and labelling.
    BGRSERIES(BGRGRAPH&, const BGRSERIES& source, int position);

    const std::u16string& name() const { return m_name; }
    std::u16string label; // what legend and axis show

    // Looks. Whoever changes them marks the chart.
    QMCPPDRAWCONTEXT colors;
    std::optional<uint32_t> lineColor;
    int32_t symbol = 0, lineType = 0;
    bool isOverlay = false; // drawn as a line over areas, bars or columns
    int32_t transparency = 0, labelling = 0;

    int SetBitmapEnum(int symbol);
    int SetOverlay(bool isOverlay, int position);
    void SetTransparency(int percent);
    void setLabelling(int isOn);
    void ApplyGraphTypeDefaults(int position);

    // What counts for a point
    const QMCPPDRAWCONTEXT& colorsOf(const BGRITEM& point) const {
        return point.look().colors ? *point.look().colors : colors;
    }
    // The same, but the slices of a pie that have no colour of their own take those of the palette.
    QMCPPDRAWCONTEXT shownColorsOf(const BGRITEM&, int position) const;
    uint32_t lineColorOf(const BGRITEM&) const;
    int symbolOf(const BGRITEM& point) const { return point.look().symbol == kAsSeries ? symbol : point.look().symbol; }
    int lineTypeOf(const BGRITEM& point) const {
        return point.look().lineType == kAsSeries ? lineType : point.look().lineType;
    }
    int transparencyOf(const BGRITEM& point) const {
        return point.look().transparency < 0 ? transparency : point.look().transparency;
    }
    int labellingOf(const BGRITEM& point) const {
        return point.look().labelling < 0 ? labelling : point.look().labelling;
    }

    // Points (series_points.cpp). Those that store one give its number; 0 as a position is the end. With an x the
    // category is found or made, except in scatter graphs.
    int GetItemCount() const { return int(m_items.size()); }
    BGRITEM* GetItem(int position) const {
        return size_t(position) - 1 < m_items.size() ? m_items[size_t(position) - 1].get() : nullptr;
    }
    int InsertItemValues(int position, const RFValue* x, RFValue y);
    int SetItemValues(int position, const RFValue* x, RFValue y); // an unknown category replaces the one there
    int InsertItem(int position, std::u16string_view category, double y);
    int SetItem(int position, std::u16string_view category, double y);
    int InsertItemDouble(int position, double x, double y);
    int SetItemDouble(int position, double x, double y);
    // The value alone, or x and value. Values of another type than the axes hold start the chart anew.
    int InsertItemObData(int position, std::span<const RFValue> values) { return storeOfHost(position, values, true); }
    int SetItemObData(int position, std::span<const RFValue> values) { return storeOfHost(position, values, false); }
    int SetItemNull(int position);
    int DeleteItem(int position);
    void DeleteAllItems() { m_items.clear(); }
    int SetItemBitmapEnum(int position, int symbol);

    // For the list of categories
    void InsertEmptyItem(int position);
    void removeEntry(int position);
    void reorder(std::span<const int> order); // where each point stood before, from 0

    // What a point adds to totals: its number, its position for a date or time, 0 for none.
    double termAt(int position) const;
    double GetTotal() const;

private:
    friend class BGRGRAPH;

    bool isScatter() const;
    bool canReach(int position) const;
    BGRITEM& makeItem(int position); // or the one that is there
    int store(int position, const RFValue* x, RFValue y);
    int storeOfHost(int position, std::span<const RFValue> values, bool inserts);

    BGRGRAPH& m_graph;
    std::u16string m_name;
    std::vector<std::unique_ptr<BGRITEM>> m_items;
};

double zivSeriesPositiveSum(const BGRSERIES&);

// A name that begins with "@OVERLAY" and a tab, in any case, is that of an overlay series.
struct BGRSeriesName {
    std::u16string_view name;
    bool isOverlay;
};
BGRSeriesName zivSplitOverlayName(std::u16string_view);
