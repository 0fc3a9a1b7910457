/*
 * Finds the sentence for an outcome and its code in a fixed table, with a general one for what is
 * not listed.
 */
#include "features/ui/result_words.h"

namespace {

struct Words {
    bool ok;
    std::string_view code, text;
};
constexpr Words WORDS[]{
    {false, "supporting_items", "先移开架上的物件，再收回墙架。"},
    {false, "not_enough_peanuts", "花生还不够，先等下一次采收吧。"},
    {false, "save_failed", "还没保存好，可以稍后再试一次。"},
    {false, "image_write_failed", "照片还没收好，腾出一点空间后再试吧。"},
    {false, "invalid_image", "这张照片没有读出来，可以换一张试试。"},
    {false, "image_too_large", "这张照片太大了，可以换一张小一点的。"},
    {false, "board_full", "纸卡板放满了，先取下一张吧。"},
    {false, "diary_full", "日记写满了，先删掉几条旧的吧。"},
    {false, "already_owned", "已经收好了。"},
    {false, "not_owned", "还没有这件呢。"},
    {false, "not_enough_drops", "还没有金雨滴，再一起待一会儿吧。"},
    {true, "item_purchased", "交换到了，已经收好了。"},
    {true, "item_worn", "戴上啦，好看！"},
    {true, "item_taken_off", "取下来收好了。"},
    {true, "curtain_changed", "窗帘换好啦。"},
    {true, "seed_planted", "种下啦。"},
    {true, "frame_updated", "照片摆好了。"},
    {true, "photo_deleted", "照片已移出收藏。"},
};

}  // namespace

// Outcome and code must both match: "already_owned" with `ok` true finds no row and gets the
// general words for success. The views point to literals, so the caller may keep them.
std::string_view result_words(bool ok, std::string_view code) {
    for (const Words& words : WORDS)
        if (words.ok == ok && words.code == code)
            return words.text;
    return ok ? "收好啦。" : "这次没有完成，请再试一次。";
}
