import { execFileSync } from 'node:child_process';
import { expect, test } from '@jest/globals';
import { Platform } from 'react-native';
import app from '../../app.json';

test('Android’s backup leaves the app’s data out, as the stored sign-in is among it', () => {
  expect(app.expo.android).toHaveProperty('allowBackup', false);
});

test('the built app may learn in the background where the phone is', () => {
  const answer = execFileSync('node_modules/.bin/expo', ['config', '--type', 'introspect', '--json']);
  const { ios, android } = JSON.parse(String(answer))._internal.modResults;
  if (Platform.OS === 'ios') {
    expect(ios.infoPlist.UIBackgroundModes).toContain('location');
    return;
  }
  const permissions = android.manifest.manifest['uses-permission'].map(
    ({ $ }: { $: Record<string, string> }) => $['android:name'],
  );
  for (const name of [
    'ACCESS_BACKGROUND_LOCATION',
    'FOREGROUND_SERVICE',
    'FOREGROUND_SERVICE_LOCATION',
    'RECEIVE_BOOT_COMPLETED',
  ]) {
    expect(permissions).toContain(`android.permission.${name}`);
  }
});
