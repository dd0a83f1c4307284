/*
 * Ties places in the record of a graph to the keywords of its object. An expression takes 4 bytes;
 * the blocks that repeat, a text and an axis, are laid out once and set in place with at. Places
 * inside a block count from its start, so a block that grows moves all that follows it in the
 * record.
 */
#include "rf/graph/report/graph_image.h"

#include "rf/engine/report/rowframe.h"

namespace {

// 84 bytes
void text(RFImageRecord record, RFGraphGob& object, const std::u16string& prefix) {
    record = record.of(object, prefix);
    rfImageFont(record);
    // Six expressions of 4 bytes fill the block from 60 to 84.
    record.expressions(60, {u"backcolor", u"textcolor", u"alignment", u"format", u"autosize", u"displayexpression"});
}

// 260 bytes
void axis(RFImageRecord record, RFGraphGob& object, const std::u16string& prefix) {
    record.of(object, prefix)
        .expressions(0,
                     {u"autoscale",      u"displayeverynlabels", u"droplines",      u"frame",         u"label",
                      u"majordivisions", u"majorgridline",       u"majortic",       u"maximumvalue",  u"minimumvalue",
                      u"maxvaldatetime", u"minvaldatetime",      u"minordivisions", u"minorgridline", u"minortic",
                      u"originline",     u"primaryline",         u"roundto",        u"roundtounit",   u"scaletype",
                      u"scalevalue",     u"secondaryline",       u"shadebackedge"});
    // 23 expressions take 92 bytes, and two texts of 84 make it 260.
    text(record.at(92), object, prefix + u"dispattr.");
    text(record.at(176), object, prefix + u"labeldispattr.");
}

} // namespace

void rfImageGraph(RFImageRecord record, RFGraphGob& object) {
    record.expression(0, u"graphtype");
    rfImageBox(record.at(4));
    // Eleven expressions from 20 on end at 64, where the title's text begins.
    record.expressions(20, {u"color", u"backcolor", u"shadecolor", u"series", u"series.sort", u"category",
                            u"category.sort", u"values", u"title", u"plotnulldata", u"render3d"});
    text(record.at(64), object, u"title.dispattr.");
    text(record.at(148), object, u"pie.dispattr.");
    record.expression(232, u"border");
    // 236 + 260 = 496, and 496 + 260 = 756. The category comes first here, while the table of
    // attributes starts with the series.
    axis(record.at(236), object, u"category.");
    axis(record.at(496), object, u"series.");
    axis(record.at(756), object, u"values.");
    record.expressions(1016,
                       {u"perspective", u"rotation", u"elevation", u"depth", u"spacing", u"overlappercent", u"legend"});
    text(record.at(1044), object, u"legend.dispattr.");
    record.int16(1144, object.range);
    rfImageAccessibility(record.at(1148), object.accessibility);
    record.expression(1160, u"enabled");
    rfImageTabSequence(record.at(1164), object.tabSequence);
}
