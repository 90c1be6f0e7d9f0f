import { beforeEach, expect, jest, test } from '@jest/globals';
import { AppRegistry, Platform } from 'react-native';
import { holdsAndroidPermission } from '@/platform/androidPermission';
import { backgroundLocation } from '@/platform/backgroundLocation';
import { fences } from '@/platform/fences';
import type { Fence } from '@/platform/fences/types';
import { headless } from '@/platform/headless';
import { locationUpdates } from '@/platform/locationUpdates';
import { localNotifications } from '@/platform/notifications';
import { build, losePlace, movePhone, switchLocation, tellPlace, user, wake } from './native/location';
import { planned } from './native/notifications';

const isIos = Platform.OS === 'ios';
const HOME = 0;
const JOB = 0.01;

const fence = (id: string, latitude: number): Fence => ({ id, latitude, longitude: 0, radius: 150 });
const heard: string[] = [];
for (const task of ['timer', 'mileage']) {
  fences!.onCrossing(
    task,
    async (crossing) => void heard.push(`${task} ${crossing.type} ${crossing.fence.id}`),
  );
}
for (const task of ['keeper', 'recorder']) {
  locationUpdates!.onFixes(
    task,
    async (fixes) => void heard.push(`${task} at ${fixes.map(({ latitude }) => latitude).join()}`),
  );
}

/** What the tasks have heard since the last call. */
async function news(): Promise<string[]> {
  await new Promise((resolve) => setTimeout(resolve, 10));
  return heard.splice(0);
}

beforeEach(async () => {
  user.allows = 'always';
  movePhone(HOME);
  await fences!.watch('timer', [fence('home', HOME), fence('job', JOB)]);
  await news();
});

test('each task hears of its own fences alone, whatever the others do', async () => {
  await fences!.watch('mileage', [fence('start', HOME)]);
  expect(await news()).toEqual(['mileage enter start']);

  movePhone(JOB);
  expect((await news()).sort()).toEqual(['mileage exit start', 'timer enter job', 'timer exit home']);

  await fences!.stop('mileage');
  expect(await fences!.watched('mileage')).toEqual([]);
  expect(await fences!.watched('timer')).toEqual([fence('home', HOME), fence('job', JOB)]);
  movePhone(HOME);
  expect((await news()).sort()).toEqual(['timer enter home', 'timer exit job']);

  await fences!.watch('timer', [fence('home', HOME)]);
  expect(await news()).toEqual(['timer enter home']);
});

test('a phone that has lost its place has left none', async () => {
  losePlace();
  expect(await news()).toEqual([]);
});

test('with the phone’s location Android’s fences go, and an iPhone’s stay', async () => {
  const own = [fence('home', HOME), fence('job', JOB)];
  const dropped = jest.fn(async () => {});
  fences!.onDropped('timer', dropped);
  switchLocation(false);
  await news();
  expect(await fences!.watched('timer')).toEqual(isIos ? own : []);
  expect(dropped.mock.calls).toEqual(isIos ? [] : [[own]]);

  switchLocation(true);
  await fences!.watch('timer', own);
  expect(await fences!.watched('timer')).toEqual(own);
});

test('fences can be stopped after the permission was taken back, and twice', async () => {
  user.allows = 'foreground';
  expect(await backgroundLocation!.readPermission()).toBe('foreground-only');
  await fences!.stop('timer');
  await fences!.stop('timer');
  expect(await fences!.watched('timer')).toEqual([]);
});

test('a phone that gives away only its rough place doesn’t allow enough', async () => {
  user.isExact = false;
  expect(await backgroundLocation!.readPermission()).toBe('denied');
  expect(await backgroundLocation!.askPermission()).toBe('denied');
  user.isExact = true;
  expect(await backgroundLocation!.askPermission()).toBe('granted');
});

test('each task hears where the phone is while its updates run, also of a phone that stands still', async () => {
  const notice = { title: 'Automatic mileage is on', body: 'Ready' };
  await locationUpdates!.start('keeper', { accuracy: 'low', everyMs: 60_000, notice });
  await locationUpdates!.start('recorder', { accuracy: 'high', everyMs: 5000, isDriving: true });
  tellPlace();
  expect(await news()).toEqual([`keeper at ${HOME}`, `recorder at ${HOME}`]);
  expect(await locationUpdates!.running('keeper')).toEqual({ hasNotice: true });
  expect(await locationUpdates!.running('recorder')).toEqual({ hasNotice: false });

  user.allows = 'nothing';
  await locationUpdates!.stop('recorder');
  await locationUpdates!.stop('recorder');
  expect(await locationUpdates!.running('recorder')).toBeNull();
  await expect(locationUpdates!.start('recorder', { accuracy: 'high', everyMs: 5000 })).rejects.toThrow();
  tellPlace();
  expect(await news()).toEqual([`keeper at ${HOME}`]);
});

test('a task can be woken without a place, but hears nothing of a failed search', async () => {
  wake('keeper');
  wake('recorder', { code: 0, message: 'kCLErrorLocationUnknown' });
  expect(await news()).toEqual(['keeper at ']);
});

test('Android’s start in the background runs our task, and an iPhone has no such start', async () => {
  const task = jest.fn(async () => {});
  headless?.onBackgroundStart(task);
  AppRegistry.startHeadlessTask(1, 'expo-task-manager', {});
  expect(task).toHaveBeenCalledTimes(isIos ? 0 : 1);
});

test('an iPhone needs no permission of Android', async () => {
  build.holdsPermissions = false;
  expect(await holdsAndroidPermission('android.permission.RECEIVE_BOOT_COMPLETED')).toBe(isIos);
});

test('nor does an Android from before that permission', async () => {
  build.holdsPermissions = false;
  jest.spyOn(Platform, 'Version', 'get').mockReturnValue(33);
  expect(await holdsAndroidPermission('android.permission.FOREGROUND_SERVICE_LOCATION', 34)).toBe(true);
  expect(await holdsAndroidPermission('android.permission.FOREGROUND_SERVICE', 28)).toBe(isIos);
});

test('a notice is planned for its time, and can be taken back until then', async () => {
  const notice = { id: 'ending', channelId: 'jobs', title: 'Bay St up next', body: 'Mowing', data: {} };
  await localNotifications.setChannel('jobs', 'Next stop', { isPrivate: true });
  await localNotifications.plan(notice, 1_800_000_000_000);
  expect(planned.get('ending')).toMatchObject({ trigger: { date: 1_800_000_000_000, channelId: 'jobs' } });
  expect(await localNotifications.plannedIds()).toEqual(['ending']);
  await localNotifications.cancelPlanned('ending');
  expect(await localNotifications.plannedIds()).toEqual([]);
});
