// What xlsx and xlsb are alike in: a package of one sheet, its styles, and the XML that tells where they stand.
#pragma once

#include "platform/files.h"

#include <string>
#include <string_view>

std::string xmlPart(const std::string& root, const std::string& schema, const std::string& content);

// What comes before the rows is known when the last one is there: they wait in a file.
class SheetRows {
public:
    void add(std::string_view bytes);
    std::string path(); // of the file, with all of them; empty when something failed

private:
    void write();

    CVScratchFile m_file;
    std::string m_bytes; // that are not written yet
    bool m_isSound = true;
};

struct WorkbookParts {
    std::string ending; // of their names
    std::string types;  // the elements that tell what each of them is
    std::string book, styles;
    std::string sheet; // up to its rows
};
// False leaves an older file as it was.
bool writePackage(std::u16string_view file, const WorkbookParts& parts, SheetRows& rows);
