import { expect, test } from 'vitest';
import { findObject, readObject } from '../local/storage/objects.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, doubleTap, enter, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { photoOf } from './support/photo.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();

async function widthOf(phone: Phone, name: string): Promise<number> {
  const region = demo.backend.regions.AU;
  const place = { bucket: 'expense-receipts', name };
  const { bytes } = await readObject(region, () => findObject(region.db, place));
  return phone.evaluate(
    async (link) => {
      const picture = Object.assign(new Image(), { src: link });
      await picture.decode();
      return picture.naturalWidth;
    },
    `data:image/jpeg;base64,${bytes.toString('base64')}`,
  );
}

test('an owner logs a purchase from its receipt, and the store’s category is known next time', async () => {
  const sam = await usualBusiness(demo);
  await sam.query('update profiles set is_gst_registered = true where id = $1');
  const phone = await sam.phoneOf('Sam');
  await fromMenu(phone, 'Expenses');
  await button(phone, 'Add Expense').tap();
  const buffer = await photoOf(phone, ['Greenline Mowers', 'Line trimmer 110.00', 'Total 110.00']);
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, /^Choose from Gallery/).tap(),
  ]);
  await chooser.setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer });
  await button(phone, 'Allow').tap();

  const field = (label: string) => sheet(phone).getByLabel(label, { exact: true });
  const next = () => button(sheet(phone), 'Next').tap();
  await expect.poll(() => field('Describe the expense').inputValue()).toBe('Line trimmer');
  await next();
  expect(await field('How much?').inputValue()).toBe('110');
  await next();
  await doubleTap(phone, button(sheet(phone), /^Equipment & tools/));
  await sees(phone, '$10.00');
  await next();
  await button(sheet(phone), 'Today — Save').tap();
  await sees(phone, 'Receipt attached!');
  await button(sheet(phone), 'Done').tap();
  await sees(phone, '$100.00');
  const [expense] = await sam.query<{ receipt_url: string }>('select * from expenses where user_id = $1');
  expect(expense).toMatchObject({ vendor: 'Greenline Mowers', gst_code: 'gst', is_capital: true });
  expect(await widthOf(phone, expense!.receipt_url)).toBe(2000);

  await button(phone, 'Add Expense').tap();
  await button(sheet(phone), /^No receipt/).tap();
  await enter(field('Describe the expense'), 'Blades');
  await field('Store or supplier (optional)').fill('greenline  mowers');
  await next();
  await enter(field('How much?'), '12,50');
  // A phone's keyboard closes between the taps, and the categories then stand where "Next" was.
  const { width, height } = phone.viewportSize()!;
  await phone.setViewportSize({ width, height: height - 300 });
  await doubleTap(phone, button(sheet(phone), 'Next'), () => phone.setViewportSize({ width, height }));
  await button(sheet(phone), /^Equipment & tools Suggested/).waitFor();
  await button(sheet(phone), 'Close').tap();
  await button(phone, 'Add Expense').tap();
  await sees(phone, 'Got a receipt?');
});
