// Slots: the rich-text style, and the selection of rich-text editors.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t rfrte_check_tblcol_compute(RFInstance*, int16_t, int32_t*) {
    return 0;
}

int32_t rfrte_check_gobcol_update(const void*, int32_t*) {
    return 0;
}

int32_t rfrte_column(RFInstance*, const void*, void*) {
    return 0;
}

int32_t rfrte_column_name(const void*, int16_t, const char16_t**) {
    return 0;
}

int32_t rfrte_column_updateable(const void*, int16_t, int32_t*) {
    return 0;
}

int32_t rfrte_compute(RFInstance*, const void*, void*) {
    return 0;
}

int32_t rfrte_delete_row(RFInstance*, int32_t, int32_t*) {
    return 0;
}

int32_t rfrte_expr_compute(RFInstance*, const void*, int32_t, int32_t, void*) {
    return 0;
}

int32_t rfrte_format_column(RFInstance*, RFText, int16_t, int32_t, void*, char16_t**) {
    return 0;
}

int32_t rfrte_get_initial_value(RFInstance*, int16_t, void*) {
    return 0;
}

int32_t rfrte_insert_row(RFInstance*, int32_t, int32_t*) {
    return 0;
}

int32_t rfrte_next_column(const void*, void**) {
    return 0;
}

int32_t rfrte_next_compute(const void*, void**) {
    return 0;
}

int32_t rfrte_notify(RFInstance*, int32_t, int32_t*) {
    return 0;
}

int32_t rfrte_print_info(RFInstance*, void*) {
    return 0;
}

int32_t rfrte_printingmore_off(RFInstance*) {
    return 0;
}

int32_t rfrte_print_cleanup(RFInstance*) {
    return 0;
}

int32_t rfrte_print_info_set(RFInstance*, const void*) {
    return 0;
}

int32_t rfrte_print_info_set_margins(RFInstance*, const void*) {
    return 0;
}

int32_t rfrte_print_preview_set(RFInstance*, int32_t) {
    return 0;
}

int32_t rfrte_retrieve_as_required(RFInstance*, int32_t*) {
    return 0;
}

int32_t rfrte_retrieve_pending(RFInstance*, int32_t*) {
    return 0;
}

int32_t rfrte_set_notifyarg(RFInstance*, int32_t, int64_t, int32_t*) {
    return 0;
}

int32_t rfrte_set_notifyarg_rfo(RFInstance*, int32_t, const void*, int32_t, int32_t*) {
    return 0;
}

int32_t rfrte_set_units(RFInstance*, int32_t) {
    return 0;
}

int32_t rfrte_terminate_check(RFInstance*, void*, int32_t*) {
    return 0;
}

int32_t rfrte_terminate_save(RFInstance*, const void*) {
    return 0;
}

int32_t rfrte_update_inputfield(RFInstance*, int32_t, int16_t, RFText, const void*, int32_t, int32_t, int32_t*) {
    return 0;
}

int32_t GetTextStyle(RFInstance* instance, int32_t, int32_t*, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t AddTextStyles(RFInstance* instance, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t GetTextColor(RFInstance* instance, int32_t*, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t SetTextStyles(RFInstance* instance, int32_t, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t GetTextSize(RFInstance* instance, int32_t*, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t SetTextSize(RFInstance* instance, int32_t, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t GetTextAlignment(RFInstance* instance, int32_t*, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t SetTextAlignment(RFInstance* instance, int32_t, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t GetTextFont(RFInstance* instance, char16_t**, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

int32_t SetTextFont(RFInstance* instance, RFText, int32_t* status) {
    return rfSlotIsUnbuilt(instance, status);
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetRichTextSettings(RFInstance*, void*) {
    return 0;
}

int32_t AttachRichTextWindow(RFInstance*, RFWindow) {
    return 0;
}

} // namespace RFExternalFunctions
