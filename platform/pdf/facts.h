// What a PDF document says about itself, and the marks of the archive standards.
#pragma once

#include "platform/pdf/objects.h"
#include "platform/pdf/pdf_file.h"

#include <QString>

namespace cvpdf {

class Facts {
public:
    explicit Facts(const CVPdfOptions& options);

    std::string information() const; // the document's dictionary
    // Entries of the catalog: the same facts once more, and the meaning of the colours.
    std::string writeArchiveMarks(Objects& objects) const;

private:
    std::string metadata() const;

    const CVPdfOptions& m_options;
    QString m_date;
};

} // namespace cvpdf
