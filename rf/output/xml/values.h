// What a text of a template stands for, and what that gives for a row.
#pragma once

#include "rf/engine/expr/property.h"

#include <functional>
#include <memory>

struct RFXMLExportContext;
struct RFXMLReadTemplate;

struct RFXMLValue {
    enum class Kind { literal, column, blob, compute, expression, caption, pictureName, nested };

    static RFXMLValue ofLiteral(std::u16string_view text) { return {Kind::literal, std::u16string(text)}; }
    static RFXMLValue ofColumn(int column) { return {.kind = Kind::column, .column = column}; }
    // Nothing when the text names no object.
    static std::optional<RFXMLValue> ofObject(RFInstance&, std::u16string_view text);
    // The text itself when it is no expression, or has numbers alone.
    static RFXMLValue ofExpression(RFInstance&, std::u16string_view text);

    Kind kind = Kind::literal;
    std::u16string text = {}; // of a literal; the name of a nested report
    int column = 0;
    RFProperty property = {}, format = {};

    // Of a nested report: its own template, and the child that it was read for.
    std::shared_ptr<const RFXMLReadTemplate> nested = {};
    uint64_t childNumber = 0;
    // A crosstab has other columns in every row of its parent.
    std::function<std::shared_ptr<const RFXMLReadTemplate>(RFInstance& child)> readAgain = {};
};

class RFXMLValueTexts {
public:
    explicit RFXMLValueTexts(RFInstance& instance) : m_instance(instance) {}

    // For a row counted from 0; valid until the next one. What a schema gives a type is written as that type demands.
    std::u16string_view of(const RFXMLValue&, int row, bool isTyped);

private:
    std::u16string_view columnText(int column, int row, bool isTyped);
    std::u16string_view blobText(int column, int row);
    std::u16string_view expressionText(const RFXMLValue&, int row, bool isTyped);
    std::u16string_view momentText(const RFValueView&, bool isTyped);

    RFInstance& m_instance;
    std::u16string m_text;
};
