// Shows the item of a table column in every row, or once in a header or footer, and says how it is edited.
#pragma once

#include "rf/engine/objects/edit_styles.h"
#include "rf/engine/objects/gob.h"

#include <optional>

enum class RFColumnOption : uint16_t {
    multiline = 0x0002,  // rich-text style
    lineRemove = 0x0004, // rich-text style: an empty item takes its line with it
    crosstabRepeat = 0x0010,
    isPicture = 0x0020, // the item names a picture file
    criteriaOverridesEdit = 0x0040,
    criteriaRequired = 0x0080,
    useInternalLeading = 0x0100,
};

class RFColumnGob : public RFTextualGob {
public:
    RFColumnGob() : RFTextualGob(RFObjectKind::column) { tabSequence = kNotInTabOrder; }

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;

    int16_t column = 0;      // number in the column table
    int32_t rowInDetail = 0; // counted from 0, when a detail band shows several rows
    RFProperty format;
    RFProperty protect; // not 0: the item may not be edited
    RFFlags<RFColumnOption> options;
    int16_t widthAutosizeMode = 0; // of the grid styles: 0 none, 1 and 2 by the rows shown, 3 by all rows
    char16_t accelerator = 0;

    // Editing
    RFEditStyleSettings edit;
    std::u16string editName; // of the edit style, as development tools know it
    int16_t limit = 0;       // longest input, 0 for any; of radio buttons the number of button columns
    int16_t imeMode = 0;
    std::optional<RFInkSettings> ink;

    RFEditStyle editStyle() const { return RFEditStyle(1 << edit.index()); }
    // Null when the column has another style: if (auto* checkBox = column.editAs<RFCheckBoxSettings>()) ...
    template <typename Settings>
    const Settings* editAs() const {
        return std::get_if<Settings>(&edit);
    }
};

// Reads the attributes of a "column(" statement. Nothing when they are wrong.
std::unique_ptr<RFGob> rfSyntaxParseColumn(RFCompileContext&);
