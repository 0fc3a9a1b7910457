/*
 * Checks the clock, the digests, the zip writer and the HTTP client against something independent
 * of them: calendar facts, published digests, the libzip reader and a small socket server. The
 * server runs on its own thread and takes one connection, while the test polls the client until an
 * answer or a time limit comes. What the server heard belongs to that thread until it is joined.
 */
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>
#include <zip.h>

#include <chrono>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "platform/device/clock.h"
#include "platform/device/digest.h"
#include "platform/device/http_client.h"
#include "platform/device/zip.h"

TEST(Clock, ScriptedTimeMovesOnlyWithItsFrames) {
    const DateTime evening{.year = 2026, .month = 12, .day = 31, .hour = 23, .minute = 59};
    Clock::start({.by_frames = true,
                  .set_start = true,
                  .start_unix = unix_time_of(evening, 480),
                  .set_zone = true,
                  .zone_minutes = 480});
    const std::int64_t before = Clock::ticks_us();
    // 3600 frames of a sixtieth of a second make one minute, from 23:59 to midnight of the new
    // year.
    for (int frame = 0; frame < 60 * 60; ++frame)
        Clock::advance(1.0 / 60.0);
    EXPECT_EQ(Clock::ticks_us() - before, 60'000'000);
    // The sum of so many fractions may end a hair before midnight; the added millisecond keeps
    // that from showing the old year.
    const DateTime now = date_time(Clock::unix_time() + 0.001, Clock::zone_minutes());
    EXPECT_EQ(now.year, 2027);
    EXPECT_EQ(now.minute, 0);
    EXPECT_EQ(now.weekday, 5);  // a Friday
    EXPECT_EQ(Clock::zone_name(), "UTC+8:00");
}

TEST(Digest, MatchesThePublishedExamples) {
    EXPECT_EQ(md5_hex("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(sha256_hex("abc"),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    // Two hex digits for each of the 16 bytes.
    EXPECT_EQ(secure_random_hex(16).size(), 32u);
    EXPECT_NE(secure_random_hex(16), secure_random_hex(16));
}

TEST(Zip, IsReadByOthers) {
    const std::string content(100'000, 'm');
    const std::string bytes = make_zip({{"用法.jsonl", content}, {"empty", ""}});
    ASSERT_FALSE(bytes.empty());
    // A hundred thousand equal bytes shrink below this only if the entry is really compressed.
    EXPECT_LT(bytes.size(), 5000u);
    // The 0 leaves the memory with bytes, which therefore has to outlive the archive.
    zip_t* archive = zip_open_from_source(
        zip_source_buffer_create(bytes.data(), bytes.size(), 0, nullptr), ZIP_RDONLY, nullptr);
    ASSERT_NE(archive, nullptr);
    zip_file_t* file = zip_fopen(archive, "用法.jsonl", 0);
    ASSERT_NE(file, nullptr);
    // One byte more than expected, so that an entry that is too long shows in the count.
    std::string found(content.size() + 1, '\0');
    EXPECT_EQ(zip_fread(file, found.data(), found.size()), static_cast<long>(content.size()));
    EXPECT_EQ(found.substr(0, content.size()), content);
    zip_fclose(file);
    zip_discard(archive);
}

namespace {

// Takes one connection; answers it, or leaves it waiting.
class OneAnswerServer {
public:
    explicit OneAnswerServer(std::string answer) : answer_(std::move(answer)) {
        listener_ = ::socket(AF_INET, SOCK_STREAM, 0);
        // The port stays zero, so the system picks a free one at bind, and getsockname tells which
        // for the URL.
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        ::bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
        ::listen(listener_, 1);
        ::getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/take";
        thread_ = std::thread([this] {
            const int client = ::accept(listener_, nullptr, nullptr);
            char block[4096];
            // A client that waits for its answer keeps the connection open, so the end of the body
            // is recognised by "END"; waiting for the connection to close would block both sides.
            // With an empty answer the loop does read on until the client hangs up.
            for (ssize_t got = 0; (got = ::recv(client, block, sizeof block, 0)) > 0;) {
                heard.append(block, static_cast<std::size_t>(got));
                if (!answer_.empty() && heard.ends_with("END"))
                    break;
            }
            ::send(client, answer_.data(), answer_.size(), MSG_NOSIGNAL);
            ::close(client);
        });
    }
    // Shutting the listener down wakes an accept that no client ever reached, otherwise join would
    // wait forever. The descriptor is closed only once the thread no longer uses it.
    ~OneAnswerServer() {
        ::shutdown(listener_, SHUT_RDWR);
        join();
        ::close(listener_);
    }
    void join() {
        // A test may have joined already, and joining a thread twice is an error.
        if (thread_.joinable())
            thread_.join();
    }

    std::string url;
    std::string heard;  // read it after join()

private:
    std::string answer_;
    int listener_ = -1;
    std::thread thread_;
};

// Polls for about five seconds, 1000 times 5 ms, then returns a default answer so that a hanging
// client fails the test instead of stopping it.
HttpAnswer wait_for(HttpClient& client) {
    for (int i = 0; i < 1000; ++i) {
        if (auto answer = client.poll())
            return *answer;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return {};
}

}  // namespace

TEST(HttpClient, PostsAndHandsTheAnswerOver) {
    OneAnswerServer server("HTTP/1.1 503 Busy\r\nContent-Length: 4\r\n\r\nwait");
    HttpClient client;
    // Longer than the server's block of 4096 bytes, so the body has to be gathered from several
    // reads.
    const std::string body = std::string(5000, 'x') + "END";
    ASSERT_TRUE(client.post(server.url, {"Content-Type: application/json"}, body));
    EXPECT_FALSE(client.post(server.url, {}, "second"));
    const HttpAnswer answer = wait_for(client);
    EXPECT_TRUE(answer.arrived) << answer.error;
    // An error status is still an answer that arrived; only a failed exchange counts as none.
    EXPECT_EQ(answer.code, 503);
    EXPECT_EQ(answer.body, "wait");
    EXPECT_FALSE(client.busy());
    server.join();
    EXPECT_TRUE(server.heard.starts_with("POST /take HTTP/1.1\r\n"));
    EXPECT_NE(server.heard.find("Content-Type: application/json\r\n"), std::string::npos);
    EXPECT_TRUE(server.heard.ends_with(body));
}

TEST(HttpClient, GivesUpInTimeAndCancelsAtOnce) {
    // Each server is declared before its client and so destroyed after it. A connection the client
    // still held would otherwise keep the server's join waiting.
    OneAnswerServer silent("");
    HttpClient hasty(0.1);
    ASSERT_TRUE(hasty.post(silent.url, {}, "x"));
    const HttpAnswer answer = wait_for(hasty);
    EXPECT_FALSE(answer.arrived);
    EXPECT_NE(answer.error, "");

    OneAnswerServer second("");
    HttpClient client;
    ASSERT_TRUE(client.post(second.url, {}, "x"));
    client.cancel();
    EXPECT_FALSE(client.busy());
    EXPECT_FALSE(client.poll().has_value());
}
