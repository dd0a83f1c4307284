// Shows the item of a table column in every row, or once in a header or footer, and says how it is edited.
#pragma once

#include "rf/engine/objects/columns/edit_styles.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/rows/store/code_table.h"

#include <memory>
#include <optional>

class RFColumnGob : public RFDataGob {
public:
    RFColumnGob() : RFDataGob(RFObjectKind::column) { tabSequence = kNotInTabOrder; }

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    std::u16string_view GetText(RFInstance&, int row, RFShownText& buffer) const override;
    int32_t GetRowWidth(RFInstance&, int row) const override;
    bool isEmpty(const RFInstance&, int row) const; // the item is null, or a text of blanks
    // The height of an item when it is one line of text. Nothing for an empty item.
    std::optional<int32_t> heightOfOneLine(RFInstance&, int row) const;
    void join(RFCompileContext&) override;
    void Release(RFInstance&) override;
    // An object without a band stands for a table column that is not shown.
    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    RFOutcome Modify(RFModifyContext&, std::u16string_view name) override;

    int16_t column = 0;      // number in the column table
    int32_t rowInDetail = 0; // counted from 0, when a detail band shows several rows
    RFProperty protect;      // not 0: the item may not be edited
    char16_t accelerator = 0;

    // Editing
    RFColumnEdit edit = RFColumnEdit::usual(RFEditStyle::edit);
    bool namesEditStyle = true; // false: the definition has no attribute of any
    std::u16string editName;    // of the edit style, as development tools know it
    // The longest input, 0 for any. Of radio buttons how many stand side by side, of a mask that spins its step.
    int16_t limit = 0;
    int16_t imeMode = 0;
    std::optional<RFInkSettings> ink;

    const RFCodeTable& codeTable(const RFInstance&) const; // of the table column; empty when it has none

    // Null when the column has another style: if (auto* checkBox = column.editAs<RFCheckBoxSettings>()) ...
    template <typename Settings>
    const Settings* editAs() const {
        return edit.as<Settings>();
    }

protected:
    bool readAttributes(RFCompileContext&) override;
    bool finishStatement(RFCompileContext&) override;

private:
    mutable std::shared_ptr<const RFCodeTable> m_codeTable;

    RFOutcome describeHidden(RFDescribeContext&, std::u16string_view attribute) const;
};
