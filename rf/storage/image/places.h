// The layouts of the records in an image. Other rooms add the layouts of their own kinds of objects.
#pragma once

#include "rf/engine/objects/gob.h"
#include "rf/storage/image/record.h"

class RFRowframe;
struct RFSortKey;

inline constexpr size_t kCommonObjectSize = 88;

// A row of RFExtensions::imageKinds, made by rfImageKind.
struct RFImageKind {
    RFObjectKind kind;
    size_t size; // minimum size, with the fields that all objects share; later releases may append fields
    std::unique_ptr<RFGob> (*make)();
    void (*places)(RFImageRecord, RFGob&); // offsets count from behind that part
};

template <typename Kind, auto Places>
constexpr RFImageKind rfImageKind(RFObjectKind kind, size_t size) {
    return {kind, size, []() -> std::unique_ptr<RFGob> { return std::make_unique<Kind>(); },
            [](RFImageRecord record, RFGob& object) { Places(record, static_cast<Kind&>(object)); }};
}

// Groups of settings, at the start of the record or block (object_places.cpp). They find their attributes by name,
// behind the record's prefix.
void rfImageBandBackground(RFImageRecord);                  // 48 bytes
void rfImageBackground(RFImageRecord, RFGob&);              // 88 bytes
void rfImageFont(RFImageRecord);                            // 60 bytes
void rfImageLettering(RFImageRecord, RFGob&);               // 104 bytes: font, background, colour, effects
void rfImageBox(RFImageRecord);                             // 16 bytes: x, y, height, width
void rfImageHtmlLink(RFImageRecord, RFHtmlLink&);           // 4 bytes
void rfImageAccessibility(RFImageRecord, RFAccessibility&); // 12 bytes
void rfImageTabSequence(RFImageRecord, int16_t& position);  // 2 bytes

// For these, `record` begins at the reference to their own record.
uint32_t rfImageObjects(RFImageRecord, RFBand&); // returns the entry of the last object
void rfImageTable(RFImageRecord, RFRowframe&);
void rfImageSortList(RFImageRecord, std::u16string& text, const std::vector<RFSortKey>& keys);

// The totals of a range, and the list of their values if `withValues`. They are not loaded, because compiling finds
// them again.
void rfImageTotals(RFImageRecord, int range, bool withValues = true);

// These fields are in the report's own record.
void rfImageWebSettings(RFImageRecord, RFRowframe&);
void rfImageExportSettings(RFImageRecord, RFRowframe&);

// Whole records
void rfImageColumn(RFImageRecord, class RFColumnGob&);
