import { expect, jest, test } from '@jest/globals';
import { findCardKit } from '@/platform/cardKit';
import { preparePayment } from '@/payments/processor/paymentSheetData';
import { takePayment } from '@/payments/processor/takePayment';
import { stripeSdk } from './native/cardKit';

jest.mock('@/payments/processor/paymentSheetData');

test('a payment in person reaches the processor’s native sheet, through its own package', async () => {
  jest.mocked(preparePayment).mockResolvedValue({
    success: true,
    clientSecret: 'pi_1_secret_1',
    publishableKey: 'pk_1',
    merchantCountry: 'GB',
    businessName: 'Olive’s Lawns',
  });
  expect(await takePayment('an invoice')).toEqual({ ok: true });
  expect(stripeSdk.initialise).toHaveBeenCalledWith(expect.objectContaining({ publishableKey: 'pk_1' }));
  expect(stripeSdk.initPaymentSheet).toHaveBeenCalledWith(
    expect.objectContaining({
      paymentIntentClientSecret: 'pi_1_secret_1',
      merchantDisplayName: 'Olive’s Lawns',
      applePay: { merchantCountryCode: 'GB' },
      googlePay: { merchantCountryCode: 'GB', testEnv: false },
      allowsDelayedPaymentMethods: false,
    }),
  );

  stripeSdk.presentPaymentSheet.mockResolvedValueOnce({ error: { code: 'Canceled', message: 'Closed' } });
  expect(await takePayment('an invoice')).toMatchObject({ ok: false, canceled: true });
});

test('the processor’s bank sheet answers the session that the owner completed', async () => {
  const kit = findCardKit()!;
  expect(await kit.presentBankSheet('secret')).toEqual({ sessionId: 'fcsess_1' });
  expect(stripeSdk.collectFinancialConnectionsAccounts).toHaveBeenCalledWith('secret', expect.anything());

  const error = { code: 'Canceled', message: 'Closed' };
  stripeSdk.collectFinancialConnectionsAccounts.mockResolvedValueOnce({ error });
  expect(await kit.presentBankSheet('secret')).toMatchObject({ error });
});
