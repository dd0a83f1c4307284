// A report in a window of 300 by 250 pixels that nobody sees.
#pragma once

#include "include/rowframe.h"
#include "platform/draw/painter_device.h"
#include "rf/control/control_window.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/report/rowframe.h"
#include "tests/support/picture_difference.h"

#include <gtest/gtest.h>

#include <string>

// Builds a report whose rows hold the numbers from 1 up, gives it a window and lets a test compare
// what that window shows with what the report paints. The constructor compiles a definition and
// creates the window; requests then go through the window, or straight to its control and
// instance. For the comparison, the window's picture is set against a second painting of the same
// instance on a device of equal size.
constexpr int kRowHeight = 20, kHeaderHeight = 30;
constexpr uint32_t kBars = RF_HORIZONTAL_BAR | RF_VERTICAL_BAR;

// Three rows end in data(1,2,3), and none leaves data(). Some tests insert further properties by
// searching this text for words such as units= and tabsequence, so these must stay findable.
inline std::u16string list(int rows, int width = 150, int rowHeight = kRowHeight) {
    const auto number = [](int value) {
        const std::string digits = std::to_string(value);
        return std::u16string(digits.begin(), digits.end());
    };
    std::u16string text =
        u"release 25; rowframe(units=1 color=15132390) header(height=30) detail(height=" + number(rowHeight) +
        u") footer(height=0) summary(height=0) table(column=(type=long update=yes name=n dbname=\"n\"))"
        u" text(name=title band=header text=\"Numbers\" x=\"0\" y=\"0\" width=\"90\" height=\"25\")"
        u" column(name=n band=detail id=1 tabsequence=10 x=\"0\" y=\"0\" height=\"18\" width=\"" +
        number(width) + u"\") data(";
    for (int row = 1; row <= rows; ++row)
        text += (row > 1 ? u"," : u"") + number(row);
    return text + u")";
}

struct SeenReport {
    explicit SeenReport(const std::u16string& definition, uint32_t style = kBars) {
        char16_t error[256] = {};
        instance = rfCompile(definition.c_str(), error, nullptr);
        EXPECT_TRUE(instance) << std::string(error, error + 200);
        window = rfCreateWindow(nullptr, u"Numbers", style, 0, 0, 300, 250, 0, nullptr, nullptr, instance);
        view = rfWindowGetRowframeCtrl(window);
    }
    // The object owns the instance. A test may have ended the report before, through its window;
    // rfFree then answers 0.
    ~SeenReport() { rfFree(instance); }

    int scroll(CVScrollStep step, int position = 0) {
        view->scrolling().VScroll(step, position);
        return instance->view.scrollY;
    }
    int64_t send(uint32_t message, int64_t first = 0, int64_t second = 0) const {
        return rfSendMessage(window, message, first, second);
    }
    // A number that the report tells of itself.
    int ask(const std::u16string& property) const {
        char16_t* answer = rfDescribe(window, (u"rowframe." + property).c_str());
        // Copied before rfStgFree takes the answer back; std::stoi throws if it does not begin
        // with a number.
        const std::string digits(answer, answer + std::u16string_view(answer).size());
        rfStgFree(window, answer);
        return std::stoi(digits);
    }
    void modify(const char16_t* request) const { EXPECT_EQ(rfModify(window, request), nullptr); }

    // The same part of the report on a picture.
    CVPicture expected() const {
        const CVSize size = view->window()->pictureSize();
        const CVRect whole{0, 0, size.width, size.height};
        CVPictureDevice device(size);
        // 230 * 65536 + 230 * 256 + 230 is the definition's color 15132390, so bare ground matches
        // as well.
        device.fillRect(whole, cvRgb(230, 230, 230));
        rfPaintReport(*instance, device, whole);
        return device.picture();
    }
    CVPicture seen() const {
        const CVPicture window = view->window()->picture();
        CVPictureDevice device(view->window()->pictureSize()); // scroll bars may have come
        device.drawPicture(window, CVPoint{0, 0});
        return device.picture();
    }

    double difference() const {
        const CVPicture shown = seen(); // first: scroll bars may change the size
        return cvPictureDifference(shown, expected(), 0);
    }

    RFInstance* instance = nullptr;
    RFWindow window = 0;
    RFRowframeCtrl* view = nullptr;
};
