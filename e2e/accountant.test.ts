import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { josBusiness } from './support/josBusiness.ts';
import { openSetting } from './support/settings.ts';
import { savedBy } from './support/taxScreen.ts';

const demo = freshDemo();

test('an owner invites her accountant, exports her books and sees what the app can do', async () => {
  const jo = await josBusiness(demo);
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
