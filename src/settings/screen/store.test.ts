/*
 * Drives the settings store as a screen would, against a test backend whose requests can be held
 * up, cut or robbed of their answer, then checks the stored rows, the toasts and the number of
 * writes. `settings` and `close` stand for the screen that is open; `open` sets both, so a test
 * that reopens the screen replaces them. Timers are faked, and `pass` moves them through the pause
 * before a save and the wait before a retry. The tests share one backend and phone, so none may
 * leave an edit unsaved.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Row } from '../../../local/rows';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { day } from '../../../supabase/tests/visits';
import { isoDayWeekday } from '@/core/businessDay';
import { __registerDialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { SettingsStore } from '../types';
import { settingsStore } from './store';

const backend = freshBackend();
const phone = freshPhone(backend);
const PROFILES = { path: '/rest/v1/profiles' };
const WEEK = { path: '/rest/v1/user_schedules' };
const SATURDAY = 6;

let settings: SettingsStore;
let close: () => void;

/** What opening the screen does. */
function open() {
  // The listener does nothing, but its presence counts: a store without listeners, unsaved edits
  // or a running save is dropped, and the next call makes a new one.
  settings = settingsStore();
  close = settings.subscribe(() => {});
}

/** With `goOn`, timers also run by themselves. Without it, only `pass` moves them, however slow the machine is. */
const useTimers = ({ goOn }: { goOn: boolean }) =>
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: goOn });

beforeEach(async () => {
  const { db } = backend.regions.AU;
  // With no stored days, the week to write differs from the saved one, so a first save writes the
  // week too, even if just the profile was edited.
  await db.query('delete from user_schedules');
  await db.query(
    "update profiles set business_name = 'Fern & Field', phone = null, email = 'olive@field.example'",
  );
  useTimers({ goOn: true });
  open();
  await settings.fetchInitialData();
  // The record of requests is cleared after the load, so that tests count their own requests
  // alone.
  backend.faults.reset();
});

afterEach(async () => {
  // Whatever a test left waiting is saved, so that the next one begins with fresh settings.
  backend.faults.reset();
  // Saving comes before `close`, because a store with unsaved edits outlives its last listener,
  // and the next test would get it from `settingsStore`.
  if (!(await settings.saveAll())) throw new Error('Something is still not saved');
  close();
  vi.useRealTimers();
});

const edit = (change: Partial<ReturnType<SettingsStore['get']>['profile']>) =>
  settings.editProfile((old) => ({ ...old, ...change }));
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * Counts requests, not saves: one save can send both the profile and the week, which makes two.
 */
const writes = () =>
  [PROFILES, WEEK].flatMap(({ path }) =>
    ['PATCH', 'POST'].flatMap((method) => backend.faults.requests({ method, path })),
  ).length;

/** The row as the backend has it. */
async function profile(who: keyof typeof people = 'owner'): Promise<Row<'profiles'>> {
  const sql = 'select row_to_json(p) as row from profiles p where id = $1';
  return (await backend.regions.AU.db.query(sql, [people[who].id])).rows[0].row;
}

async function daysOff(): Promise<number[]> {
  const { rows } = await backend.regions.AU.db.query(
    'select day_of_week from user_schedules where not is_active order by 1',
  );
  return rows.map(({ day_of_week }) => day_of_week);
}
const saved = (times = 1) => vi.waitFor(() => expect(settings.get().savedBanners).toBe(times), 20_000);

test('typing sends nothing until the pause, then only the edited columns', async () => {
  useTimers({ goOn: false });
  edit({ phone: '0412' });
  await pass(1500);
  edit({ phone: '0412 555 100', daily_goal: '1,500', default_autopay_limit: '30' });
  settings.setBriefingTime('5.30');
  // The second edit restarted the pause, so 1500 ms later nothing may have gone out. The 500 ms
  // further down complete the 2000.
  await pass(1500);
  expect(writes()).toBe(0);
  // Meanwhile the owner names the business on another phone, and turns reminders off in the invoice wizard.
  await backend.regions.AU.db.query("update profiles set business_name = 'Fern', reminder_enabled = false");
  await pass(500);
  await saved();
  // Typed texts are stored as values: "1,500" becomes 1500, "5.30" becomes 05:30, and a limit of
  // 30 ends up as 200. The name and the reminders keep what the other phone wrote, because columns
  // that weren't edited aren't sent.
  expect(await profile()).toMatchObject({
    phone: '0412 555 100',
    daily_goal: 1500,
    default_autopay_limit: 200,
    briefing_time: '05:30',
    business_name: 'Fern',
    reminder_enabled: false,
  });
  expect(writes()).toBe(2); // the second stores the working week, which was missing
  edit({ phone: '0412 555 200' });
  await pass(2000);
  await saved(2);
  expect(writes()).toBe(3);
});

test('a way to pay that was edited leaves those that another phone has changed meanwhile', async () => {
  const methods = (zelle: string, venmo: string) => ({
    zelle: { on: true, to: zelle },
    venmo: { on: true, handle: venmo },
  });
  const elsewhere = (venmo: string) =>
    backend.regions.AU.db.query('update profiles set payment_instructions = $1', [
      methods('old@field.example', venmo),
    ]);
  await elsewhere('field-1');
  await settings.fetchInitialData();

  const { payment_instructions } = settings.get().profile;
  edit({ payment_instructions: { ...payment_instructions, zelle: { on: true, to: 'new@field.example' } } });
  await elsewhere('field-2');
  await settings.fetchInitialData();
  expect(settings.get().profile.payment_instructions).toEqual(methods('new@field.example', 'field-2'));
  // This change isn't loaded before the save, so `field-3` can survive only if the save merges the
  // edit into the instructions as they are stored at that moment.
  await elsewhere('field-3');
  await settings.runSettingsSave();
  expect(await profile()).toMatchObject({ payment_instructions: methods('new@field.example', 'field-3') });
});

test('an edit during a save follows in one more, and a load meanwhile brings back no old value', async () => {
  const save = backend.faults.next({ ...PROFILES, method: 'PATCH' }, 'stall');
  const load = backend.faults.next({ ...PROFILES, method: 'GET' }, 'late-answer');
  // This load begins before the write and gets its answer after it. The store notices the write in
  // between and reads again instead of showing the old answer.
  const loading = settings.fetchInitialData();
  edit({ phone: '1', pay_id: 'olive' });
  const saving = settings.runSettingsSave();
  await vi.waitFor(() => expect(writes()).toBe(1));
  // The running save took the form and the revision at its start, so these two edits stay marked.
  // When it ends, one further save sends "123", which makes two PATCH requests for three phone
  // edits.
  edit({ phone: '12' });
  edit({ phone: '123' });
  save.release();
  await saving;
  await saved(2);
  load.release();
  await loading;
  expect(settings.get().profile).toMatchObject({ phone: '123', pay_id: 'olive' });
  expect(await profile()).toMatchObject({ phone: '123', pay_id: 'olive' });
  expect(backend.faults.requests({ ...PROFILES, method: 'PATCH' })).toHaveLength(2);
});

test('a day that is switched off without a signal stays off when the app wakes before it is saved', async () => {
  const noSignal = backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  settings.setUseCustomSchedule(true);
  settings.updateScheduleDay(SATURDAY, 'is_active', false);
  settings.setStartTime('645');
  await pass(2000);
  await vi.waitFor(() => expect(phone.toasts).toEqual([t('settings.settingsNotSavedBody')]));
  // The retry, 15 seconds after the failure, fails too, but the toast isn't repeated until a save
  // has succeeded.
  await pass(15_000);
  await vi.waitFor(() => expect(settings.get().isSaving).toBe(false));
  // Left and opened again, the settings still have the edits.
  close();
  // The unsaved edits kept the store after `close`, so this returns the same one.
  open();
  noSignal.release();
  await settings.fetchInitialData();
  expect(settings.get().userSchedule[SATURDAY]).toMatchObject({ is_active: false });
  await pass(2000);
  await saved();
  expect(phone.toasts).toHaveLength(1);
  expect(await daysOff()).toEqual([SATURDAY]);
  expect(await profile()).toMatchObject({ default_start_time: '06:45' });
});

test('a day that another phone has switched off meanwhile stays off when the start of the day is saved', async () => {
  const asked: unknown[] = [];
  onTestFinished(__registerDialogHost(async (request) => void asked.push(request)));
  await phone.job({ scheduled_date: day(7) });
  const today = isoDayWeekday(day(0));
  await backend.regions.AU.db.query(
    'insert into user_schedules select $1, day, 420, day <> $2 from generate_series(0, 6) day',
    [people.owner.id, today],
  );
  settings.setStartTime('645');
  // The store knows of no days yet, so the save first takes over the stored week. The day then
  // counts as already off, and no question about its visit follows.
  expect(await settings.saveAll()).toBe(true);
  expect([await daysOff(), asked]).toEqual([[today], []]);
  expect(settings.get()).toMatchObject({ useCustomSchedule: true, startTime: '645' });
});

test('customised days keep their hours when the standard limit changes, and changes back', async () => {
  await backend.regions.AU.db.query(
    'insert into user_schedules select $1, day, case day when $2 then 240 else 480 end, true from generate_series(0, 6) day',
    [people.owner.id, SATURDAY],
  );
  await settings.fetchInitialData();
  // At "4" the standard equals Saturday's own 240 minutes. Going back to "8" shows that Saturday
  // isn't mistaken for a day that follows the standard.
  for (const hours of ['4', '8']) {
    settings.setDefaultHours(hours);
    expect(await settings.saveAll()).toBe(true);
  }
  expect(settings.get().userSchedule[SATURDAY]).toMatchObject({ hours: '4' });
});

test('days that are about to be customised stay on the screen while the start of the day is saved', async () => {
  settings.setUseCustomSchedule(true);
  expect(await settings.saveAll()).toBe(true);
  // The stored days are all alike, so reading them anew would turn `useCustomSchedule` off. The
  // store takes over the stored week before a save only if it differs from the one it knows.
  settings.setStartTime('645');
  expect(await settings.saveAll()).toBe(true);
  expect(settings.get().useCustomSchedule).toBe(true);
});

test('the visits of a new day off are asked about, though the answer to its save was lost', async () => {
  const today = isoDayWeekday(day(0));
  await phone.job({ scheduled_date: day(7) });
  const asked: unknown[] = [];
  const leave = __registerDialogHost(async (request) => void asked.push(request));
  onTestFinished(leave);
  backend.faults.next({ ...WEEK, method: 'POST' }, 'lost-answer');
  settings.setUseCustomSchedule(true);
  settings.updateScheduleDay(today, 'is_active', false);
  expect(await settings.saveAll()).toBe(false);
  // The loaded rows already have the day off. While `useCustomSchedule` is unsaved, the store
  // keeps the older week for its comparison, so the next save still finds the day newly off and
  // asks.
  await settings.fetchInitialData();
  expect([await daysOff(), asked]).toEqual([[today], []]);
  expect(await settings.saveAll()).toBe(true);
  expect(asked).toMatchObject([{ title: t('settings.dayOffBookedTitle') }]);
});

test('after a lost answer the owner’s last word counts, though it is what was there before', async () => {
  edit({ phone: '1' });
  await settings.saveAll();
  backend.faults.next({ ...PROFILES, method: 'PATCH' }, 'lost-answer');
  edit({ phone: '2' });
  expect(await settings.saveAll()).toBe(false);
  // The last confirmed phone is also "1", but the backend now has "2". The field is sent because
  // it is marked as edited, whatever its value.
  edit({ phone: '1' });
  expect(await settings.saveAll()).toBe(true);
  expect(await profile()).toMatchObject({ phone: '1' });
});

test('a write that was given up arrives before the next one, not after it', async () => {
  const stalled = backend.faults.next({ ...PROFILES, method: 'PATCH' }, 'stall');
  edit({ phone: 'given up' });
  await pass(2000);
  await vi.waitFor(() => expect(writes()).toBe(1));
  await pass(10_000);
  edit({ phone: 'next' });
  await pass(2000);
  await sleep(100); // time for the second write to overtake the first
  // If the held write landed after the second one, the row would end as "given up".
  stalled.release();
  await saved();
  await vi.waitFor(() => {
    const statuses = backend.faults.requests({ ...PROFILES, method: 'PATCH' }).map(({ status }) => status);
    expect(statuses).toEqual([200, 200]);
  });
  expect(await profile()).toMatchObject({ phone: 'next' });
});

test.each(['office', 'stranger'] as const)(
  'what waits when its owner signs out reaches neither the row of the next user (%s), nor later the owner’s',
  async (next) => {
    const noSignal = backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
    edit({ full_name: 'Olive the First', bank_account: '1234' });
    // `leave` starts a save at once. It fails and plans a retry in 15 seconds, so the edits still
    // wait when the next user signs in.
    settings.leave();
    close();
    await vi.waitFor(() => expect(phone.toasts).toHaveLength(1));
    noSignal.release();
    const before = await profile(next);
    await phone.signIn(next);
    // The retry asks who is signed in, gets another user and forgets the edits. Waiting for the
    // answered user request lets that happen before the owner returns.
    await pass(15_000);
    await vi.waitFor(() =>
      expect(backend.faults.requests({ path: '/auth/v1/user' }).at(-1)?.status).toBe(200),
    );
    await phone.signIn('owner');
    open();
    await settings.fetchInitialData();
    await pass(60_000);
    expect([await profile(next), (await profile()).bank_account]).toEqual([before, null]);
    expect(settings.get().profile.bank_account).toBe('');
  },
);

test('a hidden address that is stored keeps no other setting from being saved', async () => {
  await backend.regions.AU.db.query("update profiles set email = 'x1@privaterelay.appleid.com'");
  await settings.fetchInitialData();
  edit({ bank_account: '4321' });
  // A problem found by the check stops the whole save, not just its field, so `saveAll` would give
  // false if the stored email counted as one.
  expect(await settings.saveAll()).toBe(true);
  expect(await profile()).toMatchObject({ bank_account: '4321' });
});

test('a bad field stops the save, and is named at the latest when its view closes', async () => {
  settings.setStartTime('25:00');
  edit({ bank_account: '1234', email: 'olive@' });
  await pass(2000);
  // After the pause, a failed check marks the field without a toast; `leave` is what names the
  // problem, one at a time.
  expect(settings.get().errors.email).toBe('settings.enterValidEmail');
  expect(phone.toasts).toEqual([]);
  settings.leave();
  settings.setStartTime('7pm');
  settings.leave();
  expect(phone.toasts).toEqual([t('quickAdd.manualTimeInvalid'), t('settings.enterValidEmail')]);
  expect(writes()).toBe(0);
  edit({ email: 'olive@mail.example' });
  expect(await settings.saveAll()).toBe(true);
  expect(await profile()).toMatchObject({
    bank_account: '1234',
    email: 'olive@mail.example',
    default_start_time: '19:00',
  });
});

test('edits made before anything could be loaded are saved after the first load, day by day', async () => {
  close();
  open(); // nothing waited, so these are new settings
  await backend.regions.AU.db.query(
    'insert into user_schedules select $1, day, 540, true, $2 from generate_series(0, 6) day',
    [people.owner.id, '07:30'],
  );
  backend.faults.next(PROFILES, 'cut', { times: 2 });
  await settings.fetchInitialData();
  // A failed load still sets `hasLoadedOnce`, but `row` stays null, and without a row the store
  // doesn't save.
  expect(settings.get()).toMatchObject({
    failure: t('settings.offlinePaused'),
    hasLoadedOnce: true,
    row: null,
  });
  settings.setUseCustomSchedule(true);
  settings.updateScheduleDay(SATURDAY, 'is_active', false);
  await pass(2000);
  edit({ phone: '123' });
  await pass(2000);
  expect([phone.toasts, writes()]).toEqual([[t('settings.savedSettingsNotLoadedBody')], 0]);

  // The first row makes saving possible. Of the weekdays' fields, just Saturday's `is_active` is
  // laid over the loaded days, so they keep 540 minutes rather than the 420 of the form before.
  await settings.fetchInitialData();
  expect(settings.get()).toMatchObject({
    failure: '',
    profile: { phone: '123', business_name: 'Fern & Field' },
  });
  await pass(2000);
  await saved();
  expect(await daysOff()).toEqual([SATURDAY]);
  const { rows } = await backend.regions.AU.db.query('select distinct max_minutes from user_schedules');
  expect(rows).toEqual([{ max_minutes: 540 }]);
});

test('a logo that was saved by itself stands, also after a load that began before', async () => {
  const load = backend.faults.next({ ...PROFILES, method: 'GET' }, 'late-answer');
  const loading = settings.fetchInitialData();
  await vi.waitFor(() => expect(backend.faults.requests(PROFILES)).toHaveLength(1));
  const logo_url = 'https://files.example/logo.jpg';
  await backend.regions.AU.db.query('update profiles set logo_url = $1', [logo_url]);
  // `noteSaved` counts as a write, so the load under way reads again, but it marks no edit, so no
  // save follows.
  settings.noteSaved({ logo_url });
  expect(settings.get().profile).toMatchObject({ logo_url });
  load.release();
  await loading;
  expect(settings.get().profile).toMatchObject({ logo_url });
  await pass(2000);
  expect(writes()).toBe(0);
});

test('an edit that comes after its screen has closed leaves the next screen its settings', async () => {
  const former = settings;
  close();
  open();
  await settings.fetchInitialData();
  // `close` dropped the idle former store and `open` made another. Once the former has saved, it
  // must not remove the owner's entry, which now belongs to the new store.
  former.editProfile((old) => ({ ...old, default_pass_fees: false }));
  expect(await former.saveAll()).toBe(true);
  expect((await profile()).default_pass_fees).toBe(false);
  expect(settingsStore()).toBe(settings);
});
