/*
 * Hands documents to the VERAZ module, whose entry points are looked up by name at each call.
 * Begin turns the request into properties and opens the document, SavePageEx adds the recorded
 * pages one at a time, and Finish completes it; paper and facts travel as named properties too.
 * m_id, which the module fills in, ties all these calls to one document. Where an entry point is
 * missing, the call reports failure or does nothing.
 */
#include "rf/output/pdf/pdf_module.h"

#include "platform/desktop/application.h"
#include "runtime/text/text.h"

#include <array>

namespace {
// The entry points of the module.
using CreateInstance = void(int* id);
using Release = void(int id);
using SetPDFProperty = int(int id, const char16_t* name, const char16_t* value);
using SetParamEx = int(int* id, const char16_t* pagePicture, const char16_t* file, int width, int height,
                       int includesFonts, int orientation);
using SavePage = int(int id, CVRecording* page, void* referenceDevice);
using FinishDocument = int(int id);
using GetData = const std::byte*(int* length, int id, const char16_t* name);
using GetErrorText = void(int id, char16_t* buffer, int capacity);

// The request counts the other way round (1 landscape, 2 portrait), so its orientation must not be
// passed on as it is.
constexpr int kPortrait = 1, kLandscape = 2;
} // namespace

std::u16string_view rfPdfStandardName(int level) {
    // The views point at literals, so they stay valid after this array is gone. Level 2 gives
    // names[1], "PDFA-1b"; 0 and 8 give an empty view.
    constexpr std::u16string_view names[] = {u"PDFA-1a", u"PDFA-1b", u"PDFA-3a", u"PDFA-3b",
                                             u"PDFA-3u", u"PDFA-4e", u"PDFA-4f"};
    return level >= 1 && level <= int(std::size(names)) ? names[level - 1] : std::u16string_view();
}

CHalcyraPDFDllManageEx::CHalcyraPDFDllManageEx() : m_module("VERAZ") {
    cvEnsureApplication(); // or the module makes one, and other threads take it for complete before it is
    if (auto* create = m_module.entry<CreateInstance>("CreateInstance"))
        create(&m_id);
}

CHalcyraPDFDllManageEx::~CHalcyraPDFDllManageEx() {
    auto* release = m_module.entry<Release>("Release");
    if (release && m_id > 0)
        release(m_id);
}

bool CHalcyraPDFDllManageEx::SetProperty(std::u16string_view name, std::u16string_view value) {
    auto* set = m_module.entry<SetPDFProperty>("SetPDFProperty");
    // The copies end in a null character, which a view does not promise and the module's plain
    // pointers need.
    return set && m_id >= 0 && set(m_id, std::u16string(name).c_str(), std::u16string(value).c_str()) == 1;
}

bool CHalcyraPDFDllManageEx::Begin(const RFNativePdfRequest& request, std::u16string_view file, CVSize page,
                                   bool includesFonts) {
    // All demands are made before the document is begun, so a refused one returns while there is
    // no page yet.
    const std::u16string_view standard = rfPdfStandardName(request.standard);
    if (!standard.empty() && !SetProperty(u"PDFStandard", standard))
        return false;
    if (request.keepsInMemory && !SetProperty(u"getpdfbuffer", {}))
        return false;
    // Tests whether a password was given, not whether it has letters: an empty one is sent as
    // well.
    if (request.masterPassword && !SetProperty(u"masterpassword", *request.masterPassword))
        return false;
    if (request.permissions != 0 && !SetProperty(u"permissions", ShrIntegerText(request.permissions)))
        return false;
    if (request.userPassword && !SetProperty(u"userpassword", *request.userPassword))
        return false;

    auto* begin = m_module.entry<SetParamEx>("EmfFile_SetParamEx");
    // A square page counts as portrait.
    const int orientation = page.width > page.height ? kLandscape : kPortrait;
    return begin &&
           begin(&m_id, u"", std::u16string(file).c_str(), page.width, page.height, includesFonts, orientation) == 1;
}

void CHalcyraPDFDllManageEx::setPaper(CVSize hundredthsOfPoint) {
    SetProperty(u"paperwidth", ShrIntegerText(hundredthsOfPoint.width));
    SetProperty(u"paperheight", ShrIntegerText(hundredthsOfPoint.height));
}

void CHalcyraPDFDllManageEx::setDocInfo(const RFNativePdfRequest& request, std::u16string_view title,
                                        std::u16string_view creator, std::u16string_view language) {
    constexpr std::u16string_view formats[] = {u"bmp", u"jpg", u"png"};
    // 2 gives "png"; 0, negative codes and those from 3 on give "bmp".
    const bool isKnown = request.imageFormat > 0 && request.imageFormat < int(std::size(formats));
    SetProperty(u"imageformat", formats[isKnown ? request.imageFormat : 0]);
    // Unlike in Begin, a refused fact does not stop the document.
    SetProperty(u"Title", title);
    SetProperty(u"Author", request.author);
    SetProperty(u"Subject", request.subject);
    SetProperty(u"keywords", request.keywords);
    SetProperty(u"Creator", creator);
    SetProperty(u"Language", language);
    SetProperty(u"PrintOf", request.printOf);
}

bool CHalcyraPDFDllManageEx::SavePageEx(CVRecording page) {
    auto* save = m_module.entry<SavePage>("EmfFile_SavePageEx");
    return save && m_id >= 0 && save(m_id, &page, nullptr) == 1;
}

bool CHalcyraPDFDllManageEx::Finish() {
    auto* finish = m_module.entry<FinishDocument>("Finish");
    return finish && finish(m_id) == 1;
}

std::vector<std::byte> CHalcyraPDFDllManageEx::takeBuffer() {
    auto* get = m_module.entry<GetData>("GetData");
    int length = 0;
    const std::byte* bytes = get ? get(&length, m_id, u"getpdfbuffer") : nullptr;
    // Copies the bytes, so the result does not depend on the module's memory.
    return bytes && length > 0 ? std::vector(bytes, bytes + length) : std::vector<std::byte>();
}

std::u16string CHalcyraPDFDllManageEx::GetError() const {
    // Starts as zeros, so the result is empty when the module writes nothing.
    std::array<char16_t, 400> text{};
    if (auto* get = m_module.entry<GetErrorText>("GetError"); get && m_id > 0)
        get(m_id, text.data(), int(text.size()));
    return text.data();
}
