/*
 * Draws the mark of a data point into a box, with a table that turns its number into a form and a
 * filling. Closed forms are drawn with the given pen and a brush, those made of lines with a pen
 * twice as wide.
 */
#include "rf/graph/render/scene/symbols.h"

#include <array>

namespace {

enum class Form { none, box, cross, star, plus, up, down, diamond, circle };

struct Symbol {
    Form form;
    bool isSolid = false;
};

// The index is the number of the symbol, so the order must stay.
constexpr Symbol kSymbols[] = {
    {Form::none},     {Form::box},           {Form::cross},        {Form::star},      {Form::up},
    {Form::down},     {Form::circle},        {Form::diamond},      {Form::box, true}, {Form::down, true},
    {Form::up, true}, {Form::diamond, true}, {Form::circle, true}, {Form::plus},
};

int evenUp(int length) {
    return length + length % 2;
}

void drawDiagonals(CVDevice& device, const CVRect& box, const CVPen& pen) {
    device.drawLine({box.left, box.top}, {box.right, box.bottom}, pen);
    device.drawLine({box.right, box.top}, {box.left, box.bottom}, pen);
}

// With its outline on the right and bottom edge.
CVRect including(const CVRect& box) {
    return {box.left, box.top, box.right + 1, box.bottom + 1};
}

} // namespace

void zivDrawSymbol(CVDevice& device, int number, const CVRect& box, const CVPen& pen, const CVBrush& hollow) {
    // The cast makes a negative number huge, so it falls to the circle too.
    const Symbol symbol = size_t(number) < std::size(kSymbols) ? kSymbols[number] : Symbol{Form::circle};
    const CVBrush brush = symbol.isSolid ? CVBrush::solid(pen.color) : hollow;
    const CVPen thick = CVPen::solid(pen.color, 2 * pen.width);
    // The larger the box, the more is taken off: a width of 6 gives 1 and leaves a square as it
    // is, 12 gives 2 and takes a pixel off each side.
    const int inset = box.width() / 6;
    // Shapes with a middle are made a pixel larger where the box has none.
    const CVRect even = CVRect::at(box.left, box.top, evenUp(box.width()), evenUp(box.height()));
    // A width of 7 becomes 8, with the middle 4 from either side.
    const auto [left, top, right, bottom] = even;
    const int x = left + even.width() / 2, y = top + even.height() / 2;
    switch (symbol.form) {
    case Form::none:
        return;
    case Form::box:
        return device.drawShape(CVShape::rectangle(including(box.grown(1 - inset, 1 - inset))), pen, brush);
    case Form::circle:
        return device.drawShape(CVShape::ellipse(including(box)), pen, brush);
    case Form::cross:
        // Rounded down to even here, so 7 becomes 6.
        return drawDiagonals(
            device, CVRect::at(left, top, box.width() / 2 * 2, box.height() / 2 * 2).grown(1 - inset, 1 - inset),
            thick);
    case Form::star:
        // The star is these diagonals and then the two lines of the plus.
        drawDiagonals(device, inset == 1 ? even : even.grown(-inset, -inset), thick);
        [[fallthrough]];
    case Form::plus:
        device.drawLine({x, top}, {x, bottom}, thick);
        return device.drawLine({left, y}, {right, y}, thick);
    case Form::up:
        return device.drawPolygon(std::array<CVPoint, 3>{{{x, top}, {left, box.bottom}, {right, box.bottom}}}, pen,
                                  brush);
    case Form::down:
        return device.drawPolygon(std::array<CVPoint, 3>{{{left, top}, {right, top}, {x, box.bottom}}}, pen, brush);
    case Form::diamond:
        return device.drawPolygon(std::array<CVPoint, 4>{{{x, top}, {right, y}, {x, bottom}, {left, y}}}, pen, brush);
    }
}
