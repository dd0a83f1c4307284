// The dialogs of a report, with the numbers of their controls.
#pragma once

#include "resources/dialogs/template.h"

#include <string>

// What the filter and the expression dialog have in common
struct CVExpressionTemplate {
    CVDialogTemplate dialog;
    int text, verify, help, functions, columns;
};
extern const CVExpressionTemplate kFilterDialog, kExpressionDialog;

namespace sortDialog {
enum { keys = 111, sources = 112, howTo = 113, toEdit = 114, help = 116, byKeys = 201, sourcesTitle, keysTitle };
extern const CVDialogTemplate kTable;
} // namespace sortDialog

namespace findDialog {
enum { text = 110 };
extern const CVDialogTemplate kTable;
} // namespace findDialog

namespace crosstabDialog {
enum { help = 110, columns, rows, values, sources, isDynamic = 118 };
extern const CVDialogTemplate kTable;
} // namespace crosstabDialog

namespace criteriaDialog {
enum { grid = 111, help = 112 };
extern const CVDialogTemplate kTable, kPage;
} // namespace criteriaDialog

// The controls of each further row have numbers that are higher by a step.
namespace argumentsDialog {
enum { marker = 110, position, name, type, value, isNull = 135, step = 5, rows = 4 };
enum { bar = 130, help, frame, cancelAll, remember };
enum { positionTitle = 200, typeTitle };
extern const CVDialogTemplate kTable, kPlainTable; // the second has no room for types
} // namespace argumentsDialog

namespace printDialog {
enum {
    printer = 110,
    paper,
    orientation,
    tray,
    sides,
    colors,
    copies,
    isCollated,
    hasRange,
    from,
    to,
    pageSet,
    isShown,
    whyNone
};
extern const CVDialogTemplate kTable;
} // namespace printDialog

// The definitions of the library "typ": lists that are reports. Empty for any other name.
std::u16string cvListDefinition(std::u16string_view name);
