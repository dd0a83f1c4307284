// The `ole(` statement: one embedded object, shown by the control of its class. If it has a target list, the control
// gets the rows of the object's range (ole_transfer.h).
#pragma once

#include "rf/engine/rows/totals/aggregate.h"
#include "rf/hosted/controls/container.h"
#include "rf/hosted/objects/hosted_gob.h"
#include "rf/storage/image/places.h"

class RFOleGob : public RFHostedGob {
public:
    static constexpr int16_t kAllRows = 0, kPage = -1, kCurrentRow = -2; // above 0: the group of that level

    RFOleGob() : RFHostedGob(RFObjectKind::ole) {}
    ~RFOleGob() override;

    const RFAttributeTable& attributes() const override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;
    void Release(RFInstance&) override;
    void reportEnded() override;
    void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) override;

    // The control with the data of the object's range at `row`. Null when the object has no data, the range has no
    // rows, or the control's class is unknown.
    std::shared_ptr<RFControlContainer> ControlForRow(RFInstance&, int row);
    // Whether the control is kept after drawing. Otherwise each drawing creates a new one.
    bool keepsControl(const RFInstance&) const;
    const std::shared_ptr<RFControlContainer>& control() const { return m_control; }
    void releaseControl(RFInstance&);
    void Activate(RFInstance&);

    // The format of hosts and files: a 32-bit length and then the stored object. Empty without data.
    std::string dataBlock;
    std::string_view data() const { return std::string_view(dataBlock).substr(std::min<size_t>(4, dataBlock.size())); }
    void setData(std::string_view stored);
    // If the object has no data, reads them from the report's library. This is tried only once.
    void takeDataOfLibrary(const RFInstance&);

    RFProperty groupBy, target;
    std::u16string clientName;
    int16_t range = kAllRows;
    int32_t activation = 1; // by a double click
    int32_t displayType = 1, contentsAllowed = 2, linkUpdateOptions = 0;
    int32_t binaryIndex = 0; // its number in libraries and report files
    int32_t reserved[2] = {};
    uint16_t typeCode = 0;
    bool needsRows = true;

protected:
    bool readAttributes(RFCompileContext&) override;

private:
    struct Watch;
    RFRowRange rowsOfRange(RFInstance&, int row) const;

    std::shared_ptr<RFControlContainer> m_control;
    bool m_hasAskedLibrary = false;
    std::shared_ptr<Watch> m_watch; // notices changes of the rows that the control has got
};

std::vector<RFOleGob*> rfOleObjects(const RFRowframe&);

void rfImageOle(RFImageRecord, RFOleGob&);
inline constexpr RFImageKind kOleImage = rfImageKind<RFOleGob, rfImageOle>(RFObjectKind::ole, kCommonObjectSize + 128);
