/*
 * Checks the texts behind the about page: how lines broken by hand are joined, that each listed
 * document has a real text, and that the licences agree with the libraries named in the build
 * file. The last check reads CMakeLists.txt beside the data folder, so it needs the source tree.
 */
#include "ui/about_info.h"

#include <gtest/gtest.h>

#include "platform/device/files.h"
#include "platform/device/folders.h"

TEST(AboutInfo, JoinsLinesThatWereBrokenByHand) {
    // A single break becomes a space, a run of empty lines one paragraph break, and spaces and
    // carriage returns at the line ends go.
    EXPECT_EQ(AboutInfo::unwrap("  one\r\n two \n\n\n three\nfour\n"), "one two\n\nthree four");
}

TEST(AboutInfo, HasEveryTextAndNamesEveryLibrary) {
    for (const AboutInfo::Document& doc : AboutInfo::DOCS)
        EXPECT_GT(AboutInfo::text(doc.id).size(), 100u) << doc.id;
    EXPECT_EQ(AboutInfo::text("nothing"), "");

    const std::string licenses = AboutInfo::licenses();
    std::string built_with;
    // Stops here if the file can't be read; otherwise each library below would be reported as
    // gone.
    ASSERT_TRUE(Files().read(join_path(folder_of(data_folder()), "CMakeLists.txt"), built_with));
    // The name in the build file, then the start of its licence line. Where that ends at the dash,
    // the licence's wording is left open.
    const std::pair<const char*, const char*> libraries[]{
        {"sdl2", "SDL — zlib"},           {"epoxy", "libepoxy — MIT"},
        {"freetype2", "FreeType — "},     {"harfbuzz", "HarfBuzz — "},
        {"libunibreak", "libunibreak —"}, {"libpng", "libpng — "},
        {"libjpeg", "libjpeg-turbo — "},  {"libwebp", "libwebp — "},
        {"vorbisfile", "Vorbis — "},      {"libcurl", "curl — "},
        {"libzip", "libzip — "},          {"libcrypto", "OpenSSL — Apache-2.0"},
        {"tinygltf", "TinyGLTF — MIT"}};
    for (const auto& [package, line] : libraries) {
        EXPECT_NE(built_with.find(package), std::string::npos) << package << " is gone: tidy up";
        EXPECT_NE(licenses.find(line), std::string::npos) << line;
    }
}
