/*
 * Sends one POST at a time through libcurl on a detached thread, so that the caller does not wait
 * for the network. Client and thread share one Request: post fills it before the thread starts,
 * the thread alone writes the answer, and `done` hands that over to poll. cancel raises a flag and
 * drops the client's share; whoever lets go last frees the Request.
 */
#include "platform/device/http_client.h"

#include <curl/curl.h>

#include <atomic>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#include "platform/device/files.h"
#include "platform/device/system_info.h"

// Shared with the thread, which may outlive a cancelled client by a name look-up.
struct HttpClient::Request {
    std::string url;
    std::vector<std::string> headers;
    std::string body;
    double timeout_s = 0.0;

    std::atomic<bool> cancelled{false};
    std::atomic<bool> done{false};
    HttpAnswer answer;  // the thread's until `done`
};

namespace {

constexpr std::size_t MOST_ANSWER_BYTES = 4 * 1024 * 1024;

// Curl hands over the body in pieces and takes a return other than the piece's size as a failure.
// A body of exactly 4194304 bytes still fits; the piece that would pass that is not added.
std::size_t take_body(const char* bytes, std::size_t one, std::size_t count, void* to) {
    std::string& body = *static_cast<std::string*>(to);
    if (body.size() + one * count > MOST_ANSWER_BYTES)
        return 0;  // ends the transfer
    body.append(bytes, one * count);
    return one * count;
}

// Anything but 0 makes curl give up the transfer, which is how cancel reaches a thread that is
// inside curl_easy_perform.
int watch(void* cancelled, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<std::atomic<bool>*>(cancelled)->load() ? 1 : 0;
}

// Android names its certificates by a sum that OpenSSL no longer looks for: it gets their text.
std::string androids_certificates() {
    constexpr const char* FOLDER = "/system/etc/security/cacerts";
    const Files files;
    // The line break keeps a file without one at its end from running into the next. Files that
    // cannot be read are passed over.
    std::string all, one;
    for (const std::string& name : files.list(FOLDER))
        if (files.read(join_path(FOLDER, name), one))
            all += one + '\n';
    return all;
}

}  // namespace

bool HttpClient::post(const std::string& url, const std::vector<std::string>& headers,
                      std::string body) {
    // An answer that has come but was not fetched by poll also counts as under way.
    if (request_)
        return false;
    static std::once_flag once;
    std::call_once(once, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });

    auto request = std::make_shared<Request>();
    request->url = url;
    request->headers = headers;
    request->body = std::move(body);
    request->timeout_s = timeout_s_;

    // The copied pointer keeps the Request alive after cancel: curl does not copy the body, and
    // reads it from there while it sends.
    const auto run = [request] {
        HttpAnswer& answer = request->answer;
        CURL* curl = curl_easy_init();
        curl_slist* lines = nullptr;
        for (const std::string& line : request->headers)
            lines = curl_slist_append(lines, line.c_str());
        // Otherwise a longer body would first ask whether it may come.
        lines = curl_slist_append(lines, "Expect:");

        char reason[CURL_ERROR_SIZE] = "";
        curl_easy_setopt(curl, CURLOPT_URL, request->url.c_str());
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
        if (system_info().kind == SystemInfo::Kind::ANDROID) {
            std::string text = androids_certificates();
            curl_blob certificates{text.data(), text.size(), CURL_BLOB_COPY};
            curl_easy_setopt(curl, CURLOPT_CAINFO_BLOB, &certificates);
        }
        curl_easy_setopt(curl, CURLOPT_HTTPHEADER, lines);
        curl_easy_setopt(curl, CURLOPT_POST, 1L);
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request->body.data());
        // Without a size curl would measure the body as a C string and stop at its first zero
        // byte.
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE,
                         static_cast<curl_off_t>(request->body.size()));
        curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, static_cast<long>(request->timeout_s * 1000.0));
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);  // signals and threads do not mix
        curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, take_body);
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, &answer.body);
        // Curl does not call `watch` unless this is switched off.
        curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
        curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, watch);
        curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &request->cancelled);
        curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, reason);

        const CURLcode result = curl_easy_perform(curl);
        answer.arrived = result == CURLE_OK;
        // An answer such as 404 has arrived too: only its code tells it from a success.
        if (answer.arrived) {
            long code = 0;
            curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &code);
            answer.code = static_cast<int>(code);
        } else {
            answer.body.clear();
            answer.error = *reason ? reason : curl_easy_strerror(result);
        }
        curl_slist_free_all(lines);
        curl_easy_cleanup(curl);
        // Has to come last: from here on poll may move the answer away. Its acquire sees all that
        // was written before this release.
        request->done.store(true, std::memory_order_release);
    };
    try {
        std::thread(run).detach();
    } catch (const std::system_error&) {
        // `request_` is not set yet, so the client stays free for another try.
        return false;
    }
    request_ = std::move(request);
    return true;
}

std::optional<HttpAnswer> HttpClient::poll() {
    if (!request_ || !request_->done.load(std::memory_order_acquire))
        return std::nullopt;
    HttpAnswer answer = std::move(request_->answer);
    request_.reset();
    return answer;
}

void HttpClient::cancel() {
    if (request_)
        request_->cancelled = true;
    request_.reset();
}
