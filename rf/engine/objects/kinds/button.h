// A push button with one of the built-in actions.
#pragma once

#include "rf/engine/objects/gob.h"

enum class RFButtonAction : int32_t {
    none = 0,
    retrieveYielding = 1,
    retrieve = 2,
    cancel = 3,
    nextPage = 4,
    priorPage = 5,
    firstRow = 6,
    lastRow = 7,
    sort = 8,
    filter = 9,
    deleteRow = 10,
    appendRow = 11,
    insertRow = 12,
    update = 13,
    saveRowsAs = 14,
    print = 15,
    preview = 16,
    previewWithRulers = 17,
    queryMode = 18,
    querySort = 19,
    queryClear = 20,
};

class RFButtonGob : public RFLetteredGob {
public:
    RFButtonGob() : RFLetteredGob(RFObjectKind::button) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;
    int32_t designedBorder() const override { return 0; }
    // A border is accepted in definitions but never drawn.
    int32_t GetBorderStyle(RFInstance&, int /*row*/) const override { return 0; }
    bool isEnabled(RFInstance&, int row) const;

    RFProperty text;
    RFProperty action;                                 // an RFButtonAction
    RFProperty verticalAlignment, horizontalAlignment; // of the text
    RFProperty fileName;
    RFProperty transparentColor, rotation, page; // of the picture
    RFProperty enabled;                          // when present it decides instead of isEnabledByDefault
    bool isEnabledByDefault = true;
    bool defaultPicture = false; // the engine's own picture for the action
    bool originalSize = false;   // the object takes the size of its picture
    bool suppressEventProcessing = false;
    int16_t tabSequence = 0;
};
