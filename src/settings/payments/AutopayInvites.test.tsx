import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { anOwedInvoice } from '../../../tests/support/cards';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import { aClient } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { findAndPress } from '../../../tests/support/taps';
import { t, tPlural } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { AutopayInvites } from './AutopayInvites';

const backend = freshBackend();
const phone = ownerSettings(backend);
afterEach(cleanup);

const emails = () =>
  backend.regions.AU.outbox
    .list()
    .map(({ to }) => to)
    .toSorted();

test('all clients with an address are invited but those on AutoPay, and the owner learns who got no link', async () => {
  const { db } = backend.regions.AU;
  const invited = Array.from({ length: 7 }, (_, at) =>
    aClient({ name: `Client ${at}`, email: `client${at}@clients.example` }),
  );
  const gone = aClient({ email: 'gone@clients.example', archived: true });
  await backend.insert('clients', [...invited, gone, aClient({ email: null })]);
  const [onAutopay, paused] = [
    await anOwedInvoice(backend),
    await anOwedInvoice(backend, {}, { is_paused: true }),
  ];
  for (const [at, { clientId }] of [onAutopay, paused].entries())
    await db.query('update clients set name = $1, email = $2 where id = $3', [
      `Card ${at}`,
      `card${at}@clients.example`,
      clientId,
    ]);

  phone.edit({ default_autopay_limit: '350' });
  render(<AutopayInvites profile={settingsStore().get().profile} userId={people.owner.id} />);
  backend.faults.next(
    { path: '/functions/v1/stripe-create-setup-link' },
    { status: 500 },
    { nth: 3, times: 6 },
  );
  await findAndPress(t('settings.sendAutopayEmails'));
  await vi.waitFor(() => expect(phone.toasts).toHaveLength(2), 20_000);
  expect(phone.ask.mock.calls[0]![0].message).toBe(tPlural('settings.autopaySendInvitesBody', 8));
  expect(phone.toasts[1]).toBe(
    '2 invites sent. 6 invites failed (Client 1, Client 2, Client 3, Client 4, Client 5…) — tap Send All again to retry.',
  );
  expect(emails()).toEqual(['card1@clients.example', 'client0@clients.example']);
  const { rows } = await db.query('select distinct max_amount_cents from setup_links');
  expect(rows).toEqual([{ max_amount_cents: 35_000 }]);

  // An address that never works must not keep the others from being invited again.
  vi.setSystemTime(Date.now() + 86_400_000);
  onTestFinished(() => void vi.useRealTimers());
  phone.ask.mockResolvedValue(false);
  await findAndPress(t('settings.sendAutopayEmails'));
  await vi.waitFor(() => expect(phone.ask).toHaveBeenCalledTimes(2));
  expect(phone.ask.mock.lastCall![0].message).toBe(tPlural('settings.autopaySendInvitesBody', 8));
});

test('"Send All again" invites only those who got no e-mail, though their links were made a moment ago', async () => {
  await backend.regions.AU.db.query('update clients set archived = true');
  const before = emails().length;
  const clients = ['ada', 'bob', 'cy'].map((name) => aClient({ name, email: `${name}@clients.example` }));
  await backend.insert('clients', clients);
  render(<AutopayInvites profile={settingsStore().get().profile} userId={people.owner.id} />);
  backend.faults.next({ path: '/functions/v1/send-autopay-setup-email' }, { status: 500 }, { nth: 2 });
  await findAndPress(t('settings.sendAutopayEmails'));
  await vi.waitFor(() => expect(phone.toasts[1]).toMatch(/^2 invites sent. 1 invite failed \(bob\)/), 20_000);

  await findAndPress(t('settings.sendAutopayEmails'));
  await vi.waitFor(() => expect(emails()).toHaveLength(before + 3), 20_000);
  for (const { email } of clients) expect(emails()).toContain(email);
  expect(phone.ask.mock.calls[1]![0].message).toBe(tPlural('settings.autopaySendInvitesBody', 1));
  expect(phone.toasts).toHaveLength(3);
});
