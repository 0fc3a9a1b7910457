#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct HttpAnswer {
    bool arrived = false;  // false: no connection, time-out, refused certificate ...
    int code = 0;          // of the answer that arrived
    std::string body;
    std::string error;  // why nothing arrived
};

// Sends one request at a time on a thread of its own. Certificates are verified.
class HttpClient {
public:
    explicit HttpClient(double timeout_s = 20.0) : timeout_s_(timeout_s) {}
    ~HttpClient() { cancel(); }
    HttpClient(const HttpClient&) = delete;
    HttpClient& operator=(const HttpClient&) = delete;

    // `headers` are whole lines. False while another request is under way.
    bool post(const std::string& url, const std::vector<std::string>& headers, std::string body);

    // The answer, once, after it has come. Ask every frame on the thread that posted.
    [[nodiscard]] std::optional<HttpAnswer> poll();

    // No answer will come; returns at once.
    void cancel();

    [[nodiscard]] bool busy() const { return request_ != nullptr; }

private:
    struct Request;

    double timeout_s_;
    std::shared_ptr<Request> request_;
};
