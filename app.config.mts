import type { ConfigContext } from 'expo/config';

/** `app.json`, and the keys of the phones' maps and pushes, which come from the build's settings. */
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
  ],
});
