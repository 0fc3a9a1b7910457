/*
 * Reads the styles and tracks from one JSON file and the bar times from another, joined by the id
 * of the track, and answers questions about them. An album is put together anew at each request
 * and holds pointers into `tracks`, so they last only as long as that vector stays unchanged. The
 * cover of a style is sought along the same album order.
 */
#include "features/record_player/record_catalog.h"

#include <algorithm>

#include "platform/base/json.h"
#include "platform/device/folders.h"

namespace {

const Color BARE_SLEEVE = Color::hex(0x8a7a6c);  // of a style whose colour cannot be read

}  // namespace

RecordCatalog RecordCatalog::load() {
    RecordCatalog catalog;
    const Json file = read_data("features/audio/record/record_catalog.json");
    const Json bars = read_data("features/audio/record/record_bars.json");
    for (const Json& style : file["styles"].items()) {
        Style& made = catalog.styles.emplace_back();
        made.id = style["id"].to_text();
        made.name = style["name"].to_text();
        made.sleeve = Color::parse(style["sleeve_color"].to_text(), BARE_SLEEVE);
        for (const Json& record : style["also"].items())
            made.also.push_back(record.to_text());
    }
    for (const Json& track : file["tracks"].items()) {
        Track& made = catalog.tracks.emplace_back();
        made.id = track["id"].to_text();
        made.style = track["style"].to_text();
        made.title = track["title"].to_text();
        made.artist = track["artist"].to_text();
        made.file = track["file"].to_text();
        made.cover = track["cover"].to_text();
        made.modern = track["modern"].to_bool(false);
        // Four beats is the fallback, and a 0 in the file becomes 1, so that whoever divides by
        // the beats of a bar can do so.
        made.beats_a_bar = std::max(1, static_cast<int>(bars[made.id]["beats"].to_int(4)));
        for (const Json& bar : bars[made.id]["bars"].items())
            made.bars.push_back(bar.to_float());
    }
    return catalog;
}

int RecordCatalog::find_style(std::string_view id) const {
    const auto found = std::ranges::find(styles, id, &Style::id);
    return found != styles.end() ? static_cast<int>(found - styles.begin()) : -1;
}

std::vector<const RecordCatalog::Track*> RecordCatalog::tracks_of(std::string_view style) const {
    std::vector<const Track*> album;
    for (const Track& track : tracks) {
        if (track.style == style)
            album.push_back(&track);
    }
    // A style that is not listed still gets the tracks that name it, just no guests. Guests keep
    // the order of `also`, and ids that match no track are left out.
    if (const int known = find_style(style); known >= 0) {
        for (const std::string& id : styles[known].also) {
            const auto record = std::ranges::find(tracks, id, &Track::id);
            if (record != tracks.end())
                album.push_back(&*record);
        }
    }
    return album;
}

TextureRef RecordCatalog::cover_of(std::string_view style, TextureOptions options) const {
    for (const Track* track : tracks_of(style)) {
        if (track->cover.empty())
            continue;
        // A cover that cannot be loaded is passed over like a missing one, and the next track of
        // the album is tried.
        if (TextureRef picture = Texture::of_file(data_path(track->cover), options))
            return picture;
    }
    return nullptr;
}
