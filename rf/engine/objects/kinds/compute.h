// A computed field: the value of an expression for each row, in a display format.
#pragma once

#include "rf/engine/objects/gob.h"

class RFComputeGob : public RFDataGob {
public:
    RFComputeGob() : RFDataGob(RFObjectKind::compute) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    std::u16string_view GetText(RFInstance&, int row, RFShownText& buffer) const override;
    void join(RFCompileContext&) override;
    void Bind(RFCompileContext&) override;
    void Release(RFInstance&) override;

    RFProperty expression;
    RFProperty enabled; // none: enabled
    // Computed fields can be addressed like columns, from 1001 on. 0 when the numbers are used up.
    int16_t number = 0;

    RFValueType valueType() const; // of the expression
};
