/*
 * Puts the parts of a workbook into one zip file, in the same way for XML and for binary records.
 * writePackage takes the finished parts, adds the list of content types and the relationships that
 * lead from the package to the book and from the book to its sheet and styles. The rows travel
 * apart from the rest: SheetRows hands them on in pieces while they are added, and they go into
 * the entry of the sheet behind its beginning.
 */
#include "modules/workbook/package.h"

#include "runtime/storage/zip_file.h"

#include <initializer_list>
#include <utility>

namespace {

std::string relationships(std::initializer_list<std::pair<std::string, std::string>> kindsAndTargets) {
    std::string entries;
    // Ids count from rId1 in the order of the list, and the books name their sheet by rId1, so the
    // worksheet has to stay first.
    int id = 0;
    for (const auto& [kind, target] : kindsAndTargets)
        entries += "<Relationship Id=\"rId" + std::to_string(++id) +
                   R"(" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/)" + kind +
                   "\" Target=\"" + target + "\"/>";
    return xmlPart("Relationships", "package/2006/relationships", entries);
}

} // namespace

std::string xmlPart(const std::string& root, const std::string& schema, const std::string& content) {
    return R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)"
           "\n<" +
           root + R"( xmlns="http://schemas.openxmlformats.org/)" + schema + "\">" + content + "</" + root + ">";
}

void SheetRows::add(std::string_view bytes) {
    constexpr size_t kPiece = 1 << 18;
    m_bytes += bytes;
    if (m_bytes.size() >= kPiece)
        m_packed.add(std::exchange(m_bytes, {}));
}

ShrPackedContent& SheetRows::all() {
    // What is left may be less than a piece and would be missing without this.
    m_packed.add(std::exchange(m_bytes, {}));
    return m_packed;
}

bool writePackage(std::u16string_view file, const WorkbookParts& parts, SheetRows& rows) {
    const std::string book = "workbook." + parts.ending, styles = "styles." + parts.ending,
                      sheet = "worksheets/sheet1." + parts.ending;
    const ShrZipEntry entries[] = {
        {"[Content_Types].xml", xmlPart("Types", "package/2006/content-types", parts.types)},
        {"_rels/.rels", relationships({{"officeDocument", "xl/" + book}})},
        {"xl/" + book, parts.book},
        {"xl/_rels/" + book + ".rels", relationships({{"worksheet", sheet}, {"styles", styles}})},
        {"xl/" + styles, parts.styles},
        {"xl/" + sheet, parts.sheet, &rows.all()},
    };
    return ShrWriteZip(file, entries);
}
