// Pictures, and the shapes in which word processors keep them, texts and lines.
#include "platform/draw/pictures/metafile_bitmaps.h"
#include "platform/richtext/rtf_reader.h"
#include "platform/richtext/rtf_words.h"

#include <QImage>
#include <QString>

// endShape() looks for this type: a text box that ends without any text is passed over in silence
// instead of being told as a drawing.
static constexpr int kTextBox = 202; // among the types of shapes

// Two digits make a byte, and m_highDigit keeps the first of them until the second comes, with -1
// for none. The digits 4 and 13 give 4 * 16 + 13 = 77. A negative digit is passed over and leaves
// a waiting half as it is, so a pair may be parted by line breaks.
void CVRtfReader::putPictureDigit(int digit) {
    if (digit < 0)
        return;
    if (m_highDigit < 0)
        m_highDigit = digit;
    else
        m_picture.file += char(std::exchange(m_highDigit, -1) * 16 + digit);
}

static std::string pngOf(const CVPicture& picture) {
    const std::vector<std::byte> png = picture.png();
    return {reinterpret_cast<const char*>(png.data()), png.size()};
}

// Searches for the name between its marks, so that a name which is the end of a longer one is not
// found there. In ";lineWidth=9525;fLine=1" the value of "lineWidth" is 9525. The first of several
// wins, and one that is absent, empty or no whole number gives nothing.
std::optional<int> CVRtfReader::Shape::value(std::u16string_view name) const {
    const std::u16string begin = u';' + std::u16string(name) + u'=';
    const size_t at = said.find(begin);
    if (at == said.npos)
        return {};
    const QString text = QStringView(said).sliced(qsizetype(at + begin.size())).toString();
    bool isNumber = false;
    const int value = text.section(u';', 0, 0).trimmed().toInt(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

// The usual length is in twips already and is multiplied only to go through the same division:
// 9525 / 635 = 15, and 144 comes back as 144. Negative lengths become 0, and none is longer than
// an inch.
int CVRtfReader::Shape::twips(std::u16string_view name, int usual) const {
    constexpr int kUnits = 635; // to the twip
    return std::clamp(value(name).value_or(usual * kUnits) / kUnits, 0, kTwipsPerInch);
}

// A shape with a text has lines around it unless it says otherwise.
CVTableCell CVRtfReader::cellOfBox() const {
    constexpr int kUsualBeside = 144, kUsualAbove = 72;
    constexpr CVTextTurn kTurns[] = {CVTextTurn::none, CVTextTurn::downwards, CVTextTurn::upwards,
                                     CVTextTurn::downwards};
    // A negative flow becomes a huge size_t here, so the one comparison with the size of kTurns
    // below catches both ends.
    const auto flow = size_t(m_shape.value(u"txflTextFlow").value_or(0));
    const auto color = [&](std::u16string_view name) {
        const std::optional<int> value = m_shape.value(name);
        return value ? std::optional(CVColor(*value & 0xFFFFFF)) : std::nullopt;
    };
    CVTableCell cell{.place = CVCellPlace(std::clamp(m_shape.value(u"anchorText").value_or(0), 0, 2)),
                     .turn = flow < std::size(kTurns) ? kTurns[flow] : CVTextTurn::none,
                     .borderColor = color(u"lineColor"),
                     .paddingTop = m_shape.twips(u"dyTextTop", kUsualAbove),
                     .paddingLeft = m_shape.twips(u"dxTextLeft", kUsualBeside),
                     .paddingBottom = m_shape.twips(u"dyTextBottom", kUsualAbove),
                     .paddingRight = m_shape.twips(u"dxTextRight", kUsualBeside)};
    // An optional without a value differs from 0, too, so these two tests fail only where the
    // shape says 0.
    if (m_shape.value(u"fLine") != 0)
        cell.borders = kAllBorderSides;
    if (m_shape.value(u"fFilled") != 0)
        cell.ground = color(u"fillColor");
    return cell;
}

// One that runs across or down, as below a letterhead, is a picture of one colour.
void CVRtfReader::putLine() {
    constexpr int kUsualWidth = 15;
    const int thickness = std::max(m_shape.twips(u"lineWidth", kUsualWidth), 1);
    const CVColor color = CVColor(m_shape.value(u"lineColor").value_or(0) & 0xFFFFFF);
    // One pixel is enough, as the size below stretches it. A line across has a height of 0, and
    // gets its thickness instead: 9000 by 0 twips with the usual width becomes 9000 by 15.
    QImage dot(1, 1, QImage::Format_RGB32);
    dot.fill(qRgb(cvRed(color), cvGreen(color), cvBlue(color)));
    CVRichPicture line{
        .picture = CVPicture(dot),
        .size = {std::max(m_shape.edges.width(), thickness), std::max(m_shape.edges.height(), thickness)},
        .place = placeOfShape()};
    line.file = pngOf(line.picture);
    line.place->wrap = CVWrap::through;
    m_paragraph.runs.push_back({{}, m_now.format, {}, std::make_shared<const CVRichPicture>(std::move(line))});
}

void CVRtfReader::endShape() {
    // Tells of a shape of which nothing else came: endPicture() and stepAside() set these marks
    // when they find a picture or a text in it.
    if (!isInText() || !isShown() || m_aside || m_shape.hasPicture || m_shape.hasText)
        return;
    constexpr std::pair<int, const char16_t*> kNames[] = {
        {1, u"a rectangle"}, {2, u"a rectangle"}, {3, u"an ellipse"}, {20, u"a line"}, {32, u"a line"}};
    constexpr int kFirstArt = 136, kLastArt = 175;
    const int type = m_shape.value(u"shapeType").value_or(0);
    // A slanting line has both a width and a height. It cannot be a filled rectangle, so it goes
    // on to the names below and is told instead.
    const bool isStraight = m_shape.edges.width() == 0 || m_shape.edges.height() == 0;
    if ((type == 20 || type == 32) && isStraight)
        return putLine();
    const auto known = std::ranges::find(kNames, type, &std::pair<int, const char16_t*>::first);
    if (type >= kFirstArt && type <= kLastArt)
        m_text.notDrawn.insert(u"a text that is drawn as a picture");
    else if (type != kTextBox) // without a text
        m_text.notDrawn.insert(known == std::end(kNames) ? u"a drawing" : known->second);
}

CVHangingPlace CVRtfReader::placeOfShape() const {
    using From = CVHangingPlace::From;
    // Some word processors say it here alone.
    const auto fromIn = [&](std::u16string_view name, From usual) {
        // With -1 for a shape that says nothing, the place which the older words set remains. 0 is
        // the margin, 1 the sheet, and 2 or more the text.
        const int value = m_shape.value(name).value_or(-1);
        return value == 0 ? From::margin : value == 1 ? From::sheet : value > 1 ? From::text : usual;
    };
    constexpr CVWrap kSides[] = {CVWrap::both, CVWrap::left, CVWrap::right, CVWrap::widest};
    const bool isThrough = m_shape.wrap == 3 || m_shape.wrap == 5;
    // Boxes with a text that say nothing have two millimetres on each side, and pictures an eighth of an inch beside
    // them.
    const int beside = m_shape.hasText ? 113 : 180, above = m_shape.hasText ? 113 : 0;
    return {.corner = {m_shape.edges.left, m_shape.edges.top},
            .across = fromIn(u"posrelh", m_shape.across),
            .down = fromIn(u"posrelv", m_shape.down),
            .wrap = isThrough           ? CVWrap::through
                    : m_shape.wrap == 1 ? CVWrap::below
                                        : kSides[std::clamp(m_shape.side, 0, 3)],
            .isBehindText = m_shape.isBehindText || m_shape.value(u"fBehindDocument") == 1,
            .gap = {m_shape.twips(u"dxWrapDistLeft", beside), m_shape.twips(u"dyWrapDistTop", above),
                    m_shape.twips(u"dxWrapDistRight", beside), m_shape.twips(u"dyWrapDistBottom", above)}};
}

// A rule with a picture that cannot be shown is not understood, as one with a paragraph is.
void CVRtfReader::endChoice(std::shared_ptr<const CVRichPicture> picture) {
    if (!m_field->looks)
        m_field->looks = std::make_shared<CVRuleLooks>();
    // The number is taken before the picture is added, so it is the index at which the picture
    // will stand, and the character in the instruction leads back to it.
    const size_t number = m_field->looks->pictures.size();
    const bool isKnown = picture && number <= kCVLastPicture - kCVFirstPicture;
    m_field->instruction += isKnown ? char16_t(kCVFirstPicture + number) : u'\r';
    if (isKnown)
        m_field->looks->pictures.push_back(std::move(picture));
}

void CVRtfReader::endPicture() {
    // The group around the picture decides, since the target of this one is the picture itself.
    const bool isChoice = m_field && m_outer.back().target == Target::instruction;
    const bool isReplaced = m_field && !m_field->name.empty(); // by what the field shows
    if (!isShown() || isReplaced || (m_now.isInShape && m_shape.hasPicture))
        return;
    // The first bytes tell the kind, whatever the words of the group said. A metafile is used only
    // for the bitmaps in it, and its bytes are replaced by a PNG so that file and picture stay the
    // same image.
    if (m_picture.file.starts_with("\x89PNG") || m_picture.file.starts_with("\xFF\xD8"))
        m_picture.picture = CVPicture::load(std::as_bytes(std::span(m_picture.file)));
    else if (m_isMetafile && (m_picture.picture = cvBitmapsOfMetafile(m_picture.file)))
        m_picture.file = pngOf(m_picture.picture);
    if (!m_picture.picture) {
        if (isChoice)
            return endChoice(nullptr);
        m_text.lacksPictures = true;
        return keepGroup(m_now.begin, {kCVUnknown});
    }
    // A side that is not given is counted from the pixels, 96 to the inch: 96 pixels at 50 percent
    // are half an inch. The product is made in 64 bits because size and percentage come from the
    // text unchecked, and the result is at least 1.
    const auto side = [](int wanted, int pixels, int percent) {
        const int64_t twips = wanted > 0 ? wanted : int64_t(pixels) * kTwipsPerInch / 96;
        return int(std::clamp<int64_t>(twips * percent / 100, 1, CVRtfWords::kLongest));
    };
    m_picture.size = {side(m_picture.size.width, m_picture.picture.size().width, m_pictureScale.width),
                      side(m_picture.size.height, m_picture.picture.size().height, m_pictureScale.height)};
    if (m_now.isInShape) {
        m_shape.hasPicture = true;
        // The outline of the shape wins over the picture's own size and scale. Without one the
        // picture keeps its size and stands in the line like a letter.
        if (!m_shape.edges.isEmpty()) {
            m_picture.size = {m_shape.edges.width(), m_shape.edges.height()};
            m_picture.place = placeOfShape();
        }
    }
    auto picture = std::make_shared<CVRichPicture>(std::move(m_picture));
    if (isChoice)
        return endChoice(std::move(picture));
    if (isEdited() && !m_aside)
        return keepGroup(m_now.begin, {}, std::move(picture));
    m_paragraph.runs.push_back({{}, m_now.format, {}, std::move(picture)});
}
