/*
 * Packs content piece by piece into a scratch file while it counts and checksums the unpacked
 * bytes. Each piece becomes a step that owns its bytes, and the last step, queued by `finish`,
 * closes the deflate stream. The sizes and the checksum are settled only after that.
 */
#include "runtime/storage/packed_content.h"

#include "platform/file_error.h"

#include <array>
#include <cerrno>
#include <libdeflate.h>
#include <new>
#include <zlib.h>

ShrPackedContent::ShrPackedContent() : m_stream(std::make_unique<z_stream>()) {
    // Negative window bits give bare deflate data without a header or checksum, which is why the
    // sum is kept here.
    constexpr int kWithoutHeader = -MAX_WBITS, kMemory = 9;
    if (deflateInit2(m_stream.get(), Z_BEST_SPEED, Z_DEFLATED, kWithoutHeader, kMemory, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
}

ShrPackedContent::~ShrPackedContent() {
    // Steps still use the stream, so they must end before its state is freed.
    m_steps.end();
    deflateEnd(m_stream.get());
}

void ShrPackedContent::add(std::string bytes) {
    m_steps.add([this, bytes = std::move(bytes)] { return pack(bytes, false); });
}

bool ShrPackedContent::finish() {
    if (m_steps.finish([this] { return pack({}, true); }))
        return true;
    errno = m_error;
    return cvNoteTemporary(false); // for this thread, whose user will read it
}

uint32_t ShrPackedContent::sumBehind(uint32_t sumOfStart) const {
    return uint32_t(crc32_combine(sumOfStart, m_sum, z_off_t(m_size)));
}

bool ShrPackedContent::pack(std::string_view bytes, bool isLast) {
    std::array<char, 1 << 16> packed;
    if (!bytes.empty()) // of nothing it would begin anew
        m_sum = libdeflate_crc32(m_sum, bytes.data(), bytes.size());
    m_size += bytes.size();
    m_stream->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data())); // which it only reads
    m_stream->avail_in = uInt(bytes.size());
    // A full buffer may mean that deflate holds more output, so it is called again until some room
    // is left.
    do {
        m_stream->next_out = reinterpret_cast<Bytef*>(packed.data());
        m_stream->avail_out = uInt(packed.size());
        deflate(m_stream.get(), isLast ? Z_FINISH : Z_NO_FLUSH);
        const size_t size = packed.size() - m_stream->avail_out;
        m_packedSize += size;
        if (!m_file.write({packed.data(), size})) {
            m_error = errno;
            return false;
        }
    } while (m_stream->avail_out == 0);
    return true;
}
