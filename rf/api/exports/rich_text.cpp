// Exported functions: the slots for word processors, under their own names.
#include "include/rowframe/rich_text.h"
#include "include/rowframe.h"

#include "rf/api/slots/adapters.h"

template <auto Slot, typename... Arguments>
static int32_t run(void* self, Arguments... arguments) {
    return rfSlot<Slot, ShrCallReasons::Earlier::forgotten, int32_t>(self, arguments...);
}

int32_t rfrte_check_tblcol_compute(void* self, RFInstance* instance, int16_t column, int32_t* flag) {
    return run<RFSemanticFunctions::rfrte_check_tblcol_compute>(self, instance, column, flag);
}

int32_t rfrte_check_gobcol_update(void* self, const void* object, int32_t* flag) {
    return run<RFSemanticFunctions::rfrte_check_gobcol_update>(self, object, flag);
}

int32_t rfrte_column(void* self, RFInstance* instance, const void* request, void* record) {
    return run<RFSemanticFunctions::rfrte_column>(self, instance, request, record);
}

int32_t rfrte_column_name(void* self, const void* objects, int16_t column, const char16_t** name) {
    return run<RFSemanticFunctions::rfrte_column_name>(self, objects, column, name);
}

int32_t rfrte_column_updateable(void* self, const void* objects, int16_t column, int32_t* flag) {
    return run<RFSemanticFunctions::rfrte_column_updateable>(self, objects, column, flag);
}

int32_t rfrte_compute(void* self, RFInstance* instance, const void* request, void* record) {
    return run<RFSemanticFunctions::rfrte_compute>(self, instance, request, record);
}

int32_t rfrte_delete_row(void* self, RFInstance* instance, int32_t row, int32_t* result) {
    return run<RFSemanticFunctions::rfrte_delete_row>(self, instance, row, result);
}

int32_t rfrte_expr_compute(void* self, RFInstance* instance, const void* expression, int32_t row, int32_t option,
                           void* value) {
    return run<RFSemanticFunctions::rfrte_expr_compute>(self, instance, expression, row, option, value);
}

int32_t rfrte_format_column(void* self, RFInstance* instance, const char16_t* name, int16_t column, int32_t row,
                            void* value, char16_t** text) {
    return run<RFSemanticFunctions::rfrte_format_column>(self, instance, name, column, row, value, text);
}

int32_t rfrte_get_initial_value(void* self, RFInstance* instance, int16_t column, void* entry) {
    return run<RFSemanticFunctions::rfrte_get_initial_value>(self, instance, column, entry);
}

int32_t rfrte_insert_row(void* self, RFInstance* instance, int32_t row, int32_t* result) {
    return run<RFSemanticFunctions::rfrte_insert_row>(self, instance, row, result);
}

int32_t rfrte_next_column(void* self, const void* position, void** next) {
    return run<RFSemanticFunctions::rfrte_next_column>(self, position, next);
}

int32_t rfrte_next_compute(void* self, const void* position, void** next) {
    return run<RFSemanticFunctions::rfrte_next_compute>(self, position, next);
}

int32_t rfrte_notify(void* self, RFInstance* instance, int32_t event, int32_t* answer) {
    return run<RFSemanticFunctions::rfrte_notify>(self, instance, event, answer);
}

int32_t rfrte_print_info(void* self, RFInstance* instance, void* record) {
    return run<RFSemanticFunctions::rfrte_print_info>(self, instance, record);
}

int32_t rfrte_printingmore_off(void* self, RFInstance* instance) {
    return run<RFSemanticFunctions::rfrte_printingmore_off>(self, instance);
}

int32_t rfrte_print_cleanup(void* self, RFInstance* instance) {
    return run<RFSemanticFunctions::rfrte_print_cleanup>(self, instance);
}

int32_t rfrte_print_info_set(void* self, RFInstance* instance, const void* record) {
    return run<RFSemanticFunctions::rfrte_print_info_set>(self, instance, record);
}

int32_t rfrte_print_info_set_margins(void* self, RFInstance* instance, const void* margins) {
    return run<RFSemanticFunctions::rfrte_print_info_set_margins>(self, instance, margins);
}

int32_t rfrte_print_preview_set(void* self, RFInstance* instance, int32_t is_on) {
    return run<RFSemanticFunctions::rfrte_print_preview_set>(self, instance, is_on);
}

int32_t rfrte_retrieve_as_required(void* self, RFInstance* instance, int32_t* flag) {
    return run<RFSemanticFunctions::rfrte_retrieve_as_required>(self, instance, flag);
}

int64_t rfrte_WndProc(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return rfSendMessage(window, message, first, second);
}

int32_t rfrte_retrieve_pending(void* self, RFInstance* instance, int32_t* result) {
    return run<RFSemanticFunctions::rfrte_retrieve_pending>(self, instance, result);
}

int32_t rfrte_set_notifyarg(void* self, RFInstance* instance, int32_t index, int64_t value, int32_t* result) {
    return run<RFSemanticFunctions::rfrte_set_notifyarg>(self, instance, index, value, result);
}

int32_t rfrte_set_notifyarg_rfo(void* self, RFInstance* instance, int32_t index, const void* object, int32_t option,
                                int32_t* result) {
    return run<RFSemanticFunctions::rfrte_set_notifyarg_rfo>(self, instance, index, object, option, result);
}

int32_t rfrte_set_units(void* self, RFInstance* instance, int32_t units) {
    return run<RFSemanticFunctions::rfrte_set_units>(self, instance, units);
}

int32_t rfrte_terminate_check(void* self, RFInstance* instance, void* scratch, int32_t* result) {
    return run<RFSemanticFunctions::rfrte_terminate_check>(self, instance, scratch, result);
}

int32_t rfrte_terminate_save(void* self, RFInstance* instance, const void* scratch) {
    return run<RFSemanticFunctions::rfrte_terminate_save>(self, instance, scratch);
}

int32_t rfrte_update_inputfield(void* self, RFInstance* instance, int32_t row, int16_t column, const char16_t* text,
                                const void* object, int32_t first, int32_t second, int32_t* result) {
    return run<RFSemanticFunctions::rfrte_update_inputfield>(self, instance, row, column, text, object, first, second,
                                                             result);
}
