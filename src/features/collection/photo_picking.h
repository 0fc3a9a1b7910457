#pragma once

#include <functional>
#include <string>

#include "features/collection/photo_picker.h"
#include "platform/tree/node.h"

class CollectionService;
class Gameplay;
class PhotoChooser;
class PhotoImportQueue;

// The way of a photo from the player's album into the collection, or to a page that waits for it.
class PhotoPicking final : public Node {
public:
    void bind(Gameplay& gameplay);

    void pick_photo();
    // The photo goes to `target` instead, which keeps it with `request_id`. `failed` hears why not.
    void pick_photo_for(std::function<void(const std::string& path)> target,
                        PhotoPicker::Source source = PhotoPicker::Source::LIBRARY,
                        std::function<void(std::string_view code)> failed = {});
    // That page does not need it any more, or has kept it.
    void release_record_photo(const std::string& path);
    [[nodiscard]] const std::string& record_request_id() const { return record_request_id_; }

    PhotoPicker* picker = nullptr;
    PhotoImportQueue* queue = nullptr;

protected:
    void process(double dt) override;

private:
    bool begin(PhotoPicker::Source source);
    void finish_picker();
    void on_selected(const std::string& path);
    void on_cancelled();
    void on_failed(std::string_view code);

    Gameplay* gameplay_ = nullptr;
    int token_ = 0;
    std::function<void(const std::string&)> target_;
    std::function<void(std::string_view)> target_failed_;
    std::string record_request_id_;
    Ref<PhotoChooser> chooser_;
};
