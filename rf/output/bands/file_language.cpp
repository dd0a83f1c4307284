/*
 * Tries its sources in turn and stops at the first that names a language, so texts are collected
 * only when both the report and the region leave it open. A locale set by the host replaces the
 * instance's region altogether: if that locale has no language, the instance's region is not
 * asked, and the guess from the texts follows.
 */
#include "rf/output/bands/file_language.h"

#include "platform/locale.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/written_language.h"

#include <algorithm>

namespace {

// Bounds the work for the guess: of 10000 rows, the first 50 are read.
constexpr int kTriedRows = 50;

std::u16string textsOf(const RFInstance& instance) {
    std::u16string texts;
    instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind != RFObjectKind::text)
            return;
        // Takes the text as defined, without evaluating it for a row.
        if (const RFProperty& text = static_cast<const RFTextGob&>(object).text)
            texts += text->source;
    });
    const RFColumnTable& table = *instance.columns;
    const int rows = std::min(table.primary.rowCount(), kTriedRows);
    for (int column = 1; column < table.count(); ++column) {
        // Numbers and dates tell nothing about the language, and string columns without an object
        // are passed over.
        if (!table.isColumn(column) || table.columns[size_t(column)].type != RFValueType::string ||
            !table.columns[size_t(column)].object)
            continue;
        for (int row = 0; row < rows; ++row)
            texts += table.primary.item(row, column).asText();
    }
    return texts;
}

} // namespace

std::string rfFileLanguage(const RFInstance& instance) {
    if (std::string own = shrLanguageTag(instance.report->table->language); !own.empty())
        return own;
    const auto* host = instance.states.find<RFHostSettings>();
    const std::string& region = host && host->outputLocale ? ShrRegion::named(*host->outputLocale)->language
                                                           : instance.formats.region().language;
    return region.empty() ? shrLanguageOfText(textsOf(instance), cvFileLanguage()) : region;
}
