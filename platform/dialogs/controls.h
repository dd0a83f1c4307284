// The widgets of a dialog's table. For the platform itself.
#pragma once

#include "platform/dialogs/dialog.h"

#include <QWidget>

#include <functional>
#include <map>

struct CVControlListener {
    std::function<void(int id, CVNotice)> noticed;
    std::function<void(int id, CVDevice&, CVSize)> paint;
};

// Lays the controls out in the frame, and gives those that have a number.
std::map<int, QWidget*> cvMakeControls(QWidget& frame, std::span<const CVControl> table, const CVControlListener&);
// Once windows have been put into places: they fill them, and the Tab key finds them in the order of the table.
void cvSettlePlaces(std::span<const CVControl> table, const std::map<int, QWidget*>& widgets);
