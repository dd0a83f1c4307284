#include "rf/engine/objects/columns/record_name.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

std::u16string rfRecordName(RFInstance& instance, int row) {
    constexpr int kMostItems = 3;
    constexpr size_t kLongest = 40;
    std::u16string name;
    int items = 0;
    for (const RFColumnDef& column : instance.columns->columns) {
        const RFColumnGob* const object = column.object;
        if (!object || object->band->kind != RFBandKind::detail || object->edit.has(RFEditOption::password))
            continue;
        RFShownText buffer;
        const std::u16string_view shown = ShrTrim(object->GetText(instance, row - object->rowInDetail, buffer));
        const std::u16string_view item = shown.substr(0, std::min(kLongest, shown.find_first_of(u"\r\n")));
        if (item.empty())
            continue;
        name.append(name.empty() ? u"" : u" ").append(item);
        if (++items == kMostItems || std::ranges::any_of(item, ShrIsAlphabetic)) // a number alone may mean anything
            break;
    }
    return name;
}
