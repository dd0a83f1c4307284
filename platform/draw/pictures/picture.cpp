/*
 * Turns the bytes of picture files into shared data and hands out their points in the size that is
 * asked for. Loading looks for the same file first, then for the same content by its hash, and
 * decodes only when both fail. Small pictures keep their points; larger ones keep their file, and
 * Data::frames reads it again through a second store, ReadPoints. Formats and sizes that are too
 * much for this process go to a guarded program. Changed colours make new data with a key derived
 * from the old one, so that both stores and callers can go by the key.
 */
#include "platform/draw/pictures/picture.h"

#include "platform/desktop/application.h"
#include "platform/draw/pictures/page_files.h"
#include "platform/draw/pictures/sheet_size.h"
#include "platform/files.h"
#include "platform/process/guarded_program.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDataStream>
#include <QDateTime>
#include <QFileInfo>
#include <QImage>
#include <QImageReader>
#include <QPainter>
#include <QtEndian>

#include <libdeflate.h>

#include <cmath>
#include <cstdlib>
#include <list>
#include <mutex>

// A file takes far less memory than its points. Those of a large picture are read again when somebody wants them later.
struct CVPicture::Data {
    struct Frame {
        QImage image;
        int delay = 0;
    };
    using Frames = std::vector<Frame>;

    explicit Data(qint64 key) : key(key) {}
    // There must be at least one frame. Members are set in the order they are declared in, so size
    // and count are taken before drawn moves the frames away.
    Data(qint64 key, Frames all) : size(all.front().image.size()), key(key), count(all.size()), drawn(std::move(all)) {}
    Frames frames(QSize least) const; // no smaller than this
    Frames frames() const { return frames(size); }

    QSize size;
    const qint64 key; // which no other picture has: one that is read again has the same one
    std::size_t count = 1;
    Frames drawn; // empty when they are read from the file
    QByteArray file;
    std::function<QRgb(QRgb)> change;            // of each point that is read
    bool isPhotograph = false, isTurned = false; // by its camera
    bool isPlain = false, isGray = false;        // see CVPicture::photograph

    // The default QSize is -1 by -1, which every image satisfies: with it the caller gets whatever
    // is held, or a null image.
    QImage heldImage(QSize least) const {
        std::lock_guard lock(mutex);
        return held.width() >= least.width() && held.height() >= least.height() ? held : QImage();
    }
    // Guards held, the one member that changes after the data is shared.
    mutable std::mutex mutex;
    mutable QImage held; // see CVPicture::hold
};

namespace {
using Frame = CVPicture::Data::Frame;
using Frames = CVPicture::Data::Frames;

constexpr qint64 kAnimationPixels = 64'000'000; // of all frames together; the rest of a longer film is left out
constexpr std::size_t kRememberedPictures = 512;
constexpr qint64 kLargestFile = 256 * 1024 * 1024;
// Both limits are in bytes: the first for ReadPictures with files, points and held images, the
// second for ReadPoints.
constexpr qint64 kRememberedBytes = 128 * 1024 * 1024, kRememberedPoints = 64 * 1024 * 1024;
// Up to this many bytes of points stay with the picture: 256 by 256 pixels of four bytes just fit.
constexpr qint64 kSmallPicture = 256 * 1024;
const QString kSignature = QStringLiteral("Software"), kMaker = QStringLiteral("rowframe"); // as formats name them
const QString kContent = QStringLiteral("Description"), kPage = QStringLiteral("A page of several");

QString toQt(std::u16string_view text) {
    return QStringView(text).toString();
}

qint64 keyOf(QByteArrayView content) {
    const QByteArray hash = QCryptographicHash::hash(content, QCryptographicHash::Blake2b_160);
    // The first eight of the hash's twenty bytes. The same content has the same key in every run.
    return qFromLittleEndian<qint64>(hash.constData());
}

// Of what is made of a picture, in the same way each time.
qint64 keyOf(qint64 picture, std::string_view made, qint64 from) {
    // The word in the middle keeps the digits of the two numbers apart. It must end with a zero,
    // because data() passes no length on; string literals do.
    return keyOf(QByteArray::number(picture) + made.data() + QByteArray::number(from));
}

int byteAt(const QByteArray& content, qsizetype at) {
    // Zero outside the content. The walk over a photograph's segments relies on it: zero is no
    // marker, so the walk stops at the end.
    return at >= 0 && at < content.size() ? int(uchar(content[at])) : 0;
}

// What a photograph says of itself, in the frame header of the JPEG format.
struct PhotographHead {
    explicit PhotographHead(const QByteArray& content) {
        constexpr int marker = 0xFF, startOfImage = 0xD8, firstFrame = 0xC0, lastFrame = 0xC2;
        if (byteAt(content, 0) != marker || byteAt(content, 1) != startOfImage)
            return;
        const auto next = [&](qsizetype at) {
            // A segment's length counts its own two bytes but not the two of the marker: one at 2
            // with length 16 is followed by one at 20.
            return at + 2 + (byteAt(content, at + 2) << 8 | byteAt(content, at + 3));
        };
        for (qsizetype at = 2; byteAt(content, at) == marker; at = next(at)) {
            const int kind = byteAt(content, at + 1);
            if (kind < firstFrame || kind > lastFrame)
                continue;
            // After marker and length come the bits of a colour at 4, height and width at 5 to 8,
            // and the number of colours at 9.
            bits = byteAt(content, at + 4), colors = byteAt(content, at + 9), comesInScans = kind == lastFrame;
            return;
        }
    }
    // Photographs with four colours, as printers use them, are not plain.
    bool isPlain() const { return bits == 8 && (colors == 3 || colors == 1); }

    int bits = 0, colors = 0;
    bool comesInScans = false; // it is read in whole, and not smaller than it is
};

// How much memory reading takes at once, whatever the size of the file. A photograph is read line by line, but for one
// that comes in scans. An icon may hold pictures that are larger than it says.
qint64 memoryFor(const QByteArray& format, QSize size, const QByteArray& content) {
    qint64 pixels = qint64(size.width()) * size.height();
    if (format == "jpeg") {
        const PhotographHead head(content);
        // The coefficients of all scans are kept until the last one is in. 20 megapixels in three
        // colours take 120 MB and are read here; 50 megapixels take 300 MB and are not.
        return head.comesInScans ? pixels * head.colors * qint64(sizeof(qint16)) : 0;
    }
    constexpr int kPixelSize = 4, kDeepPixelSize = 8, kDeep = 16;
    bool isDeep = false;
    // Width, height and depth follow the four letters. A PNG file has them once, but an icon may
    // hold several PNG pictures, and the largest counts. 4000 by 3000 pixels with 16 bits take 96
    // MB.
    for (qsizetype at = -1; (format == "ico" || format == "png") && (at = content.indexOf("IHDR", at + 1)) >= 0;) {
        const auto side = [&](qsizetype place) {
            return qint64(byteAt(content, place)) << 24 | byteAt(content, place + 1) << 16 |
                   byteAt(content, place + 2) << 8 | byteAt(content, place + 3);
        };
        pixels =
            std::max(pixels, std::min<qint64>(side(at + 4), INT32_MAX) * std::min<qint64>(side(at + 8), INT32_MAX));
        isDeep |= byteAt(content, at + 12) == kDeep;
        if (format == "png")
            break;
    }
    return pixels * (isDeep ? kDeepPixelSize : kPixelSize);
}

// Whether the parts that a PNG file cannot do without are there, as they were written. Its library tells of others on
// the host's standard error.
bool isDamagedPng(const QByteArray& content) {
    constexpr std::string_view kStart = "\x89PNG\r\n\x1A\n";
    constexpr qint64 kLength = 4, kKind = 4, kSum = 4;
    constexpr int kIsOptional = 0x20; // in the first letter of its kind
    if (!content.startsWith(kStart))
        return false;
    for (qint64 at = qint64(kStart.size()); at + kLength + kKind + kSum <= content.size();) {
        const char* const kind = content.constData() + at + kLength;
        // The size is widened to 64 bits before it is added, so a huge one leads beyond the
        // content and does not wrap round.
        const qint64 size = qFromBigEndian<quint32>(content.constData() + at), end = at + kLength + kKind + size + kSum;
        if (end > content.size())
            return true;
        const quint32 sum = qFromBigEndian<quint32>(kind + kKind + size);
        // A small first letter, as in tEXt, marks a part that may be missing; its sum is not
        // checked. IDAT has a capital one. The sum covers the kind and the data, but not the
        // length.
        if (!(*kind & kIsOptional) && libdeflate_crc32(0, kind, size_t(kKind + size)) != sum)
            return true;
        if (std::string_view(kind, kKind) == "IEND")
            return false;
        at = end;
    }
    // The end came before an IEND part, so the file was cut off.
    return true;
}

// Whether this process may read the picture itself; others go to a guarded program. The libraries for these formats are
// well tested against broken files. But a photograph may have to be drawn in very many scans, and only photographs can
// be read smaller than they are.
bool isReadHere(const QByteArray& format, QSize size, const QByteArray& content) {
    constexpr std::string_view kFormats[] = {"bmp", "gif", "ico", "jpeg", "png", "webp"};
    constexpr int kMostScans = 100;
    constexpr qint64 kMostMemory = 256 * 1024 * 1024;
    // An unknown format has an empty name, which is not in the list. FF DA begins a scan of a
    // JPEG; those of an embedded thumbnail count too.
    return std::ranges::count(kFormats, std::string_view(format)) > 0 &&
           memoryFor(format, size, content) <= kMostMemory &&
           (format == "jpeg" ? content.count("\xFF\xDA") <= kMostScans : cvSizeOnSheet(size) == size);
}

// Screens and paper show eight bits of each colour.
QImage asShown(const QImage& image) {
    constexpr int kMostBits = 32;
    // With 16 bits to a colour a point takes 64 bits and is brought down to 32, half the memory.
    // Images with a palette stay as they are.
    return image.depth() <= kMostBits
               ? image
               : image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                               : QImage::Format_RGB32);
}

Frames readByProgram(const QByteArray& content) {
    constexpr size_t kLongestAnswer = 512 << 20;
    const std::string answer =
        cvRunGuarded("rowframe-pictures", {}, {content.constData(), size_t(content.size())}, kLongestAnswer).bytes;
    // The bytes are not copied, so answer has to outlive the stream.
    QDataStream frames(QByteArray::fromRawData(answer.data(), qsizetype(answer.size())));
    Frames all;
    while (!frames.atEnd()) {
        QImage image;
        qint32 delay = 0;
        frames >> image >> delay;
        // An answer that breaks off gives a null image here, and the frames before it are kept.
        if (image.isNull())
            break;
        all.push_back({asShown(image), delay});
    }
    return all;
}

// Of its own accord Qt reads no more than 33 megapixels, and telephones take photographs of 200.
void admitPhotographs() {
    constexpr int kMegabytes = 1024;
    static std::once_flag isSaid;
    // The limit is one for the whole process. 1024 MB at four bytes a point are enough for 268
    // megapixels.
    std::call_once(isSaid, [] { QImageReader::setAllocationLimit(kMegabytes); });
}

// A photograph is read in the size that is wanted, which takes a fraction of the time and memory.
Frames readFrames(QByteArray content, QSize photograph) {
    QBuffer buffer(&content);
    QImageReader reader(&buffer);
    const QByteArray format = reader.format();
    const QSize size = reader.size();
    // When Qt recognises no format there are no frames, and the guarded program is not started.
    if (!isReadHere(format, size, content))
        return format.isEmpty() ? Frames() : readByProgram(content);
    reader.setAutoTransform(true);
    // Qt scales before it makes up for the camera's turn, so the caller has to pass the size of a
    // turned photograph transposed. An invalid size leaves it unscaled.
    if (format == "jpeg")
        reader.setScaledSize(photograph);
    const QImage first = asShown(reader.read());
    const QSize needed = format == "jpeg" && photograph.isValid() ? photograph : size;
    // Tells a lack of memory from a broken file: if an empty image of that size cannot be had
    // either, the file is not to blame. A broken one gives no frames instead.
    if (first.isNull() && !needed.isEmpty() && QImage(needed, QImage::Format_RGB32).isNull())
        throw std::bad_alloc();
    if (first.isNull())
        return {};
    Frames frames{{first, reader.nextImageDelay()}};
    const qint64 pixels = qint64(first.width()) * first.height();
    // The frame that is about to be read is counted beforehand: of frames with a million pixels,
    // 64 are kept.
    for (qint64 used = pixels * 2; reader.supportsAnimation() && used <= kAnimationPixels; used += pixels) {
        const QImage next = reader.read();
        if (next.isNull())
            break;
        frames.push_back({next, reader.nextImageDelay()});
    }
    return frames;
}

qint64 memoryOf(const Frames& frames) {
    qint64 bytes = 0;
    for (const Frame& frame : frames)
        bytes += frame.image.sizeInBytes();
    return bytes;
}

void changePoints(Frames& frames, const std::function<QRgb(QRgb)>& change) {
    for (Frame& frame : frames) {
        QImage& image = frame.image;
        // In this format each point is one QRgb whose colours are not multiplied by the alpha.
        // scanLine then makes the image a copy of its own, so others that share its points do not
        // change.
        image.convertTo(QImage::Format_ARGB32);
        for (int y = 0; y < image.height(); ++y) {
            const std::span line(static_cast<QRgb*>(static_cast<void*>(image.scanLine(y))), std::size_t(image.width()));
            std::ranges::transform(line, line.begin(), change);
        }
    }
}

// The points of files that were wanted last.
class ReadPoints {
public:
    Frames find(qint64 picture, QSize least) {
        std::lock_guard lock(m_mutex);
        const auto known = std::ranges::find_if(m_entries, [&](const Entry& entry) {
            // There is a first frame in each entry, since both callers of add turn away empty
            // frames. One picture may be here in several sizes; what is found may be larger than
            // asked for.
            const QSize size = entry.frames.front().image.size();
            return entry.picture == picture && size.width() >= least.width() && size.height() >= least.height();
        });
        if (known == m_entries.end())
            return {};
        // splice moves the entry without copying it, and known stays valid.
        m_entries.splice(m_entries.begin(), m_entries, known);
        return known->frames;
    }
    void add(qint64 picture, const Frames& frames) {
        std::lock_guard lock(m_mutex);
        m_entries.push_front({picture, frames});
        qint64 bytes = 0;
        const auto isTooMuch = [&](const Entry& entry) {
            return (bytes += memoryOf(entry.frames)) > kRememberedPoints;
        };
        // The new entry is not counted and stays however large it is. Of older ones with 30, 30
        // and 10 MB the third passes the limit of 64 MB, and it goes with everything behind it.
        m_entries.erase(std::find_if(std::next(m_entries.begin()), m_entries.end(), isTooMuch), m_entries.end());
    }

private:
    struct Entry {
        qint64 picture;
        Frames frames;
    };
    std::mutex m_mutex;
    std::list<Entry> m_entries; // the last used first
};

ReadPoints& readPoints() {
    static ReadPoints thePoints;
    return thePoints;
}

std::shared_ptr<const CVPicture::Data> read(QByteArray content, qint64 key) {
    constexpr int kLargePhotograph = 1'000'000, kFirstLook = 8; // a part of each side that is quick to read
    // Has to come before Qt gets to see the content.
    if (isDamagedPng(content))
        return nullptr;
    cvEnsureApplication();
    admitPhotographs();
    QBuffer buffer(&content);
    QImageReader reader(&buffer);
    const QSize size = reader.size(), onSheet = cvSizeOnSheet(size);
    const PhotographHead head(content);
    auto data = std::make_shared<CVPicture::Data>(key);
    // A JPEG that the guarded program reads is treated like any other picture: in one size, and
    // with all its points.
    data->isPhotograph = reader.format() == "jpeg" && isReadHere("jpeg", size, content);
    // This bit is set in each transformation that swaps width and height, whichever way it turns
    // and whether or not it mirrors.
    data->isTurned = reader.transformation().testFlag(QImageIOHandler::TransformationRotate90);
    // A plain photograph can be passed on as the file it is, because the file's own points are
    // what is shown: neither turned nor made smaller.
    data->isPlain = data->isPhotograph && reader.transformation() == QImageIOHandler::TransformationNone &&
                    onSheet == size && head.isPlain();
    data->isGray = head.colors == 1;
    const bool isLarge = qint64(onSheet.width()) * onSheet.height() > kLargePhotograph;
    // With 4000 by 3000 on the sheet a first look of 500 by 375 is read, which shows whether the
    // file is any good. Only a JPEG takes notice of this size.
    Frames frames = readFrames(content, isLarge ? onSheet / kFirstLook : onSheet);
    if (frames.empty())
        return nullptr;
    // Of a photograph there may be just the first look by now, so its size comes from the header.
    // It is given as seen, after the turn.
    data->size = !data->isPhotograph ? frames.front().image.size() : data->isTurned ? onSheet.transposed() : onSheet;
    data->count = frames.size();
    // A first look is smaller than the picture and so never passes for its points, however little
    // memory it takes.
    const bool isSmall = frames.front().image.size() == data->size && memoryOf(frames) <= kSmallPicture;
    if (!isSmall || data->isPlain)
        data->file = content;
    if (isSmall)
        data->drawn = std::move(frames);
    else
        readPoints().add(data->key, frames);
    return data;
}

// Reports draw the same few pictures on every row, from files or out of the database.
class ReadPictures {
public:
    std::shared_ptr<const CVPicture::Data> load(std::u16string_view file) {
        const QFileInfo info(toQt(file));
        const Source source{std::u16string(file), info.lastModified(), info.size()};
        // As long as name, time of change and size are the same, the file is not opened.
        if (const auto known = find([&](const Entry& entry) { return entry.source == source; }))
            return known;
        QFile content(info.filePath());
        if (!info.isFile() || info.size() > kLargestFile || !content.open(QIODevice::ReadOnly))
            return nullptr;
        return load(content.read(info.size()), source);
    }

    std::shared_ptr<const CVPicture::Data> load(const QByteArray& content) { return load(content, {}); }

private:
    struct Source {
        std::u16string file;
        QDateTime changed;
        qint64 size = 0;
        bool operator==(const Source&) const = default;
    };
    struct Entry {
        std::shared_ptr<const CVPicture::Data> data;
        Source source; // the file that it was read from last
    };

    std::shared_ptr<const CVPicture::Data> load(const QByteArray& content, const Source& source) {
        const qint64 key = keyOf(content);
        auto data = find([&](const Entry& entry) { return entry.data->key == key; });
        // Reading happens outside the lock, so that other threads need not wait. Two of them may
        // read the same content at once; the later one then replaces the entry of the first.
        if (!data && !(data = read(content, key)))
            return nullptr;
        std::lock_guard lock(m_mutex);
        // A key has one entry. Files with equal content share it, and the entry remembers the name
        // that was used last; under another name the file is read and hashed again, but not
        // decoded.
        std::erase_if(m_entries, [&](const Entry& entry) { return entry.data->key == key; });
        m_entries.push_front({data, source});
        // The newest stays even if it is over the limit by itself.
        while (m_entries.size() > 1 && (m_entries.size() > kRememberedPictures || memory() > kRememberedBytes))
            m_entries.pop_back();
        return data;
    }

    template <typename IsMeant>
    std::shared_ptr<const CVPicture::Data> find(IsMeant isMeant) {
        // isMeant runs under the lock and must not call back into this class.
        std::lock_guard lock(m_mutex);
        const auto known = std::ranges::find_if(m_entries, isMeant);
        if (known == m_entries.end())
            return nullptr;
        m_entries.splice(m_entries.begin(), m_entries, known);
        return known->data;
    }

    qint64 memory() const {
        qint64 bytes = 0;
        // heldImage takes the picture's own mutex while m_mutex is held. Nobody may therefore come
        // in here while holding a picture's mutex, or two threads could wait for each other.
        for (const Entry& entry : m_entries)
            bytes += entry.data->file.size() + memoryOf(entry.data->drawn) + entry.data->heldImage({}).sizeInBytes();
        return bytes;
    }

    std::mutex m_mutex;
    std::list<Entry> m_entries; // the last used first
};

ReadPictures& readPictures() {
    static ReadPictures thePictures;
    return thePictures;
}
} // namespace

CVPicture::Data::Frames CVPicture::Data::frames(QSize least) const {
    // Points that are at hand are given in full size, whatever was asked for.
    if (!drawn.empty())
        return drawn;
    // Other formats cannot be read smaller, so asking the store for less would serve no purpose.
    const QSize wanted = isPhotograph ? least : size;
    if (Frames known = readPoints().find(key, wanted); !known.empty())
        return known;
    Frames all = readFrames(file, isTurned ? wanted.transposed() : wanted);
    if (all.empty()) // it could be read before
        throw std::bad_alloc();
    // Comes before add: the store keeps the changed points under the changed picture's key, and
    // they must not be changed twice.
    if (change)
        changePoints(all, change);
    readPoints().add(key, all);
    return all;
}

CVPicture::CVPicture(const QImage& image) {
    // Copies of an image that nobody has altered have the same cache key, and so have the pictures
    // made of them.
    if (!image.isNull())
        m_data = std::make_shared<const Data>(image.cacheKey(), Data::Frames{{image, 0}});
}

CVPicture CVPicture::load(std::u16string_view file) {
    CVPicture picture;
    // What cannot be read becomes an empty picture without an error. Running out of memory throws.
    if (!file.empty())
        picture.m_data = readPictures().load(file);
    return picture;
}

CVPicture CVPicture::load(std::span<const std::byte> bytes) {
    // The bytes are copied because the picture may keep its file for longer than the caller keeps
    // them.
    QByteArray content(bytes.size(), Qt::Uninitialized);
    std::ranges::copy(std::as_bytes(bytes), std::as_writable_bytes(std::span(content.data(), bytes.size())).begin());
    CVPicture picture;
    picture.m_data = readPictures().load(content);
    return picture;
}

QImage CVPicture::qt() const {
    return m_data ? qt(m_data->size) : QImage();
}

QImage CVPicture::qt(QSize size) const {
    if (!m_data)
        return {};
    const QImage held = m_data->heldImage(size);
    // Either source may give more than was asked for, and a picture that is no photograph comes
    // whole. The last step brings it to exactly this size.
    const QImage image = held.isNull() ? m_data->frames(size).front().image : held;
    return image.size() == size ? image : image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// Keeps the points in the size that the paper needs, so that the file is not read again for it.
// The result is the number of bytes newly held, or 0 if nothing had to be done.
std::int64_t CVPicture::hold(QSizeF inches) const {
    if (!m_data || m_data->isPhotograph || !m_data->drawn.empty())
        return 0;
    const QSize shown = sizeOnPaper(inches);
    if (!m_data->heldImage(shown).isNull())
        return 0;
    // Has to come before the lock: qt asks heldImage, which takes the same mutex.
    const QImage image = qt(shown);
    std::lock_guard lock(m_data->mutex);
    m_data->held = image;
    return image.sizeInBytes();
}

QSize CVPicture::sizeOnPaper(QSizeF inches) const {
    constexpr double kPhotographDpi = 300; // and never less than that
    constexpr double kDrawingDpi = 600;    // whose lines are sharp
    // At least one pixel each way. With an area of zero inches the loop below would find no end.
    const QSizeF least = (inches * (isPhotograph() ? kPhotographDpi : kDrawingDpi)).expandedTo({1, 1});
    // Powers of two, so that one in many sizes is stored a few times at most.
    int divisor = 1;
    // A photograph of 2400 by 2400 on two inches needs 600: the divisor goes to 2 and 4, and 8
    // would give too little. A picture that is too small from the start keeps its size.
    while (size().width >= 2 * divisor * least.width() && size().height >= 2 * divisor * least.height())
        divisor *= 2;
    return QSize(size().width, size().height) / divisor;
}

std::int64_t CVPicture::key() const {
    return m_data ? m_data->key : 0;
}

bool CVPicture::hasTransparency() const {
    // Asks for an alpha channel, not for points that make use of it. A photograph is answered for
    // without reading its points.
    return m_data && !m_data->isPhotograph && qt().hasAlphaChannel();
}

bool CVPicture::isPhotograph() const {
    return m_data && m_data->isPhotograph;
}

std::string_view CVPicture::photograph() const {
    // The view points into the picture's own data and holds no longer than that does.
    return m_data && m_data->isPlain ? std::string_view(m_data->file.constData(), std::size_t(m_data->file.size()))
                                     : std::string_view();
}

bool CVPicture::isGrayPhotograph() const {
    return m_data && m_data->isPhotograph && m_data->isGray;
}

CVSize CVPicture::size() const {
    return m_data ? CVSize{m_data->size.width(), m_data->size.height()} : CVSize();
}

CVColor CVPicture::pixel(CVPoint at) const {
    // Fetches the whole picture for one point, so it is costly in a loop. Outside, and in an empty
    // picture, the answer is black.
    const QImage image = qt();
    if (!image.valid(at.x, at.y))
        return kBlack;
    const QRgb color = image.pixel(at.x, at.y);
    return cvRgb(qRed(color), qGreen(color), qBlue(color));
}

CVPicture CVPicture::withPixels(std::function<QRgb(QRgb)> change, std::int64_t key) const {
    if (!m_data)
        return {};
    std::shared_ptr<Data> changed;
    // Points at hand are changed at once. Otherwise the new data takes the file and the change
    // along, and frames applies it on reading. The caller's key must be the same for the same
    // change and differ for another.
    if (!m_data->drawn.empty()) {
        Data::Frames frames = m_data->drawn;
        changePoints(frames, change);
        changed = std::make_shared<Data>(key, std::move(frames));
    } else {
        // The marks of a photograph are not carried over: changed points may be see-through, are
        // read in full size, and are no longer what the file shows.
        changed = std::make_shared<Data>(key);
        changed->size = m_data->size;
        changed->count = m_data->count;
        changed->file = m_data->file;
        changed->isTurned = m_data->isTurned;
        // The earlier change comes first. A picture that has lost a colour and is then grayed goes
        // through both in one pass.
        changed->change =
            !m_data->change ? change : [first = m_data->change, change](QRgb point) { return change(first(point)); };
    }
    CVPicture picture;
    picture.m_data = changed;
    return picture;
}

CVPicture CVPicture::withTransparentColor(CVColor color) const {
    // qRgb sets full alpha, so a point must be opaque and match the colour exactly to vanish.
    const QRgb ground = qRgb(cvRed(color), cvGreen(color), cvBlue(color));
    return withPixels([ground](QRgb pixel) { return pixel == ground ? qRgba(0, 0, 0, 0) : pixel; },
                      keyOf(key(), "without", ground));
}

CVPicture CVPicture::scaled(CVSize size) const {
    // The key comes from the new image and not from this picture, unlike in withPixels: scaling
    // twice in the same way usually gives two keys.
    return CVPicture(qt().scaled(size.width, size.height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

CVPicture CVPicture::part(const CVRect& area) const {
    return CVPicture(qt().copy(area.left, area.top, area.width(), area.height()));
}

CVPicture CVPicture::repeated(CVSize copies) const {
    QImage tiles(size().width * copies.width, size().height * copies.height,
                 qt().hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    tiles.fill(Qt::transparent);
    // The brush lays the picture side by side from the upper left corner. The painter ends with
    // this statement, before the image is passed on.
    QPainter(&tiles).fillRect(tiles.rect(), QBrush(qt()));
    return CVPicture(tiles);
}

CVPicture CVPicture::grayed() const {
    return withPixels(
        [](QRgb pixel) {
            // Halfway between the gray and white: black becomes 127, white stays 255. The alpha is
            // kept.
            const int gray = (qGray(pixel) + 255) / 2;
            return qRgba(gray, gray, gray, qAlpha(pixel));
        },
        keyOf(key(), "grayed", 0));
}

int CVPicture::frameCount() const {
    return m_data ? int(m_data->count) : 0;
}

CVPicture CVPicture::frame(int index) const {
    const Frames frames = index >= 0 && index < frameCount() ? m_data->frames() : Frames();
    CVPicture picture;
    // A negative index becomes a huge number here and fails the test. The derived key is the same
    // each time the frame is taken.
    if (std::size_t(index) < frames.size())
        picture.m_data = std::make_shared<const Data>(keyOf(key(), "frame", index),
                                                      Data::Frames{{frames[std::size_t(index)].image, 0}});
    return picture;
}

int CVPicture::frameDelay(int index) const {
    const Frames frames = index >= 0 && index < frameCount() ? m_data->frames() : Frames();
    return std::size_t(index) < frames.size() ? frames[std::size_t(index)].delay : 0;
}

bool CVPicture::save(std::u16string_view file) const {
    QImage signedImage = qt();
    // The mark that wasSavedHere looks for. It goes into a copy; the picture itself is not
    // touched.
    signedImage.setText(kSignature, kMaker);
    // The ending of the name decides the format: "sales-1.png" gives "png". If it cannot be
    // written, content is empty and the file on disk stays as it was.
    const std::vector<std::byte> content =
        CVPicture(signedImage).inFormat(QFileInfo(toQt(file)).suffix().toLatin1().constData());
    return !content.empty() && cvReplaceFile(file, content);
}

bool cvSavePage(const CVPicture& page, std::u16string_view file) {
    QImage image = page.qt();
    // The text travels inside the image; save adds its own mark to it, and cvIsPageFile wants
    // both.
    image.setText(kContent, kPage);
    return CVPicture(image).save(file);
}

bool cvIsPageFile(std::u16string_view file) {
    return CVPicture::wasSavedHere(file) && QImageReader(toQt(file)).text(kContent) == kPage;
}

bool CVPicture::wasSavedHere(std::u16string_view file) {
    // A file that is missing or is no picture has no such text, so the answer is no.
    return QImageReader(toQt(file)).text(kSignature) == kMaker;
}

std::vector<std::byte> CVPicture::png() const {
    return inFormat("PNG");
}

std::vector<std::byte> CVPicture::inFormat(const char* format) const {
    QByteArray content;
    QBuffer buffer(&content);
    buffer.open(QIODevice::WriteOnly);
    // Of a film just the first frame is written. An empty picture, or a format that Qt cannot
    // write, gives no bytes.
    if (!m_data || !qt().save(&buffer, format))
        return {};
    const auto bytes = std::as_bytes(std::span(content.constData(), std::size_t(content.size())));
    return {bytes.begin(), bytes.end()};
}
