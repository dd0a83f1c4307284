// What all generated reports have around their rows: a title, and at the foot the day and the number of the page.
#pragma once

#include "app/finishing/sheet.h"

#include <string>

constexpr int kUsualPoints = 9, kFooterPoints = 8;
constexpr int kDark = 0x404040, kPale = 0xd8d8d8, kGrey = 0x606060;

struct Look {
    int points = kUsualPoints;
    bool isBold = false;
    int alignment = 0; // 0 left, 1 right
    int color = 0;

    std::string attributes() const;
};

// Give the height that they take.
double addTitle(Sheet&, const std::string& title, double room, const std::string& band = "header");
double addFooter(Sheet&, double room);
void addPageNumber(Sheet&, const Place&, int alignment);
