// The options of an XML export and of a PDF, as the lists hand them out. They read and write the settings themselves.
#include "rf/api/design/template_objects.h"
#include "runtime/text/text.h"

#include <map>

namespace {

// Shared access of both option objects to the settings of their list. The list owns the object
// through its options member, so the plain reference to the list holds as long as the object
// lives.
class Options {
protected:
    explicit Options(CRF_DataTemplateList& list) : m_list(list) {}

    // The settings are asked for on every call and not kept, because the list changes to its own
    // ones when its report ends.
    RFXMLExport& xml() { return *m_list.settings().xmlExport; }
    RFPDFExport& pdf() { return *m_list.settings().pdfExport; }

    // The text stays valid until the same option is read again with another value.
    IRF_String* give(const void* option, std::u16string_view text) {
        // The key is the address of the option, so that reading one option does not release the
        // text given for another. An equal text keeps the same object, and an empty one gives
        // null.
        m_given[option].assign(text);
        return m_given[option].get();
    }
    static std::optional<std::u16string> taken(IRF_String* text) {
        const RFStringObject* string = RFStringObject::of(text);
        // No string object means no value, which clears an option. An object with an empty text is
        // a value and sets the option to that empty text.
        return string ? std::optional(string->text) : std::nullopt;
    }

    // A switch has a default, and may have an expression.
    static int32_t defaultOf(const RFProperty& option, int32_t otherwise) {
        // "Yes" and "true" give 1, "2\tx" gives 2, and "no" gives 0 because it does not start with
        // a number. Only an option that is not set at all takes the value of otherwise.
        const std::u16string word = ShrLower(rfSplitProperty(option).first);
        return !option                             ? otherwise
               : word == u"yes" || word == u"true" ? 1
                                                   : int32_t(std::strtol(ShrToUtf8(word).c_str(), nullptr, 10));
    }
    // Default and expression share one property, so both must be written together and each setter
    // passes on the part it leaves as it is. Setting 0 on "1\tx" stores "0\tx". The result is 0
    // even if the expression does not compile and the option keeps its old value.
    int32_t setSwitch(RFProperty& option, int32_t value, std::u16string_view expression) {
        m_list.writeProperty(option, ShrIntegerText(value), expression, RFExprKind::longInteger);
        return 0;
    }

private:
    CRF_DataTemplateList& m_list;
    std::map<const void*, RFHeldString> m_given;
};

// The option argument is an expression such as pdf().paperSize, evaluated on each call, so it
// reaches the current settings. The value is cast to the option's own type, which lets one macro
// serve numbers and enumerations.
#define RF_NUMBER_SLOTS(Name, option)                                                                                  \
    int32_t Get##Name() {                                                                                              \
        return int32_t(option);                                                                                        \
    }                                                                                                                  \
    int32_t Set##Name(int32_t value) {                                                                                 \
        return option = std::remove_reference_t<decltype(option)>(value), 0;                                           \
    }
// An option without a value and one with an empty text both read as null, because give hands out
// no object for an empty text.
#define RF_TEXT_SLOTS(Name, option)                                                                                    \
    IRF_String* Get##Name() {                                                                                          \
        return give(&option, option.value_or(u""));                                                                    \
    }                                                                                                                  \
    int32_t Set##Name(IRF_String* text) {                                                                              \
        return option = taken(text), 0;                                                                                \
    }
// Setting an expression also writes down the default. With otherwise as 1, an unset option given
// the expression "x" becomes "1\tx", and removing the expression later leaves "1", not an unset
// option.
#define RF_SWITCH_SLOTS(Name, option, otherwise)                                                                       \
    int32_t Get##Name() {                                                                                              \
        return defaultOf(option, otherwise);                                                                           \
    }                                                                                                                  \
    IRF_String* Get##Name##Expression() {                                                                              \
        return give(&option, rfSplitProperty(option).second);                                                          \
    }                                                                                                                  \
    int32_t Set##Name(int32_t value) {                                                                                 \
        return setSwitch(option, value, rfSplitProperty(option).second);                                               \
    }                                                                                                                  \
    int32_t Set##Name##Expression(IRF_String* text) {                                                                  \
        return setSwitch(option, Get##Name(), taken(text).value_or(u""));                                              \
    }

class XmlOptions : Options {
public:
    explicit XmlOptions(CRF_DataTemplateList& list);
    static XmlOptions* of(const void* self) { return decltype(facet)::find(self); }

    // The last argument is what an unset option reads as, so head groups count as on and
    // whitespace as off.
    RF_SWITCH_SLOTS(HeadGroups, xml().headGroups, 1)
    RF_SWITCH_SLOTS(IncludeWhitespace, xml().includesWhitespace, 0)
    RF_NUMBER_SLOTS(MetadataType, xml().metadata)
    RF_NUMBER_SLOTS(SaveMetadata, xml().savesMetadataApart)

    RFFacet<IRF_ExportDataXMLTemplateListProp, XmlOptions> facet;
};

class CRF_ExportDataPDF : Options {
public:
    explicit CRF_ExportDataPDF(CRF_DataTemplateList& list);
    static CRF_ExportDataPDF* of(const void* self) { return decltype(facet)::find(self); }

    int32_t GetMethod() { return int32_t(pdf().method); }
    // Method 1 is stored as 0 and reads back as 0; other values are kept as given.
    int32_t SetMethod(int32_t method) { return pdf().method = RFPdfMethod(method == 1 ? 0 : method), 0; }
    RF_SWITCH_SLOTS(CustomPostScript, pdf().customPostScript, 0)
    RF_SWITCH_SLOTS(XslfopPrint, pdf().printsXslFo, 0)
    RF_NUMBER_SLOTS(CustomSize, pdf().paperSize)
    RF_NUMBER_SLOTS(CustomOrientation, pdf().orientation)
    RF_NUMBER_SLOTS(PdfStandard, pdf().standard)
    RF_NUMBER_SLOTS(UsePrintSpec, pdf().usesPrintSettings)
    RF_NUMBER_SLOTS(ImageFormat, pdf().imageFormat)
    RF_TEXT_SLOTS(Restrictions, pdf().restrictions)
    RF_TEXT_SLOTS(Subject, pdf().subject)
    RF_TEXT_SLOTS(Keywords, pdf().keywords)
    RF_TEXT_SLOTS(Author, pdf().author)
    IRF_String* GetMasterPassword() { return nullptr; }
    // Passwords can be set but not read back, so both getters give null whatever is stored.
    IRF_String* GetUserPassword() { return nullptr; }
    int32_t SetMasterPassword(IRF_String* text) { return setPassword(pdf().masterPassword, text); }
    int32_t SetUserPassword(IRF_String* text) { return setPassword(pdf().userPassword, text); }

    RFFacet<IRF_ExportDataPDFProperties, CRF_ExportDataPDF> facet;

private:
    // A password that cannot be used is noted as refused, so that no file is written without protection.
    static int32_t setPassword(RFPDFExport::Password& password, IRF_String* given) {
        const std::optional<std::u16string> text = taken(given);
        // There are three outcomes. Null removes the password and is not refused, a usable text is
        // stored, and anything else stores no password but sets the mark. The mark is what tells a
        // refused password from one that was never given.
        const bool isRefused = given && (!text || !rfPdfIsValidPassword(*text));
        password = {isRefused ? std::nullopt : text, isRefused};
        return 0;
    }
};

constexpr IRF_ExportDataXMLTemplateListPropSlots kXmlSlots = {
#define RF_BODIES XmlOptions
#define RF_SLOTS "include/rowframe/slots/IRF_ExportDataXMLTemplateListProp.inc"
#include "rf/api/slots/table.inc"
};
constexpr IRF_ExportDataPDFPropertiesSlots kPdfSlots = {
#define RF_BODIES CRF_ExportDataPDF
#define RF_SLOTS "include/rowframe/slots/IRF_ExportDataPDFProperties.inc"
#include "rf/api/slots/table.inc"
};

// The constructors stand here because they need the slot tables, and the tables need the complete
// classes.
XmlOptions::XmlOptions(CRF_DataTemplateList& list) : Options(list), facet(this, &kXmlSlots) {}
CRF_ExportDataPDF::CRF_ExportDataPDF(CRF_DataTemplateList& list) : Options(list), facet(this, &kPdfSlots) {}

template <typename Object>
std::shared_ptr<void> interfaceOfNew(CRF_DataTemplateList& list) {
    const auto object = std::make_shared<Object>(list);
    // The pointer shares ownership of the whole object but points to its facet. So get gives the
    // handle that hosts expect, while the last owner still destroys the object.
    return {object, &object->facet};
}

} // namespace

std::shared_ptr<void> rfNewListOptions(CRF_DataTemplateList& list) {
    // GetProperties asks only for XML and PDF export lists, so whatever is not PDF is XML here.
    return list.kind == RF_LIST_PDF ? interfaceOfNew<CRF_ExportDataPDF>(list) : interfaceOfNew<XmlOptions>(list);
}
