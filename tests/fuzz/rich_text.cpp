#include "platform/desktop/application.h"
#include "platform/draw/recording.h"
#include "platform/richtext/layout.h"
#include "platform/richtext/qt_document.h"
#include "platform/richtext/rtf.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    const CVRichText text = cvReadRtfFile(bytes);
    cvReadRtfFile(bytes, CVRtfPart::header);
    if (text.html().find(u"<script") != std::u16string::npos)
        std::abort();
    // What we write is read as what it says.
    const CVRichText again = cvReadRtfFile(cvWriteRtf(text));
    if (cvReadRtfFile(cvWriteRtf(again)).plainText() != again.plainText())
        std::abort();

    CVRichLayout layout(
        text, {.width = int(size % 7) * 60, .showsSpaces = size % 2 == 0, .showsTabs = true, .showsReturns = true});
    layout.breakOverPages(30, 100);
    CVRecorder page({});
    layout.draw(page, {}, 0, 1000);
    layout.fieldPlaces();

    cvEnsureApplication(); // an empty text has needed none so far
    QTextDocument document;
    cvFillDocument(document, text, 96);
    cvTextOfDocument(document, 96);

    // As when somebody opens it to edit it.
    cvFillDocument(document, cvReadRtf(cvRtfOfFile(bytes), CVRtfPart::body, CVRtfUse::edit), 96);
    cvReadRtfFile(cvWriteRtf(cvTextOfDocument(document, 96)));
    return 0;
}
