import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';

const backend = freshBackend();

test('only signed-in phones get the numbers', async () => {
  const ask = async (who: 'crew' | 'nobody') => {
    const client = await backend.clientFor(who);
    return client.functions.invoke('orvane-weights', { body: {} });
  };
  expect((await ask('crew')).data).toMatchObject({ success: true, w: { t: expect.any(Number) } });
  const refused = (await ask('nobody')).response!;
  expect([refused.status, await refused.json()]).toEqual([401, { success: false, code: 'not_signed_in' }]);
});
