import { beforeEach, expect, test } from 'vitest';
import type { NewRow, Row } from '../../../../local/rows.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { saveCard } from '../../../../tests/support/billing.ts';
import { follow, setBusiness, withCardAccount } from '../../../../tests/support/cards.ts';
import { callFunction } from '../../../../tests/support/functions.ts';
import { aMailableInvoice, sendQueuedMails } from '../../../../tests/support/mail.ts';
import { aJob } from '../../../../tests/support/records.ts';
import { zoneAt } from '../../../../tests/support/sms.ts';

const backend = freshBackend();
withCardAccount(backend);
beforeEach(() => setBusiness(backend, { tzid: zoneAt(12) }));

const CLOSED = /\/autopay\?outcome=link_closed&portal=1$/;

/** Mails an invoice and a visit's notice. Returns the AutoPay link of the notice, then of the invoice. */
async function offersTo(
  { client, invoice }: Awaited<ReturnType<typeof aMailableInvoice>>,
  fields: Partial<Row<'jobs'>> = {},
) {
  const visit = aJob({ client_id: client.id, scheduled_date: '2030-03-04', ...fields });
  await backend.insert('jobs', [visit]);
  await callFunction(backend, 'owner', 'send-invoice-email', { invoiceId: invoice.id });
  const notice = { jobIds: [visit.id] };
  const { preview } = await callFunction(backend, 'owner', 'batch-notify', { ...notice, preview: true });
  await callFunction(backend, 'owner', 'batch-notify', notice);
  await sendQueuedMails(backend);
  const mails = backend.regions.AU.outbox.list().filter(({ to }) => to === client.email);
  expect(mails[0]!.body).toBe(preview.text);
  return mails.slice(0, 2).map(({ body }) => /Set up AutoPay once.*: (\S+)$/.exec(body)?.[1]);
}

test('mails about visits and invoices offer AutoPay by one link, for as long as they are of use', async () => {
  const owed = await aMailableInvoice(backend);
  const [link, other] = await offersTo(owed);
  expect(link).toContain('/card-link/setup?t=');
  expect(other).toBe(link);
  expect(owed.mails()[0]!.html).toContain(`<a href="${link}">Set up AutoPay</a> once, and`);

  const { db } = backend.regions.AU;
  await db.query(`update setup_links set created_at = now() - interval '60 days'`);
  await db.query('update clients set archived = true');
  expect(await follow(link!)).toMatch(CLOSED);
  await db.query('update clients set archived = false');
  await backend.regions.AU.cards.finishPage(await follow(link!));
  expect((await offersTo(owed))[0]).toBeUndefined();
  expect(await follow(link!)).toMatch(CLOSED);
});

interface Case {
  authority?: Partial<NewRow<'payment_authorities'>>;
  business?: Partial<Row<'profiles'>>;
  type?: 'quote';
  isLookedAt?: boolean;
  client?: Partial<Row<'clients'>>;
}

test.each<[string, Case, [isInNotice: boolean, isInInvoice: boolean]]>([
  ['whose card has expired', { authority: { mandate_status: 'revoked' } }, [true, true]],
  ['whose card was swapped', { authority: { is_paused: true, paused_by: 'card_swap' } }, [true, true]],
  ['whom the owner has paused', { authority: { is_paused: true } }, [false, false]],
  [
    'who has stopped AutoPay',
    { authority: { mandate_status: 'revoked', is_paused: true, paused_by: 'client' } },
    [false, false],
  ],
  ["who can't pay online", { business: { online_payments_disabled: true } }, [false, false]],
  ['who gets a quote', { type: 'quote' }, [true, false]],
  ['whose garden is looked at for a quote', { type: 'quote', isLookedAt: true }, [false, false]],
  ['who has left', { client: { archived: true } }, [false, false]],
])('a client %s: %j', async (_case, { authority, business, type, isLookedAt, client }, offered) => {
  const owed = await aMailableInvoice(backend, type && { type }, client);
  if (authority) await saveCard(backend, owed.client, authority);
  if (business) await setBusiness(backend, business);
  const look = isLookedAt && { quote_visit_id: owed.invoice.id, price: 0 };
  expect((await offersTo(owed, look || {})).map((link) => !!link)).toEqual(offered);
});
