import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { playCardKit } from '../../../tests/support/cardKit.tsx';
import { anOwedInvoice, withCardAccount } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { findCardKit } from '@/platform/cardKit';
import { network } from '@/platform/network';
import { takePayment } from './takePayment';

vi.mock('@/platform/cardKit', { spy: true });

const backend = freshBackend();
freshPhone(backend);
withCardAccount(backend);

const CALL = { path: '/functions/v1/create-payment-sheet' };
const NOT_STARTED = "Couldn't start the payment. Check your signal and try again.";

let kit: ReturnType<typeof playCardKit>;
beforeEach(() => {
  kit = playCardKit();
});

const answerWith = (body: object, status = 200) => backend.faults.next(CALL, { status, body });

test('a sheet that was closed can be opened again, for the same payment', async () => {
  const owed = await anOwedInvoice(backend);
  kit.presentSheet.mockResolvedValueOnce({ error: { code: 'Canceled', message: 'Closed' } });
  expect(await takePayment(owed.invoiceId)).toEqual({ ok: false, canceled: true, msg: 'Payment canceled.' });
  expect(await takePayment(owed.invoiceId)).toEqual({ ok: true });

  const [first, second] = kit.prepareSheet.mock.calls.map(([payment]) => payment);
  expect(first).toMatchObject({
    clientSecret: expect.stringMatching(/^pi_.+_secret_/),
    merchantCountry: 'AU',
  });
  expect(second).toEqual(first);
});

test.each([
  [{ status: 'paid' }, { ok: true, alreadyPaid: true }],
  [{ type: 'quote' }, { ok: false, msg: expect.stringMatching(/^This is a quote/) }],
] as const)('no sheet is shown for %j', async (fields, result) => {
  expect(await takePayment((await anOwedInvoice(backend, fields)).invoiceId)).toEqual(result);
  expect(kit.presentSheet).not.toHaveBeenCalled();
});

test.each([
  ['no answer', 'cut'],
  ['a proxy’s answer', { status: 502, body: 'Bad gateway' }],
  ['a success without a payment', { status: 200, body: { success: true } }],
] as const)('after %s the payment was not started', async (_case, fault) => {
  backend.faults.next(CALL, fault);
  expect(await takePayment('any')).toEqual({ ok: false, msg: NOT_STARTED });
  expect(kit.prepareSheet).not.toHaveBeenCalled();
});

test('the sheet’s own failures are told', async () => {
  const { invoiceId } = await anOwedInvoice(backend);
  kit.prepareSheet.mockResolvedValueOnce({ error: { code: 'Failed', message: '' } });
  expect(await takePayment(invoiceId)).toEqual({ ok: false, msg: "Couldn't open the payment sheet." });
  kit.presentSheet.mockResolvedValueOnce({ error: { code: 'Failed', message: 'Your card was declined.' } });
  expect(await takePayment(invoiceId)).toEqual({ ok: false, msg: 'Your card was declined.' });
});

test('the kit is configured once for each account, and again after a failure', async () => {
  kit.configure.mockRejectedValueOnce(new Error('Not now'));
  const results = [];
  for (const stripeAccountId of ['acct_1', 'acct_1', 'acct_1', 'acct_2']) {
    answerWith({ success: true, clientSecret: 'secret', publishableKey: 'pk', stripeAccountId });
    results.push((await takePayment('any')).ok);
  }
  expect(results).toEqual([false, true, true, true]);
  expect(kit.configure.mock.calls.map(([setup]) => setup.stripeAccountId)).toEqual([
    'acct_1',
    'acct_1',
    'acct_2',
  ]);
});

test('nothing is asked without a network, or without the kit', async () => {
  vi.spyOn(network, 'read').mockResolvedValueOnce({
    isConnected: true,
    isInternetReachable: false,
    type: 'wifi',
  });
  expect(await takePayment('any')).toEqual({ ok: false, msg: expect.stringMatching(/^You're offline/) });
  vi.mocked(findCardKit).mockReturnValue(null);
  expect(await takePayment('any')).toEqual({
    ok: false,
    msg: 'In-person payments need the latest app build.',
  });
  expect(backend.faults.requests(CALL)).toEqual([]);
});
