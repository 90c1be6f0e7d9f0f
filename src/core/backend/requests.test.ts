import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { setCachedUserId } from '../identity';
import { isOfflineFailure } from '../net';
import { initRegionalClient } from './client';
import { instrumentedFetch, parseTarget, setSessionRecoveryKick } from './requests';
import { getClient, getRegionalUrl } from './state';

const phone = vi.hoisted(() => ({ state: 'active', tell: (_state: string) => {}, network: 'online' }));
vi.mock('@/platform/appState', () => ({
  getAppState: () => phone.state,
  onAppStateChange: (listener: typeof phone.tell) => (phone.tell = listener),
}));
vi.mock('../logging/status', () => ({ StatusTracker: { getStatus: () => phone.network } }));

interface Step {
  at: number;
  cat: string;
  msg: string;
  meta: Record<string, unknown>;
}
const steps: Step[] = vi.hoisted(() => []);
vi.mock('../logging/breadcrumbs', () => ({
  breadcrumb: (cat: string, msg: string, meta: Step['meta']) =>
    steps.push({ at: Date.now(), cat, msg, meta }),
}));

const backend = freshBackend();

function goTo(state: 'active' | 'background') {
  phone.state = state;
  phone.tell(state);
}

beforeEach(() => {
  goTo('active');
  phone.network = 'online';
  setCachedUserId(null);
  steps.length = 0;
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** Makes each request fail after `ms`, unless the app aborts it first. Returns the time of each request. */
function failAfter(ms: number): number[] {
  vi.useFakeTimers();
  const begin = Date.now();
  const sent: number[] = [];
  vi.stubGlobal('fetch', (_input: string, { signal }: RequestInit) => {
    sent.push(Date.now() - begin);
    return new Promise((_resolve, reject) => {
      signal!.addEventListener('abort', () => reject(signal!.reason as Error));
      setTimeout(() => reject(new TypeError('Failed to fetch')), ms);
    });
  });
  return sent;
}

async function request(path: string, init?: RequestInit) {
  const call = instrumentedFetch(`http://localhost:4601${path}`, init);
  const end = call.then(
    () => expect.unreachable(),
    (error: Error) => error.name,
  );
  await vi.runAllTimersAsync();
  return end;
}

test('a read that fails soon is sent once more, half a second later', async () => {
  const sent = failAfter(3000);
  await request('/rest/v1/jobs?select=id');
  expect(sent).toEqual([0, 3500]);
  expect(steps).toHaveLength(1);
  expect(steps[0]).toMatchObject({
    cat: 'network',
    msg: 'GET jobs FAIL',
    meta: { error: 'Failed to fetch', ms: 6500, retried: true, region: 'AU' },
  });
});

test('an answer that breaks off counts as a lost signal, in whatever words the phone tells it', async () => {
  const answer = new ReadableStream({
    pull: (controller) => controller.error(new Error('Se ha perdido la conexión de red.')),
  });
  vi.stubGlobal('fetch', async () => new Response(answer));
  const response = await instrumentedFetch('http://localhost:4601/rest/v1/jobs');
  expect(await response.text().catch(isOfflineFailure)).toBe(true);
});

test('a request tells its region, also in a build without Australia', async () => {
  vi.stubEnv('EXPO_PUBLIC_AU_URL', '');
  await instrumentedFetch('http://localhost:4603/rest/v1/jobs');
  vi.unstubAllEnvs();
  expect(steps[0]!.meta).toMatchObject({ region: 'UK' });
});

test.each<[string, string, RequestInit, number]>([
  ['failed after 9 s', '/rest/v1/jobs', {}, 9000],
  ['was given up after 15 s', '/rest/v1/jobs', {}, 60_000],
  ['is a write', '/rest/v1/jobs', { method: 'POST' }, 10],
  ['calls a function', '/rest/v1/rpc/set_day_order', { method: 'POST' }, 10],
  ['asks for a file', '/storage/v1/object/logos/a', {}, 10],
  ['signs in', '/auth/v1/user', {}, 10],
])('a request is sent once when it %s', async (_case, path, init, ms) => {
  const sent = failAfter(ms);
  await request(path, init);
  expect(sent).toHaveLength(1);
  expect(steps[0]!.meta).not.toHaveProperty('retried');
});

test('a read is sent once when the phone is known to be offline', async () => {
  const sent = failAfter(10);
  phone.network = 'offline';
  await request('/rest/v1/jobs');
  expect(sent).toHaveLength(1);
});

test('a read that was cut off in the background is sent again, however long ago it began', async () => {
  const sent = failAfter(60_000);
  setTimeout(() => goTo('background'), 1000);
  setTimeout(() => goTo('active'), 14_000);
  await request('/rest/v1/jobs');
  expect(sent).toEqual([0, 15_500]);
});

test.each([
  ['signs out', () => setCachedUserId(null)],
  ['leaves the app', () => goTo('background')],
])('a read is not sent again when its user %s meanwhile', async (_case, leave) => {
  setCachedUserId('olive');
  const sent = failAfter(1000);
  setTimeout(leave, 1200);
  await request('/rest/v1/jobs');
  expect(sent).toHaveLength(1);
});

test.each([
  ['/rest/v1/rpc/set_day_order', undefined, 15],
  ['/auth/v1/token?grant_type=refresh_token', undefined, 30],
  ['/storage/v1/object/job-photos/a.jpg', undefined, 60],
  ['/functions/v1/instant-payout/quote', undefined, 15],
  ['/functions/v1/help-assistant', undefined, 75],
  ['/functions/v1/reconcile-statement', undefined, 160],
  ['/functions/v1/confirm-statement-payment', undefined, 30],
  ['/functions/v1/send-invoice-email', undefined, 50],
  ['/functions/v1/bank-feed-link', '{"action":"sync"}', 95],
  ['/functions/v1/bank-feed-link', '{"action":"complete"}', 95],
  ['/functions/v1/bank-feed-link', '{"action":"link"}', 15],
  ['/functions/v1/bank-feed-link', 'sync', 15],
])('%s with %s is given up after %i s', async (path, body, seconds) => {
  failAfter(999_000);
  const begin = Date.now();
  expect(await request(path, { method: 'POST', body })).toBe('AbortError');
  expect(steps[0]!.at - begin).toBe(seconds * 1000);
});

test.each([
  ['https://a.example/rest/v1/rpc/set_day_order?x=1', 'rpc/set_day_order'],
  ['https://a.example/functions/v1/instant-payout/quote', 'instant-payout/quote'],
  ['https://a.example/auth/v1/token', 'auth/token'],
  ['https://a.example/storage/v1/object/a/b.jpg', 'storage'],
  ['https://a.example/rest/v1/', 'rest'],
  ['https://a.example/', 'unknown'],
  ['no address', 'unknown'],
])('the short name of %s is %s', (url, target) => {
  expect(parseTarget(url)).toBe(target);
});

test("a signed-in user's data is never asked for without the session", async () => {
  await initRegionalClient();
  const kick = vi.fn();
  setSessionRecoveryKick(kick);
  const readClients = () => getClient().from('clients').select('id');
  expect((await readClients()).error).toBeNull();

  setCachedUserId(people.owner.id);
  backend.faults.reset();
  const suggest = instrumentedFetch(`${getRegionalUrl()}/functions/v1/suggest-price`, { method: 'POST' });
  await expect(suggest).rejects.toThrow('not authenticated: no session token');
  expect((await readClients()).error?.message).toContain('not authenticated: no session token');
  const { error } = await getClient().storage.from('job-photos').upload('a.jpg', 'a picture');
  expect(error?.message).toContain('not authenticated: no session token');
  expect(backend.faults.requests()).toEqual([]);
  expect(kick).toHaveBeenCalledTimes(3);
  expect(steps.at(-1)).toMatchObject({
    msg: 'POST storage FAIL',
    meta: { error: 'anon_bearer_blocked', region: 'AU', request_actor_id: people.owner.id },
  });

  await getClient().functions.invoke('crew-login', { body: {} });
  expect(backend.faults.requests({ path: '/functions/v1/crew-login' })).toHaveLength(1);
});

test.each([
  [
    { success: false, code: 'no_card' },
    { error: 'business_result_failure', code: 'no_card' },
  ],
  [{ ok: true, error: 'Card declined' }, { error: 'Card declined' }],
  [{ sent: 3, failed: 2 }, { error: 'business_result_failure' }],
  [{ sent: 5, failed: 0 }, undefined],
  [[{ success: false }], undefined],
])('the answer %j leaves the failure %j', async (body, failure) => {
  const path = '/functions/v1/charge-card';
  backend.faults.next({ path }, { status: 200, body });
  const response = await instrumentedFetch(getRegionalUrl() + path, { method: 'POST' });
  expect(await response.json()).toEqual(body);
  await new Promise((resolve) => setTimeout(resolve));

  expect(steps.map(({ msg }) => msg)).toEqual(
    ['POST charge-card', 'POST charge-card FAIL'].slice(0, failure ? 2 : 1),
  );
  if (failure) expect(steps[1]!.meta).toMatchObject({ status: 200, ...failure });
});

test('sending the diagnostics leaves no new ones', async () => {
  await instrumentedFetch(`${getRegionalUrl()}/functions/v1/log-events`, { method: 'POST' });
  expect(steps).toEqual([]);
});
