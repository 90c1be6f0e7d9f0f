/*
 * Drives the expense wizard on a demo phone to show that a receipt photo is sent to the outside AI
 * after consent and not before. The single test refuses first, types the expense by hand and
 * photographs a second receipt, then gives permission in Settings and finds the description filled
 * in. The demo backend's log of model requests backs up the screen: none after the refusal, one
 * after the permission.
 */
import { expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { photoOf } from './support/photo.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();

/**
 * The wait for the chooser has to begin together with the tap, because a chooser that opens before
 * anyone listens would be missed.
 */
async function photograph(phone: Phone, buffer: Buffer): Promise<void> {
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, /^Choose from Gallery/).tap(),
  ]);
  await chooser.setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer });
}

test('who keeps receipts from an outside AI types them, is asked once, and can change their mind', async () => {
  const sam = await usualBusiness(demo);
  const phone = await sam.phoneOf('Sam');
  const receipt = await photoOf(phone, ['Greenline Mowers', 'Line trimmer 110.00', 'Total 110.00']);
  const asked = () => demo.backend.faults.requests({ path: '/model/chat/completions' }).length;
  const what = () => sheet(phone).getByLabel('Describe the expense', { exact: true });

  await fromMenu(phone, 'Expenses');
  await button(phone, 'Add Expense').tap();
  await photograph(phone, receipt);
  await sees(phone, /we send this to Sample Labs/);
  await button(phone, "Don't allow").tap();
  await enter(what(), 'Trimmer');
  await button(sheet(phone), 'Next').tap();
  await enter(sheet(phone).getByLabel('How much?'), '110');
  for (const label of ['Next', 'Skip for now', 'Today — Save']) await button(sheet(phone), label).tap();
  await sees(phone, 'Receipt attached!');
  await button(sheet(phone), 'Add Another').tap();
  await photograph(phone, receipt);
  expect(await what().inputValue()).toBe('');
  await button(sheet(phone), 'Close').tap();
  // Counted after both photographs, so it covers the refusal itself and the second receipt, where
  // the answer was already known.
  expect(asked()).toBe(0);

  await fromMenu(phone, 'Settings');
  await button(phone, 'Outside AI. Not allowed: Sample Labs').tap();
  await button(phone, 'Allow').tap();
  await button(phone, 'Outside AI. Allowed: Sample Labs').waitFor();
  await fromMenu(phone, 'Expenses');
  await button(phone, 'Add Expense').tap();
  await photograph(phone, receipt);
  // The answer arrives some time after the photo, so the field is polled rather than read once.
  await expect.poll(() => what().inputValue()).toBe('Line trimmer');
  expect(asked()).toBe(1);
});
