/*
 * Runs a client's message history against a test backend: which replies become read, how a waiting
 * text is cancelled, and what is still listed when a source fails. The tests send real rows
 * through the backend, then change them behind the screen's back or make requests fail. They check
 * both what is on screen and, for replies, what the server still counts as unread.
 */
import '../../../tests/support/screens.ts';
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { replyToText } from '../../../local/outside/sms.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aTextableClient, withTextSender } from '../../../tests/support/sms.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { setCachedCountry, setCachedRole, setCachedTzid } from '@/core/identity';
import { fetchUnreadSmsReplies } from '../smsInboxData';
import { ClientMessageHistory } from './ClientMessageHistory';

const backend = freshBackend();
withTextSender(backend);
freshPhone(backend);

beforeEach(() => {
  setCachedRole('admin');
  setCachedCountry('AU');
  setCachedTzid('Australia/Brisbane');
});
afterEach(cleanup);

/**
 * Asks the server, not the screen, since a reply shown in the history must also stop counting as
 * unread elsewhere.
 */
const unread = async () => (await fetchUnreadSmsReplies(people.owner.id))!.map(({ body }) => body);

test('the replies that are listed count as read, and one that comes while the list loads does not', async () => {
  const bea = await aTextableClient(backend);
  await bea.send();
  const reply = (words: string) => replyToText(backend.regions.AU, bea.texts()[0]!, words);
  await reply('Gate is open');
  // Holds back one source of the list, so the list can't be shown although its texts have been
  // read. The second reply arrives in that gap.
  const slow = backend.faults.next({ path: '/rest/v1/client_messages' }, 'stall');
  // Counts only requests that have a status, so ones that were answered. If the read were still
  // under way, the second reply could slip into it and the gap would not be tested.
  const hasReadTexts = () =>
    backend.faults
      .requests({ method: 'GET', path: '/rest/v1/sms_messages' })
      .some(({ query, status }) => status && query.includes(bea.client.id));

  render(<ClientMessageHistory clientId={bea.client.id} />);
  await expect.poll(hasReadTexts).toBe(true);
  await reply('Please don’t come today');
  slow.release();
  await screen.findByText('Gate is open');
  // Only the listed reply may be marked. Marking all of the client's replies would hide one that
  // nobody has seen.
  await expect.poll(unread).toEqual(['Please don’t come today']);

  press('Refresh');
  await screen.findByText('Please don’t come today');
  await expect.poll(unread).toEqual([]);
});

test('a waiting text is cancelled, unless it has gone meanwhile', async () => {
  const bea = await aTextableClient(backend);
  // More than a day ahead, so the text is still waiting at whatever hour the test runs.
  const send_after = new Date(Date.now() + 26 * 3_600_000).toISOString();
  await bea.send({ send_after });
  render(<ClientMessageHistory clientId={bea.client.id} />);
  await screen.findByText(/^Scheduled for/);

  // Writes to the table directly, so the screen goes on offering to cancel a text that has already
  // changed.
  const setStatus = (status: string) =>
    backend.regions.AU.db.query('update sms_messages set status = $1 where client_id = $2', [
      status,
      bea.client.id,
    ]);
  await setStatus('sent');
  press('Cancel this text');
  await screen.findByText('Too late to cancel: it is already on its way.');
  // Nobody pressed Refresh: the refused cancellation itself makes the list show the new status.
  await screen.findByText('Sent');

  await setStatus('scheduled');
  press('Refresh');
  await findAndPress('Cancel this text');
  await screen.findByText('Cancelled');
  expect(screen.queryByText(/^Too late/)).toBeNull();
});

test('without a connection a waiting text isn’t called sent, and the list stays', async () => {
  const bea = await aTextableClient(backend);
  await bea.send({ send_after: new Date(Date.now() + 26 * 3_600_000).toISOString() });
  render(<ClientMessageHistory clientId={bea.client.id} />);
  await screen.findByText(/^Scheduled for/);

  // Cuts both the cancellation and the reading of the list. The app then can't know what became of
  // the text, and must not claim that it has gone.
  const outage = backend.faults.next({ path: /sms-send|rest/ }, 'cut', { times: Infinity });
  press('Cancel this text');
  await screen.findByText('Could not finish: no connection, try again');
  // The button is hidden while the list loads, so finding it means that the failed read is over.
  // Only then does the next line prove that the old entries were kept.
  await screen.findByText('Refresh');
  screen.getByText(/^Scheduled for/);

  outage.release();
  press('Cancel this text');
  await screen.findByText('Cancelled');
  expect(screen.queryByText(/^Could not finish/)).toBeNull();
});

test('what can’t be read is left out, and a long body is folded', async () => {
  const bea = await aTextableClient(backend);
  await backend.insert('email_queue', [
    {
      merchant_id: people.owner.id,
      client_id: bea.client.id,
      kind: 'booking',
      subject: 'Your visit',
      body: 'Hi\nBea\nSee\nyou\nsoon',
    },
  ]);
  // Fails two sources, once each. The e-mail must still be listed, together with the note that the
  // list may be incomplete.
  backend.faults.next({ path: /rpc\/client_email_history|client_messages/ }, { status: 500 }, { times: 2 });
  render(<ClientMessageHistory clientId={bea.client.id} />);
  await findAndPress('Show all');
  press('Show less');
  screen.getByText('Your visit');
  screen.getByText('Some notices sent from another device may not appear here yet.');
});

test('a letter is listed once, also if the other e-mails have to be read from their table', async () => {
  const { client } = await aTextableClient(backend);
  const letter = { merchant_id: people.owner.id, client_id: client.id, kind: 'letter', subject: '' } as const;
  await backend.insert('email_queue', [{ ...letter, body: 'Closed on Monday', status: 'delivered' }]);
  // With this call failing, the e-mails are read from `email_queue`, where the letter stands too.
  backend.faults.next({ path: /rpc\/client_email_history/ }, { status: 500 });
  render(<ClientMessageHistory clientId={client.id} />);
  // `findByText` fails if several elements match, so this also proves that the letter isn't
  // doubled.
  await screen.findByText('Delivered');
});
