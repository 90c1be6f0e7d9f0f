import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { comingVisitsBusiness } from './support/comingVisitsBusiness.ts';
import { cardFeesBusiness } from './support/cardFeesBusiness.ts';
import type { Phone } from './support/phone.ts';
import { openSetting } from './support/settings.ts';

const demo = freshDemo();

const online = (phone: Phone) => phone.getByRole('switch', { name: 'Accept online payments' });

test('an Australian owner turns online payments off once invoices name her bank account', async () => {
  const jo = await comingVisitsBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await openSetting(phone, 'Getting paid');
  await sees(phone, "Card surcharges aren't allowed in Australia. You cover the card fee.");
  await online(phone).tap();
  await sees(phone, /^Add your bank details below/);
  await enter(phone.getByRole('textbox', { name: 'BSB' }), '062-000');
  await enter(phone.getByRole('textbox', { name: 'Account #' }), '12345678');
  await phone.getByRole('switch', { name: 'Show on invoices' }).tap();
  await button(phone, 'Back').tap();

  // At once: the switch waits until what was typed is saved.
  await button(phone, /^Getting paid/).tap();
  await online(phone).tap();
  await button(sheet(phone), 'Turn off').tap();
  await sees(phone, 'Online payments are off. Invoices show your bank details only.');
  expect(await jo.profileOf('Jo')).toMatchObject({
    online_payments_disabled: true,
    bank_bsb: '062-000',
    bank_account: '12345678',
    show_bank_on_invoices: true,
  });
  await online(phone).tap();
  await sees(phone, 'Online payments are back on.');
  expect(await jo.profileOf('Jo')).toMatchObject({ online_payments_disabled: false });
});

test('an American owner takes over the card fee, also of visits that are booked', async () => {
  const lee = await cardFeesBusiness(demo);
  const fees = () =>
    lee.find(
      `select default_pass_fees, pass_fees, pass_fees_to_client from profiles
       join clients on clients.user_id = profiles.id join jobs on client_id = clients.id where profiles.id = $1`,
    );
  const phone = await lee.phone();
  await openSetting(phone, 'Getting paid');
  const passing = phone.getByRole('switch', { name: 'Default to Passing Fees' });
  async function absorb(): Promise<void> {
    await passing.tap();
    await button(sheet(phone), 'Yes, Absorb All').tap();
  }

  const cut = demo.backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'cut', {
    times: Infinity,
  });
  await absorb();
  await sees(phone, 'Failed to update client preferences. Try again.');
  await expect.poll(() => passing.isChecked()).toBe(true);
  cut.release();
  await absorb();
  await expect.poll(fees).toEqual({ default_pass_fees: false, pass_fees: false, pass_fees_to_client: false });
});

test('an American owner turns online payments off once clients know how else to pay', async () => {
  const lee = await cardFeesBusiness(demo);
  const phone = await lee.phone();
  await openSetting(phone, 'Getting paid');
  await online(phone).tap();
  await button(sheet(phone), 'Add how your clients pay you first').tap();
  await phone.getByRole('switch', { name: 'Zelle' }).tap();
  await enter(phone.getByRole('textbox', { name: /Zelle/ }), 'lee@lees.example');
  await sees(phone, /^Saved\. Reminders now go out/);
  await online(phone).tap();
  await button(sheet(phone), 'Turn off online payments').tap();
  await button(sheet(phone), 'Turn off').tap();
  await sees(phone, /^Online payments are off/);
  expect(await lee.find('select online_payments_disabled from profiles where id = $1')).toEqual({
    online_payments_disabled: true,
  });
});
