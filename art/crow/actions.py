"""What dialogue and features ask for by name, and the clips that answer."""

ACTIONS = {
    "idle": "idle_still", "talk": "talk_bob", "nod": "talk_nod", "happy": "happy_hop", "flap": "happy_flap",
    "tilt_head": "talk_tilt", "shy": "talk_shy", "shifty": "talk_bob", "freeze": "idle_still", "discover": "discover_jump",
    "ellipsis": "idle_still", "hops": "talk_excited", "worried": "peer_close_in", "clap_tap": "wing_clap_tap",
    "blink": "idle_still", "blink_slow": "idle_still", "puff_ball": "puff_ball_in", "puff_up": "puff_ball_in",
    "stomp": "stomp", "count": "sorting", "peck": "peck", "preen": "preen", "stretch": "stretch", "shake": "shake",
    "sit_down": "sit_down", "wobble": "one_leg_wobble", "look_around": "look_around", "ask_pet": "pet_ask",
    "come_close": "peer_close_in", "excited": "talk_excited", "spin": "spin", "yawn": "yawn", "laugh": "talk_wiggle",
    "proud": "talk_proud", "think": "talk_think", "soft": "talk_soft", "surprised": "surprised", "sigh": "sigh",
    "annoyed": "annoyed", "sniff": "sniff", "lift_foot": "foot_lift_L", "wing_over": "wing_cover", "lie_down": "lazy_lie",
    "doze": "sleep_enter", "mumble": "sleep_mumble", "wake": "wake", "bump": "tap_head_shake",
    "underfoot": "look_under_foot", "chest_puff": "chest_puff", "celebrate": "celebrate", "dance": "dance"}

SEQUENCES = {
    "lie_and_rise": ["lazy_lie", "lazy_rise"], "breath": ["breathe_in", "breathe_out"],
    "settle": ["shake", "talk_shift", "idle_breath"]}

VARIANTS = {
    "talk_bob": ["talk_bob", "talk_bob", "talk_tilt", "talk_shift"], "happy_hop": ["happy_hop", "happy_flap"],
    "foot_lift_L": ["foot_lift_L", "foot_lift_R"]}

CUE_WORDS = {
    "点头": "nod", "歪头": "tilt_head", "眨眼": "blink", "慢慢眨眼": "blink_slow", "扑翅膀": "flap", "跳": "happy", "害羞": "shy",
    "得意": "proud", "想一想": "think", "叹气": "sigh", "打哈欠": "yawn", "伸懒腰": "stretch", "抖羽毛": "shake", "梳羽毛": "preen",
    "四处看": "look_around", "凑近": "come_close", "坐下": "sit_down", "转圈": "spin", "跺脚": "stomp", "啄": "peck", "数数": "count",
    "偷笑": "laugh", "愣住": "freeze", "移开目光": "shifty", "鼓掌": "clap_tap", "吓一跳": "surprised", "庆祝": "celebrate"}
