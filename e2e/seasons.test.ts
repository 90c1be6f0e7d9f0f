import { expect, test } from 'vitest';
import { showSeasons } from './support/clientList.ts';
import { seasonalBusiness } from './support/seasonalBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { field } from './support/wizard.ts';

const demo = freshDemo();

test('an expired offer is sent again and accepted, and its first visit can be booked', async () => {
  const dana = await seasonalBusiness(demo);
  const phone = await dana.phoneOf('Dana');
  await showSeasons(phone);
  for (const figure of [/^Running\s*1$/, /^Each month\s*\$150$/, /^Season\s*\$450$/])
    await sees(phone, figure);
  await button(phone, 'Gil Park, Payment due, $150 a month').waitFor();
  await sees(phone, /^Payment failed on the /);
  await sees(phone, 'Sent for approval (1)');

  await button(phone, /^Ida, Sent/).tap();
  await sees(sheet(phone), /^Expired /);
  await button(sheet(phone), 'Resend with a new date').tap();
  await button(sheet(phone), 'Resend').tap();
  await sees(phone, /^Sent again\. Valid until /);
  await sees(sheet(phone), /^Valid until /);
  const [mail] = demo.backend.regions.US.outbox.list().filter(({ to }) => to.includes('ida@clients.example'));
  await button(sheet(phone), 'Close').tap();

  const ida = await demo.newPhone('US');
  await ida.goto(/http\S+\/invoice\?t=\w+/.exec(mail!.body)![0]);
  await button(ida, 'Accept').tap();
  await sees(ida, /^Accepted on/);

  await button(phone, /^All/).tap();
  await button(phone, /^Seasonal/).tap();
  await sees(phone, 'Needs you (2)');
  await button(phone, 'Book first visit').tap();
  expect(await field(phone, 'Description').inputValue()).toBe('Mowing');
  expect(await field(phone, 'Price').inputValue()).toBe('50');
});
