// A computed field: the value of an expression for each row, in a display format.
#pragma once

#include "rf/engine/objects/gob.h"

class RFComputeGob : public RFTextualGob {
public:
    RFComputeGob() : RFTextualGob(RFObjectKind::compute) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;

    RFProperty expression;
    RFProperty format;
    RFProperty enabled; // none: enabled
    // Computed fields can be addressed like columns, from 1001 on. 0 when the numbers are used up.
    int16_t number = 0;
    int16_t widthAutosizeMode = 0; // of the grid styles: 0 none, 1 and 2 by the rows shown, 3 by all rows
    bool crosstabRepeat = false;   // the value stands in every cell of a crosstab
    bool lineRemove = false;       // rich-text style: an empty value takes its line with it
    bool multiline = false;        // rich-text style

    // The type of the expression's value; none while that is not known.
    RFValueType valueType() const;
};

// Reads the attributes of a "compute(" statement. Nothing when they are wrong.
std::unique_ptr<RFGob> rfSyntaxParseCompute(RFCompileContext&);
