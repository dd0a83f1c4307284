/*
 * Writes sheets through a QPdfWriter into a file or a buffer in memory; the constructor chosen
 * decides which. CVPdfFile forwards to its Device, which paints like any other painter device.
 * Each sheet runs from beginSheet to endSheet, finish follows the last one, and takeBytes comes
 * after that.
 */
#include "platform/draw/pdf_file.h"

#include "platform/application.h"
#include "platform/draw/painter_device.h"

#include <QBuffer>
#include <QPageSize>
#include <QPainter>
#include <QPdfWriter>
#include <QSaveFile>

class CVPdfFile::Device final : public CVPainterDevice {
public:
    Device(std::unique_ptr<QIODevice> output, const CVPdfOptions& options)
        : CVPainterDevice({CVDeviceKind::pdf, options.dpi, options.dpi, options.page, options.page}),
          m_output(std::move(output)), m_writer(m_output.get()), m_keepsPicturesExact(options.keepsPicturesExact) {
        // A point is 1/72 inch: 794 pixels at 96 dpi are 595.5 points.
        const QSizeF points(options.page.width * 72.0 / options.dpi, options.page.height * 72.0 / options.dpi);
        m_writer.setPageSize(QPageSize(points, QPageSize::Point, {}, QPageSize::ExactMatch));
        m_writer.setPageMargins({});
        m_writer.setResolution(options.dpi);
        m_writer.setTitle(QString::fromStdU16String(options.title));
        m_writer.setCreator(QString::fromStdU16String(options.creator));
        m_writer.setPdfVersion(options.isArchive ? QPagedPaintDevice::PdfVersion_A1b
                                                 : QPagedPaintDevice::PdfVersion_1_6);
    }
    // Painting has to end here, while the writer and its output still exist; the base destructor
    // runs after they are gone.
    ~Device() override { end(); }

    bool beginSheet() {
        // The writer starts out with a first page, so only later sheets ask for a new one.
        if (m_sheets++ > 0)
            return m_writer.newPage();
        if (!m_output->open(QIODevice::WriteOnly))
            return false;
        begin(m_writer);
        // Set after begin, because QPainter resets its hints when it starts.
        painter().setRenderHint(QPainter::LosslessImageRendering, m_keepsPicturesExact);
        return true;
    }

    bool finish() {
        if (m_sheets == 0)
            return false;
        // Ending the painting completes the PDF, so it must precede the commit, which gives a
        // QSaveFile its final name. A buffer needs no commit.
        end();
        auto* file = qobject_cast<QSaveFile*>(m_output.get());
        return !file || file->commit();
    }

    std::vector<std::byte> takeBytes() {
        auto* buffer = qobject_cast<QBuffer*>(m_output.get());
        if (!buffer)
            return {};
        const QByteArray& content = buffer->data();
        const auto bytes = std::as_bytes(std::span(content.constData(), std::size_t(content.size())));
        return {bytes.begin(), bytes.end()};
    }

private:
    // Must stay declared before m_writer, which writes into it and so has to be destroyed first.
    std::unique_ptr<QIODevice> m_output;
    QPdfWriter m_writer;
    bool m_keepsPicturesExact;
    int m_sheets = 0;
};

CVPdfFile::CVPdfFile(std::u16string_view file, const CVPdfOptions& options) {
    cvEnsureApplication();
    m_device = std::make_unique<Device>(std::make_unique<QSaveFile>(QStringView(file).toString()), options);
}

CVPdfFile::CVPdfFile(const CVPdfOptions& options) {
    cvEnsureApplication();
    m_device = std::make_unique<Device>(std::make_unique<QBuffer>(), options);
}

CVPdfFile::~CVPdfFile() = default;

const CVDeviceMetrics& CVPdfFile::metrics() const {
    return m_device->metrics();
}

CVDevice* CVPdfFile::beginSheet() {
    if (!m_device->beginSheet())
        return nullptr;
    // Paired with the restore in endSheet, so that one sheet's clip and transformation do not
    // carry over to the next.
    m_device->save();
    return m_device.get();
}

bool CVPdfFile::endSheet() {
    m_device->restore();
    return true;
}

bool CVPdfFile::finish() {
    return m_device->finish();
}
std::vector<std::byte> CVPdfFile::takeBytes() {
    return m_device->takeBytes();
}
