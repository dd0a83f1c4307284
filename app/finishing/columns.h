// What the columns of a select are, as far as their names and types tell.
#pragma once

#include "app/report.h"

struct SelectedColumn {
    std::string name, headingObject;
    std::u16string heading;
    bool isNumber = false, isWhole = false;
    bool isText = false, isMoment = false;
    bool adds = false;     // a total of it says something
    bool isAnswer = false; // yes or no
    bool isMean = false;
    int groupLevel = 0; // of the group that it heads; 0 for a column of the rows
};

std::vector<SelectedColumn> selectedColumns(const Report&);

// The format for its values, or none when it has a good one. Years are written in full, as people are born in 1926.
std::string formatFor(const Report&, const SelectedColumn&);
std::string dateFormat(const Report&);
