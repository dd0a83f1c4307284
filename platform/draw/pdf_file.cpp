#include "platform/draw/pdf_file.h"

#include "platform/application.h"
#include "platform/draw/painter_device.h"

#include <QPageSize>
#include <QPdfWriter>
#include <QSaveFile>

class CVPdfFile::Device final : public CVPainterDevice {
public:
    Device(std::u16string_view file, const CVPdfOptions& options)
        : CVPainterDevice({CVDeviceKind::pdf, options.dpi, options.dpi, options.page, options.page}),
          m_file(QStringView(file).toString()), m_writer(&m_file) {
        const QSizeF points(options.page.width * 72.0 / options.dpi, options.page.height * 72.0 / options.dpi);
        m_writer.setPageSize(QPageSize(points, QPageSize::Point, {}, QPageSize::ExactMatch));
        m_writer.setPageMargins({});
        m_writer.setResolution(options.dpi);
        m_writer.setTitle(QString::fromStdU16String(options.title));
        m_writer.setCreator(QString::fromStdU16String(options.creator));
        m_writer.setPdfVersion(options.isArchive ? QPagedPaintDevice::PdfVersion_A1b
                                                 : QPagedPaintDevice::PdfVersion_1_6);
    }

    ~Device() override { end(); }

    bool beginSheet() {
        if (m_sheets++ > 0)
            return m_writer.newPage();
        if (!m_file.open(QIODevice::WriteOnly))
            return false;
        begin(m_writer);
        return true;
    }

    bool finish() {
        if (m_sheets == 0)
            return false;
        end();
        return m_file.commit();
    }

private:
    QSaveFile m_file;
    QPdfWriter m_writer;
    int m_sheets = 0;
};

CVPdfFile::CVPdfFile(std::u16string_view file, const CVPdfOptions& options) {
    cvEnsureApplication();
    m_device = std::make_unique<Device>(file, options);
}

CVPdfFile::~CVPdfFile() = default;

const CVDeviceMetrics& CVPdfFile::metrics() const {
    return m_device->metrics();
}

CVDevice* CVPdfFile::beginSheet() {
    if (!m_device->beginSheet())
        return nullptr;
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
