// Slots: crosstabs.
#include "rf/api/slots/adapters.h"

#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/report/host/host_text.h"

namespace RFSemanticFunctions {

int32_t CrosstabDialog(RFWindow window, int32_t* result) {
    if (!rfControlReport(window))
        return 0;
    rfPut(result, rfCrosstabDLG(window));
    return 1;
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

namespace {

// The pointers and their texts in one block, for rfStgFree.
void giveTexts(const std::vector<std::u16string>& texts, char16_t*** list, int32_t* count) {
    rfPut(count, int32_t(texts.size()));
    if (!list)
        return;
    size_t size = texts.size() * sizeof(char16_t*);
    for (const std::u16string& text : texts)
        size += (text.size() + 1) * sizeof(char16_t);
    *list = static_cast<char16_t**>(rfNewHostBlock(size));
    auto* next = reinterpret_cast<char16_t*>(*list + texts.size());
    for (size_t i = 0; i < texts.size(); ++i)
        next = std::ranges::copy(texts[i], (*list)[i] = next).out + 1;
}

} // namespace

int32_t GetCrosstabDefinition(RFInstance* instance, char16_t*** sources, int32_t* sourceCount, char16_t*** columns,
                              int32_t* columnCount, char16_t*** rows, int32_t* rowCount, char16_t*** values,
                              int32_t* valueCount, int32_t* code) {
    constexpr int32_t kNoSource = -1, kNotCompiled = -2;
    if (!rfLiveReport(instance))
        return 0;
    RFCrosstabRF* const crosstab = RFCrosstabRF::of(*instance);
    const std::shared_ptr<RFInstance> source = crosstab ? crosstab->GetDerivedSource() : nullptr;
    const auto lists =
        source ? RFCrosstabLists::compile(*source, rfFindCrosstabObject(*instance)->lists) : std::nullopt;
    rfPut(code, lists ? 1 : source ? kNotCompiled : kNoSource);
    if (lists) {
        giveTexts(rfCrosstabSourceEntries(*source), sources, sourceCount);
        giveTexts(rfCrosstabSplitList(lists->texts.columns), columns, columnCount);
        giveTexts(rfCrosstabSplitList(lists->texts.rows), rows, rowCount);
        giveTexts(rfCrosstabSplitList(lists->texts.values), values, valueCount);
    }
    return 1;
}

} // namespace RFExternalFunctions
