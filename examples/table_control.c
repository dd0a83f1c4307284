/* A table of texts as a hosted control. It serves as OLE object, in a blob column and as custom object:
 *
 *     ole(name=totals band=summary target="city, sum(amount for object)" groupby="city" ...)   and rfOleEmbed
 *     tableblob(id=3 table="offers" keyclause="id = :id" oleclass="Table" clientname="Prices" ...)
 *     custom(id=2 xaml="<Table/>" contentproperty="Text" ...)
 *
 * Its bytes are its cells in UTF-16, divided by tabs and line feeds. Open it with a double click, click a cell, type.
 */
#include "table_control.h"

#include <stdlib.h>
#include <string.h>

/* Implements a small editable grid of texts as a set of callbacks for the library. Content arrives
   as bytes, as UTF-8 text, as a property or cell by cell, and ends in the same fixed array; the
   first three ways are split into cells by fill. draw remembers the cell size that mouse needs to
   turn a click into a cell, and that cell is where key types. The site hears of typing, clicks and
   a new Text through tell. */
enum { ROWS = 50, COLUMNS = 8, LETTERS = 48, BACKSPACE = 8 };

typedef struct {
    const RFControlSite* site;
    char16_t cells[ROWS][COLUMNS][LETTERS];
    int rows, columns;           /* in use */
    int is_open, row, column;    /* the cell that is typed into */
    int cell_width, cell_height; /* as drawn last */
    /* Scratch space that load, set_table and save share. It is large enough for a full table: 47
       letters and one divider make 48 for each of the 400 cells. */
    char16_t saved[ROWS * COLUMNS * LETTERS];
} Table;

static int length_of(const char16_t* text) {
    int length = 0;
    while (text[length])
        ++length;
    return length;
}

static int is(const char16_t* name, const char16_t* word) {
    return length_of(name) == length_of(word) && memcmp(name, word, sizeof *word * (size_t)length_of(word)) == 0;
}

/* Null for one that the table has no room for. */
static char16_t* cell(Table* table, int row, int column) {
    if (row < 0 || row >= ROWS || column < 0 || column >= COLUMNS)
        return NULL;
    /* Asking for a cell also brings it into use: row 4, column 2 of an empty table makes 5 rows
       and 3 columns. Code that must not enlarge the table checks the bounds itself, as invoke
       does. */
    table->rows = row < table->rows ? table->rows : row + 1;
    table->columns = column < table->columns ? table->columns : column + 1;
    return table->cells[row][column];
}

static void append(char16_t* text, char16_t letter) {
    /* A missing cell counts as full, so the test below drops the letter without touching text. It
       also drops control characters such as a carriage return. */
    const int length = text ? length_of(text) : LETTERS;
    if (length + 1 < LETTERS && letter >= ' ')
        text[length] = letter, text[length + 1] = 0;
}

/* Quotes around a cell are dropped, and a doubled one inside stands for one: "a""b" gives a"b. The
   character before such a pair must be printable, which tells it from an empty quoted cell. */
static void fill(Table* table, const char16_t* text, int length) {
    memset(table->cells, 0, sizeof table->cells);
    table->rows = table->columns = 0;
    for (int i = 0, row = 0, column = 0; i < length; ++i) {
        /* A line feed only moves on, so one at the end adds no row; a tab asks for its cell, so
           that empty cells count. */
        if (text[i] == '\n')
            ++row, column = 0;
        else if (text[i] == '\t')
            cell(table, row, ++column);
        else if (text[i] != '"' || (i + 1 < length && text[i + 1] == '"' && i > 0 && text[i - 1] >= ' ' && ++i))
            append(cell(table, row, column), text[i]);
    }
}

static int32_t tell(const Table* table, int32_t code) {
    RFControlNotice notice = {.code = code};
    table->site->notify(&notice, table->site->record);
    return 1;
}

static void* create(void* user, const RFControlSite* site) {
    Table* table = calloc(1, sizeof(Table));
    (void)user;
    if (table)
        table->site = site;
    return table;
}

/* Markup says nothing that this control would need. */
static int32_t load(void* control, const void* bytes, uint32_t length) {
    Table* table = control;
    /* Markup in single bytes has a second byte that is not zero. Cells whose text begins with the
       same sign have a zero there in little-endian UTF-16, and go on to be read. */
    if (*(const char*)bytes == '<' && (length < 2 || ((const char*)bytes)[1] != 0))
        return 1;
    if (length > sizeof table->saved || length % 2 != 0)
        return 0;
    fill(table, memcpy(table->saved, bytes, length), (int)length / 2);
    return 1;
}

static const void* save(void* control, uint32_t* length) {
    Table* table = control;
    /* The result is built in saved, so the caller's pointer holds good only until the next load,
       set_table or save. */
    char16_t* end = table->saved;
    for (int row = 0; row < table->rows; ++row) {
        for (int column = 0; column < table->columns; ++column) {
            for (const char16_t* letter = table->cells[row][column]; *letter; ++letter)
                *end++ = *letter;
            *end++ = column + 1 < table->columns ? '\t' : '\n';
        }
    }
    *length = (uint32_t)(end - table->saved) * sizeof *end;
    return table->saved;
}

static void draw(void* control, const RFControlCanvas* canvas) {
    Table* table = control;
    const int columns = table->columns ? table->columns : 1, rows = table->rows ? table->rows : 1;
    const int width = table->cell_width = canvas->width / columns;
    /* At 96 dots per inch a row is 19 pixels high and the rim 4. */
    const int height = table->cell_height = canvas->dots_per_inch / 5, rim = canvas->dots_per_inch / 24;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const int32_t box[] = {column * width, row * height, (column + 1) * width - 1, (row + 1) * height - 1};
            const int32_t inside[] = {box[0] + rim, box[1], box[2] - rim, box[3]};
            const int is_current = table->is_open && row == table->row && column == table->column;
            canvas->fill(canvas, box, is_current ? 0xC0F0FF : 0xF4EEE8);
            canvas->text(canvas, inside, table->cells[row][column], 9, 0, 0);
        }
    }
}

static int32_t set_table(void* control, int32_t format, const char* utf8) {
    Table* table = control;
    int length = 0;
    for (const unsigned char* byte = (const unsigned char*)utf8; *byte && length < ROWS * COLUMNS * LETTERS; ++byte) {
        /* Each continuation byte shifts six more bits into the last character: the bytes C3 A9
           give 3 first, then C0 hex with 29 hex added, which is E9, an é. */
        if ((*byte & 0xC0) == 0x80 && length > 0)
            table->saved[length - 1] = (char16_t)(table->saved[length - 1] << 6 | (*byte & 0x3F));
        else
            table->saved[length++] = *byte < 0x80 ? *byte : *byte & (*byte < 0xE0 ? 0x1F : 0x0F);
    }
    fill(table, table->saved, length);
    return format == RF_TABLE_TEXT;
}

static int32_t set_cell(void* control, int32_t row, int32_t column, const RFHostValue* value) {
    /* Rows and columns count from 1 here. Outside the table's limits text is null, and append
       ignores each letter. A value that is no text leaves the cell empty. */
    char16_t* text = cell(control, row - 1, column - 1);
    if (text)
        *text = 0;
    for (const char16_t* letter = value->type == RF_TYPE_TEXT ? value->text : NULL; letter && *letter; ++letter)
        append(text, *letter);
    return 1;
}

static int32_t get_property(void* control, const char16_t* name, RFCall* call) {
    call->result = (RFHostValue){.long_integer = ((Table*)control)->rows, .form = RF_FORM_LONG, .type = RF_TYPE_LONG};
    return is(name, u"Rows");
}

static int32_t set_property(void* control, const char16_t* name, const RFHostValue* value) {
    if (!is(name, u"Text") || value->type != RF_TYPE_TEXT)
        return 0;
    /* A null value empties the table, and its text is not read. */
    fill(control, value->text, value->form & RF_FORM_NULL ? 0 : length_of(value->text));
    return tell(control, RF_NOTICE_CHANGED);
}

/* Cell(row, column) gives its text. */
static int32_t invoke(void* control, const char16_t* name, const RFHostValue* given, int32_t count, RFCall* call) {
    const Table* table = control;
    if (!is(name, u"Cell") || count != 2 || given[0].type != RF_TYPE_LONG || given[1].type != RF_TYPE_LONG)
        return 0;
    const int32_t row = given[0].long_integer, column = given[1].long_integer;
    if (row < 1 || row > table->rows || column < 1 || column > table->columns)
        return 0;
    /* The result points into the cell itself and is no copy, so it changes with the next edit. */
    call->result =
        (RFHostValue){.text = table->cells[row - 1][column - 1], .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT};
    return 1;
}

static int32_t activate(void* control, int32_t request, int32_t argument) {
    (void)argument;
    if (request == RF_CONTROL_OPEN || request == RF_CONTROL_CLOSE)
        ((Table*)control)->is_open = request == RF_CONTROL_OPEN;
    return 1;
}

static int32_t mouse(void* control, uint32_t message, int32_t x, int32_t y) {
    Table* table = control;
    /* Both sizes are 0 until the first draw, and the divisions below need them. */
    if (message != RF_WM_LBUTTONDOWN || table->cell_width < 1 || table->cell_height < 1)
        return 0;
    /* With cells of 100 by 19, a click at 150, 40 is column 1, row 2, counted from 0. A click
       behind the last used cell enlarges the table; beyond its limits, key finds no cell and does
       nothing. */
    cell(table, table->row = y / table->cell_height, table->column = x / table->cell_width);
    return tell(table, RF_NOTICE_REPAINT);
}

static int32_t key(void* control, int32_t code, const char16_t* typed) {
    Table* table = control;
    char16_t* text = cell(table, table->row, table->column);
    if (!text || (code != BACKSPACE && !*typed))
        return 0;
    if (code == BACKSPACE && *text)
        text[length_of(text) - 1] = 0;
    /* A backspace that also comes as typed text does no harm, because append leaves it out. */
    while (*typed)
        append(text, *typed++);
    return tell(table, RF_NOTICE_CHANGED);
}

int register_table_controls(void) {
    RFHostedControl control = {.class_name = u"Table",
                               .create = create,
                               .destroy = free,
                               .load = load,
                               .save = save,
                               .draw = draw,
                               .set_table = set_table,
                               .set_cell = set_cell,
                               .get_property = get_property,
                               .invoke = invoke,
                               .set_property = set_property,
                               .activate = activate,
                               .mouse = mouse,
                               .key = key};
    const int has_table = rfRegisterControl(&control);
    control.class_name = u"Sheet";
    control.flags = RF_CONTROL_TAKES_CELLS;
    /* The same record serves again with another name and the flag for cells, and Sheet is
       registered only if Table was. */
    return has_table && rfRegisterControl(&control);
}
