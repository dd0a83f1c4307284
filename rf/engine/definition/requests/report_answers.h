// What a report tells about its present state, and about itself as a whole.
#pragma once

#include "rf/engine/report/rowframe.h"

// Rows about the report object. Names without an answer are known, but fail.
std::span<const RFAttribute> rfReportAnswers();

// A row for a function that makes a text of the report.
template <auto Answer>
constexpr RFAttributeCodec kAnswer = {nullptr,
                                      [](RFDescribeContext& context, const RFAttribute&, const void* member) {
                                          context.answerText(Answer(*rfattribute::ownerAs<RFRowframe>(member)));
                                      },
                                      nullptr};

template <auto Answer>
constexpr RFAttribute answer(std::u16string_view name) {
    return custom(name, kAnswer<Answer>).answersOnly();
}
