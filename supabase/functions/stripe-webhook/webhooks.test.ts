import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, follow, withCardAccount } from '../../../tests/support/cards.ts';

const backend = freshBackend();
withCardAccount(backend);

test('whoever sets up a region can tell which of the two webhooks has reported', async () => {
  const { cards, db } = backend.regions.AU;
  const reported = async () => {
    const { rows } = await db.query('select distinct provider from outside_events order by provider');
    return rows.map(({ provider }) => provider);
  };
  await cards.accounts.change('acct_olive', { charges_enabled: true });
  expect(await reported()).toEqual(['card_accounts']);
  await cards.finishPage(await follow((await anOwedInvoice(backend)).payUrl));
  expect(await reported()).toEqual(['card_accounts', 'cards']);
});
