// What a theme changes in a window, and what it leaves alone.
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/rendering_engine.h"
#include "runtime/settings.h"
#include "tests/rf/layout/painted_report.h"

#include <filesystem>
#include <fstream>

namespace {

constexpr CVColor kRed = cvRgb(255, 0, 0), kGreen = cvRgb(0, 255, 0), kBlue = cvRgb(0, 0, 255),
                  kYellow = cvRgb(255, 255, 0);
// The other bands have no height, so the detail starts at y = 0 and positions in it are positions
// on the picture.
const std::string kBands = "header(height=0) detail(height=40) footer(height=0) summary(height=0) ";
// A full block, so that the colour of the text can be read at kInLetter.
const std::string kBlock = "\u2588";
const std::string kPlace = R"( x="10" y="10" width="80" height="20" font.face="DejaVu Sans" font.height="-9" )";
// The block is painted at the left of the place, kInGround lies to its right, and kOnBorder is one
// pixel outside the left edge.
constexpr CVPoint kInLetter{14, 17}, kInGround{60, 20}, kOnBorder{9, 20};

std::string column(const std::string& attributes) {
    return "column(band=detail id=1 tabsequence=10 " + kPlace + attributes + ") ";
}
// 65535 is yellow, so where kInGround shows yellow the theme has not touched the column.
const std::string kYellowColumn = column(R"(color="0" background.mode="2" background.color="65535")");

// Writes a theme to a file, points the settings at it and paints a one-row report under it. open()
// must come before paint(), and each call replaces the report of the call before, so its reference
// must not be kept. m_report is declared last and so destroyed first, while the view and the
// settings still exist.
class Themes : public testing::Test {
protected:
    void TearDown() override {
        std::filesystem::remove(m_file);
        std::filesystem::remove(m_picture);
    }

    void write(const std::string& theme) { std::ofstream(m_file) << theme; }
    PaintedReport& open(const std::string& theme, const std::string& statements, const std::string& settings = "",
                        const std::string& styles = "") {
        write(theme);
        m_settings.emplace(ShrFromUtf8("[Theme]\nFile=" + m_file + "\nStyle=" + styles));
        // The block fills the first column, and Y the second, which switches the check boxes on.
        m_report.emplace(statements, std::vector<Sale>{{kBlock, "Y"}}, "units=1 " + settings);
        rfRendererOf(*m_report->instance).attachView(&m_view);
        return *m_report;
    }
    CVPicture paint() { return m_report->paint(120, 80); }

    const std::string m_file = testing::TempDir() + "rowframe_test.theme";
    const std::string m_picture = testing::TempDir() + "rowframe_theme_test.png";
    NotingView m_view;

private:
    std::optional<ShrSettingsOverride> m_settings;
    std::optional<PaintedReport> m_report;
};

TEST_F(Themes, TheFirstStyleThatIsThereCounts) {
    const std::string theme =
        "[report/column]\nbackground=#FF0000\n[plain/column]\nbackground=#00FF00\n"
        "[orders/column]\nbackground=#0000FF\n[off]\nenabled=no\n[off/column]\nbackground=#000000";
    // Names are tried from left to right without regard to case and blanks, so Orders finds
    // [orders/column]. The beginning of a name, such as order, is no match. Without a match
    // [report] counts, and a style with enabled=no leaves the column yellow.
    const std::pair<const char*, CVColor> cases[] = {
        {"", kRed}, {"nothing", kRed}, {"nothing, Orders ,plain", kBlue}, {"order,plain", kGreen}, {"off", kYellow}};
    for (const auto& [styles, color] : cases) {
        open(theme, kBands + kYellowColumn, "", styles);
        expectPixels(paint(), {{kInGround, color}}, styles);
    }
    // A drop-down keeps to [report], although the orders style would give blue.
    open(theme, kBands + kYellowColumn, "", "orders").instance->isDropDownChild = true;
    expectPixels(paint(), {{kInGround, kRed}}, "the list of a drop-down");
}

TEST_F(Themes, GridsHaveStylesOfTheirOwn) {
    const std::string usual = "[report/column]\nbackground=#FF0000\n",
                      own = "[report/grid/column]\nbackground=#0000FF\n";
    // processing=1 makes a grid. What [report/grid] does not say comes from [report], so its lines
    // alone leave the column red. A colour given as a word is not understood and changes nothing.
    const std::tuple<std::string, const char*, CVColor> cases[] = {
        {usual + own, "processing=1", kBlue},
        {usual + own, "processing=0", kRed},
        {usual + "[report/grid]\nlines=#000000", "processing=1", kRed},
        {usual + own + "[report/grid]\nenabled=no", "processing=1", kYellow},
        {"[report/column]\nbackground=red", "processing=0", kYellow},
    };
    for (const auto& [theme, settings, color] : cases) {
        open(theme, kBands + kYellowColumn, settings);
        expectPixels(paint(), {{kInGround, color}}, theme);
    }
}

TEST_F(Themes, ColoursThatDependOnTheRowStay) {
    const std::string theme = "[report/column]\ntext=#0000FF\nbackground=#00FF00";
    // A colour after ~t is an expression and a colour in a format comes with the value, so both
    // win over the theme. In the last case background.mode 1 paints no ground, neither yellow nor
    // the theme's green.
    const std::tuple<const char*, CVColor, CVColor> cases[] = {
        {R"(color="255" background.mode="2" background.color="65535")", kBlue, kGreen},
        {R"(color="0~t255" background.mode="2" background.color="0~t65535")", kRed, kYellow},
        {R"(color="0" format="[red]@" background.mode="1" background.color="65535")", kRed, kWhite},
    };
    for (const auto& [attributes, text, ground] : cases) {
        open(theme, kBands + column(attributes));
        expectPixels(paint(), {{kInLetter, text}, {kInGround, ground}}, attributes);
    }
}

TEST_F(Themes, BordersBecomeBoxes) {
    struct Case {
        const char *kind, *rule, *border;
        CVColor color;
    };
    // Without a rule a text gets the box only if it has a border, and a group box gets it even
    // without one; always and never overrule what the object says.
    const Case cases[] = {{"text", "", "0", kWhite},     {"text", "", "5", kRed},
                          {"text", "always", "0", kRed}, {"text", "never", "2", kWhite},
                          {"groupbox", "", "0", kRed},   {"groupbox", "never", "2", kWhite}};
    for (const auto& [kind, rule, border, color] : cases) {
        const std::string name = kind;
        open("[report/" + name + "]\nborder.color=#FF0000\nborder=" + rule,
             kBands + name + "(band=detail text=\"\" border=\"" + border + "\"" + kPlace + ")");
        expectPixels(paint(), {{kOnBorder, color}}, name + " " + rule + " " + border);
    }
}

TEST_F(Themes, ColourBandsSelectionsAndLines) {
    PaintedReport& report =
        open("[report/grid]\nheader=#FF0000\ndetail=#00FF00\nfooter=#FF0000\nselection=#0000FF\n"
             "selection.text=#FFFF00\nlines=#000000\nlines.vertical=no",
             R"(header(height=9) detail(height=40 color="0") footer(height=9) summary(height=0) )" + column(""),
             "processing=1");
    // The header takes y from 0 to 8 and the row from 9 to 48, so the line under the row is at y =
    // 49.
    expectPixels(paint(), {{{100, 4}, kRed}, {{100, 30}, kGreen}, {{115, 49}, kBlack}, {{100, 75}, kWhite}});
    // The strip from x = 30 to 119 passes the column's right end at 90, where a vertical line
    // would cost a pixel.
    EXPECT_EQ(countPixels(paint(), {30, 12, 120, 13}, kGreen), 90) << "no line between the columns";
    report.instance->columns->primary.layout(0).isSelected = true;
    expectPixels(paint(), {{{100, 30}, kBlue}});
    EXPECT_GT(countPixels(paint(), {0, 20, 30, 40}, kYellow), 20);
}

TEST_F(Themes, PartsOfControlsAreFlatOrPictures) {
    ASSERT_TRUE(CVPictureDevice({4, 4}, 96, kYellow).picture().save(ShrFromUtf8(m_picture)));
    // It ends with a line break, so an added enabled=no still belongs to [controls], while an
    // added heading starts a section that goes before it.
    const std::string flat = "[controls]\nface=#00FF00\nframe=#FF0000\naccent=#0000FF\ndisabled=#000000\n";
    const std::string box = R"(column(band=detail id=2 checkbox.text="" checkbox.on="Y" checkbox.off="N" )" + kPlace;
    const std::string button = "button(band=detail text=\"\"" + kPlace;
    // A button has its frame inside its place and leaves the corner at (10, 10) free, while the
    // frame of a column lies outside, at x = 8 and x = 91. The pictures are named without a folder
    // and lie beside the theme.
    const std::tuple<std::string, std::string, Pixels> cases[] = {
        {flat, button + ")", {{{10, 20}, kRed}, {kInGround, kGreen}, {{10, 10}, kWhite}}},
        {flat + "[report/button]\nface=#FFFF00", button + "enabled=no)", {{{10, 20}, kBlack}, {kInGround, kYellow}}},
        {flat + "enabled=no", button + ")", {{kInGround, GetSysColor(CVSystemColor::buttonFace)}}},
        {flat, column(R"(border="5")"), {{{91, 20}, kRed}, {{90, 20}, kWhite}}},
        {flat, column(R"(border="5" protect="1")"), {{{8, 20}, kBlack}}},
        {flat, column("ddlb.useasborder=yes"), {{{8, 20}, kRed}, {{75, 12}, kGreen}}},
        {flat, "groupbox(band=detail text=\"\"" + kPlace + ")", {{kOnBorder, kRed}}},
        {flat, box + "checkbox.scale=no)", {{{12, 15}, kBlue}}},
        {flat, box + "checkbox.scale=yes)", {{{12, 15}, kWhite}}},
        {"[report/column/checkbox]\npicture.on=rowframe_theme_test.png", box + ")", {{{16, 20}, kYellow}}},
        {"[report/column/dropdown]\npicture=rowframe_theme_test.png\nbackground=#0000FF",
         column("ddlb.useasborder=yes"),
         {{{81, 20}, kYellow}, {{73, 10}, kBlue}}},
    };
    for (const auto& [theme, object, pixels] : cases) {
        open(theme, kBands + object);
        expectPixels(paint(), pixels, object);
    }
}

TEST_F(Themes, BelongToTheWindowAndFollowTheirFile) {
    RFInstance& instance =
        *open("[report]\nbackground=#00FF00\n[report/column]\nbackground=#FF0000", kBands + kYellowColumn).instance;
    EXPECT_EQ(rfReportBackground(instance).color, kGreen);

    instance.units.printerX = instance.units.printerY = 96;
    instance.units.isPrinting = true;
    expectPixels(paint(), {{kInGround, kYellow}}, "on paper");
    EXPECT_EQ(rfReportBackground(instance).color, kWhite);
    instance.units.isPrinting = false;

    write("[report/column]\nbackground=#0000FF");
    // The old theme holds until reopenTheme, which asks the view for exactly one repaint.
    expectPixels(paint(), {{kInGround, kRed}}, "before it is told");
    m_view.repaints = 0;
    rfRendererOf(instance).reopenTheme();
    EXPECT_EQ(m_view.repaints, 1);
    expectPixels(paint(), {{kInGround, kBlue}});

    rfRendererOf(instance).attachView(nullptr);
    expectPixels(paint(), {{kInGround, kYellow}}, "without a window");
}

} // namespace
