/*
 * Stores a value as a kind plus either an inline number or a shared pointer to text, a list or an
 * object, and converts such values from and to JSON text. Reads go through `array_data` and
 * `object_data`, which give null for another kind or an empty container, so that readers fall back
 * to defaults. Changes go through `own_array` and `own_object`, which first copy storage that
 * others still hold. Parsing feeds the library's events to `Builder`, which assembles containers
 * from the inside out; dumping walks the finished value recursively. A list may also lie folded as
 * its own dump, and the first look inside parses it back in place.
 */
#include "platform/base/json.h"

#include <algorithm>
#include <cassert>
#include <charconv>
#include <cmath>
#include <iterator>
#include <nlohmann/json.hpp>

#include "platform/base/text.h"

// Holds either the items or their dump, not both at once. The unique pointer makes it impossible
// to copy, so `own_array` copies just the items.
struct Json::Array {
    std::vector<Json> items;
    std::unique_ptr<const std::string> folded;  // in place of the items

    // Runs only while `folded` is set. The text is moved to a local first, because the assignment
    // replaces `folded` while the parser's result is being taken over. It relies on the text being
    // a list with at least one item: an empty one would have no storage to take from.
    void unfold() {
        const auto text = std::move(folded);
        *this = std::move(*static_cast<Array*>(parse(*text).value.shared_.get()));
    }
};

struct Json::Object {
    // Small objects are searched entry by entry, larger ones through `sorted`.
    static constexpr std::size_t LARGE = 16;

    std::vector<Entry> entries;
    // Either empty, with up to LARGE entries, or exactly as long as `entries`. Every change to the
    // entries has to keep it so, since `find` picks its way of searching by whether this is empty.
    std::vector<std::uint32_t> sorted;  // places of the entries in the order of their keys

    [[nodiscard]] auto place_in_sorted(std::string_view key) const {
        return std::lower_bound(sorted.begin(), sorted.end(), key,
                                [&](std::uint32_t at, std::string_view k) {
                                    return std::string_view(entries[at].key) < k;
                                });
    }

    // Gives the place of the entry, or `entries.size()` when the key is missing. While equal keys
    // are still present, the search entry by entry stops at the first of them, which
    // `Json::object` uses to notice doubles.
    [[nodiscard]] std::size_t find(std::string_view key) const {
        if (sorted.empty()) {
            for (std::size_t i = 0; i < entries.size(); ++i) {
                if (entries[i].key == key)
                    return i;
            }
            return entries.size();
        }
        const auto at = place_in_sorted(key);
        return at != sorted.end() && entries[*at].key == key ? *at : entries.size();
    }

    // Rebuilds the index from nothing; the entries themselves stay in the order they were written.
    void sort() {
        sorted.clear();
        if (entries.size() <= LARGE)
            return;
        sorted.resize(entries.size());
        for (std::uint32_t i = 0; i < sorted.size(); ++i)
            sorted[i] = i;
        std::sort(sorted.begin(), sorted.end(), [&](std::uint32_t a, std::uint32_t b) {
            return entries[a].key < entries[b].key;
        });
    }

    // Expects a key that is not there yet. The new place is `entries.size()` before the push, and
    // it is put into the index first so that the search compares existing entries only. While
    // there is no index, `sort` is tried after each push and builds one when the 17th entry
    // arrives. The reference it returns breaks as soon as the entries grow again.
    Json& add(std::string_view key) {
        if (!sorted.empty())
            sorted.insert(place_in_sorted(key), static_cast<std::uint32_t>(entries.size()));
        entries.push_back({std::string(key), {}});
        if (sorted.empty())
            sort();
        return entries.back().value;
    }
};

Json::Json(std::string value)
    : kind_(Kind::text), shared_(std::make_shared<std::string>(std::move(value))) {}

Json Json::array(std::vector<Json> items) {
    Json json;
    json.kind_ = Kind::array;
    // An empty list holds no storage at all; `array_data` then gives null, which readers take as
    // no items.
    if (!items.empty())
        json.shared_ = std::make_shared<Array>(Array{std::move(items), {}});
    return json;
}

Json Json::object(std::initializer_list<Entry> entries) {
    return object(std::vector<Entry>(entries));
}

Json Json::object(std::vector<Entry> entries) {
    Json json;
    json.kind_ = Kind::object;
    if (entries.empty())
        return json;
    auto data = std::make_shared<Object>();
    data->entries = std::move(entries);
    data->sort();
    const auto& all = data->entries;
    // Small objects compare every entry with the first one of its key, at most 16 times 16 steps.
    // In a large one equal keys stand next to each other in the index, so one pass over neighbours
    // is enough.
    const bool doubled =
        data->sorted.empty()
            ? std::any_of(all.begin(), all.end(),
                          [&](const Entry& e) { return &all[data->find(e.key)] != &e; })
            : std::adjacent_find(data->sorted.begin(), data->sorted.end(), [&](auto a, auto b) {
                  return all[a].key == all[b].key;
              }) != data->sorted.end();
    // Setting the entries one after the other lets a later value replace an earlier one at the
    // earlier place: a=1, b=2, a=3 becomes a=3, b=2.
    if (doubled) {
        for (Entry& entry : data->entries)
            json.set(entry.key, std::move(entry.value));
        return json;
    }
    json.shared_ = std::move(data);
    return json;
}

// Although const, this may rewrite the shared storage: a folded list is unfolded for all its
// holders at once. That is why reading a folded list from two threads is not allowed.
const Json::Array* Json::array_data() const {
    auto* data = kind_ == Kind::array ? static_cast<Array*>(shared_.get()) : nullptr;
    if (data && data->folded)
        data->unfold();
    return data;
}

const Json::Object* Json::object_data() const {
    return kind_ == Kind::object ? static_cast<const Object*>(shared_.get()) : nullptr;
}

// Gives storage that no other value holds, ready to be changed. Fetching the data first also
// unfolds it, so that the copy gets real items. A value of another kind loses its content and
// becomes an empty list.
Json::Array& Json::own_array() {
    const Array* data = array_data();
    if (!data || shared_.use_count() > 1) {
        auto own = std::make_shared<Array>();
        if (data)
            own->items = data->items;
        kind_ = Kind::array;
        shared_ = std::move(own);
    }
    return *static_cast<Array*>(shared_.get());
}

Json::Object& Json::own_object() {
    const Object* data = object_data();
    if (!data || shared_.use_count() > 1) {
        auto own = data ? std::make_shared<Object>(*data) : std::make_shared<Object>();
        kind_ = Kind::object;
        shared_ = std::move(own);
    }
    return *static_cast<Object*>(shared_.get());
}

bool Json::to_bool(bool fallback) const {
    return kind_ == Kind::boolean ? number_.boolean : fallback;
}

std::int64_t Json::to_int(std::int64_t fallback) const {
    if (kind_ == Kind::integer)
        return number_.integer;
    // Beyond this a real no longer fits.
    if (kind_ == Kind::real && std::abs(number_.real) < 0x1p63)
        return static_cast<std::int64_t>(number_.real);
    // Also reached by NaN and the infinities, for which the comparison above is false, and by
    // -2^63 itself.
    return fallback;
}

double Json::to_real(double fallback) const {
    if (kind_ == Kind::real)
        return number_.real;
    return kind_ == Kind::integer ? static_cast<double>(number_.integer) : fallback;
}

// The reference points into the shared text, or to one static empty string for other kinds, so
// nothing is copied.
const std::string& Json::to_text() const {
    static const std::string none;
    return kind_ == Kind::text ? *static_cast<const std::string*>(shared_.get()) : none;
}

std::string Json::to_text(std::string_view fallback) const {
    return is_text() ? to_text() : std::string(fallback);
}

std::size_t Json::size() const {
    return is_array() ? items().size() : entries().size();
}

std::span<const Json> Json::items() const {
    const Array* data = array_data();
    return data ? std::span<const Json>(data->items) : std::span<const Json>();
}

std::span<const Json::Entry> Json::entries() const {
    const Object* data = object_data();
    return data ? std::span<const Entry>(data->entries) : std::span<const Entry>();
}

const Json* Json::find(std::string_view key) const {
    const Object* data = object_data();
    if (!data)
        return nullptr;
    const std::size_t at = data->find(key);
    return at < data->entries.size() ? &data->entries[at].value : nullptr;
}

const Json& Json::operator[](std::string_view key) const {
    static const Json none;
    const Json* found = find(key);
    return found ? *found : none;
}

// An index past the end gives null. A negative int arrives here as a huge unsigned number and
// gives null as well.
const Json& Json::operator[](std::size_t index) const {
    static const Json none;
    const auto all = items();
    return index < all.size() ? all[index] : none;
}

Json& Json::edit(std::string_view key) {
    Object& data = own_object();
    const std::size_t at = data.find(key);
    return at < data.entries.size() ? data.entries[at].value : data.add(key);
}

void Json::set(std::string_view key, Json value) {
    edit(key) = std::move(value);
}

bool Json::erase(std::string_view key) {
    // Checked before `own_object`, so that a missing key neither copies shared storage nor turns
    // another kind into an object.
    if (!contains(key))
        return false;
    Object& data = own_object();
    data.entries.erase(data.entries.begin() + static_cast<std::ptrdiff_t>(data.find(key)));
    // All places behind the erased entry have moved down by one, so the index is built anew;
    // falling from 17 to 16 entries drops it.
    data.sort();
    return true;
}

void Json::push(Json value) {
    own_array().items.push_back(std::move(value));
}

Json& Json::edit(std::size_t index) {
    assert(index < size() && is_array() && "no such item");
    return own_array().items[index];
}

void Json::insert(std::size_t index, Json value) {
    auto& all = own_array().items;
    assert(index <= all.size() && "past the end");
    all.insert(all.begin() + static_cast<std::ptrdiff_t>(index), std::move(value));
}

void Json::erase(std::size_t index) {
    assert(index < size() && is_array() && "no such item");
    auto& all = own_array().items;
    all.erase(all.begin() + static_cast<std::ptrdiff_t>(index));
}

// Only lets go of the storage, so other holders keep their content. A value that is neither list
// nor object becomes null.
void Json::clear() {
    if (is_array() || is_object())
        shared_.reset();
    else
        *this = {};
}

void Json::fold() {
    // An empty list has to stay as it is, because `unfold` needs the parsed text to yield storage.
    if (!is_array() || empty())
        return;
    // The text goes into new storage instead of the old, so values that already share the list
    // keep their items. Copies made from here on share the text, and are unfolded together.
    auto folded = std::make_shared<Array>();
    std::string text = dump();
    text.shrink_to_fit();
    folded->folded = std::make_unique<const std::string>(std::move(text));
    shared_ = std::move(folded);
}

// False means not known to be equal, not that they differ: two lists read separately from the same
// text have different storage. Two empty lists without storage do count as shared.
bool Json::shares_with(const Json& other) const {
    if (kind_ != other.kind_)
        return false;
    switch (kind_) {
        case Kind::null:
            return true;
        case Kind::boolean:
            return number_.boolean == other.number_.boolean;
        case Kind::integer:
            return number_.integer == other.number_.integer;
        case Kind::real:
            return number_.real == other.number_.real;
        default:
            return shared_ == other.shared_;
    }
}

bool operator==(const Json& a, const Json& b) {
    using Kind = Json::Kind;
    if (a.is_number() && b.is_number()) {
        if (a.kind_ == b.kind_)
            return a.shares_with(b);
        // The range is tested before the cast, which would be undefined for a real that does not
        // fit. So 1 equals 1.0 but not 1.5, and 9007199254740993 differs from the real
        // 9007199254740992.0, though converting it to a real would make them the same.
        const Json& whole = a.kind_ == Kind::integer ? a : b;
        const Json& real = a.kind_ == Kind::integer ? b : a;
        // Compared as whole numbers: above 2^53 neighbours share one real.
        return std::abs(real.number_.real) < 0x1p63 &&
               std::trunc(real.number_.real) == real.number_.real &&
               static_cast<std::int64_t>(real.number_.real) == whole.number_.integer;
    }
    if (a.kind_ != b.kind_)
        return false;
    if (a.shares_with(b))
        return true;
    switch (a.kind_) {
        case Kind::text:
            return a.to_text() == b.to_text();
        case Kind::array:
            return std::ranges::equal(a.items(), b.items());
        case Kind::object:
            // Keys are unique within an object, so equal sizes and finding each key of one side in
            // the other prove that there are no extra keys.
            return a.size() == b.size() &&
                   std::ranges::all_of(a.entries(), [&](const Json::Entry& entry) {
                       const Json* other = b.find(entry.key);
                       return other && *other == entry.value;
                   });
        // Null and boolean end here only when `shares_with` has already found them different.
        default:
            return false;
    }
}

namespace {

void dump_text(std::string& out, const std::string& text) {
    out += '"';
    for (const char c : text) {
        switch (c) {
            case '"':
                out += "\\\"";
                break;
            case '\\':
                out += "\\\\";
                break;
            case '\n':
                out += "\\n";
                break;
            case '\r':
                out += "\\r";
                break;
            case '\t':
                out += "\\t";
                break;
            default:
                if (static_cast<unsigned char>(c) < 32)
                    out += format("\\u%04x", c);
                else
                    out += c;
        }
    }
    out += '"';
}

// Without a given precision `to_chars` writes the shortest digits that read back as the same
// number. 32 characters hold any 64-bit integer or double in that form.
template <typename Number>
void dump_number(std::string& out, Number value) {
    char digits[32];
    const auto end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    out.append(digits, end);
}

void new_line(std::string& out, int indent, int level) {
    if (indent <= 0)
        return;
    out += '\n';
    out.append(static_cast<std::size_t>(indent) * level, ' ');
}

// Builds values from the parser's events, without recursion.
class Builder : public nlohmann::json_sax<nlohmann::json> {
public:
    bool null() override { return add({}); }
    bool boolean(bool value) override { return add(value); }
    bool number_integer(std::int64_t value) override { return add(value); }
    // The library reports whole numbers without a minus sign here. Those above INT64_MAX, from
    // 9223372036854775808 on, become reals and may lose their last digits.
    bool number_unsigned(std::uint64_t value) override {
        return value <= INT64_MAX ? add(static_cast<std::int64_t>(value))
                                  : add(static_cast<double>(value));
    }
    bool number_float(double value, const std::string&) override { return add(value); }
    bool string(std::string& value) override { return add(std::move(value)); }
    bool binary(nlohmann::json::binary_t&) override { return false; }
    bool start_object(std::size_t) override { return open(true); }
    // Puts in the entry with a null value, which the next finished value replaces in `add`. Equal
    // keys are let through and settled by `Json::object`.
    bool key(std::string& value) override {
        entries_.push_back({std::move(value), {}});
        return true;
    }
    bool end_object() override { return close(); }
    bool start_array(std::size_t) override { return open(false); }
    bool end_array() override { return close(); }
    bool parse_error(std::size_t, const std::string&, const nlohmann::json::exception& e) override {
        error = e.what();
        if (const std::size_t text = error.find("] "); text != std::string::npos)
            error.erase(0, text + 2);  // the library's own error number
        return false;
    }

    Json result;
    std::string error;

private:
    static constexpr std::size_t DEEPEST = 256;  // whoever walks a value may recurse

    struct Level {
        bool object;
        std::size_t begin;  // of its own among the items or the entries
    };

    // Hands a finished value to whatever is open around it. In an object that is the last entry:
    // nested objects have taken their own entries away by then, so the key still waiting is at the
    // back again.
    bool add(Json value) {
        if (open_.empty())
            result = std::move(value);
        else if (open_.back().object)
            entries_.back().value = std::move(value);
        else
            items_.push_back(std::move(value));
        return true;
    }

    // 256 levels may be open at once; the next one ends the parsing, and `parse` passes the
    // message on.
    bool open(bool object) {
        if (open_.size() == DEEPEST) {
            error = "nested too deeply";
            return false;
        }
        open_.push_back({object, object ? entries_.size() : items_.size()});
        return true;
    }

    // The level is removed before `add`, so that the finished container goes to its parent and not
    // into itself. For {"a":[1,2]} the end of the list takes 1 and 2 from `items_`, and the list
    // becomes the value of "a".
    bool close() {
        const Level level = open_.back();
        open_.pop_back();
        return add(level.object ? Json::object(take_from(entries_, level.begin))
                                : Json::array(take_from(items_, level.begin)));
    }

    // A list of just the size it needs: most values that are read stay for as long as the app runs.
    template <typename T>
    static std::vector<T> take_from(std::vector<T>& all, std::size_t begin) {
        const auto first = all.begin() + static_cast<std::ptrdiff_t>(begin);
        // The range constructor allocates for the exact count, where a vector grown by pushes may
        // keep spare room. The shared list keeps its capacity for the levels that follow.
        std::vector<T> own(std::make_move_iterator(first), std::make_move_iterator(all.end()));
        all.erase(first, all.end());
        return own;
    }

    std::vector<Level> open_;
    // Of all levels, the innermost last.
    std::vector<Json> items_;
    std::vector<Json::Entry> entries_;
};

}  // namespace

std::string Json::dump(int indent) const {
    std::string text;
    dump_to(text, indent);
    return text;
}

void Json::dump_to(std::string& out, int indent, int level) const {
    switch (kind_) {
        case Kind::null:
            out += "null";
            break;
        case Kind::boolean:
            out += number_.boolean ? "true" : "false";
            break;
        case Kind::integer:
            dump_number(out, number_.integer);
            break;
        case Kind::real: {
            if (!std::isfinite(number_.real)) {  // has no spelling in a file
                out += "null";
                break;
            }
            // `out` may already hold other values, so the search for a point or an exponent begins
            // at this number. 3.0 is written as 3 and gets its ".0", while 1e+22 stays as it is.
            const std::size_t start = out.size();
            dump_number(out, number_.real);
            if (out.find_first_of(".e", start) == std::string::npos)
                out += ".0";  // or it would come back whole
            break;
        }
        case Kind::text:
            dump_text(out, to_text());
            break;
        case Kind::array:
        case Kind::object: {
            out += is_array() ? '[' : '{';
            bool first = true;
            // Runs before each item, so that the comma stands between two and not after the last.
            const auto separate = [&] {
                if (!first)
                    out += ',';
                first = false;
                new_line(out, indent, level + 1);
            };
            // At most one of the two loops has something to do, since `items` is empty for an
            // object and `entries` for a list.
            for (const Json& item : items()) {
                separate();
                item.dump_to(out, indent, level + 1);
            }
            for (const Entry& entry : entries()) {
                separate();
                dump_text(out, entry.key);
                out += indent > 0 ? ": " : ":";
                entry.value.dump_to(out, indent, level + 1);
            }
            // Skipped when nothing was written, which keeps empty containers as [] or {} even with
            // an indent.
            if (!first)
                new_line(out, indent, level);
            out += is_array() ? ']' : '}';
            break;
        }
    }
}

Json::Parsed Json::parse(std::string_view text) {
    Builder builder;
    // The library's parser is strict by default, so anything but blanks after the value makes the
    // whole text fail. On failure the value is null and what was built so far is dropped.
    if (nlohmann::json::sax_parse(text, &builder))
        return {true, std::move(builder.result), {}};
    return {false, {}, builder.error.empty() ? "not readable" : builder.error};
}
