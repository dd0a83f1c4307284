// The list that drops down from an item. It never gets the keyboard focus: the editor keeps that and calls these
// functions. Entries count from 0 among those that are shown; -1 is none.
#pragma once

#include "platform/windows/window.h"

#include <string>
#include <string_view>

class RFChoiceList {
public:
    virtual ~RFChoiceList() = default;

    virtual int count() = 0;
    virtual std::u16string text(int index) = 0;
    virtual std::u16string code(int index) = 0; // the value that it stands for; "null!" for null
    virtual int findCode(std::u16string_view code) = 0;
    virtual bool showsCodes() { return false; } // beside the texts, so that users learn the codes

    virtual int current() = 0;
    virtual void select(int index) = 0;
    virtual void reveal(int index) = 0; // scrolls to it
    // Shows only entries that contain the text, ignoring case. An empty text shows all again.
    virtual void setFilter(std::u16string_view text) = 0;

    virtual CVWindow* window() = 0; // none when the list has been taken away
    virtual bool isOpen() = 0;
    virtual int wantedHeight() = 0; // without the border
    virtual void turnWheel(int angle) = 0;

    int findText(std::u16string_view text);
    // Searches from one entry up to another, ignoring case.
    int findPrefix(std::u16string_view prefix, int from = 0, int end = INT32_MAX);
    int findCodePrefix(std::u16string_view prefix);
};

// How high a list can be without covering its item.
int rfRoomBeside(const CVWindow& window, const CVRect& item);
// On the screen below an item of the window, or above it when there is no room; never beyond that monitor.
CVRect rfPlaceDropDown(const CVWindow& window, const CVRect& item, CVSize size, bool endsWithItem);
