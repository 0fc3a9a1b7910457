// What most files include. Debug builds read it once for all of them; each file still names what it
// uses, and tools/tidy looks. Whatever changes here compiles everything anew, so of our own headers
// only those stand here that nearly all files read and that hardly change.
#pragma once

// The library's functions of higher mathematics, and its numbers in wide letters: each file would
// put all of them together, and nobody calls them.
#include <bits/c++config.h>
#undef _GLIBCXX_USE_STD_SPEC_FUNCS
#undef _GLIBCXX_USE_C99_WCHAR
#define _GLIBCXX_USE_C99_WCHAR 0

#include <algorithm>
#include <any>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

// Put together here, or each file would do it.
static_assert(!std::string("more than fits inside").empty() &&
              !std::wstring(L"more than fits inside").empty() &&
              !std::u8string(u8"more than fits inside").empty() &&
              !std::u16string(u"more than fits inside").empty() &&
              !std::u32string(U"more than fits inside").empty());

#include "platform/base/box.h"
#include "platform/base/color.h"
#include "platform/base/easing.h"
#include "platform/base/image.h"
#include "platform/base/json.h"
#include "platform/base/numbers.h"
#include "platform/base/texture.h"
#include "platform/base/transform.h"
#include "platform/base/vec.h"
#include "platform/space/material.h"
#include "platform/space/space_node.h"
#include "platform/tree/input_event.h"
#include "platform/tree/job.h"
#include "platform/tree/node.h"
#include "platform/tree/object.h"
#include "platform/tree/sequence.h"
#include "platform/tree/signal.h"
#include "platform/tree/tween.h"
