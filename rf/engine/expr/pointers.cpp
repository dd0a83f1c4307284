/*
 * Turns the name of a mouse pointer into its number by a search through a small table, ignoring
 * case. No name at all gives the standard pointer, and an unknown one counts as a file.
 */
#include "rf/engine/expr/pointers.h"

#include "runtime/text/text.h"

RFPointer rfPointerNamed(std::u16string_view name) {
    // Several names may share a pointer: BEAM! and IBEAM! both give beam, and ICON! gives arrow.
    static constexpr std::pair<std::u16string_view, RFPointer> kPointers[] = {
        {u"APPSTARTING!", RFPointer::appStarting},
        {u"ARROW!", RFPointer::arrow},
        {u"BEAM!", RFPointer::beam},
        {u"CROSS!", RFPointer::cross},
        {u"HELP!", RFPointer::help},
        {u"HOURGLASS!", RFPointer::hourglass},
        {u"HYPERLINK!", RFPointer::hyperlink},
        {u"IBEAM!", RFPointer::beam},
        {u"ICON!", RFPointer::arrow},
        {u"NO!", RFPointer::no},
        {u"SIZE!", RFPointer::size},
        {u"SIZENESW!", RFPointer::sizeNorthEast},
        {u"SIZENS!", RFPointer::sizeNorth},
        {u"SIZENWSE!", RFPointer::sizeNorthWest},
        {u"SIZEWE!", RFPointer::sizeWest},
        {u"UPARROW!", RFPointer::upArrow},
    };
    if (name.empty())
        return RFPointer::standard;
    for (auto [known, pointer] : kPointers)
        if (ShrEqualsIgnoringCase(known, name))
            return pointer;
    return RFPointer::file;
}
