// The pictures that a report shows. A file is read once, and again only after it changed.
#pragma once

#include "platform/draw/pictures/background.h"
#include "platform/draw/pictures/picture.h"

#include <chrono>
#include <filesystem>
#include <list>
#include <optional>
#include <string>

// Where a picture stands in the rectangle of its object: over all of it, unless it keeps its proportions. What reaches
// beyond the rectangle is cut.
CVRect rfPicturePlace(CVSize picture, const CVRect& rect, CVPictureMode mode);

class RFPictures {
public:
    struct Request {
        std::u16string_view file;
        std::optional<CVColor> transparentColor = {};
        int page = 0; // of a file with several, from 1; 0 is the first one too
        bool isGrayed = false;
    };
    // No picture when the file is missing or broken.
    CVPicture find(const Request&);

    // The frame that an animated picture shows now, and for how long still; no time for a still one.
    struct Frame {
        CVPicture picture;
        std::chrono::milliseconds rest{0};
    };
    Frame frameNow(const CVPicture&) const;

private:
    struct Entry {
        std::u16string file;
        std::optional<CVColor> transparentColor;
        int page;
        bool isGrayed;
        std::filesystem::file_time_type written;
        CVPicture picture;
    };
    void forgetOldest();

    std::list<Entry> m_entries; // the one used last comes first
    const std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};
