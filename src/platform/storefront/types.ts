/** The store from which the app came. */
export interface Storefront {
  platform: string;
  /** Of the user's store account, in three letters, such as "USA". Only iOS tells it. */
  readCountry: () => Promise<string | null>;
  /** Answers how to stop. */
  onCountryChange: (listener: () => void) => () => void;
}
