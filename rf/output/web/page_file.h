// The file of a page. What stands at its top is known last, so the body waits on the disk and not in memory.
#pragma once

#include "platform/files.h"
#include "runtime/export/encoding.h"

class RFPageFile {
public:
    RFPageFile(CVOutputFile& file, ShrEncoding encoding) : m_file(file), m_encoding(encoding) {}

    // Pieces of the body should be this long. Each must end between two characters.
    static constexpr size_t kPiece = size_t(1) << 19;
    void keepBody(std::u16string_view piece);
    // Everything above the body; then the body is written, and what comes next stands behind it.
    void writeTop(std::u16string_view text);
    void write(std::u16string_view text);
    void fail() { m_isSound = false; } // something of the page is missing
    bool isSound() const { return m_isSound; }

private:
    std::string encoded(std::u16string_view text, bool isStart) const;

    CVOutputFile& m_file;
    const ShrEncoding m_encoding;
    std::optional<CVScratchFile> m_body; // of a long page
    bool m_hasStarted = false, m_isSound = true;
};
