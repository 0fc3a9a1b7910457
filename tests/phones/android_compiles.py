#!/usr/bin/env python3
"""Compiles what only Android runs, without its tool kit: the Java against outlines of the system's
classes, the C++ against Java's own header. Ends with 77 where there is no Java."""
import pathlib, re, shutil, subprocess, sys, tempfile

here = pathlib.Path(__file__).parent
top = here.parents[1]
javac = shutil.which('javac')
if not javac:
    sys.exit(77)

with tempfile.TemporaryDirectory() as place:
    place = pathlib.Path(place)
    def write(name, text):
        file = place / (name + '.java')
        file.parent.mkdir(parents=True, exist_ok=True)
        file.write_text(f'package {name.rpartition("/")[0].replace("/", ".")};\n{text}')
    for outline in (here / 'android_classes.txt').read_text().split('\n\n')[1:]:
        write(*outline.split('\n', 1))
    res = top / 'phones/android/res'
    names = {kind: {file.stem for file in res.glob(f'{kind}*/*')} for kind in ('drawable', 'xml')}
    for kind in ('string', 'color'):
        names[kind] = set(re.findall(rf'<{kind} name="(\w+)"', (res / 'values/strings.xml').read_text()))
    write('mossglade/app/R', 'public final class R {' + ''.join(
        f'public static final class {kind} {{' + ''.join(f'public static final int {n} = 1;' for n in found) + '}'
        for kind, found in names.items()) + '}')
    java = [*place.rglob('*.java'), *top.glob('phones/android/java/**/*.java')]
    wrong = subprocess.run([javac, '-Xlint:all,-serial', '-Werror', '-d', place / 'out', *java]).returncode

headers = pathlib.Path(javac).resolve().parents[1] / 'include'
sdl = subprocess.run(['pkg-config', '--cflags', 'sdl2'], capture_output=True, text=True).stdout.split()
wrong |= subprocess.run([sys.argv[1], '-std=c++20', '-fsyntax-only', '-Wall', '-Wextra', '-Werror', '-D__ANDROID__',
    '-DM_PURGE=-101', '-DSDL_config_h_', '-DSDL_VIDEO_DRIVER_ANDROID=1', '-DHAVE_STDARG_H=1', '-DHAVE_STDINT_H=1',
    '-DHAVE_STDDEF_H=1', f'-I{headers}', f'-I{headers}/linux', *sdl, f'-I{top}/src',
    top / 'src/platform/device/native_android.cpp']).returncode
sys.exit(bool(wrong))
