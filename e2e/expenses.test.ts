import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { startSession } from '../local/auth/sessions.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, enter, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import { savedBy } from './support/taxScreen.ts';

const demo = freshDemo();

const RECEIPTS = ['Blade set 88.00', 'Blade set 88.00, as attached'];

/** Fuel and a phone plan of today, and an e-mail whose text and attachment are the same purchase. */
async function withExpenses() {
  const sam = await usualBusiness(demo);
  const { Sam } = sam.ids;
  await sam.query("update profiles set is_gst_registered = true, routing_key = 'k7m2' where id = $1");
  const { url, keys } = demo.backend.regions.AU;
  const { access_token } = await startSession(demo.backend.regions.AU, Sam);
  const paths = RECEIPTS.map(() => `${Sam}/mail/${randomUUID()}.txt`);
  for (const [i, path] of paths.entries()) {
    const stored = await fetch(`${url}/storage/v1/object/expense-receipts/${path}`, {
      method: 'POST',
      headers: {
        apikey: keys.anonKey,
        Authorization: `Bearer ${access_token}`,
        'Content-Type': 'text/plain',
      },
      body: RECEIPTS[i],
    });
    expect(stored.ok).toBe(true);
  }
  const today = { user_id: Sam, date_incurred: sam.days.date(0), gst_included: true, gst_code: 'gst' };
  await sam.add('expenses', [
    { ...today, description: 'Mower fuel', amount: 66, gst_amount: 6, category: 'fuel_equipment' },
    { ...today, description: 'Phone plan', amount: 55, gst_amount: 5, category: 'phone' },
    ...paths.map((receipt_url) => ({
      ...today,
      description: 'Blade set',
      amount: 88,
      gst_amount: 8,
      needs_review: true,
      email_id: 'mail-1',
      receipt_url,
    })),
  ]);
  return sam;
}

const cards = (phone: Phone, text: string) => phone.getByTestId('expense-row').filter({ hasText: text });

test('mailed receipts count once they are accepted, and a deleted duplicate takes only its own file', async () => {
  const sam = await withExpenses();
  const phone = await sam.phoneOf('Sam');
  await fromMenu(phone, 'Expenses');
  await sees(phone, '$110.00');
  await sees(phone, '$11.00');
  expect(await cards(phone, 'Not counted').count()).toBe(2);

  const accept = async () => {
    await button(cards(phone, 'Not counted').first(), 'Check this · Accept').tap();
    await button(sheet(phone), 'Accept').tap();
  };
  await accept();
  await sees(phone, '$190.00');
  await sees(phone, '$19.00');
  await accept();
  await sees(phone, /^Another part of this email is already counted/);

  const duplicate = cards(phone, 'Not counted');
  await drag(phone, duplicate.getByText('$88.00'), -120);
  await button(phone, 'Delete').tap();
  await button(sheet(phone), 'Delete').tap();
  await duplicate.waitFor({ state: 'detached' });
  await button(cards(phone, 'Blade set'), 'View receipt').tap();
  await sees(sheet(phone), /^Blade set 88.00/);
  await button(sheet(phone), 'Close').tap();
  await expect
    .poll(() =>
      sam.query(
        "select name from storage.objects where bucket_id = 'expense-receipts' and name like $1 || '%'",
      ),
    )
    .toHaveLength(1);

  const lines = (await savedBy(phone, button(phone, 'Export CSV'))).trim().split('\n');
  expect(lines).toHaveLength(5);
});

test('a category chosen without a signal reaches the office once there is one', async () => {
  const sam = await withExpenses();
  const phone = await sam.phoneOf('Sam');
  await fromMenu(phone, 'Expenses');
  await cards(phone, 'Phone plan').waitFor();
  await phone.setOnline(false);
  await button(cards(phone, 'Phone plan'), /Change category$/).tap();
  await button(sheet(phone), /^Software & subscriptions/).tap();
  await sees(phone, "Saved on this phone. It will sync when you're online.");
  await phone.setOnline(true);
  await expect
    .poll(() => sam.query("select category from expenses where user_id = $1 and description = 'Phone plan'"))
    .toEqual([{ category: 'software' }]);

  const office = await sam.phoneOf('Ana');
  await fromMenu(office, 'Expenses');
  await button(cards(office, 'Phone plan'), 'Software & subscriptions, Change category').waitFor();
});

test('only the owner says who else may mail receipts, and the crew has no expenses', async () => {
  const sam = await withExpenses();
  const addSender = async (phone: Phone, address: string) => {
    await sees(phone, 'expenses+auk7m2@receipts.tavrel.example');
    await enter(phone.getByLabel('Add another sender email...'), address);
    await button(phone, 'Add').tap();
  };
  const phone = await sam.phoneOf('Sam');
  await fromMenu(phone, 'Expenses');
  await addSender(phone, ' Shop@Green.example ');
  await button(phone, 'Remove shop@green.example').waitFor();
  await button(phone, /^expenses\+/).tap();
  await button(phone, 'Allow').tap(); // whoever mails them, the owner decides whether an AI reads them

  const office = await sam.phoneOf('Ana');
  await fromMenu(office, 'Expenses');
  await addSender(office, 'ana@green.example');
  await sees(office, 'Only the account owner can change approved sender addresses.');
  expect(await sam.query('select expense_sender_emails as senders from profiles where id = $1')).toEqual([
    { senders: ['shop@green.example'] },
  ]);

  const crew = await sam.phoneOf('Tom');
  await button(crew, /^Menu/).tap();
  await button(sheet(crew), /^My hours/).waitFor();
  expect(await button(sheet(crew), 'Expenses').count()).toBe(0);
  expect(await button(sheet(crew), /^Timesheets/).count()).toBe(0);
});
