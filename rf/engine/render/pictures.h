// The pictures that a report shows. A file is read once, and again only after it changed.
#pragma once

#include "platform/draw/pictures/background.h"
#include "platform/draw/pictures/picture.h"

#include <chrono>
#include <filesystem>
#include <list>
#include <optional>
#include <string>

// The place of a picture in the rectangle of its object. It fills the rectangle unless it keeps its proportions. Parts
// outside of the rectangle are cut.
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

    // The present frame of an animated picture, and how long it is still shown. 0 for pictures without animation.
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
