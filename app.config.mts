import type { ConfigContext } from 'expo/config';

/** `app.json`, and what comes from the build's settings: the maps' keys, Android's push file and Apple Pay's merchant id. */
export default ({ config }: ConfigContext) => ({
  ...config,
  android: { ...config.android, googleServicesFile: process.env.GOOGLE_SERVICES_FILE },
  plugins: [
    ...(config.plugins ?? []),
    [
      'react-native-maps',
      {
        iosGoogleMapsApiKey: process.env.IOS_MAPS_KEY,
        androidGoogleMapsApiKey: process.env.ANDROID_MAPS_KEY,
      },
    ],
    [
      '@stripe/stripe-react-native',
      {
        merchantIdentifier: process.env.EXPO_PUBLIC_WALLET_MERCHANT_ID ?? [],
        enableGooglePay: true,
        // Through Swift's package manager it needs dynamic frameworks, and this app links its pods statically.
        disableSPM: true,
      },
    ],
  ],
});
