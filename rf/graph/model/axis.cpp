/*
 * Keeps the range, rounding unit and label format of one axis in step with the type of its data.
 * That type decides which limits count: minimum and maximum for numbers, the two RFValue limits
 * for dates and times, none for texts. The setters check a new limit against the other before they
 * store anything, so a refused call leaves the old range whole. Limits given as text are first
 * read in the type of the axis and then checked in the same way.
 */
#include "rf/graph/model/axis.h"

#include "rf/graph/model/graph_values.h"

#include <cmath>

bool zivUnitFitsType(BGRUnit unit, RFValueType type) {
    // Relies on the order of BGRUnit: a date takes the units from years to days, a time only the
    // finer ones, a datetime both.
    if (unit >= BGRUnit::years && unit <= BGRUnit::microseconds)
        return type == RFValueType::datetime || type == (unit <= BGRUnit::days ? RFValueType::date : RFValueType::time);
    return unit == BGRUnit::automatic || (unit == BGRUnit::numbers && type == RFValueType::number) ||
           (unit == BGRUnit::texts && type == RFValueType::string);
}

BGRAXIS::BGRAXIS(BGRAxisKind kind, const QMCPPDRAWCONTEXT& colors, const QMCPPDISPLAYDEF& text)
    : kind(kind), colors(colors), titleText(text), labelText(text), shadeBackEdge(kind == BGRAxisKind::category) {
    if (kind != BGRAxisKind::value)
        return;
    // Only the value axis starts with numbers and a range, 0 to 100; the other kinds start with
    // texts and both limits 0.
    maximum = 100;
    originLine = BGRLineStyle::solid;
    m_dataType = RFValueType::number;
    labelText.keepDisplayFormat(labelText.displayFormat(), m_dataType);
}

void BGRAXIS::takeDataType(RFValueType type) {
    m_dataType = type;
    m_roundToUnit = type == RFValueType::string   ? BGRUnit::texts
                    : type == RFValueType::number ? BGRUnit::numbers
                                                  : BGRUnit::automatic;
    labelText.keepDisplayFormat(labelText.displayFormat(), type);
}

static constexpr std::u16string_view kNoLimit = u"This is no value that the axis could end at.",
                                     kWrongOrder = u"The lowest value of an axis must lie below its highest.";

int BGRAXIS::SetRoundToUnit(BGRUnit unit) {
    if (!zivUnitFitsType(unit, m_dataType))
        return zivRefuse(u"The values of the axis are not rounded to this unit.");
    m_roundToUnit = unit;
    return kGraphDone;
}

void BGRAXIS::ApplyTypeDefaults(BGRBaseType base) {
    // The category axis stands upright for bars, the value axis for the other base types; a series
    // axis is never turned.
    const bool isUpright = kind == (base == BGRBaseType::bar ? BGRAxisKind::category : BGRAxisKind::value);
    titleText.font.escapement = titleText.fontOrientation = isUpright ? 900 : 0;
    titleText.alignment = BGRAlignment::centre;
    if (kind != BGRAxisKind::category || base != BGRBaseType::scatter)
        return;
    if (m_dataType == RFValueType::string)
        takeDataType(RFValueType::number);
    majorDivisions = 0;
    // With a minimum of 0 the axis ends at 100 whatever its maximum was; a range of 250 to 400 is
    // left alone.
    maximum = minimum < 100 ? 100 : maximum;
    originLine = BGRLineStyle::solid;
}

int BGRAXIS::SetMinMaxValue(double lowest, double highest) {
    if (m_dataType != RFValueType::number)
        return kGraphUnchanged;
    // NaN fails the finite test; the comparison alone would let it through. SetMinValue and
    // SetMaxValue pass the other limit unchanged, so going from 0 to 100 to 200 to 300 needs both
    // at once: a minimum of 200 alone is refused.
    if (!std::isfinite(lowest) || !std::isfinite(highest) || lowest >= highest)
        return zivRefuse(kWrongOrder);
    minimum = lowest;
    maximum = highest;
    return kGraphDone;
}

int BGRAXIS::SetMinDateTime(const RFDateTime& dateTime) {
    const RFValue value = zivValueOf(dateTime);
    if (value.isNull())
        return ShrNoteReason(kNoLimit), -2;
    if (!maximumDateTime.isNull() && zivCompareValues(value, maximumDateTime) >= 0)
        return ShrNoteReason(kWrongOrder), -3;
    minimumDateTime = value;
    return kGraphDone;
}

int BGRAXIS::SetMaxDateTime(const RFDateTime& dateTime) {
    const int result = setLimits(minimumDateTime, zivValueOf(dateTime));
    // A missing minimum stays -1, so the minimum has to be set first; -2 and -3 of setLimits
    // become -3 and -4.
    return result < -1 ? result - 1 : result;
}

int BGRAXIS::SetMinMaxDateTime(const RFDateTime& lowest, const RFDateTime& highest) {
    return setLimits(zivValueOf(lowest), zivValueOf(highest));
}

int BGRAXIS::SetMinMaxText(std::u16string_view lowest, std::u16string_view highest) {
    if (m_dataType == RFValueType::string)
        return zivRefuse(u"An axis of texts has no limits.");
    // A text that cannot be read becomes null, which setLimits answers with -1 or -2.
    return setLimits(zivValueFromText(lowest, m_dataType).value_or(RFValue()),
                     zivValueFromText(highest, m_dataType).value_or(RFValue()));
}

int BGRAXIS::setLimitText(std::u16string_view text, bool isMinimum) {
    if (m_dataType == RFValueType::string)
        return kGraphUnchanged;
    const RFValue value = zivValueFromText(text, m_dataType).value_or(RFValue());
    if (value.isNull())
        return zivRefuse(kNoLimit);
    if (m_dataType == RFValueType::number)
        return (isMinimum ? SetMinValue(value.view().number) : SetMaxValue(value.view().number)) == kGraphDone
                   ? kGraphDone
                   : -2;
    const RFValue& other = isMinimum ? maximumDateTime : minimumDateTime;
    // While the other limit is null there is nothing to compare with, so here, unlike in
    // SetMaxDateTime, a maximum may come first.
    if (!other.isNull() && zivCompareValues(value, other) != (isMinimum ? -1 : 1))
        return ShrNoteReason(kWrongOrder), -2;
    (isMinimum ? minimumDateTime : maximumDateTime) = value;
    return kGraphDone;
}

int BGRAXIS::setLimits(const RFValue& lowest, const RFValue& highest) {
    if (lowest.isNull() || highest.isNull())
        return ShrNoteReason(kNoLimit), lowest.isNull() ? -1 : -2;
    if (zivCompareValues(lowest, highest) >= 0)
        return ShrNoteReason(kWrongOrder), -3;
    if (lowest.type() == RFValueType::number)
        return SetMinMaxValue(lowest.view().number, highest.view().number);
    minimumDateTime = lowest;
    maximumDateTime = highest;
    return kGraphDone;
}

std::optional<std::u16string> BGRAXIS::limitText(double number, const RFValue& dateTime) const {
    if (m_dataType == RFValueType::string)
        return std::nullopt;
    return m_dataType == RFValueType::number ? zivFormatNumberDefault(number) : labelText.Format(dateTime).text;
}
