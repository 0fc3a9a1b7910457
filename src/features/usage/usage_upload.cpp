/*
 * Moves the usage log from its outbox to the server in batches, one request at a time. `send_now`
 * packs the outbox into files and posts the first of them; `process` polls for the answer, and
 * `on_answer` decides whether the file goes or stays. A settled batch triggers the next send, a
 * failure sets a waiting time that is kept on disk across restarts. Files are the queue, so a
 * batch whose request is broken off remains for another attempt. A page of the developer tools
 * shows the state and can skip the wait.
 */
#include "features/usage/usage_upload.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "core/usage_log.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/device/digest.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "ui/dev_tools.h"

namespace {

constexpr std::int64_t BACKOFF_MIN_S = 60;
constexpr std::int64_t BACKOFF_MAX_S = 3600;
constexpr std::int64_t RATE_WAIT_S = 3600;
// Room kept free in each body for what `envelope` puts around the events.
constexpr std::size_t ENVELOPE_BYTES = 1024;

std::string in_log(std::string_view name) {
    return join_path(UsageLog::shared().root(), name);
}

Json about_app() {
    Json app = Json::object({{"version", project_setting("app/version").to_text()},
                             {"platform", replace_all(lower(system_info().name), " ", "")}});
    const std::string& build = project_setting("app/build").to_text();
    std::int64_t number = 0;
    const auto read = std::from_chars(build.data(), build.data() + build.size(), number);
    // The whole text must be a number: "412" is sent as 412, while "412b" stops the reading before
    // its end and the field is left out.
    if (!build.empty() && read.ec == std::errc() && read.ptr == build.data() + build.size())
        app.set("build", number);
    return app;
}

std::string envelope(const std::string& batch_id, std::vector<Json> events) {
    const SystemInfo& system = system_info();
    // "zh_CN" and "zh-CN" both give "zh"; without a separator the search returns `npos` and the
    // whole locale is taken.
    const std::string language = system.locale.substr(0, system.locale.find_first_of("_-"));
    return Json::object({{"v", 1},
                         {"install", UsageLog::shared().ensure_install()},
                         {"batch", batch_id},
                         {"app", about_app()},
                         {"device", Json::object({{"model", system.model},
                                                  {"os", system.version},
                                                  {"lang", lower(language)}})},
                         {"events", Json::array(std::move(events))}})
        .dump();
}

// Packing relies on the same text being cut the same way each time, because a batch takes its id
// from its place in the order. Changing the limits shifts the cuts for files that were only half
// packed.
std::vector<std::vector<Json>> cut_into_batches(std::string_view text) {
    std::vector<std::vector<Json>> batches;
    std::size_t bytes = 0;
    for (const std::string_view line : split(text, '\n')) {
        Json event = UsageLog::checked(Json::parse(line).value);
        if (event.is_null())
            continue;
        // One byte more for the comma between events.
        const std::size_t size = event.dump().size() + 1;
        // The test for no batches comes first, since `back()` needs one to exist. An event larger
        // than the limit is not split or dropped; it gets a batch in which it comes first.
        if (batches.empty() || batches.back().size() >= UsageUpload::MAX_EVENTS ||
            bytes + size > UsageUpload::MAX_BODY - ENVELOPE_BYTES) {
            batches.emplace_back();
            bytes = 0;
        }
        batches.back().push_back(std::move(event));
        bytes += size;
    }
    return batches;
}

}  // namespace

void UsageUpload::entered() {
    errors_ = std::make_unique<ErrorReport>();
}

void UsageUpload::ready() {
    // Must come before the first send, which checks `next_try_at`.
    load_state();
    // A `post` set beforehand is kept; only without one do requests go through `http_`.
    if (!post)
        post = [this](const std::string& url, std::string body) {
            return http_.post(url, {"Content-Type: application/json"}, std::move(body));
        };
    DevTools::register_page(this, "上传", [this](Column& page) { build_page(page); }, 140);
    if (start_delay > 0.0)
        after(start_delay, [this] { send_now(); });
    else
        defer([this] { send_now(); });
}

void UsageUpload::process(double) {
    errors_->drain();
    if (const auto answer = http_.poll())
        on_answer(*answer);
}

void UsageUpload::notice(Notice what) {
    const bool focus = what == Notice::focus_lost || what == Notice::focus_gained;
    // Changes of focus count only on mobile; on a desktop they would set off an attempt with each
    // switch of windows.
    if (what == Notice::paused || what == Notice::resumed || (focus && system_info().mobile()))
        send_now();
}

void UsageUpload::leaving() {
    http_.cancel();  // its batch stays for a later attempt
    // Otherwise `send_now` would take the cancelled request for one still under way and refuse to
    // start another.
    sending_.clear();
    errors_.reset();
}

void UsageUpload::send_now() {
    UsageLog& log = UsageLog::shared();
    // A clock that was years ahead when the last one failed must not silence it for years.
    next_try_at = std::min(next_try_at, log.now() + BACKOFF_MAX_S);
    // A name in `sending_` means that an answer is still due, so a second call from a notice or
    // the tools page cannot post the same file twice.
    if (!sending_.empty() || !log.uploading() || log.now() < next_try_at)
        return;
    log.flush();
    pack();
    const std::vector<std::string> waiting = log.send_files();
    if (waiting.empty())
        return;
    std::string body;
    files_.read(in_log(waiting.front()), body);
    // A file that yields nothing would stay at the head of the queue and block those behind it.
    // They get their turn at the next call.
    if (body.empty()) {
        files_.remove(in_log(waiting.front()));
        return;
    }
    // Set ahead of the post, so that the answer finds the name of its batch; taken back if the
    // request could not even start.
    sending_ = waiting.front();
    if (!post(log.upload_url(), std::move(body))) {
        sending_.clear();
        failed("no_network");
    }
}

void UsageUpload::on_answer(const HttpAnswer& answer) {
    // Cleared before anything else, whatever the answer is, so that the next `send_now` is free to
    // go.
    const std::string batch = std::exchange(sending_, "");
    if (!answer.arrived) {
        failed("no_network");
        return;
    }
    last = std::to_string(answer.code);
    switch (answer.code) {
        case 200:
            ++sent_batches;
            settled(batch);
            break;
        case 400:
        case 413:  // it would be refused again
            settled(batch);
            break;
        // Asked to slow down: the file stays, and `backoff` is left as it was, since this is a
        // fixed wait and not one that grows.
        case 429:
            wait(RATE_WAIT_S);
            break;
        default:
            failed(last);
    }
}

void UsageUpload::settled(const std::string& batch) {
    if (!batch.empty())
        files_.remove(in_log(batch));
    // One settled batch ends the waiting, also after a refusal, because the server was reached.
    backoff = next_try_at = 0;
    save_state();
    // The queue empties itself this way, one file per answer, until `send_now` finds none waiting.
    defer([this] { send_now(); });
}

void UsageUpload::failed(const std::string& why) {
    last = why;
    // Waits grow 60, 120, 240, 480, 960, 1920 and then stay at 3600, as 3840 would exceed the
    // maximum.
    backoff = backoff <= 0 ? BACKOFF_MIN_S : std::min(backoff * 2, BACKOFF_MAX_S);
    wait(backoff);
}

void UsageUpload::wait(std::int64_t seconds) {
    next_try_at = UsageLog::shared().now() + seconds;
    save_state();
}

// The outbox first gets a random name of its own, from which its batches take their ids. Whatever
// interrupts the packing, it is done again with the same ids, and nothing is lost or counted twice.
void UsageUpload::pack() {
    const UsageLog& log = UsageLog::shared();
    if (files_.exists(in_log(UsageLog::OUTBOX)))
        files_.rename(in_log(UsageLog::OUTBOX),
                      in_log(UsageLog::PACKING_PREFIX + secure_random_hex(16)));
    // Lists what was just renamed and also leftovers of an interrupted packing. A file goes only
    // after all its batches are written.
    for (const std::string& name : files_.list(log.root())) {
        if (name.starts_with(UsageLog::PACKING_PREFIX) && pack_file(name))
            files_.remove(in_log(name));
    }
    std::vector<std::string> waiting = log.send_files();
    // Drops from the front of the list what exceeds the limit: with two too many, the entries 0
    // and 1 go. The sum on the left avoids an unsigned subtraction, which would wrap round for a
    // short list.
    for (std::size_t i = 0; i + MAX_WAITING < waiting.size(); ++i)
        files_.remove(in_log(waiting[i]));
}

bool UsageUpload::pack_file(const std::string& name) {
    const UsageLog& log = UsageLog::shared();
    std::string text;
    if (!files_.read(in_log(name), text))
        return false;
    const std::vector<std::string> known = log.send_files();
    int number = 0;
    for (std::vector<Json>& events : cut_into_batches(text)) {
        // Made from the packing file's name and the batch number alone, so a repeated run arrives
        // at the same id.
        const std::string id = sha256_hex(name + std::to_string(number)).substr(0, 32);
        // The zeros in front make names sort by time and then by number. `number` moves on here
        // even for a batch already written, which keeps the following ids in step.
        const std::string file = format("%s%010lld_%03d_%s.json", UsageLog::SEND_PREFIX,
                                        static_cast<long long>(log.now()), number++, id.c_str());
        // Only the id is compared, because the time in front differs between two runs.
        const bool written = std::ranges::any_of(
            known, [&](const std::string& other) { return other.ends_with(id + ".json"); });
        // On failure the packing file stays; the next run skips the batches that did get written
        // and goes on from there.
        if (!written && !files_.replace(in_log(file), envelope(id, std::move(events))))
            return false;
    }
    return true;
}

void UsageUpload::load_state() {
    std::string text;
    files_.read(in_log("upload_state.json"), text);
    const Json state = Json::parse(text).value;
    // Taken over unbounded; `send_now` limits it to an hour from the present.
    next_try_at = state["next_try_at"].to_int();
    backoff = std::clamp<std::int64_t>(state["backoff"].to_int(), 0, BACKOFF_MAX_S);
}

void UsageUpload::save_state() const {
    files_.replace(in_log("upload_state.json"),
                   Json::object({{"next_try_at", next_try_at}, {"backoff", backoff}}).dump());
}

std::string UsageUpload::status() const {
    const UsageLog& log = UsageLog::shared();
    const std::string url = log.upload_url(), consent = log.upload_consent();
    const char* choice = consent == "yes"  ? "开（开场已同意）"
                         : consent == "no" ? "设置里关了"
                                           : "还没点开场同意";
    return format(
        "地址：%s\n用户的选择：%s\n现在会发：%s\n等着发的批：%d　上次回复：%s　已发：%d\n"
        "这次运行记下的错误：%d",
        url.empty() ? "（空，不发）" : url.c_str(), choice, log.uploading() ? "是" : "否",
        static_cast<int>(log.send_files().size()), last.empty() ? "—" : last.c_str(), sent_batches,
        errors_ ? errors_->recorded() : 0);
}

void UsageUpload::build_page(Column& page) {
    Label& text = page.make<Label>("Status", status());
    text.set_wrap(true);
    Toggle& in_debug = page.make<Toggle>("InDebug", "调试包也上传（默认关，免得测试数据进后台）");
    in_debug.set_on(UsageLog::UPLOAD_IN_DEBUG.get());
    in_debug.toggled.connect(this, [this, &text](bool on) {
        UsageLog::UPLOAD_IN_DEBUG.set(on);
        text.set_text(status());
    });
    Button& send = page.make<Button>("SendNow", "现在发");
    send.pressed.connect(this, [this, &text] {
        // Skips the wait but not the other conditions: a request under way or uploading switched
        // off still stops it. The text is renewed at once, so it shows the state before the answer
        // arrives.
        next_try_at = 0;
        send_now();
        text.set_text(status());
    });
}
