// Pages of 200 by 100 pixels, each filled by one row of its own colour, in a window of 400 by 200.
#include "platform/draw/painter_device.h"
#include "rf/control/page_view_3d.h"
#include "rf/engine/render/paint_service.h"
#include "tests/rf/reader/reader.h"
#include "tests/support/picture_difference.h"

#include <cmath>
#include <numbers>

namespace {

// The same values as column c has in Pages, 255, 65280, 16711680 and 0, so the page of row n shows
// kColors[n - 1].
constexpr CVColor kColors[] = {0x0000FF, 0x00FF00, 0xFF0000, 0x000000};

// The rectangle reaches 2 beyond the page on each side, so its colour fills the page to the edges.
// view is placed inside the viewport3d clause.
struct Pages : Form {
    explicit Pages(const std::string& view)
        : Form(ShrFromUtf8(R"rf(release 25; rowframe(units=1) detail(height=100)
            table(column=(type=long name=c dbname="c")) data(255, 65280, 16711680, 0,)
            rectangle(band=detail x="-2" y="-2" width="204" height="104" brush.hatch="6" brush.color="0~tc"
                      pen.style="5")
            viewport3d(quality=1 pages.width=200 pages.height=100 )rf" +
                           view + ")")) {
        size = control().window()->pictureSize();
    }
    CVColor at(double x, double y) const { // from the middle
        return control().window()->picture().pixel({int(size.width / 2.0 + x), int(size.height / 2.0 + y)});
    }
    std::vector<CVColor> row() const { return {at(-120, 0), at(-60, 0), at(0, 0), at(60, 0), at(120, 0)}; }
    // The places are 60 apart with number 3 in the middle, as kFive sets them: place(1) lies at
    // -120, the first point of row().
    CVPoint place(int number) const { return {size.width / 2 + 60 * (number - 3), size.height / 2}; }
    CVSize size;
};

// A quarter of 200 makes pages 50 wide with gaps of 10. v3dgetpage() counts places, not rows:
// while row 1 is current its page stands at place 3, in the middle, and places 1 and 2 are empty.
const std::string kFive = R"rf(pages.total.visible="5" pages.focal.position="3" scaling.width="25"
                               translation.x="0~t(v3dgetpage() - 3) * 60" )rf";

TEST(Pages3D, CornersStandWhereTheCameraSeesThem) {
    const double c = std::cos(std::numbers::pi / 6), s = 0.5;
    using Point = std::array<double, 3>; // z counts from the camera
    struct Case {
        const char* view;
        std::function<Point(double, double)> seen;
    };
    for (const Case& test : {
             Case{"",
                  [](double x, double y) {
                      return Point{x, y, 500};
                  }},
             {"camera.distance=1000",
              [](double x, double y) {
                  return Point{x, y, 1000};
              }},
             {R"(scaling.width="50" scaling.height="150" translation.x="40" translation.y="-9" translation.z="100")",
              [](double x, double y) {
                  return Point{x / 2 + 40, y * 1.5 - 9, 600};
              }},
             {R"(rotation.x="30")",
              [&](double x, double y) {
                  return Point{x, y * c, 500 + y * s};
              }},
             {R"(rotation.y="30")",
              [&](double x, double y) {
                  return Point{x * c, y, 500 - x * s};
              }},
             {R"(rotation.z="30")",
              [&](double x, double y) {
                  return Point{x * c - y * s, x * s + y * c, 500};
              }},
             {R"(rotation.y="30" orthogonal=1)",
              [&](double x, double y) {
                  // An orthogonal view ignores depth, so z stays at 500 and the scale at 1.
                  return Point{x * c, y, 500};
              }},
             {"camera.rotation=30",
              [&](double x, double y) {
                  return Point{x * c, y, 500 - x * s};
              }},
             {"camera.elevation=30",
              [&](double x, double y) {
                  return Point{x, y * c, 500 + y * s};
              }},
         }) {
        const Pages pages(test.view);
        const auto colorAt = [&](double x, double y) {
            const Point p = test.seen(x, y);
            // 500 is the depth at which a page has its own size; twice as far halves it. For
            // rotation.x=30 the point y = 46 moves to 46 * 0.866 = 39.8 at depth 500 + 23 = 523
            // and is seen at 38.1.
            return pages.at(p[0] * 500 / p[2], p[1] * 500 / p[2]);
        };
        for (const int x : {-1, 1})
            for (const int y : {-1, 1}) {
                // The page reaches 100 and 50 from its middle, so these points lie 4 inside a
                // corner and the next two 4 outside it, once sideways and once up or down.
                EXPECT_EQ(colorAt(96 * x, 46 * y), kColors[0]) << test.view << x << y;
                EXPECT_EQ(colorAt(104 * x, 46 * y), kWhite) << test.view << x << y;
                EXPECT_EQ(colorAt(96 * x, 54 * y), kWhite) << test.view << x << y;
            }
    }
}

TEST(Pages3D, ADenseScreenShowsThemAsSharplyAsThePlainReport) {
    const Form form(uR"rf(release 25; rowframe(units=1) detail(height=200) table(column=(type=long name=c dbname="c"))
        data(1,) text(band=detail text="Details" x="20" y="30" width="360" height="140" font.height="-50" alignment="2")
        viewport3d(quality=1 pages.width=400 pages.height=200))rf");
    const CVSize size = form.control().window()->pictureSize();
    // Paints the 3D view while there is one and the flat report otherwise, so coarse and sharp
    // have to be taken before quality is set to 0.
    const auto shown = [&](double density) {
        CVPictureDevice device = CVPictureDevice::dense(size, density);
        if (RF3DPageView* pages = form.control().pageView())
            pages->Paint(device);
        else
            rfPaintReport(form.control().instance(), device, CVRect::at(0, 0, size.width, size.height));
        return device.picture();
    };
    const CVPicture coarse = shown(1), sharp = shown(2);
    form.modify(u"rowframe.viewport3d.quality=0");
    const CVPicture plain = shown(2);
    // The flat report at density 2 is the measure. A view that merely enlarged its coarse picture
    // would be no closer to it than coarse is; sharp has to be more than twice as close.
    EXPECT_LT(2 * cvPictureDifference(sharp, plain), cvPictureDifference(coarse.scaled(sharp.size()), plain));
}

TEST(Pages3D, AClickOrAKeyBringsItsPageToTheFocalPlace) {
    Pages pages(kFive + "current.page.on.click=2");
    EXPECT_THAT(pages.row(), ElementsAre(kWhite, kWhite, kColors[0], kColors[1], kColors[2]));
    // Place 1 is empty, so this click changes nothing. Place 5 holds row 3, which then moves to
    // the middle.
    pages.click(pages.place(1));
    pages.click(pages.place(5));
    EXPECT_EQ(pages.describe(u"rowframe.viewport3d.pages.focal.page"), "3");
    EXPECT_THAT(pages.row(), ElementsAre(kColors[0], kColors[1], kColors[2], kColors[3], kWhite));
    // The second PgDown finds no further page, so two PgUp lead from 4 to 2. Counted past the end,
    // they would stop at 3.
    pages.press("PgDown, PgDown, PgUp, PgUp"); // the fourth page is the last
    EXPECT_THAT(pages.row(), ElementsAre(kWhite, kColors[0], kColors[1], kColors[2], kColors[3]));
    pages.send(RFM_DELETEROW, 0, 1);
    // The current row is still number 2, which is now the former row 3.
    EXPECT_THAT(pages.row(), ElementsAre(kWhite, kColors[1], kColors[2], kColors[3], kWhite));
    pages.modify(u"rowframe.viewport3d.quality=0");
    EXPECT_EQ(pages.control().window()->picture().pixel({5, 5}), kColors[1]);
}

TEST(Pages3D, HoveringReachesTheExpressions) {
    Pages pages(kFive + R"rf(refresh.on.mouseover=1 transparency="0~tif(v3dpageatpointer() = v3dgetpage(), 50, 0)")rf");
    pages.row();
    pages.moveMouse(Form::kWindow, pages.place(4));
    EXPECT_EQ(pages.at(0, 0), kColors[0]);
    // Half transparent green over white: its red rises from 0 to about 128. No page lies at 2, 2,
    // so moving there makes it opaque again.
    EXPECT_NEAR(cvRed(pages.at(60, 0)), 128, 2);
    pages.moveMouse(Form::kWindow, {2, 2});
    EXPECT_EQ(pages.at(60, 0), kColors[1]);
}

TEST(Pages3D, NearPagesHideFarOnesAndReflectionsFade) {
    Pages pages(R"rf(pages.total.visible="2" translation.z="0~tif(v3dgetpage() = 1, 50, 0)" reflection="100")rf");
    // Page 1 stands 50 further back, so page 2 covers it. At x = 98 the reflection is that of page
    // 2 alone, since page 1 reaches just 100 * 500 / 550 = 91. The page ends at 50: at 53 the
    // reflection is strong, at 85 it has faded almost to white.
    EXPECT_EQ(pages.at(0, 0), kColors[1]);
    EXPECT_LT(cvRed(pages.at(98, 53)), 40);
    EXPECT_GT(cvRed(pages.at(98, 85)), 200);
    pages.send(RFM_3DVIEWREFRESH); // pages that stand keep their pictures
    EXPECT_EQ(pages.at(0, 0), kColors[1]);
    pages.modify(u"rowframe.viewport3d.pages.width=190");
    EXPECT_EQ(pages.at(0, 0), kWhite);
}

TEST(Pages3D, ReadersFindCellsOnTheirPagesAndNobodyPressesWhatIsNotSeen) {
    ReadForm form(uR"rf(release 25; rowframe(units=1) detail(height=100)
        table(column=(type=long name=a dbname="a")) data(1, 2, 3,)
        column(band=detail id=1 x="20" y="40" width="80" height="20")
        button(band=detail action="10" enabled=yes x="0" y="0" width="20" height="20")
        compute(band=background expression="a" x="150" y="0" width="20" height="20")
        viewport3d(quality=1 pages.width=200 pages.height=100 pages.total.visible="2" camera.distance=1000
                   current.page.on.click=1 translation.x="0~t(v3dgetpage() - 1) * 220"))rf");
    const CVSize size = form.control().window()->pictureSize();
    const auto fromMiddle = [&](int x, int y) { return CVPoint{size.width / 2 + x, size.height / 2 + y}; };
    form.control().window()->picture();
    // At a distance of 1000 the page looks half its size. The cell has x 20 to 100 and y 40 to 60,
    // which is -80 to 0 and -10 to 10 from the page's middle, so it is seen from -40 to 0 and -5
    // to 5.
    EXPECT_EQ(form[0]->rect(), QRect(form.onScreen(fromMiddle(-40, -5)), QSize(40, 10)));
    // Page 2 stands at 220 / 2 = 110, so its cell covers 70 to 110. Cells and buttons alternate,
    // so element 2 is the cell of row 2, and 4 that of row 3, beyond the two visible pages.
    EXPECT_EQ(form.under(fromMiddle(90, 0)), form[2]);
    EXPECT_EQ(form.under({30, 50}), nullptr);
    EXPECT_TRUE(form[4]->state().offscreen);
    form.click(fromMiddle(90, 0));
    form.control().window()->picture();
    EXPECT_EQ(valueOf(form.under(fromMiddle(90, 0))), "3");
    EXPECT_EQ(valueOf(form[6]), "2"); // as on the current page
    // In a flat report the button of row 1 would be here.
    form.click({10, 10});
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\r\n2\r\n3");
}

// The second page stands turned and half as large beside the first; nothing of it is where its rows lie flat.
TEST(Pages3D, ClicksReachWhatIsSeenOnAPage) {
    ReadForm form(uR"rf(release 25; rowframe(units=1) detail(height=100)
        table(column=(type=char(1) name=a dbname="a") column=(type=long name=n dbname="n"))
        data("N", 1, "N", 2, "N", 3,)
        column(band=detail id=1 x="60" y="40" width="80" height="20" tabsequence=10
               checkbox.on="Y" checkbox.off="N" checkbox.text="")
        button(band=detail action="10" text="x" enabled=yes x="150" y="70" width="40" height="20")
        viewport3d(quality=1 pages.width=200 pages.height=100 pages.total.visible="2" rotation.z="90"
                   scaling.width="50" scaling.height="50" translation.x="0~t(v3dgetpage() - 1) * 120"))rf");
    const CVSize size = form.control().window()->pictureSize();
    // From the middle of a page, before it was turned to the right
    const auto onPage = [&](int page, int x, int y) {
        // A quarter turn to the right takes x, y to -y, x, and the scaling halves both. The
        // button's centre is at 70, 30 from the middle of its page, so it is seen 15 left of and
        // 35 below that middle.
        return CVPoint{size.width / 2 + (page - 1) * 120 - y / 2, size.height / 2 + x / 2};
    };
    form.control().window()->picture();
    form.click(onPage(2, -33, 0));
    EXPECT_EQ(form.describe(u"rowframe.data"), "N\t1\r\nY\t2\r\nN\t3");
    // The click makes the row of its page current, but the pages stay where they are, so page 1
    // can still be met at its old place.
    EXPECT_EQ(form.send(RFM_GETROW), 2);
    form.click(onPage(1, -33, 0));
    EXPECT_EQ(form.describe(u"rowframe.data"), "Y\t1\r\nY\t2\r\nN\t3");
    form.click(onPage(2, 70, 30));
    EXPECT_EQ(form.describe(u"rowframe.data"), "Y\t1\r\nN\t3");
    for (const int x : {150, 170, 190}) // where the button would lie flat
        form.click({x, 80});
    EXPECT_EQ(form.describe(u"rowframe.data"), "Y\t1\r\nN\t3");
}

TEST(Pages3D, AbsurdScenesDoNoHarm) {
    // The loop compares nothing: it passes if painting and clicking come to an end with counts,
    // sizes and distances that are huge, zero or negative.
    for (const char* view : {R"(pages.total.visible="2000000000" pages.width=2000000000 pages.height=9000)",
                             R"(pages.total.visible="-4")", "pages.width=-1 pages.height=0", "camera.distance=0",
                             R"(pages.focal.position="-2000000000")", R"(scaling.width="0" rotation.x="90")",
                             R"(scaling.width="2000000000" scaling.height="-2000000000" rotation.y="1")",
                             "camera.distance=-5 orthogonal=1"}) {
        Pages pages(view + std::string(" current.page.on.click=1"));
        pages.row();
        pages.click(pages.place(3));
        pages.row();
    }
    // A floor that runs past the camera
    const Pages floor(R"(camera.distance=20 rotation.x="90" translation.y="5")");
    // The page lies 5 below the eye and spans depths from 20 - 50 = -30 to 70. The point 90 below
    // the middle is floor at depth 5 * 500 / 90 = 28. Parts behind the camera would appear
    // mirrored above the middle if they were projected, so that side has to stay white.
    EXPECT_EQ(floor.at(0, 90), kColors[0]);
    EXPECT_EQ(floor.at(0, -90), kWhite);
}

} // namespace
