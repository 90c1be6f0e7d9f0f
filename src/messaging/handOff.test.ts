/*
 * Checks where `openSMS` takes a text (the chat app, the phone's own app or the clipboard) and
 * what the user is told. The fakes for links, clipboard and toasts write into one list, so the
 * order of the attempts is compared too.
 */
import { expect, test, vi } from 'vitest';
import { __registerToastHost } from '@/core/dialogs';
import { setCachedCountry, setCachedSmsCopyMode } from '@/core/identity';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { openSMS } from './handOff';

vi.mock('@/platform/clipboard', () => ({ copyText: vi.fn() }));

/**
 * The text app gets the number without its spaces, the chat app gets it with 61 in place of the
 * leading 0. An unencoded `&` would end the message early.
 */
const SMS = 'sms:0400111222?body=Tom%20%26%20Ada';
const CHAT = 'https://wa.me/61400111222?text=Tom%20%26%20Ada';

// In the last row both links are refused, so the text is copied and an error toast follows. A
// member who pastes gets the copy at once, and no link is tried.
test.each([
  ['as a rule', { chat: false, copies: false, opens: true }, [SMS]],
  ['a member who pastes', { chat: false, copies: true, opens: true }, ['Tom & Ada', 'info']],
  ["the client's chat app, even so", { chat: true, copies: true, opens: true }, [CHAT]],
  ['no app opens', { chat: true, copies: false, opens: false }, [CHAT, SMS, 'Tom & Ada', 'error']],
])('where a text goes: %s', async (_case, { chat, copies, opens }, expected) => {
  const steps: string[] = [];
  __registerToastHost(({ variant }) => steps.push(variant));
  vi.mocked(copyText).mockImplementation(async (text) => void steps.push(text));
  vi.spyOn(links, 'open').mockImplementation(async (url) => {
    steps.push(url);
    if (!opens) throw new Error('No such app');
  });
  setCachedCountry('AU');
  setCachedSmsCopyMode(copies);
  await openSMS('0400 111 222', 'Tom & Ada', '', chat);
  expect(steps).toEqual(expected);
});

// Pasting reaches the clipboard directly, the other case only after the `sms:` link has failed.
// Comparing the whole list shows that no toast claimed a copy.
test.each([true, false])('a refused clipboard is never called copied (member pastes: %s)', async (copies) => {
  const toasts: string[] = [];
  __registerToastHost(({ message }) => toasts.push(message));
  vi.mocked(copyText).mockRejectedValue(new Error('Not allowed'));
  vi.spyOn(links, 'open').mockRejectedValue(new Error('No such app'));
  setCachedSmsCopyMode(copies);
  await openSMS('0400 111 222', 'Hello');
  expect(toasts).toEqual(['Something went wrong. Please try again.']);
});
