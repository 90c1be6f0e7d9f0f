import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { aClient } from '../../../tests/support/records.ts';
import { markAddressTold, signInOnSite } from '../../../tests/support/site.ts';
import { openedLinks } from '@/app/site/openedLinks';
import { fetchPortal } from '@/invoicing/portal/portalData';
import { AutopayOutcomePage } from './AutopayOutcomePage';

const backend = freshBackend();

test.each([
  ['ends with a null character', 'x\0'],
  ['has no end', 'x'.repeat(4096)],
  ['has become many', Array.from({ length: 21 }, (_, place) => `x${place}`).join(' ')],
])('a client whose AutoPay link %s still gets into their page', async (_case, t) => {
  const email = `${t.length}@clients.example`;
  await backend.insert('clients', [aClient({ email })]);
  await markAddressTold(backend, email);
  const session = (await signInOnSite(backend, email))['x-site-session'];
  render(<AutopayOutcomePage query={new URLSearchParams({ outcome: 'link_closed', t })} />);
  await expect.poll(openedLinks).toContain(t.split(' ')[0]);
  expect(await fetchPortal(session)).toMatchObject({ email, businesses: [{}] });
});
