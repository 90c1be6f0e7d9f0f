import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

/** Its code is "Canceled" when the user closed the sheet. */
interface SheetError {
  code: string;
  message: string;
}

/** One connected account's session. Only the kit looks into it. */
export type ConnectInstance = object;

export interface EmbeddedViewProps {
  onPageDidLoad: () => void;
  onLoadError: (event: { error: { message?: string } }) => void;
}

interface OnboardingViewProps extends EmbeddedViewProps {
  title: string;
  privacyPolicyUrl: string;
  fullTermsOfServiceUrl: string;
  /** The user left the form, finished or not. */
  onExit: () => void;
}

/** The card processor's own screens, such as its payment sheet. */
export interface CardKit {
  configure(setup: {
    publishableKey: string;
    merchantIdentifier?: string;
    stripeAccountId?: string;
  }): Promise<void>;
  /** Offers cards and the phones' wallets, but no method that takes days to settle. */
  prepareSheet(payment: {
    clientSecret: string;
    merchantName: string;
    merchantCountry: string;
  }): Promise<{ error?: SheetError }>;
  /** Ends without an error when the payment went through. */
  presentSheet(): Promise<{ error?: SheetError }>;
  /** Lets the user link accounts at American banks. Resolves with the session that they completed. */
  presentBankSheet(clientSecret: string): Promise<{ sessionId?: string; error?: SheetError }>;

  createInstance(setup: {
    publishableKey: string;
    /** Called whenever the instance needs a new account session. */
    fetchClientSecret: () => Promise<string>;
    locale: string;
    appearance: { variables: { colorPrimary: string } };
  }): ConnectInstance;
  /** Has to surround the views below. */
  Provider: ComponentType<{ instance: ConnectInstance; children: ReactNode }>;
  Onboarding: ComponentType<OnboardingViewProps>;
  Payouts: ComponentType<EmbeddedViewProps & { style?: StyleProp<ViewStyle> }>;
  Payments: ComponentType<EmbeddedViewProps & { style?: StyleProp<ViewStyle> }>;
}

/** Null in browsers, and in a build without the processor's native module. */
export type FindCardKit = () => CardKit | null;
