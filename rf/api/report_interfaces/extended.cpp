// IRowframeEx: the many forms in which hosts ask for JSON, and the texts that they get.
#include "include/rowframe/files.h"
#include "rf/api/report_interfaces/report_interface.h"
#include "rf/engine/report/data_work.h"
#include "rf/json/export.h"
#include "rf/json/format.h"
#include "rf/json/import.h"
#include "rf/output/saveas/shown_data.h"
#include "runtime/reason.h"

namespace {

using Text = const char16_t*;
using enum RFJsonImportRequest::Way;

// Hosts set only the low byte of a flag.
bool isSet(int flag) {
    // The higher bytes may hold anything, so 256 counts as not set and 257 as set.
    return uint8_t(flag) != 0;
}

constexpr std::u16string_view kWrongStyle = u"Crosstabs, composites, embedded objects and letters have no JSON.";

// The numbered methods are the same few requests with fewer and fewer arguments. They build a
// request and end in import, exportRange, exportBuffers or directly in exported, so a change of
// behaviour belongs there and not in the single forms.
class CRowframeExImp : public RFReportInterface<IRowframeEx, CRowframeExImp> {
public:
    using RFReportInterface::RFReportInterface;

    // t: text, e: errors, b: buffer, r and c: first and last row and column, to: first target column, h: with header
    // clang-format off
    int ImportJson1(Text t, Text* e, int b, int r1, int r2, int c1, int c2, int to) {
        // The order in the braces is way, text, buffer, rows and then columns with the target.
        // Parts that a shorter form leaves out keep the defaults of the request.
        return import({byPosition, t, b, {r1, r2}, {c1, c2, to}}, e);
    }
    int ImportJson2(Text t, Text* e, int b, int r1, int r2, int c1, int c2) {
        return ImportJson1(t, e, b, r1, r2, c1, c2, RF_JSON_ALL);
    }
    int ImportJson3(Text t, Text* e, int b, int r1, int r2, int c1) {
        return ImportJson2(t, e, b, r1, r2, c1, RF_JSON_ALL);
    }
    int ImportJson4(Text t, Text* e, int b, int r1, int r2) { return import({byPosition, t, b, {r1, r2}}, e); }
    int ImportJson5(Text t, Text* e, int b, int r1)         { return import({byPosition, t, b, {r1}}, e); }
    int ImportJson6(Text t, Text* e, int b)                 { return import({byPosition, t, b}, e); }
    int ImportJson7(Text t, int b, int r1, int r2, int c1, int c2, int to) {
        return ImportJson1(t, nullptr, b, r1, r2, c1, c2, to);
    }
    int ImportJson8(Text t, int b, int r1, int r2, int c1, int c2) { return ImportJson2(t, nullptr, b, r1, r2, c1, c2); }
    int ImportJson9(Text t, int b, int r1, int r2, int c1)         { return ImportJson3(t, nullptr, b, r1, r2, c1); }
    int ImportJson10(Text t, int b, int r1, int r2)                { return ImportJson4(t, nullptr, b, r1, r2); }
    int ImportJson11(Text t, int b, int r1)                        { return ImportJson5(t, nullptr, b, r1); }
    int ImportJson12(Text t, int b)                                { return ImportJson6(t, nullptr, b); }
    int ImportJson13(Text t, Text* e)                              { return import({byPosition, t}, e); }
    int ImportJson14(Text t)                                       { return import({byPosition, t}); }

    // The checked forms differ from those above in matching by name instead of by position, and
    // they take no columns.
    int ImportJsonChecked1(Text t, Text* e, int b, int r1, int r2) { return import({byName, t, b, {r1, r2}}, e); }
    int ImportJsonChecked2(Text t, Text* e, int b, int r1)         { return import({byName, t, b, {r1}}, e); }
    int ImportJsonChecked3(Text t, Text* e, int b)                 { return import({byName, t, b}, e); }
    int ImportJsonChecked4(Text t, int b, int r1, int r2)          { return import({byName, t, b, {r1, r2}}); }
    int ImportJsonChecked5(Text t, int b, int r1)                  { return import({byName, t, b, {r1}}); }
    int ImportJsonChecked6(Text t, int b)                          { return import({byName, t, b}); }
    int ImportJsonChecked7(Text t, Text* e)                        { return import({byName, t}, e); }
    int ImportJsonChecked8(Text t)                                 { return import({byName, t}); }

    // The empty braces leave rows and columns at their defaults, so that the target row lands in
    // the last member.
    int ImportJsonRows1(Text t, int row, Text* e, int b) { return import({oneRow, t, b, {}, {}, row}, e); }
    int ImportJsonRows2(Text t, int row, int b)          { return ImportJsonRows1(t, row, nullptr, b); }
    int ImportJsonRows3(Text t, int row, Text* e)        { return ImportJsonRows1(t, row, e, RF_PRIMARY); }
    int ImportJsonRows4(Text t, int row)                 { return ImportJsonRows1(t, row, nullptr, RF_PRIMARY); }

    Text ExportJson1(int b, int r1, int r2, int c1, int c2, int h) { return exportRange({b, r1, r2, c1, c2}, h); }
    Text ExportJson2(int b, int r1, int r2, int c1, int c2)        { return exportRange({b, r1, r2, c1, c2}); }
    Text ExportJson3(int b, int r1, int r2, int c1, int h)         { return exportRange({b, r1, r2, c1}, h); }
    Text ExportJson4(int b, int r1, int r2, int c1)                { return exportRange({b, r1, r2, c1}); }
    Text ExportJson5(int b, int r1, int r2, int h)                 { return exportRange({b, r1, r2}, h); }
    Text ExportJson6(int b, int r1, int r2)                        { return exportRange({b, r1, r2}); }
    Text ExportJson7(int b, int r1, int h)                         { return exportRange({b, r1}, h); }
    Text ExportJson8(int b, int r1)                                { return exportRange({b, r1}); }
    Text ExportJson9(int b, int h)                                 { return exportRange({b}, h); }
    Text ExportJson10(int b)                                       { return exportRange({b}); }
    // clang-format on
    Text ExportJson11(int b, int changed, int h) {
        // The low byte of the flag decides here too, so it must go through isSet and not be
        // converted directly.
        return exportRange({.buffer = b, .onlyChanged = isSet(changed)}, h);
    }
    Text ExportJson12(int primary, int filtered, int deleted, int children, int h) {
        return exportBuffers({isSet(primary), isSet(filtered), isSet(deleted), isSet(children)}, h);
    }
    Text ExportJson13(int primary, int filtered, int deleted, int children) {
        return ExportJson12(primary, filtered, deleted, children, 0);
    }
    Text ExportJson14(int changed, int h) { return exportBuffers({.onlyChanged = isSet(changed)}, h); }
    Text ExportJson15(int h) { return exportRange({}, h); }
    Text ExportJson16() { return exportRange({}); }

    // This form has no header, so the text goes to the plain place and replaces the last plain
    // export.
    Text ExportJsonText1(int row, int buffer) {
        return exported(
            0, [&](auto& out, RFInstance& instance, RFJsonForm) { rfJsonRowExportRow(out, instance, row, buffer); });
    }
    Text ExportJsonText2(int row) { return ExportJsonText1(row, RF_PRIMARY); }

    // Ignores both arguments and answers 0.
    int SetMemoryContext(void*, void*) { return 0; }
    int RenderRequest(RFInstance* instance, int type, Text file, int encoding, int32_t* result);

private:
    // An event may delete this object or call it again. So returned texts are stored here only when the work is
    // finished.
    struct Texts {
        // The host gets pointers into these texts. Each kind has its own place, so an export
        // without header leaves the last text with header as it was, while a second one of the
        // same kind replaces it.
        CJsonSaxGenerator plain, withHeader;
        std::u16string errors;
    };

    int import(const RFJsonImportRequest& request, Text* errors = nullptr);

    // Does what all exports share: it checks the report, lets the given function write into a
    // local generator and moves the outcome into its place. The pointer it returns lasts until the
    // next export of the same kind or until this object is deleted.
    template <typename Write>
    Text exported(int hasHeader, Write write) {
        // Taken into a local variable, because this object may be gone once the writing has
        // started events.
        RFInstance* const instance = this->instance();
        if (!instance)
            return rfNoteNoReport(), nullptr;
        if (!rfJsonServes(*instance))
            return rfRefuse(nullptr, kWrongStyle);
        // A weak pointer does not keep the texts alive, so after the work it shows whether this
        // object still exists.
        const std::weak_ptr<Texts> owner = m_texts;
        // A pointer to a member holds no address in this object, so it can be applied again to the
        // locked texts. The old text of this kind is dropped before the work, so it is gone even
        // when the export fails.
        const auto place = isSet(hasHeader) ? &Texts::withHeader : &Texts::plain;
        (*m_texts.*place).Reset();
        // Writing goes to a local generator, so an export that an event starts meanwhile cannot
        // mix its text into this one.
        CJsonSaxGenerator out;
        const RFDataWork work(*instance, RFDataWork::Kind::leavesSource);
        write(out, *instance, isSet(hasHeader) ? RFJsonForm::withHeader : RFJsonForm::plain);
        work.finish(); // after an exception the host gets no text
        const std::shared_ptr<Texts> texts = owner.lock();
        // If this object was deleted during the work, there is no place left for the text and the
        // host gets null.
        return texts ? (*texts.*place = std::move(out)).GetText() : nullptr;
    }
    Text exportRange(const RFJsonExportRange& range, int hasHeader = 0) {
        return exported(hasHeader, [&](auto& out, RFInstance& instance, RFJsonForm form) {
            rfJsonRowExportRange(out, instance, range, form);
        });
    }
    Text exportBuffers(const RFJsonExportBuffers& buffers, int hasHeader) {
        return exported(hasHeader, [&](auto& out, RFInstance& instance, RFJsonForm form) {
            rfJsonRowExportRangeWithChildren(out, instance, buffers, form);
        });
    }

    const std::shared_ptr<Texts> m_texts = std::make_shared<Texts>();
};

// Chooses the words for the noted reason. Results with a fixed sentence ignore the list, and the
// others give the errors themselves.
static std::u16string inWords(int result, const RFJsonErrorList& errors) {
    std::u16string text = errors.text();
    // If the text has no line break, find gives the largest number, adding 1 wraps it to 0, and
    // nothing is removed.
    text.erase(0, text.find(u'\n') + 1); // removes the first line, which has the number of errors
    switch (result) {
    case RF_JSON_BEYOND_ROWS:
        return u"The document has fewer rows.";
    case RF_JSON_BAD_RANGE:
        return u"There are no such rows or columns.";
    case RF_JSON_INVALID:
        return text.empty() ? u"The module cvjson.so is missing." : text;
    case RF_JSON_UNKNOWN_DOCUMENT:
        return u"The document holds no rows.";
    case RF_JSON_WRONG_STYLE:
        return std::u16string(kWrongStyle);
    default:
        return text;
    }
}

// All import forms end here. The list of errors is local while the import runs, for the same
// reason as the generator in exported.
int CRowframeExImp::import(const RFJsonImportRequest& request, Text* errors) {
    const std::weak_ptr<Texts> owner = m_texts;
    RFJsonErrorList list;
    const int result = rfWithReport<int>(instance(), RF_JSON_NO_REPORT, [&](RFRowframe& report) -> int {
        try {
            const int imported = rfJsonImport(report, request, list);
            // Negative results are error codes, and only these are noted with a reason.
            if (imported < 0)
                ShrNoteReason(inWords(imported, list));
            return imported;
        } catch (const RFInvalidObjectException&) {
            // A report that became invalid during the import is answered as if there had been
            // none.
            return RF_JSON_NO_REPORT;
        }
    });
    // Returns before the errors are touched, so the host's pointer and the stored text stay as
    // they were.
    if (result == RF_JSON_BAD_RANGE)
        return result;
    // If this object was deleted meanwhile, the errors are not stored and the host gets a null
    // pointer for them.
    const std::shared_ptr<Texts> texts = owner.lock();
    if (texts)
        texts->errors = list.text();
    // The host's pointer leads into the stored text, so it lasts only until the next import
    // replaces that text.
    rfPut(errors, texts && !texts->errors.empty() ? texts->errors.c_str() : nullptr);
    return result;
}

int CRowframeExImp::RenderRequest(RFInstance* instance, int type, Text file, int encoding, int32_t* result) {
    const std::u16string_view name = rfHostText(file);
    RFSaveAsRequest request = {.type = type, .encoding = encoding};
    // The comparison includes equality to leave room for the closing zero: an array of 8
    // characters takes names of up to 7.
    if (name.size() >= std::size(RFSaveAsRequest{}.file)) // a truncated name would be another file
        return rfSlotAnswers(instance, result, [](RFRowframe&) { return RF_FAILED; });
    for (size_t i = 0; i < name.size(); ++i)
        request.file[i] = name[i];
    // A rich text report is saved by its own control. The message carries the address of the local
    // request, so it must be handled before this method returns.
    if (rfLiveReport(instance) && instance->presentation == RFPresentation::richText) {
        if (const RFWindow window = rfControlOf(*instance))
            rfPut(result, rfSendMessage(window, RFM_SAVEAS, 0, std::bit_cast<int64_t>(&request)));
        return 1;
    }
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        // The test for a positive number comes first, because a negative encoding has its high
        // bits set and could seem to contain the flag.
        return rfSaveShownAs(report, RFSaveAsInfo::of(name, type, encoding),
                             encoding > 0 && (encoding & RF_RESOLVE_ONLY));
    });
}

constexpr IRowframeExSlots kSlots = {
#define RF_BODIES CRowframeExImp
#define RF_SLOTS "include/rowframe/slots/IRowframeEx.inc"
#include "rf/api/slots/table.inc"
};

} // namespace

// As with the base interface, the caller gets the facet inside a newly made object. The texts that
// it returns live as long as that object.
IRowframeEx* rfMakeExtendedInterface(RFInstance* instance) {
    return &(new CRowframeExImp(instance, &kSlots))->facet;
}
