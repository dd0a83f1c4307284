// Long content of an archive. It is packed in a thread of its own while it is being made, and waits on the disk, for
// what comes before it may be known last.
#pragma once

#include "platform/files.h"
#include "platform/process/steps.h"

#include <cstdint>
#include <memory>
#include <string>

struct z_stream_s;

class ShrPackedContent {
public:
    ShrPackedContent();
    ~ShrPackedContent();

    void add(std::string bytes);
    bool finish(); // false when something failed

    // Of all, once it is finished
    uint64_t size() const { return m_size; }
    uint64_t packedSize() const { return m_packedSize; }
    uint32_t sumBehind(uint32_t sumOfStart) const; // the checksum, with what comes before it
    bool moveTo(CVOutputFile& file) { return m_file.moveTo(file); }

private:
    bool pack(std::string_view bytes, bool isLast);

    const std::unique_ptr<z_stream_s> m_stream;
    CVScratchFile m_file;
    uint64_t m_size = 0, m_packedSize = 0;
    uint32_t m_sum = 0;
    int m_error = 0; // the system's, of the first failure
    CVSteps m_steps; // end before all that they work with
};
