#include "platform/richtext/hanging.h"

#include <algorithm>
#include <cmath>

namespace {

using From = CVHangingPlace::From;
using Strip = CVHangingRoom::Strip;

constexpr int kLeastRoom = 300; // for a word beside a picture
constexpr int kNarrow = 850;    // a text goes on behind such a picture, as if it had asked for both sides
constexpr int kRoundedOff = 10; // a picture in the middle has its text at the left

} // namespace

CVHangingRoom::CVHangingRoom(const CVRichLook& look, Of of)
    : m_of(of), m_pixelsPerTwip(look.pixelsPerInch / kTwipsPerInch) {}

CVHangingRoom::CVHangingRoom(const CVRichText& text, const CVRichLook& look, std::vector<double> pages,
                             double textHeight)
    : CVHangingRoom(look, Of::page) {
    const CVPageSetup& page = text.page;
    const auto margin = [&](std::optional<int> own) { return pixels(own.value_or(kTwipsPerInch)); };
    const double left = margin(page.left), marginTop = margin(page.top);
    const double height = pixels(page.height.value_or(CVPageSetup::kUsualHeight));
    const double top = text.part == CVRichPart::header   ? pixels(page.headerTop)
                       : text.part == CVRichPart::footer ? height - pixels(page.footerBottom) - textHeight
                                                         : look.topOnSheet.value_or(marginTop);
    m_sheet = {{{-left, look.width + margin(page.right)}, {0, double(look.width)}},
               {{-top, height - top}, {marginTop - top, height - margin(page.bottom) - top}}};
    m_yields = text.part == CVRichPart::body;
    m_pages = std::move(pages);
    for (const double& page : m_pages) {
        const bool isFirst = &page == m_pages.data();
        const double begin = isFirst ? 0 : page; // what is higher on the first page, its own header has taken
        for (CVHangingPicture picture : isFirst ? look.onFirstPage : look.onOtherPages) {
            picture.top += begin;
            picture.bottom += begin;
            add(picture, begin);
        }
    }
}

CVHangingPicture CVHangingRoom::hang(const CVHangingPlace& place, CVSize size, Strip paragraph, double top) {
    const double width = pixels(size.width), height = pixels(size.height);
    const Sheet sheet = m_sheet ? sheetAt(top) : Sheet{};
    const auto room = [&](From from, Strip text, const Sheet::Axis& axis) {
        return !m_sheet || from == From::text ? text : from == From::margin ? axis.margins : axis.edges;
    };
    double left = room(place.across, paragraph, sheet.across).begin + pixels(place.corner.x);
    double y = room(place.down, {top, top}, sheet.down).begin + pixels(place.corner.y);
    if (m_sheet) { // which nothing leaves
        left = std::max(std::min(left, sheet.across.edges.end - width), sheet.across.edges.begin);
        y = std::max(std::min(y, sheet.down.edges.end - height), sheet.down.edges.begin);
    }
    const CVHangingPicture edges{left, y, left + width, y + height};
    // In a cell, word processors always set the text below it.
    add({edges.left - pixels(place.gap.left), edges.top - pixels(place.gap.top), edges.right + pixels(place.gap.right),
         edges.bottom + pixels(place.gap.bottom), m_of == Of::cell ? CVWrap::below : place.wrap},
        top);
    return edges;
}

// The sheet on which a paragraph begins.
CVHangingRoom::Sheet CVHangingRoom::sheetAt(double top) const {
    const double page = *std::prev(std::ranges::upper_bound(m_pages, std::max(top, 0.) + 0.5));
    Sheet sheet = *m_sheet;
    for (Strip* strip : {&sheet.down.edges, &sheet.down.margins})
        *strip = {strip->begin + page, strip->end + page};
    return sheet;
}

// Lines of other pages know nothing of it.
void CVHangingRoom::add(CVHangingPicture picture, double anchor) {
    const auto next = std::ranges::upper_bound(m_pages, std::max(anchor, 0.) + 0.5);
    if (const double begin = *std::prev(next); begin > 0)
        picture.top = std::max(picture.top, begin);
    if (next != m_pages.end())
        picture.bottom = std::min(picture.bottom, *next);
    m_pictures.push_back(picture);
}

bool CVHangingRoom::takesRoom(const CVHangingPicture& picture, Strip line, double top, double height) const {
    return m_yields && picture.wrap != CVWrap::through && picture.bottom > top + 0.5 &&
           picture.top < top + height - 0.5 && picture.right > line.begin && picture.left < line.end;
}

std::vector<Strip> CVHangingRoom::stripsOf(Strip line, double top, double height) const {
    std::vector<Strip> strips{line};
    for (const CVHangingPicture& picture : m_pictures) {
        if (!takesRoom(picture, line, top, height) || picture.wrap == CVWrap::below)
            continue;
        CVWrap wrap = picture.wrap;
        if (wrap == CVWrap::widest)
            wrap = picture.right - picture.left <= pixels(kNarrow)                              ? CVWrap::both
                   : line.end - picture.right > picture.left - line.begin + pixels(kRoundedOff) ? CVWrap::right
                                                                                                : CVWrap::left;
        std::vector<Strip> left;
        for (const Strip& strip : strips) {
            if (wrap == CVWrap::both || wrap == CVWrap::left)
                left.push_back({strip.begin, std::min(strip.end, picture.left)});
            if (wrap == CVWrap::both || wrap == CVWrap::right)
                left.push_back({std::max(strip.begin, picture.right), strip.end});
        }
        std::erase_if(left, [&](const Strip& strip) { return strip.end - strip.begin < pixels(kLeastRoom); });
        strips = std::move(left);
    }
    // What has no text beside it leaves alone what ends before it, at another picture.
    for (const CVHangingPicture& picture : m_pictures)
        if (picture.wrap == CVWrap::below && takesRoom(picture, line, top, height))
            std::erase_if(strips,
                          [&](const Strip& strip) { return strip.begin < picture.right && strip.end > picture.left; });
    return strips;
}

double CVHangingRoom::nextEnd(Strip line, double top, double height) const {
    double end = HUGE_VAL;
    for (const CVHangingPicture& picture : m_pictures)
        if (takesRoom(picture, line, top, height))
            end = std::min(end, picture.bottom);
    return end < HUGE_VAL ? end : top;
}
