#include "rf/crosstab/crosstab_requests.h"

#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/report/rowframe.h"

using rfattribute::ownerAs;

namespace {

RFCrosstabRF* crosstabOf(const void* report) {
    return RFCrosstabRF::of(ownerAs<RFRowframe>(report)->instance);
}

RFCrosstabGob& objectOf(const void* report) {
    return *rfFindCrosstabObject(ownerAs<RFRowframe>(report)->instance);
}

bool redefine(RFCompileContext& context, void* report, const RFCrosstabTexts& lists) {
    RFFlags<RFModifyEffect>& effects = static_cast<RFModifyContext&>(context).effects;
    effects.set(RFModifyEffect::relayout);
    effects.set(RFModifyEffect::scroll);
    static_cast<RFModifyContext&>(context).changedObjects.clear(); // these objects will be destroyed
    return crosstabOf(report)->redefine(lists);
}

template <auto List>
constexpr RFAttributeCodec kList = {[](RFCompileContext& context, const RFAttribute&, void* report) {
                                        const std::optional<std::u16string> text = context.readText();
                                        RFCrosstabTexts lists = objectOf(report).lists;
                                        lists.*List = text.value_or(u"");
                                        return text && redefine(context, report, lists);
                                    },
                                    [](RFDescribeContext& context, const RFAttribute&, const void* report) {
                                        RFPropertyExpr list(RFExprKind::list);
                                        list.source = objectOf(report).lists.*List;
                                        context.answerProperty(list.source.empty() ? nullptr : &list);
                                    },
                                    nullptr};

constexpr RFAttributeCodec kSourceNames = {[](RFCompileContext& context, const RFAttribute&, void* report) {
                                               const std::optional<std::u16string> names = context.readText();
                                               if (names)
                                                   crosstabOf(report)->setSourceNames(*names);
                                               return names.has_value();
                                           },
                                           [](RFDescribeContext& context, const RFAttribute&, const void* report) {
                                               context.answerText(objectOf(report).sourceNames);
                                           },
                                           nullptr};

// A dynamic crosstab cannot become static again.
template <bool MeansDynamic>
constexpr RFAttributeCodec kBecomesDynamic = {
    [](RFCompileContext& context, const RFAttribute&, void* report) {
        return context.readBoolean() == MeansDynamic && !ownerAs<RFRowframe>(report)->settings.hasDynamicCrosstab &&
               redefine(context, report, RFCrosstabTexts(objectOf(report).lists));
    },
    nullptr, nullptr};

constexpr RFAttributeCodec kStaticMode = {[](RFCompileContext& context, const RFAttribute&, void* report) {
                                              const std::optional<bool> isOn = context.readBoolean();
                                              if (isOn)
                                                  crosstabOf(report)->setStaticMode(*isOn);
                                              static_cast<RFModifyContext&>(context).effects.set(RFModifyEffect::stop,
                                                                                                 isOn.has_value());
                                              return isOn.has_value();
                                          },
                                          [](RFDescribeContext& context, const RFAttribute&, const void* report) {
                                              context.answerYesNo(crosstabOf(report)->isInStaticMode());
                                          },
                                          nullptr};

constexpr RFAttribute request(std::u16string_view name, const RFAttributeCodec& codec) {
    return custom(name, codec).notInStatement().unwritten();
}

constexpr RFAttribute kRequests[] = {
    request(u"crosstab.columns", kList<&RFCrosstabTexts::columns>),
    request(u"crosstab.rows", kList<&RFCrosstabTexts::rows>),
    request(u"crosstab.values", kList<&RFCrosstabTexts::values>),
    request(u"crosstab.sourcenames", kSourceNames),
    request(u"crosstab.dynamic", kBecomesDynamic<true>).notDescribable(),
    request(u"crosstab.ignorenew", kBecomesDynamic<false>).notDescribable(),
    request(u"crosstab.staticmode", kStaticMode),
};

} // namespace

std::span<const RFAttribute> rfCrosstabRequests() {
    return kRequests;
}
