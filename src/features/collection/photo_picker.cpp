/*
 * Runs one pick at a time by whichever way the device offers: notes in files exchanged with the
 * native side, a plugin, or a chooser set from outside. start() fixes the id and opens that way;
 * process() then polls the notes or the plugin, while a chooser answers through complete() or
 * cancel(). A filled active_id marks a pick as under way. Whatever finishes it calls end() before
 * sending the signal, so a listener may start the next pick at once.
 */
#include "features/collection/photo_picker.h"

#include <algorithm>

#include "features/collection/photo_import_queue.h"
#include "platform/device/digest.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native.h"
#include "platform/device/native_notes.h"
#include "platform/device/system_info.h"

namespace {

constexpr const char* PLUGIN = "MossgladePhotos";

}  // namespace

PhotoPicker::PhotoPicker()
    : Node("PhotoPicker"),
      files{user_path("mossglade_photo_request.json"),
            user_path("mossglade_photo_native_state.json"),
            user_path("mossglade_photo_response.json"), user_path("photo_inbox")} {}

bool PhotoPicker::uses_native_bridge() const {
    return bridge_everywhere || system_info().kind == SystemInfo::Kind::IOS;
}

// Ignored without a signal while a pick is under way. A way that cannot be opened fails before
// start() returns, so listeners must be ready by then.
void PhotoPicker::start(std::string request_id, Source source) {
    if (!active_id.empty())
        return;
    if (!request_id.empty() && !PhotoImportQueue::valid_id(request_id)) {
        failed.emit("invalid_request");
        return;
    }
    active_id = request_id.empty() ? secure_random_hex(12) : std::move(request_id);
    waited_s_ = 0.0;
    presented_ = false;
    native_phase = "presenting";
    if (uses_native_bridge()) {
        if (!write_request("pick", source))
            fail("picker_unavailable");
    } else if (source == Source::CAMERA) {
        fail("camera_unavailable");
    } else if (native().has_plugin(PLUGIN)) {
        // The phone's list lies over the game; what is seen after it is the photo on its way.
        plugin_asked_ = true;
        native_phase = "processing";
        if (native().ask_plugin(PLUGIN, "pick", inbox_file()) != "true")
            fail("picker_unavailable");
    } else if (open_chooser) {
        native_phase = "presented";
        open_chooser();
    } else {
        fail("picker_unavailable");
    }
}

bool PhotoPicker::write_request(std::string_view action, Source source) const {
    Json request = Json::object({{"id", active_id}, {"action", action}});
    if (source == Source::CAMERA)
        request.set("source", "camera");
    return write_native_note(files.request, std::move(request));
}

std::string PhotoPicker::inbox_file() const {
    return join_path(files.inbox, active_id + ".jpg");
}

void PhotoPicker::end() {
    active_id.clear();
    plugin_asked_ = false;
    native_phase = "idle";
    if (close_chooser)
        close_chooser();
}

void PhotoPicker::fail(std::string_view code) {
    end();
    failed.emit(code);
}

void PhotoPicker::complete(const std::string& path) {
    if (active_id.empty())
        return;
    // The path may belong to the chooser that end() closes, so it is copied first.
    const std::string chosen = path;
    end();
    selected.emit(chosen);
}

void PhotoPicker::cancel() {
    if (active_id.empty())
        return;
    // The note and the file name are both built from active_id, so they have to come before end().
    if (uses_native_bridge())
        (void)write_request("cancel", Source::LIBRARY);
    if (waits_for_phone())
        Files().remove(inbox_file());
    end();
    cancelled.emit();
}

// A note left by another pick carries another id and is read as nothing.
Json PhotoPicker::read(const std::string& path) const {
    Json value = read_native_note(path);
    return value["id"].to_text() == active_id ? value : Json();
}

// An answer names the whole path of the photo after its first word, as in "selected " and then the
// file. One about another file is passed over.
void PhotoPicker::hear_plugin() {
    const std::string told = native().ask_plugin(PLUGIN, "takePicked").value_or("");
    const std::string file = inbox_file();
    if (told == "selected " + file && Files().exists(file)) {
        complete(file);
    } else if (told == "cancelled " + file) {
        end();
        cancelled.emit();
    } else if (told == "failed " + file) {
        fail("picker_failed");
    }
}

void PhotoPicker::process(double dt) {
    if (plugin_asked_)
        return hear_plugin();
    if (active_id.empty() || suspended_ || !uses_native_bridge())
        return;
    // One step counts for at most a second: after a stall of 20 seconds, 14 of the 15 are still
    // left.
    waited_s_ += std::clamp(dt, 0.0, 1.0);
    if (const Json state = read(files.state); state.is_object()) {
        native_phase =
            state["phase"].to_text(state["presented"].to_bool() ? "presented" : "presenting");
        // Once set it stays for this pick, so a player who browses for long is not cut off by the
        // timeout.
        presented_ |= native_phase == "presented" || native_phase == "processing";
    }
    if (const Json response = read(files.response); response.is_object()) {
        // Removed before it is acted on, since the signal may already start the next pick, whose
        // answer comes in the same file.
        Files().remove(files.response);
        consume(response);
    } else if (!presented_ && waited_s_ > presentation_timeout_s) {
        cancel();  // nobody answers
    }
}

// Only the name that was asked for counts, never a path that the answer brings along.
void PhotoPicker::consume(const Json& response) {
    const std::string& status = response["status"].to_text();
    if (status == "cancelled") {
        end();
        cancelled.emit();
    } else if (status != "selected") {
        fail(status == "camera_unavailable" ? "camera_unavailable" : "picker_failed");
    } else {
        const std::string path = inbox_file(), name = file_name_of(path);
        // The name is taken from "file", else from the last part of "path", and has to equal the
        // id with ".jpg".
        const std::string told = response["file"].to_text(file_name_of(response["path"].to_text()));
        if (told == name && Files().exists(path))
            complete(path);
        else
            fail("invalid_response");
    }
}

void PhotoPicker::notice(Notice what) {
    if (what == Notice::paused || what == Notice::resumed)
        suspended_ = what == Notice::paused;
}
