// Made-up data, by which people judge the looks of a chart that has none yet.
#include "rf/engine/report/messages.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"

namespace {

constexpr int kSeries = 3, kPoints = 5;
constexpr std::u16string_view kTestNames[kSeries] = {u"Unix", u"Mac", u"Windows"};
constexpr std::u16string_view kCategoryTexts[kPoints] = {u"A", u"B", u"C", u"D", u"E"};
constexpr double kCategoryNumbers[kSeries][kPoints] = {
    {10, 20, 30, 40, 50}, {10, 45, 30, 62, 17}, {82, 52, 12, 61, 32}};
constexpr double kValues[kSeries][kPoints] = {
    {250, 150, 200, 130, 100}, {500, 450, 300, 200, 175}, {689, 721, 823, 893, 949}};

// Series and point count from 0.
RFValue sampleValue(RFValueType type, const double (&numbers)[kSeries][kPoints], int series, int point) {
    // Dates and times are made from the indices and ignore the table: series 2 and point 4 give
    // year 1997, month 5 and hour 14. Texts are the same in every series.
    if (rfIsDateTime(type))
        return zivValueOf(
            RFValueView::ofDateTime(RFDateTime::dateTime(1995 + series, point + 1, 1, 8 + point + series, 0, 0), type));
    return type == RFValueType::string ? RFValueView::ofText(kCategoryTexts[point])
                                       : RFValueView::ofNumber(numbers[series][point]);
}

} // namespace

void BGRGRAPH::createSampleData(BGRSampleData kind) {
    Reset(BGRReset::all);
    const bool isTest = kind == BGRSampleData::test;
    // The test data of a pie is cut to one series, like the kind that asks for one.
    const int count = kind == BGRSampleData::oneSeries || (isTest && m_baseType == BGRBaseType::pie) ? 1 : kSeries;
    for (int row = 0; row < count; row++) {
        BGRSERIES& series = *GetSeries(
            AddSeries(isTest ? std::u16string(kTestNames[row]) : rfLoadMessage(RFMessage::sampleSeriesNames + row)));
        for (int point = 0; point < kPoints; point++) {
            // Outside scatter graphs each series takes its x from row 0, so that all of them share
            // the same five categories.
            const RFValue x = sampleValue(categoryAxis.dataType(), kCategoryNumbers,
                                          m_baseType == BGRBaseType::scatter ? row : 0, point);
            series.InsertItemValues(0, &x, sampleValue(valueAxis.dataType(), kValues, row, point));
        }
    }
    // Set last, so that the kind stands whatever the reset and the inserts do to this field.
    m_sampleData = kind;
}

// Makes the data again from the present axis types and graph type, and tells whether the chart
// shows sample data. The kind is passed by value, so the reset cannot change it on the way.
bool BGRGRAPH::RefreshSampleData() {
    if (m_sampleData != BGRSampleData::none)
        createSampleData(m_sampleData);
    return m_sampleData != BGRSampleData::none;
}
