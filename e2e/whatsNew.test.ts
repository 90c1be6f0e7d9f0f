import { test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, sees, untilSheetsSettled } from './support/fingers.ts';
import { signIn } from './support/signIn.ts';

const demo = freshDemo();

test('a note is news only to who has used the app before', async () => {
  const phone = await demo.newPhone();
  await signIn(phone, 'owner');
  await button(phone, 'Help').tap();
  await phone.getByRole('button', { name: "What's New", exact: true }).tap();
  await sees(phone, 'Receipts type themselves');
  await button(phone, 'Got it').tap();

  await demo.backend.regions.AU.db.query(
    `insert into app_updates (title, body, is_active) values ('Faster maps', 'They open at once.', true)`,
  );
  await untilSheetsSettled(phone); // a closing sheet goes back in the history, which would end the reload
  await phone.reload();
  await button(phone, /^Alerts/)
    .first()
    .tap();
  await sees(phone, 'Faster maps');
  await button(phone, '1 job needs finishing').waitFor(); // with the alerts, the sheet grows
  await button(phone, 'Close').tap();
  await button(phone, 'Help').tap();
  await phone.getByRole('button', { name: "What's New (1 unread)" }).tap();
  await sees(phone, 'Faster maps');
});
