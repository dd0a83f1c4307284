// What the columns of a select are, as far as their names and types tell.
#pragma once

#include "app/report.h"

inline constexpr const char* kAnswerFormat = "\\Y\\e\\s;\\Y\\e\\s;\\N\\o";
inline constexpr const char* kKeyFormat = "0";

bool isWhole(const std::string& type);

struct SelectedColumn {
    std::string name, headingObject;
    std::u16string heading;
    bool isNumber = false, isWhole = false;
    bool isText = false, isMoment = false;
    bool adds = false;      // a total of it says something
    bool isMeasure = false; // an average of it does
    bool isAnswer = false;  // yes or no
    int groupLevel = 0;     // of the group that it heads; 0 for a column of the rows
};

SelectedColumn selectedColumn(const Report&, const std::string& name);
std::vector<SelectedColumn> selectedColumns(const Report&); // those that are shown

// The format for its values, or none when it has a good one.
std::string formatFor(const Report&, const SelectedColumn&);
