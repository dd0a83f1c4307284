// What the parts of a document are to those who hear it read aloud. Pages are painted in any order; the elements stand
// in the order in which people read, and each page says which of them it draws.
#pragma once

#include <cstdint>
#include <string>

enum class CVElementKind : std::int8_t {
    section,
    heading,
    paragraph,
    span,
    picture,
    table,
    row,
    headerCell,
    lineHeaderCell,
    cell
};

// Of a table in a text. Tables and rows count through the whole text.
struct CVTextCell {
    const CVTextCell* around; // of a table in a cell
    int table, row, column, columns;
};

// Elements are known by their numbers: 1 is the first of the document, whatever page it came with.
struct CVElement {
    int parent = 0; // a lower number, or 0 for the document itself
    CVElementKind kind = CVElementKind::paragraph;
    int level = 1;             // of a heading
    int columns = 1;           // that a cell takes
    std::u16string words = {}; // read instead of what is drawn
};
