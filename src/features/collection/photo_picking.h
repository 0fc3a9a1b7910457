#pragma once

#include <functional>
#include <optional>
#include <string>

#include "features/collection/collection_service.h"
#include "features/collection/photo_picker.h"
#include "platform/tree/node.h"

struct Household;
class PhotoChooser;
class PhotoImportQueue;

// The way of a photo from the player's album into the collection, or to a page that waits for it.
class PhotoPicking final : public Node {
public:
    void bind(Household& gameplay);

    void open_record();  // the page for a new one
    void pick_photo();
    // The photo goes to `target` instead, which keeps it under the request's id.
    struct Target {
        std::function<void(const std::string& path, const std::string& request_id)> selected;
        std::function<void(std::string_view code)> failed;
        std::string instead_of;  // a photo that it holds already
    };
    void pick_photo_for(Target target, PhotoPicker::Source source = PhotoPicker::Source::LIBRARY);

    PhotoPicker* picker = nullptr;
    PhotoImportQueue* queue = nullptr;

protected:
    void process(double dt) override;

private:
    bool begin(PhotoPicker::Source source, const std::string& instead_of = "");
    void tell(const CollectionService::Result& result);
    void finish_picker();
    void on_selected(const std::string& path);
    void on_cancelled();
    void on_failed(std::string_view code);

    Household* gameplay_ = nullptr;
    int token_ = 0;
    std::optional<Target> target_;
    std::string request_id_;
    Ref<PhotoChooser> chooser_;
};
