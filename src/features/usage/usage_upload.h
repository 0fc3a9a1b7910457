#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/error_report.h"
#include "platform/device/files.h"
#include "platform/device/http_client.h"
#include "platform/tree/node.h"

class Column;

// Sends what the usage log has put in its outbox, one batch after the other, and waits longer after
// each failure. Without the player's consent and an address it does nothing. While it is in the
// tree, errors are recorded as events too.
class UsageUpload : public Node {
public:
    static constexpr std::size_t MAX_EVENTS = 500;       // in one batch
    static constexpr std::size_t MAX_BODY = 250 * 1024;  // bytes, of which 1024 are the envelope's
    static constexpr std::size_t MAX_WAITING = 40;       // batches; older ones are given up

    void send_now();
    void pack();
    void on_answer(const HttpAnswer& answer);

    double start_delay = 10.0;     // seconds to the first attempt
    std::int64_t next_try_at = 0;  // Unix seconds
    std::int64_t backoff = 0;      // seconds, after failures
    std::string last;              // the last answer's code, "no_network" or nothing
    int sent_batches = 0;
    // How a batch goes out. False when it cannot even start.
    std::function<bool(const std::string& url, std::string body)> post;

    [[nodiscard]] const ErrorReport* errors() const { return errors_.get(); }

protected:
    void entered() override;
    void ready() override;
    void process(double dt) override;
    void notice(Notice what) override;
    void leaving() override;

private:
    void build_page(Column& page);
    [[nodiscard]] std::string status() const;
    bool pack_file(const std::string& name);
    void load_state();
    void save_state() const;
    void failed(const std::string& why);
    void wait(std::int64_t seconds);
    void settled(const std::string& batch);

    Files files_;
    HttpClient http_{20.0};
    std::unique_ptr<ErrorReport> errors_;
    std::string sending_;  // the batch on its way
};
