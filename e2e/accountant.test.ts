import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { sendRequests, storeSecrets } from '../local/scheduler.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { comingVisitsBusiness } from './support/comingVisitsBusiness.ts';
import { openSetting } from './support/settings.ts';
import { askForSiteLink } from './support/siteLink.ts';
import { amountOf, openTax, savedBy } from './support/taxScreen.ts';

const demo = freshDemo();

test('an owner invites her accountant, exports her books and sees what the app can do', async () => {
  const jo = await comingVisitsBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await openSetting(phone, 'Accountant access');
  async function invite(): Promise<void> {
    await enter(phone.getByLabel('Accountant email'), ' Pat@Books.example');
    await button(phone, 'Send Invite').tap();
  }
  const invited = phone.getByText('pat@books.example', { exact: true });
  await invite();
  await invited.waitFor();
  await invite();
  await sees(phone, 'This accountant is already invited.');
  await button(phone, 'Revoke').tap();
  await button(sheet(phone), 'Revoke').tap();
  await invited.waitFor({ state: 'detached' });
  await invite();
  await invited.waitFor();
  await button(phone, 'Back').tap();

  await button(phone, 'Export data').tap();
  const exported = (name: string) => savedBy(phone, button(phone, name));
  expect(await exported('Export invoice CSV')).toContain(',"Ben","Hedging","SENT",110.00,10.00,100.00,');
  expect(await exported('Export clients CSV')).toContain(`"'+61 412 555 400"`);
  await button(phone, 'Back').tap();

  await button(phone, 'Help').tap();
  await button(sheet(phone), 'What Can Tavrel Do?').tap();
  await phone.getByRole('button', { name: /^Accountant Portal ?Active/ }).waitFor();
  await phone.getByRole('button', { name: /^Import Clients ?Set up/ }).waitFor();
});

test('an accountant reads the books that an owner shares, and lodges the year, until the owner ends that', async () => {
  const region = demo.backend.regions.AU;
  await storeSecrets(region);
  await region.db.query('update expenses set needs_review = false where receipt_url is not null');
  await region.db.query('delete from accountant_links');
  const owner = await demo.phoneOf('owner');
  await openTax(owner);
  await button(owner, 'Invite accountant').tap();
  await enter(sheet(owner).getByLabel('Accountant email'), 'Pat@Books.example');
  await button(sheet(owner), 'Send Invite').tap();
  const invited = sheet(owner).getByText('pat@books.example');
  await invited.waitFor();
  await owner.keyboard.press('Escape');
  await sendRequests(region);
  const invitation = () => region.outbox.list().find(({ to }) => to === 'pat@books.example')?.body;
  await expect.poll(invitation).toContain('/accountant');

  // Her own business is open in the same browser.
  const pat = await demo.phoneOf('owner.uk');
  await pat.goto(await askForSiteLink(demo, pat, 'accountant', 'PAT@books.example'));
  await button(pat, 'Sign in').tap();
  await pat.getByRole('heading', { name: 'Riverbend Mowing' }).waitFor();
  const profit = 'Net profit (before income tax)';
  await sees(pat, profit);
  expect(await amountOf(pat, profit)).toBe(await amountOf(owner, profit));
  await pat.emulateMedia({ media: 'print' });
  await button(pat, /^Expenses ?−/).waitFor();
  await pat.emulateMedia({ media: null });
  expect(await savedBy(pat, button(pat, 'Expenses (CSV)'))).toContain('Blade set');
  expect(await savedBy(pat, button(pat, /^All invoices/))).toContain('Invoice #,Date Issued');

  await button(pat, 'Mark as lodged').tap();
  await button(sheet(pat), 'Mark as lodged').tap();
  await sees(pat, /^Lodged .* by the accountant$/);
  expect(await button(pat, 'Undo lodged').count()).toBe(1);
  await pat.getByRole('tab', { name: 'Expenses' }).tap();
  await button(pat.getByRole('listitem').filter({ hasText: 'Blade set' }), 'View receipt').tap();
  await sees(sheet(pat), /Blade set/);
  await button(sheet(pat), 'Close').tap();

  await button(owner, 'See expenses').tap();
  await openTax(owner);
  await sees(owner, /^Lodged .* by the accountant$/);
  await button(owner, 'Invite accountant').tap();
  await button(sheet(owner), 'Revoke').tap();
  await sees(sheet(owner), /^Remove pat@books.example/);
  await button(sheet(owner), 'Revoke').tap();
  await invited.waitFor({ state: 'detached' });
  await pat.getByRole('tab', { name: 'Invoices' }).tap();
  await sees(pat, 'Riverbend Mowing no longer shares its books with you.');
  await pat.goto(addressOf('app'));
  await fromMenu(pat, 'Clients');
  await sees(pat, 'Eleanor Marsh');
});
