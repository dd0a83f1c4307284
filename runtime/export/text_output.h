// A text file in any encoding, written in pieces as it grows.
#pragma once

#include "platform/files.h"
#include "runtime/export/job.h"

// What is added is held as UTF-8 until a piece is full.
class ShrTextOutput {
public:
    // Without a file, everything stays in text().
    ShrTextOutput(ShrExportJob& job, ShrEncoding encoding, CVOutputFile* file);

    ShrTextOutput& operator<<(std::string_view utf8) {
        m_size += utf8.copy(room(utf8.size()), utf8.size());
        return *this;
    }
    ShrTextOutput& operator<<(char c) {
        *room(1) = c;
        ++m_size;
        return *this;
    }
    ShrTextOutput& operator<<(std::u16string_view text);
    ShrTextOutput& operator<<(int number);
    void addQuoted(std::u16string_view text); // with its own double quotes doubled

    // For writing in place: room for so many bytes, and where they came to end.
    char* room(size_t count) {
        if (m_size + count > m_bytes.size())
            m_bytes.resize((m_size + count) * 2);
        return m_bytes.data() + m_size;
    }
    void filledTo(const char* end) { m_size = size_t(end - m_bytes.data()); }

    void endLine() {
        *this << "\r\n";
        if (m_size >= kPiece && m_file)
            flush();
    }
    std::string_view text() const { return {m_bytes.data(), m_size}; }
    bool commit();

private:
    static constexpr size_t kPiece = 1 << 17;
    void flush();

    ShrExportJob& m_job;
    const ShrEncoding m_encoding;
    CVOutputFile* const m_file;
    std::string m_bytes;
    size_t m_size = 0;
};
