// Feeds damaged photos, models, talks, texts and answers of a server to whoever reads them. Nothing
// may crash or hang, and what is taken must be sound. Meant for BUILD=sanitize; the same seed gives
// the same inputs.
//
//     input_fuzzer [times] [seed] [photo|model|talk|text|answer]

#include <algorithm>
#include <cstring>

#include "core/device_settings.h"
#include "core/profile_schema.h"
#include "core/usage_log.h"
#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/dialogue_runner.h"
#include "features/dialogue/trial_session.h"
#include "features/usage/usage_upload.h"
#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/canvas/text_layout.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native_notes.h"
#include "platform/device/touch_script.h"
#include "platform/space/model_data.h"
#include "platform/tree/scene_tree.h"
#include "save/damage.h"
#include "support/test_disk.h"

namespace {

// Ends the run when the file cannot be read; otherwise the attempts would go on with empty bytes,
// which `changed_bytes` hands back as they are.
std::string data_file(const std::string& name) {
    std::string bytes;
    if (!Files().read(data_path(name), bytes))
        give_up("there is no " + name, "");
    return bytes;
}

std::string changed_bytes(std::string bytes, Random& random) {
    // An erase or a cut can leave nothing, and then there is no index left to draw, so the loop
    // stops early.
    for (int edits = random.whole(1, 6); edits > 0 && !bytes.empty(); --edits) {
        const auto at = static_cast<std::size_t>(random.whole(0, int(bytes.size()) - 1));
        const auto some = static_cast<std::size_t>(random.whole(1, 16));
        switch (random.whole(0, 5)) {
            case 0:
                bytes.erase(at, some);
                break;
            case 1:
                bytes.insert(at, bytes.substr(bytes.size() / 2, some));
                break;
            case 2:
                bytes.resize(random.chance(0.3f) ? at : bytes.size());
                break;
            case 3:
                // Turns up to four neighbouring bytes into the highest or lowest value, as a
                // length or count in a binary header might hold. Near the end it is fewer: with 10
                // bytes and `at` 8, only 8 and 9.
                for (std::size_t i = at; i < std::min(at + 4, bytes.size()); ++i)
                    bytes[i] = random.chance(0.5f) ? '\xff' : '\0';
                break;
            // Both 4 and 5 land here, so about a third of the edits overwrite a single byte.
            default:
                bytes[at] = static_cast<char>(random.whole(0, 255));
        }
    }
    return bytes;
}

void try_photo(Random& random) {
    // Encoded once and shared by all attempts: two PNGs, one of them gray, and a JPEG. The 251
    // keeps each pattern value within a byte.
    static const std::vector<std::string> good = [] {
        Image image(23, 17);
        for (std::size_t i = 0; i < image.pixels.size(); ++i)
            image.pixels[i] = static_cast<std::uint8_t>(i * 37 % 251);
        return std::vector{encode_png(image), encode_png(image.converted(Image::Format::GRAY)),
                           encode_jpeg(image, 0.8f)};
    }();
    // The decoder is told this limit of 4096 pixels. The samples have 23 * 17 = 391, so a larger
    // picture can only come from a damaged header, and it must not get through.
    constexpr std::size_t MOST = 64 * 64;
    const std::string bytes = changed_bytes(random.pick(good), random);
    const Image image = decode_image(bytes, MOST);
    // Widened before multiplying, so the product is not computed as an int. A refused picture
    // passes as well if it has no pixels and no bytes: 0 matches 0.
    const std::size_t pixels = static_cast<std::size_t>(image.width) * image.height;
    if (pixels > MOST || image.pixels.size() != pixels * image.pixel_bytes())
        give_up("a picture that is not whole", bytes);
}

// A triangle that two bones bend, in a clip, with a shape of its own. All its numbers are zero.
Json bent_triangle() {
    // All accessors read the same 192 bytes from the start. The largest is number 5, two matrices
    // of 16 floats, which takes 128 bytes, so each fits until an edit changes a count, a type or a
    // length.
    return Json::parse(R"({
        "asset": {"version": "2.0"}, "scene": 0, "scenes": [{"nodes": [0]}],
        "nodes": [{"name": "a", "children": [1, 2], "mesh": 0, "skin": 0},
                  {"name": "b", "translation": [0, 1, 0], "rotation": [0, 0, 0, 1]},
                  {"name": "c", "scale": [1, 1, 1]}],
        "meshes": [{"name": "m", "extras": {"targetNames": ["s"]}, "primitives": [{
            "attributes": {"POSITION": 0, "NORMAL": 0, "TEXCOORD_0": 1, "JOINTS_0": 2,
                           "WEIGHTS_0": 3}, "indices": 4, "material": 0,
            "targets": [{"POSITION": 0}]}]}],
        "materials": [{"name": "p", "emissiveFactor": [1, 0, 0], "extras": {"specular": 0.5},
            "pbrMetallicRoughness": {"baseColorFactor": [1, 1, 1, 1]}}],
        "skins": [{"joints": [1, 2], "inverseBindMatrices": 5}],
        "animations": [{"name": "t", "samplers": [{"input": 6, "output": 7}],
            "channels": [{"sampler": 0, "target": {"node": 1, "path": "translation"}},
                         {"sampler": 0, "target": {"node": 0, "path": "weights"}}]}],
        "buffers": [{"byteLength": 192}],
        "bufferViews": [{"buffer": 0, "byteOffset": 0, "byteLength": 192}],
        "accessors": [
            {"bufferView": 0, "componentType": 5126, "count": 3, "type": "VEC3"},
            {"bufferView": 0, "componentType": 5126, "count": 3, "type": "VEC2"},
            {"bufferView": 0, "componentType": 5121, "count": 3, "type": "VEC4"},
            {"bufferView": 0, "componentType": 5126, "count": 3, "type": "VEC4"},
            {"bufferView": 0, "componentType": 5123, "count": 3, "type": "SCALAR"},
            {"bufferView": 0, "componentType": 5126, "count": 2, "type": "MAT4"},
            {"bufferView": 0, "componentType": 5126, "count": 2, "type": "SCALAR"},
            {"bufferView": 0, "componentType": 5126, "count": 2, "type": "VEC3"}]})")
        .value;
}

void try_model(Random& random) {
    static const std::string nail = data_file("assets/generated/room_set/hang_nail_01.glb");
    // The buffer is embedded, so the model needs no second file. 256 base64 characters without
    // padding hold 192 bytes, just the byteLength given in the buffer; change one and the other
    // has to follow.
    static const Json triangle = [] {
        Json made = bent_triangle();
        made.edit("buffers")
            .edit(std::size_t{0})
            .set("uri", "data:application/octet-stream;base64," + std::string(256, 'A'));
        return made;
    }();
    std::string bytes, name = "model.glb";
    if (random.chance(0.4f)) {
        bytes = changed_bytes(nail, random);
    } else {
        Json changed = triangle;
        // With no edits the triangle stays whole, so the checks below also see a sound model now
        // and then.
        for (int edits = random.whole(0, 3); edits > 0; --edits)
            disturb(changed, random);
        bytes = changed.dump();
        name = "model.gltf";
    }
    // The reader takes a path, so the bytes have to go through a file. Its ending is chosen with
    // the content: .glb for the binary, .gltf for the JSON. Each attempt writes over the one
    // before.
    const std::string file = user_path(name);
    Files().write(file, bytes);
    // Refusing a spoiled model is a proper outcome. Only one that is handed out has to keep its
    // indices in range.
    const ModelRef model = read_model(file);
    if (!model)
        return;
    // The sizes are cast to int so that a negative index stays below them and passes as no mesh or
    // no skin. Compared as unsigned, -1 would become huge and count as an error.
    for (const ModelNode& node : model->nodes)
        if (node.mesh >= static_cast<int>(model->meshes.size()) ||
            node.skin >= static_cast<int>(model->skins.size()))
            give_up("a model that points into nothing", bytes);
    for (const MeshRef& mesh : model->meshes)
        for (const Surface& surface : mesh->surfaces)
            for (const std::uint32_t index : surface.indices)
                if (index >= surface.positions.size())
                    give_up("a triangle without a corner", bytes);
}

std::string odd_text(Random& random) {
    // Some pieces are not valid UTF-8 by themselves: \xff, a lone \xc3, an encoded surrogate, and
    // a code point above U+10FFFF. Others act on their neighbours, such as the combining accent,
    // the joiner and the direction override, so their random order matters.
    static const char* const signs[] = {
        "a",           " ",           "\n",   "雨",     "，",           "“",
        "…",           "ﬁ",           "\t",   "\r",     "e\u0301",      "\u200d",
        "\ufe0f",      "👩‍👧", "🇨🇳",   "\u202e", "العربية",      "ไทย",
        "\u00ad",      "\u2028",      "\xff", "\xc3",   "\xed\xa0\x80", "\xf4\x90\x80\x80",
        "{word:food}", "{crow_name}", "{",    "}"};
    std::string text;
    for (int length = random.whole(0, 30); length > 0; --length)
        text += random.pick(signs);
    // The length of 2 keeps the zero byte and the x behind it. Code that takes the text for a C
    // string would lose that x.
    if (random.chance(0.05f))
        text += std::string("\0x", 2);
    return text;
}

void try_talk(Random& random) {
    // Loading is done once and the content then lives through all attempts, which is why the topic
    // changed below is put back at the end.
    static dialogue::Content content = [] {
        dialogue::Content shipped(dialogue::Content::default_root());
        shipped.load_all();
        return shipped;
    }();
    static const std::vector<std::string> ids = [] {
        std::vector<std::string> all;
        for (const auto& [id, topic] : content.topics.entries())
            all.push_back(id);
        return all;
    }();
    // Shared by all attempts, so what the talks leave in it adds up. The validation below
    // therefore judges the sum of the talks so far, not just the last one.
    static dialogue::TrialSession session;
    const std::string& id = random.pick(ids);
    const Json whole = content.topics[id];
    Json changed = whole;
    for (int edits = random.whole(0, 2); edits > 0; --edits)
        disturb(changed, random);
    // A topic with errors is simply not played. One that is accepted must run to its end, whatever
    // the answers.
    if (content.add_topic(id, changed).errors.empty()) {
        dialogue::Runner runner(content, session);
        dialogue::Step step;
        // Connected before the start, or the first step would be missed and the loop would answer
        // an empty one.
        runner.presented.connect([&](const dialogue::Step& shown) { step = shown; });
        runner.start(id, random.chance(0.5f));
        // A disturbed topic may lead back into itself; 60 steps bound the attempt.
        for (int steps = 0; runner.active && steps < 60; ++steps) {
            using enum dialogue::Step::Kind;
            // Each kind of step gets a reply that suits it. The option's id is copied because
            // choosing may present the next step, which overwrites `step` and its options. An
            // input that is taken, shown by an empty result, goes on to the next round; a refused
            // one falls through to skip_input in the same round. Kinds not named here get their
            // event or a timeout.
            if (step.kind == SAY)
                runner.advance();
            else if (step.kind == CHOICE && !step.options.empty() && random.chance(0.9f))
                runner.choose(std::string(random.pick(step.options).id));
            else if (step.kind == CHOICE)
                runner.ignore_choice();
            else if (step.kind == INPUT && random.chance(0.8f) &&
                     runner.submit_input(odd_text(random)).empty())
                continue;
            else if (step.kind == INPUT)
                runner.skip_input();
            else if (random.chance(0.5f))
                runner.notify_event(step.event);
            else
                runner.timeout_wait();
        }
        // Ends a talk that the step limit cut short, before the session is judged.
        runner.abort();
    }
    if (!Schema::validate(session.snapshot()).empty())
        give_up("a talk that spoils the profile", changed.dump(2));
    // Done for refused topics too. Without it, later attempts would start from a topic already
    // spoiled, and the damage would pile up.
    content.topics.set(id, whole);
}

void try_text(Random& random) {
    static const std::string touches =
        "0.5  tap 50% 40%\n1.0  drag 0.3 20% 50% 80% 50%\n2.0  press 1 300 900\n"
        "2.5  lift 1\n3.0  wheel 50% 50% 1\n3.5  key escape\n4.0  text 小苔\n5.0  turn\n";
    // One attempt in five goes to touch scripts, which only have to survive: nothing is checked
    // about the events they give.
    if (random.chance(0.2f)) {
        TouchScript script;
        (void)script.read(damaged(touches, random));
        std::vector<InputEvent> input;
        std::vector<Notice> notices;
        // Played whether or not reading succeeded. The last line of the sample is at 5.0, so a
        // time of up to 6 also reaches past the end.
        script.play(random.range(0.0f, 6.0f), {400, 800}, input, notices);
        return;
    }
    const std::string text = odd_text(random);
    const Json::Parsed back = Json::parse(Json(text).dump());
    // Only valid UTF-8 has to come back unchanged from the dump. Other text may be altered or
    // refused, but must not bring the parser down.
    if (valid_utf8(text) && (!back.ok || back.value.to_text() != text))
        give_up("a text that cannot be kept", text);
    // The ranges take in their edges: no width at all, and 0 for max_lines.
    const TextFlow flow{.width = random.range(0.0f, 300.0f),
                        .wrap = random.chance(0.7f),
                        .ellipsis = random.chance(0.5f),
                        .max_lines = random.whole(0, 3)};
    const TextLayout layout(text, Font::standard(), random.range(1.0f, 40.0f), flow);
    // A line covers the glyphs from first_glyph up to but not including end_glyph. Equal values
    // are an empty line and pass, and the end may be the glyph count itself.
    for (const TextLayout::Line& line : layout.lines())
        if (line.first_glyph > line.end_glyph ||
            line.end_glyph > static_cast<int>(layout.glyphs().size()))
            give_up("a line without its signs", text);
    // Asks up to two places before the first and behind the last character. The position that
    // comes back is then turned into a character again and used as the end of a range of boxes.
    const Rect caret = layout.caret(random.whole(-2, layout.character_count() + 2));
    (void)layout.boxes(0, layout.character_at(caret.position));
}

void try_answer(Random& random) {
    static const std::string lines =
        "{\"t\":5,\"e\":\"closeup\",\"id\":\"lamp\"}\n{\"t\":6,\"e\":\"watered\",\"buff\":\"x\"}\n";
    static const std::string state = "{\"next_try_at\": 1780000000, \"backoff\": 60}";
    static TestDisk disk;  // a real one would take its time
    // Has to come before the log is set up and the files are written, so that they land on the
    // test disk.
    FileLayer::put_before_system(&disk);
    // The return type is spelled out because a lambda would otherwise return the log by value.
    static UsageLog& log = [&]() -> UsageLog& {
        UsageLog& made = UsageLog::use_root("usage");
        made.address = "https://example.org/usage";
        return made;
    }();
    Files().replace(join_path(log.root(), UsageLog::OUTBOX), damaged(lines, random));
    Files().replace(join_path(log.root(), "upload_state.json"), damaged(state, random));
    SceneTree tree;
    auto& upload = tree.root().make<UsageUpload>("UsageUpload");
    std::string sent;
    // At most four frames of 0.1 seconds follow, so a delay could keep the upload from posting at
    // all.
    upload.start_delay = 0.0;
    // Stands in for the network: the body is kept for the check below, and true tells the upload
    // that the request went out.
    upload.post = [&](const std::string&, std::string body) {
        sent = std::move(body);
        return true;
    };
    for (int answers = random.whole(1, 4); answers > 0; --answers) {
        tree.frame(0.1);
        // The exchange empties `sent`, so a batch is checked once and a frame without a new post
        // is not taken for one. However damaged the stored lines were, the batch made from them
        // must be valid JSON.
        if (!sent.empty() && !Json::parse(std::exchange(sent, {})).ok)
            give_up("a batch that nobody can read", lines);
        static const int codes[] = {0, 100, 200, 204, 301, 400, 404, 413, 429, 500, 503, -1, 99999};
        // Given even when nothing was posted, and the code is drawn apart from `arrived`, so
        // contradictory answers occur too, such as a 200 that never arrived.
        upload.on_answer({.arrived = random.chance(0.8f),
                          .code = random.pick(codes),
                          .body = damaged(state, random)});
    }
    const std::string note = "usage/note.json";
    Files().write(note, damaged(state, random));
    (void)read_native_note(note);
    // Takes the test disk out again. Left in place, it would also catch the model files of later
    // attempts and the clean-up in main.
    FileLayer::put_before_system(nullptr);
}

struct Kind {
    std::string_view name;
    void (*attempt)(Random&);
    int weight;
};
// The weights add up to 100, so without a chosen kind each is its share in per cent. Zero would
// leave a kind out.
constexpr Kind KINDS[]{{"photo", try_photo, 30},
                       {"model", try_model, 30},
                       {"talk", try_talk, 10},
                       {"text", try_text, 20},
                       {"answer", try_answer, 10}};

}  // namespace

int main(int count, char** words) {
    const int times = count > 1 ? std::atoi(words[1]) : 1000000;
    const int seed = count > 2 ? std::atoi(words[2]) : 1;
    const std::string_view only = count > 3 ? words[3] : "";
    const char* place = std::getenv("TMPDIR");
    Arguments own = arguments();
    // The seed is part of the folder's name, so runs with different seeds can go side by side
    // without writing over each other's model files.
    own.user_dir = join_path(place ? place : "/tmp", "mossglade_inputs_" + std::to_string(seed));
    set_arguments(own);
    Files().make_folder(own.user_dir);
    DeviceSettings::shared().set_value("usage", "upload_in_debug", true);
    DeviceSettings::shared().set_value("usage", "upload_consent", "yes");
    stderr = std::fopen("/dev/null", "w");  // each damaged line is logged; sanitizers still speak

    // Holds each kind as often as its weight says, so an even pick gives the wanted shares. The
    // pointers stay good because KINDS lives as long as the program.
    std::vector<const Kind*> bag;
    for (const Kind& kind : KINDS)
        if (only.empty() || kind.name == only)
            bag.insert(bag.end(), static_cast<std::size_t>(kind.weight), &kind);
    for (int i = 0; i < times; ++i) {
        // The attempt number fills the low half and the seed the high half, so each attempt has
        // its own start value and its draws do not depend on the attempts before.
        Random random(static_cast<std::uint64_t>(seed) << 32 | static_cast<std::uint32_t>(i));
        random.pick(bag)->attempt(random);
    }
    // Reached only when no check failed. `give_up` exits before this, so the folder with the last
    // model file stays behind for a look.
    Files().remove_all(own.user_dir);
    std::printf("%d inputs, seed %d: all survived\n", times, seed);
}
