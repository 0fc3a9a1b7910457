#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A value of a file or of the saved profile. Objects keep the order of their keys; whole
// numbers and reals stay what they are, yet 1 equals 1.0.
//
// Copying is cheap: lists and objects are shared until one side changes, so a copy is as deep as
// anybody can tell. Reading never changes and never fails: what is missing reads as null.
class Json {
public:
    enum class Kind : std::uint8_t { null, boolean, integer, real, text, array, object };
    struct Entry;

    Json() = default;
    Json(std::nullptr_t) {}
    template <std::same_as<bool> Bool>  // nothing else turns into a truth value by accident
    Json(Bool value) : kind_(Kind::boolean) {
        number_.boolean = value;
    }
    template <std::integral Whole>
        requires(!std::same_as<Whole, bool>)
    Json(Whole value) : kind_(Kind::integer) {
        number_.integer = static_cast<std::int64_t>(value);
    }
    Json(double value) : kind_(Kind::real) { number_.real = value; }
    Json(float value) : Json(static_cast<double>(value)) {}
    Json(std::string value);
    Json(std::string_view value) : Json(std::string(value)) {}
    Json(const char* value) : Json(std::string(value)) {}

    static Json array(std::vector<Json> items = {});
    static Json object(std::initializer_list<Entry> entries = {});
    static Json object(std::vector<Entry> entries);  // of equal keys the last one counts

    [[nodiscard]] Kind kind() const { return kind_; }
    [[nodiscard]] bool is_null() const { return kind_ == Kind::null; }
    [[nodiscard]] bool is_bool() const { return kind_ == Kind::boolean; }
    [[nodiscard]] bool is_integer() const { return kind_ == Kind::integer; }
    [[nodiscard]] bool is_number() const { return kind_ == Kind::integer || kind_ == Kind::real; }
    [[nodiscard]] bool is_text() const { return kind_ == Kind::text; }
    [[nodiscard]] bool is_array() const { return kind_ == Kind::array; }
    [[nodiscard]] bool is_object() const { return kind_ == Kind::object; }

    // The value, or the fallback when it is of another kind. Numbers convert into each other;
    // a real becomes whole by dropping its fraction.
    [[nodiscard]] bool to_bool(bool fallback = false) const;
    [[nodiscard]] std::int64_t to_int(std::int64_t fallback = 0) const;
    [[nodiscard]] double to_real(double fallback = 0.0) const;
    [[nodiscard]] float to_float(float fallback = 0.0f) const {
        return static_cast<float>(to_real(fallback));
    }
    [[nodiscard]] const std::string& to_text() const;  // "" for anything but text
    [[nodiscard]] std::string to_text(std::string_view fallback) const;

    // Lists and objects. Anything else is empty.
    [[nodiscard]] std::size_t size() const;
    [[nodiscard]] bool empty() const { return size() == 0; }
    [[nodiscard]] std::span<const Json> items() const;
    [[nodiscard]] std::span<const Entry> entries() const;
    [[nodiscard]] bool contains(std::string_view key) const { return find(key) != nullptr; }
    [[nodiscard]] const Json* find(std::string_view key) const;
    const Json& operator[](std::string_view key) const;
    const Json& operator[](const char* key) const { return (*this)[std::string_view(key)]; }
    const Json& operator[](std::size_t index) const;
    const Json& operator[](int index) const { return (*this)[static_cast<std::size_t>(index)]; }

    // Changes. A value of another kind becomes a list or an object first. The reference that
    // `edit` gives (a new null when the key was missing) lasts until the next change.
    void set(std::string_view key, Json value);
    Json& edit(std::string_view key);
    bool erase(std::string_view key);
    void push(Json value);
    Json& edit(std::size_t index);  // of an existing item
    void insert(std::size_t index, Json value);
    void erase(std::size_t index);
    void clear();  // empties it and keeps its kind

    // For lists that many hold and few read: it lies there as text, at a tenth of the room, until
    // somebody looks inside. Only one thread may do so.
    void fold();

    // True when both are known to be equal without looking inside.
    [[nodiscard]] bool shares_with(const Json& other) const;
    // Objects are equal when their keys and values are, in whatever order.
    friend bool operator==(const Json& a, const Json& b);

    // One line, or one entry a line with `indent` blanks a level. Reads back exactly equal.
    [[nodiscard]] std::string dump(int indent = 0) const;
    void dump_to(std::string& text, int indent = 0, int level = 0) const;

    struct Parsed;
    static Parsed parse(std::string_view text);

private:
    struct Array;
    struct Object;
    Array& own_array();
    Object& own_object();
    [[nodiscard]] const Array* array_data() const;
    [[nodiscard]] const Object* object_data() const;

    Kind kind_ = Kind::null;
    union {
        bool boolean;
        std::int64_t integer;
        double real;
    } number_{.integer = 0};
    std::shared_ptr<void> shared_;  // text, Array or Object, never changed while shared
};

struct Json::Entry {
    std::string key;
    Json value;
};

struct Json::Parsed {
    bool ok = false;
    Json value;
    std::string error;  // with line and column
};
