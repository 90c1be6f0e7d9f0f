import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { piecesOfText } from '../../../supabase/functions/_shared/emphasis';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { chatKey, createHelpChat, transcriptOf } from './helpChat';

const backend = freshBackend();
const CALL = { path: '/functions/v1/help-assistant' };

type Chat = ReturnType<typeof createHelpChat>;
const said = (chat: Chat) => chat.get().messages.map(({ content }) => content);

async function openedChat(): Promise<Chat> {
  const chat = createHelpChat(chatKey());
  await chat.restore();
  return chat;
}
const turns = (count: number) =>
  Array.from({ length: count }, (_, place) => ({
    role: place % 2 ? 'assistant' : 'user',
    content: `${place}`,
  }));

beforeEach(async () => {
  backend.faults.reset();
  await signInApp(backend, 'crew');
  setCachedUserId(people.crew.id);
  setCachedBusinessId(people.owner.id);
  await storage.remove(chatKey()!);
});

test('a chat comes back after a restart, cut to its last 60 messages and without offers', async () => {
  await storage.set(chatKey()!, JSON.stringify(turns(70)));
  const chat = await openedChat();
  expect(said(chat)).toEqual([
    '',
    ...turns(70)
      .slice(10)
      .map(({ content }) => content),
  ]);
  await chat.sendMessage(' Is there a dark mode? ');
  expect(chat.get().messages.at(-1)).toMatchObject({ role: 'assistant', offerHuman: true });

  const again = await openedChat();
  expect(again.get().messages).toHaveLength(61);
  expect(said(again).at(-2)).toBe('Is there a dark mode?');
  expect(again.get().messages.at(-1)).not.toHaveProperty('offerHuman');
  expect(transcriptOf(again.get().messages)).toHaveLength(20);
});

test('the assistant gets the 19 turns before a question, and one question at a time', async () => {
  await storage.set(chatKey()!, JSON.stringify(turns(25)));
  const chat = await openedChat();
  const asked = vi.spyOn(globalThis, 'fetch');
  const answer = chat.sendMessage('Why?');
  await chat.sendMessage('Hello?');
  await answer;
  const bodies = asked.mock.calls.flatMap(([url, init]) =>
    (url as string).includes(CALL.path) ? [JSON.parse(init!.body as string)] : [],
  );
  asked.mockRestore();
  expect(bodies).toEqual([{ message: 'Why?', history: turns(25).slice(-19), support_inbox: true }]);
});

test.each([
  ['Yes.', { success: true, response: 'Yes.', offer_human: 'true' }],
  ['Too many questions', { success: false, error: 'Too many questions' }],
  ['Sorry, something went wrong. Try again in a moment.', { success: true, response: '' }],
  ["Sorry, I couldn't connect right now. Try again in a moment.", undefined],
])('it answers "%s" to %o', async (expected, body) => {
  const chat = await openedChat();
  backend.faults.next(CALL, body ? { status: 200, body } : 'cut');
  await chat.sendMessage('Well?');
  expect(chat.get()).toMatchObject({ loading: false });
  expect(chat.get().messages.at(-1)).toEqual({ id: 'msg-2', role: 'assistant', content: expected });
});

test('a chat that can’t be read is not written over, and comes back at the next opening', async () => {
  await storage.set(chatKey()!, JSON.stringify([{ role: 'user', content: 'Old' }, { role: 'system' }, null]));
  const read = vi.spyOn(storage, 'get').mockRejectedValueOnce(new Error('The disk is busy'));
  const chat = await openedChat();
  read.mockRestore();
  backend.faults.next(CALL, { status: 200, body: { success: true, response: 'Answer' } });
  await chat.sendMessage('New');
  expect(await storage.get(chatKey()!)).toMatch('Old');
  await chat.restore();
  expect(said(chat)).toEqual(['', 'Old', 'New', 'Answer']);
  expect(said(await openedChat())).toEqual(['', 'Old', 'New', 'Answer']);
});

test.each([
  ['2 * 3 = 6', [{ text: '2 * 3 = 6' }]],
  [
    '**Tap** the *plus*.',
    [{ text: 'Tap', look: 'bold' }, { text: ' the ' }, { text: 'plus', look: 'italic' }, { text: '.' }],
  ],
])('%s', (text, pieces) => {
  expect(piecesOfText(text)).toEqual(pieces);
});
