import type { Storefront } from './types';

export const storefront: Storefront = {
  platform: 'web',
  readCountry: async () => null,
  onCountryChange: () => () => {},
};
