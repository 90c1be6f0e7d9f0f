import { requireOptionalNativeModule } from 'expo';
import { Platform } from 'react-native';
import type { Storefront } from './types';

/** Our own module, in `modules/store-country/`. Android has none. */
const native = requireOptionalNativeModule<{
  read(): Promise<string | null>;
  addListener(event: 'change', listener: () => void): { remove(): void };
}>('StoreCountry');

export const storefront: Storefront = {
  platform: Platform.OS,
  readCountry: async () => (await native?.read()) ?? null,
  onCountryChange(listener) {
    const subscription = native?.addListener('change', listener);
    return () => subscription?.remove();
  },
};
