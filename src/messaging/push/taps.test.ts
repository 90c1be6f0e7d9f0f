/*
 * Taps notices on a simulated phone and checks which screen or maps link opens. Navigation is
 * mocked, while the way home runs through the test backend and the app's own dialogs. The handler
 * and the key of the last tap live in the module and are shared by both tests, so a tap must not
 * repeat the id and date of the one before it unless it is meant to be dropped.
 */
import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { navigateFromNotification, pushFromNotification } from '@/app/navigation/ref';
import { __registerDialogHost } from '@/core/dialogs';
import { links } from '@/platform/links';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { phone } from '../../../tests/support/pushPhone.ts';
import { openHomeInMaps } from './headHome';
import { setupNotificationResponseHandler } from './taps';

vi.mock('@/platform/push', () => import('../../../tests/support/pushPhone.ts'));
vi.mock('@/app/navigation/ref', () => ({ navigateFromNotification: vi.fn(), pushFromNotification: vi.fn() }));

const backend = freshBackend();

const aTap = (id: string, date: number, data: object) => ({ id, date, action: 'default', data });

test('the tap that started the app is followed once, and each later tap too', async () => {
  const launch = aTap('up-next', 1, { screen: 'Home' });
  phone.launchTap = launch;
  setupNotificationResponseHandler();
  setupNotificationResponseHandler();
  // Same id and date as the launch tap, so it is dropped. The next tap shares the id but has
  // another date, so it is followed.
  phone.tap(launch);
  phone.tap(aTap('up-next', 2, { screen: 'OperatorHome' }));
  // Without an id there is no key to compare, so this tap and its exact repeat are both followed.
  phone.tap(aTap('', 3, { screen: 'AdminHome' }));
  phone.tap(aTap('', 3, { screen: 'AdminHome' }));
  const clientId = crypto.randomUUID();
  phone.tap(aTap('reply', 4, { type: 'sms_reply', params: { clientId } }));

  // Taps are followed after a short pause that nobody awaits, hence the polling. This tap came
  // last, so the earlier ones have navigated by then.
  await expect
    .poll(() => vi.mocked(pushFromNotification).mock.calls)
    .toEqual([['ClientDetails', { clientId, tab: 'messages' }]]);
  const opened = vi.mocked(navigateFromNotification).mock.calls.map(([name]) => name);
  expect(opened).toEqual(['Home', 'OperatorHome', 'AdminHome', 'AdminHome']);
});

test("heading home asks for a maps app until one is kept, and leads to the member's own address", async () => {
  await signInApp(backend, 'crew');
  await backend.regions.AU.db.query(`update profiles set home_address = ' 5 Elm St ' where id = $1`, [
    people.crew.id,
  ]);
  const asked: unknown[] = [];
  // `push` returns the new length: the first dialog gets 1, the index of Waze, and later ones get
  // true, which agrees to keep Waze.
  __registerDialogHost(async (request) => (asked.push(request.message) === 1 ? 1 : true));
  const open = vi.spyOn(links, 'open').mockResolvedValue();

  expect(await openHomeInMaps('  ')).toBe(false);
  setupNotificationResponseHandler();
  phone.tap(aTap('last job', 5, { type: 'head_home' }));
  // The spaces around the stored address are trimmed, and those inside it are encoded.
  await expect.poll(() => open.mock.calls).toEqual([['https://waze.com/ul?q=5%20Elm%20St&navigate=yes']]);
  expect(asked).toEqual(['Navigate to 5 Elm St?', expect.stringContaining('Waze')]);

  expect(await openHomeInMaps('5 Elm St')).toBe(true);
  // The second trip opens a link without a dialog, because Waze is now kept: still 2 dialogs, but
  // 2 links.
  expect([asked.length, open.mock.calls.length]).toEqual([2, 2]);
});
