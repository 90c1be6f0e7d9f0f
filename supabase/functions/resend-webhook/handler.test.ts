/*
 * Sends real invoice mails through the local mail service and checks how the reports that reach
 * the webhook change the invoice and its visit. The recipient's address decides which report the
 * service sends by itself; further ones are sent by hand with reportMail.
 */
import { expect, test } from 'vitest';
import { reportMail } from '../../../local/outside/mail.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableInvoice } from '../../../tests/support/mail.ts';

const backend = freshBackend();

async function mailedTo(email: string, cc_email: string | null = null) {
  const bill = await aMailableInvoice(backend, {}, { email, cc_email });
  await callFunction(backend, 'owner', 'send-invoice-email', { invoiceId: bill.invoice.id });
  // Waits until the service's own report has replaced the first status, so that a report sent by a
  // test surely comes after it.
  await expect.poll(async () => (await bill.now()).email_status, { timeout: 20_000 }).not.toBe('sent');
  return { ...bill, mail: bill.mails()[0]! };
}

test.each([
  ['ada@clients.example', 'delivered', 'delivered'],
  ['bounced@clients.example', 'bounced', 'bounced'],
  ['complained+ada@clients.example', 'complained', 'delivered'],
])('a mail to %s ends as %s, also when "delivered" comes late', async (address, email_status, noted) => {
  const { now, mail, job } = await mailedTo(address);
  // The late report is accepted, or the service would repeat it, but it doesn't replace a bounce
  // or a complaint.
  expect((await reportMail(backend.regions.AU, mail, 'delivered')).ok).toBe(true);
  const found = await now();
  expect(found).toMatchObject({ email_status, job: { email_status }, noted: [noted] });
  // Otherwise a change that waits on a phone would be dropped as a conflict.
  expect(Date.parse(found.job.updated_at)).toBe(Date.parse(job.updated_at));
});

test('a mail that is held back, as one before it bounced, has bounced for its visit', async () => {
  const { now } = await mailedTo('suppressed@clients.example');
  // The invoice keeps the exact status, while the visit shows the hold as a bounce.
  expect(await now()).toMatchObject({ email_status: 'suppressed', job: { email_status: 'bounced' } });
});

test("a copy that bounces is not the client's bounce", async () => {
  const { now, mail } = await mailedTo('ada@clients.example', 'son@clients.example');
  // The report names the copy's address as its recipient, which is how it can be told from a
  // bounce of the client's own mail.
  await reportMail(backend.regions.AU, mail, 'bounced', 'son@clients.example');
  expect((await now()).email_status).toBe('delivered');
});

test("an event counts only with the region's own signature, and one for another region's mail is let pass", async () => {
  const { AU, US } = backend.regions;
  const { now, mail } = await mailedTo('ada@clients.example');
  // Only the URL is replaced, so the report is signed for the US but arrives at AU.
  const forged = await reportMail({ ...US, url: AU.url }, mail, 'bounced');
  expect(await forged.json()).toMatchObject({ code: 'invalid_signature' });
  // Here signature and project match, but the mail isn't the US's. Success keeps the service from
  // repeating the report, and the invoice in AU stays delivered.
  expect((await reportMail(US, mail, 'bounced')).ok).toBe(true);
  expect((await now()).email_status).toBe('delivered');
});
