import { expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aClient } from '../../../tests/support/records.ts';
import { handler } from './handler.ts';

const backend = freshBackend();

async function aCustomer(): Promise<string> {
  const client = aClient({
    name: 'Ada',
    phone: null,
    invoice_email: 'pay@clients.example',
    stripe_customer_id: 'cus_1',
  });
  await backend.insert('clients', [client]);
  return client.id;
}

test.each([
  ['owner', undefined],
  ['office', undefined],
  ['crew', 'client_not_found'],
  ['stranger', 'client_not_found'],
  ['nobody', 'not_signed_in'],
] as const)('called by %s', async (who, code) => {
  const answer = await callFunction(backend, who, 'sync-stripe-customer', { clientId: await aCustomer() });
  expect(answer).toEqual({ success: !code, code });
});

test('a card processor is told the client’s details, and its refusal is no success', async () => {
  const settings: Record<string, string> = {
    ...backend.regions.AU.settings,
    CARDS_URL: 'https://cards.example',
    CARDS_KEY: 'key',
  };
  const { data } = await (await backend.clientFor('owner')).auth.getSession();
  const headers = { authorization: `Bearer ${data.session!.access_token}` };
  const body = JSON.stringify({ clientId: await aCustomer() });
  const sync = () =>
    handler(new Request('https://app.example', { method: 'POST', headers, body }), (name) => settings[name]);

  const processor = vi.fn<typeof fetch>(async () => Response.json({}));
  const usual = globalThis.fetch;
  vi.stubGlobal('fetch', (...call: Parameters<typeof fetch>) =>
    (call[0] === 'https://cards.example/v1/customers/cus_1' ? processor : usual)(...call),
  );
  onTestFinished(() => void vi.unstubAllGlobals());

  expect(await (await sync()).json()).toEqual({ success: true });
  const sent = await new Response(processor.mock.lastCall![1]!.body).text();
  expect(sent).toBe('name=Ada&email=pay%40clients.example&phone=');
  processor.mockResolvedValue(new Response(null, { status: 402 }));
  await expect(sync()).rejects.toThrow('402');
});
