import { jest } from '@jest/globals';
import { NativeModules } from 'react-native';

/** The card processor's native module. Its payment sheet pays, unless a test gives it another answer. */
export const stripeSdk = {
  getConstants: () => ({ API_VERSIONS: {}, SYSTEM_INFO: {} }),
  addListener() {},
  removeListeners() {},
  initialise: jest.fn(async (_setup: object) => {}),
  initPaymentSheet: jest.fn(async (_payment: object) => ({})),
  collectFinancialConnectionsAccounts: jest.fn(
    async (_secret: string, _options: object): Promise<object> => ({
      session: { id: 'fcsess_1' },
    }),
  ),
  presentPaymentSheet: jest.fn(async (): Promise<{ error?: { code: string; message: string } }> => ({})),
};

NativeModules.StripeSdk = stripeSdk;
