/*
 * Runs the channel hints and the saving of a client's channel against a test backend, with stored
 * rows for the ordinary case and injected stalls for the bad ones. The last test covers how long
 * the mailbox's answer is kept. That answer outlives a single test, so it is forgotten before each
 * one.
 */
import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend';
import { freshPhone } from '../../tests/support/freshPhone';
import { aClient, aJob, anInvoice } from '../../tests/support/records';
import { loadChannelHints, saveClientInvoiceDelivery } from './channelData';
import { pause } from '@/core/net';
import { updateClientOffline } from '@/core/offline/writers';
import { forgetOwnerMailboxStatus, ownerMailboxSendsEmail } from '@/messaging/ownerMailbox';

const backend = freshBackend();
const phone = freshPhone(backend);
beforeEach(forgetOwnerMailboxStatus);

async function newClient(): Promise<string> {
  const client = aClient();
  await backend.insert('clients', [client]);
  return client.id;
}

test('the hints name the last channel, and what became of the last e-mail', async () => {
  const client_id = await newClient();
  const sent = (sent_via: string | null, last_sent_at: string | null) =>
    anInvoice({
      client_id,
      sent_via,
      last_sent_at,
      email_status: 'delivered',
      client_email_snapshot: 'a@b.example',
    });
  // The e-mail that should win: `email+sms` counts as e-mail too, and it is a day newer than the
  // plain one. The undated row must not pass for the newest. The row of 4 March has no channel, so
  // `lastSentVia` comes from the SMS of 3 March.
  const mailed = sent('email+sms', '2025-03-02T00:00:00Z');
  await backend.insert('invoices', [
    sent('email', null),
    sent('email', '2025-03-01T00:00:00Z'),
    mailed,
    sent('sms', '2025-03-03T00:00:00Z'),
    sent(null, '2025-03-04T00:00:00Z'),
  ]);
  // The invoice itself says `delivered`, so the `bounced` expected below can only come from this
  // job.
  await backend.insert('jobs', [aJob({ client_id, invoice_id: mailed.id, email_status: 'bounced' })]);
  expect(await saveClientInvoiceDelivery(client_id, 'share')).toBeNull();

  // The row at hand lacks `invoice_delivery`, so `share` has to be read from the backend.
  expect(await loadChannelHints(client_id, { id: client_id })).toEqual({
    saved: 'share',
    lastSentVia: 'sms',
    lastInvoiceEmail: {
      status: 'bounced',
      sentAt: expect.stringMatching(/^2025-03-02/),
      sentTo: 'a@b.example',
    },
    emailChange: null,
    sendsViaOwnerMailbox: false,
  });
  // A null at hand is an answer in itself, so it is returned although `share` is stored.
  expect((await loadChannelHints(client_id, { invoice_delivery: null })).saved).toBeNull();
});

test('a backend that stalls gives no hints rather than holding the wizard up', async () => {
  const id = await newClient();
  backend.faults.next({ path: /^\/(rest|functions)/ }, 'stall', { times: Infinity });
  // `toEqual` ignores undefined properties, so the unread `saved` passes without being listed.
  expect(await loadChannelHints(id)).toEqual({
    lastSentVia: null,
    lastInvoiceEmail: null,
    emailChange: null,
    sendsViaOwnerMailbox: false,
  });
});

test('a channel that the backend didn’t save is no success', async () => {
  const id = await newClient();
  await phone.signIn('stranger');
  expect(await saveClientInvoiceDelivery(id, 'sms')).toEqual(expect.any(String));
});

test('saving the channel gives up within seconds, also behind an older change that can’t be sent', async () => {
  const id = await newClient();
  await updateClientOffline(id, { notes: 'Gate 5' });
  backend.faults.next({ path: /^\/rest/ }, 'stall', { times: Infinity });
  const saving = saveClientInvoiceDelivery(id, 'sms');
  // The write has a limit of 4 seconds, so its failure text should win the race against a pause of
  // 7.
  expect(await Promise.race([saving, pause(7000)])).toEqual(expect.any(String));
});

test('the mailbox’s answer is kept for ten minutes, for the member who asked', async () => {
  const body = { success: true, available: true, connected: true, status: 'active' };
  async function askWhileConnected(now: number) {
    backend.faults.next({ path: /microsoft-sender/ }, { status: 200, body });
    expect(await ownerMailboxSendsEmail(now)).toBe(true);
  }
  // Asked at 0, the answer still holds at 599,999 ms. At 600,000 the mailbox is asked again, and
  // no connected reply is prepared for that call.
  await askWhileConnected(0);
  expect(await ownerMailboxSendsEmail(599_999)).toBe(true);
  expect(await ownerMailboxSendsEmail(600_000)).toBe(false);

  forgetOwnerMailboxStatus();
  await askWhileConnected(600_001);
  await phone.signIn('office');
  // Only 1 ms has passed since the last answer, so false here is due to the change of member and
  // not to age.
  expect(await ownerMailboxSendsEmail(600_002)).toBe(false);
});
