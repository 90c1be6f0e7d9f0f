/*
 * Follows a logo from its drawing to the invoice page of a client. The test draws a picture of
 * known size and colours, uploads it through the settings, and reads back the stored address to
 * examine single pixels of the file. The phone number is changed just before, so that two changes
 * to the same profile come close together. Both are read from the database at the end, after a
 * reload.
 */
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();

/** Green on a transparent ground, twice as wide as high, with a bar at either end. */
async function drawLogo(phone: Phone): Promise<Buffer> {
  // A second page in the same browser does the drawing, so the app's page stays where it is. The
  // content of 360 pixels and two borders of 20 make 400 by 200.
  const paper = await phone.context().newPage();
  await paper.setContent(
    '<div style="width: 360px; height: 200px; border: solid green; border-width: 0 20px"><b style="font: 80px sans-serif; color: green">Fern</b></div>',
  );
  // Without this option the screenshot would have a white ground, and the check for transparent
  // pixels would fail.
  const logo = await paper.locator('div').screenshot({ omitBackground: true });
  await paper.close();
  return logo;
}

const logoOf = (phone: Phone) => button(phone, 'Change logo').locator('img');

test('an owner changes the phone number and right after it the logo: both stay, and clients see it', async () => {
  const phone = await demo.phoneOf('owner');
  await button(phone, 'Settings').tap();
  await button(phone, /^Riverbend Mowing/).tap();
  await enter(phone.getByRole('textbox', { name: 'Phone' }), '0412 555 100');
  // Back is tapped with no separate saving, and the logo follows at once. Saving the logo must not
  // bring the former number back.
  await button(phone, 'Back').tap();
  const buffer = await drawLogo(phone);
  // Waiting starts before the tap, as the event could otherwise pass unnoticed.
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, 'Change logo').tap(),
  ]);
  await chooser.setFiles({ name: 'logo.png', mimeType: 'image/png', buffer });
  await logoOf(phone).waitFor({ state: 'attached' });

  await phone.reload();
  await button(phone, 'Settings').tap();
  await logoOf(phone).waitFor({ state: 'attached' });
  const { rows } = await demo.backend.regions.AU.db.query(
    `select logo_url, phone from profiles where business_name = 'Riverbend Mowing'`,
  );
  expect(rows[0].phone).toBe('0412 555 100');
  // This function runs in the browser, which has the canvas to decode the picture. It hands back
  // plain values, as a bitmap could not cross over to the test.
  const stored = await phone.evaluate(async (address) => {
    const answer = await fetch(address);
    const picture = await createImageBitmap(await answer.blob());
    const pen = document.createElement('canvas').getContext('2d')!;
    pen.canvas.width = picture.width;
    pen.canvas.height = picture.height;
    pen.drawImage(picture, 0, 0);
    const colorAt = (x: number, y: number) => {
      const [red, green, , opacity] = pen.getImageData(x, y, 1, 1).data as unknown as number[];
      // The margin of 60 allows for small shifts of colour: CSS green has red 0 and green 128, so
      // 128 > 60 holds.
      return opacity === 0 ? 'nothing' : green! > red! + 60 ? 'green' : 'other';
    };
    return {
      type: answer.headers.get('content-type'),
      size: [picture.width, picture.height],
      ends: [colorAt(10, 100), colorAt(390, 100)],
      free: [colorAt(200, 5), colorAt(300, 190)],
    };
  }, rows[0].logo_url);
  // At x = 10 and x = 390 lie the bars, which cover 0 to 20 and 380 to 400, so a cropped picture
  // fails. The free points lie between the bars, beside the word.
  expect(stored).toEqual({
    type: 'image/png',
    size: [400, 200],
    ends: ['green', 'green'],
    free: ['nothing', 'nothing'],
  });

  const invoices = await demo.backend.regions.AU.db.query(
    `select share_token from invoices i join profiles p on p.id = i.user_id
     where business_name = 'Riverbend Mowing' and share_token is not null limit 1`,
  );
  await phone.goto(`${addressOf('app')}/invoice?t=${invoices.rows[0].share_token}`);
  const shown = await phone.getByRole('img', { name: 'Riverbend Mowing' }).boundingBox();
  // 400 by 200 shown as 144 by 72 keeps the ratio of 2 to 1.
  expect(shown).toMatchObject({ width: 144, height: 72 });
});
