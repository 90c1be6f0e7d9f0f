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
  // The form has a window of its own. An iPhone stays dead under a sheet that closes while this window still slides out.
  Onboarding: ({ onExit, ...props }) => (
    <ConnectAccountOnboarding {...props} onExit={() => void openSystemSheet(async () => {}).then(onExit)} />
  ),
  Payouts: ConnectPayouts,
  Payments: ConnectPayments,
};
