// What table blobs, ink pictures, OLE objects and custom controls have in common.
#pragma once

#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/focusable.h"
#include "rf/engine/render/paint/items/added_object.h"

class RFHostedGob : public RFAddedGob, public RFFocusable {
public:
    using RFAddedGob::RFAddedGob;

    int16_t& placeInTabOrder() override { return tabSequence; }
    const RFProperty& enabledProperty() const override { return enabled; }

    RFAccessibility accessibility;
    RFProperty enabled;
    int16_t tabSequence = 0;
};

// An object that shows a blob column.
class RFBlobGob : public RFHostedGob, public RFBlobSource {
public:
    using RFHostedGob::RFHostedGob;

    // Stores a user's change in a row counted from 0, and updates every report that shows the row.
    void change(RFInstance&, int row, std::string_view bytes) const;
    void putBack(RFInstance&, int row, const RFKeptBytes& before) const; // undoes such a change
    // Nothing when the blob cannot be read.
    std::optional<std::string> bytesOf(const RFInstance&, int row) const;

protected:
    bool finishStatement(RFCompileContext&) override;
};

RFAttributeSection rfFocusSection(); // focusrectangle, tabsequence, enabled
RFAttributeSection rfBorderSection();
RFAttributeSection rfBlobColumnSection(); // id
RFAttributeSection rfBlobPlaceSection();  // table, keyclause

// For rows about members of RFBlobSource.
template <typename Class = RFBlobGob>
constexpr RFAttributeSection ofBlobSource(std::span<const RFAttribute> rows) {
    return {rows, [](RFObject& object) -> void* { return static_cast<RFBlobSource*>(&static_cast<Class&>(object)); }};
}

// The picture scaled to fit, in the top left corner.
CVRect rfFittedRect(CVSize picture, const CVRect& place);
