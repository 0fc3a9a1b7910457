#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "features/collection/collection_service.h"

// Brings picked photos in without losing one: each is copied aside first, and what could not be
// kept waits there until the player tries again or lets it go.
class PhotoImportQueue final : public Node {
public:
    struct Item {
        std::string id;  // 24 hexadecimal digits, or "unstaged": not even copied yet
        std::string path;
    };
    using Done = std::function<void(const CollectionService::Result&)>;
    static constexpr const char* UNSTAGED = "unstaged";

    void bind(GameSession& session, CollectionService& collection, Files files = Files());

    // The pick that is under way, or whose photo still waits. Empty when refused: the last one has
    // to be brought in first, or the profile cannot be saved. `instead_of`: a photo that somebody
    // holds already and may let go of.
    std::string prepare_request(const std::string& instead_of = "");
    bool clear_request();
    [[nodiscard]] std::string request_id() const;
    [[nodiscard]] std::string native_selection() const;  // what the phone's picker has left
    static bool valid_id(std::string_view id);

    void import_selected(const std::string& path, std::string id, const Done& done);
    [[nodiscard]] std::vector<Item> pending() const;
    void retry(const std::string& id, const Done& done);
    bool discard(const std::string& id);
    // Whoever held a picked photo does not need it any more: nothing of it waits on.
    void let_go(const std::string& path, const std::string& id);

    [[nodiscard]] const std::string& inbox() const { return inbox_; }

    Signal<> changed;

private:
    [[nodiscard]] std::string inbox_image(const std::string& id) const;
    void sweep() const;
    void take_back_lost() const;
    [[nodiscard]] bool stage(const std::string& from, const std::string& to) const;

    GameSession* session_ = nullptr;
    CollectionService* collection_ = nullptr;
    Files files_;
    std::string staging_, inbox_;
    std::string unstaged_;  // the player's own file, never touched
};
