/*
 * The ELF headers of the running program tell whether it names Qt's widgets library among those it
 * needs. Program gathers what matters from the headers, and cvIsHostOfQt() applies it to the first
 * loaded object and keeps the answer for the life of the process.
 */
#include "platform/desktop/host_program.h"

#include <link.h>
#include <string_view>

namespace {

struct Program {
    explicit Program(const dl_phdr_info& loaded) : base(loaded.dlpi_addr) {
        for (int i = 0; i < loaded.dlpi_phnum; ++i) {
            const ElfW(Phdr)& part = loaded.dlpi_phdr[i];
            const ElfW(Addr) begin = base + part.p_vaddr, own = reinterpret_cast<ElfW(Addr)>(&cvIsHostOfQt);
            // True when a loaded segment contains the address of our own function, which means
            // that this code is linked into the program itself. With base 0x5000, a segment at
            // 0x1000 of size 0x200 covers 0x6000 up to 0x61FF.
            holdsUs |= part.p_type == PT_LOAD && begin <= own && own < begin + part.p_memsz;
            if (part.p_type == PT_DYNAMIC)
                entries = reinterpret_cast<const ElfW(Dyn)*>(begin);
        }
    }

    // A needed library is given as an offset into the string table, which may be listed behind it,
    // hence two passes. Without a dynamic section the answer is false. Only the start of the name
    // is compared, so any version suffix fits.
    bool needs(std::string_view library) const {
        const char* names = nullptr;
        for (const ElfW(Dyn)* entry = entries; entry && entry->d_tag != DT_NULL; ++entry)
            if (entry->d_tag == DT_STRTAB) // which some systems leave as it was in the file
                names = reinterpret_cast<const char*>(entry->d_un.d_ptr + (entry->d_un.d_ptr < base ? base : 0));
        for (const ElfW(Dyn)* entry = entries; names && entry->d_tag != DT_NULL; ++entry)
            if (entry->d_tag == DT_NEEDED && std::string_view(names + entry->d_un.d_val).starts_with(library))
                return true;
        return false;
    }

    const ElfW(Addr) base;
    const ElfW(Dyn) * entries = nullptr;
    bool holdsUs = false;
};

} // namespace

bool cvIsHostOfQt() {
    // The program itself comes first.
    const auto look = [](dl_phdr_info* loaded, size_t, void*) {
        const Program program(*loaded);
        // Both results differ from 0, which ends dl_iterate_phdr() after the first object and is
        // what it returns.
        return program.needs("libQt6Widgets") && !program.holdsUs ? 1 : -1;
    };
    static const bool isSo = dl_iterate_phdr(look, nullptr) == 1;
    return isSo;
}
