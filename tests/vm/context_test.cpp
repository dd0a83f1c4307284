/*
 * Registers two functions under one name, spelled in different case, and checks that the arguments
 * choose between them and that a failed search says why.
 */
#include "vm/context.h"

#include <gtest/gtest.h>

TEST(VmFunctionTable, ChoosesByArguments) {
    using Status = VmResolvedFunction::Status;
    VmFunctionTable host;
    host.add(u"F_Tax", VmType::decimal, {VmType::number}, [](auto arguments) {
        return VmValue(VmType::decimal, *arguments[0].value.convertedTo(RFValueType::decimal));
    });
    host.add(u"f_tax", VmType::text, {VmType::text}, [](auto) { return VmValue(VmType::text); });

    VmType decimal[] = {VmType::decimal}, text[] = {VmType::text}, date[] = {VmType::date};
    // Neither function takes a decimal, yet one is found: the decimal goes to the one for numbers,
    // as the return type shows.
    VmResolvedFunction tax = host.VmResolveUserFunction(u"f_tax", decimal);
    ASSERT_EQ(tax.status, Status::found);
    EXPECT_EQ(tax.returnType, VmType::decimal);
    VmValue argument(VmType::number, RFValueView::ofNumber(2.5));
    EXPECT_EQ(tax.function->call({&argument, 1}).value.view().asText(), u"2.5");
    EXPECT_EQ(host.VmResolveUserFunction(u"f_tax", text).returnType, VmType::text);
    // The name is known here but no function takes a date; the line below asks for a name that
    // nobody added.
    EXPECT_EQ(host.VmResolveUserFunction(u"f_tax", date).status, Status::wrongArguments);
    EXPECT_EQ(host.VmResolveUserFunction(u"f_other", date).status, Status::unknownName);
}
