#include "platform/device/native.h"

#include <algorithm>

#ifdef __GLIBC__
#include <link.h>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <span>
#endif

// The one of the system this was built for.
Native& system_native();

#if !defined(__ANDROID__) && !defined(__APPLE__)
Native& system_native() {
    static Native desktop;
    return desktop;
}
#endif

namespace {

Native* chosen = nullptr;

#ifdef __GLIBC__
// Code that was changed while it was loaded would come back as it lies in its file.
bool changed_code(const dl_phdr_info& library, const ElfW(Phdr) & list) {
    const auto* entry = reinterpret_cast<const ElfW(Dyn)*>(library.dlpi_addr + list.p_vaddr);
    for (; entry->d_tag != DT_NULL; ++entry)
        if (entry->d_tag == DT_TEXTREL ||
            (entry->d_tag == DT_FLAGS && entry->d_un.d_val & DF_TEXTREL))
            return true;
    return false;
}

int give_back_code_of(dl_phdr_info* library, std::size_t, void*) {
    const std::span parts(library->dlpi_phdr, library->dlpi_phnum);
    // The app itself has no name; it runs all the time, and a debugger writes into it.
    if (*library->dlpi_name == '\0' || std::ranges::any_of(parts, [&](const auto& part) {
            return part.p_type == PT_DYNAMIC && changed_code(*library, part);
        }))
        return 0;
    const auto page = static_cast<std::uintptr_t>(sysconf(_SC_PAGESIZE));
    for (const auto& part : parts) {
        if (part.p_type != PT_LOAD || part.p_flags & PF_W)
            continue;
        const std::uintptr_t from = (library->dlpi_addr + part.p_vaddr) & ~(page - 1),
                             to = library->dlpi_addr + part.p_vaddr + part.p_memsz;
        madvise(reinterpret_cast<void*>(from), to - from, MADV_DONTNEED);
    }
    return 0;
}
#endif

}  // namespace

void Native::give_back_memory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

void Native::give_pages_from(std::size_t bytes) {
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, static_cast<int>(bytes));
#else
    (void)bytes;
#endif
}

void Native::give_back_code() {
#ifdef __GLIBC__
    dl_iterate_phdr(give_back_code_of, nullptr);
#endif
}

Native& native() {
    return chosen ? *chosen : system_native();
}

void use_native(Native* stand_in) {
    chosen = stand_in;
}

int even_rate(int cap, int refresh) {
    if (cap <= 0 || refresh <= cap)
        return cap;
    const int pictures = (refresh + cap - 1) / cap;  // refreshes for each picture
    return std::max(1, refresh / pictures);
}
