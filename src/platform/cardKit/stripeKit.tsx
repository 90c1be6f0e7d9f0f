import {
  collectFinancialConnectionsAccounts,
  ConnectAccountOnboarding,
  ConnectComponentsProvider,
  ConnectPayments,
  ConnectPayouts,
  initPaymentSheet,
  initStripe,
  loadConnectAndInitialize,
  presentPaymentSheet,
  type StripeConnectInstance,
} from '@stripe/stripe-react-native';
import { openSystemSheet } from '../layers';
import type { CardKit } from './types';

export const stripeKit: CardKit = {
  configure: initStripe,
  prepareSheet: ({ clientSecret, merchantName, merchantCountry }) =>
    initPaymentSheet({
      paymentIntentClientSecret: clientSecret,
      merchantDisplayName: merchantName,
      applePay: { merchantCountryCode: merchantCountry },
      googlePay: { merchantCountryCode: merchantCountry, testEnv: false },
      allowsDelayedPaymentMethods: false,
    }),
  presentSheet: () => openSystemSheet(presentPaymentSheet),
  async presentBankSheet(clientSecret) {
    const { session, error } = await openSystemSheet(() => collectFinancialConnectionsAccounts(clientSecret));
    return { sessionId: session?.id, error };
  },

  createInstance: loadConnectAndInitialize,
  Provider: ({ instance, children }) => (
    <ConnectComponentsProvider connectInstance={instance as StripeConnectInstance}>
      {children}
    </ConnectComponentsProvider>
  ),
  Onboarding: ConnectAccountOnboarding,
  Payouts: ConnectPayouts,
  Payments: ConnectPayments,
};
