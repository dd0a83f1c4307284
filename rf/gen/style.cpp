/*
 * Reads the text of a style, such as "style(type=grid) text(alignment=2)", into an
 * RFSyntaxGenStyle. The constructor of Reader sets the defaults, readSections then gives each
 * section to its own function, and most of these pass readList a table of names and targets.
 * Values go into the style as they are read, apart from fonts and a part of the rowframe section,
 * so later ones replace earlier ones and a failure leaves what was read before it. After the last
 * section settleType corrects the type, and complete fills in defaults that depend on it.
 */
#include "rf/gen/style.h"

#include "platform/draw/color.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <variant>

namespace {

constexpr int32_t kLargestFont = 10000; // pixels

// A word sets two things at once, and words may share a type but differ in processing: "tabular"
// and "grid" are both tabular.
struct TypeWord {
    std::u16string_view word;
    RFStyleType type;
    RFPresentation processing;
};
// The words must be in lower case, because readType lowers what it reads. "query" has the same
// entry as "grid"; readType tells them apart by the word itself.
constexpr TypeWord kTypeWords[] = {
    {u"tabular", RFStyleType::tabular, RFPresentation::simple},
    {u"spreadsheet", RFStyleType::tabular, RFPresentation::grid},
    {u"grid", RFStyleType::tabular, RFPresentation::grid},
    {u"query", RFStyleType::tabular, RFPresentation::grid},
    {u"richtext", RFStyleType::richText, RFPresentation::richText},
    {u"form", RFStyleType::form, RFPresentation::simple},
    {u"graph", RFStyleType::graph, RFPresentation::graph},
    {u"ole", RFStyleType::ole, RFPresentation::ole},
    {u"group", RFStyleType::group, RFPresentation::simple},
    {u"label", RFStyleType::label, RFPresentation::label},
    {u"crosstab", RFStyleType::crosstab, RFPresentation::crosstab},
    {u"nested", RFStyleType::nested, RFPresentation::composite},
    {u"tree", RFStyleType::group, RFPresentation::tree},
    {u"gridtree", RFStyleType::group, RFPresentation::treeGrid},
};

class Reader {
public:
    Reader(RFSyntaxGenStyle& style, std::u16string_view text, const RFInstance* sourceReport)
        : m_style(style), m_scanner(text),
          m_usualColor(sourceReport ? sourceReport->report->settings.background.color : kWindowColor) {
        // Runs even for an empty text, which thus gives a style of plain defaults. It uses
        // m_usualColor, so that must be set before.
        setDefaults(text, sourceReport);
    }

    bool readSections();
    void settleType();
    void complete();

private:
    // The type of the target tells how the value is read. A function reads it itself.
    struct Attribute {
        // In lower case, because readList lowers the word before it compares.
        std::u16string_view name;
        std::variant<int32_t*, bool*, RFStyleLength*, std::optional<std::u16string>*, std::function<bool()>> target;
    };

    void setDefaults(std::u16string_view text, const RFInstance* sourceReport);
    void findWidestColumn() {
        // Three quarters of the screen, in report units: a screen of 1920 units allows 1440. The
        // product is made in 64 bits because large units could overflow 32. It must be found again
        // whenever the units change.
        m_style.widestColumn = int32_t(int64_t(unitsX(GetSystemMetrics(CVSystemMetric::screenWidth))) * 3 / 4);
    }
    int32_t unitsX(int pixels) const { return m_style.units.fromPixelsX(pixels); }
    int32_t unitsY(int pixels) const { return m_style.units.fromPixelsY(pixels); }
    void setBandMargins(int pixels, bool keepsGiven);

    bool read(int32_t* number);
    bool read(bool* flag);
    bool read(RFStyleLength* length);
    bool read(std::optional<std::u16string>* text);
    bool read(const std::function<bool()>& reader) { return reader(); }
    bool readList(const std::vector<Attribute>& attributes);

    bool readLook(RFStyleLook&, std::vector<Attribute> others);
    bool readColumn();
    bool readText() { return readLook(m_style.headings, {{u"alignment", &m_style.headingAlignment}}); }
    bool readStyle();
    bool readType();
    bool readRowframe();
    bool readShape();
    bool readCrosstab();
    bool readGroup();
    bool readHtmlTable();
    bool readTitle() { return read(&m_style.title); }

    RFSyntaxGenStyle& m_style;
    ShrTokenizer m_scanner;
    // The source report's background, or else the window colour. It also serves a rowframe section
    // that names no colour.
    const int32_t m_usualColor;
};

// Finds the units first, because all default lengths depend on them.
void Reader::setDefaults(std::u16string_view text, const RFInstance* sourceReport) {
    constexpr std::u16string_view kUnits = u"units=";
    // A source report decides these first units. Without one, the text is searched before any
    // section is read, so "units=" must stand there in lower case and without spaces. One digit
    // counts; anything else gives 0. The range is checked later, in readRowframe.
    if (sourceReport) {
        m_style.units.kind = sourceReport->units.kind;
    } else if (const size_t place = text.find(kUnits); place != text.npos) {
        const std::u16string_view digit = text.substr(place + kUnits.size(), 1);
        m_style.units.kind = RFUnitKind(digit >= u"0" && digit <= u"9" ? digit[0] - u'0' : 0);
    }
    findWidestColumn();
    // Just the values are set here, not isGiven, so that complete can still replace them.
    m_style.leftMargin.value = m_style.horizontalSpread.value = unitsX(1);
    m_style.verticalSpread.value = unitsY(15);
    setBandMargins(1, false);
    m_style.color = m_usualColor;
    // The height is 13 pixels at 96 to the inch and grows with the screen: at 144 it is 144 * 13 /
    // 96 = 19, rounded down.
    m_style.fields.font = m_style.headings.font = {.face = u"Tahoma",
                                                   .height = m_style.units.screenX * 13 / 96,
                                                   .charset = 0,
                                                   .family = CVFontFamily::swiss,
                                                   .pitch = CVFontPitch::variable};
    RFStyleRichText& richText = m_style.richText;
    richText.headerFooter = richText.wordWrap = richText.popMenu = true;
    richText.inputFieldBackColor = richText.backColor = kWindowColor;
}

// With keepsGiven, margins from the text stay as they are. Without it all four are replaced, so in
// a style section the margins must follow the type to have an effect.
void Reader::setBandMargins(int pixels, bool keepsGiven) {
    for (RFStyleLength* margin : {&m_style.headerTop, &m_style.headerBottom, &m_style.detailTop, &m_style.detailBottom})
        if (!keepsGiven || !margin->isGiven)
            margin->value = unitsY(pixels);
}

// "7", "-7" or "(-7)"
bool Reader::read(int32_t* number) {
    // A parenthesis is optional; it is noted so that its partner is taken too and does not end the
    // section.
    const bool isInParentheses = m_scanner.expect(ShrTokenClass::open);
    const bool isNegative = m_scanner.next(ShrTokenClass::punctuation) == u"-";
    const auto digits = m_scanner.next(ShrTokenClass::integer);
    if (!digits)
        return false;
    // Stops at INT32_MAX instead of overflowing: 99999999999 gives 2147483647. The limit applies
    // after each digit, so the next multiplication by 10 fits in 64 bits, and the negated value
    // fits in 32.
    int64_t value = 0;
    for (const char16_t digit : *digits)
        value = std::min<int64_t>(value * 10 + (digit - u'0'), INT32_MAX);
    *number = int32_t(isNegative ? -value : value);
    if (isInParentheses)
        m_scanner.expect(ShrTokenClass::close);
    return true;
}

// Takes words, not numbers. If none of the four follows, the flag is left false and the reading
// fails.
bool Reader::read(bool* flag) {
    *flag = m_scanner.acceptWord(u"yes") || m_scanner.acceptWord(u"true");
    return *flag || m_scanner.acceptWord(u"no") || m_scanner.acceptWord(u"false");
}

bool Reader::read(RFStyleLength* length) {
    // Read aside first, so that a length counts as given only after a number was found.
    int32_t value = 0;
    if (!read(&value))
        return false;
    *length = {value, true};
    return true;
}

// Succeeds without a quoted text too and then stores nothing. The list of computations in
// readCrosstab relies on this to find its end.
bool Reader::read(std::optional<std::u16string>* text) {
    *text = m_scanner.next(ShrTokenClass::quoted);
    return true;
}

// Reads pairs of name and value until something other than a word follows, normally the closing
// parenthesis that readSections expects. An empty list is valid. An unknown name, a missing "=" or
// a bad value fails, but pairs before it are already stored.
bool Reader::readList(const std::vector<Attribute>& attributes) {
    while (const auto word = m_scanner.next(ShrTokenClass::word)) {
        const auto attribute = std::ranges::find(attributes, ShrLower(*word), &Attribute::name);
        if (attribute == attributes.end() || !m_scanner.accept(u'=') ||
            !std::visit([this](auto& target) { return read(target); }, attribute->target))
            return false;
    }
    return true;
}

// If a section has any attribute of the font, it replaces the whole font.
bool Reader::readLook(RFStyleLook& look, std::vector<Attribute> attributes) {
    // Collected aside and starting from these values, not from the style's current font.
    CVFontSpec font{.weight = 0, .charset = 0};
    bool hasFont = false;
    // Turns a setter into a reader of one number that also notes that the section has a font. The
    // setter is copied because the parameter ends with this call. The references stay valid, as
    // the readers run within readLook.
    const auto ofFont = [&](auto store) {
        return std::function<bool()>([this, &hasFont, store] {
            int32_t number = 0;
            hasFont = read(&number);
            store(number);
            return hasFont;
        });
    };
    const auto height = [&](int32_t size) {
        // Limits points to 10000, as the line after next limits pixels.
        size = std::max(size, -kLargestFont);
        // A negative size is in points, so -10 means 10 points. A positive one is in report units
        // and becomes pixels.
        font.height = size < 0 ? cvFontHeightFromPoints(-size, m_style.units.screenY)
                               : std::min(m_style.units.toPixelsY(size), kLargestFont);
    };
    const auto face = [&] {
        // Windows keeps a face name in 32 characters with the closing null, so 31 are left for the
        // name.
        font.face = m_scanner.next(ShrTokenClass::quoted).value_or(u"").substr(0, 31);
        return hasFont = true;
    };
    // The attributes of font and colours are common to columns and headings, so they are added
    // here to those of the caller.
    attributes.insert(attributes.end(),
                      {
                          {u"font.height", ofFont(height)},
                          {u"font.width", ofFont([&](int32_t width) {
                               // A negative width becomes 0.
                               font.width = std::clamp(m_style.units.toPixelsX(width), 0, kLargestFont);
                           })},
                          {u"font.weight", ofFont([&](int32_t weight) { font.weight = weight; })},
                          {u"font.italic", ofFont([&](uint8_t isOn) { font.isItalic = isOn; })},
                          {u"font.underline", ofFont([&](uint8_t isOn) { font.isUnderlined = isOn; })},
                          {u"font.strikethrough", ofFont([&](uint8_t isOn) { font.isStruckOut = isOn; })},
                          {u"font.charset", ofFont([&](uint8_t charset) { font.charset = charset; })},
                          {u"font.pitch", ofFont([&](int32_t pitch) {
                               // 0 is taken as 1, while 1 and 2 are kept. Other numbers leave the
                               // pitch alone and do not fail.
                               font.pitch = pitch >= 0 && pitch <= 2 ? CVFontPitch(std::max(pitch, 1)) : font.pitch;
                           })},
                          {u"font.family", ofFont([&](int32_t family) {
                               // Numbers outside 1 to 5 are passed over without failing.
                               font.family = family >= 1 && family <= 5 ? CVFontFamily(family) : font.family;
                           })},
                          {u"font.face", face},
                          {u"border", &look.border},
                          {u"color", &look.color},
                          {u"background.color", &look.backgroundColor},
                          {u"background.mode", &look.backgroundMode},
                      });
    // Border and colours go straight into the look while the list is read; the font follows only
    // if the whole section is valid.
    if (!readList(attributes))
        return false;
    // A section with nothing but font.height also loses the default face from setDefaults.
    if (hasFont)
        look.font = font;
    return true;
}

bool Reader::readColumn() {
    return readLook(m_style.fields, {{u"edit.autoselect", &m_style.autoSelect},
                                     {u"edit.autohscroll", &m_style.autoHScroll},
                                     {u"edit.autovscroll", &m_style.autoVScroll},
                                     {u"edit.focusrectangle", &m_style.focusRectangle}});
}

bool Reader::readStyle() {
    // A report turns horizontal scrolling off at the moment it is read. A column section further
    // on in the text can turn it on again.
    const auto report = [this] {
        const bool isRead = read(&m_style.isReport);
        m_style.autoHScroll &= !m_style.isReport;
        return isRead;
    };
    return readList({
        {u"type", [this] { return readType(); }},
        {u"report", report},
        {u"table_qualify_names", &m_style.qualifiesNames},
        {u"horizontal_spread", &m_style.horizontalSpread},
        {u"vertical_spread", &m_style.verticalSpread},
        {u"vertical_size", &m_style.verticalSize},
        {u"left_margin", &m_style.leftMargin},
        {u"header_top_margin", &m_style.headerTop},
        {u"header_bottom_margin", &m_style.headerBottom},
        {u"detail_top_margin", &m_style.detailTop},
        {u"detail_bottom_margin", &m_style.detailBottom},
        {u"headers", &m_style.headerLevels},
    });
}

bool Reader::readType() {
    // Without a word this is empty, matches no entry and fails.
    const std::u16string word = ShrLower(m_scanner.next(ShrTokenClass::word).value_or(u""));
    const TypeWord* const found = std::ranges::find(kTypeWords, word, &TypeWord::word);
    if (found == std::end(kTypeWords))
        return false;
    // Reading the same type again must not put back its defaults over values already given.
    // Tabular and rich text go on, so that "grid" still sets its processing when the style is
    // tabular already.
    if (found->type == m_style.type && found->type != RFStyleType::tabular && found->type != RFStyleType::richText)
        return true;
    m_style.type = found->type;
    m_style.processing = found->processing;
    // Both flags are only switched on here, so a later word does not take them back.
    m_style.isQuery |= word == u"query";
    m_style.focusRectangle |= word == u"tabular";
    if (found->processing == RFPresentation::grid) {
        // Replaces spreads and margins read so far; what follows the type in the text still wins.
        m_style.leftMargin.value = m_style.horizontalSpread.value = unitsX(3);
        setBandMargins(2, false);
    } else if (const bool isForm = found->type == RFStyleType::form; isForm || found->type == RFStyleType::label) {
        if (isForm)
            m_style.focusRectangle = false;
        else
            m_style.units.kind = RFUnitKind::thousandthsInch;
        m_style.headingAlignment = 1;
        // Gives border 1 to the fields of a form and 0 to those of labels.
        m_style.fields.border = isForm;
        m_style.headings.backgroundColor = m_style.fields.backgroundColor = kWindowColor;
        m_style.headings.backgroundMode = m_style.fields.backgroundMode = 0;
        // Comes after the units of labels are set, so that the 6 pixels are converted to
        // thousandths of an inch for them.
        m_style.horizontalSpread.value = unitsX(6);
    }
    return true;
}

// Labels, margins and titles are stored at once, the rest only when the whole section is valid.
bool Reader::readRowframe() {
    // Processing and rows start from the style, so a section that leaves them out does not change
    // them. The colour starts from the usual one, and resize and timer go back to 0.
    int32_t color = m_usualColor, processing = int32_t(m_style.processing), rowsPerDetail = m_style.rowsPerDetail;
    int32_t units = 0, rowResize = 0, timerInterval = 0;
    // Starts from the defaults of RFStyleRichText, not from those in setDefaults; just the initial
    // file is carried over.
    RFStyleRichText richText{.initialFile = m_style.richText.initialFile};
    RFStyleLabels& labels = m_style.labels;
    // Takes the values of attributes that are accepted but have no effect, since an unknown name
    // would fail the section.
    bool ignored = false;
    const bool isSound = readList({
        {u"color", &color},
        {u"processing", &processing},
        {u"rows_per_detail", &rowsPerDetail},
        {u"units", [&] { return read(&units) && units >= 0 && units <= 3; }},
        {u"row.resize", &rowResize},
        {u"timer_interval", &timerInterval},
        {u"message.title", &m_style.messageTitle},
        {u"label.name", &labels.name},
        {u"label.width", &labels.width},
        {u"label.height", &labels.height},
        {u"label.columns", &labels.columns},
        {u"label.columns.spacing", &labels.columnSpacing},
        {u"label.rows", &labels.rows},
        {u"label.rows.spacing", &labels.rowSpacing},
        {u"label.topdown", &labels.isTopDown},
        {u"label.sheet", &labels.isSheet},
        {u"label.shape", [this] { return readShape(); }},
        {u"label.ellipse_height", &labels.ellipseHeight},
        {u"label.ellipse_width", &labels.ellipseWidth},
        {u"print.margin.left", &m_style.marginLeft},
        {u"print.margin.right", &m_style.marginRight},
        {u"print.margin.top", &m_style.marginTop},
        {u"print.margin.bottom", &m_style.marginBottom},
        {u"print.preview.buttons", &m_style.previewButtons},
        {u"crosstab.dynamic", &m_style.crosstab.isDynamic},
        {u"richtext.backcolor", &richText.backColor},
        {u"richtext.inputfieldbackcolor", &richText.inputFieldBackColor},
        {u"richtext.initialfile", &richText.initialFile},
        {u"richtext.headerfooter", &richText.headerFooter},
        {u"richtext.wordwrap", &richText.wordWrap},
        {u"richtext.popmenu", &richText.popMenu},
        {u"richtext.pictureframe", &richText.pictureFrame},
        {u"richtext.inputfieldnamesvisible", &richText.inputFieldNamesVisible},
        {u"richtext.inputfieldsvisible", &richText.inputFieldsVisible},
        {u"richtext.returnsvisible", &richText.returnsVisible},
        {u"richtext.rulerbar", &richText.rulerBar},
        {u"richtext.spacesvisible", &richText.spacesVisible},
        {u"richtext.tabbar", &richText.tabBar},
        {u"richtext.tabsvisible", &richText.tabsVisible},
        {u"richtext.toolbar", &richText.toolBar},
        {u"richtext.readonly", &richText.displayOnly},
        {u"richtext.displayonly", &richText.displayOnly},
        {u"richtext.controlcharsvisible", &ignored},
        {u"richtext.statusbar", &ignored},
    });
    constexpr int32_t kMostRowsPerDetail = 1024; // every one repeats all objects
    // 1024 is still accepted, 1025 is not. Numbers below 1 pass, and the layouts treat them as one
    // row.
    if (!isSound || rowsPerDetail > kMostRowsPerDetail)
        return false;
    m_style.timerInterval = timerInterval;
    m_style.color = color;
    m_style.rowsPerDetail = rowsPerDetail;
    m_style.rowResize = rowResize;
    m_style.units.kind = RFUnitKind(units);
    m_style.processing = RFPresentation(processing);
    // The width was found in the former units, so it must be converted again once the new ones are
    // stored.
    findWidestColumn();
    // For other presentations the rich text attributes are read and dropped.
    if (m_style.processing == RFPresentation::richText)
        m_style.richText = std::move(richText);
    return true;
}

bool Reader::readShape() {
    const std::u16string word = ShrLower(m_scanner.next(ShrTokenClass::word).value_or(u""));
    // "ellipse" is another word for "oval". An unknown word leaves the shape as it was and does
    // not fail.
    for (const std::u16string_view shape : {u"oval", u"rectangle", u"roundrectangle"})
        if (shape == (word == u"ellipse" ? u"oval" : word))
            m_style.labels.shape = shape;
    return true;
}

bool Reader::readCrosstab() {
    RFStyleCrosstab& crosstab = m_style.crosstab;
    // Reads quoted names up to an empty one or the first token that is not quoted. They are kept
    // only if numvalues came earlier in the section with a number above 0; otherwise they are read
    // past. A second list replaces the first.
    const auto computations = [&] {
        crosstab.computations.clear();
        for (std::optional<std::u16string> name; read(&name) && name && !name->empty();)
            if (crosstab.valueCount > 0)
                crosstab.computations.push_back(*name);
        return true;
    };
    return readList({
        {u"columns", &crosstab.columns},
        {u"rows", &crosstab.rows},
        {u"values", &crosstab.values},
        {u"sourcenames", &crosstab.sourceNames},
        {u"crosstabonly", &crosstab.isOnly},
        {u"numrows", &crosstab.rowCount},
        {u"numcolumns", &crosstab.columnCount},
        {u"numvalues", &crosstab.valueCount},
        {u"computations", computations},
    });
}

bool Reader::readGroup() {
    // Flags and column numbers may be mixed: "1 2 newpage" gives the columns 1 and 2 and a new
    // page. Several group sections add to the same list.
    for (int32_t number = 0;;) {
        if (m_scanner.acceptWord(u"newpage"))
            m_style.newPage = true;
        else if (m_scanner.acceptWord(u"resetpagecount"))
            m_style.resetPageCount = true;
        else if (read(&number))
            m_style.groupColumns.push_back(number);
        else
            return m_scanner.peek() != ShrTokenClass::word;
    }
}

bool Reader::readHtmlTable() {
    return readList({
        {u"border", &m_style.htmlBorder},
        {u"cellpadding", &m_style.cellPadding},
        {u"cellspacing", &m_style.cellSpacing},
        {u"generatecss", &m_style.generatesCss},
        {u"nowrap", &m_style.noWrap},
    });
}

bool Reader::readSections() {
    using Section = std::pair<std::u16string_view, bool (Reader::*)()>;
    // Names are in lower case, as the word is lowered before the search. A new section needs an
    // entry here and a function without parameters that stops before the closing parenthesis.
    static constexpr Section kSections[] = {
        {u"column", &Reader::readColumn}, {u"crosstab", &Reader::readCrosstab},   {u"rowframe", &Reader::readRowframe},
        {u"group", &Reader::readGroup},   {u"htmltable", &Reader::readHtmlTable}, {u"style", &Reader::readStyle},
        {u"text", &Reader::readText},     {u"title", &Reader::readTitle},
    };
    while (const auto word = m_scanner.next(ShrTokenClass::word)) {
        const Section* const section = std::ranges::find(kSections, ShrLower(*word), &Section::first);
        // The order matters: the section's function runs only once its name is known and the
        // parenthesis is open, and it must have used up everything before the closing one.
        if (section == std::end(kSections) || !m_scanner.expect(ShrTokenClass::open) || !(this->*section->second)() ||
            !m_scanner.expect(ShrTokenClass::close))
            return false;
    }
    return true;
}

void Reader::settleType() {
    // Can be decided only after all sections, because the group section may follow the type in the
    // text.
    if (m_style.type == RFStyleType::group && m_style.groupColumns.empty())
        m_style.type = RFStyleType::tabular;
    if (m_style.isTree()) {
        m_style.showsTreeLines = true;
        m_style.treeIndent = 32;
    }
}

// Defaults that depend on the type, borders and groups.
void Reader::complete() {
    // Leaves isGiven alone, so a default does not pass for a value from the text.
    const auto unlessGiven = [](RFStyleLength& length, int64_t value) {
        length.value = length.isGiven ? length.value : value;
    };
    const bool hasBorders = m_style.fields.border != 0 || m_style.headings.border != 0;
    if (m_style.type == RFStyleType::form) {
        unlessGiven(m_style.leftMargin, unitsX(8));
        unlessGiven(m_style.horizontalSpread, unitsX(8));
    } else if ((m_style.type == RFStyleType::tabular && m_style.processing == RFPresentation::simple && hasBorders) ||
               (m_style.type == RFStyleType::group && m_style.processing != RFPresentation::treeGrid)) {
        unlessGiven(m_style.horizontalSpread, unitsX(4));
        // Must follow the line above, because the margin takes over the settled spread: if the
        // text gives a spread of 20 and no margin, both are 20.
        unlessGiven(m_style.leftMargin, m_style.horizontalSpread);
        // Here margins from the text are kept, unlike in readType, because all sections have been
        // read.
        setBandMargins(4, true);
    }
    // 0 counts as not given, so a margin of 0 in the text also becomes a quarter of screenX, which
    // is 24 pixels at 96.
    for (int32_t* margin : {&m_style.marginLeft, &m_style.marginRight})
        *margin = *margin ? *margin : unitsX(m_style.units.screenX / 4);
    for (int32_t* margin : {&m_style.marginTop, &m_style.marginBottom})
        *margin = *margin ? *margin : unitsY(m_style.units.screenY / 4);
}

} // namespace

bool rfSyntaxGenReadStyleString(RFSyntaxGenStyle& style, std::u16string_view text, const RFInstance* sourceReport) {
    Reader reader(style, text, sourceReport);
    // The defaults are already set by the constructor, and those that depend on the type are not
    // applied.
    if (text.empty())
        return true;
    const bool isSound = reader.readSections();
    // Runs after a failure too, so that a group without columns does not remain in the style. The
    // other defaults are filled in only for a valid text.
    reader.settleType();
    if (isSound)
        reader.complete();
    return isSound;
}
