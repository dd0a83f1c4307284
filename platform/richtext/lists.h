// The numbers of lists. They are counted whenever a text is read or comes out of the editor, so that they go on behind
// an item that somebody added.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

struct CVRichText;

struct CVListLevel {
    enum Numbers {
        decimal,
        upperRoman,
        lowerRoman,
        upperLetters,
        lowerLetters,
        twoDigits = 22,
        bullet = 23,
        none = 255
    };
    int numbers = decimal; // may be another one of RTF's, which nobody here can count
    int start = 1;
    std::u16string text; // of the marker; U+0000 to U+0008 stand for the numbers of the levels
    std::optional<int> leftIndent = {}, firstIndent = {};

    bool operator==(const CVListLevel&) const = default;
};

struct CVRichList {
    std::vector<CVListLevel> levels;
    int counter = 0;          // lists with the same one count on
    bool isByMarkers = false; // its document only shows markers, and does not tell what makes them
};
using CVRichLists = std::map<int, CVRichList>;

// Finds the lists of items that have a marker alone, and counts all items.
void cvFindLists(CVRichText&);
void cvCountItems(CVRichText&);
// Also for page numbers.
std::u16string cvListNumber(int number, int numbers);
