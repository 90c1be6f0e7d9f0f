import { cpSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import app from '../app.json' with { type: 'json' };
import { ROOT, runTool } from './tools.ts';

const folders: string[] = [];
afterAll(() => folders.forEach((folder) => rmSync(folder, { recursive: true, force: true })));

function newProject(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-native-'));
  folders.push(folder);
  // Copied, as `prebuild` may write to them.
  for (const name of ['app.json', 'app.config.mts', 'package.json', 'assets'])
    cpSync(join(ROOT, name), join(folder, name), { recursive: true });
  for (const name of ['node_modules', 'modules']) symlinkSync(join(ROOT, name), join(folder, name));
  return folder;
}

const BARE = { EXPO_PUBLIC_PUSH_PROJECT_ID: '', SENTRY_AUTH_TOKEN: '' };
const FULL = { EXPO_PUBLIC_PUSH_PROJECT_ID: 'our-project', SENTRY_AUTH_TOKEN: 'token' };

/** Generates the projects that Xcode and Gradle build. Returns a function that reads their files. */
async function prebuild(folder: string, settings: typeof BARE, ...options: string[]) {
  const { ok, output } = await runTool('expo', ['prebuild', folder, '--no-install', ...options], {
    env: { ...settings, CI: '1', EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' },
  });
  expect(ok, output).toBe(true);
  return (path: string) => readFileSync(join(folder, path), 'utf8');
}

const MANIFEST = 'android/app/src/main/AndroidManifest.xml';
const GRADLE = 'android/app/build.gradle';
const INFO = 'ios/Tavrel/Info.plist';
const XCODE = 'ios/Tavrel.xcodeproj/project.pbxproj';
const DELEGATE = 'ios/Tavrel/AppDelegate.swift';

const bareProject = newProject();
let bare: (path: string) => string;
let full: typeof bare;
beforeAll(async () => {
  [bare, full] = await Promise.all([prebuild(bareProject, BARE), prebuild(newProject(), FULL)]);
}, 240_000);

// Packages add permissions of their own. On iPhones, they don't say what the permission is for.
test('Android asks only for the permissions that the app uses', () => {
  const asked = bare(MANIFEST).matchAll(
    /<uses-permission android:name="android\.permission\.(\w+)"(?!.*"remove")/g,
  );
  expect(Array.from(asked, ([, name]) => name)).toEqual([
    'ACCESS_BACKGROUND_LOCATION',
    'ACCESS_COARSE_LOCATION',
    'ACCESS_FINE_LOCATION',
    'CAMERA',
    'FOREGROUND_SERVICE',
    'FOREGROUND_SERVICE_LOCATION',
    'INTERNET',
    'POST_NOTIFICATIONS',
    'READ_CONTACTS',
    'READ_EXTERNAL_STORAGE',
    'RECEIVE_BOOT_COMPLETED',
    'SCHEDULE_EXACT_ALARM',
    'USE_BIOMETRIC',
    'USE_FINGERPRINT',
    'VIBRATE',
    'WRITE_EXTERNAL_STORAGE',
  ]);
});

test('an iPhone asks only for what the app uses, in our words', () => {
  const asked = bare(INFO).matchAll(/<key>(\w+UsageDescription)<\/key>\s*<string>(.*)<\/string>/g);
  expect(Object.fromEntries(Array.from(asked, ([, key, text]) => [key, text]))).toEqual(
    app.expo.ios.infoPlist,
  );
});

test('an iPhone lets the app learn in the background where it is', () => {
  const [, modes] = /<key>UIBackgroundModes<\/key>\s*<array>(.*?)<\/array>/s.exec(bare(INFO)) ?? [];
  expect(modes).toContain('<string>location</string>');
});

test('an iPhone’s privacy manifest names what the App Store is told', () => {
  const manifest = bare('ios/Tavrel/PrivacyInfo.xcprivacy').matchAll(
    />NSPrivacyCollectedDataType(?!Purpose)(\w+)<\/s/g,
  );
  const guide = readFileSync(join(ROOT, 'docs/building.md'), 'utf8');
  const [, rows = ''] = /\| "App Privacy".*?\n.*?\n(.*?)\n\n/s.exec(guide) ?? [];
  const told = rows.split('\n').flatMap((row) => row.split('|')[4]!.replaceAll(' ', '').split(','));
  const inOrder = (types: string[]) => types.map((type) => type.toLowerCase()).sort();
  expect(inOrder(Array.from(manifest, ([, type]) => type!))).toEqual(inOrder(told));
});

test('Android’s backup leaves the app’s data out, as the stored sign-in is among it', () => {
  expect(bare(MANIFEST)).toContain('android:allowBackup="false"');
});

// On mirrored screens, swiped pages would count from the other end, and the photo viewer would delete the wrong photo.
test('a phone in Arabic or Hebrew doesn’t mirror the screens', () => {
  expect(bare(MANIFEST)).toContain('android:supportsRtl="false"');
  expect(bare(INFO)).toMatch(/<key>ExpoLocalization_supportsRTL<\/key>\s*<false\/>/);
});

test('an iPhone runs the app’s code though it has started the app without a screen', () => {
  expect(bare(DELEGATE)).toMatch(
    /self\.startWithoutScene\(\) }\s+return super\.application\(.*^extension AppDelegate {.*func startWithoutScene\(\)/ms,
  );
});

test('an iPhone’s project that is there already gets the present code for that', async () => {
  const present = bare(DELEGATE);
  const older = present.replace('+ 0.5', '+ 9').replace('?? RCTDevMenuConfiguration()', '?? .default()');
  writeFileSync(join(bareProject, DELEGATE), older);
  await prebuild(bareProject, BARE, '--no-clean', '--platform', 'ios');
  expect(bare(DELEGATE)).toBe(present);
}, 240_000);

// No test compiles our Swift code. If a package renames one of these, no build for iPhones works.
test.each([
  [
    'react-native/Libraries/AppDelegate/RCTRootViewFactory.h',
    'initializeReactHostWithLaunchOptions:(NSDictionary *',
  ],
  ['expo-updates/ios/EXUpdates/AppController.swift', 'public static func initializeWithoutStarting()'],
  ['expo-updates/ios/EXUpdates/AppController.swift', '@objc func launchAssetUrl() -> URL?'],
  ['expo-task-manager/ios/EXTaskManager/EXTaskService.m', 'forKey:NSStringFromClass([self class])'],
  ['expo/ios/Expo/ExpoAppSceneDelegate.swift', 'provider.window = window'],
])('that start relies on %s: %s', (file, text) => {
  expect(readFileSync(join(ROOT, 'node_modules', file), 'utf8')).toContain(text);
});

// The card processor's package names classes of a library that the app lacks. Without this rule, the build would fail.
test('a release build for Android doesn’t miss the classes for issuing cards', () => {
  expect(bare('android/app/proguard-rules.pro')).toContain(
    '-dontwarn com.stripe.android.pushProvisioning.**',
  );
});

test('only a build with the settings for it takes updates', () => {
  for (const file of [MANIFEST, 'ios/Tavrel/Supporting/Expo.plist']) {
    expect(full(file)).toContain('https://u.expo.dev/our-project');
    expect(bare(file)).not.toContain('https://u.expo.dev');
  }
});

test('only a build with a token uploads source maps, as that would end others', () => {
  for (const file of [GRADLE, XCODE]) {
    expect(full(file)).toContain('@sentry/react-native');
    expect(bare(file)).not.toContain('sentry');
  }
});

// An update over the air has no release of its own. So crash reports find its source map only by this id.
test('a phone’s code names the id of its source map, for crash reports', async () => {
  const file = join(bareProject, 'code.js');
  const command = 'export:embed --platform ios --dev false --entry-file src/core/piecesOf.ts';
  const { ok, output } = await runTool('expo', [
    ...command.split(' '),
    '--bundle-output',
    file,
    '--sourcemap-output',
    `${file}.map`,
  ]);
  expect(ok, output).toBe(true);
  const { debugId } = JSON.parse(readFileSync(`${file}.map`, 'utf8')) as { debugId: string };
  expect(readFileSync(file, 'utf8')).toContain(`"sentry-dbid-${debugId}"`);
}, 240_000);
