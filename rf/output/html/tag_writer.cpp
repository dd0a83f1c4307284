/*
 * Writes the tags of an HTML page into a body that grows in the order of the calls, and puts the
 * page together at the end. The writers of elements share one pattern: they open the tag, add the
 * attributes that apply, hand id and style to WriteId and WriteStyle, where a writer with style
 * sheets adds its own, and close the tag in writeEnd. Scripts are gathered apart, in one queue for
 * the front of the page and one for its end. Finish joins the queues, the head, the body and the
 * tail, and empties the body, so it has to be the last call.
 */
#include "rf/output/html/tag_writer.h"

#include "include/rowframe/web.h"
#include "platform/draw/color.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/output/web/page_file.h"

namespace {

// An attribute that vanishes when its value is below the least one. With a least of 2, a COLSPAN
// of 1 writes nothing, as that is what browsers assume anyway, and 3 writes COLSPAN=3.
struct Number {
    std::u16string_view name;
    int value, least;
    void writeTo(RFMarkup& out) const {
        if (value >= least)
            out << u' ' << name << u'=' << value;
    }
};

} // namespace

// The parts bring their own leading blank, so the result can follow other attributes directly.
// Without name and hint it is empty.
std::u16string rfSpokenAttributes(std::u16string_view name, std::u16string_view hint) {
    const std::u16string label = name.empty() ? u"" : rfJoined(u" ARIA-LABEL=\"", RFAttributeText{name}, u'"');
    return hint.empty() ? label : rfJoined(label, u" TITLE=\"", RFAttributeText{hint}, u'"');
}

// Goes on with the last text, unless the last entry is a file: then a new entry starts, so that
// the text runs after that file. A deque keeps references valid while it grows at the end, but
// text added through an older reference still lands before files included since.
RFMarkup& RFHTML32::script(bool isAtEnd) {
    std::deque<Script>& scripts = m_scripts[isAtEnd];
    if (scripts.empty() || !scripts.back().source.empty())
        scripts.emplace_back();
    return scripts.back().text;
}

// Files go to the front of the page, in the order of the calls.
void RFHTML32::includeScript(std::u16string_view address) {
    m_scripts[0].emplace_back().source = address;
}

void RFHTML32::tellHost(const std::deque<Script>& scripts) const {
    if (!m_args.hasListener())
        return;
    RFMarkup files, texts;
    for (const Script& script : scripts) {
        texts << script.text;
        if (!script.source.empty())
            files << script.source << u'\n';
    }
    m_args.tellHost(RF_WEB_SCRIPT_FILES, files.view());
    m_args.tellHost(RF_WEB_SCRIPT, texts.view());
}

void RFHTML32::Finish(std::u16string& output) {
    const auto writeScripts = [&](RFMarkup& out, const std::deque<Script>& scripts) {
        tellHost(scripts);
        for (const Script& script : scripts) {
            const std::u16string_view text = script.text.view();
            if (text.empty() && script.source.empty())
                continue;
            // The quote opened here is closed by one of two texts below: the one that begins SRC,
            // or the end of the tag.
            out << u"<SCRIPT LANGUAGE=\"JavaScript";
            if (!script.source.empty())
                out << u"\" SRC=\"" << RFAddressText{script.source};
            out << u"\">\r\n<!--\r\n" << text;
            // The closing mark has to begin a line, where JavaScript takes it for a comment. Text
            // without a line end of its own gets one; an empty text needs none, as the opening
            // mark has just ended its line.
            out.ascii(text.empty() || text.ends_with(u'\n') ? "" : "\r\n") << u"-->\r\n</SCRIPT>\r\n";
        }
    };
    RFMarkup front;
    // What the caller had in the output comes first, then the front scripts, then the head.
    writeScripts(front << output, m_scripts[0]);
    writeScripts(body << tail, m_scripts[1]);
    if (m_args.file) {
        // With a file, the front goes there directly and the caller gets the body alone.
        m_args.file->writeTop((front << head).view());
        output = body.release();
        return;
    }
    // The body is nearly all of a long page, and fresh memory for a copy costs more than writing it did.
    body.reserve(body.view().size() + (front << head).view().size());
    // The front is complete just now, because the line above appended the head to it while working
    // out the size. The insert below then moves the body within the memory reserved there.
    output = body.release();
    output.insert(0, front.view());
}

// The attributes are written as they come and must bring their leading blank; the appended text
// gets one here.
void RFHTML32::writeEnd(const RFTag& tag) {
    body << tag.attributes;
    if (!tag.appended.empty())
        body << u' ' << tag.appended;
    body << u'>';
}

// Writes the start tag alone. The caller writes the content and the end tag.
void RFHTML32::writeElement(std::u16string_view name, const RFTag& tag) {
    body << u'<' << name;
    if (!tag.id.empty())
        WriteId(tag.id);
    if (tag.style)
        WriteStyle(*tag.style, {});
    writeEnd(tag);
}

void RFHTML32::WriteAnchor(std::u16string_view name, std::u16string_view address, std::u16string_view target,
                           const RFTag& tag) {
    body << u"<A HREF=\"" << RFAddressText{address} << u"\" NAME=\"" << RFAttributeText{name} << u"\" ";
    if (!target.empty())
        body << u"TARGET= \"" << RFAttributeText{target} << u'"';
    writeEnd(tag);
}

void RFHTML32::WriteImage(std::u16string_view source, const RFTag& tag, int width, int height, bool isPlaceOnly) {
    body << u"<IMG SRC=\"" << RFAddressText{source} << u'"';
    if (tag.style && tag.style->border == RFBorderStyle::none)
        body << u" border=\"0\"";
    body << Number{u"HEIGHT", height, 0} << Number{u"WIDTH", width, 0};
    // A width in the tag is reported as hasWidth. Otherwise a coloured picture would get
    // width:100% in its class, which overrules the WIDTH attribute.
    if (tag.style)
        WriteStyle(*tag.style, {.isControl = true, .isPlaceOnly = isPlaceOnly, .hasWidth = width != kUnset});
    writeEnd(tag);
}

void RFHTML32::WriteHorizontalRule(const RFWebStyle& style, bool isDecoration) {
    body << u"<hr";
    WriteStyle(style, {});
    // Takes a line that is mere decoration away from screen readers.
    body << (isDecoration ? u" ROLE=none" : u"");
    body << u">\r\n";
}

void RFHTML32::WriteTable(const RFTableTag& table) {
    body << u"<TABLE";
    if (!table.id.empty())
        WriteId(table.id);
    if (table.style)
        WriteStyle(*table.style, {.hasWidth = table.width != kUnset});
    body << Number{u"CELLSPACING", table.spacing, 0} << Number{u"CELLPADDING", table.padding, 0}
         << Number{u"BORDER", table.border, 0};
    // A negative border was left out above, so BORDER is not written twice. Without a value,
    // browsers draw it one pixel wide.
    if (table.border < 0 && table.hasBareBorder)
        body << u" BORDER";
    if (table.hasRules)
        body << u" RULES=ALL";
    body << Number{u"WIDTH", table.width, 0} << u">\r\n";
}

void RFHTML32::WriteCell(const RFCellTag& cell) {
    cell.isHeading ? body << u"<TH" : body << u"<TD";
    if (cell.isNotWrapped && !cell.isHeading)
        body << u" NOWRAP";
    if (const RFWebStyle* style = cell.style) {
        WriteStyle(*style, {.hasWidth = true}); // the width of the column
        if (style->alignment == RFWebAlignment::right)
            body << u" ALIGN=right";
        else if (cell.isHeading != (style->alignment == RFWebAlignment::center))
            cell.isHeading ? body << u" ALIGN=left" : body << u" ALIGN=center";
        if (style->isAtTop)
            body << u" VALIGN=TOP";
        if (style->isHidden)
            body << u" Style='visibility:hidden;'";
    }
    body << Number{u"COLSPAN", cell.columnSpan, 2} << Number{u"ROWSPAN", cell.rowSpan, 2};
    if (cell.percent > 0)
        body << u" WIDTH=" << cell.percent << u'%';
    writeEnd(cell);
}

void RFHTML32::WriteForm(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                         std::u16string_view attributes) {
    body << u"<FORM  NAME=\"" << name << u"\" METHOD=\"" << method << u"\" ACTION=\"" << RFAttributeText{action, false}
         << u'"' << attributes << u">\r\n";
}

void RFHTML32::WriteHidden(std::u16string_view name, std::u16string_view value) {
    body << u"<INPUT TYPE=\"hidden\" NAME=\"" << RFAttributeText{name} << u"\"  VALUE=\"" << RFAttributeText{value}
         << u"\">\r\n";
}

// The script finds a control by its id, so HTML 3.2 has it, too.
void RFHTML32::writeControlHead(std::u16string_view start, const RFControlTag& tag) {
    // The start is an open tag such as an INPUT with its type. The tag stays open, so that the
    // caller can add attributes before writeEnd.
    body << start << u" NAME=\"" << RFAttributeText{tag.name} << u"\" ";
    if (!tag.id.empty())
        body << u" ID=\"" << tag.id << u"\" ";
    body << tag.spoken;
}

// Browsers show a field as lowered and in the window's colour anyway, so that look is left to them.
void RFHTML32::writeFieldStyle(const RFControlTag& tag, bool takesBrowserLook) {
    if (!tag.style)
        return;
    // The style is changed just for a field that is lowered, opaque and in the window's colour. If
    // one of these differs, the look was chosen, and it is written in full.
    if (!takesBrowserLook || tag.style->border != RFBorderStyle::lowered || tag.style->isTransparent ||
        tag.style->backgroundColor != GetSysColor(CVSystemColor::window))
        return WriteStyle(*tag.style, {.isControl = true});
    RFWebStyle style = *tag.style;
    style.backgroundColor = kNoWebColor;
    if (m_args.browser.isMsie())
        style.hasThinBorder = false, style.borderWidth = kUnset;
    WriteStyle(style, {.isControl = true});
}

void RFHTML32::WriteTextInput(const RFControlTag& tag, bool isPassword) {
    writeControlHead(isPassword ? u"<INPUT TYPE=\"password\"" : u"<INPUT TYPE=\"text\"", tag);
    // A size or limit of 0 is left out: a MAXLENGTH of 0 would let nobody type anything.
    body << Number{u"SIZE", tag.size, 1} << Number{u"MAXLENGTH", tag.limit, 1} << u" VALUE=\""
         << RFAttributeText{tag.value} << u'"';
    if (tag.isReadOnly)
        body << u" READONLY ";
    if (tag.style && !tag.style->isEnabled)
        body << u" DISABLED";
    // Old Netscape gets a text field without a style.
    if (!m_args.browser.isOldNetscape())
        writeFieldStyle(tag, isPassword || m_args.controlsAsCvStyle);
    writeEnd(tag);
}

void RFHTML32::WriteTextArea(const RFControlTag& tag, int rows, bool wraps) {
    writeControlHead(u"    <TEXTAREA", tag);
    body << Number{u"ROWS", rows, 1} << Number{u"MAXLENGTH", tag.limit, 1};
    wraps ? body << u" WRAP" : body << u" WRAP=\"off\"";
    if (tag.isReadOnly)
        body << u" READONLY ";
    if (tag.style && !tag.style->isEnabled)
        body << u" DISABLED";
    // A text area leaves the usual look to the browser in each case, while a text input does so
    // for passwords or with controlsAsCvStyle.
    writeFieldStyle(tag, true);
    writeEnd(tag);
    // Browsers drop the line end that a text area begins with.
    if (tag.value.starts_with(u'\n') || tag.value.starts_with(u'\r'))
        body << u'\n';
    body << RFElementText{.text = tag.value, .keepsLineEnds = true, .isValue = true} << u"</TEXTAREA>";
}

void RFHTML32::writeChoiceBox(const RFControlTag& tag, bool isRadioButton, int tabIndex) {
    writeControlHead(isRadioButton ? u"<INPUT TYPE=\"radio\"" : u"<INPUT TYPE=\"checkbox\"", tag);
    if (tag.isChecked)
        body << u" CHECKED";
    body << u" VALUE=\"" << RFAttributeText{tag.value} << u'"' << Number{u"TABINDEX", tabIndex, 0};
    // Not marked as a control, because TABINDEX has already been written from the argument and
    // would otherwise come twice.
    if (tag.style)
        WriteStyle(*tag.style, {});
    // Remembered for the style sheet, which is written at the end and then gets a rule for
    // disabled boxes.
    m_hasChoicesToRead |= tag.isReadOnly && !m_args.inputForm;
    RFTag end = tag;
    // HTML has no READONLY for boxes, so they are disabled instead. The guard takes the place of
    // the tag's own attributes, and with them of the events they hold.
    if (tag.isReadOnly) {
        body << u" DISABLED";
        end.attributes =
            tag.guard.empty() ? u" onClick=\"{if (HTRF_RowframeClass.isNav4 == false) return false;}\"" : tag.guard;
    }
    writeEnd(end);
}

void RFHTML32::WriteSelect(const RFControlTag& tag) {
    writeControlHead(u"<SELECT", tag);
    if (tag.style && !m_args.browser.isOldNetscape())
        WriteStyle(*tag.style, {.isControl = true});
    if (tag.style && !tag.style->isEnabled)
        body << u" DISABLED";
    writeEnd(tag);
}

void RFHTML32::WriteOption(std::u16string_view value, std::u16string_view text, bool isSelected, bool isQuiet) {
    body << u"<OPTION VALUE=\"" << RFAttributeText{value} << u'"';
    // A quiet choice is shown as selected, while screen readers are told that it is not.
    if (isSelected)
        body << (isQuiet ? u" SELECTED ARIA-SELECTED=false" : u" SELECTED");
    body << u'>' << RFElementText{.text = text, .keepsLineEnds = true} << u"\r\n";
}

// Browsers that cannot disable a button get one without events.
void RFHTML32::writeButtonEnd(const RFControlTag& tag) {
    const RFWebBrowser& browser = m_args.browser;
    RFTag end = tag;
    if (tag.style && !browser.isOldNetscape()) {
        RFWebStyle style = *tag.style;
        // Both cases end without a colour, so that no background rule is written and the browser
        // draws its usual button.
        if (style.isTransparent || style.backgroundColor == GetSysColor(CVSystemColor::buttonFace))
            style.isTransparent = false, style.backgroundColor = kNoWebColor; // the browser's own look
        WriteStyle(style, {.isControl = true});
    }
    if (tag.style && !tag.style->isEnabled) {
        // A browser that counts as neither of the two also loses the attributes, not just an older
        // one.
        if ((browser.isMsie() && browser.version >= 4) || (browser.isNetscape() && browser.version >= 6))
            body << u" DISABLED";
        else
            end.attributes = {};
    }
    writeEnd(end);
}

void RFHTML32::WriteInputButton(std::u16string_view type, const RFControlTag& tag) {
    writeControlHead(rfJoined(u"<INPUT TYPE=\"", type, u'"'), tag);
    body << u" VALUE=\"" << RFAttributeText{tag.value, false} << u'"';
    writeButtonEnd(tag);
}

// A grey button with the arrow, and over it a clear picture that takes the clicks.
void RFHTML32::WriteDropDownArrow(std::u16string_view name, std::u16string_view attributes, const RFWebStyle& field,
                                  bool isInPixels) {
    RFWebStyle arrow;
    arrow.width = isInPixels ? 20 : 180;
    arrow.height = field.height;
    // The arrow ends where the field ends: a field at 100 that is 150 pixels wide puts it at 100 +
    // 150 - 20 = 230. It does not go left of 0 when the field is narrower than the arrow.
    arrow.x = std::max(field.x + field.width - arrow.width, 0);
    arrow.y = field.y;
    arrow.border = RFBorderStyle::none;
    arrow.overflow = RFWebOverflow::hidden;
    arrow.backgroundColor = m_args.controlsAsCvStyle ? cvRgb(0xD1, 0xE0, 0xFD) : cvRgb(0xD4, 0xD0, 0xC8);
    // The picture of the arrow is centred in this box by zero distances on four sides and
    // automatic margins.
    writeElement(u"DIV", {&arrow});
    WriteImage(m_args.controlsAsCvStyle ? u"images/scr_down_xp.png" : u"images/scr_down.png",
               {.attributes = u" style=\"position:absolute;left:0;top:0;right:0;bottom:0;margin:auto\""});
    body << u"</DIV>\r\n";
    // Comes after the box, so it lies on top. It takes just the place of the arrow and no class,
    // since the grey background in that class would cover the arrow. The attributes given by the
    // caller, such as events, go here.
    WriteImage(u"images/ddrf1.gif", {&arrow, rfJoined(u" NAME=\"", RFAttributeText{name}, u"_dArrow\"", attributes)},
               kUnset, kUnset, true);
}
