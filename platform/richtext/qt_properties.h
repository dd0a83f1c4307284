// For qt_document.cpp and qt_formats.cpp.
#pragma once

#include <QTextFormat>

// What Qt's formats have no place for.
enum CVTextProperty {
    kHalfPoints = QTextFormat::UserProperty,
    kFamily,
    kOthers,
    kField,
    kResult, // what a field showed last
    kSwitches,
    kPicture,
    kKept,
    kRow, // of a table, without its texts
    kList,
    kListLevel,
    kFirstIndent,  // of an item
    kUnseenBefore, // space between paragraphs that join
    kUnseenAfter,
    kOnPaper,
    kLineColor, // around a paragraph
    kLeaders,   // of its tab stops, one character for each
    kParagraph, // its place among those that the document was filled with
    kLabel      // of a field, or of what is kept; letters that are typed beside it inherit this, too
};
