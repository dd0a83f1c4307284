// Asks for a file to open or to save.
#pragma once

#include "platform/windows/parent.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct CVFileType {
    std::u16string name, pattern; // "CSV", "*.csv"
    bool hasChoice = true;        // the further list applies to it
};
// From "CSV|*.csv|Text|*.txt|".
std::vector<CVFileType> cvFileTypes(std::u16string_view list, char16_t separator);

struct CVFileAnswer {
    std::u16string file = {}; // a saved file without an ending gets that of its type
    int type = 0;
    int choice = 0; // -1 in the answer when the type has none
    bool isTicked = false;
};

struct CVFileQuestion {
    std::u16string title = {};
    bool isSaving = false; // asks before a file is replaced; otherwise the file must exist
    std::vector<CVFileType> types = {};
    bool isOneOfTypes = false; // a saved file that is called like none of them gets the ending of the chosen one
    CVFileAnswer start = {};
    // Each of these shows only when it is given: a further list, a check box, a Help button.
    std::u16string choiceLabel = {};
    std::vector<std::u16string> choices = {};
    std::u16string checkBoxLabel = {};
    std::function<void()> help = {};
};

// The numbers of those controls
inline constexpr int kFileTypeList = 1136, kFileChoiceList = 111, kFileCheckBox = 2002, kFileHelpButton = 1038;

// Nothing when the user gives up, or nobody is there.
std::optional<CVFileAnswer> cvAskForFile(const CVFileQuestion& question, const CVParent& owner = {});
