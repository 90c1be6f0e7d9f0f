import app from '../../app.json';

interface RegionSettings {
  url: string;
  anonKey: string;
}

/**
 * The settings of a build. In `src`, only this file reads `process.env`. The build replaces each
 * `process.env.EXPO_PUBLIC_…` that is written out in full; names that are put together at run time stay empty.
 */
export const buildSettings = {
  AU: (): RegionSettings => ({
    url: given('EXPO_PUBLIC_AU_URL', process.env.EXPO_PUBLIC_AU_URL),
    anonKey: given('EXPO_PUBLIC_AU_ANON_KEY', process.env.EXPO_PUBLIC_AU_ANON_KEY),
  }),
  US: (): RegionSettings => ({
    url: given('EXPO_PUBLIC_US_URL', process.env.EXPO_PUBLIC_US_URL),
    anonKey: given('EXPO_PUBLIC_US_ANON_KEY', process.env.EXPO_PUBLIC_US_ANON_KEY),
  }),
  UK: (): RegionSettings => ({
    url: given('EXPO_PUBLIC_UK_URL', process.env.EXPO_PUBLIC_UK_URL),
    anonKey: given('EXPO_PUBLIC_UK_ANON_KEY', process.env.EXPO_PUBLIC_UK_ANON_KEY),
  }),
  /** The Australian backend finds an account's region. */
  regionResolverUrl: () => `${buildSettings.AU().url}/functions/v1/region-resolver`,
  siteUrl: () => given('EXPO_PUBLIC_SITE_URL', process.env.EXPO_PUBLIC_SITE_URL),
  /** The address to which crashes are reported. Without it, none are. */
  crashReportAddress: () =>
    given('EXPO_PUBLIC_CRASH_REPORT_ADDRESS', process.env.EXPO_PUBLIC_CRASH_REPORT_ADDRESS),
  /** The app's project at the push service. Without it a phone gets no pushes. */
  pushProjectId: () => given('EXPO_PUBLIC_PUSH_PROJECT_ID', process.env.EXPO_PUBLIC_PUSH_PROJECT_ID),
  /** The domain of the addresses to which businesses forward their receipts. */
  receiptMailDomain: () =>
    given('EXPO_PUBLIC_RECEIPT_MAIL_DOMAIN', process.env.EXPO_PUBLIC_RECEIPT_MAIL_DOMAIN),
  /**
   * The origin of the page on which owners allow us to read an Australian bank account. Without it, none can be linked.
   */
  bankConsentOrigin: () => process.env.EXPO_PUBLIC_BANK_CONSENT_ORIGIN || undefined,
  weatherUrl: () => process.env.EXPO_PUBLIC_WEATHER_URL || 'https://api.open-meteo.com',
  /** For commercial use, the weather service needs a key and another address. */
  weatherKey: () => process.env.EXPO_PUBLIC_WEATHER_KEY || undefined,
  /** The older interface of the places service. `placesApiUrl` is the newer one. */
  placesUrl: () => process.env.EXPO_PUBLIC_PLACES_URL || 'https://maps.googleapis.com',
  placesApiUrl: () => process.env.EXPO_PUBLIC_PLACES_API_URL || 'https://places.googleapis.com',
  /** Without it, phones can't search for addresses. */
  placesKey: () => process.env.EXPO_PUBLIC_PLACES_KEY ?? '',
  googleMapsUrl: () => process.env.EXPO_PUBLIC_GOOGLE_MAPS_URL || 'https://www.google.com',
  wazeUrl: () => process.env.EXPO_PUBLIC_WAZE_URL || 'https://waze.com',
  appleMapsUrl: () => process.env.EXPO_PUBLIC_APPLE_MAPS_URL || 'https://maps.apple.com',
  stripeDashboardUrl: () => process.env.EXPO_PUBLIC_STRIPE_DASHBOARD_URL || 'https://dashboard.stripe.com',
  /** The card processor's key for phones, unless the backend names one with the payment. */
  cardsPublishableKey: () =>
    given('EXPO_PUBLIC_CARDS_PUBLISHABLE_KEY', process.env.EXPO_PUBLIC_CARDS_PUBLISHABLE_KEY),
  /** Apple Pay's merchant id. An iPhone can't open the payment sheet without one. */
  walletMerchantId: () => process.env.EXPO_PUBLIC_WALLET_MERCHANT_ID || undefined,
  /** The ids of the users who may take cards in person, with commas between them. */
  inPersonPaymentUserIds: () =>
    (process.env.EXPO_PUBLIC_IN_PERSON_PAYMENT_USER_IDS ?? '').split(',').map((id: string) => id.trim()),
  /** Whether adding "?gallery" to the app's address opens the developers' page. */
  hasGallery: () => process.env.EXPO_PUBLIC_GALLERY === '1',
  appVersion: (): string => app.expo.version,
  /** What every build reports as its platform to our backend, also on iPhones and in browsers. */
  reportedPlatform: 'android',
  /** The newest Android package, for all regions. */
  APK_URL: () => `${buildSettings.AU().url}/storage/v1/object/public/App_Download/Tavrel.apk`,
};

function given(name: string, value: string | undefined): string {
  if (!value) throw new Error(`This build of the app lacks the setting ${name}.`);
  return value;
}
