/*
 * Leads a pick from the button to its end. begin() saves a request in the queue, takes the input
 * and starts the picker; one of the picker's three signals then comes back, and finish_picker()
 * gives the input free again. A chosen photo goes to target_ if a page has set one, else through
 * the queue into the collection. A token_ other than 0 keeps a second pick from starting, and a
 * dropped file takes the same way through process().
 */
#include "features/collection/photo_picking.h"

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/collection/collection_service.h"
#include "features/collection/photo_chooser.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_wait.h"
#include "features/collection/selected_photos.h"
#include "features/household/household.h"
#include "features/sparkle/companionship.h"
#include "features/ui/result_words.h"
#include "features/ui/world_ui.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"

void PhotoPicking::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    queue = &make<PhotoImportQueue>("PhotoImportQueue");
    queue->bind(*gameplay.session, *gameplay.collection);
    gameplay.ui->set_room_button(RoomButtons::RECORD, [this] { open_record(); });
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
        // Closing can be asked for from within the chooser's own callback, so it is freed later
        // and not while it still runs.
        if (PhotoChooser* open = chooser_.get())
            open->free_later();
        chooser_ = nullptr;
    };
    if (arguments().has(SelectedPhotos::SWITCH) && gameplay.session->profile_kind != "qa" &&
        SelectedPhotos().recover(*gameplay.collection, *gameplay.session) > 0)
        gameplay.ui->toast("刚才选的照片已收好，在小铁盒里。");
}

// Without the diary there are only photos.
void PhotoPicking::open_record() {
    if (CollectionService::records_enabled())
        gameplay_->ui->open_panel("record");
    else
        pick_photo();
}

bool PhotoPicking::begin(PhotoPicker::Source source, const std::string& instead_of) {
    // The picker works under the saved id, so a photo left in the inbox can be matched to its
    // request even after a restart.
    request_id_ = queue->prepare_request(instead_of);
    if (request_id_.empty()) {
        // A photo still in the inbox explains the refusal; without one it was the saving that
        // failed.
        gameplay_->ui->toast(queue->native_selection().empty()
                                 ? "没有保存成功，请稍后再试。"
                                 : "先把上次选的照片收好，再选下一张吧。");
        return false;
    }
    // Taken before start(), which may fail at once and call on_failed(); a token taken after that
    // would not be given back.
    if (auto* input = gameplay_->world->find<InputCoordinator>(InputCoordinator::NODE))
        token_ = input->acquire(this, "photo_picker");
    gameplay_->companionship->obscured = true;
    picker->start(request_id_, source);
    return true;
}

void PhotoPicking::pick_photo() {
    if (token_ != 0)
        return;
    target_.reset();
    begin(PhotoPicker::Source::LIBRARY);
}

void PhotoPicking::pick_photo_for(Target target, PhotoPicker::Source source) {
    if (token_ != 0)
        return;
    target_ = std::move(target);
    // When begin() refuses, no signal of the picker follows, so the target has to be dropped here.
    if (!begin(source, target_->instead_of))
        target_.reset();
}

// As if it had been chosen from the list: by whoever has opened that, else by the page on which a
// photo can be put, else for the collection.
void PhotoPicking::process(double) {
    const std::string dropped = device().take_dropped();
    if (dropped.empty())
        return;
    // An open pick is simply answered by the file. Otherwise one is started first, because
    // complete() does nothing without an active_id, and so it also passes the file over when that
    // start was refused.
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
    if (auto* input = gameplay_->world->find<InputCoordinator>(InputCoordinator::NODE))
        input->release(std::exchange(token_, 0));
    gameplay_->companionship->obscured = false;
}

void PhotoPicking::on_selected(const std::string& path) {
    finish_picker();
    // Taken out before it is called, so the target may ask for another photo from within.
    if (const auto target = std::exchange(target_, {})) {
        target->selected(path, request_id_);
        return;
    }
    queue->import_selected(path, queue->request_id(), [this](const auto& result) { tell(result); });
}

void PhotoPicking::tell(const CollectionService::Result& result) {
    // What cannot be read today cannot be tomorrow.
    const bool hopeless = result.code == "invalid_image" || result.code == "image_too_large";
    if (result.ok)
        gameplay_->ui->toast_now("照片收好了。选择一个相框，就能摆出来。");
    else
        gameplay_->ui->toast_now(hopeless ? result_words(false, result.code)
                                          : "照片还没收好，可以在收藏里重试。");
    gameplay_->ui->refresh_page();
}

void PhotoPicking::on_cancelled() {
    queue->clear_request();
    finish_picker();
    if (!std::exchange(target_, {}))
        gameplay_->ui->toast("这次先不选。");
}

// Unlike after a cancel the request stands, so a photo that still reaches the inbox under its id
// turns up in pending().
void PhotoPicking::on_failed(std::string_view code) {
    finish_picker();
    if (const auto target = std::exchange(target_, {}))
        target->failed(code);
    else
        gameplay_->ui->toast_now("没有读到照片，请重试。");
}
