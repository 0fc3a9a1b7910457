/*
 * Turns the player's records into cards on the cork board and keeps the choice in the session's
 * "metadata" section. bind ties it to the collection's changed signal; from then on sync reads the
 * kept places and pins, lets arrange settle who hangs where, commits what differs and calls draw.
 * pin rewrites the list of pins and then runs sync as well. tap relies on shown_ and drawn_
 * telling of the same cards, which holds once draw has run. Until bind succeeds gameplay_ is null,
 * and pin, sync and is_pinned leave things as they are.
 */
#include "features/collection/cork_board.h"

#include <algorithm>
#include <span>

#include "core/game_session.h"
#include "features/collection/board_card.h"
#include "features/collection/cork_cards.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "room/inspection.h"

namespace {

using Kind = CorkBoard::Kind;

constexpr const char *PINS = "cork_board_pins", *CARDS = "cork_board";  // in "metadata"
// In the order in which free places are filled: P3 before P1 and P2. Their number also limits
// cards and pins of that kind, to three photos and two notes.
constexpr const char *PHOTO_PLACES[]{"P3", "P1", "P2"}, *NOTE_PLACES[]{"N1", "N2"};

constexpr const char* FIRST_DAY = "第一天";

std::span<const char* const> places(Kind kind) {
    if (kind == Kind::PHOTO)
        return PHOTO_PLACES;
    return kind == Kind::NOTE ? std::span<const char* const>(NOTE_PLACES)
                              : std::span<const char* const>();
}

// With its first words a photo becomes a record of its own.
std::string name_now(const std::vector<CorkBoard::Record>& records, const std::string& id) {
    // Metadata may still hold "photo:" with the photo's id after the record got an id of its own,
    // so both spellings find it. An id that fits neither comes back unchanged, and sync and
    // arrange then drop it.
    const auto record = std::ranges::find_if(records, [&](const CorkBoard::Record& one) {
        return one.id == id || std::string(CollectionService::LONE_PHOTO) + one.photo_id == id;
    });
    return record != records.end() ? record->id : id;
}

std::string date_on_card(const CollectionService::Record& record) {
    return format("%d·%d", record.local.month, record.local.day);
}

}  // namespace

void CorkBoard::bind(Household& gameplay) {
    Node* const board = gameplay.world->find(PIECE);
    Node* const model = board ? board->find("Model") : nullptr;
    if (!model || !gameplay.inspection)
        return;
    gameplay_ = &gameplay;
    cards_ = &board->make<CorkCards>("CorkCards");
    cards_->bind(*model);
    gameplay.collection->changed.connect(this, &CorkBoard::sync);
    gameplay.inspection->answer_for(PIECE, *this, {.touches = this, .priority = 51});
    sync();
}

Kind CorkBoard::kind_of(const Record& record) {
    // A photo decides first, so a record with both photo and words hangs among the photos. Words
    // of nothing but blanks count as none.
    if (!record.photo_id.empty())
        return Kind::PHOTO;
    return trim(record.text).empty() ? Kind::NONE : Kind::NOTE;
}

// Picks for each kind as many records as it has places, pinned ones first, then the rest in the
// order given. Whoever had a place keeps it, and newcomers take what is left. With C, B, A on P3,
// P1, P2, no pins and a new photo D, wanted is D, A, B: C goes, D takes P3 and the others stay.
CorkBoard::Cards CorkBoard::arrange(const Cards& before, const std::vector<Record>& records,
                                    const std::vector<std::string>& pins) {
    Cards cards;
    for (const Kind kind : {Kind::PHOTO, Kind::NOTE}) {
        const auto room = places(kind);
        std::vector<std::string> wanted;
        for (const bool pinned : {true, false}) {
            for (const Record& record : records) {
                if (kind_of(record) == kind && wanted.size() < room.size() &&
                    (std::ranges::count(pins, record.id) > 0) == pinned)
                    wanted.push_back(record.id);
            }
        }
        std::vector<std::string> free;
        for (const std::string place : room) {
            const auto was = before.find(place);
            if (was != before.end() && std::erase(wanted, was->second) > 0)
                cards.emplace(place, was->second);
            else
                free.push_back(place);
        }
        // Backwards, so the last choice gets the first free place: on an empty board A, B, C,
        // newest first, land as C on P3, B on P1, A on P2. free cannot run short, since wanted was
        // no longer than the room and lost an entry for each place kept.
        for (std::size_t i = 0; i < wanted.size(); ++i)
            cards.emplace(free[i], wanted[wanted.size() - 1 - i]);
    }
    return cards;
}

std::vector<std::string> CorkBoard::pins() const {
    std::vector<std::string> pins;
    for (const Json& id : gameplay_->session->view("metadata")[PINS].items())
        if (id.is_text())
            pins.push_back(id.to_text());
    return pins;
}

bool CorkBoard::is_pinned(std::string_view record_id) const {
    return gameplay_ && std::ranges::count(pins(), record_id) > 0;
}

std::size_t CorkBoard::pins_left(Kind kind) const {
    const std::vector<std::string> pinned = pins();
    const auto held =
        std::ranges::count_if(gameplay_->collection->records(), [&](const Record& record) {
            return kind_of(record) == kind && std::ranges::count(pinned, record.id) > 0;
        });
    const std::size_t room = places(kind).size();
    // Clamped before subtracting, because more pins than places would wrap the unsigned result
    // round to a huge number.
    return room - std::min(room, static_cast<std::size_t>(held));
}

CorkBoard::Result CorkBoard::pin(const std::string& record_id, bool on) {
    if (!gameplay_)
        return {false, "unknown_record"};
    const std::vector<Record> records = gameplay_->collection->records();
    const auto record = std::ranges::find(records, record_id, &Record::id);
    if (record == records.end())
        return {false, "unknown_record"};
    const Kind kind = kind_of(*record);
    if (kind == Kind::NONE)
        return {false, "cannot_hang"};
    // Asked before the room is counted, so pinning a pinned record on a full board is no failure.
    if (is_pinned(record_id) == on)
        return {true, "unchanged"};
    if (on && pins_left(kind) == 0)
        return {false, "board_full"};
    Json kept = Json::array();
    for (const std::string& id : pins())
        if (id != record_id)
            kept.push(id);
    if (on)
        kept.push(record_id);
    Json metadata = gameplay_->session->section("metadata");
    metadata.set(PINS, std::move(kept));
    if (!gameplay_->session->commit_sections({{"metadata", metadata}}))
        return {false, "save_failed"};
    sync();
    return {true, on ? "pinned" : "unpinned"};
}

void CorkBoard::sync() {
    if (!gameplay_)
        return;
    const std::vector<Record> records = gameplay_->collection->records();
    Json metadata = gameplay_->session->section("metadata");
    Cards before;
    for (const auto& [place, id] : metadata[CARDS].entries())
        if (id.is_text())
            before.emplace(place, name_now(records, id.to_text()));
    const std::vector<std::string> held = pins();
    std::vector<std::string> live = held;
    for (std::string& id : live)
        id = name_now(records, id);
    std::erase_if(live, [&](const std::string& id) {
        const auto record = std::ranges::find(records, id, &Record::id);
        return record == records.end() || kind_of(*record) == Kind::NONE;
    });
    shown_ = arrange(before, records, live);
    // before already carries the present ids, so a card whose record merely changed its id causes
    // no commit; name_now translates it again next time. A changed or dropped pin does count,
    // since live is compared with the pins as stored.
    if (shown_ != before || live != held) {
        Json cards = Json::object(), kept = Json::array();
        for (const auto& [place, id] : shown_)
            cards.set(place, id);
        for (const std::string& id : live)
            kept.push(id);
        metadata.set(CARDS, std::move(cards));
        if (live != held)
            metadata.set(PINS, std::move(kept));
        gameplay_->session->commit_sections(
            {{"metadata", metadata}});  // or not, and hang all the same
    }
    draw(records);
}

void CorkBoard::draw(const std::vector<Record>& records) {
    std::vector<Record> now;
    for (const auto& [place, id] : shown_)
        now.push_back(*std::ranges::find(records, id, &Record::id));
    if (drew_ && now == drawn_)
        return;
    drew_ = true;
    drawn_ = now;
    cards_->clear();
    bool photo = false, note = false;
    std::size_t next = 0;
    for (const auto& [place, id] : shown_) {
        // Stepped ahead of the continue below, to keep now and shown_ at the same card when a
        // photo cannot be read.
        const Record& record = now[next++];
        CorkCards::Card card{.date = date_on_card(record), .text = record.text};
        if (kind_of(record) == Kind::PHOTO) {
            card.kind = CorkCards::Card::Kind::PHOTO;
            for (const auto size : {CollectionService::Size::THUMB, CollectionService::Size::FULL})
                if (!card.photo)
                    card.photo = gameplay_->collection->texture(record.photo_id, size,
                                                                CollectionService::Where::ROOM);
            if (!card.photo)
                continue;
            photo = true;
        } else {
            note = true;
        }
        cards_->hang(place, card);
    }
    // True for a photo hung, not merely chosen: when none could be read, the drawing takes P3.
    if (!photo)
        cards_->hang("P3", {.kind = CorkCards::Card::Kind::DRAWING});
    if (!note)
        cards_->hang("N1", {.date = FIRST_DAY});
}

bool CorkBoard::tap(Vec2 point) {
    if (!cards_)
        return false;
    const std::string place = cards_->place_at(SpaceWorld::main(*tree()).camera()->ray(point));
    if (place.empty())
        return false;
    const auto card = shown_.find(place);
    if (card != shown_.end()) {
        const Record& record = *std::ranges::find(drawn_, card->second, &Record::id);
        show_board_card(*gameplay_,
                        {date_on_card(record), record.text, record.photo_id, record.id});
    } else if (place.starts_with('P')) {
        show_board_card(*gameplay_, {.words = "乌鸦画的。"});
    } else {
        show_board_card(*gameplay_, {.date = FIRST_DAY});
    }
    return true;
}
