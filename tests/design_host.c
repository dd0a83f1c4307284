/* A design tool in C: it walks a definition with every kind of object, and holds each field of the records against what
 * Describe says of the attribute that the list names for it. */
#include <rowframe/design.h>

#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

/* All objects but the line splice this in; a line has x1 to y2 in place of a box. The outer spaces
   keep it apart from the neighbouring attributes. */
#define BOX " x=\"1\" y=\"2\" width=\"300\" height=\"70\" tag=\"t\" moveable=1 tooltip.tip=\"tip\" "
#define LETTERS " font.face=\"Serif\" font.height=\"-9\" color=\"5\" background.color=\"6\" accessiblename=\"a\" "
/* The u of the first literal makes the whole joined string char16_t, although the later pieces
   carry no prefix. */
static const char16_t kDefinition[] =
    u"release 25; rowframe(units=1 color=255 timer_interval=9 print.documentname=\"Doc\" print.margin.left=11 "
    "print.collate=yes print.buttons=yes htmlrf=yes print.printername=\"Laser\" picture.file=\"p.png\" "
    "gradient.focus=4)"
    "table(column=(type=char(10) key=yes name=city dbname=\"c.city\") column=(type=decimal(2) name=n dbname=\"n\")"
    " retrieve=\"select * from c where n > :low\" arguments=((\"low\", number)) update=\"c\" sort=\"city D\")"
    "group(level=1 header.height=20 trailer.height=21 by=(\"city\") newpage=yes)"
    "group(level=2 header.height=22 trailer.height=23 by=(\"n\")) detail(height=80 color=\"77~t78\" "
    "gradient.color=\"79\")"
    "htmlgen(pageSize=\"7\" selfLinkArgs=\"a='n' | b='2'\") htmltable(border=\"3\")"
    "export.xml(template=(name=\"first\" xml=\"<a/>\"))"
    "text(band=header name=t text=\"Title\" alignment=\"1\" html.linkargs=\"id='1'\"" BOX LETTERS ")"
    "column(band=detail id=1 name=city tabsequence=7 format=\"@@\" edit.limit=8" BOX LETTERS ")"
    "column(band=detail id=2 name=n editmask.mask=\"##\" editmask.ddcalendar=yes editmask.ddcal_backcolor=9" BOX LETTERS
    ")"
    "compute(band=detail name=c expression=\"n\" slideup=allabove" BOX LETTERS ")"
    "button(band=footer name=b text=\"Go\" action=\"3\" defaultpicture=yes enabled=\"n\"" BOX LETTERS ")"
    "groupbox(band=footer name=g text=\"Box\"" BOX LETTERS ")"
    "line(band=summary name=l x1=\"1\" y1=\"2\" x2=\"3\" y2=\"4\" pen.width=\"5\")"
    "rectangle(band=background name=r brush.color=\"7\"" BOX ")"
    "ellipse(band=header.1 name=e pen.color=\"8\"" BOX ")"
    "roundrectangle(band=trailer.2 name=rr ellipsewidth=\"9\" ellipseheight=\"10\"" BOX ")"
    "bitmap(band=foreground name=p filename=\"p.png\" invert=\"1\"" BOX ")"
    "graph(band=summary name=gr graphtype=\"7\" title=\"T\" category=\"city\" values=\"sum(n for graph)\" "
    "values.label=\"V\" legend.dispattr.font.face=\"Sans\"" BOX ")"
    "data(\"Bern\", null)";

static int failures, compared;
static RFWindow window;

/* Returns 1 when the condition does not hold, the reverse of its argument, so that a caller can
   print more about a failed check. */
static int fails(int isTrue, int line, const char* condition) {
    if (!isTrue)
        printf("line %d: %s\n", line, condition);
    failures += !isTrue;
    return !isTrue;
}
#define CHECK(condition) fails(!!(condition), __LINE__, #condition)

/* Cuts each unit to its low byte, which suits ASCII texts only. Null gives an empty text, and
   anything beyond 4095 units is dropped. */
static const char* narrow(const char16_t* text) {
    /* Four buffers used in turn let several results live side by side. A message of compareText
       needs the answer and the narrowed text at once, with a call from is between them. The fifth
       call overwrites the first result. */
    static char buffers[4][4096];
    static int next;
    char* out = buffers[next++ % 4];
    size_t length = 0;
    for (; text && text[length] && length < 4095; ++length)
        out[length] = (char)text[length];
    out[length] = 0;
    return out;
}
/* Null equals nothing here, not even an empty text, although narrow turns it into one. */
static int is(const char16_t* text, const char* wanted) {
    return text && strcmp(narrow(text), wanted) == 0;
}

/* Joins prefix and attribute, such as "rowframe." and "units", and asks the window for the result.
   The returned text lies in a buffer of narrow and lasts for three more calls. */
static const char* describe(const char* prefix, const char* attribute) {
    char request[200];
    char16_t wide[200];
    const int length = snprintf(request, sizeof request, "%s%s", prefix, attribute);
    /* Runs up to and including the length, so that the terminating zero is copied too. */
    for (int i = 0; i <= length; ++i)
        wide[i] = (char16_t)request[i];
    char16_t* answer = rfDescribe(window, wide);
    /* Copied first, because the answer is freed on the next line. */
    const char* copy = narrow(answer);
    rfStgFree(window, answer);
    return copy;
}

/* A text that the definition does not give is null, whatever Describe answers in its place. */
static void compareText(const char* prefix, const char* attribute, const char16_t* text) {
    const char* answer = describe(prefix, attribute);
    if (!text || strcmp(answer, "!") == 0)
        return;
    ++compared;
    if (!is(text, answer))
        printf("%s%s: %s, not %s\n", prefix, attribute, narrow(text), answer), ++failures;
}

/* Compares only where the answer is a number, yes, no or empty. Other answers are passed over
   without being counted. */
static void compareNumber(const char* prefix, const char* attribute, long number) {
    const char* answer = describe(prefix, attribute);
    char* end;
    /* For yes the wanted value is 1, and end is set to an empty text to get past the next test.
       For no, strtol gives 0 and leaves end on the n, which that test accepts by name. An empty
       answer counts as 0. */
    const long wanted = strcmp(answer, "yes") == 0 ? (end = "", 1) : strtol(answer, &end, 10);
    if (*end && strcmp(answer, "no") != 0)
        return;
    ++compared;
    if (number != wanted)
        printf("%s%s: %ld, not %s\n", prefix, attribute, number, answer), ++failures;
}

/* clang-format off */
#define RF_RECORD(record, size) void compare##record(const char* prefix, const record* r) { char inner[100]; \
    (void)inner, (void)prefix, (void)r; _Static_assert(sizeof(record) == size, #record);
/* Closes the function body that RF_RECORD opens. The field entries between them become its
   statements, so the included list yields one compare function for each record. */
#define RF_END(record) }
#define RF_TEXT(offset, name, attribute) compareText(prefix, attribute, r->name);
#define RF_NUMBER(offset, type, name, attribute) compareNumber(prefix, attribute, (long)r->name);
/* The field's own name serves as the attribute, and the compiler finds the bit, so offset and bit
   are not needed. */
#define RF_FLAG(offset, name, bit) compareNumber(prefix, #name, r->name);
/* A nested record goes to its own compare function with a longer prefix. The extra part must be a
   string literal, as it is joined to the format; the limit of 60 characters leaves room for it in
   inner. */
#define RF_BLOCK(offset, record, name, more) snprintf(inner, sizeof inner, "%.60s" more, prefix); compare##record(inner, &r->name);
/* Entries of these four kinds expand to nothing, so they take no part in the comparison. */
#define RF_CHARACTERS(...)
#define RF_VALUE_TYPE(...)
#define RF_OWN(...)
#define RF_GAP(...)
#include <rowframe/design_records.inc>

/* Handles one kind of object: it fills the record, compares the fields under the object's name, so
   that the text t is asked for as t.text, and then runs the given check. The line is let off the
   last check because the definition gives it no tag, tooltip or moveable. The result 1 lets walk
   count the object. */
#define KIND(code, function, record, check) case RF_OBJECT_##code: { record r; char prefix[50]; function(context, object, &r); \
    snprintf(prefix, sizeof prefix, "%.40s.", narrow(r.name)); compare##record(prefix, &r); \
    CHECK(check); CHECK(RF_OBJECT_##code == RF_OBJECT_LINE || (r.moveable && is(r.tooltip.tip, "tip") && is(r.tag, "t"))); return 1; }

/* A type without a case gives 0, which leaves the count in walk short. */
static int compareObject(RFInfoContext* context, const void* object) {
    switch (rfInfoGetObjectType(context, object)) {
    /* Some checks also hold attributes that the definition leaves out, like the tooltip icon here,
       to null or zero. */
    KIND(TEXT, rfInfoText, RFTextInfo, is(r.text, "Title") && is(r.font.face, "Serif") && !r.tooltip.icon &&
         is(r.accessiblename, "a") && is(r.html_linkargs, "id='1'") && !r.enabled)
    KIND(COLUMN, rfInfoColumn, RFColumnObjectInfo, r.row_in_detail == 1 && !r.inkedit_factoid && is(r.background.color, "6") && (r.id == 1
         ? r.tabsequence == 7 && r.limit == 8 && (r.edit_flags & 0xFF) == 1 && is(r.format, "@@") && !r.ddrf_percentwidth
         : is(r.edit_format_or_mask, "##") && r.editmask_ddcal_backcolor == 9))
    KIND(COMPUTE, rfInfoCompute, RFComputeInfo, is(r.expression, "n") && r.expression_type == 10 && r.slideup_allabove)
    KIND(BUTTON, rfInfoButton, RFButtonInfo, is(r.action, "3") && r.defaultpicture &&
         r.is_enabled && is(r.enabled, "n"))
    KIND(GROUP_BOX, rfInfoGroupBox, RFGroupBoxInfo, is(r.text, "Box"))
    KIND(LINE, rfInfoLine, RFLineInfo, is(r.y2, "4") && is(r.pen_width, "5"))
    KIND(RECT, rfInfoRect, RFShapeInfo, is(r.brush_color, "7"))
    KIND(OVAL, rfInfoOval, RFShapeInfo, is(r.pen_color, "8"))
    KIND(ROUND_RECT, rfInfoRoundRect, RFRoundRectInfo, is(r.ellipseheight, "10"))
    KIND(BITMAP, rfInfoBitmap, RFBitmapInfo, is(r.filename, "p.png") && is(r.invert, "1"))
    KIND(GRAPH, rfInfoGraph, RFGraphInfo, is(r.values_axis.label, "V") && is(r.legend_text.font.face, "Sans") &&
         r.category_type == 1 && r.series_type == 0)
    }
    return 0;
}
/* clang-format on */

static void walk(RFInfoContext* context) {
    /* Ten regions of four characters each take 40 of these 200. */
    char order[200] = "";
    int objects = 0;
    RFRegionInfo region;
    for (int more = rfInfoRegionFirst(context, &region); more; more = rfInfoRegionNext(context, &region)) {
        sprintf(order + strlen(order), "%d.%d ", region.kind, region.number);
        /* The ~t within the color of the definition has to arrive as a real tab. */
        if (region.kind == RF_REGION_DETAIL)
            CHECK(is(region.color, "77\t78") && is(region.gradient_color, "79"));
        /* Trailer number 1 belongs to group level 2: the height 23 and the key n come from the
           second group of the definition. The numbers of trailers therefore do not follow the
           levels. */
        if (region.kind == RF_REGION_GROUP_TRAILER && region.number == 1)
            CHECK(region.height == 23 && region.by_count == 1 && is(region.by[0], "n"));
        /* The calls name no region: they take the one that the context stands on, so the objects
           are read before the loop moves on. */
        for (const void* object = rfInfoGetFirstObject(context); object; object = rfInfoGetNextObject(context))
            objects += compareObject(context, object);
    }
    CHECK(strcmp(order, "7.0 1.0 5.1 5.2 2.0 6.1 6.2 3.0 4.0 8.0 ") == 0);
    /* Two columns and one object of each of the ten other kinds. */
    CHECK(objects == 12);
}

static void readTable(RFInfoContext* context) {
    RFTableInfo table;
    rfInfoTable(context, &table);
    /* The first sort key starts two bytes into the block, hence the step in chars before the cast. */
    const RFSortKeyInfo* key = (const RFSortKeyInfo*)((const char*)table.sort + 2);
    CHECK(is(table.statement, "select * from c where n > :low") && table.kind == 2 && table.is_updatable);
    /* Data and sort order come back in a spelling of their own: a space follows the null, and the
       D of the definition is a small d. */
    CHECK(is(table.data, "data(\"Bern\", null ) ") && key->direction == 'd' && is(key->expression, "city"));
    /* The entries lie directly behind the header, so one step past it is the first argument. */
    CHECK(table.arguments->count == 1 && ((const RFArgumentEntry*)(table.arguments + 1))->type == RF_ARGUMENT_NUMBER);
    RFColumnInfo column;
    /* The record is reused, so the first column is checked before the next call overwrites it. The
       third request has to fail, as the table has two columns. */
    CHECK(rfInfoGetFirstColumn(context, &column) && column.length == 10 && column.key && is(column.dbname, "c.city"));
    CHECK(rfInfoGetNextColumn(context, &column) && column.decimals == 2 && !rfInfoGetNextColumn(context, &column));

    /* The same text passes as a list, where the comma splits it into city and n + 1, but is
       refused as a single expression and then leaves a message in error. */
    RFExprCheck check = {context->report, u"city, n + 1"};
    RFTextList* parts = rfInfoVerifyStmt(&check);
    CHECK(parts && parts->count == 2 && is(parts->texts[1], "n + 1") && !rfInfoVerifyCompute(&check) && check.error[0]);
    rfStgFree(0, (char16_t*)parts);
}

/* Puts a new template in the place of the only one and sets some export options. It then writes
   the definition, compiles that text and asks the copy, so the edits must survive as syntax too. */
static void editTemplates(IRF_DataTemplateList* list, IRF_DataTemplateList* imports) {
    IRF_ExportDataXMLTemplate *first = list->slots->GetFirstTemplate(list), *second = CreateXMLTemplate();
    IRF_String *name = rfCreateString(u"second"), *xml = rfCreateString(u"<b c=\"d\"/>");
    second->slots->SetName(second, name);
    /* The first template is the anchor for the new one, so it may be removed only after this. */
    first->slots->InsertAfter(first, second);
    second->slots->SetXml(second, xml);
    list->slots->SetUseTemplateName(list, name);
    first->slots->Remove(first);
    IRF_ExportDataXMLTemplateListProp* options = list->slots->GetProperties(list);
    options->slots->SetIncludeWhitespace(options, 1);
    IRF_DataTemplateList* holder = list->slots->FindList(list, RF_LIST_PDF);
    IRF_ExportDataPDFProperties* pdf = holder->slots->GetProperties(holder);
    pdf->slots->SetAuthor(pdf, name);
    pdf->slots->SetUserPassword(pdf, name);
    /* The password just set reads back as null, while the head groups are on without having been
       set. */
    CHECK(!pdf->slots->GetUserPassword(pdf) && options->slots->GetHeadGroups(options) == 1);
    /* Both lists stand for the same templates: the import list now begins with the import view of
       the new one. */
    CHECK(imports->slots->GetFirstTemplate(imports) == second->slots->GetImportView(second));
    /* This string went to four setters and is released once, yet the syntax read below still has
       to contain it. */
    name->slots->Release(name);
    xml->slots->Release(xml);

    char16_t* syntax = rfDescribe(window, u"rowframe.syntax");
    RFInstance* again = rfCompile(syntax, NULL, NULL);
    rfStgFree(window, syntax);
    char16_t* answer = NULL;
    ICV_RF_SemanticFunctions* methods = CreateSemanticFunctions();
    /* Several attributes in one request are answered one to a line: one template left, the name in
       use, its XML under number 1, the whitespace flag as 1, and the author. */
    methods->slots->Describe(methods, again,
                             u"rowframe.export.xml.templatecount rowframe.export.xml.usetemplate "
                             "rowframe.export.xml.template[1].xml rowframe.export.xml.includewhitespace "
                             "rowframe.export.pdf.nativepdf.author",
                             &answer);
    if (CHECK(is(answer, "1\nsecond\n<b c=\"d\"/>\n1\nsecond")))
        puts(narrow(answer));
    rfStgFree(0, answer);
    rfFree(again);
}

int main(void) {
    char16_t error[256];
    RFInstance* report = rfCompile(kDefinition, error, NULL);
    if (!report)
        return puts(narrow(error)), 1;
    /* Describe goes through this window while the info calls read the report itself. Both have to
       be the same instance for the comparison to hold. */
    window = rfCreateWindow(NULL, NULL, RF_DATA_STORE, 0, 0, 0, 0, 0, NULL, NULL, report);
    RFInfoContext context;
    rfInfoBegin(report, &context);
    RFRowframeInfo info;
    rfInfoRowframe(&context, &info);
    compareRFRowframeInfo("rowframe.", &info);
    CHECK(info.units == 1 && info.color == 255 && info.print_documentname[2] == 'c' && info.print_margin_left == 11);
    /* Laser has five letters, so index 5 must be the terminating zero. */
    CHECK(info.htmlrf == 1 && info.print_printername[0] == 'L' && info.print_printername[5] == 0);
    CHECK(is(info.htmlgen_selflinkargs, "a='n' | b='2'") && !info.selected_mouse);
    CHECK(is(info.htmlgen_pagesize, "7") && is(info.htmltable_border, "3") && is(info.picture_file, "p.png"));
    /* The camera distance and the label shape are not in the definition, so these are defaults. */
    CHECK(info.viewport3d_camera_distance == 500 && info.label_shape == 0 && info.print_buttons);
    walk(&context);
    readTable(&context);
    /* Follows the reading steps because it changes the templates, and precedes the end of the
       context that handed out the lists. */
    editTemplates(info.export_lists, info.import_list);
    rfInfoEnd(&context);
    rfFree(report);
    /* Fields without a usable answer are skipped silently; this keeps a run that skipped most of
       them from passing. */
    CHECK(compared > 250);
    printf("%d fields compared, %d failures\n", compared, failures);
    return failures != 0;
}
