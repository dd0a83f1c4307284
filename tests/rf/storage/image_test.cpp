/*
 * Checks the binary image of a compiled report, both field by field and by loading it again. A
 * definition is compiled and saved as an image, which Entries takes apart into numbered records,
 * so that a test can follow the references from record 1, or change a record and put the container
 * together again. For the way back, an image is loaded and the text of the resulting report is
 * compared with that of the first. Further tests give the loader images that are damaged, cut
 * short, in the other byte order or of another version.
 */
#include "platform/files.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/report/rowframe.h"
#include "rf/storage/image/image.h"
#include "rf/storage/image/record.h"
#include "tests/rf/storage/stored.h"

#include <gmock/gmock.h>
#include <set>

namespace {

// The result is null when the image is refused, which the tests of damaged images rely on.
std::unique_ptr<RFInstance> loaded(std::string_view image) {
    return rfImageLoadReport(rfExtensions(), image, nullptr);
}

// Joins the definition with the text of its data, so that comparing two reports notices lost rows
// as well as lost attributes.
std::string textOf(const RFInstance& instance) {
    return ShrToUtf8(rfSyntaxOf(*instance.report) + rfSyntaxDataOf(*instance.report));
}

// Knows the container and nothing of the library.
struct Entries {
    explicit Entries(std::string_view image = {}) {
        // The entries start at 12, after 8 bytes of mark and version and a 4-byte count. Each is a
        // 4-byte size and then its content. The step is taken after the entry was added, so
        // all.back() is the one just read.
        for (size_t at = 12; at < image.size(); at += 4 + all.back().size())
            all.emplace_back(image.substr(at + 4, ShrByteReader(image.substr(at)).read<uint32_t>()));
    }
    template <typename Number = uint32_t>
    Number at(uint32_t entry, size_t offset) const {
        // An entry number out of range throws, but the offset is not compared with the size of the
        // entry, so a caller has to stay within it.
        return ShrByteReader(std::string_view(all.at(entry).data() + offset, sizeof(Number))).read<Number>();
    }
    int word(uint32_t entry, size_t offset) const { return at<int16_t>(entry, offset); }
    // The field holds the number of another entry, whose UTF-16 text is read up to its zero.
    std::string text(uint32_t entry, size_t offset) const {
        return ShrToUtf8(ShrUpToZero(ShrTextOf(all.at(at(entry, offset)))));
    }
    // Goes two references far: from the field to the record of an expression, and from offset 4 of
    // that to its text.
    std::string source(uint32_t entry, size_t offset) const { return text(at(entry, offset), 4); }
    // The type of the number has to fit the field, so two-byte fields are given an int16_t.
    void put(uint32_t entry, size_t offset, auto number) {
        all.at(entry) = Bytes{all.at(entry)}.put(offset, number).all;
    }
    // Swapping concerns the mark, the count and the sizes. The contents are added as they are, so
    // a test that wants them swapped has to build them so.
    std::string image(bool isSwapped = false) const {
        // The length 8 is given because the mark ends in a zero byte, at which a plain literal
        // would stop.
        Bytes bytes{isSwapped ? std::string("ZRF25001") : std::string("ZRF2500\0", 8), isSwapped};
        bytes.add(uint32_t(all.size() - 1));
        for (size_t entry = 1; entry < all.size(); ++entry)
            bytes.counted(all[entry]);
        return bytes.all;
    }

    // The empty text at 0 makes the index equal to the entry number, which starts at 1. It is
    // neither counted nor written.
    std::vector<std::string> all = {""};
};

TEST(Image, HasItsRecordsInTheirPlaces) {
    const std::string bytes = *rfImageSaveReport(*compiled(kEverything));
    const Entries image(bytes);
    // Equal bytes prove that Entries has found all of the container, with nothing between or after
    // the entries.
    EXPECT_EQ(image.image(), bytes);
    EXPECT_EQ(image.all[1].size(), 360u);
    EXPECT_EQ(image.at(1, 4), 255u);
    EXPECT_EQ(image.at(1, 128), 500u);
    EXPECT_EQ(image.word(1, 142), 1);
    EXPECT_EQ(image.text(1, 156), "Paper");
    EXPECT_EQ(image.at(1, 252), 0x100u);

    // The background band is saved first, then its first object and that one's name.
    EXPECT_EQ(image.at(1, 80), 2u);
    EXPECT_EQ(image.at(2, 96), 3u);
    EXPECT_EQ(image.all[3].size(), 212u);
    EXPECT_EQ(image.at(3, 8), 4u);
    EXPECT_EQ(image.at(3, 16), 2u);
    EXPECT_EQ(image.source(3, 88 + 116), "90");

    // Bands are chained: offset 0 leads to the next one and offset 4 back to the previous one,
    // while 96 leads to the first object of a band.
    const uint32_t header = image.at(1, 64), second = image.at(header, 0), title = image.at(header, 96);
    EXPECT_EQ(image.at(second, 4), header);
    EXPECT_EQ(image.word(second, 108), 2);
    EXPECT_EQ(image.word(title, 32), 7);
    EXPECT_EQ(image.source(title, 88 + 128), "Größe 漢");
    EXPECT_EQ(image.source(image.at(title, 88), 4), "Serif");
    EXPECT_EQ(image.text(image.at(title, 88 + 132), 24), "b");

    const uint32_t table = image.at(1, 60);
    // Column 0 takes a place too, so the six columns of this definition make 7 places of 60 bytes,
    // and the record has 132 + 420 = 552 bytes. The name of column 2 is therefore looked up from
    // 132 + 2 * 60 = 252 on.
    EXPECT_EQ(image.all[table].size(), 132u + 7 * 60);
    EXPECT_EQ(image.word(table, 88), 7);
    EXPECT_EQ(image.text(table, 132 + 2 * 60 + 16), "t.name");
    EXPECT_EQ(image.at(table, 132 + 2 * 60 + 48), 11u);
    EXPECT_EQ(image.text(image.at(table, 132 + 60 + 8), 8), "as_edit");
    EXPECT_EQ(image.all[image.at(table, 12)], std::string("\1\0\1\0", 4));
    EXPECT_EQ(image.text(image.at(image.at(table, 20), 4), 4), "add");
    // The places of arguments in the statement are marked by the character 1, and their names
    // stand in an entry of their own.
    EXPECT_EQ(image.text(table, 44), "select * from t where id in (\1) and seen > \1");
    EXPECT_EQ(image.text(image.at(table, 4), 4), ":ids");
    EXPECT_EQ(image.word(image.at(table, 4), 4 + 12 + 8), 1);
    // Two rows. Offset 76 leads to the list of rows, the first place there to a row, and a row has
    // 4 bytes for each column from column 0 on, so offset 8 is column 2.
    EXPECT_EQ(image.at(table, 72), 2u);
    EXPECT_EQ(image.text(image.at(image.at(table, 76), 0), 8), "a");
}

TEST(Image, HoldsWholeTrees) {
    const Entries image(*rfImageSaveReport(*compiled(kEverything)));
    const uint32_t x = image.at(image.at(image.at(1, 64), 96), 88 + 112); // 10, or 10 + id
    EXPECT_EQ(image.word(x, 0), 36);
    EXPECT_EQ(image.at(x, 20), 10u);
    EXPECT_EQ(image.word(x, 24), 1);
    // An operator node lists its operands from offset 4 on, 4 bytes each: the literal 10 at 4 and
    // the column at 8. A literal keeps its double at offset 4.
    const uint32_t sum = image.at(x, 8);
    EXPECT_EQ(image.word(sum, 0), 49);
    EXPECT_EQ(image.at<double>(image.at(sum, 4), 4), 10);
    EXPECT_EQ(image.word(image.at(sum, 8), 0), 24);
    EXPECT_EQ(image.word(image.at(sum, 8), 4), 1);

    // A total is named by its slot in the list of its range.
    const uint32_t total = image.at(image.at(image.at(image.at(image.at(1, 76), 96), 88 + 124), 8), 4);
    EXPECT_EQ(image.word(total, 0), 336);
    EXPECT_EQ(image.word(total, 4), -1);
    // The list has 4 bytes before its first slot, so slot 2 would be found at 4 + 4 * 2 = 12.
    const uint32_t listed = image.at(image.at(image.at(1, 60), 52), 4 + 4 * size_t(image.word(total, 6)));
    EXPECT_EQ(image.word(listed, 0), 300);
    EXPECT_EQ(image.word(image.at(listed, 8), 0), 1);
}

TEST(Image, HoldsFunctionsOfLaterReleases) {
    const RFExprOperation later = {u"LATER", 5000, "nn", RFExprType::number, {}, u""};
    RFExprNode call(later);
    for (const double number : {7, 8}) {
        call.operands.push_back(std::make_unique<RFExprNode>(rfExprOperation(rfexpr::kNumberLiteral)));
        call.operands.back()->literal = RFValueView::ofNumber(number);
    }
    const auto report = compiled(kEverything);
    RFImageWriter writer(*report);
    // The tree goes straight to the writer, so no definition has to name the function. Its number
    // 5000 has to be kept as it is, with both operands behind it.
    const uint32_t entry = writer.addNode(&call);
    const Entries image(*writer.container(2500));
    EXPECT_EQ(image.word(entry, 0), 5000);
    EXPECT_EQ(image.at<double>(image.at(entry, 4), 4), 7);
    EXPECT_EQ(image.at<double>(image.at(entry, 8), 4), 8);
}

TEST(Image, GivesTheSameDefinitionAndTheSameBytesAgain) {
    std::vector<std::u16string> definitions = {
        kEverything, kGoods,
        uR"(release 25; rowframe(processing=7 richtext.toolbar=yes richtext.backcolor=3) detail(height=1 text="body")
            table(column=(type=long name=a dbname="a") sort="no such" filter="nor this"))",
        u"release 25; table(column=(type=long name=a dbname='a')) tree(rtollayout=no)"};
    // ROWFRAME_SOURCES has to be set, as the examples are looked for below it.
    for (const auto& file :
         std::filesystem::directory_iterator(std::getenv("ROWFRAME_SOURCES") + std::string("/examples")))
        if (file.path().extension() == ".srf")
            definitions.push_back(ShrFromUtf8(*cvReadFile(ShrFromUtf8(file.path().string()))));
    size_t imaged = 0;
    for (const std::u16string& definition : definitions) {
        const auto instance = compiled(definition);
        const std::string before = textOf(*instance);
        const auto image = rfImageSaveReport(*instance);
        // Saving must leave the report as it was.
        EXPECT_EQ(textOf(*instance), before);
        if (!image) // it has a kind of object without places
            continue;
        ++imaged;
        const auto again = loaded(*image);
        ASSERT_TRUE(again) << before;
        EXPECT_EQ(textOf(*again), before);
        // Both images come from separate compilations, so anything that depends on an address or
        // on memory that was not set would differ. Comparing by entries tells which record it is
        // in.
        const Entries first(*rfImageSaveReport(*compiled(definition))),
            second(*rfImageSaveReport(*compiled(definition)));
        ASSERT_EQ(first.all.size(), second.all.size());
        for (size_t entry = 1; entry < first.all.size(); ++entry)
            ASSERT_EQ(first.all[entry], second.all[entry]) << "entry " << entry;
    }
    // Only four definitions are written out above, so at least three of the examples have to be
    // imaged as well. Without this, the skipping above could let the test pass with nothing
    // compared.
    EXPECT_GE(imaged, 7u);
}

// Changes every attribute that requests can change, and looks what an image forgets of that.
std::set<std::string> forgottenOf(const std::u16string& owner, const RFAttributeTable& attributes) {
    std::set<std::string> forgotten;
    const auto instance = compiled(kEverything);
    const auto answer = [](RFInstance& instance, const std::u16string& path) {
        return rfInstanceDescribe(instance, path);
    };
    std::vector<std::u16string> names;
    // The names are collected before anything is changed. Left out are attributes of a running
    // report only, names that begin with data, and those that are answered by an exclamation mark.
    attributes.forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
        const bool isOfRunningReport = !attribute.inStatement && !attribute.written;
        if (!isOfRunningReport && !name.starts_with(u"data") && answer(*instance, owner + std::u16string(name)) != u"!")
            names.emplace_back(name);
    });
    for (const std::u16string& name : names) {
        const std::u16string before = answer(*instance, owner + name);
        // A column answers a question mark for the settings of an edit style that it does not
        // have; the four groups excepted here do not belong to a style.
        const bool isOfOtherStyle = before == u"?" && name.find(u'.') != name.npos && owner.starts_with(u"as_") &&
                                    !name.starts_with(u"font.") && !name.starts_with(u"background.") &&
                                    !name.starts_with(u"tooltip.") && !name.starts_with(u"html.");
        // The values are tried until one is accepted and changes the answer. Only then is there
        // something an image could forget, and the remaining values are not needed. The changes
        // stay in the instance, so later images carry them too.
        for (const char16_t* value : {u"yes", u"no", u"'2'", u"'3'", u"upper", u"allabove"}) {
            if (isOfOtherStyle || name == u"processing" || rfInstanceModify(*instance, owner + name + u"=" + value) ||
                answer(*instance, owner + name) == before)
                continue;
            const auto again = loaded(rfImageSaveReport(*instance).value());
            // An image that does not load any more counts as forgetting the attribute.
            if (!again || answer(*again, owner + name) != answer(*instance, owner + name))
                forgotten.insert(ShrToUtf8(name));
            break;
        }
    }
    return forgotten;
}

TEST(Image, HasAPlaceForEveryAttributeButThese) {
    using testing::ElementsAre;
    const auto instance = compiled(kEverything);
    const RFRowframe& report = *instance->report;
    std::set<std::string> ofObjects;
    report.forEachObject([&](RFGob& object) { ofObjects.merge(forgottenOf(object.name + u".", object.attributes())); });
    EXPECT_THAT(ofObjects,
                ElementsAre("edit.imemode", "editmask.imemode", // and the ink of columns that are no ink edits:
                            "ink.antialiased", "ink.color", "ink.fittocurve", "ink.height", "ink.ignorepressure",
                            "ink.pentip", "ink.rasteroperation", "ink.transparency", "ink.width"));
    EXPECT_THAT(forgottenOf(u"rowframe.", report.attributes()), ElementsAre());
    EXPECT_THAT(forgottenOf(u"rowframe.detail.", report.detail->attributes()), ElementsAre());
    EXPECT_THAT(forgottenOf(u"rowframe.table.", report.table->attributes()), ElementsAre());
    EXPECT_THAT(forgottenOf(u"rowframe.tree.", report.tree->attributes()), ElementsAre());
    EXPECT_THAT(forgottenOf(u"rowframe.viewport3d.", report.viewport3D.attributes()), ElementsAre());
    std::set<std::string> ofOutput;
    report.output->forEach([&](RFOutputSetting& setting) {
        ofOutput.merge(forgottenOf(u"rowframe." + std::u16string(setting.keyword) + u".", setting.attributes()));
    });
    EXPECT_THAT(ofOutput, ElementsAre("expandemptytags", "nativepdf.masterpassword", "nativepdf.userpassword"));
}

TEST(Image, OfTheOtherByteOrderLoads) {
    const auto record = [](size_t size) { return Bytes{std::string(size, '\0'), true}; };
    Entries image;
    // Record 1 leads to the table in 2 and to the detail band in 4. The table has 132 + 2 * 60 =
    // 252 bytes, so column 1 starts at 192 and finds its name in entry 3 through 204 and 208. Its
    // one row goes 8, 9, 10 to the value 258. The band leads to object 5, whose expression 6 has
    // its text in 7.
    image.all = {
        "",
        record(360).put(60, 2).put(72, 4).put(128, 750).put(142, int16_t(2)).put(248, 1).all,
        record(252)
            .put(88, int16_t(2))
            .put(128, uint8_t(1))
            .put(204, 3)
            .put(208, 3)
            .put(246, uint8_t(12))
            .put(72, 1)
            .put(76, 8)
            .all,
        ended(u"id"),
        record(116).put(8, 70).put(96, 5).all,
        record(212).put(8, 3).put(32, int16_t(4)).put(88 + 116, 6).all,
        record(28).put(0, int16_t(36)).put(4, 7).all,
        ended(u"5\tid * 2"),
        record(4).put(0, 9).all,
        record(8).put(4, 10).all,
        record(4).put(0, 258).all,
    };
    const auto instance = loaded(image.image(true));
    ASSERT_TRUE(instance);
    EXPECT_EQ(
        rfInstanceDescribe(*instance, u"rowframe.timer_interval rowframe.units rowframe.detail.height rowframe.data"),
        u"750\n2\n70\n258");
    EXPECT_THAT(textOf(*instance), testing::HasSubstr("x2=\"5\tid * 2\""));
    EXPECT_EQ(instance->report->settings.print.copies, 1);
}

TEST(Image, ThatLiesIsRefused) {
    const Entries sound(*rfImageSaveReport(*compiled(kEverything)));
    const uint32_t table = sound.at(1, 60), header = sound.at(1, 64), group = sound.at(1, 88);
    const uint32_t column = sound.at(table, 132 + 60 + 8);
    const std::pair<const char*, std::function<void(Entries&)>> lies[] = {
        {"objects in a circle", [&](Entries& e) { e.put(3, 0, 3); }},
        {"bands in a circle", [&](Entries& e) { e.put(header, 0, header); }},
        {"groups in a circle", [&](Entries& e) { e.put(group, 0, group); }},
        {"a band as a text", [&](Entries& e) { e.put(3, 8, 2); }},
        {"a short object", [&](Entries& e) { e.all[3].resize(211); }},
        {"no such kind", [&](Entries& e) { e.put(3, 32, int16_t(99)); }},
        {"more columns than there is room for", [&](Entries& e) { e.put(table, 88, int16_t(30000)); }},
        {"more rows than there are", [&](Entries& e) { e.put(table, 72, INT32_MAX); }},
        {"no such column", [&](Entries& e) { e.put(column, 88 + 140, int16_t(7)); }},
        {"two edit styles", [&](Entries& e) { e.put(column, 88 + 144, 3); }},
        {"no such style", [&](Entries& e) { e.put(1, 150, int16_t(10)); }},
        {"no table", [&](Entries& e) { e.put(1, 60, 0); }},
    };
    for (const auto& [what, lie] : lies) {
        // Each lie is told in a fresh copy, so that a refusal is due to that one alone.
        Entries image = sound;
        lie(image);
        EXPECT_FALSE(loaded(image.image())) << what;
    }
    const std::string whole = sound.image();
    // Sizes start at 0 and stay below the whole, so each of these images lacks its end.
    for (size_t size = 0; size < whole.size(); size += 97)
        EXPECT_FALSE(loaded(whole.substr(0, size))) << size;

    Entries withoutName = sound; // a number beyond the last entry means none
    withoutName.put(3, 8, 1'000'000);
    EXPECT_TRUE(loaded(withoutName.image()));
}

TEST(Image, OfAnEarlierReleaseLacksPlacesAndLeavesTheirValues) {
    Entries image;
    // The record is 4 bytes long: the number at 0 is there, those at 4 and 8 lie wholly behind its
    // end and keep what the variables held. A number at 2 would take bytes 2 to 5, which is
    // neither, and makes the reader unsound.
    image.all.push_back(Bytes().add(5).all);
    const auto instance = compiled(kGoods);
    const std::string bytes = image.image();
    RFImageReader reader(*instance, bytes);
    const RFImageRecord record(reader, 1, RFImageReader::Use::record);
    int32_t known = 1, added = 2;
    std::u16string text = u"as it was";
    record.int32s(0, known, added);
    record.text(8, text);
    EXPECT_EQ(known, 5);
    EXPECT_EQ(added, 2);
    EXPECT_EQ(text, u"as it was");
    EXPECT_TRUE(reader.isSound);
    record.int32(2, added); // it is cut through
    EXPECT_FALSE(reader.isSound);
}

TEST(Image, InMemoryMustBeOfOurVersion) {
    const auto instance = compiled(kGoods);
    // Only a pointer is passed, without a size. The temporary image lives until the end of the
    // whole expression, which is long enough for the call.
    RFInstance* again = rfLoadMemory(rfImageSaveReport(*instance)->data(), nullptr);
    ASSERT_TRUE(again);
    EXPECT_EQ(textOf(*again), textOf(*instance));
    rfFree(again);
    EXPECT_FALSE(rfLoadMemory(rfImageSaveReport(*instance, 2200)->data(), nullptr));
}

} // namespace
