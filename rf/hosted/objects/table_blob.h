// The `tableblob(` statement: shows each row's blob as a hosted object, rich text, a picture or an XPS document.
#pragma once

#include "rf/hosted/controls/container.h"
#include "rf/hosted/objects/hosted_gob.h"
#include "rf/storage/image/places.h"

enum class RFBlobEditOption : uint32_t { displayOnly = 0x1, vScrollBar = 0x2, autoSelect = 0x4 };

class RFTableBlobGob : public RFBlobGob {
public:
    RFTableBlobGob() : RFBlobGob(RFObjectKind::tableBlob) {}

    const RFAttributeTable& attributes() const override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;
    int32_t GetAutoHeight(RFInstance&, int row) const override;
    void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) override;

    // Opens the object of a row, counted from 0, for editing. An empty blob gets a new object from the template or
    // class. False when the object cannot be edited here.
    bool ShowControl(RFInstance&, int row, int verb, const CVRect& place) const;

    RFProperty templateFile, oleClass, clientName;
    RFFlags<RFBlobEditOption> editOptions;
    uint32_t drawMode = 0;
    uint16_t reserved = 0;

protected:
    bool finishStatement(RFCompileContext&) override;

private:
    RFStoredObject storedObject(RFInstance&, int row, std::string_view bytes) const;
    RFControlContainer::Options controlOptions(RFInstance&, int row) const;
};

void rfImageTableBlob(RFImageRecord, RFTableBlobGob&);
inline constexpr RFImageKind kTableBlobImage =
    rfImageKind<RFTableBlobGob, rfImageTableBlob>(RFObjectKind::tableBlob, kCommonObjectSize + 86);
