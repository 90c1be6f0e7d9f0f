import { test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { DEMO_ACCOUNTANT } from '../local/demo/businesses.ts';
import { signedInAt } from '../tests/support/site.ts';
import { freshDemo } from './support/demo.ts';

const demo = freshDemo();
test('look', { timeout: 200_000 }, async () => {
  const phone = await demo.newPhone();
  phone.on('console', (m) => {
    if (m.type() !== 'log') console.log('CONSOLE', m.type(), m.text().slice(0, 400));
  });
  phone.on('response', async (r) => {
    if (r.status() >= 400)
      console.log('RESPONSE', r.status(), r.url().slice(0, 300), (await r.text()).slice(0, 300));
  });
  phone.on('pageerror', (e) => console.log('PAGEERROR', e.stack?.slice(0, 800)));
  await phone.goto(`${addressOf('app')}/accountant`);
  await phone.waitForTimeout(1500);
  await phone.screenshot({ path: '/tmp/b0.png' });
  const { 'x-site-session': session } = await signedInAt(demo.backend, DEMO_ACCOUNTANT);
  for (const region of ['US', 'UK'] as const)
    await demo.backend.regions[region].db.query(
      `insert into site_keys (email, kind, hash, expires_at) select $1, 'session', encode(sha256(convert_to($2, 'utf8')), 'hex'), now() + interval '1 hour'`,
      [DEMO_ACCOUNTANT, session],
    );
  await phone.evaluate(async (text) => {
    const open = indexedDB.open('tavrel');
    await new Promise((r) => open.addEventListener('success', r));
    const tx = open.result.transaction('storage', 'readwrite');
    tx.objectStore('storage').put(text, 'tavrel_site_session');
    await new Promise((r) => tx.addEventListener('complete', r));
  }, session);
  await phone.reload();
  await phone.waitForTimeout(2500);
  await phone.screenshot({ path: '/tmp/b1.png' });
  const rows = phone.getByRole('button', { name: /Australia|United/ });
  console.log('rows', await rows.count());
  await rows.last().tap();
  await phone.waitForTimeout(4000);
  for (const [width, height, name] of [
    [390, 2600, 'm'],
    [1280, 1500, 'd'],
  ] as const) {
    await phone.setViewportSize({ width, height });
    for (const tab of ['Report', 'Invoices', 'Expenses']) {
      await phone.getByRole('tab', { name: tab }).tap();
      await phone.waitForTimeout(900);
      await phone.screenshot({ path: `/tmp/${name}-${tab}.png` });
    }
  }
  await phone.getByRole('button', { name: 'View receipt' }).first().tap();
  await phone.waitForTimeout(1500);
  await phone.screenshot({ path: `/tmp/receipt.png` });
});
