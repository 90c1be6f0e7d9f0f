import { expect, test } from 'vitest';
import { emailSenderRow, emailSenderView } from './emailSender';
import { HIDDEN_STATUS, type MailboxSenderStatus } from './mailboxSender';

const free = { ...HIDDEN_STATUS, available: true };
const active: MailboxSenderStatus = { ...free, connected: true, email: 'o@mail.example', status: 'active' };
const stopped: MailboxSenderStatus = { ...active, status: 'needs_reconnect' };
const gone = { ...active, available: false };

test.each([
  ['none offered', HIDDEN_STATUS, HIDDEN_STATUS, 'hidden'],
  ['both offered', free, free, 'tavrel'],
  ['both connected', active, active, 'gmail'],
  ['a stopped Gmail comes first too', stopped, active, 'reconnect'],
  ['Microsoft', free, active, 'microsoft'],
  ['a stopped Microsoft', HIDDEN_STATUS, stopped, 'microsoft_reconnect'],
  ['a connected Gmail that is no longer offered', gone, free, 'tavrel'],
])('%s', (_case, gmail, microsoft, view) => {
  expect(emailSenderView(gmail, true, microsoft)).toBe(view);
  expect(emailSenderView(gmail, false, microsoft)).toBe('hidden');
});

test.each([
  ['tavrel', free, free, 'Send emails from your own mailbox', ['connect gmail', 'connect microsoft']],
  ['tavrel', gone, free, 'Send emails from your Microsoft mailbox', ['connect microsoft']],
  ['tavrel', free, HIDDEN_STATUS, 'Send client emails from your Gmail', ['connect gmail']],
  ['gmail', active, free, 'Client emails send from o@mail.example', ['disconnect gmail']],
  ['microsoft', free, { ...active, email: null }, 'Emails send from ', ['disconnect microsoft']],
  [
    'microsoft_reconnect',
    free,
    stopped,
    'Emails send from o@mail.example',
    ['connect microsoft', 'disconnect microsoft'],
  ],
] as const)(
  'in the view "%s" the row offers the fitting actions',
  (view, gmail, microsoft, title, actions) => {
    const row = emailSenderRow(view, { gmail, microsoft });
    expect(row.title).toBe(title);
    expect(row.actions.map(({ does, kind }) => `${does} ${kind}`)).toEqual(actions);
  },
);
