#pragma once

#include <cstdint>

// What the calling thread has worked so far: other programs cannot lengthen it.
[[nodiscard]] std::int64_t processor_us();
