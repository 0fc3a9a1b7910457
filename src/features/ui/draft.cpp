/*
 * Holds a text that is being typed and stores it in the device settings. The constructor reads
 * what was stored; write_in() ties the words to a field, and each change then leads to keep()
 * within a second, as do a pause of the app and the draft's own end.
 */
#include "features/ui/draft.h"

#include <utility>

#include "core/device_settings.h"

namespace {

constexpr double KEPT_AFTER_S = 1.0;

}  // namespace

// An app that is put away may end without another word.
class Draft::Watch final : public Node {
public:
    explicit Watch(Draft& draft) : draft_(draft) {}

protected:
    void notice(Notice what) override {
        if (what == Notice::paused)
            draft_.keep();
    }

private:
    Draft& draft_;
};

Draft::Draft(std::string section, std::string key)
    : section_(std::move(section)),
      key_(std::move(key)),
      words_(DeviceSettings::shared().get_value(section_, key_).to_text()),
      kept_(words_) {}

// The draft must outlive the field, whose watch, listener and timer all point back to it.
void Draft::write_in(TextField& field, std::string_view before) {
    field.set_text(words_.empty() ? before : words_);
    field.make<Watch>("Draft", *this);
    waits_ = false;  // whoever would have kept them went with the last field
    field.changed.connect([this, &field](const std::string& text) {
        words_ = text;
        // Only the first change starts the timer; later ones within that second are saved along
        // with it.
        if (!std::exchange(waits_, true))
            field.after(KEPT_AFTER_S, [this] { keep(); });
    });
}

void Draft::keep() {
    waits_ = false;
    // Timer, pause and destructor may all ask, so unchanged words are not written again.
    if (words_ == kept_)
        return;
    kept_ = words_;
    DeviceSettings::shared().set_value(section_, key_, words_.empty() ? Json() : Json(words_));
}

void Draft::clear() {
    words_.clear();
    keep();
}
