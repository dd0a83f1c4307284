// Forms, with a label before each value, and sheets of labels.
#pragma once

#include "app/report.h"

#include <string>

void layOutForm(Report& report, const std::string& title);
void layOutLabels(Report& report, const std::string& title);
