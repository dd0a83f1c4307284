// What hosts and people say about one axis of a chart. Whoever changes it marks the chart as dirty.
#pragma once

#include "rf/graph/model/display_definition.h"
#include "runtime/value/value.h"

class BGRAXIS {
public:
    BGRAXIS(BGRAxisKind, const QMCPPDRAWCONTEXT& colors, const QMCPPDISPLAYDEF& text);

    BGRAxisKind kind;
    BGRObjectKind GetObjectCode() const { return BGRObjectKind(int(BGRObjectKind::seriesAxis) + int(kind)); }
    QMCPPDRAWCONTEXT colors;

    std::u16string title;
    QMCPPDISPLAYDEF titleText, labelText;
    int16_t labelEveryN = 0;

    // The range. While it is automatic, scaling writes here what it found.
    int32_t autoScale = 1;
    double minimum = 0, maximum = 0;          // of numbers
    RFValue minimumDateTime, maximumDateTime; // null: none yet
    double roundTo = 0;
    uint16_t majorDivisions = 0, minorDivisions = 0; // 0: automatic
    BGRValueKind valueKind = BGRValueKind::actual;
    BGRScale scale = BGRScale::linear;

    BGRLineStyle frame = BGRLineStyle::solid, primaryLine = BGRLineStyle::solid, secondaryLine = BGRLineStyle::none;
    BGRLineStyle majorGridLine = BGRLineStyle::none, minorGridLine = BGRLineStyle::none;
    BGRLineStyle dropLines = BGRLineStyle::none, originLine = BGRLineStyle::none;
    BGRTick majorTick = BGRTick::outside, minorTick = BGRTick::none;
    int32_t shadeBackEdge = 0;

    RFValueType dataType() const { return m_dataType; }
    // Unit and format follow. The data are the chart's business: see BGRGRAPH::SetDataType.
    void takeDataType(RFValueType);
    BGRUnit roundToUnit() const { return m_roundToUnit; }
    int SetRoundToUnit(BGRUnit);
    // The title of an upright axis is turned.
    void ApplyTypeDefaults(BGRBaseType);

    // Limits. The minimum stays below the maximum; a refusal changes nothing. 1: the axis holds no such values.
    int SetMinValue(double value) { return SetMinMaxValue(value, maximum); }
    int SetMaxValue(double value) { return SetMinMaxValue(minimum, value); }
    int SetMinMaxValue(double lowest, double highest);
    int SetMinDateTime(const RFDateTime&);                       // -2 no such day, -3 too late
    int SetMaxDateTime(const RFDateTime&);                       // -1 no minimum yet, -3 no such day, -4 too early
    int SetMinMaxDateTime(const RFDateTime&, const RFDateTime&); // -1, -2 no such day, -3 in the wrong order
    int SetMinMaxText(std::u16string_view lowest, std::u16string_view highest);        // likewise
    int SetMinValueText(std::u16string_view text) { return setLimitText(text, true); } // -1 no value, -2 too large
    int SetMaxValueText(std::u16string_view text) { return setLimitText(text, false); }
    // Nothing for an axis of texts.
    std::optional<std::u16string> GetMinValueText() const { return limitText(minimum, minimumDateTime); }
    std::optional<std::u16string> GetMaxValueText() const { return limitText(maximum, maximumDateTime); }

private:
    std::optional<std::u16string> limitText(double number, const RFValue& dateTime) const;
    int setLimitText(std::u16string_view, bool isMinimum);
    int setLimits(const RFValue& lowest, const RFValue& highest);

    RFValueType m_dataType = RFValueType::string;
    BGRUnit m_roundToUnit = BGRUnit::automatic;
};

bool zivUnitFitsType(BGRUnit, RFValueType);
