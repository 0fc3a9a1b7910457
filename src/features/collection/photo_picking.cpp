#include "features/collection/photo_picking.h"

#include "core/input_coordinator.h"
#include "features/collection/collection_service.h"
#include "features/collection/photo_chooser.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_wait.h"
#include "features/gameplay/gameplay.h"
#include "features/sparkle/companionship.h"
#include "features/ui/world_ui.h"
#include "platform/device/device.h"

void PhotoPicking::bind(Gameplay& gameplay) {
    gameplay_ = &gameplay;
    queue = &make<PhotoImportQueue>("PhotoImportQueue");
    queue->bind(*gameplay.session, *gameplay.collection);
    gameplay.ui->set_room_button(RoomButtons::RECORD,
                                 [ui = gameplay.ui] { ui->open_panel("record"); });
    picker = &add(std::make_unique<PhotoPicker>());
    picker->selected.connect(this, &PhotoPicking::on_selected);
    picker->cancelled.connect(this, &PhotoPicking::on_cancelled);
    picker->failed.connect(this, &PhotoPicking::on_failed);
    gameplay.ui->add(std::make_unique<PhotoWait>(*picker, gameplay.ui->buttons));
    picker->open_chooser = [this] {
        chooser_ = &gameplay_->ui->add(std::make_unique<PhotoChooser>(
            gameplay_->ui->buttons, [this](const std::string& path) { picker->complete(path); },
            [this] { picker->cancel(); }));
    };
    picker->close_chooser = [this] {
        if (PhotoChooser* open = chooser_.get())
            open->free_later();
        chooser_ = nullptr;
    };
}

bool PhotoPicking::begin(PhotoPicker::Source source) {
    if (token_ != 0)
        return false;
    record_request_id_ = queue->prepare_request();
    if (record_request_id_.empty()) {
        gameplay_->ui->toast(queue->native_selection().empty()
                                 ? "没有保存成功，请稍后再试。"
                                 : "先把上次选的照片收好，再选下一张吧。");
        return false;
    }
    if (auto* input = gameplay_->world->find<InputCoordinator>("InputCoordinator"))
        token_ = input->acquire(this, "photo_picker");
    gameplay_->companionship->obscured = true;
    picker->start(record_request_id_, source);
    return true;
}

void PhotoPicking::pick_photo() {
    target_ = nullptr;
    target_failed_ = nullptr;
    begin(PhotoPicker::Source::LIBRARY);
}

void PhotoPicking::pick_photo_for(std::function<void(const std::string&)> target,
                                  PhotoPicker::Source source,
                                  std::function<void(std::string_view)> failed) {
    if (token_ != 0)
        return;
    target_ = std::move(target);
    target_failed_ = std::move(failed);
    if (!begin(source))
        target_ = nullptr;
}

// As if it had been chosen from the list: by whoever has opened that, else by the page on which a
// photo can be put, else for the collection.
void PhotoPicking::process(double) {
    const std::string dropped = device().take_dropped();
    if (dropped.empty())
        return;
    if (picker->active_id.empty()) {
        const auto album = gameplay_->ui->buttons.find("record_album");
        if (album != gameplay_->ui->buttons.end() && album->second)
            album->second->press();
        else
            pick_photo();
    }
    picker->complete(dropped);
}

void PhotoPicking::finish_picker() {
    if (auto* input = gameplay_->world->find<InputCoordinator>("InputCoordinator"))
        input->release(std::exchange(token_, 0));
    gameplay_->companionship->obscured = false;
}

void PhotoPicking::on_selected(const std::string& path) {
    finish_picker();
    if (const auto target = std::exchange(target_, nullptr)) {
        target(path);
        return;
    }
    queue->import_selected(path, queue->request_id(), [this](const auto& result) {
        gameplay_->ui->toast_now(result.ok ? "照片收好了。选择一个相框，就能摆出来。"
                                           : "照片还没收好，可以在收藏里重试。");
        gameplay_->ui->refresh_page();
    });
}

void PhotoPicking::on_cancelled() {
    queue->clear_request();
    finish_picker();
    record_request_id_.clear();
    if (!std::exchange(target_, nullptr))
        gameplay_->ui->toast("这次先不选。");
}

void PhotoPicking::on_failed(std::string_view code) {
    finish_picker();
    record_request_id_.clear();
    if (std::exchange(target_, nullptr)) {
        if (const auto told = std::exchange(target_failed_, nullptr))
            told(code);
        return;
    }
    gameplay_->ui->toast_now("没有读到照片，请重试。");
}

void PhotoPicking::release_record_photo(const std::string& path) {
    if (!path.empty() && folder_of(path) == queue->inbox())
        Files().remove(path);
    queue->clear_request();
    record_request_id_.clear();
}
