"""Every model of the room: its folder, its name and its recipe."""
from books import *
from cloth import curtain_cloth, curtain_pair, holdback, tieback, valance
from exterior import exterior_shell
from hangings import *
from keepsakes import *
from lamps import *
from odd_pots import *
from open_book import open_book
from outside import climbing_rose, flower_bed
from pictures import *
from planter import *
from plants import *
from records import *
from seats import *
from shell import *
from styles import STYLES
from tea import *
from tea_flowers import tea_flower
from tin import tin_box, tin_trinkets
from toys import *
from treasures import *
from wall_goods import *
from walls import *
from weather_doll import weather_doll
from wind_chime import wind_chime
from window import *
from wonders import *

PIECES = {
    # the furniture set
    'room_set': {
        'beanbag_01': beanbag,
        'book_pair_01': book_pair,
        'curtain_cloth_lace': lambda: curtain_cloth('lace'),
        'curtain_cloth_linen': lambda: curtain_cloth('linen'),
        'curtain_cloth_voile_star': lambda: curtain_cloth('voile_star'),
        'fairy_lights_01': fairy_lights,
        'frame_stand_01': frame_stand,
        'hang_clip_01': hang_clip,
        'hang_nail_01': hang_nail,
        'holdback_01': holdback,
        'low_shelf_01': low_shelf,
        'open_book_01': open_book,
        'poster_frame_01': lambda: poster('branch'),
        'poster_frame_01_2': lambda: poster('moon'),
        'poster_frame_01_3': lambda: poster('house'),
        'pothos_pot_01': pothos,
        'record_stand_01': record_stand,
        'shelf_books_01': shelf_books,
        'snake_plant_01': snake_plant,
        'star_garland_01': star_garland,
        'star_garland_02': star_garland_02,
        'star_pendant_01': star_pendant,
        'star_pendant_02': star_pendant_02,
        'tea_stand_01': tea_stand,
        'tea_tray_01': tea_tray,
        'tear_calendar_01': tear_calendar,
        'tieback_band_01': lambda: tieback('band'),
        'tieback_jute_01': lambda: tieback('jute'),
        'tieback_rope_01': lambda: tieback('rope'),
        'valance_01': valance,
        'wall_shelf_01': wall_shelf,
    },
    # what moves when it is touched
    'play_toys': {
        'flip_book': flip_book,
        'music_box': music_box,
        'newton_cradle': newton_cradle,
        'photo_stand': photo_stand,
        'snow_globe': snow_globe,
        'spinning_top': spinning_top,
        'water_dish': water_dish,
        'weather_doll': weather_doll,
    },
    # what the shop sells one by one
    'goods': {
        'boot_planter_01': boot_planter,
        'bunting_01': bunting,
        'button_jar_01': button_jar,
        'cactus_cup_01': cactus_cup,
        'cake_stand_01': cake,
        'cloud_cloche_01': cloud_cloche,
        'cuckoo_clock_01': cuckoo_clock,
        'dandelion_01': dandelion,
        'day_scale_01': day_scale,
        'dried_bunch_01': dried_bunch,
        'egg_stone_01': stone_in_egg_cup,
        'embroidery_01': embroidery,
        'front_desk_01': front_desk,
        'glass_drops_01': glass_drops,
        'globe_01': globe,
        'guest_chair_01': rocking_chair,
        'hook_rail_01': hook_rail,
        'hyacinth_01': hyacinth,
        'kite_01': kite,
        'lemon_tree_01': lemon_tree,
        'lighthouse_01': lighthouse,
        'matchbox_bed_01': matchbox_bed,
        'paper_boat_01': paper_boat,
        'paper_fish_01': paper_fish,
        'plant_ladder_01': plant_ladder,
        'pull_duck_01': pull_duck,
        'red_roof_house_01': red_roof_house,
        'sardine_garden_01': sardine_garden,
        'snail_bookends_01': snail_bookends,
        'spyglass_01': spyglass,
        'thermos_01': thermos,
        'tin_phone_01': tin_can_phone,
        'typewriter_01': typewriter,
        'wooden_train_01': wooden_train,
        'yarn_basket_01': yarn_basket,
    },
    # other shapes to try out
    'model_styles': STYLES,
    # the room itself and everything else in it
    'props': {
        'activity_blanket': activity_blanket,
        'blanket_bump_01': blanket_bump,
        'book_rest_01': small_books,
        'bud_vase_01': bud_vase,
        'candle_tray_01': candle_tray,
        'carousel_toy_01': carousel,
        'casement_window_01': casement,
        'climbing_rose': climbing_rose,
        'coat_button_01': coat_button,
        'cork_board_01': cork_board,
        'crow_flower_tea_01': flower_tea,
        'cup_01': cup,
        'cup_coaster_01': coaster,
        'curtain_pair_02': curtain_pair,
        'cushion_nest_01': cushion_nest,
        'desk': desk,
        'exterior_shell_01': exterior_shell,
        'flower_bed': flower_bed,
        'flower_tea_01': lambda: flower_tea(False),
        'herb_basil': lambda: herb('Pot', 0, 2),
        'herb_lavender': lambda: herb('PotCream', 1, 3),
        'herb_thyme': lambda: herb('PotSage', 2, 4),
        'hidden_peanut_01': hidden_peanut,
        'jar_01': jar,
        'jug_01': jug,
        'lamp': lamp,
        'peanut_planter': peanut_planter,
        'plant': plant,
        'record_player_01': record_player,
        'room_shell': room_shell,
        'sconce': sconce,
        'sill_books_01': sill_books,
        'sill_photo_01': photo_small,
        'teapot_01': teapot,
        'tin_box_01': tin_box,
        'tin_trinkets_01': tin_trinkets,
        'vase_wildflowers_01': wildflowers,
        'wall_clock_01': wall_clock,
        'watering_can_01': watering_can,
        'wind_chime_01': wind_chime,
        'window_art_landscape_01': lambda: window_art('landscape'),
        'window_art_portrait_01': window_art,
        'window_frame': window_frame,
        **{'flower_' + season: lambda season=season: tea_flower(season) for season in ('spring', 'summer', 'autumn', 'winter')},
    },
}
