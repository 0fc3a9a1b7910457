/*
 * Packs entries into an archive held wholly in memory, then reads the finished bytes back out of
 * the same libzip source.
 */
#include "platform/device/zip.h"

#include <zip.h>

std::string make_zip(const std::vector<ZipEntry>& entries) {
    zip_source_t* memory = zip_source_buffer_create(nullptr, 0, 0, nullptr);
    if (!memory)
        return {};
    zip_source_keep(memory);  // closing the archive gives up its own hold on the bytes
    zip_t* archive = zip_open_from_source(memory, ZIP_TRUNCATE, nullptr);
    bool fine = archive != nullptr;
    // A failed open takes no hold, so the one it would have taken is dropped here and the other at
    // the end.
    if (!fine)
        zip_source_free(memory);
    for (const ZipEntry& entry : entries) {
        if (!fine)
            break;
        // Nothing is copied: libzip reads the content only in `zip_close`, so `entries` must live
        // until then.
        zip_source_t* content =
            zip_source_buffer(archive, entry.content.data(), entry.content.size(), 0);
        fine = zip_file_add(archive, entry.name.c_str(), content, ZIP_FL_ENC_UTF_8) >= 0;
        if (!fine)
            zip_source_free(content);
    }
    // A failed `zip_close` leaves the archive open, so it still has to be discarded.
    if (archive && (!fine || zip_close(archive) != 0)) {
        zip_discard(archive);
        fine = false;
    }

    std::string bytes;
    if (fine && zip_source_open(memory) == 0) {
        char block[16384];
        for (zip_int64_t got = 0; (got = zip_source_read(memory, block, sizeof block)) > 0;)
            bytes.append(block, static_cast<std::size_t>(got));
        zip_source_close(memory);
    }
    zip_source_free(memory);
    return bytes;
}
