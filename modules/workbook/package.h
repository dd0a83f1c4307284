// What xlsx and xlsb are alike in: a package of one sheet, its styles, and the XML that tells where they stand.
#pragma once

#include "runtime/storage/packed_content.h"

#include <string>
#include <string_view>

std::string xmlPart(const std::string& root, const std::string& schema, const std::string& content);

// What comes before the rows is known when the last one is there.
class SheetRows {
public:
    void add(std::string_view bytes);
    ShrPackedContent& all();

private:
    ShrPackedContent m_packed;
    std::string m_bytes; // that it has not got yet
};

struct WorkbookParts {
    std::string ending; // of their names
    std::string types;  // the elements that tell what each of them is
    std::string book, styles;
    std::string sheet; // up to its rows
};
// False leaves an older file as it was.
bool writePackage(std::u16string_view file, const WorkbookParts& parts, SheetRows& rows);
