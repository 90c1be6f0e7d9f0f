export interface Storefront {
  platform: string;
  /** The country of the user's store account, in three letters, such as "USA". Only iOS reports it. */
  readCountry: () => Promise<string | null>;
  onCountryChange: (listener: () => void) => () => void;
}
