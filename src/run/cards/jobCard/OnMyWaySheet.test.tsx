import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedCountry } from '@/core/identity';
import { setClock } from '../../../../tests/support/clock.ts';
import { OnMyWaySheet } from './OnMyWaySheet';

interface Request {
  action: 'status' | 'preview' | 'send';
  eta?: string;
  idempotency_key?: string;
}
const answers = {
  status: vi.fn<(request: Request) => unknown>(),
  preview: vi.fn<(request: Request) => unknown>(),
  send: vi.fn<(request: Request) => unknown>(),
};
const invoke = async (_name: string, { body }: { body: Request }) => ({
  data: await answers[body.action](body),
});
vi.mock('@/core/net', async (original) => ({ ...(await original()), pause: async () => {} }));
vi.mock('@/core/backend/state', async (original) => ({
  ...(await original()),
  getClient: () => ({ functions: { invoke } }),
}));

const statusWith = (left: number, bought = 0) => ({
  ok: true,
  step: 'approved',
  country: 'AU',
  usage: { left },
  packs: { left: bought },
});

beforeEach(() => {
  setCachedBusinessId(crypto.randomUUID());
  setCachedCountry('AU');
  answers.status.mockReset().mockReturnValue(statusWith(5));
  answers.preview.mockReset().mockImplementation(({ eta }) => ({ ok: true, body: `With you ${eta}` }));
  answers.send.mockReset().mockReturnValue({ ok: true });
});

const sheet = (props = {}) => (
  <OnMyWaySheet
    visible
    onClose={() => {}}
    clientId="ann"
    clientName="Ann"
    jobId="mow"
    eta="at 9"
    onOpenMessages={() => {}}
    {...props}
  />
);
const sendButton = () => screen.findByRole<HTMLButtonElement>('button', { name: 'Send text' });

async function send() {
  await waitFor(async () => expect((await sendButton()).disabled).toBe(false));
  await act(async () => fireEvent.click(await sendButton()));
}

test('the text is shown, goes once, and is counted', async () => {
  const sent = Promise.withResolvers();
  answers.send.mockReturnValue(sent.promise);
  render(sheet());
  await screen.findByText('With you at 9');
  await screen.findByText('Uses 1 of your monthly texts. 5 of 250 texts left this month.');
  await send();
  fireEvent.click(screen.getByRole('button', { name: 'Sending…' }));
  answers.status.mockReturnValue(statusWith(4, 4));
  sent.resolve({ ok: true });
  await screen.findByText('Uses 1 of your monthly texts. 4 texts left.');
  expect(screen.getByRole('alert').textContent).toBe('Text sent.');
  expect(answers.send).toHaveBeenCalledOnce();
});

test.each([
  [{ ok: true, status: 'scheduled', sendAfter: '2026-03-10T22:00:00Z' }, /goes out at 8:00\sam/],
  [{ ok: true, status: 'scheduled' }, /^Text sent/],
  [{ error: 'outside_hours' }, /^Not sent: outside allowed texting hours/],
])('after %j only Done is left', async (answer, words) => {
  setClock('2026-03-10T21:00[Australia/Brisbane]');
  answers.send.mockReturnValue(answer);
  const onClose = vi.fn();
  render(sheet({ onClose }));
  await send();
  expect((await screen.findByRole('alert')).textContent).toMatch(words);
  expect(screen.queryByRole('button', { name: 'Send text' })).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Done' }));
  expect(onClose).toHaveBeenCalledOnce();
});

test.each([
  ['no answer', () => Promise.reject(new Error('Network request failed')), 1],
  ['an unsure one', () => ({ error: 'unconfirmed' }), 1],
  ['a refusal', () => ({ error: 'opted_out' }), 2],
])('two sends with %s', async (_case, answer, differentKeys) => {
  answers.send.mockImplementation(answer);
  render(sheet());
  await send();
  answers.send.mockReturnValue({ ok: true });
  await send();
  await screen.findByText('Text sent.');
  expect(new Set(answers.send.mock.calls.map(([request]) => request.idempotency_key)).size).toBe(
    differentKeys,
  );
});

test.each([
  ['no texts left', 'status', statusWith(0), /0 of 250/],
  ['no status', 'status', null, /With you/],
  ['no preview', 'preview', { ok: false }, /something went wrong/],
] as const)('with %s nothing can be sent', async (_case, action, answer, words) => {
  answers[action].mockReturnValue(answer);
  await act(async () => render(sheet()));
  await screen.findByText(words);
  expect((await sendButton()).disabled).toBe(true);
});

test('a lost line is told as one, and asked again until the text can go', async () => {
  answers.preview.mockRejectedValueOnce(new Error('Network request failed'));
  const onOpenMessages = vi.fn();
  render(sheet({ onOpenMessages }));
  expect((await screen.findByRole('alert')).textContent).toBe('No answer yet. Still trying…');
  fireEvent.click(screen.getByRole('button', { name: 'Open Messages' }));
  expect(onOpenMessages).toHaveBeenCalledOnce();

  await send();
  await screen.findByText('Text sent.');
  expect(screen.queryByRole('button', { name: 'Open Messages' })).toBeNull();
});

test('late answers to an earlier opening or arrival time are dropped', async () => {
  const [preview, sent] = [Promise.withResolvers(), Promise.withResolvers()];
  answers.preview.mockReturnValueOnce(preview.promise);
  answers.send.mockReturnValueOnce(sent.promise);
  const { rerender } = render(sheet());
  rerender(sheet({ visible: false }));
  rerender(sheet());
  await act(async () => preview.resolve({ ok: true, body: 'Old' }));
  await screen.findByText('With you at 9');

  await send();
  rerender(sheet({ eta: 'at 10' }));
  await act(async () => sent.resolve({ ok: true }));
  await screen.findByText('With you at 10');
  expect(screen.queryByRole('alert')).toBeNull();
});
