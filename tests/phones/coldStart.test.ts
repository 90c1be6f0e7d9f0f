import { expect, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native';
import { AppState, Platform } from 'react-native';
import { clearAllAuthCaches } from '@/core/identity';
import storage from './native/keyValueStore';
import { app, ExpoLocation, finished, user, wake } from './native/location';
import { dismissed, inFront } from './native/notifications';
import './patience';

const isIos = Platform.OS === 'ios';

// Phones remember the tasks by these names, even after an update of the app.
const FENCES = isIos ? 'tavrel-fences' : 'tavrel-autotimer-geofence';
const OTHERS = [
  'tavrel-mileage-recorder',
  'tavrel-mileage-ready',
  ...(isIos ? [] : ['tavrel-mileage-start-fence', 'tavrel-mileage-resume-fence']),
];

test('a phone that starts the app for a task is heard, and an arrival is noted', async () => {
  // As an earlier run of the app has left it
  await storage.setItem('AUTOTIMER_ENABLED', '1');
  await storage.setItem('AUTOTIMER_REGISTRATION_V2', 'set:kit:joy');
  user.allows = 'always';
  app.state = 'background';
  Object.assign(AppState, { currentState: 'background' });
  const identifier = `${isIos ? 'tavrel-autotimer-geofence/' : ''}v2:set:job`;
  await ExpoLocation.startGeofencingAsync(FENCES, {
    regions: [{ identifier, latitude: 0, longitude: 0, radius: 150 }],
  });
  OTHERS.forEach((task) => wake(task));
  await new Promise((resolve) => setTimeout(resolve, 10));

  require('../../index');
  // An iPhone reports its regions anew when the start registers others: one task can run twice.
  await waitFor(() => expect(new Set(finished)).toEqual(new Set([FENCES, ...OTHERS])));
  const events = JSON.parse((await storage.getItem('AUTOTIMER_EVENT_QUEUE'))!);
  expect(events).toMatchObject([{ type: 'enter', jobId: 'job', workerId: 'kit', isMissed: false }]);
});

test('without any screen, notices are shown, and a sign-out takes what the phone kept for the member', async () => {
  require('../../index');
  expect(inFront.handler).toBeDefined();

  const kept = ['tavrel.smsStatus.v1', 'tavrel.messageTemplates.v1', 'bankFeed.pendingLinkSession'];
  for (const key of kept) await storage.setItem(key, '{}');
  clearAllAuthCaches();
  await waitFor(async () =>
    expect(await Promise.all(kept.map((key) => storage.getItem(key)))).toEqual([null, null, null]),
  );
  expect(dismissed).toContain('tavrel-up-next');
});
