"""The three tunes of the toy music box: 16 bars of 4, two voices, whole beats, last note on beat 62.
Each bar is written low/tune on its first and third beat, with the tune's passing notes in brackets. Run it: the form is
checked, toys/music_box_tunes.json is written for the game and the box plays them for out/sound."""
import sys, os, json, re
sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))
from soundkit import *

TUNES = [
    # a nest: the four notes (here G A E D), once low, once from the top branch, once at home
    ("小窝", 76, 75, 84, """60/67 (69) 64/76 | 55/74 59/71 | 57/69 (71) 60/72 | 65/69 55/67 | 60/67 (69) 64/76 | 57/81 (79) 62/77 | 62/74 55/71 | 60/72 (74) 55/76 |
                            60/79 (81) 64/84 | 55/83 59/79 | 57/81 (79) 64/76 | 65/77 (76) 62/74 | 64/76 (74) 57/72 | 62/74 (77) 55/71 | 60/67 (69) 65/76 | 55/74 60/72"""),
    # after rain: everything falls, the last drops fall upward
    ("雨后", 72, 76, 81, """65/81 (79) 57/77 | 58/74 57/72 | 55/70 (72) 58/74 | 60/79 (77) 64/76 | 65/81 (79) 57/77 | 62/74 (76) 57/77 | 55/74 (72) 60/70 | 57/69 60/72 |
                            58/74 (77) 62/81 | 57/79 (77) 64/76 | 55/77 (74) 62/70 | 60/72 55/76 | 60/72 (74) 57/81 | 55/79 (77) 58/74 | 55/74 (72) 60/70 | 60/76 65/77"""),
    # good night: the leap of the four notes goes down instead of up
    ("晚安", 66, 69, 79, """57/72 60/74 | 65/69 60/67 | 62/69 (72) 57/77 | 55/74 58/70 | 57/72 60/74 | 58/69 60/67 | 55/70 (72) 58/74 | 60/67 64/72 |
                            65/77 60/76 | 62/74 57/72 | 58/74 (76) 62/77 | 60/79 (77) 55/76 | 57/72 60/74 | 55/69 58/67 | 60/70 (69) 64/67 | 60/67 65/69"""),
]

def notes(text):
    out = []
    for b, bar_ in enumerate(text.split("|")):
        beat = 4 * b - 2
        for tok in bar_.split():
            if tok[0] == "(": out.append([beat + 1, int(tok[1:-1])])
            else: beat += 2; out += [[beat, int(n)] for n in tok.split("/")]
    return out

if __name__ == "__main__":
    root = os.path.normpath(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../..")); data, reel = [], []
    for name, bpm, count, top, text in TUNES:
        ns = notes(text)
        ms = [m for _, m in ns]
        assert len(ns) == count and ns[-1][0] == 62 and min(ms) == 55 and max(ms) == top and ns == sorted(ns), (name, len(ns), ns[-1],
            min(ms), max(ms))
        data.append(dict(name=name, bpm=bpm, beats_per_bar=4, notes=ns)); x = np.zeros(N(64 * 60 / bpm * 1.12 + 3)); t = 0; r = seed(name)
        for beat in range(64):
            for b, m in ns:
                if b == beat: put(x, tooth(m, r, soft=.3), t, .9 if m > 66 else .6)
            t += 60 / bpm / (.3 + .7 * min(1, (64 - beat) / 7) ** .7)                     # the last seven beats run down, as the toy does
        reel += [x, np.zeros(N(1))]
    rows = ",\n".join(" " + json.dumps(d, ensure_ascii=False) for d in data)
    open(root + "/data/features/audio/toys/music_box_tunes.json", "w").write("[\n" + rows + "\n]\n")
    save(root + "/out/sound/music_box_tunes.ogg", match(room(np.concatenate(reel), 1.0, stereo=True), -21), 5, title="小窝 雨后 晚安")
    print("three tunes, form kept")
