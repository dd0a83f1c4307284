// Reports that are one object: a graph, a hosted control, a letter.
#include "rf/engine/render/direction.h"
#include "rf/gen/fields.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"
#include "runtime/theme.h"

#include <unicode/uloc.h>

#include <algorithm>

namespace {

// One kind of text in a graph.
struct Lettering {
    // The start of the attribute names, such as "title.dispattr".
    std::u16string_view prefix;
    int32_t backColor;
    int alignment;
    int weight = 400;
    int escapement = 0;
    std::u16string_view format = u"[general]";
    std::u16string_view gap = u""; // some kinds are written with a further blank
};

// Appends one attribute after the other, for instance " title.dispattr.alignment='2'". What is not
// in Lettering is the same for all texts of the graph.
void writeLettering(RFSyntaxGenContext& run, const Lettering& text) {
    const auto attribute = [&](std::u16string_view name, auto value) {
        run.write(u" {}.{}='{}'", text.prefix, name, value);
    };
    attribute(u"backcolor", text.backColor);
    attribute(u"alignment", text.alignment);
    attribute(u"autosize", 1);
    // The further blank belongs between autosize and the font, so it goes straight into the text
    // here.
    run.text += text.gap;
    attribute(u"font.charset", 0);
    attribute(u"font.escapement", text.escapement);
    attribute(u"font.face", u"Tahoma");
    attribute(u"font.family", 2);
    attribute(u"font.height", 1);
    attribute(u"font.italic", 0);
    attribute(u"font.orientation", 0);
    attribute(u"font.pitch", 2);
    attribute(u"font.strikethrough", 0);
    attribute(u"font.underline", 0);
    attribute(u"font.weight", text.weight);
    attribute(u"format", text.format);
    attribute(u"textcolor", ShrIsModernLook() ? 3355443 : 0);
}

// Escapes plain words for a document in rich text: "a{b" becomes "a\{b", and a line feed becomes
// "\line ". Carriage returns are dropped, so that a Windows line end makes one break and not two.
std::u16string inRichText(std::u16string_view words) {
    std::u16string text;
    for (const char16_t c : words) {
        if (c == u'\n')
            text += u"\\line ";
        else if (c >= 0x80)
            text += u"\\u" + ShrIntegerText(int16_t(c)) + u"?";
        else if (c != u'\r')
            text.append(c == u'\\' || c == u'{' || c == u'}', u'\\').push_back(c);
    }
    return text;
}

// One entry serves twice, for the merge field in the letter and for the column or compute that
// fills it.
struct InputField {
    std::u16string label, name, format;
    int id; // of its column
    bool isOpen;
    RFDescText expression = {}; // instead of a column
};

std::vector<InputField> inputFields(const RFSyntaxGenContext& run) {
    std::vector<InputField> fields;
    for (const CVColumnDesc& column : run.columns) {
        // The database itself gives values to identity, computed and row version columns, so
        // nobody can enter them.
        const bool isOpen =
            run.isUpdatable && !column.isIdentity && !column.isComputed && column.type != CVColumnType::rowVersion;
        fields.push_back({rfSyntaxGenLabel(run, column), run.columnNames[fields.size()], column.format,
                          int(fields.size()) + 1, isOpen});
    }
    // Expressions take no number. For a column, an expression and another column the ids are 1, 2
    // and 2, and the one of the expression is never written.
    int id = 1;
    for (const RFDescColumn& column :
         run.description ? std::span(run.description->columns) : std::span<RFDescColumn>()) {
        fields.push_back({ShrNameNormalize(column.name) + u":",
                          column.objectName,
                          {},
                          id,
                          !column.expression && !run.style.isReport,
                          column.expression});
        id += !column.expression;
    }
    return fields;
}

// A line for each field, with its label before it.
std::u16string rfSyntaxGenRichTextBody(const std::vector<InputField>& fields) {
    std::u16string document = u"{\\rtf1\\ansi\\uc1\\deff0{\\fonttbl{\\f0\\fswiss Tahoma;}}\\f0\\fs20 ";
    // Only labels and the user's language tell the direction, because no rows are read yet.
    if (uloc_isRightToLeft(uloc_getDefault()) || std::ranges::any_of(fields, rfHasLettersFromRight, &InputField::label))
        document += u"\\rtlpar\\qr ";
    // The result of each merge field is left empty, because there is no data yet. The name is in
    // capitals here, while the object below keeps its own spelling.
    for (const InputField& field : fields)
        document += inRichText(field.label) + u" {\\field{\\*\\fldinst MERGEFIELD " + inRichText(ShrUpper(field.name)) +
                    u"}{\\fldrslt }}\\par ";
    return document + u"}";
}

} // namespace

// The graph is one object in the background of a report whose detail has no height. Its attributes
// are written in sections for title, legend, series, category and values, each followed by the
// lettering that belongs to it, all before the closing bracket at the end.
void rfSyntaxGenGraph(RFSyntaxGenContext& run) {
    constexpr int32_t kClearWhite = 553648127, kClear = 536870912, kClearAxis = 556870912;
    // Stands as the label of all three axes until somebody sets another.
    const std::u16string none = rfLoadMessage(RFMessage::noneWord);
    run.write(
        u"\r\ndetail(height=0)graph(band=background x='1' y='1' height='1' width='1' graphtype='7' perspective='2'"
        u" rotation='-20' color='0' backcolor='16777215' shadecolor='8355711' range= 0 border='3' overlappercent='0'"
        u" spacing='100' plotnulldata='0' elevation='20' depth='100' name=gr_1  resizeable=0 moveable=0"
        u" sizetodisplay=1  category='' values='' title='{}'",
        rfLoadMessage(RFMessage::titleWord));
    writeLettering(run, {u"title.dispattr", kClearWhite, 2, 700});
    run.write(u" legend='4'");
    writeLettering(run, {u"legend.dispattr", kClear, 0});

    run.write(u" series.autoscale='1' series.droplines='0' series.frame='1' series.label='{}' series.majordivisions='0'"
              u" series.majorgridline='0' series.majortic='3' series.maximumvalue='0' series.minimumvalue='0'"
              u" series.minordivisions='0' series.minorgridline='0' series.minortic='1' series.originline='1'"
              u" series.primaryline='1' series.roundto='0' series.scaletype='1' series.scalevalue='1'"
              u" series.secondaryline='0' series.shadebackedge='0'",
              none);
    writeLettering(run, {.prefix = u"series.dispattr", .backColor = kClear, .alignment = 0, .gap = u" "});
    writeLettering(run, {u"series.labeldispattr", kClearWhite, 2});

    run.write(u" category.autoscale='1' category.droplines='0' category.frame='1' category.label='{}'"
              u" category.majordivisions='0' category.majorgridline='0' category.majortic='3' category.maximumvalue='5'"
              u" category.minimumvalue='0' category.minordivisions='0' category.minorgridline='0' category.minortic='1'"
              u" category.originline='0' category.primaryline='1' category.roundto='0'  category.scaletype='1'"
              u" category.scalevalue='1' category.secondaryline='0' category.shadebackedge='1'",
              none);
    writeLettering(run, {u"category.dispattr", kClearAxis, 2});
    writeLettering(run, {u"category.labeldispattr", kClearAxis, 2});

    run.write(
        u" values.autoscale='1' values.droplines='0' values.frame='1' values.label='{}' values.majordivisions='0'"
        u" values.majorgridline='{}' values.majortic='3' values.minordivisions='0' values.minorgridline='0'"
        u" values.minortic='1' values.originline='1' values.primaryline='1' values.roundto='0' values.scaletype='1'"
        u" values.scalevalue='1' values.secondaryline='0' values.shadebackedge='0'",
        none, ShrIsModernLook() ? 2 : 0);
    writeLettering(run,
                   {.prefix = u"values.dispattr", .backColor = kClearAxis, .alignment = 1, .format = u"[General]"});
    // The escapement counts tenths of a degree, so 900 turns the label of the values upright along
    // its axis.
    writeLettering(
        run,
        {.prefix = u"values.labeldispattr", .backColor = kClearWhite, .alignment = 2, .escapement = 900, .gap = u" "});
    run.write(u" )");
}

// Uses none of the columns: the control is written as a bare frame without any content.
void rfSyntaxGenOle(RFSyntaxGenContext& run) {
    run.write(u"\r\ndetail(height=0)ole(band=background x='1' y='1' height='1' width='1' sizetodisplay=1)");
}

// Writes the letter as the text of the detail, and then an object for each merge field in it. Both
// come from the same list, so that no field in the letter lacks its object.
void rfSyntaxGenRichText(RFSyntaxGenContext& run) {
    const std::vector<InputField> fields = inputFields(run);
    // The document stands between quotation marks in the syntax and is escaped once more for that,
    // on top of the escapes of rich text.
    run.write(u"\r\ndetail(text=\"{}\" )", rfSyntaxGenEscaped(rfSyntaxGenRichTextBody(fields)));
    for (const InputField& field : fields) {
        // A calculated field becomes a compute with its expression. It has no id and no place in
        // the tab order.
        if (field.expression) {
            run.write(u"\r\ncompute(name={} band=detail expression=\"{}\" x=\"0\" y=\"0\" width=\"0\" height=\"0\" )",
                      field.name, *field.expression);
            continue;
        }
        // An open field gets the tab sequence 1. The others get 0, which keeps the user out of
        // them.
        run.write(u"\r\ncolumn(name={} id={} visible=\"1\" lineremove=no multiline=no width.autosize=yes width=\"0\" "
                  u"alignment=\"0\" tabsequence={} ",
                  field.name, field.id, int(field.isOpen));
        if (!field.format.empty())
            run.writeQuoted(u"format", field.format);
        run.write(u")");
    }
}
