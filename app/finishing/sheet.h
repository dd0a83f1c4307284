// The sheet that a generated report is laid out on, in points, and the request that puts its objects there.
#pragma once

#include "app/report.h"

struct Place {
    double x = 0, y = 0, width = 0, height = 0;
};

// The code of the paper that the user's country takes.
int userPaper();

class Sheet {
public:
    explicit Sheet(Report& report);

    static constexpr double kPixel = 0.75; // of a screen

    double room(bool isLandscape) const;                // between the margins
    double points(const std::string& length) const;     // of an attribute that is a width
    double pointsDown(const std::string& length) const; // of one that is a height
    void turn(bool isLandscape);

    void set(const std::string& property, const std::string& value) { m_request += property + "=" + value + " "; }
    void letGrow(const std::string& field); // in height, by as many lines as its value needs
    void put(const std::string& object, const Place&);
    void setHeight(const std::string& band, double height);
    void setWidth(const std::string& object, double width);
    void enlarge(const std::string& length, double growth); // a height, or a distance from above
    void write(const std::string& band, const std::string& text, const Place&, const std::string& look);
    void compute(const std::string& band, const std::string& expression, const Place&, const std::string& look);
    void rule(const std::string& band, double left, double right, double y, double thickness, int color);
    void apply();

private:
    long across(double points) const;
    long down(double points) const;
    std::string placeOf(const Place&) const;

    Report& m_report;
    int m_units;
    std::string m_request;
};
