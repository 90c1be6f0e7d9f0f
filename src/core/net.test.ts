import { createClient, FunctionsFetchError } from '@supabase/supabase-js';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { dataOf, isNetReachable, isOfflineFailure, functionRefusalOf, replyOf, withTimeout } from './net';

const backend = freshBackend();

test('a call that never ends is given up after 10 s', async () => {
  vi.useFakeTimers();
  const failure = vi.fn();
  withTimeout(new Promise(() => {})).catch(failure);
  await vi.advanceTimersByTimeAsync(9999);
  expect(failure).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(failure.mock.lastCall).toEqual([new Error('Request timed out')]);
  vi.useRealTimers();
});

const state = { isConnected: true, isInternetReachable: true, type: 'wifi' };
test.each([
  [state, true],
  [{ ...state, isInternetReachable: null }, true],
  [{ ...state, isConnected: null, isInternetReachable: null }, true],
  [{ ...state, isInternetReachable: false }, false],
  [{ ...state, isConnected: false, isInternetReachable: null }, false],
])('the network %j is reachable: %s', (network, expected) => {
  expect(isNetReachable(network)).toBe(expected);
});

test.each([
  ['connect etimedout 10.0.0.1:443', true],
  [new Error('Request timed out'), true],
  [{ message: 'TypeError: Load failed' }, true],
  [new FunctionsFetchError(new TypeError('Failed to fetch')), true],
  [{ name: 'AuthRetryableFetchError', __isAuthError: true, message: '{}' }, true],
  [new Error('permission denied for table clients'), false],
  [{}, false],
  [null, false],
])('%o is a failure to reach the backend: %s', (failure, expected) => {
  expect(isOfflineFailure(failure)).toBe(expected);
});

test('a row that was found', async () => {
  const client = await backend.clientFor('owner');
  const found = client.from('profiles').select('business_name').eq('id', people.owner.id).single();
  expect(await dataOf(found)).toEqual({ business_name: 'Field & Daughters' });
});

test.each([
  ['an overloaded database may answer later', 503, { code: '53300', message: 'too many clients' }, 503],
  ['too many requests, likewise', 429, { code: '', message: 'slow down' }, 429],
  ['a refused right must not look like a dead session', 403, { code: '42501', message: 'denied' }, undefined],
])('%s', async (_case, status, body, expected) => {
  const client = await backend.clientFor('owner');
  backend.faults.next({ path: '/rest/v1/clients' }, { status, body });
  const failure = await failureOf(dataOf(client.from('clients').select('id')));
  expect(failure).toBeInstanceOf(Error);
  expect(failure).toMatchObject({ ...body, status: expected });
});

test.each([
  ['a proxy', 502],
  ['the sign-in of a public network', 200],
])('the page of %s is no message for a user', async (_case, status) => {
  const client = await backend.clientFor('owner');
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response('<h1>Welcome</h1>', { status }));
  expect(await failureOf(dataOf(client.from('clients').select('id')))).toMatchObject({ message: '' });
});

test('without a network, the failure says so', async () => {
  const client = await backend.clientFor('owner');
  backend.faults.next({ path: '/rest/v1/clients' }, 'cut');
  expect(isOfflineFailure(await failureOf(dataOf(client.from('clients').select('id'))))).toBe(true);
});

const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => expect.unreachable(),
    (error) => error,
  );

function invoke(fetch: () => Promise<Response>) {
  const options = { global: { fetch }, auth: { persistSession: false } };
  return replyOf(createClient('http://nowhere.test', 'key', options).functions.invoke('charge'), 50);
}

test('an edge function’s answer is its body', async () => {
  expect(await invoke(async () => Response.json({ paid: true }))).toEqual({ paid: true });
});

const declined = { code: 'declined', error: 'No funds', retry: false };
const neverEnding = () => new Response(new ReadableStream(), { status: 400 });
test.each([
  [
    'refuses',
    async () => Response.json(declined, { status: 400 }),
    { status: 400, code: 'declined', message: 'No funds', body: declined },
  ],
  [
    'isn’t there',
    async () => new Response('<html>', { status: 404 }),
    { status: 404, code: '', message: '' },
  ],
  ['is lost behind a proxy', async () => new Response('<html>', { status: 502 }), null],
  ['is stopped midway', async () => Response.json({ code: 'WORKER_LIMIT' }, { status: 546 }), null],
  ['isn’t reached', () => Promise.reject(new TypeError('Network request failed')), null],
  ['stalls in its refusal', async () => neverEnding(), null],
])('an edge function that %s', async (_case, fetch, expected) => {
  const refusal = await invoke(fetch).then(() => 'answered', functionRefusalOf);
  expect(refusal).toEqual(expected && expect.objectContaining(expected));
});
