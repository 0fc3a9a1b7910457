#include "ui/draft.h"

#include <cctype>
#include <map>
#include <utility>

#include "platform/device/files.h"
#include "platform/device/folders.h"

namespace {

constexpr double KEPT_AFTER_S = 1.0;
constexpr std::size_t LONGEST = 64 * 1024;  // bytes; no field takes so many

std::string beside_profile;  // none: no profile is open

std::string folder() {
    return beside_profile.empty() ? user_path("drafts") : beside_profile;
}

// What a full disk refused lasts as long as the app does. By file.
std::map<std::string, std::string> refused;

std::string file_name(std::string_view name) {
    std::string safe(name);
    for (char& c : safe)
        if (!std::isalnum(static_cast<unsigned char>(c)) && c != '.' && c != '-')
            c = '_';
    return safe;
}

}  // namespace

// Lies in the field and writes down what is typed there, until its draft or the field goes.
class Draft::Pen final : public Node {
public:
    Pen(Draft& draft, TextField& field) : draft_(&draft) {
        field.changed.connect(this, [this](const std::string& words) {
            if (draft_)
                draft_->written(words);
        });
    }
    void lay_down() {
        draft_ = nullptr;
        free_later();
    }
    void keep_soon() {
        after(KEPT_AFTER_S, [this] { keep(); });
    }

protected:
    // An app that is put away may end without another word.
    void notice(Notice what) override {
        if (what == Notice::paused)
            keep();
    }

private:
    void keep() {
        if (draft_)
            draft_->keep();
    }

    Draft* draft_;
};

void Draft::lie_beside(const std::string& profile) {
    beside_profile = join_path(folder_of(profile), "drafts");
    // The app's last version had one place for all profiles, and the player's words lie there.
    if (profile.starts_with(user_path("profiles/player/")))
        Files().rename(user_path("drafts"), beside_profile);
}

Draft::Draft(std::string_view name) : path_(join_path(folder(), file_name(name))) {
    const auto held = refused.find(path_);
    waits_ = held != refused.end();  // there may be room by now
    if (waits_)
        words_ = held->second;
    begun_ = waits_ || (Files().exists(path_) && Files().read(path_, words_, LONGEST).ok);
}

Draft::~Draft() {
    keep();
    if (pen_)
        pen_->lay_down();
}

void Draft::write_in(TextField& field, std::string_view before) {
    before_ = before;
    field.set_text(begun_ ? std::string_view(words_) : before);
    if (pen_)
        pen_->lay_down();
    keep();  // whoever would have done it went with the last field
    pen_ = &field.make<Pen>("Pen", *this, field);
}

// The new file takes the old one's place as one step. It need not reach the disk yet: what the
// system holds outlives the app.
void Draft::written(const std::string& words) {
    words_ = words;
    begun_ = words_ != before_;
    if (!begun_)
        return clear();
    const Files files;
    const std::string fresh = path_ + ".new";
    if (!files.make_folder(folder_of(path_)) || !files.write(fresh, words_) ||
        !files.rename(fresh, path_, Files::Keep::SOON))
        files.remove(fresh);
    refused.erase(path_);  // these are older
    if (!std::exchange(waits_, true) && pen_)
        pen_->keep_soon();
}

void Draft::keep() {
    if (!std::exchange(waits_, false))
        return;
    if (Files().replace(path_, words_))
        refused.erase(path_);
    else
        refused.insert_or_assign(path_, words_);
}

void Draft::clear() {
    words_.clear();
    begun_ = waits_ = false;
    refused.erase(path_);
    Files().remove(path_);
}

void Draft::keep_refused() {
    std::erase_if(refused,
                  [](const auto& held) { return Files().replace(held.first, held.second).ok; });
}

void Draft::clear_all(std::string_view beginning) {
    const std::string wanted = join_path(folder(), file_name(beginning));
    std::erase_if(refused, [&](const auto& held) { return held.first.starts_with(wanted); });
    for (const std::string& name : Files().list(folder()))
        if (const std::string path = join_path(folder(), name); path.starts_with(wanted))
            Files().remove(path);
}
