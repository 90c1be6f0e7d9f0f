import 'fake-indexeddb/auto';
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { openSupportThreadFromNotification } from '@/app/navigation/ref';
import { clearAllAuthCaches, setCachedBusinessId, setCachedRole, setCachedUserId } from '@/core/identity';
import { type DialogRequest, __registerDialogHost } from '@/core/dialogs';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import { phone } from '../../tests/support/pushPhone';
import { useHelp } from '@/app/help/help';
import { HelpProvider } from './HelpProvider';
import { useHelpChooser } from '@/app/help/useHelpChooser';

vi.mock('@/platform/push', () => import('../../tests/support/pushPhone'));

const backend = freshBackend();
const CALL = { path: '/functions/v1/support-chat' };
const calls = () => backend.faults.requests(CALL).length;
const HOUR = 3_600_000;

const start = () =>
  renderHook(() => ({ help: useHelp(), choose: useHelpChooser() }), { wrapper: HelpProvider });

/** Support answers the crew member. */
async function answer(): Promise<void> {
  await backend.regions.AU.db.query(
    `with thread as (insert into support_threads (business_id, user_id) values ($1, $2) returning id)
     insert into support_messages (thread_id, sender, body) select id, 'team', 'Hi' from thread`,
    [people.owner.id, people.crew.id],
  );
}

beforeEach(async () => {
  backend.faults.reset();
  await backend.regions.AU.db.query('truncate support_threads cascade');
  await storage.remove(...(await storage.keys()));
  await signInApp(backend, 'crew');
  setCachedUserId(people.crew.id);
  setCachedBusinessId(people.owner.id);
  setCachedRole('operator');
});

const becomeActive = () => act(async () => void document.dispatchEvent(new Event('visibilitychange')));

test('who never wrote to support is asked about every six hours, and after a reply each time', async () => {
  const { result } = start();
  await waitFor(async () => expect((await storage.keys()).join()).toMatch('checked'));
  await becomeActive();
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * HOUR);
  await act(result.current.help.refreshSupportUnread);
  expect(calls()).toBe(1);
  now.mockRestore();

  await answer();
  act(() => phone.receive({ type: 'crew' }));
  act(() => phone.receive({ type: 'support_reply' }));
  await waitFor(() => expect(result.current.help.supportUnread).toBe(1));
  await act(result.current.help.refreshSupportUnread);
  expect(calls()).toBe(3);

  act(() => result.current.help.openHelp());
  expect(result.current.help).toMatchObject({ helpVisible: true, helpThread: 'human' });
});

test('a reply that was read while they were being counted is no news', async () => {
  await answer();
  const slow = backend.faults.next(CALL, 'late-answer');
  const { result } = start();
  await waitFor(() => expect(calls()).toBe(1));
  act(() => result.current.help.clearSupportUnread());
  slow.release();
  await waitFor(async () => expect((await storage.keys()).join()).toMatch('checked'));
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
  expect(result.current.help.supportUnread).toBe(0);
});

test('replies are counted for the member who is signed in by then', async () => {
  await answer();
  const slow = backend.faults.next(CALL, 'late-answer');
  const { result, rerender } = start();
  await waitFor(() => expect(calls()).toBe(1));
  await signInApp(backend, 'office');
  setCachedUserId(people.office.id);
  rerender();
  slow.release();
  await waitFor(() => expect(calls()).toBe(2));
  expect(result.current.help.supportUnread).toBe(0);
});

test('a tap on the notice of a reply opens the conversation, and the next member finds it closed', () => {
  const { result } = start();
  act(openSupportThreadFromNotification);
  expect(result.current.help).toMatchObject({ helpVisible: true, helpThread: 'human' });
  act(clearAllAuthCaches);
  expect(result.current.help.helpVisible).toBe(false);
});

test.each([
  ['admin', 7, 'What Can Tavrel Do?'],
  ['office', 6, 'What Can Tavrel Do?'],
  ['operator', 5, 'Talk to the Agent'],
])('%s chooses between %i ways to get help', async (role, count, first) => {
  setCachedRole(role);
  const requests: DialogRequest[] = [];
  const leave = __registerDialogHost(async (request) => {
    requests.push(request);
    return count - 2;
  });
  const { result } = start();
  await act(async () => result.current.choose());
  leave();
  const [request] = requests;
  const labels = request?.kind === 'choose' ? request.items.map(({ label }) => label) : [];
  expect([labels.length, labels[0], labels.at(-1)]).toEqual([count, first, 'Contact Support']);
  expect(result.current.help.feedbackType).toBe('feature');
});
