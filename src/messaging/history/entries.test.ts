/*
 * Checks how `historyEntries` merges the records of several sources into one list, newest first,
 * without showing the same message twice. Each case starts from empty sources, adds a few rows and
 * compares the kind, channel and status of each entry. The rows are linked as in the real tables,
 * by invoice, job or provider id, while the phone's e-mail marks can be matched only by time. The
 * last test checks the limit on the list's length.
 */
import { expect, test } from 'vitest';
import { setCachedCountry, setCachedTzid } from '@/core/identity';
import { historyEntries } from './entries';
import type { MessageSources } from './historyData';

/**
 * In Brisbane, ten hours ahead of UTC, this is 11:00 am on Monday 2 March. The expected texts
 * follow from it: 23:00 UTC on 3 March reads "Wed 4 Mar, 9:00 am".
 */
const NOW = Date.parse('2026-03-02T01:00:00Z');
const ago = (seconds: number) => new Date(NOW - seconds * 1000).toISOString();

/**
 * With all sources empty, a surplus entry can only come from the rows that a case adds.
 */
const NONE: MessageSources = {
  texts: [],
  emails: [],
  log: [],
  invoices: [],
  confirmations: [],
  quotes: [],
  textHandoffs: [],
  queuedEmails: [],
};

/**
 * The type of one row of a source. The builders below must return complete rows, so a column added
 * to a source has to be added here as well.
 */
type One<Source extends keyof MessageSources> = MessageSources[Source][number];

/**
 * By default a delivered booking text, made 60 seconds before `NOW`. Cases name only the fields
 * that matter to them.
 */
const aText = (fields: Partial<One<'texts'>> = {}): One<'texts'> => ({
  id: 'text',
  created_at: ago(60),
  sent_at: null,
  direction: 'out',
  kind: 'reminder',
  template: 'booking_confirmation',
  body: '',
  status: 'delivered',
  twilio_sid: null,
  invoice_id: null,
  read_at: null,
  surfaced_at: null,
  error_code: null,
  scheduled_for: null,
  send_after: null,
  ...fields,
});

const anEmail = (fields: Partial<One<'emails'>> = {}): One<'emails'> => ({
  id: 'email',
  merchant_id: 'business',
  client_id: 'client',
  other_client_ids: null,
  job_id: null,
  invoice_id: null,
  contract_id: null,
  kind: 'booking',
  subject: '',
  body: '',
  status: 'delivered',
  provider_message_id: null,
  recipient: null,
  fingerprint: null,
  details: null,
  scheduled_for: null,
  send_after: null,
  tried_at: null,
  sent_at: null,
  created_at: ago(60),
  ...fields,
});

const aNotice = (fields: Partial<One<'log'>> = {}): One<'log'> => ({
  id: 'notice',
  created_at: ago(60),
  sent_at: null,
  kind: 'notice',
  channel: 'email',
  delivery_status: 'sent',
  job_id: null,
  invoice_id: null,
  provider_message_id: null,
  ...fields,
});

/**
 * Shares the id `bill` with the `invoice_id` of texts and e-mails in the cases, which is how they
 * are recognised as the same sending. At 30 seconds it is newer than their 60, so it is listed
 * first when both stand.
 */
const sent = (sent_via: string | null) => ({ id: 'bill', last_sent_at: ago(30), sent_via });
/**
 * Linked to an e-mail through `job_id: 'visit'`. Where that e-mail exists, its status is shown
 * instead of this one, so "Bounced" wins over "queued". Without one, a null status reads as
 * "Queued".
 */
const confirmed = (email_status: string | null) => ({
  id: 'visit',
  confirmation_sent_at: ago(30),
  email_status,
});
/**
 * What the phone noted when it handed something over. A mark 90 seconds from the server's record
 * (190 against 100) is taken for the same e-mail, one 150 seconds away is listed by itself as
 * "Queued". Each record absorbs one mark, so the second of two stays. Either time of a record may
 * match: the e-mail that waited was sent at 100 but created at 700, one second from its mark at
 * 701.
 */
const mark = (seconds: number) => ({ at: ago(seconds) });

/**
 * Each case has a name, its rows and the expected entries in order. An invoice noted as texted
 * merges with a delivered server text, but not with a failed one, because then the phone sent it
 * separately. A receipt never stands for its invoice. An id that is also in `quotes` turns
 * "Invoice sent" into "Quote sent". A waiting text shows its time if `scheduled_for` is set, waits
 * for allowed hours if only `send_after` is, and for credits if neither is.
 */
const CASES: [string, Partial<MessageSources>, string[]][] = [
  [
    'a text that the log names too stands once',
    {
      texts: [aText({ twilio_sid: 'SM1' })],
      log: [aNotice({ channel: 'sms', provider_message_id: 'SM1' })],
    },
    ['Booking notice · Text · Delivered'],
  ],
  [
    'an e-mailed invoice stands once',
    { emails: [anEmail({ kind: 'invoice', invoice_id: 'bill' })], invoices: [sent('email')] },
    ['Invoice sent · Email · Delivered'],
  ],
  [
    'an invoice that the phone texted',
    { invoices: [sent('sms')] },
    ['Invoice sent · Text · Text app opened; delivery unconfirmed'],
  ],
  [
    'an invoice that was shared, and the receipt for it',
    { emails: [anEmail({ kind: 'receipt', invoice_id: 'bill' })], invoices: [sent('share')] },
    [
      'Invoice sent · Unknown channel · Link shared; delivery unconfirmed',
      'Email notice · Email · Delivered',
    ],
  ],
  [
    'an invoice that the server texted stands once',
    { texts: [aText({ kind: 'invoice', invoice_id: 'bill' })], invoices: [sent('sms')] },
    ['Invoice sent · Text · Delivered'],
  ],
  [
    'an invoice that the phone texted after the server had refused',
    {
      texts: [aText({ kind: 'invoice', invoice_id: 'bill', status: 'failed', error_code: 'provider_error' })],
      invoices: [sent('sms')],
    },
    ['Invoice sent · Text · Text app opened; delivery unconfirmed', 'Invoice sent · Text · Failed'],
  ],
  [
    'a quote, whichever record tells of it',
    {
      quotes: [{ id: 'bill' }, { id: 'other' }],
      emails: [anEmail({ kind: 'invoice', invoice_id: 'other' })],
      invoices: [sent('sms')],
    },
    ['Quote sent · Text · Text app opened; delivery unconfirmed', 'Quote sent · Email · Delivered'],
  ],
  [
    'a confirmation without another record',
    { confirmations: [confirmed(null)] },
    ['Booking notice · Email · Queued'],
  ],
  [
    'a confirmation that has its e-mail',
    { confirmations: [confirmed('queued')], emails: [anEmail({ job_id: 'visit', status: 'bounced' })] },
    ['Booking notice · Email · Bounced'],
  ],
  [
    'texts that wait: for their time, for texting hours, and for credits',
    {
      texts: [
        aText({
          status: 'scheduled',
          scheduled_for: '2026-03-03T23:00:00Z',
          send_after: '2026-03-03T23:00:00Z',
        }),
        aText({ status: 'scheduled', send_after: '2026-03-02T23:00:00Z' }),
        aText({ status: 'scheduled' }),
      ],
    },
    [
      'Booking notice · Text · Scheduled for Wed 4 Mar, 9:00 am',
      'Booking notice · Text · Waiting for allowed hours',
      'Booking notice · Text · Not sent: waiting for more texts',
    ],
  ],
  [
    'an e-mail that waits for its time, and one that is due',
    {
      emails: [
        anEmail({ status: 'pending', send_after: '2026-03-02T23:00:00Z' }),
        anEmail({ status: 'pending', send_after: ago(10) }),
      ],
    },
    ['Booking notice · Email · Scheduled for Tue 3 Mar, 9:00 am', 'Booking notice · Email · Queued'],
  ],
  [
    'texts that never went',
    {
      texts: [
        aText({ status: 'failed', error_code: 'cancelled' }),
        aText({ status: 'failed', error_code: 'expired' }),
      ],
    },
    ['Booking notice · Text · Cancelled', 'Booking notice · Text · Not sent: held too long'],
  ],
  [
    'of what came in, the replies',
    {
      texts: [
        aText({ direction: 'in', kind: 'keyword', status: 'received' }),
        aText({ direction: 'in', kind: 'reply', status: 'received' }),
      ],
    },
    ['Client replied · Text · Received'],
  ],
  [
    "the phone's mark of an e-mail, 90 seconds from the server's record",
    { log: [aNotice({ sent_at: ago(100) })], queuedEmails: [mark(190)] },
    ['Email notice · Email · Sent'],
  ],
  [
    "the phone's mark of a change of day",
    { log: [aNotice({ kind: 'booking', created_at: ago(100) })], queuedEmails: [mark(100)] },
    ['Booking notice · Email · Sent'],
  ],
  [
    "the phone's mark 150 seconds from it",
    { log: [aNotice({ created_at: ago(100) })], queuedEmails: [mark(250)] },
    ['Email notice · Email · Sent', 'Email notice · Email · Queued'],
  ],
  [
    'two marks for one record',
    { log: [aNotice({ created_at: ago(100) })], queuedEmails: [mark(110), mark(109)] },
    ['Email notice · Email · Sent', 'Email notice · Email · Queued'],
  ],
  [
    'an e-mail that waited ten minutes for its turn',
    { log: [aNotice({ created_at: ago(700), sent_at: ago(100) })], queuedEmails: [mark(701)] },
    ['Email notice · Email · Sent'],
  ],
];

test.each(CASES)('%s', (_case, sources, listed) => {
  setCachedCountry('AU');
  setCachedTzid('Australia/Brisbane');
  // `NOW` is passed in, so whether a waiting e-mail is still ahead or already due doesn't depend
  // on the day of the run.
  const entries = historyEntries({ ...NONE, ...sources }, NOW);
  expect(entries.map(({ kind, channel, status }) => `${kind} · ${channel} · ${status}`)).toEqual(listed);
});

// There are 102 rows for 100 places. The hand-off at 10:59 +10:00 is 00:59 UTC, 60 seconds before
// `NOW`, and so comes before the texts, which start at 100 seconds. After it there is room for
// texts 0 to 98, which drops text 99 and the mark at 500 seconds.
test('the newest 100 are listed, whatever their source and however their time is written', () => {
  const texts = Array.from({ length: 100 }, (_, i) => aText({ id: `${i}`, created_at: ago(100 + i) }));
  const textHandoffs = [mark(500), { at: '2026-03-02T10:59:00+10:00', body: 'Newest' }];
  const entries = historyEntries({ ...NONE, texts, textHandoffs }, NOW);
  expect(entries).toHaveLength(100);
  // The ends of the list show both that the limit is applied after sorting across sources, and
  // that a text's id gets the prefix `sms:`.
  expect([entries[0]?.body, entries.at(-1)?.id]).toEqual(['Newest', 'sms:98']);
});
