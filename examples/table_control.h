/* A small hosted control: a table of texts. See table_control.c. */
#pragma once

#include <rowframe/hosted.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Registers the class "Table", which takes its rows as a text table, and "Sheet", which takes them cell by cell. */
int register_table_controls(void);

#ifdef __cplusplus
}
#endif
