// What nearly every source of rf/ and its tests includes: four fifths of the time that it takes to compile one.
#include "platform/draw/device.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/operations/row_changes.h"
