#pragma once

#include <type_traits>
#include <utility>

// Whatever others may watch without owning it. Main thread only.
class Object {
public:
    Object() = default;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object() { expire(); }

protected:
    // Every Ref to it becomes empty.
    void expire() {
        if (!life_)
            return;
        life_->ended = true;
        release(std::exchange(life_, nullptr));
    }

private:
    template <typename T>
    friend class Ref;

    struct Life {
        int holders = 1;  // the object itself and every Ref
        bool ended = false;
    };
    static void release(Life* life) {
        if (life && --life->holders == 0)
            delete life;
    }
    Life* watch() const {
        if (!life_)
            life_ = new Life;
        ++life_->holders;
        return life_;
    }

    mutable Life* life_ = nullptr;
};

// A handle that becomes empty when its object is gone. `T` may be an interface that the object
// also offers.
template <typename T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* target) : target_(target) {
        if (target)
            life_ = as_object(target)->watch();
    }
    Ref(const Ref& other) : target_(other.target_), life_(other.life_) {
        if (life_)
            ++life_->holders;
    }
    Ref(Ref&& other) noexcept
        : target_(std::exchange(other.target_, nullptr)),
          life_(std::exchange(other.life_, nullptr)) {}
    Ref& operator=(Ref other) noexcept {
        std::swap(target_, other.target_);
        std::swap(life_, other.life_);
        return *this;
    }
    ~Ref() { Object::release(life_); }

    [[nodiscard]] T* get() const { return life_ && !life_->ended ? target_ : nullptr; }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }
    friend bool operator==(const Ref& a, const Ref& b) { return a.get() == b.get(); }
    friend bool operator==(const Ref& a, const T* b) { return a.get() == b; }

private:
    static const Object* as_object(T* target) {
        if constexpr (std::is_base_of_v<Object, T>)
            return target;
        else
            return dynamic_cast<const Object*>(target);
    }

    T* target_ = nullptr;
    Object::Life* life_ = nullptr;
};

// The object as something it may or may not be: `if (auto* seat = as<Seat>(node))`.
template <typename T, typename From>
T* as(From* object) {
    if constexpr (std::is_convertible_v<From*, T*>)
        return object;
    else
        return dynamic_cast<T*>(object);
}
template <typename T, typename From>
T* as(const Ref<From>& object) {
    return as<T>(object.get());
}
