import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people, type PersonName } from '../../../tests/support/people';
import { mergeSupportRows } from './mergeSupportRows';
import { loadOutbox, saveOutbox } from './outbox';
import { createThreadStore, type SupportThread } from './supportThread';
import type { OutboxItem } from './types';

const backend = freshBackend();
const CALL = { path: '/functions/v1/support-chat' };
const get = { ...CALL, body: '"get"' };
const sending = { ...CALL, body: '"send"' };

async function signIn(who: PersonName) {
  await signInApp(backend, who);
  setCachedUserId(people[who].id);
  setCachedBusinessId(people.owner.id);
}

/** As the support tab shows it: "Hello" when it has arrived, else such as "Hello (failed)". */
const shown = (thread: SupportThread) => {
  const { messages, outbox } = thread.get();
  return mergeSupportRows(messages, outbox).map((row) =>
    row.kind === 'message' ? row.message.body : `${row.item.body} (${row.item.state})`,
  );
};

/** The support tab after a restart of the app. */
async function reopened() {
  const thread = createThreadStore(() => {});
  await thread.restore();
  return thread;
}

const storedBodies = async () =>
  (await backend.regions.AU.db.query('select body from support_messages order by created_at')).rows.map(
    ({ body }) => body,
  );

beforeEach(async () => {
  backend.faults.reset();
  await backend.regions.AU.db.query('truncate support_threads cascade');
  await storage.remove(...(await storage.keys()));
  await signIn('crew');
});

test('a message that is sent during a slow load stays on the screen', async () => {
  const thread = createThreadStore(() => {});
  await thread.send('One', null);
  const slow = backend.faults.next(get, 'late-answer');
  const loading = thread.refresh();
  await vi.waitFor(() => expect(backend.faults.requests(CALL)).toHaveLength(2));
  await thread.send(' Two ', null);
  await backend.regions.AU.db.query(`update support_threads set status = 'sorted'`);
  slow.release();
  await loading;
  expect(shown(thread)).toEqual(['One', 'Two']);
  expect(thread.get()).toMatchObject({ status: 'waiting', loadError: false });
});

test('after a lost answer, the message waits on the phone and is stored once', async () => {
  backend.faults.next(sending, 'lost-answer');
  const first = createThreadStore(() => {});
  await first.send('Hello', [{ role: 'user', content: 'Help!' }]);
  expect(shown(first)).toEqual(['Hello (failed)']);

  const second = await reopened();
  expect(shown(second)).toEqual(['Hello (failed)']);
  const id = second.get().outbox[0]!.client_msg_id;
  await Promise.all([second.retry(id), second.retry(id)]);
  expect(shown(second)).toEqual(['Hello']);
  expect(await storedBodies()).toEqual(['Hello']);
  expect(backend.faults.requests(CALL)).toHaveLength(2);
  expect(shown(await reopened())).toEqual([]);
});

test('a load shows that a message had arrived after all', async () => {
  backend.faults.next(sending, 'lost-answer');
  const thread = createThreadStore(() => {});
  await thread.send('Hello', null);
  await thread.refresh();
  expect(shown(thread)).toEqual(['Hello']);
  expect(await loadOutbox()).toEqual([]);
});

test('what waits belongs to its member: nobody else on the phone sees or sends it', async () => {
  backend.faults.next(CALL, 'cut', { times: 2 });
  const crews = createThreadStore(() => {});
  await crews.refresh();
  expect(crews.get()).toMatchObject({ loaded: true, loadError: true });
  await crews.send('Private', null);
  const id = crews.get().outbox[0]!.client_msg_id;

  await signIn('office');
  await crews.retry(id);
  await crews.refresh();
  expect(await storedBodies()).toEqual([]);
  expect(shown(await reopened())).toEqual([]);

  await signIn('crew');
  expect(shown(await reopened())).toEqual(['Private (failed)']);
});

const item = (body: string): OutboxItem => ({
  client_msg_id: `m-${body}`,
  business_id: people.owner.id,
  body,
  ai_context: null,
  created_at: '2026-05-04T00:00:00.000Z',
  state: 'sending',
});

test('the phone keeps the newest 20, and what it can’t read outlasts the next save', async () => {
  await saveOutbox(Array.from({ length: 25 }, (_, place) => item(`${place}`)));
  expect((await loadOutbox()).map(({ body }) => body)).toEqual(
    Array.from({ length: 20 }, (_, place) => `${place + 5}`),
  );

  await saveOutbox([item('old')]);
  const read = vi.spyOn(storage, 'get').mockRejectedValue(new Error('The disk is busy'));
  expect(await loadOutbox()).toEqual([]);
  expect(await saveOutbox([item('new')])).toBe(false);
  read.mockRestore();
  expect(await saveOutbox([item('new')])).toBe(true);
  expect((await loadOutbox()).map(({ body }) => body)).toEqual(['old', 'new']);
});
