/*
 * Walks through a JPEG file segment by segment and copies only what decoders need. Frames, tables
 * and scans go over as they are, the headers that name the colours are written anew from
 * constants, and other segments are dropped. A scan has no length for its lines, so its end is
 * searched for. The walk succeeds only at an end marker right behind a scan; wherever else it
 * stops, the result is empty.
 */
#include "platform/pdf/photograph.h"

#include <cstdint>

namespace cvpdf {
namespace {

enum Marker : std::uint8_t {
    fill = 0x00, // behind a byte of the picture that looks like a marker
    firstFrame = 0xC0,
    lastFrame = 0xCF,
    firstRestart = 0xD0,
    lastRestart = 0xD7,
    start = 0xD8,
    end = 0xD9,
    scan = 0xDA,
    quantization = 0xDB,
    restartInterval = 0xDD,
    jfif = 0xE0,
    adobe = 0xEE
};

using namespace std::string_view_literals;
constexpr std::string_view kJfif = "\xFF\xE0\0\x10JFIF\0\1\1\0\0\1\0\1\0\0"sv;
constexpr std::string_view kAdobe = "\xFF\xEE\0\x0E"
                                    "Adobe\0\x64\0\0\0\0"sv; // its last byte follows

// These two tell which colours are meant. The rest of them is ours.
std::string segmentOfProgram(std::uint8_t marker, std::string_view segment) {
    // The caller has made sure of four bytes, marker and length, without which substr would throw.
    if (marker == jfif && segment.substr(4).starts_with("JFIF\0"sv))
        return std::string(kJfif);
    if (marker == adobe && segment.size() == kAdobe.size() + 1 && segment.substr(4).starts_with("Adobe"))
        return std::string(kAdobe) + segment.back();
    return {};
}

bool isOfPicture(std::uint8_t marker) {
    // The range of frames also takes in 0xC4, the Huffman tables, without which most scans cannot
    // be decoded.
    return (marker >= firstFrame && marker <= lastFrame) || marker == scan || marker == quantization ||
           marker == restartInterval;
}

// Behind the lines of a scan, at the next marker.
std::size_t endOfScan(std::string_view file, std::size_t at) {
    // Within a scan, 0xFF with a zero behind it is a byte of the picture and restart markers
    // belong to the lines, so the search passes over both.
    for (at = file.find('\xFF', at); at != file.npos && at + 1 < file.size(); at = file.find('\xFF', at + 1)) {
        const auto next = std::uint8_t(file[at + 1]);
        if (next != fill && next != 0xFF && (next < firstRestart || next > lastRestart))
            return at;
    }
    return file.size();
}

} // namespace

std::string pictureAlone(std::string_view file) {
    constexpr std::string_view kStart = "\xFF\xD8";
    if (!file.starts_with(kStart))
        return {};
    std::string picture(kStart);
    for (std::size_t at = kStart.size(); at + 4 <= file.size() && file[at] == '\xFF';) {
        const auto marker = std::uint8_t(file[at + 1]);
        if (marker == 0xFF) { // more of them may stand there
            ++at;
            continue;
        }
        // The stored length counts its own two bytes but not the marker, hence the 2: a stored 67
        // makes a segment of 69 bytes. Less than 4 cannot hold the length itself.
        const std::size_t length = std::size_t(std::uint8_t(file[at + 2]) << 8 | std::uint8_t(file[at + 3])) + 2;
        if (marker == end || length < 4 || length > file.size() - at)
            break;
        const std::size_t next = marker == scan ? endOfScan(file, at + length) : at + length;
        if (isOfPicture(marker))
            picture += file.substr(at, next - at);
        else
            picture += segmentOfProgram(marker, file.substr(at, length));
        at = next;
        // Progressive files have several scans, so the walk goes on unless the end follows. What
        // stands behind the end is left out.
        if (marker == scan && file.substr(at).starts_with("\xFF\xD9"))
            return picture + "\xFF\xD9";
    }
    return {};
}

} // namespace cvpdf
