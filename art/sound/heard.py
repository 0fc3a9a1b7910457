#!/usr/bin/python3
"""Measures an evening that ./look evening_heard has written: heard.py OUT.wav

Each stage's loudness and peak; clicks where no sound begins; how soon each take of the crow comes back; and whether it ever spoke
with two voices at once. The stages stand in OUT.txt, which is what the program has printed.
"""
import collections
import sys
import wave

from look import *
from soundkit import _K

DATA = os.path.normpath(os.path.dirname(os.path.abspath(__file__)) + "/../../data/")


def read(path):
    with wave.open(path) as w:
        x = np.frombuffer(w.readframes(w.getnframes()), "<i2").astype(float) / 32768
    return x.reshape(-1, 2)


def weighed(x):
    for b, a in _K: x = sg.lfilter(b, a, x, axis=0)
    return (x ** 2).sum(1)


def momentary(power, sec=.4):
    """LUFS of each tenth of a second."""
    sums = np.cumsum(np.r_[0, power]); w, step = N(sec), N(.1); i = np.arange(0, len(power) - w, step)
    return -0.691 + 10 * np.log10((sums[i + w] - sums[i]) / w + 1e-12)


def returns(log):
    """group -> (times heard, takes, seconds until the same take came again)"""
    heard = collections.defaultdict(lambda: collections.defaultdict(list))
    for t, name, *_ in log:
        group, _, take = name.rpartition("_")
        if take.isdigit(): heard[group][take].append(t)
    return {g: (sum(map(len, takes.values())), len(takes), np.concatenate([np.diff(t) for t in takes.values()]))
            for g, takes in heard.items()}


if __name__ == "__main__":
    path = sys.argv[1]; x = read(path); power = weighed(x)
    log = [line.split("\t") for line in open(path + ".txt").read().splitlines()[1:]]
    log = [(float(t), os.path.basename(name)[:-4], player, name) for t, name, player, *_ in log]
    stages = [line.split("\t") for line in open(os.path.splitext(path)[0] + ".txt").read().splitlines() if "\t" in line]
    print("stage                     seconds   whole  loudest 400 ms   peak")
    for (a, name), (b, _) in zip(stages, stages[1:]):
        i, j = N(float(a)), N(float(b)); m = momentary(power[i:j])
        print(f"{name:24s} {float(b) - float(a):8.0f} {-0.691 + 10 * np.log10(power[i:j].mean() + 1e-12):7.1f} {m.max():15.1f}"
              f" {20 * np.log10(np.abs(x[i:j]).max() + 1e-9):7.1f}")

    # A click is a jump of the treble that begins with no sound.
    treble = np.abs(high(x.mean(1), 9000, 4)); w = N(.01); n = len(treble) // w
    peaks = treble[:n * w].reshape(n, w); around = np.median(peaks, 1) + gain(-72)
    around = np.maximum(around, np.maximum(np.roll(around, 1), np.roll(around, -1)))
    jump = 20 * np.log10(peaks.max(1) / around + 1e-9)
    for t, *_ in log: jump[max(0, int(t * 100) - 2):int(t * 100) + 60] = 0
    clicks = np.nonzero(jump > 30)[0]
    print(f"clicks where nothing has begun for 0.6 s: {len(clicks)}")
    for k in clicks[:20]:
        before = [name for t, name, *_ in log if t < k / 100][-2:]
        print(f"  {k / 100:.2f} s  {jump[k]:.0f} dB  peak {20 * np.log10(peaks[k].max()):.0f}  after {', '.join(before)}")

    print("group                  heard  takes  same again after: least  median   within 20 s")
    for group, (count, takes, gaps) in sorted(returns(log).items(), key=lambda g: -g[1][0]):
        if count >= 8 and len(gaps):
            print(f"{group:22s} {count:5d} {takes:6d} {gaps.min():23.0f} {np.median(gaps):7.0f} {100 * (gaps < 20).mean():10.0f} %")

    ends, last, over, cut, seconds = 0, "", 0, 0, {}
    for t, name, player, file in log:
        if player not in ("Voice", "Talk"): continue
        if file not in seconds: seconds[file] = len(load(f"{DATA}/{file}")) / SR
        over += t < ends and player == "Talk" != last; cut += t < ends and player == "Voice" != last
        ends, last = t + seconds[file], player
    print(f"murmurs that begin over a call: {over}; calls that begin over a murmur, which they cut short: {cut}")
