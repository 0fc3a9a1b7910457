#!/usr/bin/env python3
"""What packs the app for phones cannot be built here. This finds what would not even be read, and
names that the game calls in Java, or Java in the game, which the other side does not have."""
import pathlib, plistlib, re, sys, xml.etree.ElementTree as xml

top = pathlib.Path(__file__).parents[2]
wrong = []
for file in top.glob('phones/**/*.xml'):
    xml.parse(file)
facts = plistlib.loads((top / 'phones/ios/Info.plist').read_bytes())
plistlib.loads((top / 'phones/ios/PrivacyInfo.xcprivacy').read_bytes())
version = re.search(r'"version": "(.*)"', (top / 'data/project.json').read_text())[1]
gradle = (top / 'phones/android/build.gradle').read_text()
if facts['CFBundleShortVersionString'] != version or f"versionName '{version}'" not in gradle:
    wrong.append(f'the packages have another version than {version}')

java = {file.stem: file.read_text() for file in top.glob('phones/android/java/**/*.java')}
native = (top / 'src/platform/device/native_android.cpp').read_text()
kinds = {'V': 'void', 'I': 'int', 'Z': 'boolean', 'Ljava/lang/String;': 'String'}
for name, given, answer in re.findall(r'{"(\w+)", "\((.*?)\)(.*?)"}', native):
    wanted = f'public static {kinds[answer]} {name}({"String " if given else ")"}'
    if not any(wanted in text for text in java.values()):
        wrong.append(f'no "{wanted}" in Java')
for name in re.findall(r'Java::activity\(\), "(\w+)"\)', native):
    if f'public int {name}()' not in java['MainActivity']:
        wrong.append(f'the activity has no {name}')
for name in re.findall(r'native \w+ (\w+)\(', java['MainActivity']):
    if f'Java_mossglade_app_MainActivity_{name}(' not in native:
        wrong.append(f'the game has no {name}')
print('\n'.join(wrong))
sys.exit(bool(wrong))
